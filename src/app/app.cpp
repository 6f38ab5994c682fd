#include "app/app.h"

#include "app/machinesettings.h"
#include "app/mainframe.h"
#include "app/program.h"
#include "app/settings.h"
#include "app/singleinstance.h"
#include "app/splashwnd.h"
#include "app/visualstyle.h"
#include "base/answer.h"
#include "base/debuglog.h"
#include "capture/live/livecamera.h"
#include "capture/record/finishfiles.h"
#include "platform/glossan/glossan.h"
#include "users/login.h"
#include "widgets/afterpaint.h"
#include "widgets/dialogkeys.h"
#include "widgets/dialogplace.h"
#include "widgets/icons.h"
#include "widgets/messages.h"
#include "widgets/progressdlg.h"

#include <QFileInfo>
#include <QImageReader>
#include <QSessionManager>
#include <QStandardPaths>
#include <clocale>
#include <cstdio>

using namespace Qt::StringLiterals;

namespace {
// The program itself, whatever links it was started through: its edition and texts lie beside it.
QString ModulePath()
{
    return QFile::symLinkTarget(u"/proc/self/exe"_s);
}

Edition LoadOwnEdition(const QString& module)
{
    const QString file = FindModuleDataFile(module, u".xml"_s);
    return LoadEdition(file.isEmpty() ? module + u".xml"_s : file, EditionPublicKey());
}

// Texts for what is said before the user's choice of a language is known.
void LoadFirstTexts(const QString& module)
{
    glossan_init(ProgramPaths(module, {}).LanguageFolder(), u"auto"_s);
}

int Print(FILE* where, const QString& text)
{
    std::fprintf(where, "%s\n", qPrintable(text));
    return where == stdout ? EXIT_SUCCESS : EXIT_FAILURE;
}

// The display without the number of its screen.
QString DisplayName()
{
    const QString x11 = qEnvironmentVariable("DISPLAY");
    if (x11.isEmpty()) return qEnvironmentVariable("WAYLAND_DISPLAY");
    return x11.left(x11.indexOf(u'.', x11.lastIndexOf(u':')));
}
} // namespace

std::optional<int> AnswerInTerminal(int argc, char** argv)
{
    QStringList arguments;
    for (int i = 1; i < argc; ++i)
        arguments += QString::fromLocal8Bit(argv[i]);
    const CommandLine line = CommandLine::Parse(arguments);
    if (!line.help && !line.version) return std::nullopt;

    const QString module = ModulePath();
    LoadFirstTexts(module);
    try {
        const Edition edition = LoadOwnEdition(module);
        const QString product = edition.branding.app;
        if (line.version) return Print(stdout, product + u' ' + QLatin1String(ProgramVersionText));
        const QString purpose =
            glossan_string(edition.features.astronomy ? "ids_purposeastro" : "ids_purpose", {product});
        return Print(stdout, glossan_string("ids_commandhelp", {purpose, QFileInfo(module).fileName()}));
    } catch (const Failure& failure) {
        return Print(stderr, FailureText(failure));
    }
}

CApp::CApp(int& argc, char** argv)
    : m_application(argc, argv), m_module(ModulePath()),
      m_commandLine(CommandLine::Parse(QApplication::arguments().mid(1))) // without Qt's own options
{
    WatchErrorOutput();
    std::setlocale(LC_NUMERIC, "C"); // QApplication has taken the user's, which would put commas into files
}

CApp::~CApp() = default;

int CApp::Run()
{
    const DialogFitter dialogFitter;
    const DialogKeys dialogKeys;
    try {
        if (const auto code = InitInstance()) return *code;
    } catch (const Failure& failure) {
        ShowMessage(nullptr, FailureText(failure), MessageKind::Error);
        return EXIT_FAILURE;
    }
    bool exiting = false;
    const auto terminate = [&](bool isLogout) {
        if (std::exchange(m_isTerminated, true)) return false; // sessions end with several signals
        SetFailureReporter({}); // nobody may be there to close a message, and files and settings are yet to be saved
        if (!exiting) m_program->Terminate(isLogout);
        return true;
    };
    const auto endLoop = [&](bool isLogout) {
        if (terminate(isLogout)) QApplication::exit(); // also that of a last question
    };
    const auto exitNow = [&] {
        terminate(false);
        WatchEnd();
        m_program->LeaveWindow();
        ExitInstance();
        std::_Exit(EXIT_FAILURE);
    };
    const TerminationWatch termination(m_program->Frame(), endLoop, exitNow);
    const int code = QApplication::exec();
    exiting = true;
    if (!ExitInstance() || IsWorkLeft()) std::_Exit(code); // a drive that doesn't answer would hold it
    return code;
}

std::optional<int> CApp::InitInstance()
{
    LoadFirstTexts(m_module);
    if (!m_commandLine.unknown.isEmpty())
        return Print(stderr, glossan_string("ids_unknownoption", {m_commandLine.unknown}));

    m_edition = LoadOwnEdition(m_module);
    const int logLevel = ReadMachineSettings(MachineSettingsFile(m_edition->branding), m_edition->features);
    const QString product = m_edition->branding.app;
    const bool astronomy = m_edition->features.astronomy;
    QApplication::setApplicationDisplayName(product);
    QImageReader::setAllocationLimit(2048); // megabytes: also for what other programs copy
    QApplication::setDesktopFileName(QFileInfo(m_module).fileName());
    QApplication::setWindowIcon(ProgramIcon(astronomy ? "orvalen-astro" : "orvalen"));

    m_paths.emplace(m_module, m_edition->branding);
    if (logLevel > 0) OpenDebugLog(m_paths->GetUserDataFilePath(u".log"_s), logLevel);
    DebugPrint(1, "%s %s starts", qPrintable(product), ProgramVersionText);
    if (!m_edition->features.severalInstances && !IsFirstStart()) return EXIT_SUCCESS;
    m_profile.emplace(m_paths->ProfileFile(), astronomy); // a copy that was ending has written its settings now
    glossan_init(m_paths->LanguageFolder(), m_profile->Get(ShellSettings::kLanguageName));

    ApplyVisualStyle(VisualStyle(m_profile->Get(ShellSettings::kVisualStyle)));
    if (m_edition->features.account && !LogIn()) return EXIT_FAILURE;
    CreateMainFrame();
    for (const QString& file : m_commandLine.files + std::exchange(m_forwardedFiles, {}))
        m_program->Frame().OpenPath(file);
    m_program->ConnectDatabase();
    return std::nullopt;
}

// An earlier copy that is ending may still have many images to save.
bool CApp::IsFirstStart()
{
    std::optional<CProgressDlg> dialog;
    const auto waitForEnd = [&] {
        if (!dialog) dialog.emplace(nullptr, glossan_string("ids_stillending", {m_edition->branding.app}));
        bool waited = false;
        dialog->WaitUntil([&] { return std::exchange(waited, true); });
        dialog->GetProgress().ThrowIfCancelled();
    };
    m_instance = std::make_unique<SingleInstance>(QStandardPaths::writableLocation(QStandardPaths::RuntimeLocation),
                                                  m_edition->branding.app, DisplayName());
    QObject::connect(m_instance.get(), &SingleInstance::StartedAgain, &m_application,
                     [this](const QStringList& files) { OnStartedAgain(files); });
    try {
        return m_instance->Start(m_commandLine.files, waitForEnd);
    } catch (const Cancelled&) {
        return false;
    }
}

// The files of later starts wait meanwhile.
bool CApp::LogIn()
{
    InstallFailureMessages(nullptr);
    const Profile machine(MachineSettingsFile(m_edition->branding), false);
    m_accounts = RunStartupLogin(*m_edition, *m_paths, *m_profile, machine);
    if (m_accounts && m_edition->features.showAccount) // Qt ends the title with it
        QApplication::setApplicationDisplayName(u"%1 [%2]"_s.arg(m_edition->branding.app, m_accounts->User().name));
    return m_accounts != nullptr;
}

void CApp::CreateMainFrame()
{
    std::optional<CSplashWnd> splash;
    if (m_profile->Get(ShellSettings::kSplashWnd)) splash.emplace(*m_edition).ShowNow();

    m_jobs = std::make_unique<JobRunner>();
    if (m_edition->features.severalInstances) // the user may come from another copy
        QObject::connect(&m_application, &QGuiApplication::applicationStateChanged, m_jobs.get(),
                         [this](Qt::ApplicationState state) {
                             if (state == Qt::ApplicationActive) m_profile->Refresh();
                         });
    m_services.emplace(Services{*m_edition, *m_paths, *m_profile, *m_jobs});
    QObject::connect(&m_application, &QCoreApplication::aboutToQuit, &m_application, [this] { WatchEnd(); });
    DelayFailureMessages(); // of damaged files: there is no window yet
    m_program = std::make_unique<Program>(*m_services, CameraOpener(), m_accounts.get());
    CMainFrame& frame = m_program->Frame();
    InstallFailureMessages(&frame);
    // To measure how long the start takes.
    if (qEnvironmentVariableIsSet("ORVALEN_QUIT_AFTER_PAINT")) new AfterPaint(&frame, &QApplication::quit);
    QObject::connect(
        &m_application, &QGuiApplication::commitDataRequest, &frame, [this, &frame](QSessionManager& session) {
            OnSessionEnds(session, frame, [this](const auto& isOver) { return m_program->AwaitDisk(isOver); });
        });
    frame.ShowAtStart();
}

bool CApp::ExitInstance()
{
    const bool isDone = m_program->Exit();
    if (m_accounts) FinishAuditLog(*m_accounts, !m_isTerminated);
    m_paths->DeleteTemporaryFolder();
    m_instance.reset(); // the next start needn't wait for the user, or for a drive that doesn't answer
    if (!m_isTerminated) ShowAllFailures();
    DebugPrint(1, "exits");
    return isDone;
}

void CApp::WatchEnd()
{
    const auto release = [this] { return m_instance.reset(), true; };
    const auto giveUp = [release] {
        AnswerOr(false, release); // its folder may be on that drive
        std::_Exit(EXIT_FAILURE);
    };
    m_endWatch.emplace(giveUp, kLongestSilence);
}

void CApp::OnStartedAgain(const QStringList& files)
{
    if (!m_program) return m_forwardedFiles.append(files);
    Guarded([&] {
        m_program->Frame().ComeToFront();
        m_program->Frame().OpenFromOutside(files);
    });
}
