#pragma once

#include <QStringList>

class ProgramPaths;
class Shell;

// The names of the objects that the astronomy edition offers as the target of its captures.

inline constexpr int kMaxTargetLength = 100; // it is also a name of folders

// Files of the type ".tgt". Both throw a Failure that names the file.
QStringList LoadTargetFile(const QString& path);
void SaveTargetFile(const QString& path, const QStringList& names);

// The user's own, or the sun, the moon and the planets where those can't be read.
QStringList TargetNameList(const ProgramPaths& paths);

// Makes these the user's own. A current target that isn't among them any more becomes none.
void ApplyTargetList(Shell& shell, const QStringList& names);
