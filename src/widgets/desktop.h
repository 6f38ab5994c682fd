#pragma once

#include <QString>
#include <chrono>

// Opens a file or a folder with the desktop's program for it. Where there is none, the failure with that key names the
// path: it is thrown, or reported once the desktop has answered.
void OpenWithDesktop(const QString& path, const char* failureKey = "ids_noprogram");

// Runs a program like xdg-open, without waiting for it, and reports the failure when it soon ends badly. Some openers
// stay until the document is closed: what ends later was a program for it, and how it ends is its own matter.
void RunOpener(const QString& opener, const QString& path, const char* failureKey,
               std::chrono::milliseconds soon = std::chrono::seconds(20));
