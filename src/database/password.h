#pragma once

#include "database/core/settings.h"

#include <functional>
#include <optional>

class QObject;

// The password of the stored connection is kept in the desktop's keyring, and nowhere else. The keyring answers from
// the event loop, and may first ask the user to unlock it; no answer comes once the receiver is gone.
// With accounts, each user of the program has his own.

void SaveDbPassword(const DbProfile& profile, const QString& password, QObject* receiver);
// Gives nothing when there is a password but no keyring has it, or when it is for another server: the user has to be
// asked. May answer at once.
void LoadDbPassword(const DbProfile& profile, QObject* receiver, std::function<void(std::optional<QString>)> done);
