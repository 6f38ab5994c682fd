#include "base/bytes.h"
#include "base/files.h"
#include "image/pixels.h"
#include "timezone.h"
#include "view/commands.h"
#include "view/fakeshell.h"
#include "view/frames/historypane.h"
#include "view/frames/register.h"
#include "view/frames/serframe.h"
#include "view/frames/status.h"
#include "view/frames/zoombox.h"
#include "view/register.h"
#include "view/settings.h"
#include "view/stillimage.h"
#include "waituntil.h"
#include "widgets/numedit.h"

#include <QLineEdit>
#include <QTest>
#include <QTimeZone>
#include <gtest/gtest.h>
#include <numeric>

namespace {

PackedDib Gray(int bits, uint16_t value)
{
    PackedDib image(40, 30, bits);
    for (int64_t i = 0; i < image.Stride() * image.Height() / 2; ++i)
        reinterpret_cast<uint16_t*>(image.EditBits())[i] = value;
    return image;
}

bool Change(PackedDib& image)
{
    image.EditBits()[0] ^= 1;
    return true;
}

// A sequence of grey frames, each of one level. It was recorded in Tokyo from 8:00 UTC on, with 25 frames a second.
template <class Sample> QString MakeSequence(const QString& folder, const std::vector<Sample>& levels)
{
    ByteWriter file;
    file.AppendText8(QStringLiteral("TEST"), 14);
    for (int32_t field : {0, 0, 0, 16, 8, int(8 * sizeof(Sample)), int(levels.size())})
        file.Write(field);
    file.AppendZeros(3 * 40);
    constexpr int64_t kSecond = 10'000'000, kBegin = 639'000'000'000'000'000;
    file.Write(kBegin + 9 * 3600 * kSecond);
    file.Write(kBegin);
    for (const Sample level : levels)
        for (int pixel = 0; pixel < 16 * 8; ++pixel)
            file.Write(level);
    for (size_t frame = 0; frame < levels.size(); ++frame)
        file.Write(kBegin + int64_t(frame) * kSecond / 25);
    const QString path = folder + QStringLiteral("/moon.ser");
    ReplaceFile(path, file.Bytes());
    return path;
}

// The level of each frame is its number.
QString MakeSequence(const QString& folder, int frames)
{
    std::vector<uint8_t> levels(frames);
    std::iota(levels.begin(), levels.end(), uint8_t(0));
    return MakeSequence(folder, levels);
}

} // namespace

TEST(ScopeFrame, TitleAndPathTellWhatItShows)
{
    FakeShell shell;
    CScopeView* view =
        shell.OpenImageWindow({.image = Gray(16, 7), .path = QStringLiteral("/a/b.tif"), .unsaved = false});
    ChildWindow* window = shell.ActiveWindow();
    EXPECT_EQ(window->windowTitle(), QStringLiteral("b.tif[*]"));
    EXPECT_EQ(window->Path(), QStringLiteral("/a/b.tif"));
    EXPECT_FALSE(window->isWindowModified());
    view->Still()->Edit(QStringLiteral("x"), Change);
    EXPECT_TRUE(window->isWindowModified() && window->NeedsSaving());
    view->Still()->MarkSaved();
    EXPECT_FALSE(window->isWindowModified());

    shell.OpenImageWindow({.image = Gray(16, 7)});
    const QString first = shell.ActiveWindow()->windowTitle();
    shell.OpenImageWindow({.image = Gray(16, 7)});
    EXPECT_NE(shell.ActiveWindow()->windowTitle(), first); // each has a number of its own
    EXPECT_TRUE(shell.ActiveWindow()->NeedsSaving());
}

TEST(ScopeFrame, ReadsPixelsInTheirOwnRange)
{
    FakeShell shell;
    CScopeView* view = shell.OpenImageWindow({.image = Gray(12, 4000)});
    EXPECT_EQ(FormatPixelReadout(*view, {3.9, 5.1}), QStringLiteral("3, 5   Gray 4000"));
    EXPECT_EQ(FormatPixelReadout(*view, {40, 5}), QString()); // just beside the image
    PackedDib color(4, 4, 24);
    std::fill_n(color.EditBits(), 48, uint8_t(0));
    color.EditBits()[3 * 12 + 1] = 99;
    view = shell.OpenImageWindow({.image = color});
    EXPECT_EQ(FormatPixelReadout(*view, {0, 0}), QStringLiteral("0, 0   R 0  G 99  B 0"));
}

TEST(ScopeFrame, ThePixelBelowARestingPointerIsRead)
{
    FakeShell shell;
    CScopeView& video = *shell.OpenImageWindow({.image = Gray(12, 1000)});
    shell.Window()->show();
    const auto reads = [&](const char* value) {
        return WaitUntil([&] { return shell.status[StatusIds::Pixel].endsWith(QLatin1String(value)); });
    };
    QTest::mouseMove(video.viewport(), video.GetImageRect().center().toPoint());
    ASSERT_TRUE(reads("Gray 1000"));
    shell.OpenImageWindow({.image = Gray(12, 4000)});
    EXPECT_TRUE(reads("Gray 4000"));
    emit video.Source().Changed(SourceChange::Pixels);
    EXPECT_TRUE(reads("Gray 4000")) << "a frame in the background";

    const QString shown = shell.status[StatusIds::Pixel];
    CScopeView* behind = shell.OpenImageWindow({.image = PackedDib(8, 8, 8), .activate = false});
    emit behind->PointerMoved(std::nullopt); // as when it is laid out
    EXPECT_EQ(shell.status[StatusIds::Pixel], shown);
}

TEST(ScopeFrame, PanesFollowTheWindowInFront)
{
    FakeShell shell;
    CHistoryPane pane(shell);
    ZoomBox box(shell);
    EXPECT_FALSE(box.isEnabled());
    CScopeView* view = shell.OpenImageWindow({.image = Gray(16, 7)});
    ChildWindow* window = shell.ActiveWindow();
    view->Still()->Edit(QStringLiteral("one"), Change);
    view->Still()->Edit(QStringLiteral("two"), Change);
    ASSERT_EQ(pane.count(), 3);
    EXPECT_EQ(pane.currentRow(), 2);
    pane.setCurrentRow(0);
    EXPECT_EQ(view->Still()->History().Current(), 0);
    EXPECT_EQ(pane.count(), 3); // the later steps can still be reached

    QTest::keyClicks(box.lineEdit(), QStringLiteral("x"));
    box.lineEdit()->setText(QStringLiteral("300 %"));
    QTest::keyClick(box.lineEdit(), Qt::Key_Return);
    EXPECT_EQ(view->CurrentZoom(), (Zoom{3, 1}));
    box.lineEdit()->setText(QStringLiteral("nonsense"));
    QTest::keyClick(box.lineEdit(), Qt::Key_Return);
    EXPECT_EQ(box.currentText(), QStringLiteral("300%"));

    shell.OpenImageWindow({.image = Gray(16, 7)});
    EXPECT_EQ(pane.count(), 1);
    shell.Activate(window);
    EXPECT_EQ(pane.count(), 3);
    view->Still()->MarkSaved();
    shell.CloseWindow(window);
    EXPECT_EQ(pane.count(), 1);
    shell.Activate(nullptr);
    EXPECT_EQ(pane.count(), 0);
}

TEST(ScopeFrame, TheHistoryTellsOfStepsThatAreGone)
{
    FakeShell shell;
    CHistoryPane pane(shell);
    const StillImage& still = *shell.OpenImageWindow({.image = Gray(16, 7)})->Still();
    for (const char* label : {"one", "two", "three"})
        shell.ActiveWindow()->View()->Still()->Edit(QString::fromLatin1(label), Change);
    ImageHistory greedy([](const PackedDib&) {}, 0); // its budget is for all
    greedy.PushHistoryStep(QStringLiteral("open"), Gray(16, 7));

    ASSERT_EQ(pane.count(), 3);
    EXPECT_EQ(pane.item(0)->text(), glossan_string("ids_historygone", {QStringLiteral("2")}));
    EXPECT_FALSE(pane.item(0)->flags() & Qt::ItemIsEnabled);
    EXPECT_EQ(pane.item(1)->text(), QStringLiteral("two"));
    EXPECT_EQ(pane.currentRow(), 2);
    pane.setCurrentRow(1);
    EXPECT_EQ(still.History().Current(), 0);
}

TEST(ScopeFrame, OnlyStepsThatLeaveItsPixelsAloneAreUndoneOnALockedPicture)
{
    struct Lock : ViewLayer {
        Lock() : ViewLayer(LayerOrder::Indicators) {}
        void Paint(QPainter&, const ViewMap&, const ExportOptions*) override {}
        bool MayEdit() const override { return false; }
    };
    FakeShell shell;
    CHistoryPane pane(shell);
    CScopeView* view = shell.OpenImageWindow({.image = Gray(16, 7)});
    ImageHistory& history = view->Still()->History();
    view->Still()->Edit(QStringLiteral("one"), Change);
    history.PushHistoryStep(QStringLiteral("count"), {[] {}, [] {}});
    view->AddLayer<Lock>();
    EXPECT_TRUE(history.CanUndo());
    pane.setCurrentRow(0);
    EXPECT_EQ(history.Current(), 1);
    EXPECT_EQ(pane.currentRow(), 1);
    EXPECT_EQ(shell.failures, QStringList{QStringLiteral("ids_imagelocked")});
    EXPECT_FALSE(history.CanUndo());
    EXPECT_TRUE(history.CanRedo());
}

TEST(ScopeFrame, CommandsWorkOnTheWindowInFront)
{
    FakeShell shell;
    CommandTable table(false);
    RegisterViewCommands(table);
    CScopeView* view = shell.OpenImageWindow({.image = Gray(16, 7)});
    const Target target{shell, shell.ActiveWindow(), view};
    const auto run = [&](int number) { return ::Run(*table.Find({CommandOwner::View, number}), target); };

    EXPECT_FALSE(run(57643)); // nothing to undo
    view->Still()->Edit(QStringLiteral("A&B"), Change);
    EXPECT_EQ(table.Find({CommandOwner::View, 57643})->label(target), QStringLiteral("&Undo A&&B"));
    EXPECT_TRUE(run(57643));
    EXPECT_EQ(view->Still()->History().Current(), 0);
    EXPECT_TRUE(run(57644));

    EXPECT_TRUE(run(30778));
    EXPECT_EQ(view->SelectedPixels(), QRect(0, 0, 40, 30));
    EXPECT_TRUE(run(30774)); // a new selection begins
    EXPECT_FALSE(view->Selection());
    EXPECT_EQ(view->Mode(), MouseMode::ImageSelect);

    auto* frame = static_cast<CScopeFrame*>(target.window);
    EXPECT_TRUE(frame->RulersShown());
    EXPECT_TRUE(run(33020));
    EXPECT_FALSE(frame->RulersShown());
    shell.OpenImageWindow({.image = Gray(16, 7)}); // the choice holds for new windows too
    EXPECT_FALSE(static_cast<CScopeFrame*>(shell.ActiveWindow())->RulersShown());
}

TEST(SerFrame, ShowsTheNewestFrameAskedFor)
{
    FakeShell shell;
    auto* frame = new CSerFrame(shell, MakeSequence(shell.Folder(), 40));
    shell.CreateChildFrame(frame);
    const auto shown = [&] { return int(frame->View()->Still()->Image().Row(0)[0]); };
    EXPECT_EQ(shown(), 0);
    EXPECT_FALSE(frame->NeedsSaving() || frame->View()->CanEditImage());

    std::vector<int> seen;
    QObject::connect(&frame->View()->Source(), &ImageSource::Changed, frame, [&] { seen.push_back(shown()); });
    for (int index = 1; index <= 30; ++index)
        frame->ShowFrame(index);
    EXPECT_TRUE(WaitUntil([&] { return shown() == 30; }));
    EXPECT_LE(seen.size(), 3u); // those in between are left out
    frame->ShowFrame(1000);
    EXPECT_EQ(frame->Index(), 39);
    EXPECT_TRUE(WaitUntil([&] { return shown() == 39; }));
}

TEST(SerFrame, EachFrameHasItsOwnTime)
{
    const TimeZone home("Europe/Berlin");
    FakeShell shell;
    auto* frame = new CSerFrame(shell, MakeSequence(shell.Folder(), 10));
    shell.CreateChildFrame(frame);
    const StillImage& still = *frame->View()->Still();
    for (const int index : {0, 9}) {
        frame->ShowFrame(index);
        ASSERT_TRUE(WaitUntil([&] { return still.Image().Row(0)[0] == index; }));
        const QDateTime taken = QDateTime::fromString(still.Info().capture.originalTime, Qt::ISODateWithMs);
        EXPECT_EQ(taken, QDateTime(QDate(2025, 11, 29), QTime(8, 0), QTimeZone::utc()).addMSecs(index * 40));
    }
}

// Cameras of 12 bits often store them as 16: over that range the picture would be black.
TEST(SerFrame, ShowsTheBitsThatAreInUse)
{
    FakeShell shell;
    const std::vector<uint16_t> levels{5, 4000, 3000, 100, 2500, 2000, 50'000, 60, 8};
    auto* frame = new CSerFrame(shell, MakeSequence(shell.Folder(), levels));
    shell.CreateChildFrame(frame);
    const StillImage& still = *frame->View()->Still();
    const auto show = [&](int index) {
        frame->ShowFrame(index);
        EXPECT_TRUE(WaitUntil([&] { return *ReadRows<uint16_t>(still.Image())[0] == levels[size_t(index)]; }));
        return still.Image().BitCount();
    };
    EXPECT_EQ(show(0), 12) << "though this one is dark";
    EXPECT_EQ(show(1), 12);
    EXPECT_EQ(show(6), 16) << "more than the first look has shown";
    EXPECT_EQ(show(7), 16);
    EXPECT_EQ(still.Info().storedBits, 16) << "is saved with other numbers";
}

TEST(SerFrame, StepsOnlyWhereThereIsAFrame)
{
    FakeShell shell;
    CommandTable table(false);
    RegisterMenus(table);
    RegisterViewCommands(table);
    auto* frame = new CSerFrame(shell, MakeSequence(shell.Folder(), 3));
    shell.CreateChildFrame(frame);
    std::vector<std::pair<bool, bool>> states; // previous, next
    const auto note = [&] {
        const Target target{shell, frame, frame->View()};
        states.emplace_back(table.Find({CommandOwner::View, 31448})->enabled(target),
                            table.Find({CommandOwner::View, 31446})->enabled(target));
    };
    note();
    const auto listening = QObject::connect(frame, &ChildWindow::StateChanged, frame, note);
    frame->Step(1);
    frame->Step(1);
    QObject::disconnect(listening);
    EXPECT_EQ(states, (decltype(states){{false, true}, {true, true}, {true, false}}));
}

TEST(SerFrame, PlaysToTheEnd)
{
    FakeShell shell;
    auto* frame = new CSerFrame(shell, MakeSequence(shell.Folder(), 4));
    shell.CreateChildFrame(frame);
    frame->ShowFrame(3);
    frame->Play(true); // from the start again
    EXPECT_EQ(frame->Index(), 0);
    EXPECT_TRUE(WaitUntil([&] { return !frame->IsPlaying(); }));
    EXPECT_EQ(frame->Index(), 3);
}

TEST(SerFrame, ANumberCanBeTypedAlsoWhileItPlays)
{
    FakeShell shell;
    auto* frame = new CSerFrame(shell, MakeSequence(shell.Folder(), 100));
    shell.CreateChildFrame(frame);
    shell.Window()->show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(shell.Window()));
    auto& number = *frame->findChild<CNumEdit*>();
    for (const bool plays : {false, true}) {
        frame->ShowFrame(0);
        frame->Play(plays);
        number.setFocus();
        number.selectAll();
        for (const char digit : {'5', '0'}) {
            QTest::qWait(100); // some frames
            QTest::keyClick(&number, digit);
        }
        QTest::keyClick(&number, Qt::Key_Return);
        EXPECT_EQ(frame->Index(), 49);
        EXPECT_TRUE(frame->View()->hasFocus()) << "for Space, which plays";
    }
}

TEST(SerFrame, RefusesWhatIsNoSequence)
{
    FakeShell shell;
    const QString path = shell.Folder() + QStringLiteral("/bad.ser");
    ReplaceFile(path, "nothing of the kind");
    EXPECT_THROW(CSerFrame(shell, path), Failure);
}
