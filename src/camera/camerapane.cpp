#include "camera/camerapane.h"

#include "camera/cameralist.h"
#include "camera/panelgroup.h"
#include "camera/register.h"
#include "camera/servicemenu.h"
#include "camera/settings.h"
#include "capture/commandids.h"
#include "capture/live/meteringareas.h"
#include "capture/live/videoframe.h"
#include "platform/glossan/glossan.h"
#include "widgets/icons.h"
#include "widgets/wheelfilter.h"

#include <QApplication>
#include <QComboBox>
#include <QContextMenuEvent>
#include <QMenu>
#include <QScopedValueRollback>
#include <QScrollBar>
#include <QTimer>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace {
const QString kState = u"CameraPane"_s; // has for each group whether it is collapsed

QString CollapsedName(CameraPaneGroupId id)
{
    return u"Collapse%1"_s.arg(int(id));
}

bool Meets(const LiveCamera& camera, PanelNeeds needs)
{
    if (needs == PanelNeeds::Nothing) return true;
    return camera.IsOpen() && (needs == PanelNeeds::CameraOrVideo || !camera.Model().Has(CameraFlag::Video));
}

// Takes the keys from buttons and lists as soon as they are clicked: the next ones may be meant for the picture.
class ClickFilter : public QObject {
public:
    explicit ClickFilter(CCameraBaseDlg& panel) : QObject(&panel), m_panel(panel)
    {
        for (QWidget* control : panel.findChildren<QWidget*>())
            if (qobject_cast<QAbstractButton*>(control) || qobject_cast<QComboBox*>(control))
                control->installEventFilter(this);
    }
    bool eventFilter(QObject* control, QEvent* event) override
    {
        const bool isPress = event->type() == QEvent::MouseButtonPress || event->type() == QEvent::MouseButtonDblClick;
        auto& clicked = static_cast<QWidget&>(*control);
        // Else a number that was typed before has been refused, and its field has them again.
        if (isPress && (clicked.hasFocus() || m_panel.hasFocus())) m_panel.TakeKeysOf(clicked);
        return false;
    }

private:
    CCameraBaseDlg& m_panel;
};

// The Tab key goes from the top to the bottom, in whatever order the groups were made.
void OrderTabs(QWidget& first, const QLayout& boxes)
{
    QWidget* last = first.findChild<CCameraList*>();
    for (int i = 0; i < boxes.count(); ++i) {
        QWidget* box = boxes.itemAt(i)->widget();
        QWidgetList chain;
        for (QWidget* next = box->nextInFocusChain(); next != box; next = next->nextInFocusChain())
            if (box->isAncestorOf(next) && next->focusPolicy() && !next->focusProxy()) chain << next;
        for (QWidget* next : chain)
            QWidget::setTabOrder(std::exchange(last, next), next);
    }
}
} // namespace

void RegisterCameraPane(CommandTable& table, LiveCamera& camera, const CameraPanelTable& panels)
{
    table.Add(PaneRow{CCameraPane::kId, "ids_camera", "camera-web", Qt::LeftDockWidgetArea, true,
                      [&](Shell& shell) { return new CCameraPane(shell, camera, table, panels); }});
    table.Add(Command{.id = {CommandOwner::MainFrame, 31201},
                      .text = "ids_cameramenu",
                      .menu = "capture",
                      .order = 10,
                      .icon = "camera-web",
                      .fill = [&](QMenu& menu, const Target& target) { FillCameraMenu(menu, target.shell, camera); }});
}

CCameraPane::CCameraPane(Shell& shell, LiveCamera& camera, const CommandTable& commands, const CameraPanelTable& panels,
                         QWidget* parent)
    : QScrollArea(parent), m_shell(shell), m_camera(camera), m_commands(commands), m_panels(panels),
      m_layout(LoadLayout(shell.GetServices())), m_wheel(new WheelFilter(*this)), m_boxes(new QVBoxLayout)
{
    setFrameShape(NoFrame);
    setFocusPolicy(Qt::ClickFocus); // the Tab key goes from one control to the next
    setWidgetResizable(true);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOn); // Qt finds the height of wrapped texts without it
    setWidget(new QWidget);
    auto* layout = new QVBoxLayout(widget());
    layout->setContentsMargins({});
    layout->setSpacing(fontMetrics().height() / 4);

    auto* cameras = new CPanelGroup(glossan_string("ids_cameralist"), ProgramIcon("camera-web"));
    cameras->SetContent(new CCameraList(shell, camera));
    cameras->SetOpen(true);
    layout->addWidget(cameras);
    layout->addLayout(m_boxes);
    layout->addStretch();

    connect(&shell.Events(), &ShellEvents::PreferencesChanged, this, &CCameraPane::ApplyPreferencesToCameraPanels);
    connect(&panels, &CameraPanelTable::Changed, this, [this] { RebuildTaskGroups(false); });
    ConnectCamera();
    RebuildTaskGroups(UpdateCapabilityCache());
}

void CCameraPane::ConnectCamera()
{
    connect(&m_camera, &LiveCamera::Opened, this, &CCameraPane::SetCamera);
    connect(&m_camera, &LiveCamera::Closed, this, &CCameraPane::SetCamera);
    connect(&m_camera, &LiveCamera::Closing, this, &CCameraPane::DetachAll);
    connect(&m_camera, &LiveCamera::StateChanged, this, [this](bool set, uint32_t bits) {
        NotifyPanels([=](CCameraBaseDlg& panel) { panel.OnStateChanged(set, bits); });
    });
    connect(&m_camera, &LiveCamera::EventReceived, this, &CCameraPane::OnCameraEvent);
    connect(&m_camera, &LiveCamera::RangesChanged, this, [this] { NotifyPanels(&CCameraBaseDlg::OnRangesChanged); });
    connect(&m_camera, &LiveCamera::GeometryChanged, this,
            [this] { NotifyPanels(&CCameraBaseDlg::OnGeometryChanged); });
    connect(&m_camera, &LiveCamera::OptionChanged, this, [this](CameraOptionCode option) {
        NotifyPanels([option](CCameraBaseDlg& panel) { panel.OnOptionChanged(option); });
        ShowAreas();
    });
    connect(&m_camera, &LiveCamera::SettingsLoaded, this, &CCameraPane::EnablePanels);
}

// There is no bar to scroll sideways: where the texts of a language need more than the usual width, the pane gets it.
QSize CCameraPane::minimumSizeHint() const
{
    const int digit = fontMetrics().horizontalAdvance(u'0');
    const int needed = widget()->minimumSizeHint().width() + verticalScrollBar()->sizeHint().width();
    return {std::max(digit * 30, needed), digit * 20};
}

bool CCameraPane::eventFilter(QObject* watched, QEvent* event)
{
    if (watched == widget() && event->type() == QEvent::LayoutRequest) {
        const int width = widget()->minimumSizeHint().width();
        if (std::exchange(m_neededWidth, width) != width) updateGeometry(); // not for each new number in the panels
    }
    return QScrollArea::eventFilter(watched, event);
}

CCameraPane::Group& CCameraPane::AddPanelGroup(const PanelRow& row)
{
    if (const auto known = m_groups.find(&row); known != m_groups.end()) return known->second;
    CCameraBaseDlg* panel = row.create(m_shell, m_camera, m_commands);
    m_wheel->Watch(*panel);
    new ClickFilter(*panel);
    const CameraPaneGroup& kind = GroupOf(row.group);
    auto* box = new CPanelGroup(GroupTitle(row.title ? row.title : kind.title), ProgramIcon(kind.icon), widget());
    box->SetContent(panel);
    Group& group = m_groups.emplace(&row, Group{&row, box, panel}).first->second;
    connect(box, &CPanelGroup::Toggled, this, [this, &group](bool open) {
        m_shell.GetServices().profile.WriteProfileInt(kState, CollapsedName(group.row->group), !open);
        OnGroupsChanged(group);
    });
    connect(box, &CPanelGroup::OpenedByUser, this, [=, this] {
        for (QWidget* level = panel; level != this; level = level->parentWidget()) // each asks the next for room
            QCoreApplication::sendPostedEvents(level, QEvent::LayoutRequest);
        ensureVisible(0, box->y() + box->height(), 0, 0);
        ensureVisible(0, box->y(), 0, 0); // the heading before the end of a long one
    });
    return group;
}

// One camera after another. The groups stay as they are where there is nothing to set: without a camera, or while a
// video takes its place.
void CCameraPane::SetCamera()
{
    constexpr int kDelayMs = 300;
    if (m_camera.IsOpening()) // the panels stay enabled for the next one, unless it keeps the user waiting
        return QTimer::singleShot(kDelayMs, this, [this] { RebuildTaskGroups(false); });
    DetachAll();
    RebuildTaskGroups(UpdateCapabilityCache());
}

// Whether the camera is of another kind than the one before.
bool CCameraPane::UpdateCapabilityCache()
{
    if (!Meets(m_camera, PanelNeeds::Camera)) return false;
    const CameraLayout layout = LayoutOf(*m_camera.Interface(), m_layout);
    if (std::exchange(m_layout, layout) == layout) return false;
    SaveLayout(m_shell.GetServices().profile, layout);
    return true;
}

void CCameraPane::RebuildTaskGroups(bool collapse)
{
    const Services& services = m_shell.GetServices();
    std::vector<Group*> shown;
    for (const CameraPaneGroupId id : BuildGroups(m_layout, services.Astronomy()))
        if (const PanelRow* row = m_panels.Find(id, m_layout); row && IsCameraPaneGroupEnabled(services, GroupOf(id)))
            shown.push_back(&AddPanelGroup(*row));

    for (Group* group : std::exchange(m_shown, shown)) {
        m_boxes->removeWidget(group->box);
        if (std::ranges::count(shown, group)) continue;
        Detach(*group);
        group->box->hide();
        OnGroupsChanged(*group);
    }
    for (Group* group : shown) {
        Guarded([&] { group->panel->Arrange(m_layout); });
        m_boxes->addWidget(group->box);
        RestoreGroupStates(*group, collapse);
        group->box->show();
        OnGroupsChanged(*group);
        Bind(*group);
    }
    OrderTabs(*widget(), *m_boxes);
    ShowAreas();
}

// Opens a group or not as the user left it. With `reset`, only the first ones are open.
void CCameraPane::RestoreGroupStates(Group& group, bool reset)
{
    Profile& profile = m_shell.GetServices().profile;
    const CameraPaneGroupId id = group.row->group;
    const bool isFirst = id == CameraPaneGroupId::Capture || id == CameraPaneGroupId::Nosepiece;
    if (reset) profile.WriteProfileInt(kState, CollapsedName(id), !isFirst);
    group.box->SetOpen(!profile.GetProfileInt(kState, CollapsedName(id), !isFirst));
}

void CCameraPane::Bind(Group& group)
{
    const bool isUsable = Meets(m_camera, group.row->needs);
    group.panel->setEnabled(isUsable);
    if (isUsable && !std::exchange(group.isBound, true)) Guarded([&] { group.panel->UpdateFromCamera(); });
}

void CCameraPane::Detach(Group& group)
{
    if (std::exchange(group.isBound, false)) Guarded([&] { group.panel->DetachCamera(); });
}

void CCameraPane::DetachAll()
{
    for (Group* group : m_shown)
        Detach(*group);
}

void CCameraPane::OnGroupsChanged(Group& group)
{
    const bool isExpanded = !group.box->isHidden() && group.box->IsOpen();
    if (std::exchange(group.panel->m_expanded, isExpanded) == isExpanded) return;
    Guarded([&] { group.panel->OnGroupsChanged(); });
    ShowAreas();
}

// Tells the camera which metering rectangles to show, and whether to measure the focus, by the groups that are open.
void CCameraPane::ShowAreas()
{
    std::set<CameraArea> areas;
    FocusGroup focus = FocusGroup::Missing;
    for (const Group* group : m_shown) {
        const bool isExpanded = group->panel->IsExpanded();
        if (group->row->group == CameraPaneGroupId::Focus)
            focus = isExpanded ? FocusGroup::Expanded : FocusGroup::Collapsed;
        const auto& area = group->row->area;
        if (area && isExpanded && group->isBound && (!area->isUsed || area->isUsed(m_camera))) areas.insert(area->area);
    }
    m_camera.SetFocusGroup(focus);
    for (const CameraArea area : kCameraAreas)
        m_camera.Areas().ShowArea(area, areas.contains(area));
}

void CCameraPane::NotifyPanels(const std::function<void(CCameraBaseDlg&)>& notify)
{
    for (Group* group : std::vector(m_shown)) // a panel may show a message, during which anything can happen
        if (group->isBound) Guarded([&] { notify(*group->panel); });
}

// After many settings were loaded at once.
void CCameraPane::EnablePanels(bool reset)
{
    NotifyPanels([reset](CCameraBaseDlg& panel) { panel.EnableControls(reset); });
    ShowAreas();
}

void CCameraPane::OnCameraEvent(const CameraEvent& event)
{
    NotifyPanels([&](CCameraBaseDlg& panel) { panel.OnCameraEvent(event); });
    if (event.kind == CameraEvent::CaptureRequested) RunOnLiveWindow(CaptureCommands::kCaptureImage);
    if (event.kind != CameraEvent::RecordRequested || m_startsRecording || (m_camera.State() & Recording)) return;
    const Services& services = m_shell.GetServices();
    if (QuickSaveButton(services.profile.Get(QuickSaveButtonSetting(services.edition))) == QuickSaveButton::Record)
        return; // there is no button to stop it
    const QScopedValueRollback starting(m_startsRecording, true);
    RunOnLiveWindow(CaptureCommands::kRecordAtOnce);
}

void CCameraPane::RunOnLiveWindow(CommandId command)
{
    if (CVideoFrame* window = CurrentVideoFrame(m_shell))
        Run(*m_commands.Find(command), {m_shell, window, window->View()});
}

void CCameraPane::ApplyPreferencesToCameraPanels()
{
    for (auto& [row, group] : m_groups)
        Guarded([panel = group.panel] { panel->OnPreferencesChanged(); });
    RebuildTaskGroups(false);
}

void CCameraPane::OnBeforeShowPaneMenu(QMenu& menu)
{
    FillServiceMenu(*menu.addMenu(glossan_string("ids_camerasubmenu")), m_shell, m_camera, this);
    menu.addSeparator();
    const auto setAll = [this](bool open) {
        for (CPanelGroup* box : findChildren<CPanelGroup*>())
            if (!box->isHidden()) box->SetOpen(open);
    };
    menu.addAction(glossan_string("ids_collapseall"), this, [=] { setAll(false); });
    menu.addAction(glossan_string("ids_expandall"), this, [=] { setAll(true); });
}

void CCameraPane::contextMenuEvent(QContextMenuEvent* event)
{
    QMenu menu;
    OnBeforeShowPaneMenu(menu);
    menu.exec(event->globalPos());
}
