#include "capture/live/livecamera.h"
#include "image/convert.h"
#include "image/dib.h"
#include "platform/sarnix/simulated/simulated.h"
#include "testprogram.h"
#include "view/fakeshell.h"
#include "waituntil.h"

#include <QImage>
#include <QTransform>

namespace {

// Every way in which a camera can lay its picture.
std::vector<LiveGeometry> AllGeometries()
{
    std::vector<LiveGeometry> all;
    for (const QRect& roi : {QRect(), QRect(6, 4, 28, 17)})
        for (int hwBin : {1, 2})
            for (int digitalBin : {1, 3})
                for (int rotation : {0, 90, 180, 270})
                    for (int flips = 0; flips < 4; ++flips)
                        all.push_back({.sensor = {80, 62},
                                       .video = {40, 31},
                                       .roi = roi,
                                       .hwBin = hwBin,
                                       .digitalBin = digitalBin,
                                       .rotation = rotation,
                                       .flipHorizontal = (flips & 1) != 0,
                                       .flipVertical = (flips & 2) != 0});
    return all;
}

// The live picture, made pixel for pixel: each says from which pixels of the video frame it comes, by the first.
QImage LivePicture(const LiveGeometry& geometry)
{
    const int bin = geometry.hwBin * geometry.digitalBin;
    const QRect read = geometry.RoiOn() ? geometry.roi : QRect(QPoint(), geometry.video);
    const int even = geometry.digitalBin > 1 ? ~1 : ~0;
    QImage picture(read.width() / bin & even, read.height() / bin & even, QImage::Format_RGB32);
    for (int y = 0; y < picture.height(); ++y)
        for (int x = 0; x < picture.width(); ++x)
            picture.setPixel(x, y, qRgb(0, read.x() + x * bin, read.y() + y * bin));
    return picture.mirrored(geometry.flipHorizontal, geometry.flipVertical)
        .transformed(QTransform().rotate(geometry.rotation));
}

// The next frame that has a size.
PackedDib Catch(LiveCamera& live, QSize size)
{
    PackedDib image;
    const auto came = [&] {
        if (const auto frame = live.TakeFrame()) image = frame->image;
        return QSize(image.Width(), image.Height()) == size;
    };
    return WaitUntil(came) ? image : PackedDib();
}

double MeanDifference(const PackedDib& a, const PackedDib& b)
{
    const QImage first = ImageFromDib(a), second = ImageFromDib(b);
    double sum = 0;
    for (int y = 0; y < first.height(); ++y)
        for (int x = 0; x < first.width(); ++x)
            sum += std::abs(qGreen(first.pixel(x, y)) - qGreen(second.pixel(x, y)));
    return sum / first.width() / first.height();
}

} // namespace

TEST(LiveGeometry, PixelsAreFoundBothWays)
{
    for (const LiveGeometry& geometry : AllGeometries()) {
        SCOPED_TRACE(testing::Message() << "rotation " << geometry.rotation << " flips " << geometry.flipHorizontal
                                        << geometry.flipVertical << " bins " << geometry.hwBin << ' '
                                        << geometry.digitalBin << " region " << geometry.RoiOn());
        const QImage picture = LivePicture(geometry);
        ASSERT_EQ(geometry.GetLiveImageSize(), picture.size());
        const int bin = geometry.Bin();
        for (int y = 0; y < picture.height(); ++y)
            for (int x = 0; x < picture.width(); ++x) {
                const QRect shown(x, y, 1, 1), video = geometry.ToVideo(shown);
                const QRgb from = picture.pixel(x, y);
                ASSERT_EQ(video, QRect(qGreen(from), qBlue(from), bin, bin)) << x << ',' << y;
                ASSERT_EQ(geometry.MapCameraRect(video), shown);
                ASSERT_EQ(geometry.MapCameraRect({video.topLeft(), QSize(1, 1)}), shown) << "a part of it";
            }
        const QRect some(QPoint(1, 0), picture.size() - QSize(1, 0));
        EXPECT_EQ(geometry.MapCameraRect(geometry.ToVideo(some)), some);
        EXPECT_EQ(geometry.MapCameraRect(QRect(QPoint(), geometry.video)), QRect(QPoint(), picture.size()));
    }
}

// What is drawn on the live picture is what the camera reads when it is asked for just that, however the picture lies;
// also when it is drawn on a part that was read alone before.
TEST(LiveGeometry, RegionsShowWhatWasSelected)
{
    FakeShell shell;
    LiveCamera live(shell.GetServices());
    live.Open(SimulatedCameras(false).front());
    ASSERT_TRUE(WaitUntil([&] { return live.IsOpen(); }));
    live.OnSetLiveResolution(int(live.Model().resolutions.size()) - 1);
    live.Query<SimulatorControl>()->StopDrift();
    for (int orientation = 0; orientation < 16; ++orientation) {
        SCOPED_TRACE(testing::Message() << "rotation " << orientation / 4 * 90 << ", flips " << orientation % 4);
        live.Put(CameraOptionCode::Rotation, orientation / 4 * 90);
        live.Put(CameraOptionCode::FlipHorizontal, orientation & 1);
        live.Put(CameraOptionCode::FlipVertical, orientation >> 1 & 1);
        live.Put(CameraOptionCode::DigitalBin, orientation % 3 ? 1 : 2);
        const QRect first(60, 40, 200, 240), second(40, 20, 120, 160), selected = second.translated(first.topLeft());
        live.ApplyLiveRoi({});
        const QSize whole = live.Geometry().GetLiveImageSize();
        Catch(live, whole); // may have been taken before the flips
        Catch(live, whole);
        const PackedDib picture = Catch(live, whole);
        const LiveGeometry before = live.Geometry();
        live.ApplyLiveRoi(first);
        live.ApplyLiveRoi(second);
        ASSERT_EQ(live.Geometry().GetLiveImageSize(), selected.size());
        EXPECT_EQ(live.Geometry().TransformTo(before).mapRect(QRectF(QPointF(), selected.size())), QRectF(selected));
        const PackedDib read = Catch(live, selected.size());
        ASSERT_TRUE(picture && read);
        EXPECT_LT(MeanDifference(read, DibCopyRect(picture, selected)), 12);
        EXPECT_GT(MeanDifference(read, DibCopyRect(picture, selected.translated(60, 40))), 24)
            << "it sees a difference";
    }
    EXPECT_EQ(FailureKeyOf([&] { live.ApplyLiveRoi({0, 0, 31, 100}); }), "ids_roitosmall") << "counted as it is shown";
}
