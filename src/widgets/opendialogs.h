#pragma once

#include <QObject>
#include <functional>

bool IsDialogOpen(); // a modal one, or a menu

// Runs the action, inside Guarded, as soon as no modal dialog and no menu is open: it may close or cover what they work
// on. An action that returns false isn't ready yet and is tried again.
void WhenNoDialogIsOpen(QObject* context, const std::function<bool()>& action);
