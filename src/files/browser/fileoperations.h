#pragma once

#include <QStringList>

class QMimeData;
class Shell;

// What a file manager does with files. Each asks before anything is lost, and throws a Failure for the first file with
// which it doesn't succeed, or Cancelled; what was done until then stays done.

enum class Deletion { ToTrash, ForGood };
void DeleteFiles(Shell& shell, const QStringList& paths, Deletion deletion);

// Brings files and folders into a folder: as copies, moved, or as shortcuts.
void PasteFiles(Shell& shell, const QStringList& paths, const QString& folder, Qt::DropAction action);

// Files on the clipboard or in a drag, as the desktops' file managers hand them over. The caller owns the data.
QMimeData* MimeOfFiles(const QStringList& paths, bool areCut = false);
QStringList FilesOfMime(const QMimeData* data);
bool AreCutFiles(const QMimeData& data);
// Whether this program has cut them. Unlike the others it doesn't ask another program, which can take long.
bool AreOwnCutFiles(const QMimeData* data);
