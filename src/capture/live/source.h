#pragma once

#include "platform/trelm/trelm.h"

// Opens what can serve as the live camera: all that trelm_device knows, and SER sequences, which play in a loop.
// Takes its time, until the progress is cancelled. Throws a Failure.
TrelmHandle OpenSource(const QString& id, const Progress& progress);
