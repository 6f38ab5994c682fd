#include "capture/live/arealayer.h"

#include "capture/live/meteringareas.h"
#include "capture/measuringcamera.h"

using enum CameraOptionCode;

TEST(CameraAreas, StayInWhatIsRead)
{
    MeasuringProgram program;
    const struct {
        const char* what;
        QRect region, set, used;
        CameraDeviceType type = CameraDeviceType::Standard;
    } rows[] = {
        {"none is set", {}, {}, {400, 240, 200, 120}},
        {"one that is good stays", {}, {0, 0, 1000, 50}, {0, 0, 1000, 50}},
        {"it leaves the region", {100, 50, 200, 100}, {90, 60, 50, 50}, {140, 70, 120, 60}},
        {"a tiny region", {100, 50, 60, 100}, {}, {106, 60, 48, 80}},
        {"too narrow for its camera", {}, {0, 0, 47, 100}, {400, 240, 200, 120}, CameraDeviceType::His},
        {"just wide enough", {}, {0, 0, 48, 32}, {0, 0, 48, 32}, CameraDeviceType::His},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.what);
        program.live.ApplyLiveRoi({});
        program.camera->model.type = row.type;
        program.camera->area = row.set;
        const bool changes = !row.region.isNull();
        changes ? program.live.ApplyLiveRoi(row.region)
                : program.live.Put(FlipHorizontal, !program.live.Get(FlipHorizontal));
        EXPECT_EQ(program.camera->area, row.used);
        program.live.Put(FlipHorizontal, 0);
    }
}

TEST(CameraAreas, LieWhereTheCameraMeasures)
{
    MeasuringProgram program;
    program.camera->area = {100, 50, 200, 100};
    program.live.Put(Rotation, 90);
    EXPECT_EQ(program.live.Areas().GetLiveOverlayRect(CameraArea::AutoExposure), QRectF(450, 100, 100, 200));
    program.live.Put(Rotation, 0);
    program.live.Put(FlipHorizontal, 1);
    EXPECT_EQ(program.live.Areas().GetLiveOverlayRect(CameraArea::AutoExposure), QRectF(700, 50, 200, 100));
}

// The mouse drags in the zoomed, turned and binned picture; the camera hears of its own pixels.
TEST(CameraAreas, FollowTheMouse)
{
    MeasuringProgram program;
    program.live.Put(Rotation, 90);
    program.live.Put(DigitalBin, 2);
    program.live.Areas().ShowArea(CameraArea::AutoExposure, true);
    CScopeView& view = *program.ShowWindow()->View();
    view.SetZoomRatio({1, 2});

    const auto client = [&](double x, double y) { return view.Map().ToClient(QPointF(x, y)).toPoint(); };
    const auto drag = [&](QPoint from, QPoint to) {
        QTest::mousePress(view.viewport(), Qt::LeftButton, {}, from);
        QMouseEvent move(QEvent::MouseMove, to, view.viewport()->mapToGlobal(to), Qt::NoButton, Qt::LeftButton, {});
        QApplication::sendEvent(view.viewport(), &move);
        QTest::mouseRelease(view.viewport(), Qt::LeftButton, {}, to);
    };
    ASSERT_EQ(program.live.Areas().GetLiveOverlayRect(CameraArea::AutoExposure), QRectF(120, 200, 60, 100));
    drag(client(150, 250), client(190, 230));
    EXPECT_EQ(program.live.Areas().GetLiveOverlayRect(CameraArea::AutoExposure), QRectF(160, 180, 60, 100));
    EXPECT_EQ(program.camera->area, QRect(360, 160, 200, 120));
    drag(client(220, 230), client(240, 230)); // its right edge is the camera's upper one
    EXPECT_EQ(program.camera->area, QRect(360, 120, 200, 160));
    drag(client(240, 230), client(162, 230));
    EXPECT_EQ(program.camera->area, QRect(360, 120, 200, 160)) << "too narrow to measure in";

    view.SetMode(MouseMode::Measure);
    drag(client(200, 230), client(180, 230));
    EXPECT_EQ(program.camera->area, QRect(360, 120, 200, 160)) << "inside, the mouse measures";
    view.SetMode(MouseMode::Pan);

    program.live.Areas().ShowArea(CameraArea::AutoExposure, false);
    drag(client(200, 230), client(150, 230));
    EXPECT_EQ(program.camera->area, QRect(360, 120, 200, 160)) << "hidden";
}
