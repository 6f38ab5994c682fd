#include "capture/live/livecamera.h"
#include "platform/v4l2/v4l2.h"
#include "platform/v4l2/webcam.h"
#include "testprogram.h"
#include "view/fakeshell.h"
#include "waituntil.h"

#include <QFile>
#include <QTemporaryDir>

using enum CameraOptionCode;
using namespace Qt::StringLiterals;

// From the system's device to the live camera, over several starts of the program.
TEST(UsbCamera, BeginsAsItWasLeft)
{
    const QTemporaryDir folder;
    ASSERT_TRUE(QFile(folder.filePath(u"video0"_s)).open(QIODevice::WriteOnly));
    Webcam webcam;
    webcam.tooLarge = {160, 120};
    UvcCameras cameras(webcam, folder.path());
    FakeShell shell;
    const struct {
        const char* what;
        QSize size;
        bool flipped;
        QStringList failures;
    } rows[] = {
        {"as it comes, in what the connection carries", {128, 96}, false, {u"ids_camerasmaller"_s}},
        {"the other size", {64, 48}, true, {}},
        {"the one that fits", {128, 96}, false, {}},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.what);
        LiveCamera live(shell.GetServices(), [&](const QString& id) { return trelm_device(cameras.Open(id)); });
        live.Open(cameras.List().front());
        ASSERT_TRUE(WaitUntil([&] { return live.IsOpen(); }));
        EXPECT_EQ(live.Geometry().video, row.size);
        EXPECT_EQ(live.Get(FlipVertical), row.flipped);
        EXPECT_EQ(std::exchange(shell.failures, {}), row.failures);
        live.OnSetLiveResolution(3 - live.Resolution());
        live.Put(FlipVertical, !row.flipped);
    }
}
