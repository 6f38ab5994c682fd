#include "app/dockpanes.h"

#include "app/dockablepaneex.h"
#include "platform/glossan/glossan.h"
#include "view/commands.h"
#include "widgets/icons.h"

#include <QLayout>
#include <QMainWindow>
#include <QToolBar>

using namespace Qt::StringLiterals;

namespace {

// A strip at the window's edge with a button that opens the pane. The stored layout remembers that it has gone.
QToolBar* MakeAutoHideBar(QMainWindow& window, QDockWidget& dock, Qt::DockWidgetArea area)
{
    auto* bar = new QToolBar(&window);
    bar->setObjectName(dock.objectName() + u"AutoHide"_s);
    bar->setMovable(false);
    bar->setIconSize({16, 16});
    bar->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
    bar->layout()->setContentsMargins({});
    bar->toggleViewAction()->setVisible(false);
    bar->addAction(dock.toggleViewAction()->icon(), dock.windowTitle(), &dock, &QWidget::show);
    QObject::connect(&dock, &QDockWidget::visibilityChanged, bar, [bar](bool visible) {
        if (visible) bar->hide();
    });
    window.addToolBar(Qt::ToolBarArea(area), bar); // both enumerations number the sides alike
    return bar;
}

} // namespace

DockPanes::DockPanes(QMainWindow& window, Shell& shell, const CommandTable& commands)
{
    // The side panes are the long ones: they get the window's whole height.
    window.setCorner(Qt::BottomLeftCorner, Qt::LeftDockWidgetArea);
    window.setCorner(Qt::BottomRightCorner, Qt::RightDockWidgetArea);
    std::map<Qt::DockWidgetArea, QDockWidget*> lastOfSide, frontOfSide;
    for (const PaneRow& row : commands.Panes()) {
        auto* dock = new CDockablePaneEx(glossan_string(row.title), &window);
        dock->setObjectName(u"pane%1"_s.arg(row.id)); // the stored layout knows it by this
        dock->setWidget(row.create(shell));
        dock->toggleViewAction()->setIcon(row.icon ? ProgramIcon(row.icon) : QIcon());
        // Or it would open behind the tab of a neighbour.
        QObject::connect(dock->toggleViewAction(), &QAction::triggered, dock, [dock](bool shown) {
            if (shown) dock->raise();
        });
        if (row.area == Qt::BottomDockWidgetArea) // a title above it would take height from the picture
            dock->setFeatures(dock->features() | QDockWidget::DockWidgetVerticalTitleBar);
        // Before it is docked: tabbing lays the window out, and the stored layout would keep that size for its side.
        if (!row.shownAtFirst) dock->hide();
        window.addDockWidget(row.area, dock);
        if (QDockWidget* neighbour = std::exchange(lastOfSide[row.area], dock))
            window.tabifyDockWidget(neighbour, dock);
        if (row.shownAtFirst) frontOfSide[row.area] = dock;
        m_panes[row.id] = {dock, row.autoHide ? MakeAutoHideBar(window, *dock, row.area) : nullptr};
    }
    for (const auto& [area, dock] : frontOfSide)
        dock->raise();
}

void DockPanes::Show(int id)
{
    const auto found = m_panes.find(id);
    if (found == m_panes.end()) return;
    found->second.dock->show();
    found->second.dock->raise();
}

void DockPanes::Pin(int id)
{
    const auto found = m_panes.find(id);
    if (found != m_panes.end() && found->second.autoHideBar && !found->second.autoHideBar->isHidden()) Show(id);
}
