#pragma once

#include <QString>

// Opens a file or a folder with the desktop's program for it. Where there is none, the failure with that key names the
// path: it is thrown, or reported once the desktop has answered.
void OpenWithDesktop(const QString& path, const char* failureKey = "ids_noprogram");

// Runs a program like xdg-open, without waiting for it, and reports the failure unless it ends well.
void RunOpener(const QString& opener, const QString& path, const char* failureKey);
