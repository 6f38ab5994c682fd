#pragma once

#include "base/edition.h"

// What an administrator or the service sets for all users of a machine, under [SYSTEM]. The program only reads it.
// It lies below /etc/xdg, whatever the user's environment says: it decides where the accounts are.
QString MachineSettingsFile(const EditionBranding& branding);

// Puts the hidden modes into the features. Gives the level of the debug log.
int ReadMachineSettings(const QString& file, EditionFeatures& features);
