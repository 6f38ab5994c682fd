#pragma once

#include "base/jobs.h"

#include <QColor>
#include <QDialog>
#include <QLineEdit>
#include <QPushButton>
#include <QToolButton>
#include <functional>
#include <optional>

class QDialogButtonBox;
class QFileDialog;
class QLabel;
class QMenu;

// Dialogs and controls that every feature uses. A new dialog calls glossan_dialog at the end of its constructor.

// OK and Cancel, bound to the dialog's accept and reject, to be put into its layout.
QDialogButtonBox* MakeOkCancel(QDialog* dialog);

// Adds a button that isn't the dialog's default one. action runs inside Guarded.
QPushButton* AddButton(QLayout& layout, const char* objectName, const QString& text, std::function<void()> action);

struct NameQuestion {
    QString title{}; // empty: "Name"
    QString label{}; // likewise
    QString text{};  // initial
    int maxLength = 64;
    bool required = true;
    std::function<bool(const QString&)> valid{};   // OK is enabled only for a valid name
    std::function<bool(const QString&)> isTaken{}; // OK refuses such a name with a message, and the dialog stays
};

// Asks for a name.
class CNameDlg : public QDialog {
    Q_OBJECT
public:
    CNameDlg(QWidget* parent, NameQuestion question, const char* dialog = "IDD_NAME");
    QString Name() const { return m_edit->text().trimmed(); }
    void accept() override;

private:
    NameQuestion m_question;
    QLineEdit* m_edit;
};
std::optional<QString> AskName(QWidget* parent, const NameQuestion& question); // nothing: cancelled

// File dialogs for one type of file, and "all files". The path is empty when the user cancels.
struct FileType {
    QString name;      // as the filter shows it
    QString extension; // without the dot; added to a name that has none
    QString Filter() const;
};
enum class ExistingFile { Confirm, Accept };
// Where a file dialog begins. A dialog looks at its folders on the window's thread, so every one is made with this: the
// proposed path or folder if its drive answers, else the folder of the last dialog, else the user's home.
QString StartPlace(const QString& proposed = {});
QStringList ExistingFolders(const QStringList& folders); // of those given, without any that doesn't answer
QString PicturesFolder();                                // the user's. Empty when his home doesn't answer
QString AskOpenPath(QWidget* parent, const FileType& type, const QString& folder = {});
bool MayReplaceFile(QWidget* parent, const QString& path); // asks about a file that is there
QLineEdit* NameEdit(const QFileDialog& dialog);            // null in the desktop's own dialogs, which have no widgets
// What the user has chosen or typed, also when quotes are part of the name: Qt takes them for those around several.
QString ChosenPath(const QFileDialog& dialog);
// Whether a dialog for saving asks that itself about its selectedFiles(). It is told to leave it to the caller where it
// would ask about another file: the desktop's own ones do so before a name gets its extension, Qt's at a name with
// quotes.
bool ConfirmsOverwrite(QFileDialog& dialog);
QString ChooseSavePath(QFileDialog& dialog); // runs it, and asks in either case
QString AskSavePath(QWidget* parent, const FileType& type, const QString& proposed = {}, // a path, or a folder
                    ExistingFile existing = ExistingFile::Confirm);

// A folder or file to type or to browse for. Whoever writes the file asks before replacing one.
class CPathEdit : public QWidget {
    Q_OBJECT
public:
    enum class Kind { Folder, OpenFile, SaveFile };
    explicit CPathEdit(Kind kind, QWidget* parent = nullptr);
    QString Path() const; // trimmed
    void SetPath(const QString& path);
    void SetFilter(const QString& filter) { m_filter = filter; } // of its file dialog
    void SetBase(const QString& folder) { m_base = folder; }     // where a relative path lies

signals:
    void Changed();

private:
    void Browse();
    Kind m_kind;
    QString m_filter;
    QString m_base;
    QLineEdit* m_edit;
};

// What a popup of colours offers. Choosing its automatic entry gives no colour.
struct ColorChoice {
    std::optional<QColor> current{};
    std::optional<QColor> automatic{}; // none: no such entry
    QList<QColor> palette{};           // empty: the usual colours
    int columns = 10;
};
void FillColorMenu(QMenu& menu, const ColorChoice& choice, const std::function<void(std::optional<QColor>)>& chosen);

// A colour to choose. With an automatic colour there is an entry for it; no colour then means automatic.
class CColorButton : public QToolButton {
    Q_OBJECT
public:
    explicit CColorButton(QWidget* parent = nullptr);
    void SetAutomatic(std::optional<QColor> automatic);
    void SetColor(std::optional<QColor> color);
    void SetColorPalette(const QList<QColor>& palette) { m_choice.palette = palette; }
    std::optional<QColor> Color() const { return m_choice.current; }

signals:
    void Changed();

private:
    void Choose(std::optional<QColor> color);
    void ShowColor();
    ColorChoice m_choice;
};
