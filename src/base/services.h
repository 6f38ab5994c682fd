#pragma once

#include "base/edition.h"
#include "base/jobs.h"
#include "base/paths.h"
#include "base/profile.h"

// What nearly everything in the program needs, made by the start-up and passed to constructors. Lives as long as the
// program.
struct Services {
    const Edition& edition;
    const ProgramPaths& paths;
    Profile& profile;
    JobRunner& jobs;

    bool Astronomy() const { return edition.features.astronomy; }
};
