#pragma once

#include "base/jobs.h"

#include <QColor>
#include <QDialog>
#include <QDialogButtonBox>
#include <QLineEdit>
#include <QPushButton>
#include <QToolButton>
#include <functional>
#include <optional>

class QLabel;
class QMenu;

// Dialogs and controls that every feature uses. A new dialog calls glossan_dialog at the end of its constructor.

// OK (or Save) and Cancel, bound to the dialog's accept and reject, to be put into its layout.
QDialogButtonBox* MakeOkCancel(QDialog* dialog, QDialogButtonBox::StandardButton ok = QDialogButtonBox::Ok);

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

// Any colour. Not valid when the user cancels. GTK's dialog would darken the image, and be light beside dark windows.
QColor AskColor(const QColor& initial, QWidget* parent);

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
