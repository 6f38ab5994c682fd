#include "app/commandbars.h"

#include "base/failure.h"
#include "platform/glossan/glossan.h"
#include "widgets/dialogkeys.h"
#include "widgets/icons.h"

#include <QAbstractItemView>
#include <QAbstractSpinBox>
#include <QApplication>
#include <QComboBox>
#include <QKeyEvent>
#include <QMainWindow>
#include <QMenuBar>
#include <QToolBar>
#include <QToolButton>
#include <QWindow>

namespace {
// "Save (Ctrl+S)", unless there is a hint.
void SetTip(QAction& action, const QString& hint = {})
{
    const QString key = action.shortcut().toString(QKeySequence::NativeText);
    const QString usual = key.isEmpty() ? action.iconText() : QStringLiteral("%1 (%2)").arg(action.iconText(), key);
    action.setToolTip(hint.isEmpty() ? usual : hint);
}

void SetText(QAction& action, const QString& text)
{
    if (text == action.text()) return;
    action.setText(text);
    SetTip(action);
}

// "3 Points" alone says nothing on a toolbar.
QString NameWithMenu(const QAction& action, const QMenu& menu)
{
    return QStringLiteral("%1: %2").arg(menu.menuAction()->iconText(), action.iconText());
}

// The commands of a menu and its submenus. Each menu takes the icon of its first command.
QList<QAction*> PrepareCommands(QMenu& menu)
{
    QList<QAction*> commands;
    for (QAction* action : menu.actions()) {
        if (QMenu* submenu = QMenu::menuInAction(action)) {
            commands += PrepareCommands(*submenu);
        } else if (!action->isSeparator()) {
            action->setToolTip(NameWithMenu(*action, menu));
            commands += action;
        }
    }
    menu.setIcon(commands.first()->icon());
    return commands;
}

// Shows the command of the menu that was checked last, however it was chosen.
void AddDropDownButton(QToolBar& bar, QMenu& menu, const char* name)
{
    auto* button = new QToolButton;
    button->setObjectName(QLatin1String(name));
    button->setAutoRaise(true);
    button->setFocusPolicy(Qt::NoFocus);
    button->setIconSize(bar.iconSize());
    button->setMenu(&menu);
    button->setPopupMode(QToolButton::MenuButtonPopup);
    const QList<QAction*> commands = PrepareCommands(menu);
    button->setDefaultAction(commands.first());
    for (QAction* action : commands)
        QObject::connect(action, &QAction::toggled, button, [button, action](bool checked) {
            if (checked) button->setDefaultAction(action);
        });
    bar.addWidget(button);
}

void AddButton(QToolBar& bar, QAction* action)
{
    bar.addAction(action);
    auto* button = qobject_cast<QToolButton*>(bar.widgetForAction(action));
    if (button && action->menu()) button->setPopupMode(QToolButton::InstantPopup);
}

// Shortcuts, menus and toolbars leave the focus where it is, but a command must see the number that is being typed.
void CommitFocusedField()
{
    if (auto* field = qobject_cast<QAbstractSpinBox*>(QApplication::focusWidget())) EndTyping(*field);
}

// Space plays a video, but without a mouse it also presses buttons, opens lists and ticks their rows.
bool IsForField(const QKeyEvent& key)
{
    const QWidget* field = QApplication::focusWidget();
    return key.key() == Qt::Key_Space &&
           (qobject_cast<const QAbstractButton*>(field) || qobject_cast<const QComboBox*>(field) ||
            qobject_cast<const QAbstractItemView*>(field));
}

// Shift and F10 are the Menu key, which many keyboards lack. No shortcut: it also ends an object that is being drawn.
bool OpenContextMenu(const QKeyEvent& key)
{
    QWindow* window = QGuiApplication::focusWindow();
    if (key.keyCombination() != (Qt::SHIFT | Qt::Key_F10) || !window || QApplication::activePopupWidget()) return false;
    QContextMenuEvent menuKey(QContextMenuEvent::Keyboard, {}, {});
    QCoreApplication::sendEvent(window, &menuKey);
    return true;
}
} // namespace

CommandBars::CommandBars(QMainWindow& window, Shell& shell, const CommandTable& table, std::function<Target()> target)
    : QObject(&window), m_window(window), m_table(table), m_target(std::move(target)), m_toolbar(new QToolBar(&window))
{
    for (const Command& command : table.Commands())
        m_actions.push_back(MakeAction(command));
    BuildMenus();
    BuildToolBar(shell);
    for (const ToolBarRow& row : table.ToolBars())
        BuildToolBar(row);
    qApp->installEventFilter(this); // floating panes are windows of their own
}

bool CommandBars::eventFilter(QObject*, QEvent* event)
{
    if (event->type() == QEvent::KeyPress) return OpenContextMenu(static_cast<QKeyEvent&>(*event));
    if (event->type() != QEvent::ShortcutOverride) return false;
    const auto& key = static_cast<QKeyEvent&>(*event);
    // Save is disabled until something has changed, and the number that is being typed may be that change.
    if (key.matches(QKeySequence::Save) && !QApplication::activeModalWidget()) {
        CommitFocusedField();
        Update();
    }
    if (!IsForField(key)) return false;
    event->accept();
    return true;
}

QAction* CommandBars::MakeAction(const Command& command)
{
    auto* action = new QAction(this);
    if (command.icon) action->setIcon(ProgramIcon(command.icon));
    action->setShortcuts(command.keys);
    action->setCheckable(bool(command.checked));
    SetText(*action, glossan_string(command.text));
    m_window.addAction(action); // the key works while menu bar and toolbar are hidden, too
    if (command.fill) {
        auto* menu = new QMenu(&m_window);
        action->setMenu(menu);
        connect(menu, &QMenu::aboutToShow, this, [this, menu, &command] {
            menu->clear();
            Guarded([&] { command.fill(*menu, m_target()); });
        });
    } else {
        connect(action, &QAction::triggered, this, [this, &command] {
            CommitFocusedField();
            Run(command, m_target());
            emit Triggered();
        });
    }
    return action;
}

void CommandBars::BuildMenus()
{
    std::vector<PlacedItem> menus;
    for (const MenuRow& row : m_table.Menus())
        if (!row.parent)
            menus.push_back({row.order, [this, &row] {
                                 auto* menu = new QMenu(glossan_string(row.text), &m_window);
                                 // A dialog that closes, for one, doesn't tell that its command can run again.
                                 connect(menu, &QMenu::aboutToShow, this, [this] { Guarded([this] { Update(); }); });
                                 if (BuildMenu(*menu, row.name)) m_window.menuBar()->addMenu(menu);
                             }});
    AddInOrder(std::move(menus), [] {});
}

// False: nothing is in it.
bool CommandBars::BuildMenu(QMenu& menu, const char* name)
{
    std::vector<PlacedItem> items;
    for (size_t i = 0; i < m_actions.size(); ++i)
        if (const auto order = m_table.Commands()[i].OrderIn(name)) {
            items.push_back({*order, [&menu, action = m_actions[i]] { menu.addAction(action); }});
            if (m_table.Commands()[i].hint) menu.setToolTipsVisible(true);
        }
    for (const MenuRow& row : m_table.Menus())
        if (qstrcmp(row.parent, name) == 0)
            items.push_back({row.order, [this, &menu, &row] {
                                 auto* inner = new QMenu(glossan_string(row.text), &menu);
                                 if (BuildMenu(*inner, row.name)) menu.addMenu(inner);
                             }});
    AddInOrder(std::move(items), [&menu] { menu.addSeparator(); });
    m_menus[name] = &menu;
    return !menu.isEmpty();
}

void CommandBars::BuildToolBar(Shell& shell)
{
    m_toolbar->setObjectName(QStringLiteral("main"));
    m_toolbar->setWindowTitle(glossan_string("ids_maintoolbar"));
    m_toolbar->setIconSize({22, 22}); // the grid on which the icons are drawn: others blur them
    m_window.addToolBar(m_toolbar);

    std::vector<PlacedItem> items;
    for (size_t i = 0; i < m_actions.size(); ++i)
        if (const Command& command = m_table.Commands()[i]; command.toolbar > 0) {
            QAction* action = m_actions[i];
            const QMenu* menu = m_menus.value(command.menu);
            if (menu && qobject_cast<QMenu*>(menu->parent())) {
                action->setIconText(NameWithMenu(*action, *menu));
                SetTip(*action);
            }
            items.push_back({command.toolbar, [this, action] { AddButton(*m_toolbar, action); }});
        }
    for (const ToolWidget& row : m_table.ToolWidgets())
        items.push_back({row.toolbar, [this, &row, &shell] { m_toolbar->addWidget(row.create(shell)); }});
    AddInOrder(std::move(items), [this] { m_toolbar->addSeparator(); });
}

void CommandBars::BuildToolBar(const ToolBarRow& row)
{
    auto* bar = new QToolBar(glossan_string(row.title), &m_window);
    bar->setObjectName(QLatin1String(row.title));
    bar->setIconSize(m_toolbar->iconSize());
    m_window.addToolBarBreak();
    m_window.addToolBar(bar);

    std::vector<PlacedItem> items;
    for (const ToolBarRow::Button& button : row.buttons)
        items.push_back({button.order, [this, bar, &button] {
                             if (const auto* menu = std::get_if<const char*>(&button.content))
                                 AddDropDownButton(*bar, *m_menus.value(*menu), *menu);
                             else
                                 AddButton(*bar, ActionOf(std::get<CommandId>(button.content)));
                         }});
    AddInOrder(std::move(items), [bar] { bar->addSeparator(); });
}

void CommandBars::Update()
{
    const Target target = m_target();
    for (size_t i = 0; i < m_actions.size(); ++i) {
        const Command& command = m_table.Commands()[i];
        m_actions[i]->setEnabled(IsEnabled(command, target));
        if (command.checked) m_actions[i]->setChecked(command.checked(target));
        if (command.label) SetText(*m_actions[i], command.label(target));
        if (command.hint) SetTip(*m_actions[i], command.hint(target));
    }
}

QAction* CommandBars::ActionOf(CommandId id) const
{
    for (size_t i = 0; i < m_actions.size(); ++i)
        if (m_table.Commands()[i].id == id) return m_actions[i];
    return nullptr;
}
