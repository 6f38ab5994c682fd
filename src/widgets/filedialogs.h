#pragma once

#include <QString>
#include <QStringList>

class QFileDialog;
class QLineEdit;
class QWidget;

// Where a file dialog begins. Qt looks at its folders on the window's thread, so every dialog is made with this: the
// proposed path or folder if its drive answers, else the folder of the last dialog, else the user's home.
QString StartPlace(const QString& proposed = {});
void ShowHiddenPlaces(); // once that dialog is gone: the places at its side whose drives didn't answer
QStringList ExistingFolders(const QStringList& folders); // of those given, without any that doesn't answer
QString PicturesFolder();                                // the user's. Empty when his home doesn't answer

// Dialogs for one type of file, and "all files". The path is empty when the user cancels.
struct FileType {
    QString name;      // as the filter shows it
    QString extension; // without the dot; added to a name that has none
    QString Filter() const;
};
enum class ExistingFile { Confirm, Accept };
QString AskOpenPath(QWidget* parent, const FileType& type, const QString& folder = {});
QString AskSavePath(QWidget* parent, const FileType& type, const QString& proposed = {}, // a path, or a folder
                    ExistingFile existing = ExistingFile::Confirm);
// Proposes a name in the folder of the last dialog. filter: of its file types; empty: all files.
QString AskSavePathOf(QWidget* parent, const QString& name, const QString& extension, const QString& filter = {});

// For other dialogs.
QString ChooseSavePath(QFileDialog& dialog);               // runs it, and asks before a file is replaced
bool MayReplaceFile(QWidget* parent, const QString& path); // asks about a file that is there
QLineEdit* NameEdit(const QFileDialog& dialog);            // null in the desktop's own dialogs, which have no widgets
// What the user has chosen or typed, also when quotes are part of the name: Qt takes them for those around several.
QString ChosenPath(const QFileDialog& dialog);
// Whether a dialog for saving asks that itself about its selectedFiles(). It is told to leave it to the caller where it
// would ask about another file: the desktop's own ones do so before a name gets its extension, Qt's at a name with
// quotes.
bool ConfirmsOverwrite(QFileDialog& dialog);
