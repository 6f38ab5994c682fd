#include "app/program.h"

#include "app/mainframe.h"
#include "app/shellcommands.h"
#include "camera/camerapanel.h"
#include "camera/engineering.h"
#include "camera/nosepiece/register.h"
#include "camera/panels/register.h"
#include "camera/panels/usbdialogs.h"
#include "camera/presets/register.h"
#include "camera/register.h"
#include "camera/trigger/register.h"
#include "camera/trigger/st4dlg.h"
#include "camera/trigger/triggerrun.h"
#include "capture/diagnose.h"
#include "capture/overlay/register.h"
#include "capture/record/finishfiles.h"
#include "capture/register.h"
#include "count/counting.h"
#include "count/register.h"
#include "database/imagedatabase.h"
#include "files/browser/register.h"
#include "files/formats/metadatadraft.h"
#include "files/reports/register.h"
#include "files/reports/templates.h"
#include "measure/calibration/register.h"
#include "measure/document/blob.h"
#include "measure/panes/measuring.h"
#include "measure/panes/register.h"
#include "measure/units/calibration.h"
#include "multi/composite/register.h"
#include "multi/register.h"
#include "multi/session/register.h"
#include "multi/stitch/commands.h"
#include "platform/sarnix/simulated/simulatedpresets.h"
#include "process/adjust/register.h"
#include "process/analysis/register.h"
#include "process/filter/register.h"
#include "process/register.h"
#include "users/accounts.h"
#include "users/register.h"
#include "view/frames/register.h"
#include "view/register.h"
#include "view/save/save.h"
#include "widgets/messages.h"
#include "widgets/progressdlg.h"

#include <QApplication>

Program::Program(Services& services, CameraOpener opener, Accounts* accounts)
    : m_services(services), m_naming(services), m_calibration(std::make_unique<Calibration>(services)),
      m_camera(std::make_unique<LiveCamera>(services, std::move(opener))),
      m_runs(std::make_unique<CaptureRuns>(services, m_naming, *m_camera)),
      m_trigger(std::make_unique<TriggerRun>(services, m_naming, *m_camera, m_runs->queue, WriteScaleBlob)),
      m_commands(services.Astronomy())
{
    m_runs->externalShots = [this] { return m_trigger ? m_trigger->ExternalShots() : nullptr; };
    if (!services.Astronomy()) m_measuring = std::make_unique<Measuring>(services, *m_calibration);
    if (!services.Astronomy()) m_counting = std::make_unique<Counting>(services, *m_calibration);
    DropMetadataDraft(services.profile);
    Load();
    RegisterRows(accounts);
    if (accounts) RegisterAccounts(m_commands, *accounts);
    m_frame = std::make_unique<CMainFrame>(m_services, m_naming, m_commands);
    AttachLiveWindow(*m_frame, *m_camera, *m_runs);
    AttachPlayback(*m_frame, *m_camera);
    AttachCalibration(*m_frame, *m_calibration, *m_camera);
    if (m_database) m_database->Attach(*m_frame);
    const auto leave = [this] {
        m_frame->KeepState();
        m_frame->hide(); // a terminated program still shows it
        FinishFiles();
    };
    // From Qt 6.8 on, a signal or a question that closes meanwhile would bring it once more.
    QObject::connect(qApp, &QCoreApplication::aboutToQuit, m_frame.get(), leave, Qt::SingleShotConnection);
}

Program::~Program() = default;

void Program::RegisterRows(const Accounts* accounts)
{
    RegisterMenus(m_commands);
    RegisterViewCommands(m_commands);
    RegisterSaveCommands(m_commands);
    RegisterShellCommands(m_commands, m_measuring.get());

    RegisterCaptureCommands(m_commands, *m_camera);
    RegisterPlayback(m_commands, m_camera->Taps());
    RegisterRecordCommands(m_commands, *m_camera, m_runs->batch);
    RegisterTimelapseCommands(m_commands, *m_camera, *m_runs, WriteScaleBlob);
    RegisterSourceCommands(m_commands, *m_camera);
    RegisterLiveCommands(m_commands, *m_camera);
    RegisterOverlay(m_commands, *m_camera);
    RegisterDiagnose(m_commands, *m_camera);
    RegisterEngineeringCommands(m_commands, *m_camera);
    RegisterGuidePort(m_commands, *m_camera);
    m_cameraPanels = std::make_unique<CameraPanelTable>();
    RegisterCameraPane(m_commands, *m_camera, *m_cameraPanels);
    RegisterCameraPanels(*m_cameraPanels);
    RegisterLiveStackLoss(m_commands, *m_camera);
    RegisterTriggerPanel(*m_cameraPanels, *m_trigger);
    RegisterTriggerLoss(m_commands, *m_trigger);
    RegisterUsbDialogCommands(m_commands, *m_camera);
    RegisterRoiPanel(*m_cameraPanels);
    RegisterPresetPanel(*m_cameraPanels);
    RegisterNosepiecePanel(*m_cameraPanels, *m_calibration);

    RegisterCalibration(m_commands, *m_calibration, *m_camera);
    if (m_measuring) {
        RegisterMeasurePanes(m_commands, *m_measuring);
        RegisterMeasureProperties(m_commands, *m_measuring, *m_calibration);
        RegisterMeasureList(m_commands, *m_measuring);
        RegisterReports(m_commands, *m_measuring);
    }
    if (m_counting) RegisterCounting(m_commands, *m_counting);

    RegisterImageCommands(m_commands);
    RegisterAdjustCommands(m_commands);
    RegisterAnalysis(m_commands, *m_camera);
    RegisterFilterCommand(m_commands);
    RegisterEnhanceCommands(m_commands);
    m_commands.Add(HdrCommand());
    RegisterCompositeCommands(m_commands, *m_camera);
    RegisterLiveSessions(m_commands, *m_camera);
    RegisterImageStacking(m_commands);

    RegisterThumbnailStrip(m_commands, m_services.Astronomy(), RegisterBrowser(m_commands, m_services.Astronomy()));
    RegisterMosaic(m_commands);
    const QString userId = accounts ? accounts->UserId() : QString();
    if (!m_services.Astronomy()) m_database = std::make_unique<ImageDatabase>(m_services, m_commands, userId);
}

void Program::Load()
{
    Guarded([this] { m_calibration->Load(); });
    Guarded([this] { KeepSimulatedPresetsIn(m_services.paths.GetUserDataFilePath()); });
    if (m_measuring) Guarded([this] { m_measuring->InitMeasureSettings(); });
    if (m_measuring) Guarded([this] { ReportTemplates(m_services).InstallIfNone(); });
}

void Program::ConnectDatabase()
{
    if (!m_database) return;
    const auto connect = [this] { Guarded([this] { m_database->Session().OnDbConnectMessage(m_frame.get()); }); };
    QMetaObject::invokeMethod(m_frame.get(), connect, Qt::QueuedConnection);
}

void Program::FinishFiles()
{
    m_camera->Close();                           // ends a recording
    if (!IsWritten(*m_runs, *m_camera)) Store(); // the wait may never end
    m_isGivenUp = !::FinishFiles(*m_runs, *m_camera, [this] { return m_waitTimer.isActive(); });
}

bool Program::AwaitDisk(const std::function<bool()>& isOver)
{
    const auto isEnd = [&] { return m_waitTimer.isActive() || isOver(); };
    if (!::AwaitDisk(*m_runs, *m_camera, m_frame.get(), isEnd)) return false;
    if (!isEnd()) ShowAllFailures();
    return true;
}

// Cancels all progress dialogs: a drive that no longer answers would keep the program from ending, and nobody may be
// there to cancel.
static void CancelWaits()
{
    for (QWidget* window : QApplication::topLevelWidgets())
        if (auto* dialog = qobject_cast<CProgressDlg*>(window)) dialog->reject();
}

void Program::Terminate(bool isLogout)
{
    constexpr std::chrono::seconds kTimeToFinish(10);
    m_waitTimer.callOnTimeout(CancelWaits);
    m_waitTimer.start(kTimeToFinish);
    if (isLogout) m_frame->CloseAgreed();
    m_camera->Close(); // ends a recording and a time-lapse: their files are completed meanwhile
    RescueImages(*m_frame);
    if (m_database) m_database->End(*m_frame);
}

void Program::LeaveWindow()
{
    if (CMainFrame* frame = m_frame.release()) frame->KeepState(); // else it was closing already
}

void Program::Store()
{
    m_naming.Store();
    m_calibration->Save();
    if (m_measuring) m_measuring->Save();
    Guarded([this] { m_services.profile.Save(); });
}

bool Program::Exit()
{
    if (!m_runs) return true; // once more: the display was lost behind a last message
    m_camera->Close();
    m_frame.reset();
    m_trigger.reset();
    Store();
    if (m_isGivenUp || !AwaitFiles(*m_runs, *m_camera)) return false; // nobody has waited yet if the display is gone
    m_runs.reset();
    m_camera.reset();
    m_services.jobs.Stop();
    KeepSimulatedPresetsIn({});
    return true;
}
