#pragma once

#include <map>

class CDockablePaneEx;
class CommandTable;
class QMainWindow;
class Shell;

// The docking panes of the main window, arranged as at the first start: those of one side share their place as tabs,
// the last one in front. A stored layout is restored over this.
class DockPanes {
public:
    DockPanes(QMainWindow& window, Shell& shell, const CommandTable& commands);

    void Show(int id); // in front of its tabs
    void Pin(int id);  // shows it if it is still auto-hidden

private:
    std::map<int, CDockablePaneEx*> m_panes;
};
