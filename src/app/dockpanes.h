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

    void Show(int id);                    // in front of its tabs
    void Pin(int id);                     // shows it if it is still auto-hidden, or if Show has covered it
    void Uncover(int id);                 // brings the tab to the front again that Show has covered
    void SetCovered(int id, int covered); // as if Show(id) had covered that one

    QWidgetList InFront() const;                // what is in them, from left to right
    bool IsCovered(const QWidget* field) const; // its pane is behind the tab of another one

    // Hides the panes that don't support the window in front, and shows them again with a window that they support.
    void Follow(WindowKind front);
    void ComeBack(); // shows all panes as the user has arranged them, to store the layout

private:
    static bool IsInFront(const QDockWidget* dock);
    struct Pane {
        CDockablePaneEx* dock;
        WindowKinds windows;
        bool isAway = false; // hidden by Follow
        bool wasInFront = false;
        QDockWidget* covered = nullptr;
    };
    void ComeBack(Pane& pane);

    QMainWindow& m_window;
    std::map<int, Pane> m_panes;
};
