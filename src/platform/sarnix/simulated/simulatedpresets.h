#pragma once

#include <QString>

// A real camera keeps its presets while it is switched off; the simulated ones do so in files of this folder. Without
// one, which is how it begins, they last until the program ends.
void KeepSimulatedPresetsIn(const QString& folder);
