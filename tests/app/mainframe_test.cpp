#include "testprogram.h"

#include "app/mainwindow.h"
#include "app/statusfields.h"
#include "app/termination.h"
#include "app/windowarea.h"
#include "base/files.h"
#include "capture/playbackframe.h"
#include "capture/stilllabels.h"
#include "files/formats/imagefile.h"
#include "heldfile.h"
#include "measure/panes/toolprompt.h"
#include "modal.h"
#include "platform/quandril/quandril.h"
#include "platform/trelm/recording.h"
#include "view/frames/serframe.h"
#include "view/frames/status.h"
#include "view/save/save.h"
#include "view/scopeview.h"
#include "waituntil.h"
#include "widgets/icons.h"
#include "widgets/progressdlg.h"

#include <QApplication>
#include <QDialog>
#include <QDockWidget>
#include <QLabel>
#include <QMdiArea>
#include <QMenu>
#include <QMenuBar>
#include <QMessageBox>
#include <QMimeData>
#include <QSignalSpy>
#include <QStatusBar>
#include <QTabBar>
#include <QTest>
#include <QTimer>
#include <QToolBar>
#include <QTreeWidget>
#include <QVBoxLayout>
#include <fstream>
#include <malloc.h>
#include <set>
#include <sys/stat.h>

using namespace Qt::StringLiterals;

namespace {
class MainFrame : public testing::Test {
protected:
    MainFrame() { m_frame.show(); }

    QString MakeImage(const QString& name, int width = 8, int height = 8)
    {
        PackedDib image(width, height, 24);
        std::memset(image.EditBits(), 90, size_t(image.Stride() * height));
        const QString path = m_folder.filePath(name);
        SaveImageFile(path, image, {}, {});
        return path;
    }

    QStringList Titles()
    {
        QStringList titles;
        for (ChildWindow* window : m_window.frame->Windows())
            titles += window->windowTitle().remove(u"[*]"_s);
        return titles;
    }

    bool HasWindows(int count)
    {
        return WaitUntil([&] { return m_window.frame->Windows().size() == count; });
    }

    const QTemporaryDir m_folder;
    MainWindow m_window{m_folder.path()};
    CMainFrame& m_frame = *m_window.frame;
};
} // namespace

TEST_F(MainFrame, OpensFilesInTheOrderAskedForAndEachOnce)
{
    const QString big = MakeImage(u"big.png"_s, 3000, 2000);
    const QString small = MakeImage(u"small.png"_s);
    for (const QString& path : {big, small, m_folder.path() + u"/./big.png"_s})
        m_frame.OpenPath(path);
    ASSERT_TRUE(HasWindows(2));
    EXPECT_EQ(Titles(), QStringList({u"big.png"_s, u"small.png"_s}));
    EXPECT_EQ(m_frame.ActiveWindow()->Path(), small);

    m_frame.OpenPath(big);
    EXPECT_EQ(m_frame.Windows().size(), 2);
    EXPECT_EQ(m_frame.ActiveWindow()->Path(), big);
    EXPECT_EQ(m_frame.Recent().All(), QStringList({small, big}));
    EXPECT_FALSE(m_frame.ActiveWindow()->NeedsSaving());

    const QString link = m_folder.filePath(u"link.png"_s);
    QFile::link(small, link);
    m_frame.OpenPath(link);
    ASSERT_TRUE(WaitUntil([&] { return m_frame.ActiveWindow()->Path() == small; }));
    EXPECT_EQ(m_frame.Windows().size(), 2);
}

TEST_F(MainFrame, TabsTakeNoKeyFromTheNameOfAFile)
{
    m_frame.OpenPath(MakeImage(u"R&D.png"_s));
    ASSERT_TRUE(HasWindows(1));
    const auto* tabs = m_frame.findChild<QMdiArea*>()->findChild<QTabBar*>();
    EXPECT_EQ(tabs->tabText(0), u"R&&D.png"_s);
    m_frame.ActiveWindow()->setWindowTitle(u"Q&A.png[*]"_s);
    EXPECT_EQ(tabs->tabText(0), u"Q&&A.png"_s);
}

// Qt would lose track of which window is in front, and Save would take another one's file.
TEST_F(MainFrame, ADraggedTabHidesNoPictureBehindTheTitleOfAnother)
{
    for (const char* name : {"a.png", "b.png", "c.png", "d.png", "e.png"})
        m_frame.OpenPath(MakeImage(QLatin1String(name)));
    ASSERT_TRUE(HasWindows(5));
    auto* tabs = m_frame.findChild<QMdiArea*>()->findChild<QTabBar*>();
    const QPoint from = tabs->tabRect(4).center(), to = tabs->tabRect(1).center();
    QTest::mousePress(tabs, Qt::LeftButton, {}, from);
    for (QPoint at = from; at.x() > to.x(); at.rx() -= 5)
        QTest::mouseMove(tabs, at);
    QTest::mouseRelease(tabs, Qt::LeftButton, {}, to);
    ASSERT_TRUE(m_frame.CloseWindow(m_frame.ActiveWindow()));
    EXPECT_TRUE(WaitUntil([&] { return !m_frame.ActiveWindow()->visibleRegion().isEmpty(); }));
    EXPECT_EQ(tabs->tabText(tabs->currentIndex()), QFileInfo(m_frame.ActiveWindow()->Path()).fileName());
}

TEST_F(MainFrame, TheMenuOfATabClosesWhatItSays)
{
    for (const char* name : {"a.png", "b.png", "c.png", "d.png"})
        m_frame.OpenPath(MakeImage(QLatin1String(name)));
    ASSERT_TRUE(HasWindows(4));
    auto* tabs = m_frame.findChild<QMdiArea*>()->findChild<QTabBar*>();
    const auto choose = [&](int tab, const char* text) {
        QTimer::singleShot(0, tabs, [text] {
            auto* menu = qobject_cast<QMenu*>(QApplication::activePopupWidget());
            for (QAction* action : menu->actions())
                if (action->text() == glossan_string(text)) action->trigger();
            menu->close();
        });
        const QPoint place = tabs->tabRect(tab).center();
        QContextMenuEvent event(QContextMenuEvent::Mouse, place, tabs->mapToGlobal(place));
        QApplication::sendEvent(tabs, &event);
    };
    choose(0, "ids_close");
    EXPECT_EQ(Titles(), QStringList({u"b.png"_s, u"c.png"_s, u"d.png"_s}));
    choose(1, "ids_closeothers");
    EXPECT_EQ(Titles(), QStringList(u"c.png"_s));
}

TEST_F(MainFrame, StatusBarTellsHowAFileWasRead)
{
    const auto shows = [this](const QString& text) {
        return std::ranges::any_of(m_frame.statusBar()->findChildren<QLabel*>(),
                                   [&](const QLabel* label) { return label->isVisible() && label->text() == text; });
    };
    const QString two = m_folder.filePath(u"two.pgm"_s), twelve = m_folder.filePath(u"twelve.png"_s);
    ReplaceFile(two, "P2 1 1 100 50\nP2 1 1 100 60\n");
    PackedDib image(1, 1, 16);
    image.EditBits()[1] = 15; // the high byte
    Quandril_Save(twelve, image, {}, {});
    const QString notice = u"Values were scaled; First page only"_s;
    m_frame.OpenPath(two);
    EXPECT_TRUE(WaitUntil([&] { return shows(notice); }));
    m_frame.OpenPath(twelve);
    EXPECT_TRUE(WaitUntil([&] { return shows(u"12 of 16 bits"_s); }));
    EXPECT_FALSE(shows(notice));
}

TEST_F(MainFrame, StatusFieldsShareTheWidthAndNeverWidenTheWindow)
{
    const auto minimum = [&] { return m_frame.statusBar()->minimumSizeHint().width(); };
    const int bare = minimum();
    m_frame.resize(1366, 700);
    m_frame.OpenPath(MakeImage(u"a.png"_s));
    ASSERT_TRUE(HasWindows(1));
    ProcessPostedEvents();
    const auto field = [&](int id) { return m_frame.findChild<CStatusLabel*>(u"field%1"_s.arg(id)); };
    const auto elided = [&] {
        auto labels = m_frame.findChildren<CStatusLabel*>();
        labels.removeIf([](const CStatusLabel* label) { return !label->isVisible() || !label->IsElided(); });
        return labels;
    };

    // Longer than the room beside the reserves of the others.
    QString text;
    const int room = field(kSaveNoticeField)->x() + field(StatusIds::Pixel)->width() / 2;
    while (field(kSaveNoticeField)->WidthFor(text) < room)
        text += u'x';
    m_frame.SetStatusText(kSaveNoticeField, text);
    EXPECT_TRUE(elided().isEmpty());

    const QString tooLong = text.repeated(4);
    m_frame.SetStatusText(kSaveNoticeField, tooLong);
    ProcessPostedEvents();
    EXPECT_EQ(elided(), QList({field(kSaveNoticeField)}));
    EXPECT_EQ(field(kSaveNoticeField)->toolTip(), tooLong);
    EXPECT_LT(field(StatusIds::Depth)->geometry().right(), field(StatusIds::Depth)->parentWidget()->width());
    EXPECT_EQ(minimum(), bare);
}

#if !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__) // which have a heap of their own
TEST_F(MainFrame, OnlyTheWindowInFrontKeepsWhatItPaintsWith)
{
    constexpr int kSide = 4096, kWindows = 12;
    const auto used = [] { return int64_t(mallinfo2().uordblks + mallinfo2().hblkhd); };
    PackedDib image(kSide, kSide, 8);
    std::memset(image.EditBits(), 90, kSide * kSide);
    m_frame.OpenImageWindow({.image = image});
    ProcessPostedEvents();
    const int64_t withOne = used();
    for (int window = 1; window < kWindows; ++window) {
        m_frame.OpenImageWindow({.image = image}); // they share its pixels
        ProcessPostedEvents();
    }
    EXPECT_LT(used() - withOne, kWindows / 2 * kSide * kSide);
    const auto& commands = m_window.Commands().Commands();
    ::Run(*std::ranges::find(commands, std::string_view("ids_menuthumbnail"), &Command::text),
          {m_frame, m_frame.ActiveWindow(), nullptr});
    ProcessPostedEvents();
    EXPECT_LT(used() - withOne, kWindows / 2 * kSide * kSide) << "the strip shows them all";
}

TEST_F(MainFrame, ClosedImagesGiveTheirMemoryBack)
{
    const auto resident = [] {
        long all = 0, pages = 0;
        std::ifstream("/proc/self/statm") >> all >> pages;
        return int64_t(pages) * sysconf(_SC_PAGESIZE);
    };
    constexpr int kWindows = 60;
    const auto make = [] {
        PackedDib image(1000, 1000, 24);
        std::memset(image.EditBits(), 90, 3'000'000);
        return image;
    };
    make(); // from the second on, the C library keeps blocks of this size
    for (int window = 0; window < kWindows; ++window)
        m_frame.OpenImageWindow({.image = make(), .unsaved = false});
    const int64_t before = resident();
    EXPECT_TRUE(m_frame.CloseWindows(m_frame.Windows()));
    EXPECT_TRUE(WaitUntil([&] { return resident() < before - kWindows * 2'000'000; }));
}
#endif

TEST_F(MainFrame, StatusFieldsWithoutRoomTakeMoreLines)
{
    CommandTable table(false);
    table.Add(StatusField{.id = 1, .windows = WindowKinds::Any(), .sampleText = "Click the first corner."});
    table.Add(StatusField{.id = 2, .windows = WindowKinds::Any(), .sampleText = "1000, 1000, 1000"});
    table.Add(StatusField{.id = 3, .windows = WindowKinds::Any(), .sampleText = "100 %"});
    QWidget bar;
    QVBoxLayout layout(&bar);
    layout.setContentsMargins({});
    StatusFields fields(table, m_frame);
    layout.addWidget(&fields);
    const auto labels = fields.findChildren<CStatusLabel*>();
    const auto inSecondLine = [&] {
        QList<int> ids;
        for (int i = 0; i < labels.size(); ++i)
            if (labels[i]->y() > 0) ids << i + 1;
        return ids;
    };
    const auto elided = [&] { return std::ranges::count_if(labels, &CStatusLabel::IsElided); };
    const int oneLine = layout.minimumSize().height();
    bar.resize(labels[0]->WidthFor(u"Click the first corner."_s) + labels[1]->WidthFor(u"1000, 1000, 1000"_s), 20);
    fields.Update({m_frame});
    bar.show();
    EXPECT_EQ(layout.minimumSize().height(), 2 * oneLine) << "there is room before it is needed";

    for (const auto& [id, text] : {std::pair(1, u"Click the first corner."_s), {2, u"0, 0"_s}, {3, u"100 %"_s}})
        fields.SetText(id, text);
    EXPECT_EQ(inSecondLine(), QList<int>({3}));
    fields.SetText(2, u"Selection: 1000, 1000, 1000"_s);
    EXPECT_EQ(inSecondLine(), QList<int>({2, 3}));
    fields.SetText(2, {});
    EXPECT_EQ(inSecondLine(), QList<int>({2, 3})) << "no field jumps while the lines have room";
    EXPECT_EQ(elided(), 0);
    fields.SetText(2, u"1000, 1000, 1000"_s.repeated(4));
    EXPECT_EQ(elided(), 1) << "the longest gives way";
    EXPECT_TRUE(labels[1]->IsElided());
    EXPECT_EQ(layout.minimumSize().height(), 2 * oneLine);

    bar.resize(4 * bar.width(), bar.height());
    EXPECT_EQ(layout.minimumSize().height(), oneLine) << "the second line's room is given back";
}

TEST_F(MainFrame, ThePictureStaysWhateverTheStatusBarTells)
{
    m_frame.OpenPath(MakeImage(u"a.png"_s));
    ASSERT_TRUE(HasWindows(1));
    for (const int width : {500, 800, 1024, 1366}) {
        m_frame.resize(width, 700);
        ProcessPostedEvents();
        const QSize room = m_frame.ActiveWindow()->View()->size();
        for (const int length : {10, 40, 80, 300, 0})
            for (const int field : {int(StatusIds::Pixel), kToolPromptField, kSaveNoticeField}) {
                m_frame.SetStatusText(field, QString(length, u'x'));
                ProcessPostedEvents();
                EXPECT_EQ(m_frame.ActiveWindow()->View()->size(), room) << width << ", " << length;
            }
    }
}

TEST_F(MainFrame, SignalsWindowsThatOpenAndClose)
{
    QList<bool> listed; // whether the window was in the list at each signal
    QObject listener;
    for (const auto signal : {&ShellEvents::WindowOpened, &ShellEvents::WindowClosed})
        QObject::connect(&m_frame.Events(), signal, &listener,
                         [&](ChildWindow* window) { listed += m_frame.Windows().contains(window); });
    m_frame.OpenPath(MakeImage(u"a.png"_s));
    ASSERT_TRUE(HasWindows(1));
    const ChosenImage chosen = Target{m_frame, m_frame.ActiveWindow()}.ChosenImages().at(0);
    ASSERT_TRUE(m_frame.CloseWindow(m_frame.ActiveWindow()));
    EXPECT_EQ(listed, QList<bool>({true, false}));

    ProcessPostedEvents();
    Progress progress;
    EXPECT_EQ(chosen.load(progress).image.Row(0)[0], 90) << "a job may outlive the window";
}

TEST_F(MainFrame, AWindowWithoutAViewTakesTheEditCommands)
{
    struct List : ChildWindow {
        List() : ChildWindow(WindowKind::Browser) {}
        bool TakesEdit(EditAction action) override { return action != EditAction::Cut; }
        void Edit(EditAction action) override { done.push_back(action); }
        std::vector<EditAction> done;
    };
    auto* list = new List;
    m_frame.CreateChildFrame(list);
    for (const Command& command : m_window.Commands().Commands())
        if (command.OrderIn("edit")) ::Run(command, {m_frame, list});
    std::ranges::sort(list->done);
    using enum EditAction;
    EXPECT_EQ(list->done, std::vector({Copy, Paste, Delete, SelectAll, SelectNone}));
}

TEST_F(MainFrame, SaysOnceWhatCannotBeOpened)
{
    m_frame.OpenPath(m_folder.filePath(u"missing.png"_s));
    ASSERT_TRUE(WaitUntil([&] { return !m_window.failures.isEmpty(); }));
    EXPECT_EQ(m_window.failures, QStringList(u"ids_filenofound"_s));

    m_window.failures.clear();
    m_frame.OpenPath(m_folder.filePath(u"missing.png"_s));
    m_frame.OpenPath(m_folder.filePath(u"missing2.png"_s));
    m_frame.OpenPath(MakeImage(u"a.png"_s));
    ASSERT_TRUE(HasWindows(1));
    ASSERT_TRUE(WaitUntil([&] { return !m_window.failures.isEmpty(); }));
    EXPECT_EQ(m_window.failures, QStringList(u"ids_severalnotopened"_s));
}

TEST_F(MainFrame, FilesThatWereTooManyOpenOneByOne)
{
    const QString image = MakeImage(u"a.png"_s);
    int asked = 0;
    const WithDialogs<QMessageBox> question([&](QMessageBox& box) {
        ++asked;
        box.button(QMessageBox::No)->click();
    });
    m_frame.OpenPath(image);
    for (int i = 0; i < 60; ++i)
        m_frame.OpenPath(m_folder.filePath(u"%1.png"_s.arg(i)));
    ASSERT_TRUE(WaitUntil([&] { return asked > 0; }));
    EXPECT_TRUE(m_frame.Windows().isEmpty());
    m_frame.OpenPath(image);
    EXPECT_TRUE(HasWindows(1));
    EXPECT_TRUE(m_window.failures.isEmpty());
}

TEST_F(MainFrame, APipeIsRefusedWhateverItsName)
{
    const char* names[] = {"a.ser", "a.avi", "a.mp4", "a.png", "a.jpg", "a.tif", "a.nef", "a.fits", "a.tft", "a"};
    for (const char* name : names) {
        const QString pipe = m_folder.filePath(QString::fromLatin1(name));
        ASSERT_EQ(mkfifo(qPrintable(pipe), 0600), 0);
        m_window.failures.clear();
        m_frame.OpenPath(pipe);
        ASSERT_TRUE(WaitUntil([&] { return !m_window.failures.isEmpty(); })) << name;
        EXPECT_EQ(m_window.failures, QStringList(u"ids_erropenfile"_s)) << name;
    }
}

TEST_F(MainFrame, AVideoThatIsStillBeingSavedOpensWhole)
{
    const QString path = m_folder.filePath(u"new.mp4"_s);
    class Recording recording(path, {}, {}, {}); // a state of the camera has the same name
    for (uint64_t i = 0; i < 30; ++i)
        recording.Add({.image = PackedDib(1600, 1000, 24), .timestamp = i * 100'000});
    ASSERT_TRUE(WaitUntil([&] { return recording.Status().frames > 0; }));
    recording.End();
    m_frame.OpenPath(path);
    ASSERT_TRUE(HasWindows(1));
    const auto& player = dynamic_cast<const CPlaybackFrame&>(*m_frame.ActiveWindow());
    EXPECT_TRUE(player.PositionText().endsWith(u"/0:00:03"_s)) << qPrintable(player.PositionText());
}

TEST_F(MainFrame, ARecordingThatWasOpenedWhileItRanOpensAnewOnceItHasGrown)
{
    const QString path = m_folder.filePath(u"new.ser"_s);
    class Recording recording(path, {}, {}, {});
    const auto record = [&](uint64_t frames) {
        for (uint64_t i = 0; i < frames; ++i)
            recording.Add({.image = PackedDib(64, 48, 24), .timestamp = i});
    };
    const auto shown = [&] {
        const auto* player = dynamic_cast<const CSerFrame*>(m_frame.ActiveWindow());
        return player ? player->FrameCount() : 0;
    };
    record(5);
    ASSERT_TRUE(WaitUntil([&] { return recording.Status().frames == 5; }));
    m_frame.OpenPath(path);
    ASSERT_TRUE(HasWindows(1));
    ASSERT_LE(shown(), 5);
    record(10);
    recording.End();
    m_frame.OpenPath(path);
    EXPECT_TRUE(WaitUntil([&] { return shown() == 15; })) << shown();
    EXPECT_TRUE(HasWindows(1));
}

TEST_F(MainFrame, CancelGetsAwayFromADriveThatDoesNotAnswer)
{
    const QString path = MakeImage(u"held.png"_s);
    const HeldFile held(path);
    m_frame.OpenPath(path);
    CProgressDlg* progress = nullptr;
    ASSERT_TRUE(WaitUntil([&] {
        progress = m_frame.findChild<CProgressDlg*>();
        return progress && progress->isVisible();
    }));
    progress->reject();
    ASSERT_TRUE(QTest::qWaitFor([&] { return !m_frame.findChild<CProgressDlg*>(); }, 30'000)); // it answers after 45 s

    m_frame.OpenPath(MakeImage(u"a.png"_s));
    ASSERT_TRUE(HasWindows(1));
    m_frame.OpenPath(path); // and the program ends although this is under way
    QTest::qWait(100);
}

TEST_F(MainFrame, ASlowDriveIsAskedForAFewFilesAtATime)
{
    constexpr int kFiles = 20;
    std::vector<std::unique_ptr<HeldFile>> held;
    for (int i = 0; i < kFiles; ++i) {
        const QString path = MakeImage(u"%1.png"_s.arg(i));
        held.push_back(std::make_unique<HeldFile>(path));
        m_frame.OpenPath(path);
    }
    const auto awaited = [&] {
        return std::ranges::count_if(held, [](const auto& file) { return file->IsAwaited(); });
    };
    ASSERT_TRUE(WaitUntil([&] { return awaited() > 0; }));
    QTest::qWait(2500);
    EXPECT_LT(awaited(), kFiles / 2) << "the first window would wait until nearly all are read";
    while (!held.empty())
        held.pop_back();
    EXPECT_TRUE(HasWindows(kFiles));
}

TEST_F(MainFrame, ManyFilesOpenOnlyWhenTheUserWantsSo)
{
    QStringList paths;
    for (int i = 0; i < 80; ++i)
        paths << MakeImage(u"%1.png"_s.arg(i));
    int questions = 0;
    const auto openAllAndAnswer = [&](QMessageBox::StandardButton button) {
        const WithDialogs<QMessageBox> answer([&, button](QMessageBox& box) {
            EXPECT_TRUE(box.text().contains(u"80"_s));
            ++questions;
            box.button(button)->click();
        });
        for (const QString& path : paths)
            m_frame.OpenPath(path);
        ProcessPostedEvents();
    };
    openAllAndAnswer(QMessageBox::No);
    QTest::qWait(100);
    EXPECT_EQ(m_frame.Windows().size(), 0);

    openAllAndAnswer(QMessageBox::Yes);
    const auto* progress = m_frame.findChild<CProgressDlg*>();
    ASSERT_TRUE(progress && WaitUntil([&] { return progress->isVisible(); }));
    const qsizetype before = m_frame.Windows().size();
    ASSERT_TRUE(WaitUntil([&] { return m_frame.Windows().size() > before; }));
    ASSERT_EQ(QGuiApplication::focusWindow(), progress->windowHandle()) << "the new window has taken the keys";
    QTest::keyClick(progress->windowHandle(), Qt::Key_Escape);
    ASSERT_TRUE(WaitUntil([&] { return !m_frame.findChild<CProgressDlg*>(); }));
    const qsizetype opened = m_frame.Windows().size();
    EXPECT_LT(opened, 80);
    QTest::qWait(100);
    EXPECT_EQ(m_frame.Windows().size(), opened) << "what had been read opens no more";
    EXPECT_EQ(questions, 2);
    EXPECT_TRUE(m_window.failures.isEmpty());
}

TEST_F(MainFrame, ClosingAsksAboutUnsavedWorkAndKeepsItOnCancel)
{
    m_frame.OpenPath(MakeImage(u"a.png"_s));
    ASSERT_TRUE(HasWindows(1));
    CScopeView* unsaved = m_frame.OpenImageWindow({.image = PackedDib(4, 4, 24)});
    ASSERT_TRUE(unsaved);

    int questions = 0;
    QTimer answer;
    QObject::connect(&answer, &QTimer::timeout, [&] {
        if (auto* dialog = qobject_cast<QDialog*>(QApplication::activeModalWidget())) {
            ++questions;
            dialog->reject();
        }
    });
    answer.start(20);
    EXPECT_FALSE(m_frame.close());
    EXPECT_EQ(questions, 1);
    EXPECT_TRUE(m_frame.isVisible());
    EXPECT_EQ(m_frame.Windows().size(), 2);
}

// Another program may still have it called off.
TEST_F(MainFrame, ALogoutWaitsForTheAnswerAndEndsNothingYet)
{
    struct Session {
        bool allowsInteraction() const { return mayAsk; }
        void release() { goesOn = hasShots; }
        void cancel() { goesOn = false; }
        bool mayAsk;
        bool hasShots = false;
        std::optional<bool> goesOn{};
    };
    m_frame.OpenImageWindow({.image = PackedDib(8, 8, 24)});
    const auto countAfterEnd = [this] { return m_frame.CloseAgreed(), m_frame.Windows().size(); };
    const auto logOut = [&](bool mayAsk, QMessageBox::StandardButton answer) {
        int questions = 0;
        const WithDialogs<QMessageBox> user([&](QMessageBox& box) {
            ++questions;
            box.button(answer)->click();
        });
        Session session{mayAsk};
        OnSessionEnds(session, m_frame, [&](auto) { return session.hasShots = true; });
        EXPECT_EQ(questions, int(mayAsk));
        EXPECT_EQ(m_frame.Windows().size(), 1);
        return session.goesOn;
    };
    EXPECT_EQ(logOut(false, QMessageBox::Discard), std::nullopt);
    EXPECT_EQ(logOut(true, QMessageBox::Cancel), false);
    EXPECT_EQ(countAfterEnd(), 1);
    EXPECT_EQ(logOut(true, QMessageBox::Discard), true);
    QTest::keyClick(&m_frame, Qt::Key_Shift);
    EXPECT_EQ(countAfterEnd(), 1) << "the user works on";
    const auto endUnasked = [&] { logOut(false, QMessageBox::Discard); };
    EXPECT_EQ(logOut(true, QMessageBox::Discard), true);
    endUnasked();
    endUnasked();
    EXPECT_EQ(countAfterEnd(), 1) << "it was called off, and another one asks nothing";
    EXPECT_EQ(logOut(true, QMessageBox::Discard), true);
    endUnasked();
    EXPECT_EQ(countAfterEnd(), 0);

    // While it waits for the disk, the user or another program calls it off. Then nothing is left to ask.
    m_frame.OpenImageWindow({.image = PackedDib(8, 8, 24)});
    const WithDialogs<QMessageBox> user([](QMessageBox& box) {
        ADD_FAILURE() << qPrintable(box.text());
        box.reject();
    });
    for (const bool isUser : {true, false}) {
        Session session{true};
        OnSessionEnds(session, m_frame, [&](auto) {
            session.mayAsk = isUser;
            return !isUser;
        });
        EXPECT_EQ(session.goesOn, isUser ? std::optional(false) : std::nullopt);
    }
}

// The result of a job may come while the question is on the screen.
TEST_F(MainFrame, ClosingAsksAlsoAboutWhatOpensMeanwhile)
{
    const auto openUnsaved = [this] { m_frame.OpenImageWindow({.image = PackedDib(4, 4, 24)}); };
    openUnsaved();
    int questions = 0;
    const WithDialogs<QMessageBox> answer([&](QMessageBox& box) {
        const bool isFirst = ++questions == 1;
        if (isFirst) openUnsaved();
        box.button(isFirst ? QMessageBox::Discard : QMessageBox::Cancel)->click();
    });
    EXPECT_FALSE(m_frame.close());
    EXPECT_EQ(questions, 2);
    EXPECT_EQ(m_frame.Windows().size(), 1);
}

// The window that asks can't be closed under its question.
TEST_F(MainFrame, ClosingEndsAlsoWhileAWindowAsksAlready)
{
    const CScopeView* view = m_frame.OpenImageWindow({.image = PackedDib(4, 4, 24)});
    const auto press = [](QMessageBox::StandardButton button) {
        return [button](QMessageBox& box) { box.button(button)->click(); };
    };
    const WithDialogs<QMessageBox> first([&](QMessageBox& box) {
        const WithDialogs<QMessageBox> second(press(QMessageBox::Discard));
        EXPECT_FALSE(m_frame.close());
        press(QMessageBox::Cancel)(box);
    });
    EXPECT_FALSE(m_frame.CloseWindow(m_frame.WindowOf(view)));
    EXPECT_EQ(m_frame.Windows().size(), 1);
}

TEST_F(MainFrame, StatesFollowTheWindowInFront)
{
    const auto action = [&](const QString& text) -> QAction* {
        for (QAction* found : m_frame.actions())
            if (found->text() == text) return found;
        return nullptr;
    };
    QAction* saveAs = action(u"Save &As..."_s);
    ASSERT_TRUE(saveAs);
    EXPECT_FALSE(saveAs->isEnabled());

    m_frame.OpenPath(MakeImage(u"a.png"_s));
    ASSERT_TRUE(HasWindows(1));
    EXPECT_TRUE(WaitUntil([&] { return saveAs->isEnabled(); }));
    EXPECT_TRUE(m_frame.windowTitle().contains(u"a.png"_s));

    EXPECT_TRUE(m_frame.CloseWindow(m_frame.ActiveWindow()));
    EXPECT_TRUE(WaitUntil([&] { return !saveAs->isEnabled(); }));
    EXPECT_FALSE(m_frame.ActiveWindow());
    EXPECT_EQ(m_frame.windowTitle(), QGuiApplication::applicationDisplayName()) << "else screen readers have no name";
}

TEST_F(MainFrame, AMenuOffersWhatADialogHasLeftFree)
{
    m_frame.OpenPath(MakeImage(u"a.png"_s));
    ASSERT_TRUE(HasWindows(1));
    const QList<QAction*> actions = m_frame.actions();
    QAction* calibrate = *std::ranges::find(actions, u"&Calibrate..."_s, &QAction::text);
    ASSERT_TRUE(WaitUntil([&] { return calibrate->isEnabled(); }));
    calibrate->trigger();
    ASSERT_TRUE(WaitUntil([&] { return !calibrate->isEnabled(); })) << "its dialog is open";

    const QPointer dialog(m_frame.findChild<QDialog*>());
    ASSERT_TRUE(dialog);
    dialog->reject();
    ASSERT_TRUE(WaitUntil([&] { return !dialog; }));
    for (QMenu* menu : m_frame.findChildren<QMenu*>())
        if (menu->actions().contains(calibrate)) emit menu->aboutToShow();
    EXPECT_TRUE(calibrate->isEnabled());
}

TEST_F(MainFrame, ArrangementIsThereAgainAfterARestart)
{
    auto* pane = m_frame.findChild<QDockWidget*>();
    ASSERT_TRUE(pane);
    const bool shown = pane->isHidden();
    m_frame.resize(795, 555);
    pane->setVisible(shown);
    m_frame.findChild<QToolBar*>()->hide();
    m_frame.SetFullScreen(true); // what is hidden only for it comes back
    ASSERT_TRUE(m_frame.close());

    m_window.GetServices().profile.Save();
    MainWindow next(m_folder.path());
    next.frame->show();
    EXPECT_EQ(next.frame->size(), QSize(795, 555));
    EXPECT_EQ(next.frame->findChild<QDockWidget*>()->isVisible(), shown);
    EXPECT_FALSE(next.frame->findChild<QToolBar*>()->isVisible());
    EXPECT_TRUE(next.frame->menuBar()->isVisible());
    EXPECT_TRUE(next.frame->statusBar()->isVisible());
}

TEST_F(MainFrame, FillsASmallScreenAlsoWhenItsPlaceWasOnALargeOne)
{
    ASSERT_LT(m_frame.screen()->availableSize().height(), 900);
    const QTemporaryDir folder;
    MainWindow elsewhere(folder.path());
    QByteArray place = elsewhere.frame->saveGeometry();
    place.replace(46, 4, QByteArray("\0\0\x0f\0", 4)); // the width of the screen: 3840 pixels
    Profile& profile = elsewhere.GetServices().profile;
    profile.WriteProfileBinary(u"Ui"_s, u"Geometry"_s, place);
    profile.Save();
    MainWindow here(folder.path());
    here.frame->ShowAtStart();
    EXPECT_TRUE(here.frame->isMaximized());
}

TEST_F(MainFrame, ComesBackWholeOntoASmallerScreen)
{
    const QRect screen = m_frame.screen()->availableGeometry();
    for (const QRect& place : {QRect(400, 300, 700, 600), QRect(100, 100, 1000, 780)}) {
        const QTemporaryDir folder;
        {
            const MainWindow elsewhere(folder.path());
            elsewhere.frame->show();
            elsewhere.frame->setGeometry(place);
        }
        const MainWindow here(folder.path());
        here.frame->ShowAtStart();
        EXPECT_TRUE(screen.contains(here.frame->geometry())) << place.x();
    }
}

TEST_F(MainFrame, ArrangementIsKeptAlsoWhenTheProgramIsTerminated)
{
    const QTemporaryDir folder;
    for (const int width : {750, 790}) {
        MainWindow terminated(folder.path());
        terminated.frame->show();
        if (width > 750) {
            EXPECT_EQ(terminated.frame->width(), 750);
        }
        terminated.frame->resize(width, 600);
    }
}

TEST_F(MainFrame, DroppedFilesOpenAndStayWhereTheyAre)
{
    QMimeData data;
    data.setUrls({QUrl::fromLocalFile(MakeImage(u"a.png"_s)), QUrl::fromLocalFile(m_folder.filePath(u"notes.txt"_s)),
                  QUrl::fromLocalFile(MakeImage(u"of the other edition.fits"_s))});
    QDragEnterEvent enter({10, 10}, Qt::MoveAction | Qt::CopyAction, &data, Qt::LeftButton, Qt::NoModifier);
    QApplication::sendEvent(&m_frame, &enter);
    EXPECT_TRUE(enter.isAccepted());
    EXPECT_EQ(enter.dropAction(), Qt::CopyAction) << "on X11, the other program is told this one";
    QDropEvent drop({10, 10}, Qt::MoveAction | Qt::CopyAction, &data, Qt::LeftButton, Qt::NoModifier);
    QApplication::sendEvent(&m_frame, &drop);
    EXPECT_TRUE(drop.isAccepted());
    EXPECT_EQ(drop.dropAction(), Qt::CopyAction);
    ASSERT_TRUE(HasWindows(2));
    EXPECT_EQ(m_window.failures, QStringList());
}

TEST_F(MainFrame, AFileFromOutsideWaitsForTheDialogAboutAnotherPicture)
{
    CScopeView* view = m_frame.OpenImageWindow({.image = PackedDib(8, 8, 24)});
    QDialog dialog(&m_frame);
    dialog.setModal(true);
    dialog.show();
    m_frame.OpenFromOutside({MakeImage(u"a.png"_s)});
    QTest::qWait(500);
    EXPECT_EQ(m_frame.ActiveWindow(), m_frame.WindowOf(view));
    dialog.close();
    EXPECT_TRUE(HasWindows(2));
}

TEST(Program, CanBeTerminatedWhileANameIsBeingTyped)
{
    const QTemporaryDir folder;
    const MainWindow window(folder.path(), true);
    window.frame->resize(1200, 600); // has room for the whole toolbar
    window.frame->show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(window.frame));
    QLineEdit* name = window.frame->findChild<CTargetBox*>()->lineEdit();
    name->setFocus();
    ASSERT_TRUE(name->hasFocus());
    name->insert(u"M\u00fcller 1"_s); // a notice says how files will have it
}

TEST(Program, MayLoseItsDisplayBehindALastMessage)
{
    const QTemporaryDir folder;
    const MainWindow window(folder.path());
    EXPECT_TRUE(window.program->Exit());
    window.program->LeaveWindow(); // and Exit comes once more
}

// Its dialogs would go and come back, and half of what is being typed would be taken.
TEST(WindowArea, TheWindowInFrontStaysThereWhenOthersOpenBehind)
{
    QWidget frame;
    QVBoxLayout layout(&frame);
    CWindowArea area(new QWidget);
    QLineEdit field;
    layout.addWidget(&area);
    layout.addWidget(&field);
    frame.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&frame));
    auto* front = new ChildWindow(WindowKind::Image);
    area.Add(front, true);
    QTest::mouseMove(front, {1, 1});
    QTest::mouseMove(front);
    EXPECT_TRUE(WaitUntil([&] { return front->underMouse(); }));
    field.setFocus();
    QTest::keyClick(&field, Qt::Key_1);
    const QSignalSpy changes(&area, &CWindowArea::ActiveChanged), typed(&field, &QLineEdit::editingFinished);
    ChildWindow* last = nullptr;
    for (int i = 0; i < 3; ++i)
        area.Add(last = new ChildWindow(WindowKind::Image), false);
    EXPECT_EQ(changes.size(), 0);
    EXPECT_TRUE(typed.isEmpty() && field.hasFocus());
    EXPECT_TRUE(front->underMouse() && !front->visibleRegion().isEmpty());
    area.CloseNow(front);
    EXPECT_EQ(area.Active(), last);
}

// It may change what a running series writes into its files.
TEST(ToolBars, TheWheelChangesNoList)
{
    const QTemporaryDir folder;
    for (const bool astronomy : {false, true}) {
        const MainWindow window(folder.path(), astronomy);
        int lists = 0;
        for (const QToolBar* bar : window.frame->findChildren<QToolBar*>())
            for (auto* list : bar->findChildren<QComboBox*>()) {
                ++lists;
                list->setEnabled(true);
                list->setCurrentIndex(0);
                QWheelEvent turn({5, 5}, list->mapToGlobal(QPointF(5, 5)), {}, {0, -120}, {}, {}, Qt::NoScrollPhase,
                                 false);
                QApplication::sendEvent(list, &turn);
                EXPECT_EQ(list->currentIndex(), 0) << qPrintable(list->toolTip());
                EXPECT_NE(list->focusPolicy() & Qt::WheelFocus, Qt::WheelFocus) << "the next arrow key would change it";
            }
        EXPECT_GE(lists, 3);
    }
}

// They would change what the next files say.
TEST(ToolBars, TheKeysGoBackToThePictureAfterAChoice)
{
    const QTemporaryDir folder;
    const MainWindow window(folder.path(), true);
    window.frame->resize(1200, 600); // has room for the whole toolbar
    window.frame->show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(window.frame));
    const CScopeView* view = window.frame->OpenImageWindow({.image = PackedDib(8, 8, 24), .unsaved = false});
    const auto open = [](QComboBox& list) {
        QTest::mouseClick(&list, Qt::LeftButton, {}, {list.width() - 5, list.height() / 2});
        EXPECT_TRUE(WaitUntil([&] { return list.view()->isVisible(); }));
    };
    auto* target = window.frame->findChild<CTargetBox*>();
    open(*target);
    QTest::keyClick(target->view(), Qt::Key_Escape);
    QTest::qWait(10);
    EXPECT_EQ(window.frame->focusWidget(), target) << "a name may follow that isn't in the list";
    for (QComboBox* list :
         {static_cast<QComboBox*>(target), static_cast<QComboBox*>(window.frame->findChild<CImageTypeBox*>())}) {
        open(*list);
        QTest::keyClick(list->view(), Qt::Key_Down);
        QTest::keyClick(list->view(), Qt::Key_Return);
        EXPECT_EQ(window.frame->focusWidget(), view) << list->toolTip().toStdString();
        EXPECT_GE(list->currentIndex(), 0);
    }
}

TEST(Program, RowsHaveUniqueNumbersAndMenusAndIconsThatExist)
{
    for (const bool astronomy : {false, true}) {
        const QTemporaryDir folder;
        const MainWindow window(folder.path(), astronomy);
        QSet<QString> menus;
        for (const MenuRow& row : window.Commands().Menus())
            menus += QLatin1String(row.name);
        std::set<CommandId> ids;
        for (const Command& command : window.Commands().Commands()) {
            SCOPED_TRACE(command.id.number);
            EXPECT_TRUE(ids.insert(command.id).second) << "the number stands twice";
            EXPECT_TRUE(!command.menu || menus.contains(QLatin1String(command.menu))) << command.menu;
            EXPECT_TRUE(!command.icon || !ProgramIcon(command.icon).isNull()) << command.icon;
            EXPECT_TRUE(command.run || command.fill);
        }
    }
}

TEST_F(MainFrame, NoKeyStandsForTwoThings)
{
    QMap<QString, QString> taken;
    for (const Command& command : m_window.Commands().Commands())
        for (const QKeySequence& key : command.keys) {
            if (key.isEmpty()) continue;
            QString& owner = taken[key.toString()];
            EXPECT_TRUE(owner.isEmpty() || owner == QLatin1String(command.text))
                << key.toString().toStdString() << ": " << owner.toStdString() << " and " << command.text;
            owner = QLatin1String(command.text);
        }
}

TEST_F(MainFrame, NoLetterStandsForTwoThingsInAMenu)
{
    QList<QMenu*> menus = m_frame.menuBar()->findChildren<QMenu*>() + m_frame.findChildren<QMenu*>();
    ASSERT_GT(menus.size(), 6);
    for (const QMenu* menu : menus) {
        QMap<QString, QString> taken;
        for (const QAction* action : menu->actions()) {
            const QString letter = QKeySequence::mnemonic(action->text()).toString();
            if (letter.isEmpty()) continue;
            EXPECT_FALSE(taken.contains(letter)) << menu->title().toStdString() << ": " << taken[letter].toStdString()
                                                 << " and " << action->text().toStdString();
            taken[letter] = action->text();
        }
    }
}
