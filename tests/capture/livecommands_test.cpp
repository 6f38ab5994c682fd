#include "capture/commandids.h"
#include "capture/live/livesource.h"
#include "capture/live/scalebar.h"
#include "capture/live/settings.h"
#include "capture/measuringcamera.h"
#include "capture/register.h"
#include "view/commands.h"

using namespace Qt::StringLiterals;

namespace {

struct CommandProgram : MeasuringProgram {
    CommandTable table{false};
    CVideoFrame* frame;

    CommandProgram()
    {
        RegisterLiveCommands(table, live);
        frame = ShowWindow();
    }
    bool RunCommand(CommandId id) { return Run(*table.Find(id), {shell, frame, frame->View()}); }
};

} // namespace

TEST(LiveCommands, ReadOnlyWhatIsSelected)
{
    CommandProgram program;
    CScopeView& view = *program.frame->View();
    EXPECT_FALSE(program.RunCommand(CaptureCommands::kSetRoi)) << "nothing is selected";
    view.SetSelection(QRectF(100, 50, 200, 100));
    program.live.BroadcastCameraState(true, Recording);
    EXPECT_FALSE(program.RunCommand(CaptureCommands::kSetRoi)) << "a recording keeps its size";
    program.live.BroadcastCameraState(false, Recording);
    EXPECT_TRUE(program.RunCommand(CaptureCommands::kSetRoi));
    EXPECT_EQ(program.camera->get_Roi(), QRect(100, 50, 200, 100));
    EXPECT_FALSE(view.Selection());

    program.Send();
    view.SetSelection(QRectF(20, 10, 50, 40)); // of the part
    EXPECT_TRUE(program.RunCommand(CaptureCommands::kSetRoi));
    EXPECT_EQ(program.camera->get_Roi(), QRect(120, 60, 50, 40));
    EXPECT_TRUE(program.RunCommand(CaptureCommands::kClearRoi));
    EXPECT_TRUE(program.camera->get_Roi().isNull());
    EXPECT_FALSE(program.RunCommand(CaptureCommands::kClearRoi));
}

TEST(LiveCommands, FreezeHoldsUntilThePictureLiesOtherwise)
{
    CommandProgram program;
    EXPECT_TRUE(program.RunCommand(CaptureCommands::kFreeze));
    EXPECT_TRUE(program.frame->Live().IsFrozen());
    program.live.Put(CameraOptionCode::Rotation, 90);
    EXPECT_FALSE(program.frame->Live().IsFrozen());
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
    RulerUnit unit;
    unit.Set(1000, u"mm"_s, true);
    for (const auto& row : rows) {
        const ScaleBar bar = ComputeLiveScaleBar(row.pixelsPerUnit, unit, row.sizeFactor);
        EXPECT_NEAR(bar.pixels, row.pixels, 1e-6);
        EXPECT_EQ(bar.text, QLatin1String(row.text));
    }
}

// Its scale is that of the sensor, whatever resolution and bin; captures get it, where the user wants one.
TEST(ScaleBar, StandsInCaptures)
{
    CommandProgram program;
    program.shell.GetRulerUnit().Set(1000, u"mm"_s);
    program.live.UpdateLiveCalibration({200'000});
    program.live.Put(CameraOptionCode::DigitalBin, 2);
    program.Send();
    CScopeView& view = *program.frame->View();
    EXPECT_EQ(view.Source().Scale(), 100'000);
    const PackedDib plain = view.ExportImageWithMeasurements();
    program.shell.GetServices().profile.Set(CaptureSettings::kScaleBar, true);
    const PackedDib marked = view.ExportImageWithMeasurements();
    const auto sum = [](const PackedDib& image) {
        return std::accumulate(image.Bits(), image.Bits() + image.Stride() * image.Height(), int64_t(0));
    };
    EXPECT_EQ(sum(plain), 0);
    EXPECT_GE(sum(marked), 3 * 100 * 2 * 255) << "a yellow line of 1 mm";
}
