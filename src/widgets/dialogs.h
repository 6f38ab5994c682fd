#pragma once

#include "base/jobs.h"
#include "base/presets.h"

#include <QColor>
#include <QDialog>
#include <QLineEdit>
#include <QPushButton>
#include <QToolButton>
#include <functional>
#include <optional>

class QDialogButtonBox;
class QLabel;
class QMenu;

// Dialogs and controls that every feature uses. A new dialog calls glossan_dialog at the end of its constructor.

// OK and Cancel, bound to the dialog's accept and reject, to be put into its layout.
QDialogButtonBox* MakeOkCancel(QDialog* dialog);

// Asks for a name. valid may refuse what is typed; OK is enabled only for a name that counts.
struct NameQuestion {
    QString title;
    QString label;
    QString text; // at the start
    int longest = 64;
    bool required = true;
    std::function<bool(const QString&)> valid;
};
std::optional<QString> AskName(QWidget* parent, const NameQuestion& question); // trimmed

// A folder or file to type or to browse for.
class CPathEdit : public QWidget {
    Q_OBJECT
public:
    enum class Kind { Folder, OpenFile, SaveFile };
    explicit CPathEdit(Kind kind, QWidget* parent = nullptr);
    QString Path() const; // trimmed
    void SetPath(const QString& path);

signals:
    void Changed();

private:
    void Browse();
    Kind m_kind;
    QLineEdit* m_edit;
};

// A colour to choose. With an automatic colour there is an entry for it; no colour then means automatic.
class CColorButton : public QToolButton {
    Q_OBJECT
public:
    explicit CColorButton(QWidget* parent = nullptr);
    void SetAutomatic(std::optional<QColor> automatic);
    void SetColor(std::optional<QColor> color);
    std::optional<QColor> Color() const { return m_color; }

signals:
    void Changed();

private:
    void FillColorMenu();
    void Choose(std::optional<QColor> color);
    void ShowColor();
    std::optional<QColor> m_automatic;
    std::optional<QColor> m_color;
};

// The menu of a preset list: save the present state, manage the list, and the presets to load.
struct PresetMenu {
    PresetStore& store;
    std::function<QByteArray()> current;          // what Save keeps
    std::function<void(const QByteArray&)> apply; // loads a preset
};
void FillPresetMenu(QMenu& menu, QWidget* parent, const PresetMenu& presets);
void ManagePresets(QWidget* parent, PresetStore& store); // rename, delete, order
