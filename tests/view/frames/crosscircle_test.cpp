#include "view/frames/crosscircle.h"

#include "view/fakeshell.h"

#include <QTest>
#include <gtest/gtest.h>

TEST(CrossCircle, ItsCentreIsDraggedAndKeptWhereThePictureHasRoom)
{
    FakeShell shell(true);
    const auto open = [&shell](int side) {
        CScopeView* view = shell.OpenImageWindow({.image = PackedDib(side, side, 24)});
        return std::pair(view, view->AddLayer<CrossCircleLayer>(*view, shell.GetServices().profile));
    };
    const auto [view, layer] = open(400);
    shell.Window()->show();
    const auto drag = [view](QPointF from, QPointF to) {
        const QPointF client = view->Map().ToClient(to);
        QTest::mousePress(view->viewport(), Qt::LeftButton, {}, view->Map().ToClient(from).toPoint());
        QMouseEvent move(QEvent::MouseMove, client, client, Qt::NoButton, Qt::LeftButton, {});
        QCoreApplication::sendEvent(view->viewport(), &move);
        QTest::mouseRelease(view->viewport(), Qt::LeftButton, {}, client.toPoint());
    };
    drag({200, 200}, {300, 50});
    EXPECT_EQ(layer->Centre(), QPointF(200, 200)) << "it is off";
    layer->SetMode(CrossCircleLayer::Both);
    drag({200, 200}, {450, 50});
    EXPECT_EQ(layer->Centre(), QPointF(399.5, 50.5));

    EXPECT_EQ(open(500).second->Centre(), QPointF(399.5, 50.5));
    EXPECT_EQ(open(100).second->Centre(), QPointF(50, 50));
}
