#include "camera/camerapanel.h"
#include "camera/markbuttons.h"
#include "camera/nosepiece/noseport.h"
#include "camera/nosepiece/register.h"
#include "capture/live/videoframe.h"
#include "measure/calibration/calibrate.h"
#include "measure/calibration/nosedlg.h"
#include "platform/glossan/glossan.h"
#include "widgets/dialogs.h"

#include <QChildEvent>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace {

constexpr CommandId kEditNosepiece{CommandOwner::App, 31631};
constexpr int kFirstOpenMs = 1000; // the program's window comes before any message about the port

// The settings of the serial line. Names and calibrations can change without opening the port again.
auto LineOf(const NosepieceConfig& config)
{
    return std::tuple(config.port, config.vendor, config.electric, config.objectives.size());
}

// A button for each objective turns the nosepiece there. The objective at which it reports itself, however it came
// there, is put in force.
class CCameraNoseDlg : public CCameraBaseDlg {
public:
    CCameraNoseDlg(Shell& shell, LiveCamera& camera, const Command* options, Calibration& calibration,
                   const QString& codesFile);

    void UpdateFromCamera() override { UpdateNoseButtons(); }

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    int ObjectiveCount() const { return m_config.IsActive() ? int(m_config.objectives.size()) : 0; }
    int CurrentObjectiveIndex() const; // -1: none
    void WatchDialog(CNoseDlg* dialog);
    void OnCalibrationChanged();
    void OpenPort();
    void ClosePort();
    void OnNoseError(const QString& reason);
    void MoveToPosition(int index);
    void SetCurrentObjective(int index);
    void SetButtonLabels();
    void UpdateNoseButtons();
    void OnCalibrate();

    Calibration& m_calibration;
    const QString m_codesFile;
    NosepieceConfig m_config; // these two as last seen, to know what has changed
    int m_objective;
    std::unique_ptr<NosePort> m_port; // null: closed
    QTimer m_opener;
    QPointer<CNoseDlg> m_dialog;
    ImplMarkButton* m_positions;
    QPushButton* m_calibrate;
};

CCameraNoseDlg::CCameraNoseDlg(Shell& shell, LiveCamera& camera, const Command* options, Calibration& calibration,
                               const QString& codesFile)
    : CCameraBaseDlg(shell, camera), m_calibration(calibration), m_codesFile(codesFile),
      m_config(calibration.Nosepiece()), m_objective(CurrentObjectiveIndex()), m_positions(new ImplMarkButton)
{
    auto* layout = new QVBoxLayout(this);
    auto* row = new QHBoxLayout;
    layout->addWidget(m_positions);
    layout->addLayout(row);
    AddButton(*row, "options", u"Options..."_s, [&shell, options] { Run(*options, {shell}); });
    m_calibrate = AddButton(*row, "calibrate", u"Calibrate..."_s, [this] { OnCalibrate(); });
    glossan_dialog(this, "IDD_CAMERANOSE");
    SetButtonLabels();

    connect(m_positions, &ImplMarkButton::Clicked, this, &CCameraNoseDlg::MoveToPosition);
    connect(&calibration, &Calibration::Changed, this, &CCameraNoseDlg::OnCalibrationChanged);
    shell.Window()->installEventFilter(this);
    WatchDialog(shell.Window()->findChild<CNoseDlg*>());
    m_opener.setSingleShot(true);
    m_opener.callOnTimeout(this, [this] { Guarded([this] { OpenPort(); }); });
    m_opener.start(kFirstOpenMs);
}

int CCameraNoseDlg::CurrentObjectiveIndex() const
{
    return m_calibration.CurrentChoice() < ObjectiveCount() ? m_calibration.CurrentChoice() : -1;
}

bool CCameraNoseDlg::eventFilter(QObject*, QEvent* event)
{
    if (event->type() == QEvent::ChildPolished)
        WatchDialog(qobject_cast<CNoseDlg*>(static_cast<QChildEvent*>(event)->child()));
    return false;
}

// Its OK tries a closed port again, also when nothing was changed: the cable may be back.
void CCameraNoseDlg::WatchDialog(CNoseDlg* dialog)
{
    if (!dialog || dialog == m_dialog) return;
    m_dialog = dialog;
    connect(dialog, &QDialog::accepted, this, [this] { m_opener.start(0); });
    connect(dialog, &QDialog::finished, this, &CCameraNoseDlg::UpdateNoseButtons);
    m_calibrate->setEnabled(false);
}

void CCameraNoseDlg::OnCalibrationChanged()
{
    const NosepieceConfig before = std::exchange(m_config, m_calibration.Nosepiece());
    const bool wasChosen = std::exchange(m_objective, CurrentObjectiveIndex()) != CurrentObjectiveIndex();
    if (LineOf(before) != LineOf(m_config)) {
        ClosePort();
        m_opener.start(0);
    }
    if (before != m_config) SetButtonLabels();
    if (wasChosen && m_objective >= 0) MoveToPosition(m_objective); // on the toolbar
}

void CCameraNoseDlg::OpenPort()
{
    if (m_port || !m_config.IsActive()) return;
    const NosepieceConfig config = m_config;
    std::vector<int> codes;
    if (config.vendor == kKirvel) LoadKirvelCodes(m_codesFile, codes);
    if (m_port || LineOf(config) != LineOf(m_config)) return; // while its message was shown
    codes.resize(config.objectives.size());
    const NoseProtocol protocol = NoseProtocolOf(FindNosepieceProtocol(config.vendor), config.electric);
    m_port = std::make_unique<NosePort>(config.port, protocol, codes, this);
    // Queued, because both may end up closing the port.
    connect(m_port.get(), &NosePort::Reported, this, &CCameraNoseDlg::SetCurrentObjective, Qt::QueuedConnection);
    connect(m_port.get(), &NosePort::Failed, this, &CCameraNoseDlg::OnNoseError, Qt::QueuedConnection);
    UpdateNoseButtons();
}

void CCameraNoseDlg::ClosePort()
{
    m_port.reset();
    m_positions->SetMark(-1);
    UpdateNoseButtons();
}

void CCameraNoseDlg::OnNoseError(const QString& reason)
{
    ClosePort();
    ReportFailure(Failure("ids_noseerr", {}, reason));
}

void CCameraNoseDlg::MoveToPosition(int index)
{
    if (m_port) m_port->MoveToPosition(index);
}

void CCameraNoseDlg::SetCurrentObjective(int index)
{
    if (!m_port || index < 0 || index >= ObjectiveCount()) return;
    m_positions->SetMark(index);
    if (std::exchange(m_objective, index) != index) Guarded([&] { m_calibration.Choose(index); });
}

void CCameraNoseDlg::SetButtonLabels()
{
    const int count = std::min(ObjectiveCount(), ImplMarkButton::kMaxButtons);
    m_positions->LayoutMarkButtons(count);
    for (int i = 0; i < count; ++i)
        m_positions->Button(i).SetCaption(m_config.objectives[size_t(i)].name);
}

void CCameraNoseDlg::UpdateNoseButtons()
{
    m_positions->setEnabled(m_port != nullptr);
    m_calibrate->setEnabled(m_port && Camera().IsOpen() && !(m_dialog && m_dialog->isVisible()));
}

void CCameraNoseDlg::OnCalibrate()
{
    CVideoFrame* live = CurrentVideoFrame(GetShell());
    const int index = CurrentObjectiveIndex();
    if (!live || index < 0) return;
    const auto store = [&calibration = m_calibration, index](const MagnificationEntry& measured) {
        NosepieceConfig config = calibration.Nosepiece();
        if (size_t(index) >= config.objectives.size()) return; // taken away meanwhile
        MagnificationEntry& objective = config.objectives[size_t(index)];
        objective = {objective.name, measured.resolution, measured.unit};
        calibration.SetNosepiece(config);
    };
    GetShell().Activate(live);
    CalibrateLive(GetShell(), Camera(), *live->View(), m_calibration.Units(),
                  {m_config.objectives[size_t(index)].name, store});
}

} // namespace

void RegisterNosepiecePanel(CameraPanelTable& table, Calibration& calibration, const QString& codesFile)
{
    const auto isActive = [&calibration] { return calibration.Nosepiece().IsActive(); };
    table.Add({.group = CameraPaneGroupId::Nosepiece,
               .create =
                   [&calibration, codesFile](Shell& shell, LiveCamera& camera, const CommandTable& commands) {
                       return new CCameraNoseDlg(shell, camera, commands.Find(kEditNosepiece), calibration, codesFile);
                   },
               .fits = [=](const CameraLayout&) { return isActive(); },
               .needs = PanelNeeds::Nothing});
    QObject::connect(&calibration, &Calibration::Changed, &table, [&table, isActive, was = isActive()]() mutable {
        if (std::exchange(was, isActive()) != isActive()) emit table.Changed();
    });
}
