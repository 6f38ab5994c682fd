#pragma once

#include <QDockWidget>

// A pane of the main window. Where its content has no context menu, it offers to float, dock or hide.
class CDockablePaneEx : public QDockWidget {
public:
    using QDockWidget::QDockWidget;

protected:
    void contextMenuEvent(QContextMenuEvent* event) override;
};
