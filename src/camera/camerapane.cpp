#include "camera/camerapane.h"

#include "camera/cameralist.h"
#include "camera/panelgroup.h"
#include "camera/register.h"
#include "camera/settings.h"
#include "capture/live/settings.h"
#include "platform/glossan/glossan.h"
#include "widgets/icons.h"

#include <QApplication>
#include <QComboBox>
#include <QContextMenuEvent>
#include <QMenu>
#include <QScrollBar>
#include <QSlider>
#include <QTimer>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace {
const QString kState = u"CameraPane"_s; // has for each group whether it is collapsed

// Lets the wheel scroll the pane, instead of changing a setting that it happens to pass.
class WheelFilter : public QObject {
public:
    explicit WheelFilter(QScrollArea& pane) : QObject(&pane), m_bar(*pane.verticalScrollBar()) {}
    bool eventFilter(QObject* watched, QEvent* event) override
    {
        if (event->type() != QEvent::Wheel || static_cast<QWidget*>(watched)->hasFocus()) return false;
        QApplication::sendEvent(&m_bar, event);
        return true;
    }

private:
    QScrollBar& m_bar;
};

std::array<int, 3> PanelPreferences(const Services& services)
{
    const Profile& profile = services.profile;
    return {profile.Get(CameraSettings::kGainShow), profile.Get(CaptureSettings::kCentigrade),
            profile.Get(QuickSaveButtonSetting(services.edition))};
}

QString ClosedName(int id)
{
    return u"Collapse%1"_s.arg(id);
}
} // namespace

CCameraBaseDlg::CCameraBaseDlg(Shell& shell, LiveCamera& camera, QWidget* parent)
    : QWidget(parent), m_shell(shell), m_camera(camera)
{
}

void RegisterCameraPane(CommandTable& table, LiveCamera& camera)
{
    table.Add(PaneRow{CCameraPane::kId, "ids_camera", "camera-web", Qt::LeftDockWidgetArea, true,
                      [&](Shell& shell) { return new CCameraPane(shell, camera, table); }});
}

CCameraPane::CCameraPane(Shell& shell, LiveCamera& camera, const CommandTable& commands, QWidget* parent)
    : QScrollArea(parent), m_shell(shell), m_camera(camera), m_commands(commands),
      m_layout(LoadLayout(shell.GetServices())), m_preferences(PanelPreferences(shell.GetServices())),
      m_wheel(new WheelFilter(*this))
{
    setFrameShape(NoFrame);
    setWidgetResizable(true);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setWidget(new QWidget);
    auto* layout = new QVBoxLayout(widget());
    layout->setContentsMargins({});
    layout->setSpacing(fontMetrics().height() / 4);

    auto* cameras = new CPanelGroup(glossan_string("ids_cameralist"), ProgramIcon("camera-web"));
    cameras->SetContent(new CCameraList(camera));
    cameras->SetOpen(true);
    layout->addWidget(cameras);
    for (const PanelRow& row : CameraPanels())
        AddPanelGroup(row);
    layout->addStretch();

    connect(&shell.Events(), &ShellEvents::PreferencesChanged, this, &CCameraPane::ApplyPreferencesToCameraPanels);
    connect(&camera, &LiveCamera::Opened, this, &CCameraPane::SetCamera);
    connect(&camera, &LiveCamera::Closed, this, &CCameraPane::SetCamera);
    connect(&camera, &LiveCamera::RangesChanged, this, &CCameraPane::SetCamera);
    connect(&camera, &LiveCamera::GeometryChanged, this, [this] { NotifyPanels(&CCameraBaseDlg::UpdateFromCamera); });
    connect(&camera, &LiveCamera::StateChanged, this, [this] { NotifyPanels(&CCameraBaseDlg::OnStateChanged); });
    connect(&camera, &LiveCamera::OptionChanged, this, [this](CameraOptionCode option) {
        NotifyPanels([option](CCameraBaseDlg& panel) { panel.OnOptionChanged(option); });
        ShowAreas();
    });
    RebuildTaskGroups();
}

// The panels fit into this width, without a bar to scroll sideways.
QSize CCameraPane::minimumSizeHint() const
{
    const int digit = fontMetrics().horizontalAdvance(u'0');
    return {digit * 30, digit * 20};
}

void CCameraPane::AddPanelGroup(const PanelRow& row)
{
    const Profile& profile = m_shell.GetServices().profile;
    auto* box = new CPanelGroup(glossan_string(row.title), ProgramIcon(row.icon));
    box->SetOpen(!profile.GetProfileInt(kState, ClosedName(row.id), !row.expandedByDefault));
    widget()->layout()->addWidget(box);
    m_groups.push_back(std::make_unique<Group>(Group{row, box}));
    connect(box, &CPanelGroup::Toggled, this, [this, &group = *m_groups.back()](bool open) {
        m_shell.GetServices().profile.WriteProfileInt(kState, ClosedName(group.row.id), !open);
        ShowPanel(group);
        ShowAreas();
    });
}

// Panels keep nothing, so those that were built for other units or buttons are simply built again.
void CCameraPane::ApplyPreferencesToCameraPanels()
{
    const auto preferences = PanelPreferences(m_shell.GetServices());
    if (std::exchange(m_preferences, preferences) != preferences)
        for (const auto& group : m_groups) {
            group->panel = nullptr;
            group->box->SetContent(nullptr);
        }
    RebuildTaskGroups();
}

bool CCameraPane::IsExpanded(const Group& group) const
{
    return !group.box->isHidden() && group.box->IsOpen();
}

// One camera after another, or the same with other ranges. What fits the new one as it is stays untouched, and all of
// it where there is nothing to set: without a camera, or while a video takes its place.
void CCameraPane::SetCamera()
{
    constexpr int kDelayMs = 300;
    if (m_camera.IsOpening()) // the panels stay as they are for the next one, unless it keeps the user waiting
        return QTimer::singleShot(kDelayMs, this, &CCameraPane::RebuildTaskGroups);
    const CameraLayout layout = LayoutOf(m_camera);
    if (layout.options && std::exchange(m_layout, layout) != layout) {
        SaveLayout(m_shell.GetServices().profile, layout);
        for (const auto& group : m_groups)
            if (group->panel) group->panel->Arrange(layout);
    }
    RebuildTaskGroups();
}

void CCameraPane::RebuildTaskGroups()
{
    for (const auto& group : m_groups) {
        group->box->setVisible(IsCameraPaneGroupEnabled(m_shell.GetServices(), group->row) &&
                               group->row.fits(m_layout));
        ShowPanel(*group);
    }
    ShowAreas();
}

void CCameraPane::ShowPanel(Group& group)
{
    if (!IsExpanded(group)) return;
    if (!group.panel) {
        group.panel = group.row.create(m_shell, m_camera, m_commands);
        for (QWidget* child : group.panel->findChildren<QWidget*>())
            if (qobject_cast<QSlider*>(child) || qobject_cast<QComboBox*>(child)) {
                child->setFocusPolicy(Qt::StrongFocus);
                child->installEventFilter(m_wheel);
            }
        group.panel->Arrange(m_layout);
        group.box->SetContent(group.panel);
    }
    group.panel->setEnabled(m_camera.IsOpen() && group.row.fits(LayoutOf(m_camera)));
    if (m_camera.IsOpen()) group.panel->UpdateFromCamera();
}

void CCameraPane::ShowAreas()
{
    for (const auto& group : m_groups)
        if (const auto& area = group->row.area)
            m_camera.ShowArea(area->area, m_camera.IsOpen() && IsExpanded(*group) && area->isUsed(m_camera));
}

// Collapsed panels read the camera when they are opened again.
void CCameraPane::NotifyPanels(const std::function<void(CCameraBaseDlg&)>& notify)
{
    if (!m_camera.IsOpen()) return;
    for (const auto& group : m_groups)
        if (IsExpanded(*group)) notify(*group->panel);
}

void CCameraPane::contextMenuEvent(QContextMenuEvent* event)
{
    QMenu menu;
    for (const auto& group : m_groups) {
        const PanelRow& row = group->row;
        if (!row.fits(m_layout) || !CanHideCameraPaneGroup(row)) continue;
        QAction* action = menu.addAction(glossan_string(row.title), this, [this, &row](bool shown) {
            EnableCameraPaneGroup(m_shell.GetServices().profile, row, shown);
            RebuildTaskGroups();
        });
        action->setCheckable(true);
        action->setChecked(IsCameraPaneGroupEnabled(m_shell.GetServices(), row));
    }
    menu.addSeparator();
    const auto setAll = [this](bool open) {
        for (const auto& group : m_groups)
            group->box->SetOpen(open);
    };
    menu.addAction(glossan_string("ids_expandall"), this, [=] { setAll(true); });
    menu.addAction(glossan_string("ids_collapseall"), this, [=] { setAll(false); });
    menu.exec(event->globalPos());
}
