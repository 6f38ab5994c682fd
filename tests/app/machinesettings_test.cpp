#include "app/machinesettings.h"

#include "base/files.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

TEST(MachineSettings, TheUserCantChooseTheirFile)
{
    const QTemporaryDir own;
    qputenv("XDG_CONFIG_DIRS", own.path().toLocal8Bit());
    const auto restore = qScopeGuard([] { qunsetenv("XDG_CONFIG_DIRS"); });
    EXPECT_EQ(MachineSettingsFile({.app = QStringLiteral("Scope"), .company = QStringLiteral("Lab")}).toStdString(),
              "/etc/xdg/Lab/Scope.conf");
}

TEST(MachineSettings, GiveTheLogLevelAndTheHiddenModes)
{
    const struct {
        const char* values;
        int level;
        bool retry, service, several;
    } rows[] = {
        {"", 0, true, false, false},
        {"AppLogLevel=7\ntriggerretry=0", 2, false, false, false},
        {"ServiceMode=1\nTriggerRetry=1", 0, false, true, false},
        {"SeveralInstances=1\nAppLogLevel=1", 1, true, false, true},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.values);
        const QTemporaryDir folder;
        const QString file = folder.filePath(QStringLiteral("machine.conf"));
        ReplaceFile(file, QByteArray("[SYSTEM]\n") + row.values);
        EditionFeatures features;
        EXPECT_EQ(ReadMachineSettings(file, features), row.level);
        EXPECT_EQ(features.triggerRetry, row.retry);
        EXPECT_EQ(features.serviceMode, row.service);
        EXPECT_EQ(features.severalInstances, row.several);
    }
}
