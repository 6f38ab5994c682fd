/*
 * Records three frames from the simulated telescope into an SER file, once in the raw format and
 * once as 48-bit RGB, and compares one pixel of the last frame. Raw must keep the sensor's
 * mid-range number, although the levels push the same pixel to full white in RGB.
 */
#include "capture/live/liverecorder.h"
#include "capture/livefixture.h"
#include "files/formats/ser.h"
#include "platform/sarnix/levels.h"
#include "platform/sarnix/simulated/simulated.h"
#include "waituntil.h"

using namespace Qt::StringLiterals;

// The histogram is stretched for the eye until the planet is white.
TEST(RawRecord, HasTheSensorsNumbersInTheFormatRaw)
{
    FakeShell shell(true);
    LiveCamera live(shell.GetServices(), [](const QString& id) { return trelm_device(OpenSimulatedCamera(id)); });
    live.Open({u"simulated-telescope"_s, {}});
    ASSERT_TRUE(WaitUntil([&] { return live.IsOpen(); }));
    live.Query<SimulatorControl>()->StopDrift();
    live.Put(CameraOptionCode::BitDepth, 16);
    live.SetLiveRoi({1500, 860, 64, 64});
    live.Query<ILevels>()->put_Levels({.high = {20, 20, 20, 20}});
    for (const CaptureFormat format : {CaptureFormat::Raw, CaptureFormat::Rgb48}) {
        live.SetFormat(format);
        const QString path = shell.Folder() + u"/%1.ser"_s.arg(int(format));
        live.Recorder().Start(path, {.frames = 3});
        ASSERT_TRUE(WaitUntil([&] { return live.State() == 0; }));
        // Frames count from 0, so 2 is the last of the three.
        const PackedDib frame = SerReader(path).ReadFrame(2);
        // Column 32 of row 32 is the middle of the 64 x 64 region.
        const int planet = reinterpret_cast<const uint16_t*>(frame.Row(32))[32];
        if (format == CaptureFormat::Raw)
            EXPECT_NEAR(planet, 30'000, 12'000);
        else
            EXPECT_EQ(planet, 65'535);
    }
}
