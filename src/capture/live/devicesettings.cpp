/*
 * Keeps one line of words per device in the profile: first the resolution as "1920x1080", then the
 * names of the switches that are on. Reading the line and applying it are separate steps, so the
 * part that touches the camera needs no profile. Writing and applying use the same test of the
 * model, so other cameras are left alone.
 */
#include "capture/live/devicesettings.h"

using enum CameraOptionCode;
using namespace Qt::StringLiterals;

namespace {
const QString kDeviceSection = u"CameraSettings"_s;
constexpr CameraOptionCode kSwitches[] = {FlipHorizontal, FlipVertical, Gray, Negative};

bool KeepsNothing(const CameraModelInfo& model)
{
    return KindOf(model.type) == CameraKind::Library && !model.Has(CameraFlag::Video);
}

QString SizeName(QSize size)
{
    return u"%1x%2"_s.arg(size.width()).arg(size.height());
}
} // namespace

QString ToSettingName(QString deviceName)
{
    // The percent sign must come first, or those of the new codes would be replaced again. "a/b%"
    // becomes "a/b%25", then "a%2Fb%25".
    return deviceName.replace(u'%', u"%25"_s).replace(u'/', u"%2F"_s).replace(u'\\', u"%5C"_s);
}

void KeepDeviceSettings(Profile& profile, const QString& id, const ISarnixCamera& camera)
{
    const CameraModelInfo& model = camera.Model();
    if (!KeepsNothing(model) || model.resolutions.empty()) return;
    // The size is stored, not its index, so it still fits if the list of resolutions changes its
    // order.
    QStringList words{SizeName(model.resolutions[size_t(camera.get_Resolution())])};
    for (const CameraOptionCode option : kSwitches)
        if (camera.HasOption(option) && camera.get_Option(option)) words << QLatin1String(CameraOptionName(option));
    profile.WriteProfileString(kDeviceSection, ToSettingName(id), words.join(u' '));
}

QString KeptDeviceSettings(const Profile& profile, const QString& id)
{
    return profile.GetProfileString(kDeviceSection, ToSettingName(id));
}

void PutDeviceSettings(ISarnixCamera& camera, const QString& kept)
{
    const CameraModelInfo& model = camera.Model();
    // Without a stored line the camera stays as it is; going on would turn all its switches off.
    if (!KeepsNothing(model) || kept.isEmpty()) return;
    const QStringList words = kept.split(u' ');
    const auto size = std::ranges::find(model.resolutions, words.front(), SizeName);
    // A size that the camera no longer offers is passed over, and the switches are still set.
    if (size != model.resolutions.end()) camera.put_Resolution(int(size - model.resolutions.begin()));
    // A missing word means off and is set explicitly.
    for (const CameraOptionCode option : kSwitches)
        if (camera.HasOption(option))
            camera.put_Option(option, words.contains(QLatin1String(CameraOptionName(option))));
}
