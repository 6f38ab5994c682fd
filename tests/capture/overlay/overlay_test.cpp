#include "base/files.h"
#include "capture/live/livesource.h"
#include "capture/measuringcamera.h"
#include "capture/overlay/markerpages.h"
#include "capture/overlay/register.h"
#include "capture/overlay/videooverlay.h"
#include "capture/overlay/watermarkdlg.h"
#include "capture/playbacksource.h"
#include "image/convert.h"
#include "modal.h"
#include "view/save/saverun.h"
#include "waituntil.h"
#include "widgets/dialogs.h"
#include "widgets/numedit.h"

#include <QComboBox>
#include <QDateTime>
#include <QDialogButtonBox>
#include <QMessageBox>
#include <QTest>

using namespace Qt::StringLiterals;

namespace {

constexpr QRgb kRed = qRgb(255, 0, 0), kYellow = qRgb(255, 255, 0), kGreen = qRgb(0, 255, 0), kBlack = qRgb(0, 0, 0);

QRect BoundsOf(const PackedDib& picture, QRgb color)
{
    const QImage image = ImageFromDib(picture);
    QRect bounds;
    for (int y = 0; y < image.height(); ++y)
        for (int x = 0; x < image.width(); ++x)
            if (image.pixel(x, y) == color) bounds |= QRect(x, y, 1, 1);
    return bounds;
}

struct OverlayProgram : MeasuringProgram {
    Profile& profile = shell.GetServices().profile;
    CommandTable table{false};
    CVideoFrame* frame = ShowWindow();
    VideoOverlay* overlay = frame->View()->AddLayer<VideoOverlay>(shell, *frame->View(), live);

    OverlayProgram() { RegisterOverlay(table, live); }
    ~OverlayProgram() { shell.DeleteWindows(); }

    // The next frame, as recording and screen get it.
    PackedDib Video()
    {
        emit shell.Events().PreferencesChanged();
        Send();
        const PackedDib image = live.GrabFrame()->image;
        EXPECT_TRUE(WaitUntil([&] { return frame->Live().Copy().SharesWith(image); }));
        return image;
    }
    PackedDib Still(QSize size, CaptureFormat format = CaptureFormat::Rgb24)
    {
        CameraFrame still{.format = format};
        still.image = PackedDib(size.width(), size.height(), 24);
        std::fill_n(still.image.EditBits(), still.image.Stride() * size.height(), uint8_t(0));
        live.Taps()->Run(still, TapPicture::Still);
        return still.image;
    }
    bool RunCommand(int number)
    {
        return Run(*table.Find({CommandOwner::LiveFrame, number}), {shell, frame, frame->View()});
    }
};

} // namespace

TEST(VideoOverlay, TheMarkerKeepsItsPlaceAtEveryResolution)
{
    OverlayProgram program;
    marker_set_geo(program.profile, {.kind = MarkerKind::Cross, .size1 = 20, .size2 = 50, .xOffset = 10});
    EXPECT_EQ(BoundsOf(program.Video(), kRed), QRect(500, 150, 201, 301));
    EXPECT_EQ(BoundsOf(program.Still({500, 300}), kRed), QRect(250, 75, 101, 151));
    EXPECT_TRUE(BoundsOf(program.Still({500, 300}, CaptureFormat::Raw), kRed).isNull());
}

TEST(VideoOverlay, CapturesGetTheMarksOnlyWhenWanted)
{
    for (const bool wanted : {true, false}) {
        SCOPED_TRACE(wanted);
        OverlayProgram program;
        marker_set_geo(program.profile, {.kind = MarkerKind::Cross});
        marker_set_captureafter(program.profile, wanted);
        PackedDib shot, captured;
        const auto timelapse = program.live.Taps()->Add(TapOrder::Capture, TapPicture::Live,
                                                        [&](CameraFrame& frame) { shot = frame.image; });
        EXPECT_EQ(ImageFromDib(program.Video()).pixel(500, 300), kRed);
        program.frame->Live().Freeze(true);
        TakePicture(program.shell, *program.frame->View(),
                    [&](const ImageToSave& taken) { return bool(captured = taken.image); });
        for (const PackedDib& picture : {shot, captured, program.Still({1000, 600})})
            EXPECT_EQ(ImageFromDib(picture).pixel(500, 300), wanted ? kRed : kBlack);
    }
}

TEST(VideoOverlay, TheScaleBarIsTrueForEachPicture)
{
    OverlayProgram program;
    program.shell.GetRulerUnit().Set(1000, u"mm"_s);
    marker_set_txt(program.profile, {.showScale = true});
    EXPECT_TRUE(BoundsOf(program.Video(), kYellow).isNull()) << "not calibrated";

    program.live.UpdateLiveCalibration({210'000, u"10X"_s});
    const QRect whole = BoundsOf(program.Video(), kYellow);
    EXPECT_EQ(whole.width(), 105) << "0.5 mm";
    EXPECT_TRUE(QRect(800, 500, 200, 100).contains(whole));
    EXPECT_EQ(BoundsOf(program.Still({800, 480}), kYellow).width(), 168) << "1 mm";

    marker_set_txt(program.profile, {.showScale = true, .showMagnification = false});
    EXPECT_LT(BoundsOf(program.Video(), kYellow).height(), whole.height());
    program.live.Put(CameraOptionCode::DigitalBin, 2);
    program.live.UpdateLiveCalibration({260'000, {}});
    EXPECT_EQ(BoundsOf(program.Video(), kYellow).width(), 130) << "1 mm";
}

TEST(VideoOverlay, TheTextKeepsItsSizeWhenThePictureIsTurned)
{
    OverlayProgram program;
    marker_set_txt(program.profile, {.dateFormat = DateFormat::Short});
    program.Video();
    const QSize level = BoundsOf(program.Still({2000, 1000}), kGreen).size();
    EXPECT_FALSE(level.isEmpty());
    EXPECT_EQ(BoundsOf(program.Still({1000, 2000}), kGreen).size(), level);
}

TEST(VideoOverlay, TheWatermarkMovesTurnsAndComesBack)
{
    constexpr int kMoveToZero = 31052, kRotateToZero = 31050;
    OverlayProgram program;
    auto source = std::make_shared<WatermarkSource>();
    source->picture = TransparentImage({40, 20});
    source->picture.fill(kRed);
    program.overlay->trelm_set_water(source);
    EXPECT_FALSE(program.RunCommand(kMoveToZero));
    program.overlay->trelm_water_move({12, -5});
    program.overlay->trelm_water_rotate(90'000);
    EXPECT_EQ(BoundsOf(program.Video(), kRed), QRect(502, 275, 20, 40));
    EXPECT_TRUE(program.RunCommand(kMoveToZero));
    EXPECT_TRUE(program.RunCommand(kRotateToZero));
    EXPECT_FALSE(program.RunCommand(kRotateToZero));
    EXPECT_EQ(BoundsOf(program.Video(), kRed), QRect(480, 290, 40, 20));
    EXPECT_EQ(BoundsOf(program.Still({500, 300}), kRed), QRect(240, 145, 20, 10));
}

TEST(WatermarkDialog, StaysOpenOnlyForPictures)
{
    OverlayProgram program;
    program.overlay->trelm_set_water(std::make_shared<WatermarkSource>());
    program.profile.WriteProfileInt(u"Water"_s, u"Transparnet"_s, 300); // of which the low byte counts
    QString text;
    const WithDialogs<QMessageBox> messages([&](QMessageBox& box) {
        EXPECT_EQ(box.icon(), QMessageBox::Information);
        text = box.text();
        box.accept();
    });
    for (const auto& [name, closes] : {std::pair("damaged.bmp", false), {"damaged.dxf", true}, {"plan.dwg", true}}) {
        SCOPED_TRACE(name);
        const QString path = program.shell.Folder() + u'/' + QLatin1String(name);
        ReplaceFile(path, "damaged");
        CWatermarkDlg dialog(nullptr, program.profile, *program.overlay);
        dialog.findChild<CPathEdit*>()->SetPath(path);
        dialog.show();
        dialog.accept();
        EXPECT_EQ(dialog.isVisible(), !closes);
        EXPECT_FALSE(std::exchange(text, {}).isEmpty());
        EXPECT_TRUE(program.overlay->trelm_water_can()) << "the one before";
        EXPECT_EQ(program.profile.GetProfileInt(u"Water"_s, u"Transparnet"_s, 0), closes ? 44 : 300);
    }
}

TEST(WatermarkDialog, ChangesOnlyTheTransparency)
{
    OverlayProgram program;
    const QString path = program.shell.Folder() + u"/mark.bmp"_s;
    QImage picture(40, 20, QImage::Format_RGB32);
    picture.fill(kRed);
    ASSERT_TRUE(picture.save(path));
    program.overlay->trelm_set_water(std::make_shared<WatermarkSource>(ReadWatermark(path, 50)));
    program.overlay->trelm_water_move({100, 0});

    CWatermarkDlg dialog(nullptr, program.profile, *program.overlay);
    QTest::keyClicks(dialog.findChild<CNumEdit*>(), u"20"_s);
    QTest::mouseClick(dialog.findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Ok), Qt::LeftButton);
    EXPECT_EQ(BoundsOf(program.Video(), qRgb(204, 0, 0)), QRect(580, 290, 40, 20));
}

TEST(VideoOverlay, APlayedVideoFollowsAlsoWhileItIsPaused)
{
    FakeShell shell;
    Profile& profile = shell.GetServices().profile;
    CScopeView view(ViewKind::Playback, std::make_unique<PlaybackSource>(shell.GetServices()));
    auto& source = static_cast<PlaybackSource&>(view.Source());
    QImage black(200, 100, QImage::Format_RGB888);
    black.fill(Qt::black);
    source.Show({DibFromImage(black)});
    view.resize(300, 200);
    view.show();
    view.AddLayer<VideoOverlay>(
        shell, view, source.Taps(), [&] { source.Refresh(); }, [&] { return source.HasText(); });
    for (const bool inCaptures : {true, false}) {
        SCOPED_TRACE(inCaptures);
        marker_set_geo(profile, {.kind = MarkerKind::Cross});
        marker_set_captureafter(profile, inCaptures);
        emit shell.Events().PreferencesChanged();
        EXPECT_EQ(BoundsOf(view.Source().Copy(), kRed), inCaptures ? QRect(50, 25, 101, 51) : QRect());
        EXPECT_EQ(view.viewport()->grab().toImage().pixel(view.Map().ToClient(QPointF(100, 50)).toPoint()), kRed);
    }
}

TEST(VideoOverlay, APlayedVideoGetsNoSecondText)
{
    FakeShell shell;
    marker_set_txt(shell.GetServices().profile, {.dateFormat = DateFormat::IsoWithTime, .showClarity = true});
    for (const bool hasText : {false, true}) {
        CScopeView view(ViewKind::Playback, std::make_unique<PlaybackSource>(shell.GetServices()));
        auto& source = static_cast<PlaybackSource&>(view.Source());
        view.AddLayer<VideoOverlay>(
            shell, view, source.Taps(), [&] { source.Refresh(); }, [&] { return source.HasText(); });
        QImage black(400, 300, QImage::Format_RGB888);
        black.fill(Qt::black);
        source.Show({.image = DibFromImage(black), .hasText = hasText});
        EXPECT_EQ(BoundsOf(view.Source().Copy(), kGreen).isNull(), hasText);
    }
}

TEST(Stamp, BlendsIntoEveryDepthAndStaysInside)
{
    QImage painted = TransparentImage({4, 4});
    painted.fill(qRgba(128, 0, 0, 128));
    for (const int bits : {8, 12, 24, 32, 36, 48}) {
        SCOPED_TRACE(bits);
        PackedDib image(4, 4, bits);
        std::fill_n(image.EditBits(), image.Stride() * 4, uint8_t(0));
        Stamp(painted, {-2, 2}).BlendInto(image);
        Stamp(painted, {3, -3}).BlendInto(image);
        EXPECT_NEAR(PixelAt(image, 1, 2).red, SampleMax(bits) * 128.0 / 255, 0.5);
        EXPECT_EQ(PixelAt(image, 3, 0).red, PixelAt(image, 1, 2).red);
        EXPECT_EQ(PixelAt(image, 2, 2).red + PixelAt(image, 1, 1).red, 0);
    }
}

TEST(ScaleBar, HasARoundLength)
{
    const struct {
        double pixelsPerUnit, sizeFactor;
        double pixels;
        const char* text;
    } rows[] = {
        {2, 1, 200, "100 mm"}, {0.7, 1, 140, "200 mm"},   {150, 1, 150, "1 mm"},
        {2, 3, 400, "200 mm"}, {400, 1, 200, "5/10(mm)"}, {9000, 1, 180, "2/100(mm)"},
    };
    for (const auto& row : rows) {
        const ScaleBar bar = ComputeLiveScaleBar(row.pixelsPerUnit, {1000, u"mm"_s, u" "_s}, row.sizeFactor);
        EXPECT_NEAR(bar.pixels, row.pixels, 1e-6);
        EXPECT_EQ(bar.text, QLatin1String(row.text));
    }
}

TEST(MarkerPages, StoreWhatIsChosen)
{
    FakeShell shell(true);
    Profile& profile = shell.GetServices().profile;
    const auto choose = [](QWidget& page, const QString& name, int index) {
        emit page.findChild<QComboBox*>(name)->activated(index);
    };
    CMarkerGeoPage marker(profile);
    choose(marker, u"kind"_s, 5);
    EXPECT_TRUE(marker.findChild<QWidget*>(u"size3"_s)->isVisibleTo(&marker));
    EXPECT_FALSE(marker.findChild<QWidget*>(u"size4"_s)->isVisibleTo(&marker));
    marker.findChild<CNumEdit*>(u"rotation"_s)->SetValue(45);
    EXPECT_EQ(marker_get_geo(profile), MarkerGeometry()) << "not before Apply";
    marker.Apply();
    EXPECT_EQ(marker_get_geo(profile), (MarkerGeometry{.kind = MarkerKind::CrossAndCircle, .rotation = 45'000}));

    marker_set_txt(profile, {.showScale = true});
    CMarkerTxtPage text(shell.GetServices());
    choose(text, u"date"_s, 5);
    text.Apply();
    EXPECT_EQ(marker_get_txt(profile), MarkerText{.dateFormat = DateFormat::IsoWithTime}) << "no scale in astronomy";
    EXPECT_EQ(OverlayDateText(DateFormat::IsoWithTime, {{2024, 3, 9}, {7, 5, 1}}), u"2024-03-09 07:05:01"_s);
}
