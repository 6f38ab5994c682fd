#include "browsefolder.h"

#include "base/files.h"
#include "files/browser/browseview.h"
#include "files/browser/fileoperations.h"
#include "files/browser/folderspane.h"
#include "files/browser/folderturn.h"
#include "files/browser/settings.h"
#include "heldfile.h"
#include "modal.h"
#include "smalldisk.h"
#include "testprogram.h"
#include "view/commands.h"
#include "view/frames/register.h"
#include "view/stillimage.h"
#include "waituntil.h"
#include "widgets/progressdlg.h"

#include <QAction>
#include <QClipboard>
#include <QMessageBox>
#include <QMimeData>
#include <QSignalSpy>
#include <QTest>
#include <QTreeWidget>
#include <cstring>
#include <future>
#include <sys/syscall.h>
#include <unistd.h>

using namespace Qt::StringLiterals;

static std::atomic<bool> isDriveAway = false; // whoever looks for a file on it, or deletes one, waits

static const char* WaitForDrive(const char* path)
{
    const bool isOnDrive = std::strstr(path, "/drive");
    for (int i = 0; isOnDrive && isDriveAway; ++i) {
        usleep(10'000);
        if (i == 10'000) isDriveAway = false; // a test that fails comes to its end, too
    }
    return path;
}

int access(const char* path, int mode) noexcept
{
    return int(syscall(SYS_access, WaitForDrive(path), mode));
}
int unlink(const char* path) noexcept
{
    return int(syscall(SYS_unlink, WaitForDrive(path)));
}

// Nothing can be taken from a folder named "card".
static bool IsProtected(const char* path)
{
    if (!std::strstr(path, "/card/")) return false;
    errno = EROFS;
    return true;
}
int rename(const char* from, const char* to) noexcept
{
    return IsProtected(from) ? -1 : int(syscall(SYS_rename, from, to));
}
int remove(const char* path) noexcept
{
    return IsProtected(path) ? -1 : unlink(path) == 0 ? 0 : rmdir(path);
}

namespace {
std::string NamesOf(const BrowseItemList& items)
{
    QStringList names;
    for (const TBrowseItem& item : items)
        names << item.Name();
    return names.join(u' ').toStdString();
}

bool HasChosen(const CFoldersPane& pane, const QString& folder)
{
    return WaitUntil([&] { return pane.GetCurrentFolder() == folder; });
}

// Answers the questions that come up, one after the other.
WithDialogs<QMessageBox> AnswerWith(QList<QMessageBox::StandardButton>& answers)
{
    return WithDialogs<QMessageBox>([&answers](QMessageBox& box) {
        EXPECT_FALSE(answers.isEmpty()) << box.text().toStdString();
        box.button(answers.isEmpty() ? QMessageBox::No : answers.takeFirst())->click();
    });
}

TEST(SortBrowseItems, ByEachKeyAndThenByPath)
{
    const auto item = [](const QString& name, QSize size) { return TBrowseItem{name, {}, {.imageSize = size}}; };
    BrowseItemList items{item(u"a.png"_s, {20, 10}), item(u"ab.bmp"_s, {10, 20}), item(u"B.png"_s, {10, 20}),
                         item(u"c.fit"_s, {70000, 70000}), item(u"d.jpg"_s, {15, 5})};
    using enum BrowseSortKey;
    const std::pair<BrowseSortKey, const char*> rows[] = {
        {Name, "B.png a.png ab.bmp c.fit d.jpg"},   {Type, "c.fit ab.bmp d.jpg B.png a.png"},
        {Size, "d.jpg B.png ab.bmp a.png c.fit"},   {Width, "B.png ab.bmp d.jpg a.png c.fit"},
        {Height, "d.jpg a.png B.png ab.bmp c.fit"}, {BrowseSortKey(9), "B.png a.png ab.bmp c.fit d.jpg"}};
    for (const auto& [key, expected] : rows) {
        EXPECT_TRUE(SortBrowseItems(items, key, BrowseSortMode::Ascending));
        EXPECT_EQ(NamesOf(items), expected);
        EXPECT_FALSE(SortBrowseItems(items, key, BrowseSortMode::Ascending));
    }
    SortBrowseItems(items, Size, BrowseSortMode::Descending);
    EXPECT_EQ(NamesOf(items), "c.fit a.png ab.bmp B.png d.jpg");
}

class BrowserWindow : public BrowsedFolder {
protected:
    BrowserWindow()
    {
        shell.CreateChildFrame(frame);
        shell.Window()->show();
    }
    void Show()
    {
        frame->ShowFolder(folder);
        WaitFor([] { return true; });
    }
    void WaitFor(const std::function<bool()>& done)
    {
        ASSERT_TRUE(WaitUntil([&] {
            model.CheckForChanges();
            return model.ThumbnailsComplete() && done();
        }));
    }
    QPoint Centre(int row) { return frame->Cells().visualRect(model.index(row)).center(); }
    void Click(QPoint at, Qt::KeyboardModifiers keys = {}, Qt::MouseButton button = Qt::LeftButton)
    {
        QTest::mouseClick(frame->Cells().viewport(), button, keys, at);
    }
    void Band(QPoint from, QPoint to, Qt::KeyboardModifiers keys = {})
    {
        QWidget* cells = frame->Cells().viewport();
        QTest::mousePress(cells, Qt::LeftButton, keys, from);
        for (const QPoint at : {(from + to) / 2, to}) {
            QMouseEvent move(QEvent::MouseMove, at, cells->mapToGlobal(at), Qt::NoButton, Qt::LeftButton, keys);
            QApplication::sendEvent(cells, &move);
        }
        QTest::mouseRelease(cells, Qt::LeftButton, keys, to);
    }
    std::string InOrderOfSelection()
    {
        QList<ChosenImage> images = frame->SelectedImages();
        std::ranges::sort(images, {}, &ChosenImage::selectionOrder);
        std::string letters;
        for (const ChosenImage& image : images)
            letters += image.title[0].toLatin1();
        return letters;
    }

    CBrowseFrame* frame = new CBrowseFrame(shell);
    BrowseModel& model = frame->Model();
};

TEST_F(BrowserWindow, ListsImagesAndShortcutsToThem)
{
    AddImage("Photo.JPG");
    AddImage("off.bmp");
    AddFile("broken.png");
    AddFile("film.avi");
    AddFile("folder.png/inside.png");
    QFile::link(AddFile("notes.txt"), PathOf("text.png"));
    QFile::link(PathOf("folder.png"), PathOf("folder.lnk"));
    QFile::link(PathOf("nowhere.png"), PathOf("dangling.png"));
    QFile::link(u"Photo.JPG"_s, PathOf("short.lnk"));
    shell.GetServices().profile.WriteProfileInt(u"filefmt"_s, u"bmp"_s, 0);
    {
        const HeldFile slow(PathOf("Photo.JPG"));
        frame->ShowFolder(folder);
        ASSERT_TRUE(WaitUntil([&] { return !model.IsReading(); }));
        ASSERT_EQ(NamesOf(model.Items()), "Photo.JPG broken.png short.lnk");
        frame->Edit(EditAction::SelectAll);
        EXPECT_EQ(frame->BrowseSizeText(), u"Waiting..."_s);
        EXPECT_EQ(frame->SelectedImages().size(), 3);
    }

    WaitFor([] { return true; });
    EXPECT_EQ(frame->SelectedImages().front().size, QSize(40, 30)) << "known by now";
    EXPECT_FALSE(model.Items()[1].thumbnails.large);
    EXPECT_TRUE(shell.failures.isEmpty()) << "a damaged file costs only its thumbnail";
    EXPECT_EQ(frame->BrowseCountText() + frame->BrowseSizeText(), u"3, 3"_s);
    Click(Centre(2));
    EXPECT_EQ(frame->GetBrowseSelectionText(), u"short.lnk --> Photo.JPG"_s);
    EXPECT_EQ(frame->BrowseCountText(), u"3/3"_s);
    EXPECT_EQ(frame->BrowseSizeText(), u"40 × 30"_s);
    QTest::mouseDClick(frame->Cells().viewport(), Qt::LeftButton, {}, Centre(2));
    EXPECT_EQ(shell.opened, QStringList{PathOf("Photo.JPG")});
}

TEST_F(BrowserWindow, ASlowDriveDoesNotHoldUpTheWindow)
{
    AddImage("a.png");
    QDir().mkpath(PathOf("below"));
    CFoldersPane pane(shell);
    QObject::connect(&pane, &CFoldersPane::FolderChanged, frame, &CBrowseFrame::ShowFolder);
    std::promise<void> answer;
    const auto drive = answer.get_future().share();
    for (int i = 0; i < 100; ++i) // as many as there are workers
        shell.GetServices().jobs.Run(
            &pane,
            [drive](Progress&) {
                drive.wait();
                return 0;
            },
            [](auto) {});
    frame->ShowFolder(folder);
    pane.SelectFolder(PathOf("below"));
    ProcessPostedEvents();
    EXPECT_TRUE(model.IsReading() && model.Items().empty());
    answer.set_value();
    ASSERT_TRUE(HasChosen(pane, PathOf("below")));
    pane.SelectFolder(folder);
    WaitFor([&] { return NamesOf(model.Items()) == "a.png"; });
}

TEST_F(BrowserWindow, NoticesWhatHappensToTheFiles)
{
    for (const char* name : {"b.png", "c.png", "d.png"})
        AddImage(name);
    Show();
    Click(Centre(2));
    QFile::remove(PathOf("b.png"));
    AddImage("a.png");
    QFile::rename(AddImage("new.tif", 70, 10), PathOf("c.new"));
    std::rename(qPrintable(PathOf("c.new")), qPrintable(PathOf("c.png"))); // older than its thumbnail
    WaitFor([&] {
        return NamesOf(model.Items()) == "c.png d.png a.png" && model.Items()[0].thumbnails.imageSize.width() == 70;
    });
    EXPECT_EQ(InOrderOfSelection(), "d");
    EXPECT_TRUE(frame->Cells().selectionModel()->isRowSelected(1));

    shell.GetServices().profile.Set(BrowseSettings::kSortBy, int(BrowseSortKey::Width));
    Show();
    EXPECT_EQ(NamesOf(model.Items()), "a.png d.png c.png") << "once the sizes are known";
}

TEST_F(BrowserWindow, TheMouseSelectsAndTheOrderIsKept)
{
    for (const char* name : {"a.png", "b.png", "c.png", "d.png"})
        AddImage(name);
    Show();
    EXPECT_EQ(frame->Cells().visualRect(model.index(1)), QRect(112, 0, 112, 136));
    Click(Centre(2));
    for (const int row : {0, 3, 1, 3})
        Click(Centre(row), Qt::ControlModifier);
    EXPECT_EQ(InOrderOfSelection(), "cab");
    const QSignalSpy refreshed(&model, &QAbstractItemModel::modelReset);
    model.Refresh();
    WaitFor([&] { return !refreshed.isEmpty(); });
    EXPECT_EQ(InOrderOfSelection(), "cab");
    shell.GetServices().profile.Set(BrowseSettings::kSortMode, int(BrowseSortMode::Descending));
    model.Sort();
    Click(Centre(1), {}, Qt::RightButton);
    EXPECT_EQ(InOrderOfSelection(), "cab");
    Click(Centre(0), {}, Qt::RightButton);
    EXPECT_EQ(InOrderOfSelection(), "d");
    Click({114, 60});
    EXPECT_EQ(InOrderOfSelection(), "") << "the margin of a cell is empty space";

    Band({226, 300}, {20, 60});
    EXPECT_EQ(InOrderOfSelection(), "dc");
    Band({600, 300}, {120, 60}, Qt::ControlModifier);
    EXPECT_EQ(InOrderOfSelection(), "dcba");
    Band(Centre(0) + QPoint(0, 200), Centre(0));
    EXPECT_EQ(InOrderOfSelection(), "d");
}

TEST_F(BrowserWindow, ShiftTakesTheRowsInTheirOrder)
{
    for (const char* name : {"a.png", "b.png", "c.png", "d.png", "e.png", "f.png"})
        AddImage(name);
    shell.Window()->resize(3 * 112 + 30, 400); // three in a row
    Show();
    ASSERT_EQ(Centre(3).x(), Centre(0).x());
    const struct {
        int from, to;
        const char* expected;
        Qt::MouseButton begunWith = Qt::LeftButton;
    } rows[] = {{0, 3, "abcd"}, {5, 4, "ef", Qt::RightButton}, {4, 1, "bcde"}, {1, 5, "bcdef"}};
    for (const auto& row : rows) {
        Click(Centre(row.from), {}, row.begunWith);
        Click(Centre(row.to), Qt::ShiftModifier);
        EXPECT_EQ(InOrderOfSelection(), row.expected);
    }
    Click(Centre(0), Qt::ControlModifier);
    EXPECT_EQ(InOrderOfSelection(), "bcdefa");
}

TEST_F(BrowserWindow, TheKeysMoveTheSelection)
{
    for (const char* name : {"a.png", "b.png", "c.png", "d.png", "e.png", "f.png", "g.png", "h.png", "i.png"})
        AddImage(name);
    shell.Window()->resize(3 * 112 + 30, 290); // two rows of three
    Show();
    Click(Centre(0));
    const struct {
        Qt::Key key;
        Qt::KeyboardModifiers with;
        const char* expected;
    } rows[] = {{Qt::Key_Right, {}, "b"},
                {Qt::Key_Down, {}, "e"},
                {Qt::Key_Left, {}, "d"},
                {Qt::Key_Left, {}, "c"},
                {Qt::Key_Right, {}, "d"},
                {Qt::Key_Up, {}, "a"},
                {Qt::Key_End, {}, "i"},
                {Qt::Key_Home, {}, "a"},
                {Qt::Key_PageDown, {}, "d"},
                {Qt::Key_PageUp, {}, "a"},
                {Qt::Key_Down, Qt::ShiftModifier, "abcd"}};
    for (const auto& row : rows) {
        SCOPED_TRACE(row.expected);
        QTest::keyClick(&frame->Cells(), row.key, row.with);
        EXPECT_EQ(InOrderOfSelection(), row.expected);
    }
    Click(Centre(1));
    QTest::keyClick(&frame->Cells(), Qt::Key_Return);
    EXPECT_EQ(shell.opened, QStringList{PathOf("b.png")});
    shell.GetServices().profile.Set(BrowseSettings::kSortMode, int(BrowseSortMode::Descending));
    model.Sort();
    QTest::keyClick(&frame->Cells(), Qt::Key_Right);
    EXPECT_EQ(InOrderOfSelection(), "a") << "they go on from the same image";
}

TEST_F(BrowserWindow, WithoutASelectionTheArrowsBeginWhereTheKeysAre)
{
    for (const char* name : {"a.png", "b.png", "c.png", "d.png", "e.png", "f.png", "g.png", "h.png"})
        AddImage(name);
    Show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(shell.Window()));
    const auto press = [&](Qt::Key key) {
        QTest::keyClick(&frame->Cells(), key);
        return InOrderOfSelection();
    };
    frame->Cells().clearFocus();
    frame->Cells().setFocus(); // back from another pane
    EXPECT_EQ(press(Qt::Key_Right), "a");

    const struct {
        int first, last; // of those that are deleted
        Qt::Key key;
        const char* expected;
    } rows[] = {
        {1, 1, Qt::Key_Right, "c"}, {1, 3, Qt::Key_Right, "f"}, {3, 3, Qt::Key_Left, "g"}, {0, 0, Qt::Key_Down, "f"}};
    for (const auto& row : rows) {
        Click(Centre(row.first));
        Click(Centre(row.last), Qt::ShiftModifier);
        for (const ChosenImage& image : frame->SelectedImages())
            QFile::remove(image.path);
        model.RemoveDeletedItems();
        EXPECT_EQ(InOrderOfSelection(), "") << "or Delete would take the next one, too";
        EXPECT_EQ(press(row.key), row.expected);
    }
    EXPECT_EQ(press(Qt::Key_Right), "g");
}

TEST_F(BrowserWindow, TwoImagesOfOneSizeCanBeCompared)
{
    for (const char* name : {"a.png", "b.png"})
        AddImage(name);
    AddImage("wide.png", 80);
    Show();
    CommandTable table(false);
    RegisterSaveCommands(table);
    const Command& compare = *table.Find({CommandOwner::View, 31625});
    Click(Centre(0));
    Click(Centre(2), Qt::ControlModifier);
    EXPECT_FALSE(IsEnabled(compare, {shell, frame}));
    Click(Centre(0));
    Click(Centre(1), Qt::ControlModifier);
    ASSERT_TRUE(::Run(compare, {shell, frame}));
    EXPECT_EQ(shell.ActiveWindow()->Kind(), WindowKind::Compare);
    EXPECT_EQ(shell.OpenViewList().size(), 2);
}

TEST_F(BrowserWindow, CutAndPasteMovesAndCopiesCanBecomeShortcuts)
{
    AddImage("a.png");
    Show();
    frame->Edit(EditAction::SelectAll);
    frame->Edit(EditAction::Copy);
    frame->PasteShortcutFromClipboard();
    EXPECT_EQ(QFileInfo(PathOf("a.png.lnk")).symLinkTarget(), PathOf("a.png"));

    frame->Edit(EditAction::Cut);
    EXPECT_FALSE(frame->CanPasteShortcut());
    QDir().mkpath(PathOf("other"));
    frame->ShowFolder(PathOf("other"));
    frame->Edit(EditAction::Paste);
    WaitFor([&] { return NamesOf(model.Items()) == "a.png"; });
    EXPECT_FALSE(QFile::exists(PathOf("a.png")));
    EXPECT_EQ(FailureKeyOf([&] { frame->Edit(EditAction::Paste); }), "ids_browsenofiles") << "they are moved once";
}

// What another program has copied, which takes long to answer.
class SlowMime : public QMimeData {
public:
    explicit SlowMime(int& questions) : m_questions(questions) {}
    QStringList formats() const override { return ++m_questions, QMimeData::formats(); }
    bool hasFormat(const QString& type) const override { return ++m_questions, QMimeData::hasFormat(type); }

protected:
    QVariant retrieveData(const QString& name, QMetaType type) const override
    {
        return ++m_questions, QMimeData::retrieveData(name, type);
    }

private:
    int& m_questions;
};

TEST_F(BrowserWindow, OtherProgramsAreAskedForTheirFilesOnlyToPasteThem)
{
    Show();
    int questions = 0;
    auto* copied = new SlowMime(questions);
    copied->setUrls({QUrl::fromLocalFile(AddFile("in/a.txt"))});
    QApplication::clipboard()->setMimeData(copied);
    questions = 0;
    EXPECT_TRUE(frame->TakesEdit(EditAction::Paste));
    EXPECT_TRUE(frame->CanPasteShortcut());
    EXPECT_EQ(questions, 0);
    frame->Edit(EditAction::Paste);
    EXPECT_TRUE(QFile::exists(PathOf("a.txt")));
}

// MATE has a name of its own for the list.
TEST(CopiedFiles, AreTheSameForEveryFileManager)
{
    for (const QString& type : {u"x-special/gnome-copied-files"_s, u"x-special/mate-copied-files"_s})
        for (const bool areCut : {false, true}) {
            const std::unique_ptr<QMimeData> copied(MimeOfFiles({u"/a.png"_s}, areCut));
            QMimeData theirs;
            theirs.setData(type, copied->data(type));
            EXPECT_EQ(theirs.data(type), areCut ? "cut\nfile:///a.png" : "copy\nfile:///a.png");
            EXPECT_EQ(AreCutFiles(theirs), areCut);
        }
}

TEST(FolderTurn, AFolderThatDoesNotAnswerIsAskedOnce)
{
    JobRunner jobs(4);
    QObject receiver;
    std::promise<void> drive;
    std::atomic<int> asked = 0;
    const auto ask = [&, answer = drive.get_future().share()](Progress&) { return ++asked, answer.wait(), 0; };
    int ended = 0;
    const auto count = [&](auto) { ++ended; };
    jobs.Run(&receiver, AskFolder(u"silent"_s, ask), count);
    ASSERT_TRUE(WaitUntil([&] { return asked == 1; }));
    const auto again = jobs.Run(&receiver, AskFolder(u"silent"_s, ask), count);
    jobs.Run(&receiver, AskFolder(u"good"_s, [](Progress&) { return 0; }), count);
    EXPECT_TRUE(WaitUntil([&] { return ended == 1; }));
    again->Cancel();
    EXPECT_TRUE(WaitUntil([&] { return ended == 2; }));
    EXPECT_EQ(asked, 1);
    drive.set_value();
    EXPECT_TRUE(WaitUntil([&] { return ended == 3 && !IsWorkLeft(); }));
}

TEST_F(BrowsedFolder, PastingNeverOverwritesUnasked)
{
    const QStringList sources{AddFile("in/a", "new"), AddFile("in/b", "new"), AddFile("in/c", "new")};
    const QString a = AddFile("a", "old"), b = AddFile("b", "old");
    QList answers{QMessageBox::Yes, QMessageBox::Cancel, QMessageBox::No, QMessageBox::Yes};
    const auto questions = AnswerWith(answers);
    EXPECT_THROW(PasteFiles(shell, sources, folder, Qt::MoveAction), Cancelled);
    PasteFiles(shell, sources, folder, Qt::MoveAction);
    EXPECT_EQ(ReadWholeFile(a) + ReadWholeFile(b) + ReadWholeFile(PathOf("c")), "oldnewnew");
    EXPECT_EQ(QDir(PathOf("in")).entryList(QDir::Files), QStringList{u"a"_s});

    // Onto itself, also by way of a shortcut of the same name.
    QFile::link(b, PathOf("in/b"));
    PasteFiles(shell, {b, PathOf("in/b")}, folder, Qt::MoveAction);
    PasteFiles(shell, {b}, folder, Qt::CopyAction);
    EXPECT_EQ(ReadWholeFile(b) + ReadWholeFile(PathOf("b(1)")), "newnew");

    // Two of one name: the second mustn't take the place of the first.
    const QStringList twins{AddFile("in/d", "first"), AddFile("more/d", "second")};
    EXPECT_THROW(PasteFiles(shell, twins, folder, Qt::MoveAction), Failure);
    EXPECT_EQ(ReadWholeFile(PathOf("d")) + ReadWholeFile(twins[1]), "firstsecond");
}

TEST_F(BrowsedFolder, OneAnswerCanHoldForAllFiles)
{
    const QStringList sources{AddFile("in/a", "new"), AddFile("in/b", "new"), AddFile("in/c", "new")};
    for (const char* name : {"a", "b", "c"})
        AddFile(name, "old");
    QList answers{QMessageBox::No, QMessageBox::YesToAll, QMessageBox::NoToAll};
    const auto questions = AnswerWith(answers);
    PasteFiles(shell, sources, folder, Qt::CopyAction);
    EXPECT_EQ(ReadWholeFile(PathOf("a")) + ReadWholeFile(PathOf("b")) + ReadWholeFile(PathOf("c")), "oldnewnew");
    PasteFiles(shell, sources, folder, Qt::CopyAction);
    EXPECT_EQ(ReadWholeFile(PathOf("a")), "old");
}

TEST_F(BrowsedFolder, WhatCannotBeMovedIsCopiedAndThatIsSaid)
{
    const QStringList sources{AddFile("card/a", "first"), AddFile("card/b", "second")};
    QStringList messages;
    const WithDialogs<QMessageBox> user([&](QMessageBox& box) {
        messages << box.text();
        box.accept();
    });
    PasteFiles(shell, sources, folder, Qt::MoveAction);
    EXPECT_EQ(ReadWholeFile(PathOf("a")) + ReadWholeFile(PathOf("b")), "firstsecond");
    EXPECT_TRUE(QFile::exists(sources[0]) && QFile::exists(sources[1]));
    EXPECT_EQ(messages, QStringList{glossan_string("ids_browsestay", {PathOf("card")})});
}

TEST_F(BrowsedFolder, ACopyThatFindsNoRoomSaysSo)
{
    const QString big = AddFile("in/big", QByteArray(100'000, 'x'));
    const SmallDisk disk(50'000);
    try {
        PasteFiles(shell, {big}, folder, Qt::CopyAction);
        ADD_FAILURE() << "there was no room";
    } catch (const Failure& failure) {
        EXPECT_EQ(failure.Detail(), QString::fromLocal8Bit(std::strerror(EFBIG))); // not that of an I/O error
    }
    EXPECT_FALSE(QFile::exists(PathOf("big")));
}

TEST_F(BrowsedFolder, WindowsKeepTheirFiles)
{
    const QString a = AddFile("in/a.png", "a"), b = AddFile("in/b.png", "b"), taken = AddFile("b.png", "shown");
    const CScopeView& moved = *shell.OpenImageWindow({.image = FlatImage(8, 8), .path = a});
    const CScopeView& shown = *shell.OpenImageWindow({.image = FlatImage(8, 8), .path = taken});
    PasteFiles(shell, {a}, folder, Qt::MoveAction);
    EXPECT_EQ(moved.Still()->Path(), PathOf("a.png"));
    EXPECT_EQ(moved.Still()->File(), FileStamp::Of(PathOf("a.png")));
    EXPECT_EQ(FailureKeyOf([&] { PasteFiles(shell, {b}, folder, Qt::MoveAction); }), "ids_fileisopen");
    EXPECT_EQ(ReadWholeFile(taken), "shown");
    EXPECT_EQ(shown.Still()->Path(), taken);
}

TEST_F(BrowsedFolder, WhatFailsWithFilesIsSaid)
{
    const QString file = AddFile("in/a");
    EXPECT_EQ(FailureKeyOf([&] { PasteFiles(shell, {PathOf("in/none")}, folder, Qt::CopyAction); }),
              "ids_browsepastefail");
    EXPECT_EQ(FailureKeyOf([&] { PasteFiles(shell, {folder}, PathOf("in"), Qt::CopyAction); }), "ids_browseintoitself");
    EXPECT_EQ(QDir(folder).entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot), QStringList{u"in"_s});

    QList answers{QMessageBox::No, QMessageBox::Yes};
    const auto questions = AnswerWith(answers);
    DeleteFiles(shell, {file}, Deletion::ForGood);
    EXPECT_TRUE(QFile::exists(file));
    EXPECT_EQ(FailureKeyOf([&] {
                  DeleteFiles(shell, {file, PathOf("none")}, Deletion::ForGood);
              }),
              "ids_browseerasefail");
    EXPECT_FALSE(QFile::exists(file));
}

TEST_F(BrowserWindow, CancelWorksWhileADriveDoesNotAnswer)
{
    const QString file = AddFile("drive/a.png");
    frame->ShowFolder(PathOf("drive"));
    WaitFor([&] { return NamesOf(model.Items()) == "a.png"; });
    frame->Edit(EditAction::SelectAll);
    QList answers{QMessageBox::Yes};
    const auto questions = AnswerWith(answers);
    const WithDialogs<CProgressDlg> user([](CProgressDlg& dialog) { dialog.reject(); });
    isDriveAway = true;
    EXPECT_THROW(DeleteFiles(shell, {file}, Deletion::ForGood), Cancelled);
    model.RemoveDeletedItems(); // as the window does then
    EXPECT_THROW(PasteFiles(shell, {AddFile("in/a")}, PathOf("drive"), Qt::CopyAction), Cancelled);
    EXPECT_TRUE(isDriveAway.exchange(false)) << "it was waited for";
    EXPECT_TRUE(WaitUntil([] { return !IsWorkLeft(); }));
}

TEST(BrowserDrop, TheKeysChooseWhatBecomesOfTheFiles)
{
    const struct {
        Qt::KeyboardModifiers keys;
        Qt::DropAction fromOthers, fromSelf;
    } rows[] = {{{}, Qt::MoveAction, Qt::IgnoreAction},
                {Qt::ControlModifier, Qt::CopyAction, Qt::IgnoreAction},
                {Qt::AltModifier, Qt::LinkAction, Qt::LinkAction},
                {Qt::ControlModifier | Qt::AltModifier, Qt::CopyAction, Qt::LinkAction},
                {Qt::ControlModifier | Qt::ShiftModifier, Qt::LinkAction, Qt::LinkAction}};
    for (const auto& row : rows) {
        EXPECT_EQ(CBrowseView::DropActionFor(row.keys, false), row.fromOthers);
        EXPECT_EQ(CBrowseView::DropActionFor(row.keys, true), row.fromSelf);
    }
}

TEST_F(BrowsedFolder, ThePaneLeadsToTheFilesOfCaptures)
{
    shell.GetServices().profile.WriteProfileString(u"Auto"_s, u"Path"_s, PathOf("shots"));
    shell.GetNaming().automatic.subfolderMode = 2;
    CFoldersPane pane(shell);
    pane.findChild<QAction*>(u"folder-pictures"_s)->trigger();
    EXPECT_TRUE(HasChosen(pane, QFileInfo(shell.GetNaming().BuildAutoSavePath({})).path()));
}

TEST_F(BrowsedFolder, ThePaneGoesBackAndForwardAndRemembersItsFolder)
{
    CFoldersPane pane(shell);
    for (const char* name : {"a", ".b", "a/c"}) {
        QDir().mkpath(PathOf(name));
        pane.SelectFolder(PathOf(name));
        ASSERT_TRUE(HasChosen(pane, PathOf(name)));
    }
    QAction *back = pane.findChild<QAction*>(u"go-previous"_s), *forward = pane.findChild<QAction*>(u"go-next"_s);
    for (const auto& [button, expected] : {std::pair(back, ".b"), {back, "a"}, {forward, ".b"}, {forward, "a/c"}}) {
        button->trigger();
        EXPECT_TRUE(HasChosen(pane, PathOf(expected)));
    }
    EXPECT_FALSE(forward->isEnabled());
    EXPECT_TRUE(HasChosen(CFoldersPane(shell), PathOf("a/c")));
    shell.GetServices().profile.Set(BrowseSettings::kSaveCurrentDirectory, false);
    EXPECT_EQ(CFoldersPane(shell).GetCurrentFolder(), QDir::homePath());
}

TEST_F(BrowsedFolder, TheTreeFollowsTheDiskWithF5)
{
    QDir().mkpath(PathOf("old/inner"));
    CFoldersPane pane(shell);
    pane.SelectFolder(PathOf("old/inner"));
    ASSERT_TRUE(HasChosen(pane, PathOf("old/inner")));
    pane.SelectFolder(folder);
    ASSERT_TRUE(HasChosen(pane, folder));
    auto* tree = pane.findChild<QTreeWidget*>();
    tree->currentItem()->setExpanded(true);
    const auto shows = [&](const char* name) {
        return WaitUntil([&] {
            const QTreeWidgetItem* item = tree->currentItem();
            return item->childCount() == 1 && item->child(0)->text(0) == QLatin1String(name);
        });
    };
    ASSERT_TRUE(shows("old"));
    QDir(PathOf("old")).removeRecursively();
    QDir().mkpath(PathOf("new"));
    QTest::keyClick(tree, Qt::Key_F5);
    EXPECT_TRUE(shows("new"));
}
} // namespace
