#include "app/mainwindow.h"
#include "measure/panes/measurelayer.h"
#include "view/scopeview.h"

#include <QDockWidget>
#include <QTest>
#include <gtest/gtest.h>

namespace {

constexpr int kCamera = 407, kLayers = 520, kProperties = 535, kList = 541;

struct Desk : MainWindow {
    explicit Desk(const QString& folder) : MainWindow(folder)
    {
        frame->resize(1366, 700);
        frame->show();
        view = frame->OpenImageWindow({.image = PackedDib(200, 100, 8), .unsaved = false});
    }
    QDockWidget& Pane(int id) const { return *frame->findChild<QDockWidget*>(QStringLiteral("pane%1").arg(id)); }
    bool IsInFront(int id) const { return !Pane(id).visibleRegion().isEmpty(); }
    void Click(QPointF image) const
    {
        const QPoint at = view->Map().ToClient(image).toPoint();
        QTest::mouseMove(view->viewport(), at);
        QTest::mouseClick(view->viewport(), Qt::LeftButton, {}, at);
    }
    void BeginLine() const
    {
        view->FindLayer<MeasureLayer>()->Measure(MeasureMode::Line);
        Click({10, 10});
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
    ASSERT_TRUE(QTest::qWaitFor([&] { return desk.IsInFront(kProperties); }));
    for (int id : {kCamera, kLayers})
        EXPECT_TRUE(desk.frame->tabifiedDockWidgets(&desk.Pane(kProperties)).contains(&desk.Pane(id))) << id;

    desk.BeginLine();
    Desk::LetTimersRun();
    EXPECT_TRUE(desk.Pane(kList).isHidden()) << "the picture would move under the tool";
    desk.Click({50, 10});
    ASSERT_TRUE(QTest::qWaitFor([&] { return desk.IsInFront(kList); }));
    const QSize picture = desk.view->size(), window = desk.frame->size();
    EXPECT_GE(2 * picture.width() * picture.height(), window.width() * window.height());

    desk.Pane(kList).close();
    desk.BeginLine();
    desk.Click({50, 30});
    Desk::LetTimersRun();
    EXPECT_TRUE(desk.Pane(kList).isHidden()) << "the user has closed it";
}

TEST(DockPanes, ThePropertiesComeForwardForANewObjectOnDemand)
{
    const QTemporaryDir folder;
    Desk desk(folder.path());
    desk.Pane(kProperties).close();
    desk.BeginLine();
    desk.Click({50, 10});
    ASSERT_TRUE(QTest::qWaitFor([&] { return desk.IsInFront(kList); }));
    EXPECT_TRUE(desk.Pane(kProperties).isHidden());

    desk.GetServices().profile.Set(BoolSetting{"Settings", "AutoMeasurePane"}, true);
    desk.BeginLine();
    desk.Click({50, 30});
    EXPECT_TRUE(QTest::qWaitFor([&] { return desk.IsInFront(kProperties); }));
}
