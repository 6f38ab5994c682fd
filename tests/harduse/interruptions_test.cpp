#include "harduse/fronts.h"

#include "app/termination.h"
#include "base/audit.h"
#include "base/files.h"
#include "camera/cameralist.h"
#include "camera/trigger/triggerrun.h"
#include "capture/commandids.h"
#include "capture/live/liverecorder.h"
#include "capture/playbackframe.h"
#include "count/autodlg.h"
#include "count/manualdlg.h"
#include "database/dbframe.h"
#include "database/dblistctrl.h"
#include "database/dbsession.h"
#include "database/dbsheet.h"
#include "files/browser/folderspane.h"
#include "files/formats/imagefile.h"
#include "files/formats/ser.h"
#include "measure/panes/measurelayer.h"
#include "modal.h"
#include "multi/composite/compositedlg.h"
#include "multi/session/stitchframe.h"
#include "platform/office/worddocument.h"
#include "platform/trelm/videofile.h"
#include "process/analysis/profiledlg.h"
#include "testprogram.h"
#include "users/connection.h"
#include "view/imagechooser.h"
#include "view/imagelist.h"
#include "view/save/batchsavedlg.h"
#include "widgets/dialogs.h"
#include "widgets/numedit.h"
#include "widgets/progressdlg.h"

#include <QAbstractItemView>
#include <QComboBox>
#include <QListWidget>
#include <QMenu>
#include <QMessageBox>
#include <QPushButton>
#include <QTest>
#include <QTreeWidget>
#include <future>
#include <sys/syscall.h>
#include <unistd.h>

using namespace Qt::StringLiterals;
using namespace std::string_view_literals;

// Comes before the C library's. Whoever reserves space for a recording waits while this is set.
static std::atomic<bool> isDiskSilent = false;
extern "C" int fallocate(int file, int mode, off_t from, off_t count)
{
    isDiskSilent.wait(true);
    return int(syscall(SYS_fallocate, file, mode, from, count));
}

namespace {

enum class Interruption { Close, Unplug, Quit, LogOut, Terminate };
constexpr const char* kInterruptionNames[] = {"Close", "Unplug", "Quit", "LogOut", "Terminate"};

// Commands of the database window that share their texts with others.
constexpr CommandId kDeleteStoredFile{CommandOwner::App, 31655}, kReplaceStoredFile{CommandOwner::App, 31656},
    kDeleteColumn{CommandOwner::App, 31651}, kModifyColumn{CommandOwner::App, 31652};

enum class On { Picture, Camera, Telescope, Database, Accounts };

Workplace::With NeedsWith(On on)
{
    if (on == On::Database) return Workplace::With::Database;
    return on == On::Accounts ? Workplace::With::Accounts : Workplace::With::Nothing;
}

// Has the program with a camera and, in front, a picture that isn't saved yet.
class BusyUser : public Workplace {
public:
    explicit BusyUser(On on) : Workplace(on == On::Telescope, NeedsWith(on)) {}

    // No job that is started from now on gets its turn before the interruption.
    void HoldJobs()
    {
        ProcessPostedEvents();
        const std::shared_future<void> released = m_hold.emplace().get_future();
        for (int worker = 0; worker < 100; ++worker) // as many as there are
            GetServices().jobs.Run(
                this, [released](Progress&) { return released.wait(), true; }, [](auto) {});
    }
    // Nor does the server answer what it is asked from now on, except whether it is still there.
    void AskServer(const std::function<void()>& ask)
    {
        Archive().network.Freeze(1);
        ask();
        ProcessPostedEvents();
    }
    void Release()
    {
        m_hold.reset();
        if (HasArchive()) Archive().network.Thaw();
    }
    bool Waits()
    {
        const bool isServerAsked = HasArchive() && Archive().network.HoldsSomething();
        return isServerAsked || (m_hold && Frame().findChild<CProgressDlg*>());
    }
    void StartJob(const char* command)
    {
        HoldJobs();
        Choose(command);
    }
    void StartJobOfStrip(const char* command)
    {
        OpenPicture(1);
        OpenStrip();
        StartJob(command);
    }

    template <class Dialog> Dialog& Shown()
    {
        for (QWidget* window : QApplication::topLevelWidgets())
            if (auto* dialog = dynamic_cast<Dialog*>(window); dialog && dialog->isVisible()) return *dialog;
        throw std::runtime_error("the dialog isn't there");
    }
    void Set(const char* section, const char* name, int value)
    {
        GetServices().profile.WriteProfileInt(QLatin1String(section), QLatin1String(name), value);
    }
    void WaitForWindows(qsizetype count)
    {
        WaitFor("a window", [&] { return Frame().Windows().size() >= count; });
    }

    // So that stored pictures, which can't be saved back, are offered for saving elsewhere.
    void Disconnect()
    {
        const Command& command = *Commands().Find({CommandOwner::App, 31637});
        if (IsEnabled(command, Front())) Run(command, Front());
    }

    // Row after row, as from a camera's thread.
    void WriteLog()
    {
        m_logger = std::jthread([](const std::stop_token& stop) {
            for (; !stop.stop_requested(); std::this_thread::sleep_for(std::chrono::milliseconds(1)))
                WriteAuditLog("ids_login", u"again"_s);
        });
        WaitFor("its rows", [&] { return Front().window->findChild<QTreeWidget*>()->topLevelItemCount() > 5; });
    }

private:
    std::optional<std::promise<void>> m_hold;
    std::jthread m_logger;
};

void Calibrate(BusyUser& user)
{
    user.Choose("ids_menucalibrate");
    user.Shown<QDialog>();
}

void ShowProfile(BusyUser& user)
{
    user.DrawLine();
    user.Choose("ids_lineprofile");
    user.Shown<CProfileDlg>();
}

void DrawBesideProfile(BusyUser& user)
{
    ShowProfile(user);
    user.Choose({CommandOwner::View, 31017});
    user.ClickImage({30, 10});
}

void RecordProfile(BusyUser& user)
{
    ShowProfile(user);
    user.Shown<CProfileDlg>().findChild<QAction*>(u"ids_mexport"_s)->trigger();
}

void CountByHand(BusyUser& user)
{
    user.Choose("ids_menucountmanual");
    user.Click(user.Shown<CCountManualDlg>(), u"add"_s);
    QTest::mouseClick(user.Front().view->viewport(), Qt::LeftButton);
}

void CountAutomatically(BusyUser& user)
{
    user.Choose("ids_menucountauto");
    user.HoldJobs();
    user.Shown<CCountAutoDlg>().findChild<QPushButton*>(u"add"_s)->menu()->actions().last()->trigger();
}

void ComposeImages(BusyUser& user)
{
    user.Choose("ids_menucomposite");
    user.Click(user.Shown<CDialogColorComposite>(), u"add"_s);
    user.WaitForWindows(3);
}

void ComposeLive(BusyUser& user)
{
    user.Choose("ids_menucomposite");
    user.Click(user.Shown<CDialogColorComposite>(), u"dye"_s);
    user.WaitForFrames(3);
    user.Click(user.Shown<CDialogColorComposite>(), u"add"_s);
    user.WaitForWindows(3);
}

void Record(BusyUser& user, CommandId command)
{
    user.Choose(command);
    WaitFor("recorded frames", [&] { return user.Camera().Recorder().Status().frames > 1; });
}

void StartTimeLapse(BusyUser& user, bool video)
{
    user.Set("Auto", "CaptureAll", true);
    user.Set("Auto", "Limit", false);
    user.Set("Auto", "Avi", video);
    user.onDialog = [&user, confirm = user.onDialog](QDialog& dialog) {
        if (auto* file = dialog.findChild<CPathEdit*>(u"file"_s)) file->SetPath(user.Path(u"Documents/lapse.avi"_s));
        confirm(dialog);
    };
    user.Choose(CaptureCommands::kTimeLapse);
}

void TakeTimeLapse(BusyUser& user, bool video)
{
    StartTimeLapse(user, video);
    user.WaitForFrames(4);
}

void TakeTimeLapseOfPlayback(BusyUser& user)
{
    user.OpenFile(user.Video("avi"));
    StartTimeLapse(user, false);
    auto* video = static_cast<CPlaybackFrame*>(user.Front().window);
    video->SetLoop(true); // it may have shown its last frame meanwhile
    video->Play(true);
    WaitFor("a shot", [&] { return !user.Files(u"Documents"_s).isEmpty(); });
}

void ComposeMosaic(BusyUser& user)
{
    user.onDialog = [&user, confirm = user.onDialog](QDialog& dialog) {
        if (dialog.findChild<ImageChooser*>()) user.Click(dialog, u"Add all>>"_s);
        confirm(dialog);
    };
    user.Choose("ids_menumosaic");
}

void TriggerToDisk(BusyUser& user)
{
    user.Set("CameraTrigger", "IoSource", 5); // the software
    user.GetServices().profile.Set(TriggerOptions::kOutputMode, int(TriggerOutputMode::Disk));
    user.GetServices().profile.Set(kTriggerCount, kMaxTriggerCount);
    user.OpenCamera(u"simulated-trigger"_s);
    user.Click(user.Frame(), u"Trigger Mode"_s);
    user.Click(user.Frame(), u"multiple"_s);
    WaitFor("a triggered file", [&] { return !user.Files(u"Documents"_s).isEmpty(); });
}

void SaveBatch(BusyUser& user)
{
    user.OpenPicture(1);
    user.OpenStrip();
    user.onDialog = [&user, confirm = user.onDialog](QDialog& dialog) {
        // By then the folder is there, which is made by a job of its own.
        if (dynamic_cast<CBatchSaveDlg*>(&dialog))
            QObject::connect(&dialog, &QDialog::accepted, &user, [&user] { user.HoldJobs(); });
        confirm(dialog);
    };
    user.Choose("ids_menubatchsave");
}

void StartLiveEdf(BusyUser& user)
{
    user.Choose("ids_menuedf");
    WaitFor("its first picture", [&] { return !user.Front().view->Source().Copy().IsNull(); });
}

void StartLiveStitching(BusyUser& user)
{
    user.Choose("ids_menustitch");
    auto* stitch = static_cast<CStitchFrame*>(user.Front().window);
    WaitFor("its first picture", [&] { return stitch->Status().version > 0; });
}

void InsertIntoDatabase(BusyUser& user)
{
    user.OpenDatabase();
    user.OpenPicture(1);
    user.AskServer([&] { user.Choose("ids_menudbinsert"); });
}

void SaveToDatabase(BusyUser& user)
{
    user.OpenDatabase();
    user.Choose("ids_menudbopenimage");
    user.Choose("ids_invert");
    user.AskServer([&] { user.Choose("ids_menusave"); });
}

// The same stored image is changed in two windows: the second has to ask.
void SaveOverAnotherWindow(BusyUser& user)
{
    user.OpenDatabase();
    user.Choose("ids_menudbopenimage");
    ChildWindow* older = user.Front().window;
    user.OpenDatabase();
    user.Choose("ids_menudbopenimage");
    user.Choose("ids_invert");
    user.Choose("ids_menusave");
    user.Frame().Activate(older);
    user.Choose("ids_fliphorizontal");
    user.AskServer([&] { user.Choose("ids_menusave"); });
}

// Changes something in every dialog, or there would be nothing to ask the server.
template <class Command> void AskDatabase(BusyUser& user, Command command)
{
    user.OpenDatabase();
    user.onDialog = [&user, confirm = user.onDialog](QDialog& dialog) {
        if (auto* wizard = qobject_cast<CDbSheet*>(&dialog); wizard && wizard->Columns().size() == kFixedColumns) {
            wizard->findChild<QLineEdit*>(u"password"_s)->setText(user.Archive().Settings().password);
            wizard->findChild<QLineEdit*>(u"database"_s)->setText(user.Archive().Settings().database + u"New"_s);
            wizard->next();
            user.Click(*wizard, u"add"_s);
        }
        if (auto* id = dialog.findChild<QLineEdit*>(u"id"_s); id && id->isEnabled()) id->setText(u"Extra"_s);
        if (auto* columns = dialog.findChild<QListWidget*>()) columns->item(0)->setCheckState(Qt::Unchecked);
        if (auto* dates = dialog.findChild<QComboBox*>(u"dateFormat"_s)) dates->setCurrentIndex(1);
        confirm(dialog);
    };
    user.AskServer([&] { user.Choose(command); });
}

void EditACell(BusyUser& user)
{
    user.OpenDatabase();
    CDbListCtrl& records = CurrentDbFrame(user.Frame())->List();
    records.BeginEdit(0, ColText);
    static_cast<QLineEdit*>(records.Editor())->setText(u"typed"_s);
    user.AskServer([&] { records.EndEdit(); });
}

void RestoreUsers(BusyUser& user)
{
    user.Choose("ids_menubackup");
    const QString backup = user.Files(u"saved"_s).value(0);
    user.onDialog = [backup, confirm = user.onDialog](QDialog& dialog) {
        auto* files = qobject_cast<QFileDialog*>(&dialog);
        if (!files || files->acceptMode() == QFileDialog::AcceptSave) return confirm(dialog);
        files->findChild<QLineEdit*>(u"fileNameEdit"_s)->setText(backup);
        dialog.accept();
    };
    user.StartJob("ids_menurestoreusers");
}

void ExportLog(BusyUser& user)
{
    user.OpenLog();
    user.HoldJobs();
    user.Front().window->findChild<QAction*>(u"ids_export"_s)->trigger();
}

void ResizePicture(BusyUser& user)
{
    user.onDialog = [confirm = user.onDialog](QDialog& dialog) {
        if (auto* width = dialog.findChild<CNumEdit*>(u"width"_s)) width->stepBy(-100);
        confirm(dialog);
    };
    user.Choose("ids_pdimagescale");
}

// That of the file: the other is still to be saved.
void CloseByStrip(BusyUser& user)
{
    user.OpenFile(user.Sample(0));
    user.Choose("ids_menuthumbnail");
    auto* cells = user.Front().window->findChild<QAbstractItemView*>();
    cells->setCurrentIndex(cells->model()->index(cells->model()->rowCount() - 1, 0));
    user.Front().window->Edit(EditAction::Delete);
}

struct Work {
    const char* name;
    On on;
    void (*start)(BusyUser&);   // returns while the work goes on, or waits for a job that is held
    int results = 0;            // pictures that it has made and that must be offered for saving
    int files = 0;              // that it must have written by itself
    bool savesPictures = false; // which nobody is asked about then
    bool asks = false;          // it is interrupted below its dialog, and the user answers that after it
};

const Work kWorks[] = {
    // Modeless dialogs
    {"Calibrate", On::Picture, Calibrate},
    {"CalibrateLive", On::Camera, Calibrate},
    {"Nosepieces", On::Camera, [](BusyUser& user) { user.Choose("ids_menunosepieces"); }},
    {"Profile", On::Picture, ShowProfile},
    {"ProfileWhileDrawing", On::Picture, DrawBesideProfile},
    {"RecordedProfile", On::Camera, RecordProfile},
    {"AutoCount", On::Picture, CountAutomatically},
    {"ManualCount", On::Picture, CountByHand},
    {"ManualCountLive", On::Camera, CountByHand},
    {"Composite", On::Picture, ComposeImages, 1},
    {"CompositeLive", On::Camera, ComposeLive, 1},
    {"GuidePort", On::Telescope,
     [](BusyUser& user) {
         user.Choose("ids_menust4");
         user.Click(user.Shown<QDialog>(), u"Up"_s);
     }},

    // Modal dialogs, and questions
    {.name = "ImageSize", .on = On::Picture, .start = ResizePicture, .asks = true},
    {.name = "Rotating",
     .on = On::Picture,
     .start = [](BusyUser& user) { user.Choose("ids_rotatearbitrary"); },
     .asks = true},
    {.name = "Watermark",
     .on = On::Camera,
     .start = [](BusyUser& user) { user.Choose("ids_menuvideowatermark"); },
     .asks = true},
    {.name = "DeletingFiles",
     .on = On::Picture,
     .start =
         [](BusyUser& user) {
             user.OpenBrowser();
             user.Front().window->Edit(EditAction::Delete);
         },
     .asks = true},
    {.name = "ClosingImagesOfStrip", .on = On::Picture, .start = CloseByStrip, .asks = true},

    // What goes on by itself
    {"Playback", On::Picture, [](BusyUser& user) { user.OpenFile(user.Video("avi")); }},
    {"TimeLapseOfPlayback", On::Picture, TakeTimeLapseOfPlayback, 0, 1},
    {"SerPlayback", On::Telescope,
     [](BusyUser& user) {
         user.OpenFile(user.Video("ser"));
         user.Choose("ids_menuplay");
     }},
    {"Recording", On::Camera, [](BusyUser& user) { Record(user, CaptureCommands::kRecord); }, 0, 1},
    {"SerRecording", On::Telescope, [](BusyUser& user) { Record(user, CaptureCommands::kRecord); }, 0, 1},
    {"BatchRecording", On::Camera, [](BusyUser& user) { Record(user, CaptureCommands::kBatchRecord); }, 0, 1},
    {"TimeLapseImages", On::Camera, [](BusyUser& user) { TakeTimeLapse(user, false); }, 0, 1},
    {"TimeLapseVideo", On::Camera, [](BusyUser& user) { TakeTimeLapse(user, true); }, 0, 1},
    {"TriggeredSeries", On::Camera, TriggerToDisk, 0, 1},
    {"RawStill", On::Camera,
     [](BusyUser& user) {
         user.Camera().SetFormat(CaptureFormat::Raw);
         user.Choose(CaptureCommands::kCaptureImage);
     }},
    {"LongExposure", On::Camera,
     [](BusyUser& user) {
         user.Camera().Put(CameraOptionCode::ExposureTime, 2'000'000);
         user.Camera().SetFormat(CaptureFormat::Raw);
         user.Choose(CaptureCommands::kCaptureImage);
     }},
    {"FlatField", On::Camera, [](BusyUser& user) { user.Click(user.Panel(glossan_string("ids_ffc")), u"capture"_s); }},
    {"LiveEdf", On::Camera, StartLiveEdf, 1},
    {"LiveStitching", On::Camera, StartLiveStitching, 1},
    {"LiveStacking", On::Telescope,
     [](BusyUser& user) {
         user.Click(user.Panel(glossan_string("ids_livestack")), u"Enable"_s);
         user.WaitForFrames(2);
     }},

    // Jobs
    {"Opening", On::Picture,
     [](BusyUser& user) {
         user.HoldJobs();
         user.Frame().OpenPath(user.Sample(0));
     }},
    {"Browsing", On::Picture,
     [](BusyUser& user) {
         user.StartJob("ids_menubrowse");
         user.Frame().findChild<CFoldersPane*>()->SelectFolder(user.Samples());
     }},
    {"Inverting", On::Picture, [](BusyUser& user) { user.StartJob("ids_invert"); }},
    {"Preview", On::Picture, [](BusyUser& user) { user.StartJob("ids_menubilateral"); }},
    {"Saving", On::Picture, [](BusyUser& user) { user.StartJob("ids_menusaveas"); }},
    {"SavingLive", On::Camera, [](BusyUser& user) { user.StartJob("ids_menuquicksave"); }, 0, 1},
    {"SavingASession", On::Camera,
     [](BusyUser& user) {
         StartLiveEdf(user);
         user.HoldJobs();
         user.Frame().CloseWindows({user.Front().window});
     },
     1},
    {"Report", On::Picture, [](BusyUser& user) { user.StartJob("ids_menucurrentreport"); }},
    {"Edf", On::Picture, [](BusyUser& user) { user.StartJobOfStrip("ids_menuedf"); }, 1},
    {"Stitching", On::Picture, [](BusyUser& user) { user.StartJobOfStrip("ids_menustitch"); }, 1},
    {"Hdr", On::Picture, [](BusyUser& user) { user.StartJobOfStrip("ids_menuhdr"); }, 1},
    {"VideoStacking", On::Picture, [](BusyUser& user) { user.StartJob("ids_menustacking"); }},
    {"BatchSaving", On::Picture, SaveBatch, 0, 1, true},
    {"Mosaic", On::Picture, ComposeMosaic, 1},

    // On the server of the image database, which is what they are unplugged from
    {"Connecting", On::Database, [](BusyUser& user) { user.AskServer([&] { user.ConnectDatabase(); }); }},
    {"Records", On::Database, [](BusyUser& user) { user.OpenDatabase(); }},
    {"Query", On::Database, [](BusyUser& user) { AskDatabase(user, "ids_menurefresh"); }},
    {"Inserting", On::Database, InsertIntoDatabase, 1},
    {"OpeningAStoredImage", On::Database, [](BusyUser& user) { AskDatabase(user, "ids_menudbopenimage"); }},
    {"DecodingStoredImages", On::Database,
     [](BusyUser& user) {
         user.OpenDatabase();
         user.StartJob("ids_menudbopenimage");
     }},
    {"SavingAStoredFile", On::Database,
     [](BusyUser& user) {
         user.OpenDatabase();
         user.HoldJobs();
         user.Choose(CommandId{CommandOwner::App, 31657});
     }},
    {"SavingAStoredImage", On::Database, SaveToDatabase, 1},
    {"DeletingARecord", On::Database,
     [](BusyUser& user) {
         user.OpenDatabase();
         user.AskServer([&] { user.Front().window->Edit(EditAction::Delete); });
     }},
    {"SavingOverAnotherWindow", On::Database, SaveOverAnotherWindow, 1},
    {"EditingACell", On::Database, EditACell},
    {"OpeningAStoredFile", On::Database, [](BusyUser& user) { AskDatabase(user, "ids_menudbopenfile"); }},
    {"ReplacingAStoredFile", On::Database, [](BusyUser& user) { AskDatabase(user, kReplaceStoredFile); }},
    {"DeletingAStoredFile", On::Database, [](BusyUser& user) { AskDatabase(user, kDeleteStoredFile); }},
    {"HidingAColumn", On::Database, [](BusyUser& user) { AskDatabase(user, "ids_menudbhide"); }},
    {"SelectingColumns", On::Database, [](BusyUser& user) { AskDatabase(user, "ids_menudbselect"); }},
    {"ChangingAColumn", On::Database, [](BusyUser& user) { AskDatabase(user, kModifyColumn); }},
    {"AddingAColumn", On::Database, [](BusyUser& user) { AskDatabase(user, "ids_menudbadd"); }},
    {"DeletingAColumn", On::Database, [](BusyUser& user) { AskDatabase(user, kDeleteColumn); }},
    {"ChangingTheDates", On::Database, [](BusyUser& user) { AskDatabase(user, "ids_menudboptions"); }},
    {"MakingADatabase", On::Database, [](BusyUser& user) { AskDatabase(user, "ids_menudbnew"); }},
    {"Dropping", On::Database, [](BusyUser& user) { AskDatabase(user, "ids_menudbdrop"); }},
    {"Disconnecting", On::Database,
     [](BusyUser& user) {
         user.OpenDatabase();
         user.AskServer([&] {
             user.Choose("ids_menurefresh");
             user.Choose("ids_menudbdisconnect");
         });
     }},

    // Of users
    {"SystemLog", On::Accounts,
     [](BusyUser& user) {
         user.OpenLog();
         user.WriteLog();
     }},
    {"ExportingTheLog", On::Accounts, ExportLog},
    {"BackingUp", On::Accounts, [](BusyUser& user) { user.StartJob("ids_menubackup"); }},
    {"Restoring", On::Accounts, RestoreUsers},
};

void ExpectWhole(const QString& path)
{
    SCOPED_TRACE(qPrintable(path));
    const QString type = QFileInfo(path).suffix();
    const auto read = [&] {
        if (type == "avi"_L1 || type == "mp4"_L1)
            VideoFile(path).Next();
        else if (type == "ser"_L1)
            SerReader(path).ReadFrame(0);
        else if (type == "bak"_L1)
            SqliteConnection({path}).Number("SELECT COUNT(*) FROM User;");
        else if (type == "docx"_L1)
            WordDocument(ReadWholeFile(path)).TableRows();
        else if (type != "txt"_L1 && type != "csv"_L1)
            OpenImageFile(path);
    };
    EXPECT_EQ(FailureKeyOf(read), "nothing failed");
}

class Interrupted : public testing::TestWithParam<std::tuple<size_t, Interruption>> {
protected:
    void StartWork()
    {
        user.OpenCamera();
        user.OpenPicture(0);
        if (work.on != On::Picture) user.OpenCamera();
        QTimer watch;
        watch.callOnTimeout([this] {
            if (user.Waits()) Interrupt();
        });
        watch.start(1);
        if (work.asks) AnswerAfterwards();
        work.start(user);
    }

    void AnswerAfterwards()
    {
        user.onDialog = [this, confirm = user.onDialog](QDialog& dialog) {
            Interrupt();
            if (interruption != Interruption::Terminate) // a moment later: what has closed is deleted by then
                QTimer::singleShot(0, &dialog, [&dialog, confirm] {
                    if (dialog.isVisible()) confirm(dialog);
                });
        };
    }

    void Interrupt()
    {
        if (std::exchange(m_interrupted, true)) return;
        user.Release();
        switch (interruption) {
        case Interruption::Close: // oldest first: what a work takes its pictures from goes before what it makes
            for (ChildWindow* window : user.Frame().Windows())
                if (user.Frame().Windows().contains(window)) user.Frame().CloseWindow(window);
            break;
        case Interruption::Unplug:
            user.HasArchive() ? user.Archive().network.BreakAfter(0) : user.Unplug();
            break;
        case Interruption::Quit:
            user.Frame().close();
            break;
        case Interruption::LogOut:
            m_isOver = user.Frame().MayEndSession();
            if (m_isOver) user.Terminate(true);
            break;
        case Interruption::Terminate: // as when the system shuts down
            m_isOver = true;
            user.Terminate();
            break;
        }
    }

    // What had to stay for the work's sake can be closed after it.
    void GoOnAndQuit()
    {
        if (m_isOver || !user.Frame().isVisible()) return;
        ProcessPostedEvents();
        for (QWidget* window : QApplication::topLevelWidgets())
            if (window->isVisible()) window->grab();
        if (interruption == Interruption::Unplug && user.HasArchive()) user.Disconnect();
        if (!user.Frame().close()) throw std::runtime_error("the program refuses to quit");
    }

    const Work& work = kWorks[std::get<0>(GetParam())];
    const Interruption interruption = std::get<1>(GetParam());
    BusyUser user{work.on};

private:
    bool m_interrupted = false, m_isOver = false;
};

} // namespace

// The user saves whatever he is asked about. A program that doesn't end runs into the test's time limit.
TEST_P(Interrupted, LosesNothing)
{
    QTimer::singleShot(0, &user, [this] {
        try {
            StartWork();
            Interrupt();
            GoOnAndQuit();
        } catch (const std::exception& error) {
            ADD_FAILURE() << error.what();
            user.Release();
            user.Camera().Close();
            QApplication::exit();
        }
    });
    QApplication::exec();
    user.Exit();

    if (interruption == Interruption::Unplug)
        for (const char* key : {"ids_cameralost", "ids_recordstopped", "ids_nostill"})
            user.ForgetWarnings(key);
    if (interruption == Interruption::Unplug && user.HasArchive()) user.warnings.clear(); // the driver has many words
    EXPECT_EQ(user.warnings.join(u'\n').toStdString(), "");
    const QStringList saved = user.Files(u"saved"_s), written = user.Files(u"Documents"_s);
    for (const QString& path : saved + written)
        ExpectWhole(path);
    EXPECT_GE(written.size(), work.files);
    if (interruption == Interruption::Terminate) { // then nobody is there to be asked
        EXPECT_GE(written.filter(u"(recovered)"_s).size(), 1);
    } else {
        const qsizetype elsewhere = user.HasArchive() ? user.Archive().PicturesOfUser() : 0;
        EXPECT_GE(saved.filter(u".png"_s).size() + elsewhere + (work.savesPictures ? written.size() : 0),
                  1 + work.results);
    }
}

INSTANTIATE_TEST_SUITE_P(, Interrupted,
                         testing::Combine(testing::Range<size_t>(0, std::size(kWorks)),
                                          testing::Values(Interruption::Close, Interruption::Unplug, Interruption::Quit,
                                                          Interruption::LogOut, Interruption::Terminate)),
                         [](const auto& row) {
                             return kWorks[std::get<0>(row.param)].name + std::string("By") +
                                    kInterruptionNames[int(std::get<1>(row.param))];
                         });

// One click beside the right place mustn't end a night's work. A logout ends unasked what keeps its files.
TEST(Runs, EndOnlyWhenTheUserAgrees)
{
    for (const Work& work : kWorks) {
        constexpr std::string_view kRuns[] = {"TimeLapseOfPlayback", "Recording",      "BatchRecording",
                                              "TimeLapseImages",     "TimeLapseVideo", "TriggeredSeries",
                                              "LiveStacking",        "LongExposure"};
        if (std::ranges::find(kRuns, work.name) == std::end(kRuns)) continue;
        SCOPED_TRACE(work.name);
        BusyUser user(work.on);
        const bool isLive = work.on != On::Picture;
        if (isLive) user.OpenCamera();
        work.start(user);
        QStringList questions;
        user.onDialog = [&questions](QDialog& dialog) {
            if (const auto* box = qobject_cast<QMessageBox*>(&dialog)) questions << box->text();
            dialog.reject();
        };
        EXPECT_FALSE(user.Frame().CloseWindow(user.Front().window));
        EXPECT_FALSE(user.Frame().close());
        EXPECT_FALSE(user.Frame().CloseWindows(user.Frame().Windows()));
        if (isLive) user.Click(*user.Frame().findChild<CCameraList*>(), u"close"_s);
        EXPECT_EQ(user.Camera().IsOpen(), isLive);
        EXPECT_EQ(questions.size(), isLive ? 4 : 3) << qPrintable(questions.join(u'\n'));
        for (const QString& question : std::exchange(questions, {}))
            EXPECT_EQ(question.count("\n\n"_L1), 1) << "one loss and the question: " << qPrintable(question);

        struct Session {
            bool allowsInteraction() const { return true; }
            void release() { isReleased = true; }
            void cancel() {}
            bool isReleased = false;
        } session;
        OnSessionEnds(session, user.Frame(), [](auto) { return true; });
        const bool isLost = std::ranges::count(std::array{"LiveStacking"sv, "LongExposure"sv}, work.name) > 0;
        EXPECT_NE(session.isReleased, isLost);
        EXPECT_EQ(questions.size(), isLost) << qPrintable(questions.join(u'\n'));
    }
}

// Nothing keeps what is measured in a live picture once that is gone or has another size.
TEST(LiveMeasurements, GoOnlyWhenTheUserAgrees)
{
    BusyUser user(On::Camera);
    user.OpenCamera();
    user.DrawLine();
    const CMeasureDoc& measured = *CurrentMeasureDoc(user.Frame());
    const QSize size = user.Camera().Geometry().video;
    int questions = 0;
    const auto confirm = std::exchange(user.onDialog, [&questions](QDialog& dialog) {
        ++questions;
        dialog.reject();
    });
    const auto close = [&user] { return user.Frame().CloseWindow(user.Front().window); };
    const auto chooseSize = [&user] {
        auto* sizes = user.Panel(u"Capture and Resolution"_s).findChild<QComboBox*>(u"live"_s);
        const int before = sizes->currentIndex();
        sizes->setCurrentIndex(before == 0);
        emit sizes->activated(before == 0);
        return sizes->currentIndex() != before;
    };
    EXPECT_FALSE(close());
    user.Click(*user.Frame().findChild<CCameraList*>(), u"close"_s);
    EXPECT_FALSE(chooseSize());
    EXPECT_EQ(questions, 3);
    EXPECT_TRUE(user.Camera().IsOpen());
    EXPECT_EQ(user.Camera().Geometry().video, size);
    EXPECT_EQ(measured.GetObjectCount(), 1);

    const QRect region = user.Camera().Geometry().roi;
    user.Camera().SetLiveRoi(region.translated(region.width(), 0));
    WaitFor("the other region", [&] { return measured.GetObjectCount() == 0; });
    EXPECT_FALSE(close()) << "they would come back";
    user.Camera().SetLiveRoi(region);
    WaitFor("the first region", [&] { return measured.GetObjectCount() == 1; });

    user.onDialog = confirm;
    EXPECT_TRUE(chooseSize());
    WaitFor("the other size", [&] { return measured.GetObjectCount() == 0; });
    user.DrawLine();
    user.Choose("ids_menuexport");
    user.onDialog = [](QDialog& dialog) {
        ADD_FAILURE() << "they are in a file";
        dialog.reject();
    };
    EXPECT_TRUE(close());
}

TEST(LiveMeasurements, AreKeptByACaptureUnlessThatIsThrownAway)
{
    BusyUser user(On::Camera);
    user.OpenCamera();
    user.DrawLine();
    const auto areLost = [&user] { return !user.Live().LossesBy(ViewEnd::Closed).isEmpty(); };
    const auto capture = [&user] {
        user.Frame().Activate(CurrentVideoFrame(user.Frame()));
        user.Choose(CaptureCommands::kCaptureImage);
        WaitFor("the capture", [&user] { return user.FrontView().Still(); });
    };
    const auto close = [&user] {
        EXPECT_TRUE(user.Frame().CloseWindow(user.Front().window));
        ProcessPostedEvents();
    };
    EXPECT_TRUE(areLost());
    capture();
    EXPECT_FALSE(areLost());
    const auto save = std::exchange(user.onDialog, LoseAll);
    close();
    EXPECT_TRUE(areLost());
    capture();
    user.FrontView().Still()->MarkSaved(); // as the strip of images does before it closes one unsaved
    close();
    EXPECT_TRUE(areLost());
    user.onDialog = save;
    capture();
    CurrentMeasureDoc(user.Frame())->ClearObjects();
    user.DrawLine();
    close();
    EXPECT_TRUE(areLost()) << "the file has another one";
    capture();
    user.DrawLine();
    CMeasureDoc& copy = *CurrentMeasureDoc(user.Frame());
    copy.DeleteObjects({copy.CurrentLayer()->GetObjects().back().get()});
    const StillImage& still = *user.FrontView().Still();
    copy.OffsetObjects(QTransform::fromTranslate(still.Size().width(), 0)); // as a crop does
    EXPECT_TRUE(areLost());
    copy.OffsetObjects(QTransform::fromTranslate(-still.Size().width(), 0));
    EXPECT_FALSE(areLost()) << "it was undone";
    user.Choose("ids_menusave");
    WaitFor("the file", [&still] { return !still.IsModified(); });
    EXPECT_FALSE(areLost());
    copy.ClearObjects();
    EXPECT_FALSE(areLost()) << "the file still has it";
    close();
    EXPECT_TRUE(areLost()) << "it was saved again without it";
    capture();
    close();
    EXPECT_FALSE(areLost());
}

TEST(LiveMeasurements, AreKeptByACaptureInTheDatabase)
{
    BusyUser user(On::Database);
    user.ConnectDatabase();
    user.OpenCamera();
    user.DrawLine();
    const auto areLost = [&user] { return !user.Live().LossesBy(ViewEnd::Closed).isEmpty(); };
    user.Choose(CaptureCommands::kCaptureImage);
    WaitFor("the capture", [&user] { return user.FrontView().Still(); });
    ChildWindow* capture = user.Front().window;
    user.Choose("ids_menudbinsert");
    CurrentMeasureDoc(user.Frame())->ClearObjects();
    EXPECT_FALSE(areLost()) << "the database still has it";
    user.Choose("ids_menusave");
    EXPECT_TRUE(areLost());
    user.Frame().Activate(CurrentVideoFrame(user.Frame()));
    user.Choose(CaptureCommands::kCaptureImage);
    WaitFor("another capture", [&] { return user.Front().window != capture && user.FrontView().Still(); });
    user.Choose("ids_menudbinsert");
    EXPECT_TRUE(user.Frame().CloseWindow(user.Front().window));
    ProcessPostedEvents();
    EXPECT_FALSE(areLost());
}

// At the end of the program, the question about a capture tells nothing about what it alone keeps.
TEST(LiveMeasurements, AreAskedAboutWhereTheirCaptureIsThrownAway)
{
    BusyUser user(On::Camera);
    user.OpenCamera();
    user.DrawLine();
    user.Choose(CaptureCommands::kCaptureImage);
    WaitFor("the capture", [&user] { return user.FrontView().Still(); });
    QStringList questions;
    const auto save = std::exchange(user.onDialog, [&questions](QDialog& dialog) {
        const auto* box = qobject_cast<QMessageBox*>(&dialog);
        questions << (box ? box->text() : dialog.windowTitle());
        questions.size() == 1 ? LoseAll(dialog) : dialog.reject();
    });
    EXPECT_FALSE(user.Frame().CloseWindows(user.Frame().Windows()));
    ASSERT_EQ(questions.size(), 2);
    EXPECT_TRUE(questions.last().contains(NameOf(user.Live()))) << questions.last().toStdString();

    questions.clear();
    user.OpenStrip();
    user.Front().window->Edit(EditAction::Delete);
    ASSERT_EQ(questions.size(), 2);
    EXPECT_TRUE(questions.last().contains(NameOf(user.Live()))) << questions.last().toStdString();
    user.onDialog = save;
    EXPECT_TRUE(user.Frame().CloseWindows(user.Frame().Windows()));
}

namespace {

enum class Answer { Confirm, Cancel };

// At a logout all windows close below the dialog that is open, and the user may still answer it.
class ClosedUnderADialog : public testing::TestWithParam<std::tuple<size_t, Answer, size_t>> {
protected:
    ClosedUnderADialog()
    {
        QApplication::setQuitOnLastWindowClosed(false); // one of the commands closes the main window
        user.onDialog = [this](QDialog& dialog) {
            if (std::exchange(m_isClosed, true)) return LoseAll(dialog);
            ++dialogs;
            const QPointer open(&dialog);
            user.Frame().CloseWindows(user.Frame().Windows());
            if (!open) return;
            QTimer::singleShot(0, &dialog, [this, &dialog] {
                if (!dialog.isVisible()) return;
                std::get<Answer>(GetParam()) == Answer::Confirm ? user.Confirm(dialog) : dialog.reject();
            });
        };
    }

    ~ClosedUnderADialog() override { QApplication::setQuitOnLastWindowClosed(true); }

    void Try(const Command& command)
    {
        SCOPED_TRACE(command.text);
        m_isClosed = true;
        for (int number = 0; number < Workplace::kPictures; ++number) // Delete takes them away
            SaveImageFile(user.Sample(number), Workplace::Picture(number), {}, {});
        m_walk.ShowFront();
        const bool dropsAll = std::string_view(command.text) == "ids_menudbdrop"; // the others need the database
        if (!command.run || dropsAll || !IsEnabled(command, user.Front())) return;
        m_isClosed = false;
        ::Run(command, user.Front());
        m_walk.AwaitFiles();
    }

    const InFront& front = kFronts[std::get<0>(GetParam())];
    Workplace user{false, front.with};
    int dialogs = 0;

private:
    CommandWalk m_walk{user, front};
    bool m_isClosed = false;
};

} // namespace

TEST_P(ClosedUnderADialog, OfACommand)
{
    QTimer::singleShot(0, &user, [this] {
        const std::vector<Command>& commands = user.Commands().Commands();
        try {
            for (size_t index = std::get<2>(GetParam()); index < commands.size(); index += kShares)
                Try(commands[index]);
        } catch (const std::exception& error) {
            ADD_FAILURE() << error.what();
        }
        QApplication::exit();
    });
    QApplication::exec();
    EXPECT_GT(dialogs, 0);
}

INSTANTIATE_TEST_SUITE_P(, ClosedUnderADialog,
                         testing::Combine(testing::Range<size_t>(0, std::size(kFronts)),
                                          testing::Values(Answer::Confirm, Answer::Cancel),
                                          testing::Range<size_t>(0, kShares)),
                         [](const auto& row) {
                             const bool confirms = std::get<1>(row.param) == Answer::Confirm;
                             return kFronts[std::get<0>(row.param)].name +
                                    std::string(confirms ? "Confirm" : "Cancel") +
                                    std::to_string(std::get<2>(row.param));
                         });

// A request that gets no answer would keep the program, and the user's session with it, for hours.
TEST(SilentServer, DoesNotKeepTheProgramFromEnding)
{
    BusyUser user(On::Database);
    std::shared_ptr<CDb> db;
    QTimer watch;
    watch.callOnTimeout([&] {
        if (!user.Waits()) return;
        watch.stop();
        user.Terminate();
    });
    QTimer::singleShot(0, &user, [&] {
        user.OpenDatabase();
        db = CurrentDbFrame(user.Frame())->Session().CurrentDb();
        watch.start(1);
        user.AskServer([&] { user.Choose("ids_menurefresh"); });
    });
    QApplication::exec();
    user.Exit();
    user.Archive().network.BreakAfter(0); // the request was left behind, and must not end while the test program does
    WaitFor("its end", [&] { return db.use_count() == 1; });
}

// Nor does a file on a drive that has gone.
TEST(SilentDrive, DoesNotKeepTheProgramFromEnding)
{
    BusyUser user(On::Picture);
    std::promise<void> drive;
    QTimer::singleShot(0, &user, [&] {
        QTimer::singleShot(0, &user, [&] { user.Terminate(); });
        const auto read = [answer = drive.get_future().share()](Progress&) { return answer.wait(), true; };
        Guarded([&] { RunWithProgress(user.GetServices().jobs, &user.Frame(), {}, Leavable(read)); });
    });
    QApplication::exec();
    user.Exit();
    drive.set_value();
    WaitFor("its end", [] { return !IsWorkLeft(); });
}

// The user may also wait on first.
TEST(SilentDrive, CanBeLeftAtAnyQuestion)
{
    BusyUser user(On::Camera);
    user.OpenCamera();
    isDiskSilent = true;
    user.Camera().Recorder().Start(user.Path(u"a.ser"_s), {});
    user.WaitForFrames(3);
    int questions = 0;
    QTimer cancel;
    cancel.callOnTimeout([&] {
        auto* wait = qobject_cast<CProgressDlg*>(QApplication::activeModalWidget());
        if (!wait) return;
        EXPECT_LT(questions, 3) << "he doesn't wait any more";
        wait->reject();
    });
    QTimer::singleShot(0, &user, [&] {
        user.Frame().close();
        user.onDialog = [&](QDialog& dialog) { ++questions < 3 ? dialog.reject() : user.Confirm(dialog); };
        cancel.start(10);
    });
    QApplication::exec();
    EXPECT_EQ(questions, 3);
    isDiskSilent = false;
    isDiskSilent.notify_all();
}
