#pragma once

#include "base/edition.h"

// The settings that an administrator or the service makes for all users of a machine, under [SYSTEM]. The program only
// reads them.
QString MachineSettingsFile(const EditionBranding& branding);

// Sets the hidden modes in the features. Gives the level of the debug log.
int ReadMachineSettings(const QString& file, EditionFeatures& features);
