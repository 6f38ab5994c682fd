#pragma once

#include <map>

class CommandTable;
class QDockWidget;
class QMainWindow;
class QToolBar;
class Shell;

// The docking panes of the main window, arranged as at the first start: those of one side share their place as tabs,
// the last one in front. A stored layout is restored over this.
class DockPanes {
public:
    DockPanes(QMainWindow& window, Shell& shell, const CommandTable& commands);

    void Show(int id); // in front of its tabs
    void Pin(int id);  // shows it if it is still auto-hidden

private:
    struct Pane {
        QDockWidget* dock;
        QToolBar* autoHideBar; // stands in its place until it is first shown; null: it has none
    };
    std::map<int, Pane> m_panes;
};
