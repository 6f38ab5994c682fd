#pragma once

#include "view/childwindow.h"

#include <QKeySequence>
#include <QString>
#include <functional>
#include <map>
#include <optional>
#include <variant>
#include <vector>

class QMenu;
class Shell;

// The context of a command: the program around it and the window in front.
struct Target {
    Shell& shell;
    ChildWindow* window = nullptr;
    CScopeView* view = nullptr; // the image view of that window

    // The images that are selected in that window; all that it lists when none is.
    QList<ChosenImage> ChosenImages() const;
};

// Numbers mean something only together with their owner: several menus use the same ones.
enum class CommandOwner { App, MainFrame, LiveFrame, View, FoldersPane, Browser, Strip };

struct CommandId {
    CommandOwner owner;
    int number;
    auto operator<=>(const CommandId&) const = default;
};

enum class Editions { Both, Microscope, Astronomy };

// A menu of the menu bar, or one inside another.
struct MenuRow {
    const char* name; // such as "image" or "image.rotate"
    const char* text; // its "ids_" key, the text with the & of its letter
    int order;        // where it stands in its parent, as for commands
    const char* parent = nullptr;
    Editions editions = Editions::Both;
};

struct MenuPlace {
    const char* menu;
    int order;
};

// One command: menus, toolbars and keys are built from these rows and from nothing else. Optional members that stay
// empty mean: always enabled, never checked, no icon, no key, not on the toolbar.
struct Command {
    CommandId id;
    const char* text;           // "ids_" key of the menu text
    const char* menu = nullptr; // MenuRow::name
    int order = 0;              // in the menu; a line separates different hundreds
    WindowKinds windows = WindowKinds::Any();
    std::function<void(const Target&)> run;
    std::function<bool(const Target&)> enabled;
    std::function<bool(const Target&)> checked;
    std::function<QString(const Target&)> label; // a text that changes with the state, in place of text
    const char* icon = nullptr;                  // name in the icon theme, or of a file in resources/icons
    QList<QKeySequence> keys;
    int toolbar = 0; // place on the main toolbar; a line separates different hundreds
    Editions editions = Editions::Both;
    std::function<void(QMenu&, const Target&)> fill; // makes this row a submenu, filled each time it opens
    std::vector<MenuPlace> alsoIn;                   // further menus; a context menu needs no MenuRow
    std::function<QString(const Target&)> hint;      // why it is disabled, as its tip; may be empty

    std::optional<int> OrderIn(const char* menuName) const; // none when it isn't in that menu
};

// A widget on the main toolbar, such as the zoom box.
struct ToolWidget {
    int toolbar;
    std::function<QWidget*(Shell&)> create;
    Editions editions = Editions::Both;
};

// A further toolbar, in a row below the main one.
struct ToolBarRow {
    struct Button {
        int order; // a line separates different hundreds
        // The name of a menu gives a drop-down button of its commands, which repeats the one that was used last.
        std::variant<CommandId, const char*> content;
    };
    const char* title; // "ids_" key
    std::vector<Button> buttons;
    Editions editions = Editions::Both;
};

// A field of the status bar, shown while one of its kinds of window is in front.
struct StatusField {
    int id;
    WindowKinds windows;
    const char* sampleText;                     // or its key; as wide as the widest: reserves the room
    std::function<QString(const Target&)> text; // empty function: set with Shell::SetStatusText
    Editions editions = Editions::Both;
    std::function<void(Shell&)> doubleClick = nullptr;
    bool isPrompt = false;                               // stands at the left, in the room that the others leave
    std::function<QColor(const Target&)> lamp = nullptr; // a dot before the text; none for an invalid colour
};

// A pane that docks at the main window's edges. Made once, hidden or shown by the user.
struct PaneRow {
    int id;
    const char* title; // "ids_" key
    const char* icon;
    Qt::DockWidgetArea area;
    bool shownAtFirst;
    std::function<QWidget*(Shell&)> create;
    Editions editions = Editions::Both;
    bool autoHide = false;                    // not shown at first, but a button at the window's edge stands for it
    WindowKinds windows = WindowKinds::Any(); // the kinds of window that it supports; for others it is hidden
};

// A page of the preferences. Values count only once Apply has returned.
class CPreferencePage : public QWidget {
    Q_OBJECT
public:
    using QWidget::QWidget;
    // Stores the values. Throws a Failure for what the user has to mend, with the focus on its field.
    virtual void Apply() = 0;
signals:
    void Modified();
};

struct PreferenceRow {
    const char* title; // "ids_" key
    int order;
    std::function<CPreferencePage*(Shell&)> create;
    Editions editions = Editions::Both;
    const char* sheet = "ids_preferences"; // the dialog that it is in, by the key of its title
};

// Files that open in a kind of window of their own; all others are still images.
struct FileWindowRow {
    using MakeWindow = std::function<ChildWindow*(Shell&)>;
    QStringList extensions;                              // in small letters
    std::function<MakeWindow(const QString& path)> read; // on a worker; throws a Failure
};

// Attaches a feature, such as measuring, to the views of some kinds of window.
struct LayerRow {
    WindowKinds windows;
    std::function<void(Shell&, CScopeView&)> attach; // adds its ViewLayer to a new view
};

// The rows of all folders. Each folder has a Register function that adds its own at start-up; the main frame builds the
// window from the table.
class CommandTable {
public:
    explicit CommandTable(bool astronomy) : m_astronomy(astronomy) {}

    // Ignores rows of the other edition, so nobody else needs to check.
    void Add(MenuRow row);
    void Add(Command row);
    void Add(ToolWidget row);
    void Add(ToolBarRow row);
    void Add(StatusField row);
    void Add(PaneRow row);
    void Add(PreferenceRow row);
    void Add(FileWindowRow row) { m_fileWindows.push_back(std::move(row)); }
    void Add(LayerRow row) { m_layers.push_back(std::move(row)); }

    const std::vector<MenuRow>& Menus() const { return m_menus; }
    const std::vector<Command>& Commands() const { return m_commands; }
    const std::vector<ToolWidget>& ToolWidgets() const { return m_toolWidgets; }
    const std::vector<ToolBarRow>& ToolBars() const { return m_toolBars; }
    const std::vector<StatusField>& StatusFields() const { return m_statusFields; }
    const std::vector<PaneRow>& Panes() const { return m_panes; }
    const std::vector<PreferenceRow>& Preferences() const { return m_preferences; }
    const std::vector<LayerRow>& Layers() const { return m_layers; }

    const Command* Find(CommandId id) const;
    const FileWindowRow* FindFileWindow(const QString& path) const; // by its extension; null for a still image

private:
    bool Has(Editions editions) const;
    bool m_astronomy;
    std::vector<MenuRow> m_menus;
    std::vector<Command> m_commands;
    std::vector<ToolWidget> m_toolWidgets;
    std::vector<ToolBarRow> m_toolBars;
    std::vector<StatusField> m_statusFields;
    std::vector<PaneRow> m_panes;
    std::vector<PreferenceRow> m_preferences;
    std::vector<FileWindowRow> m_fileWindows;
    std::vector<LayerRow> m_layers;
};

bool IsEnabled(const Command& command, const Target& target);

// The function and the enabled state of a command of the Edit menu: the window handles it if it can, else it is applied
// to the image.
std::function<void(const Target&)> EditCommand(EditAction action, std::function<void(const Target&)> ofImage = {});
std::function<bool(const Target&)> EditEnabled(EditAction action, std::function<bool(const Target&)> ofImage = {});
bool Run(const Command& command, const Target& target); // only when enabled, inside Guarded

// Items of a menu or toolbar: added by their order, with a line between different hundreds.
struct PlacedItem {
    int order;
    std::function<void()> add;
};
void AddInOrder(std::vector<PlacedItem> items, const std::function<void()>& addLine);

// The commands of a menu as a popup for the current target, in the order of their rows.
void FillMenu(QMenu& menu, const CommandTable& table, const char* name, const Target& target);
