#pragma once

#include "base/failure.h"

#include <QString>
#include <QWidget>
#include <functional>

// The one way to tell the user something, and to ask. Titles are the program's name.
enum class MessageKind { Information, Warning, Error };
void ShowMessage(QWidget* parent, const QString& text, MessageKind kind = MessageKind::Information);
enum class DefaultAnswer { Yes, No };
bool AskYesNo(QWidget* parent, const QString& question, DefaultAnswer answer = DefaultAnswer::Yes);

// Asks about something that goes on meanwhile: the message follows the question, and closes with No once that is empty.
bool AskWhile(QWidget* parent, const std::function<QString()>& question);

// Whether the user wants the first of two ways, which their buttons name. Throws Cancelled for neither.
bool AskForFirst(QWidget* parent, const QString& question, const QString& first, const QString& second);

enum class SaveAnswer { Save, Discard, Cancel };
SaveAnswer AskToSave(QWidget* parent, const QString& question);

// The text of a failure: its key's text with its arguments, the library's words below.
QString FailureText(const Failure& failure);

// Shows the failures of Guarded in a message. From other threads, equal failures that come while one is still on the
// screen are counted in it instead of opening more. Installed once at start-up.
void InstallFailureMessages(QWidget* parent);
// Until then, failures wait for the event loop and are shown one after the other.
void DelayFailureMessages();
// At a logout, and at the end, when the event loop no longer runs: shows all that the user hasn't confirmed.
void ShowAllFailures();
