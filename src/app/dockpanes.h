#pragma once

#include "view/childwindow.h"

#include <map>

class CDockablePaneEx;
class CommandTable;
class QDockWidget;
class QMainWindow;
class Shell;

// The docking panes of the main window, arranged as at the first start: those of one side share their place as tabs,
// the last one in front. A stored layout is restored over this.
class DockPanes {
public:
    DockPanes(QMainWindow& window, Shell& shell, const CommandTable& commands);

    void Show(int id);    // in front of its tabs
    void Pin(int id);     // shows it if it is still auto-hidden
    void Uncover(int id); // brings the neighbour back that was in front before Show

    QWidgetList InFront() const;                // what is in them, from left to right
    bool IsCovered(const QWidget* field) const; // its pane is behind the tab of another one

    // Those that have nothing to show of the window in front go, and come back with one of which they have.
    void Follow(WindowKind front);
    void ComeBack(); // all of them, as the user wants them: for storing the layout

private:
    static bool IsInFront(const QDockWidget* dock);
    struct Pane {
        CDockablePaneEx* dock;
        WindowKinds windows;
        bool isAway = false; // until then
        bool wasInFront = false;
        QDockWidget* covered = nullptr;
    };
    void ComeBack(Pane& pane);

    QMainWindow& m_window;
    std::map<int, Pane> m_panes;
};
