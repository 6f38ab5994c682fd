#include "app/machinesettings.h"

#include "base/profile.h"

namespace {
constexpr IntSetting kAppLogLevel{"SYSTEM", "AppLogLevel", 0, 0, 2};
constexpr BoolSetting kTriggerRetry{"SYSTEM", "TriggerRetry", true};
constexpr BoolSetting kServiceMode{"SYSTEM", "ServiceMode"};
constexpr BoolSetting kSeveralInstances{"SYSTEM", "SeveralInstances"};
} // namespace

QString MachineSettingsFile(const EditionBranding& branding)
{
    return QStringLiteral("/etc/xdg/%1/%2.conf").arg(branding.company, branding.app);
}

int ReadMachineSettings(const QString& file, EditionFeatures& features)
{
    const Profile machine(file, features.astronomy);
    features.serviceMode = machine.Get(kServiceMode);
    features.triggerRetry = machine.Get(kTriggerRetry) && !features.serviceMode;
    features.severalInstances |= machine.Get(kSeveralInstances);
    return machine.Get(kAppLogLevel);
}
