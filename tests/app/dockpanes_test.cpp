#include "app/dockablepaneex.h"
#include "app/mainwindow.h"
#include "app/visualstyle.h"
#include "measure/panes/measurelayer.h"
#include "modal.h"
#include "view/save/saverun.h"
#include "view/scopeview.h"
#include "view/stillimage.h"
#include "waituntil.h"
#include "widgets/numedit.h"

#include <QDockWidget>
#include <QScreen>
#include <QTest>
#include <QToolBar>
#include <QTreeWidget>
#include <QWindow>
#include <gtest/gtest.h>

namespace {

constexpr int kCamera = 407, kCounted = 489, kLayers = 520, kProperties = 535, kList = 541;

struct Desk : MainWindow {
    explicit Desk(const QString& folder) : MainWindow(folder)
    {
        frame->show();
        frame->resize(1366, 748); // without its title
        view = frame->OpenImageWindow({.image = PackedDib(200, 100, 8), .unsaved = false});
        EXPECT_TRUE(WaitUntil([this] { return view->width() > frame->width() / 2; }));
    }
    QDockWidget& Pane(int id) const { return *frame->findChild<QDockWidget*>(QStringLiteral("pane%1").arg(id)); }
    bool IsInFront(int id) const { return !Pane(id).visibleRegion().isEmpty(); }
    void Click(QPointF image) const
    {
        QCoreApplication::processEvents(); // a pane that has come or gone moves the picture
        const QPoint at = view->Map().ToClient(image).toPoint();
        QTest::mouseMove(view->viewport(), at);
        QTest::mouseClick(view->viewport(), Qt::LeftButton, {}, at);
    }
    void BeginLine() const
    {
        view->FindLayer<MeasureLayer>()->Measure(MeasureMode::Line);
        Click({10, 10});
    }
    void EndLine() const
    {
        Click({50, 30});
        const CMeasureDoc& doc = view->FindLayer<MeasureLayer>()->Document();
        EXPECT_TRUE(doc.GetObjectCount() > 0 && !doc.ToolObject());
    }
    // For showing that a pane does not open: it would from a shorter timer.
    static void LetTimersRun() { QTest::qWait(150); }

    CScopeView* view;
};

} // namespace

TEST(DockPanes, LeaveHalfOfASmallWindowToThePicture)
{
    const QTemporaryDir folder;
    Desk desk(folder.path());
    ASSERT_TRUE(WaitUntil([&] { return desk.IsInFront(kCamera); }));
    for (int id : {kCamera, kLayers})
        EXPECT_TRUE(desk.frame->tabifiedDockWidgets(&desk.Pane(kProperties)).contains(&desk.Pane(id))) << id;

    desk.BeginLine();
    Desk::LetTimersRun();
    EXPECT_TRUE(desk.Pane(kList).isHidden()) << "the picture would move under the tool";
    desk.EndLine();
    ASSERT_TRUE(WaitUntil([&] { return desk.IsInFront(kList); }));
    EXPECT_GE(2 * desk.view->height(), desk.frame->height());
    EXPECT_GE(4 * desk.view->width(), 3 * desk.frame->width());

    desk.Pane(kList).close();
    desk.BeginLine();
    desk.EndLine();
    Desk::LetTimersRun();
    EXPECT_TRUE(desk.Pane(kList).isHidden()) << "the user has closed it";
}

TEST(DockPanes, OneThatWasNeverOpenGetsNoSizeFromTheStoredLayout)
{
    const QTemporaryDir folder;
    Desk desk(folder.path());
    ASSERT_TRUE(desk.frame->restoreState(desk.frame->saveState())); // as at the second start
    desk.BeginLine();
    desk.EndLine();
    ASSERT_TRUE(WaitUntil([&] { return desk.IsInFront(kList); }));
    EXPECT_GE(2 * desk.view->viewport()->height(), desk.frame->height());
}

TEST(DockPanes, ThePropertiesComeForwardForANewObjectOnDemand)
{
    const QTemporaryDir folder;
    Desk desk(folder.path());
    desk.Pane(kProperties).close();
    desk.BeginLine();
    desk.EndLine();
    ASSERT_TRUE(WaitUntil([&] { return desk.IsInFront(kList); }));
    EXPECT_TRUE(desk.Pane(kProperties).isHidden());

    desk.GetServices().profile.Set(BoolSetting{"Settings", "AutoMeasurePane"}, true);
    desk.BeginLine();
    desk.EndLine();
    EXPECT_TRUE(WaitUntil([&] { return desk.IsInFront(kProperties); }));
}

TEST(DockPanes, AFieldThatIsCoveredLosesTheKeys)
{
    const QTemporaryDir folder;
    Desk desk(folder.path());
    ASSERT_TRUE(QTest::qWaitForWindowActive(desk.frame));
    desk.Pane(kLayers).raise();
    auto* layers = desk.Pane(kLayers).findChild<QTreeWidget*>();
    layers->setFocus();
    ASSERT_TRUE(layers->hasFocus());
    desk.Pane(kProperties).raise(); // as by its tab
    EXPECT_TRUE(desk.Pane(kProperties).hasFocus());
}

TEST(DockPanes, OnlyTheListOfResultsKeepsTheKeysBehindTheProperties)
{
    const QTemporaryDir folder;
    Desk desk(folder.path());
    ASSERT_TRUE(QTest::qWaitForWindowActive(desk.frame));
    desk.BeginLine();
    desk.EndLine();
    desk.frame->tabifyDockWidget(&desk.Pane(kProperties), &desk.Pane(kList));
    desk.GetServices().profile.Set(BoolSetting{"Settings", "AutoMeasurePane"}, true);
    CMeasureSelection& selection = desk.view->FindLayer<MeasureLayer>()->Document().Selection();
    for (const int pane : {kList, kLayers}) {
        selection.Clear();
        desk.Pane(pane).raise();
        ASSERT_TRUE(WaitUntil([&] { return desk.IsInFront(pane); }));
        auto* list = desk.Pane(pane).findChild<QAbstractItemView*>();
        list->setFocus();
        selection.SelectAll();
        EXPECT_TRUE(WaitUntil([&] { return desk.IsInFront(kProperties); }));
        EXPECT_EQ(list->hasFocus(), pane == kList) << "the keys would change what is covered";
    }
}

TEST(DockPanes, OneThatIsTickedComesInFrontOfItsNeighbours)
{
    const QTemporaryDir folder;
    Desk desk(folder.path());
    desk.Pane(kLayers).close();
    desk.Pane(kProperties).raise();
    ASSERT_TRUE(WaitUntil([&] { return desk.IsInFront(kProperties); }));
    desk.Pane(kLayers).toggleViewAction()->trigger();
    EXPECT_TRUE(WaitUntil([&] { return desk.IsInFront(kLayers) && !desk.IsInFront(kProperties); }));
}

TEST(DockPanes, OneThatFloatedIsDockedInFrontOfItsNeighbours)
{
    const QTemporaryDir folder;
    Desk desk(folder.path());
    ASSERT_TRUE(WaitUntil([&] { return desk.IsInFront(kCamera); }));
    desk.Pane(kCamera).setFloating(true);
    ASSERT_TRUE(WaitUntil([&] { return desk.IsInFront(kLayers) || desk.IsInFront(kProperties); }));
    desk.Pane(kCamera).setFloating(false);
    EXPECT_TRUE(WaitUntil([&] { return desk.IsInFront(kCamera); }));
}

// Offscreen, panes have the desktop's frame, so ./test runs it once more on a virtual display.
TEST(FloatingPanes, AreResizedByTheirEdge)
{
    if (QGuiApplication::platformName() != u"xcb") GTEST_SKIP();
    ApplyVisualStyle(VisualStyle::System);
    const QTemporaryDir folder;
    const Desk desk(folder.path());
    QDockWidget& pane = desk.Pane(kCamera);
    pane.setFloating(true);
    ASSERT_TRUE(QTest::qWaitForWindowExposed(&pane));
    const int height = pane.height();
    const QPoint edge(pane.width() / 2, height - 3);
    QWindow* window = pane.windowHandle(); // which finds the widget below the pointer
    QTest::mousePress(window, Qt::LeftButton, {}, edge);
    QTest::mouseMove(window, edge - QPoint(0, 100));
    QTest::mouseRelease(window, Qt::LeftButton, {}, edge - QPoint(0, 100));
    EXPECT_TRUE(WaitUntil([&] { return pane.height() == height - 100; }));
}

TEST(DockPanes, TheResultsComeBackToTheFrontForANewOneOnceTheyWereCovered)
{
    const QTemporaryDir folder;
    Desk desk(folder.path());
    desk.frame->ShowPane(kList);
    ASSERT_TRUE(WaitUntil([&] { return desk.IsInFront(kList); }));
    desk.frame->ShowPane(kCounted); // as counting does
    ASSERT_TRUE(WaitUntil([&] { return desk.IsInFront(kCounted) && !desk.IsInFront(kList); }));
    desk.BeginLine();
    desk.EndLine();
    EXPECT_TRUE(WaitUntil([&] { return desk.IsInFront(kList); }));

    desk.Pane(kCounted).raise(); // as a click on its tab does
    ASSERT_TRUE(WaitUntil([&] { return desk.IsInFront(kCounted); }));
    desk.BeginLine();
    desk.EndLine();
    desk.LetTimersRun();
    EXPECT_TRUE(desk.IsInFront(kCounted));
}

TEST(DockPanes, TheResultsComeToTheFrontForANewOneAlsoWhenSomethingWasCountedBeforeTheStart)
{
    const QTemporaryDir folder;
    {
        const Desk desk(folder.path());
        desk.frame->ShowPane(kList);
        ASSERT_TRUE(WaitUntil([&] { return desk.IsInFront(kList); }));
        desk.frame->ShowPane(kCounted);
        ASSERT_TRUE(WaitUntil([&] { return desk.IsInFront(kCounted); }));
        ASSERT_TRUE(desk.frame->close());
    }
    const Desk next(folder.path());
    ASSERT_TRUE(WaitUntil([&] { return next.IsInFront(kCounted); }));
    next.BeginLine();
    next.EndLine();
    EXPECT_TRUE(WaitUntil([&] { return next.IsInFront(kList); }));
}

TEST(DockPanes, TheSameOneIsInFrontAfterARestart)
{
    for (const int last : {kList, kCounted}) {
        const QTemporaryDir folder;
        {
            Desk desk(folder.path());
            for (const int pane : {kList, kCounted, last}) {
                desk.frame->ShowPane(pane);
                ASSERT_TRUE(WaitUntil([&] { return desk.IsInFront(pane); }));
            }
            ASSERT_TRUE(desk.frame->close());
            desk.GetServices().profile.Save();
        }
        const Desk next(folder.path());
        next.LetTimersRun();
        EXPECT_TRUE(next.IsInFront(last)) << last;
    }
}

TEST(DockPanes, AnAutoHiddenOneLeavesAButtonAtItsEdgeAlsoAfterARestart)
{
    const QTemporaryDir folder;
    QByteArray layout;
    {
        Desk desk(folder.path());
        static_cast<CDockablePaneEx&>(desk.Pane(kLayers)).AutoHide();
        layout = desk.frame->saveState();
    }
    Desk desk(folder.path());
    ASSERT_TRUE(desk.frame->restoreState(layout));
    auto* bar = desk.frame->findChild<QToolBar*>(QStringLiteral("pane%1AutoHide").arg(kLayers));
    ASSERT_TRUE(desk.Pane(kLayers).isHidden() && bar->isVisible());
    EXPECT_EQ(desk.frame->toolBarArea(bar), Qt::LeftToolBarArea);
    bar->actions().at(0)->trigger();
    EXPECT_TRUE(WaitUntil([&] { return desk.IsInFront(kLayers) && bar->isHidden(); }));
}

TEST(DockPanes, GiveTheirRoomToWindowsThatTheyShowNothingOf)
{
    for (const bool endsInFullScreen : {false, true}) {
        SCOPED_TRACE(endsInFullScreen);
        const QTemporaryDir folder;
        {
            Desk desk(folder.path());
            desk.frame->ShowPane(kList);
            ASSERT_TRUE(WaitUntil([&] { return desk.IsInFront(kList) && desk.IsInFront(kCamera); }));
            ::Run(*desk.Commands().Find({CommandOwner::FoldersPane, 30207}), {*desk.frame}); // the browser
            EXPECT_TRUE(desk.Pane(kList).isHidden());
            desk.frame->ActivateNext(1);
            ASSERT_TRUE(WaitUntil([&] { return desk.IsInFront(kList) && !desk.IsInFront(kCamera); }));
            desk.frame->ActivateNext(1);
            EXPECT_TRUE(desk.Pane(kList).isHidden());
            desk.frame->SetFullScreen(endsInFullScreen);
            ASSERT_TRUE(desk.frame->close());
            desk.GetServices().profile.Save();
        }
        const Desk next(folder.path()); // with an image, but no browser
        EXPECT_TRUE(WaitUntil([&] { return next.IsInFront(kList) && next.IsInFront(kCamera); }));
    }
}

TEST(DockPanes, AFloatingOneWaitsForItsWindowAlsoAfterARestart)
{
    const QTemporaryDir folder;
    {
        Desk desk(folder.path());
        desk.frame->ShowPane(kList);
        desk.Pane(kList).setFloating(true);
        ASSERT_TRUE(WaitUntil([&] { return desk.IsInFront(kList); }));
        ASSERT_TRUE(desk.frame->close());
        desk.GetServices().profile.Save();
    }
    const MainWindow next(folder.path());
    const auto* pane = next.frame->findChild<QDockWidget*>(QStringLiteral("pane%1").arg(kList));
    ASSERT_TRUE(pane->windowHandle());
    int changes = 0;
    QObject::connect(pane->windowHandle(), &QWindow::visibleChanged, [&] { ++changes; });
    next.frame->ShowAtStart();
    EXPECT_TRUE(pane->isHidden());
    EXPECT_EQ(changes, 0) << "Xfce would leave a hole there, and give it the keys when it comes back";
    next.frame->OpenImageWindow({.image = PackedDib(200, 100, 8), .unsaved = false});
    EXPECT_TRUE(pane->isVisible() && pane->isFloating());
}

TEST(DockPanes, AreAsWideByDefaultAsAtTheFirstStart)
{
    const QTemporaryDir folder;
    const MainWindow window(folder.path());
    CMainFrame& frame = *window.frame;
    frame.resize(1366, 748);
    frame.show();
    auto* camera = frame.findChild<QDockWidget*>(QStringLiteral("pane%1").arg(kCamera));
    ASSERT_TRUE(WaitUntil([&] { return !camera->visibleRegion().isEmpty(); }));
    const int width = camera->width();
    frame.resizeDocks({camera}, {width + 200}, Qt::Horizontal);
    ASSERT_TRUE(WaitUntil([&] { return camera->width() == width + 200; }));
    frame.RestoreDefaultLayout();
    EXPECT_TRUE(WaitUntil([&] { return camera->width() == width; })) << camera->width() << " for " << width;
}

TEST(DockPanes, AFloatingToolbarComesBackOntoTheScreenAndByDefaultIntoTheWindow)
{
    const QTemporaryDir folder;
    const auto barOf = [](const MainWindow& window) {
        return window.frame->findChild<QToolBar*>(QStringLiteral("ids_measuretoolbar"));
    };
    {
        const Desk desk(folder.path());
        QToolBar* bar = barOf(desk);
        const QPoint handle(4, bar->height() / 2);
        QTest::mousePress(bar, Qt::LeftButton, {}, handle);
        for (const int distance : {100, 200, 300})
            QTest::mouseMove(bar, bar->mapFromGlobal(desk.frame->mapToGlobal(QPoint(distance, distance))));
        QTest::mouseRelease(bar, Qt::LeftButton, {}, handle);
        ASSERT_TRUE(bar->isFloating());
        bar->move(9000, 9000);
        ASSERT_TRUE(desk.frame->close());
    }
    const MainWindow next(folder.path());
    const QToolBar* bar = barOf(next);
    EXPECT_FALSE(bar->windowHandle() && bar->windowHandle()->isVisible()) << "it would be there before its window";
    next.frame->ShowAtStart();
    ASSERT_TRUE(bar->isFloating() && bar->windowHandle()->isVisible());
    EXPECT_TRUE(bar->screen()->availableGeometry().contains(bar->pos()));
    next.frame->RestoreDefaultLayout();
    EXPECT_FALSE(bar->isFloating());
}

TEST(DockPanes, ACommandSeesTheNumberThatIsBeingTyped)
{
    const QTemporaryDir folder;
    Desk desk(folder.path());
    desk.frame->ShowPane(kProperties);
    desk.frame->activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(desk.frame));
    desk.BeginLine();
    desk.EndLine();
    auto* grid = desk.Pane(kProperties).findChild<QTreeWidget*>();
    const auto rows = [&] { return grid->findItems(QStringLiteral(".X"), Qt::MatchEndsWith | Qt::MatchRecursive); };
    ASSERT_TRUE(WaitUntil([&] { return rows().size() == 2 && desk.IsInFront(kList); }));
    DocumentOf(*desk.view)->MarkSaved();
    ProcessPostedEvents();
    grid->setCurrentItem(rows()[0], 1);
    emit grid->itemActivated(rows()[0], 1);
    auto* field = qobject_cast<CNumEdit*>(QApplication::focusWidget());
    ASSERT_TRUE(field);
    field->selectAll();
    QTest::keyClicks(field, QStringLiteral("77"));

    const Mobj& line = *desk.view->FindLayer<MeasureLayer>()->Document().CurrentLayer()->GetObjects().at(0);
    int seen = 0;
    const WithDialogs<QDialog> saveAs([&](QDialog& dialog) {
        seen = line.Points()[0].x();
        dialog.reject();
    });
    QTest::keyClick(field, Qt::Key_S, Qt::ControlModifier);
    EXPECT_EQ(seen, 77);
}
