#pragma once

#include "view/commands.h"

#include <QHash>
#include <QObject>

class QAction;
class QMainWindow;
class QMenu;
class QToolBar;

// The menu bar, the toolbars and the keys of a window, made from the command table: one QAction for each command.
class CommandBars : public QObject {
    Q_OBJECT
public:
    CommandBars(QMainWindow& window, Shell& shell, const CommandTable& table, std::function<Target()> target);

    void Update();                         // enabled, checked and changing texts
    QAction* ActionOf(CommandId id) const; // null when there is no such command

signals:
    void Triggered(); // a command has run

private:
    bool eventFilter(QObject* receiver, QEvent* event) override;
    QAction* MakeAction(const Command& command);
    void BuildMenus();
    bool BuildMenu(QMenu& menu, const char* name);
    void BuildToolBar(Shell& shell);
    void BuildToolBar(const ToolBarRow& row);

    QMainWindow& m_window;
    const CommandTable& m_table;
    std::function<Target()> m_target;
    std::vector<QAction*> m_actions;   // one for each command, in the order of the table
    QHash<QByteArray, QMenu*> m_menus; // by MenuRow::name
    QToolBar* m_toolbar;
};
