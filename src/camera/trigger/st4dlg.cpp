#include "camera/trigger/st4dlg.h"

#include "capture/live/livecamera.h"
#include "platform/glossan/glossan.h"
#include "platform/sarnix/iolines.h"
#include "view/commands.h"
#include "view/scopeview.h"
#include "view/shell.h"
#include "widgets/dialogs.h"
#include "widgets/icons.h"
#include "widgets/numedit.h"

#include <QGridLayout>
#include <QTimer>

using namespace Qt::StringLiterals;

namespace {
constexpr const char* kSt4Dialog = "IDD_ST4";
constexpr IntSetting kDuration{"Settings", "St4DlgDuration", 2000, 100, 60'000}; // milliseconds
constexpr int kPollInterval = 100;

constexpr struct {
    GuideDirection direction;
    const char *name, *icon;
    int row, column;
} kButtons[] = {{GuideDirection::Up, "Up", "arrow-up", 0, 1},
                {GuideDirection::Down, "Down", "arrow-down", 2, 1},
                {GuideDirection::Right, "Right", "arrow-right", 1, 2},
                {GuideDirection::Left, "Left", "arrow-left", 1, 0},
                {GuideDirection::Stop, "Stop", "media-playback-stop", 0, 2}};

void OnSt4Test(const Target& target, LiveCamera& camera)
{
    if (auto* open = target.view->findChild<QDialog*>(QLatin1String(kSt4Dialog)))
        open->reject();
    else
        (new CSt4Dlg(target.view, target.shell.GetServices().profile, camera))->show();
}
} // namespace

CSt4Dlg::CSt4Dlg(QWidget* parent, Profile& profile, LiveCamera& camera)
    : QDialog(parent), m_profile(profile), m_camera(&camera),
      m_duration(new CNumEdit(kDuration.min, kDuration.max, CNumEdit::Policy::Refuse))
{
    setObjectName(kSt4Dialog);
    setAttribute(Qt::WA_DeleteOnClose);
    setWindowTitle(u"ST4"_s);
    setLayoutDirection(Qt::LeftToRight); // in all languages: the buttons lie as the telescope moves
    m_duration->SetSuffix(u"ms"_s);
    m_duration->SetValue(profile.Get(kDuration));
    auto* grid = new QGridLayout(this);
    grid->setSizeConstraint(QLayout::SetFixedSize);
    grid->addWidget(m_duration, 1, 1);
    for (const auto& [direction, name, icon, row, column] : kButtons) {
        const bool stops = direction == GuideDirection::Stop;
        auto* cell = new QHBoxLayout;
        grid->addLayout(cell, row, column);
        QPushButton* button =
            AddButton(*cell, name, {}, [this, stops, code = int(direction)] { stops ? OnStop() : OnDirection(code); });
        button->setIcon(ProgramIcon(icon));
        button->setToolTip(QLatin1String(name));
        button->setMinimumSize(m_duration->sizeHint().width(), 3 * fontMetrics().height());
        if (!stops) m_directions << button;
    }
    glossan_dialog(this, kSt4Dialog);

    EnableDirections();
    auto* timer = new QTimer(this);
    timer->callOnTimeout(this, &CSt4Dlg::EnableDirections);
    timer->start(kPollInterval);
    // Once the camera is closed, nothing reaches the mount.
    connect(&camera, &LiveCamera::Closing, this, [this] { Guarded([this] { OnStop(); }); });
    connect(&camera, &LiveCamera::Closed, this, &QDialog::reject);
}

CSt4Dlg::~CSt4Dlg()
{
    Guarded([this] { OnStop(); });
}

void CSt4Dlg::OnDirection(int direction)
{
    const int duration = int(m_duration->Commit());
    auto* port = m_camera->Query<IGuidePort>();
    if (!port || !port->IsIdle()) return;
    m_profile.Set(kDuration, duration);
    port->Pulse(GuideDirection(direction), duration);
    EnableDirections();
}

void CSt4Dlg::OnStop()
{
    if (auto* port = m_camera ? m_camera->Query<IGuidePort>() : nullptr) port->Pulse(GuideDirection::Stop, 0);
}

void CSt4Dlg::EnableDirections()
{
    auto* port = m_camera->Query<IGuidePort>();
    const bool isIdle = !port || port->IsIdle();
    for (QWidget* button : std::as_const(m_directions))
        button->setEnabled(isIdle);
}

void RegisterGuidePort(CommandTable& table, LiveCamera& camera)
{
    table.Add(Command{.id = {CommandOwner::View, 31402},
                      .text = "ids_menust4",
                      .menu = "capture",
                      .order = 900,
                      .windows = {WindowKind::Live},
                      .run = [&camera](const Target& target) { OnSt4Test(target, camera); },
                      .enabled = [&camera](const Target&) { return camera.Query<IGuidePort>() != nullptr; },
                      .editions = Editions::Astronomy});
}
