/*
 * Sends a frame without raw data to TriggeredFrames while the format is RAW, and checks that it is
 * still saved as one TIFF with no failure told.
 */
#include "camera/trigger/triggeredframes.h"

#include "capture/livefixture.h"

#include <QDir>

using namespace Qt::StringLiterals;

// As one that was under way when RAW was chosen.
TEST(TriggeredFrames, AFrameWithoutRawDataIsSavedAsAnImage)
{
    LiveFixture program;
    PluggedCamera& camera = program.Open();
    Services& services = program.shell.GetServices();
    services.profile.WriteProfileString(u"Auto"_s, u"Path"_s, program.shell.Folder() + u"/shots"_s);
    program.live->SetFormat(CaptureFormat::Raw);
    {
        // The inner scope destroys frames before the queue it refers to, and the folder is looked
        // at only after both are gone.
        SaveQueue queue;
        TriggeredFrames frames(services, program.shell.GetNaming(), *program.live, queue, {});
        frames.Begin(true, 1);
        camera.Send(PackedDib(64, 48, 8), UINT64_MAX);
    }
    EXPECT_EQ(QDir(program.shell.Folder() + u"/shots"_s).entryList({u"*.tif"_s}).size(), 1);
    EXPECT_EQ(program.shell.failures, QStringList());
}
