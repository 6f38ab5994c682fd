#pragma once

#include "base/profile.h"

#include <functional>
#include <optional>

class QObject;

// The password of the stored connection is kept in the desktop's keyring, and nowhere else. The keyring answers from
// the event loop, and may first ask the user to unlock it; no answer comes once the receiver is gone.

void SaveDbPassword(Profile& profile, const QString& password, QObject* receiver);
// Gives nothing when there is a password but no keyring has it: the user has to be asked. May answer at once.
void LoadDbPassword(const Profile& profile, QObject* receiver, std::function<void(std::optional<QString>)> done);
