#pragma once

#include <QDockWidget>

class QMainWindow;
class QToolBar;

// A pane of the main window. Where its content has no context menu, it offers to float, dock, auto-hide or hide.
class CDockablePaneEx : public QDockWidget {
public:
    CDockablePaneEx(QMainWindow& window, const QString& name, const QString& title, const QIcon& icon);

    // Leaves a button at its edge of the window, which stands in its place until the pane is shown again. The stored
    // layout remembers both.
    void AutoHide();
    bool IsAutoHidden() const;
    void Open(); // as the user does: in front of its neighbours, with the keys

protected:
    void contextMenuEvent(QContextMenuEvent* event) override;

private:
    QMainWindow& m_window;
    QToolBar* m_autoHideBar;
};
