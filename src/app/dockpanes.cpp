#include "app/dockpanes.h"

#include "app/dockablepaneex.h"
#include "app/panetabs.h"
#include "platform/glossan/glossan.h"
#include "view/commands.h"
#include "widgets/icons.h"

#include <QMainWindow>

using namespace Qt::StringLiterals;

DockPanes::DockPanes(QMainWindow& window, Shell& shell, const CommandTable& commands)
{
    // The side panes are the long ones: they get the window's whole height.
    window.setCorner(Qt::BottomLeftCorner, Qt::LeftDockWidgetArea);
    window.setCorner(Qt::BottomRightCorner, Qt::RightDockWidgetArea);
    FitPaneTabs(window);
    std::map<Qt::DockWidgetArea, QDockWidget*> lastOfSide, frontOfSide;
    for (const PaneRow& row : commands.Panes()) {
        auto* dock = new CDockablePaneEx(window, u"pane%1"_s.arg(row.id), glossan_string(row.title),
                                         row.icon ? ProgramIcon(row.icon) : QIcon());
        dock->setWidget(row.create(shell));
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
        if (row.autoHide) dock->AutoHide();
        m_panes[row.id] = dock;
    }
    for (const auto& [area, dock] : frontOfSide)
        dock->raise();
}

void DockPanes::Show(int id)
{
    const auto found = m_panes.find(id);
    if (found == m_panes.end()) return;
    found->second->show();
    found->second->raise();
}

void DockPanes::Pin(int id)
{
    const auto found = m_panes.find(id);
    if (found != m_panes.end() && found->second->IsAutoHidden()) Show(id);
}
