#pragma once

#include "base/services.h"

#include <QTemporaryDir>

// The program's services with folders and settings of their own.
struct TestServices {
    QTemporaryDir folder;
    Edition edition;
    ProgramPaths paths{folder.filePath(QStringLiteral("orvalen")), {}, folder.path()};
    Profile profile{folder.filePath(QStringLiteral("settings.conf")), false};
    JobRunner jobs;
    Services services{edition, paths, profile, jobs};
};
