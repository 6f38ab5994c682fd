#pragma once

#include <QFileDialog>
#include <functional>

// Every file dialog is made by this, and begins at StartPlace. The user sees GTK's on every desktop: Qt's own waits for
// a drive that doesn't answer, and the window with it.
QFileDialog MakeFileDialog(QWidget* parent, const QString& title, const QStringList& places = {},
                           const QString& filter = {});
// The first place that is there and whose drive answers: a folder or, where only one is given, also the path of a new
// file, which keeps its name. Else the folder of the last dialog, else the home.
QString StartPlace(QStringList places = {});
QString PicturesFolder(); // the user's. Empty when his home doesn't answer

// The types of files that a dialog lists. GTK's tells capital letters from small ones.
QString FileFilter(const QString& name, const QStringList& extensions);
QString AllFiles();
QString ExtensionOf(const QString& filter); // the first one; empty for "all files"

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
QString AskSavePathOf(QWidget* parent, const QString& name, const QString& filter = {});

// The same for any types of files.
QString AskOpenPath(QWidget* parent, const QString& title, const QStringList& places = {}, const QString& filter = {});

// For other dialogs.
QStringList ChooseOpenPaths(QFileDialog& dialog);          // runs it until what is chosen is there
QString ChooseSavePath(QFileDialog& dialog);               // runs it, and asks before a file is replaced
bool MayReplaceFile(QWidget* parent, const QString& path); // asks about a file that is there
// The same, where take() gives the path or, when the user has to choose another one, nothing.
QString ChooseSavePath(QFileDialog& dialog, const std::function<QString()>& take);
QString ChosenPath(const QFileDialog& dialog);
// fitting() gives the path for the type that the user has chosen; by default each type has one extension.
void LetNameFollowType(QFileDialog& dialog, std::function<QString(const QString& type)> fitting = {});
