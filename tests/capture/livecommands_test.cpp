#include "capture/commandids.h"
#include "capture/live/livesource.h"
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
    for (const CameraStateBits work : {Recording, LiveStacking, LiveStitching, LiveDepthOfField}) {
        program.live.BroadcastCameraState(true, work);
        EXPECT_FALSE(program.RunCommand(CaptureCommands::kSetRoi)) << work << " keeps its size";
        program.live.BroadcastCameraState(false, work);
    }
    EXPECT_TRUE(program.RunCommand(CaptureCommands::kSetRoi));
    EXPECT_EQ(program.camera->get_Roi(), QRect(100, 50, 200, 100));
    EXPECT_FALSE(view.Selection());

    program.Send();
    view.SetSelection(QRectF(20, 10, 50, 40)); // of the part
    EXPECT_TRUE(program.RunCommand(CaptureCommands::kSetRoi));
    EXPECT_EQ(program.camera->get_Roi(), QRect(120, 60, 50, 40));
    view.SetSelection(QRectF(40, 20, 60, 50)); // of the same picture: a long exposure lets the next one wait
    EXPECT_TRUE(program.RunCommand(CaptureCommands::kSetRoi));
    EXPECT_EQ(program.camera->get_Roi(), QRect(140, 70, 60, 50));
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
