#include "app/dockpanes.h"

#include "app/dockablepaneex.h"
#include "app/panetabs.h"
#include "platform/glossan/glossan.h"
#include "view/commands.h"
#include "widgets/icons.h"
#include "widgets/toolkeys.h"

#include <QMainWindow>

using namespace Qt::StringLiterals;

DockPanes::DockPanes(QMainWindow& window, Shell& shell, const CommandTable& commands) : m_window(window)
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
        LetKeysReachTools(*dock->widget());
        QObject::connect(dock->toggleViewAction(), &QAction::triggered, dock, [dock](bool shown) {
            if (shown) dock->Open();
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
        Pane& pane = m_panes.insert({row.id, {dock, row.windows}}).first->second;
        QObject::connect(dock->toggleViewAction(), &QAction::triggered, dock, [&pane] { pane.isAway = false; });
    }
    for (const auto& [area, dock] : frontOfSide)
        dock->raise();
}

void DockPanes::Show(int id)
{
    const auto found = m_panes.find(id);
    if (found == m_panes.end()) return;
    Pane& pane = found->second;
    pane.isAway = false;
    pane.dock->show(); // a hidden one has no neighbours
    for (QDockWidget* neighbour : m_window.tabifiedDockWidgets(pane.dock))
        if (IsInFront(neighbour)) pane.covered = neighbour;
    pane.dock->raise();
}

void DockPanes::Uncover(int id)
{
    Pane& pane = m_panes.at(id);
    if (pane.dock->isHidden()) return; // as in full screen
    QDockWidget* covered = std::exchange(pane.covered, nullptr);
    if (covered && !covered->isHidden() && IsInFront(pane.dock)) covered->raise();
}

void DockPanes::SetCovered(int id, int covered)
{
    const auto found = m_panes.find(id), behind = m_panes.find(covered); // not in every edition
    if (found != m_panes.end() && behind != m_panes.end()) found->second.covered = behind->second.dock;
}

QWidgetList DockPanes::InFront() const
{
    QWidgetList panes;
    for (const auto& [id, pane] : m_panes)
        if (IsInFront(pane.dock)) panes << pane.dock->widget();
    std::ranges::sort(panes, {}, [](const QWidget* pane) {
        const QPoint place = pane->mapToGlobal(QPoint());
        return std::pair(place.x(), place.y());
    });
    return panes;
}

bool DockPanes::IsCovered(const QWidget* field) const
{
    return std::ranges::any_of(m_panes, [field](const auto& entry) {
        const QDockWidget* dock = entry.second.dock;
        return dock->isAncestorOf(field) && !IsInFront(dock);
    });
}

bool DockPanes::IsInFront(const QDockWidget* dock)
{
    return !dock->visibleRegion().isEmpty(); // else it is behind its tab
}

void DockPanes::Pin(int id)
{
    const auto found = m_panes.find(id);
    if (found == m_panes.end()) return;
    const CDockablePaneEx* dock = found->second.dock;
    if (dock->IsAutoHidden()) return Show(id);
    for (const auto& [other, pane] : m_panes)
        if (pane.covered == dock) Uncover(other);
}

void DockPanes::Follow(WindowKind front)
{
    if (!m_window.isVisible()) return; // what is in front can't be seen yet, and would be forgotten
    std::vector<Pane*> leaving;
    for (auto& [id, pane] : m_panes) {
        if (pane.windows.Has(front))
            ComeBack(pane);
        else if (!pane.dock->isHidden())
            leaving.push_back(&pane);
    }
    for (Pane* pane : leaving)
        pane->wasInFront = IsInFront(pane->dock);
    for (Pane* pane : leaving) {
        pane->dock->hide();
        pane->isAway = true;
    }
}

void DockPanes::ComeBack()
{
    for (auto& [id, pane] : m_panes)
        ComeBack(pane);
}

void DockPanes::ComeBack(Pane& pane)
{
    if (!std::exchange(pane.isAway, false)) return;
    pane.dock->show();
    if (pane.wasInFront) pane.dock->raise();
}
