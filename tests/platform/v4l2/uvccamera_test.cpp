#include "platform/v4l2/v4l2.h"
#include "testprogram.h"
#include "webcam.h"

#include <QElapsedTimer>
#include <QFile>
#include <QTemporaryDir>
#include <condition_variable>

using namespace Qt::StringLiterals;
using enum CameraOptionCode;

namespace {

// What a camera said, for a test to wait for.
class Listener {
public:
    CameraSink Sink()
    {
        return {[this](CameraFrame frame) { Keep([&] { frames.push_back(std::move(frame)); }); },
                [this](const CameraEvent& event) { Keep([&] { events.push_back(event); }); }};
    }

    // Whether it comes true. The limit is that of WaitUntil.
    bool Wait(const std::function<bool()>& wanted)
    {
        std::unique_lock lock(m_mutex);
        return m_changed.wait_for(lock, std::chrono::seconds(100), wanted);
    }
    bool WaitForValue(CameraOptionCode option, int value)
    {
        return Wait([&] {
            return std::ranges::any_of(events, [&](const CameraEvent& event) {
                return event.kind == CameraEvent::OptionChanged && event.option == option && event.value == value;
            });
        });
    }
    bool WaitForSize(QSize size)
    {
        return Wait([&] {
            return !frames.empty() && QSize(frames.back().image.Width(), frames.back().image.Height()) == size;
        });
    }
    auto Count(CameraEvent::Kind kind) const { return std::ranges::count(events, kind, &CameraEvent::kind); }

    std::vector<CameraFrame> frames;
    std::vector<CameraEvent> events;

private:
    void Keep(const std::function<void()>& keep)
    {
        std::lock_guard lock(m_mutex);
        keep();
        m_changed.notify_all();
    }
    std::mutex m_mutex;
    std::condition_variable m_changed;
};

class UvcCameraTest : public testing::Test {
protected:
    UvcCameraTest()
    {
        QDir(folder.path()).mkpath(u"v4l/by-id"_s);
        for (int i = 0; i < 3; ++i)
            Plug(u"video%1"_s.arg(i));
        QFile::link(folder.filePath(u"video0"_s), folder.filePath(u"v4l/by-id/usb-Desk_Camera_77-video-index0"_s));
        SetFailureReporter([this](const Failure& failure) { shown += QString::fromLatin1(failure.Key()); });
    }
    ~UvcCameraTest() override { SetFailureReporter({}); }

    void Plug(const QString& name) const { EXPECT_TRUE(QFile(folder.filePath(name)).open(QIODevice::WriteOnly)); }
    std::shared_ptr<ISarnixCamera> Open() { return cameras.Open(u"usb-Desk_Camera_77-video-index0"_s); }
    int Device(uint32_t control)
    {
        std::lock_guard lock(webcam.mutex);
        return webcam.controls.at(control).value;
    }

    QTemporaryDir folder;
    Webcam webcam;
    UvcCameras cameras{webcam, folder.path()};
    Listener heard;
    QStringList shown; // failures, while no camera runs
};

} // namespace

TEST_F(UvcCameraTest, OnlyWhatSendsPicturesIsListed)
{
    const CameraDevice desk{u"usb-Desk_Camera_77-video-index0"_s, u"Desk Camera"_s};
    EXPECT_EQ(cameras.List(), std::vector{desk});
    EXPECT_EQ(cameras.Open(u"another"_s), nullptr);

    QFile::remove(folder.filePath(u"v4l/by-id/"_s + desk.id)); // not every system has these links
    EXPECT_EQ(cameras.List(), (std::vector<CameraDevice>{{u"usb-0000:00:14.0-2"_s, desk.name}}));
    EXPECT_EQ(webcam.files, 0);
}

TEST_F(UvcCameraTest, EachSizeHasItsFastestFormatInColor)
{
    const auto camera = Open();
    EXPECT_EQ(camera->Model().resolutions, (std::vector<QSize>{{160, 120}, {128, 96}, {64, 48}}));
    EXPECT_FALSE(camera->Model().monochrome);
    camera->put_Resolution(2);
    camera->Start(heard.Sink());
    ASSERT_TRUE(heard.WaitForSize({64, 48}));
    camera->put_Resolution(1);
    ASSERT_TRUE(heard.WaitForSize({128, 96}));
    camera->Stop();
    EXPECT_EQ(heard.Count(CameraEvent::SizeChanged), 1);
    for (const CameraFrame& frame : {heard.frames.front(), heard.frames.back()}) { // one YUYV, one JPEG
        const uint8_t* pixel = frame.image.Row(10) + 30;
        EXPECT_NEAR(pixel[0], 0, 3);
        EXPECT_NEAR(pixel[1], 0, 3);
        EXPECT_NEAR(pixel[2], 255, 3);
    }
    EXPECT_LT(heard.frames.front().timestamp, heard.frames.back().timestamp);

    EXPECT_EQ(webcam.mapped, 0) << "the stream has ended";
}

TEST_F(UvcCameraTest, SettingsAreTranslated)
{
    webcam.controls[V4L2_CID_SHARPNESS] = {0, 7, 0, 3, 3};
    webcam.controls[V4L2_CID_SATURATION] = {0, 7, 100, 3, 3};
    const auto camera = Open();
    const struct {
        CameraOptionCode option;
        std::optional<OptionRange> range;
        int value;
    } rows[] = {
        {ExposureTime, OptionRange{300, 204'700, 25'000, 100}, 25'000},
        {AutoExposure, OptionRange{0, 1, 1}, 1},
        {LowLight, OptionRange{0, 1, 0}, 1},
        {Gain, OptionRange{0, 255, 0}, 0},
        {WhiteBalanceTemperature, OptionRange{2000, 6500, 4000, 10}, 4000},
        {LightSource, OptionRange{0, 2, 0}, 0}, // 60 Hz
        {Sharpness, OptionRange{0, 7, 3}, 3},   // it tells no step
        {Saturation, OptionRange{0, 7, 3}, 3},  // and here one that leads out of the range
        {Hue, {}, 0},                           // nothing to choose
        {Gamma, {}, 0},                         // switched off in this model
        {Contrast, {}, 0},                      // not there
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(int(row.option));
        EXPECT_EQ(camera->range_Option(row.option), row.range);
        EXPECT_EQ(camera->get_Option(row.option), row.value);
    }
}

TEST_F(UvcCameraTest, ItsTypeFollowsItsWhiteBalance)
{
    webcam.controls.at(V4L2_CID_WHITE_BALANCE_TEMPERATURE).defaultValue = 0; // which it can't take
    const auto camera = Open();
    EXPECT_EQ(camera->Model().type, CameraDeviceType::Uvc);
    EXPECT_EQ(camera->range_Option(WhiteBalanceTemperature)->defaultValue, 6500);
    webcam.controls.erase(V4L2_CID_WHITE_BALANCE_TEMPERATURE);
    EXPECT_EQ(Open()->Model().type, CameraDeviceType::UvcWithoutBalance);
}

TEST_F(UvcCameraTest, SettingsReachTheDeviceAndComeBack)
{
    const auto camera = Open();
    camera->Start(heard.Sink());
    camera->put_Option(ExposureTime, 12'340); // the device counts in steps, and sets the time by itself until now
    EXPECT_TRUE(heard.WaitForValue(AutoExposure, 0));
    EXPECT_TRUE(heard.WaitForValue(ExposureTime, 12'300));
    EXPECT_EQ(Device(V4L2_CID_EXPOSURE_ABSOLUTE), 123);
    camera->put_Option(Gain, 1000);
    EXPECT_TRUE(heard.WaitForValue(Gain, 255));
    camera->put_Option(LightSource, 1);
    EXPECT_TRUE(heard.Wait([&] { return Device(V4L2_CID_POWER_LINE_FREQUENCY) == 1; }));

    { // the white balance follows the light
        std::lock_guard lock(webcam.mutex);
        webcam.controls.at(V4L2_CID_WHITE_BALANCE_TEMPERATURE).value = 5100;
    }
    EXPECT_TRUE(heard.WaitForValue(WhiteBalanceTemperature, 5100));
    EXPECT_EQ(camera->get_Option(WhiteBalanceTemperature), 5100);
    EXPECT_EQ(camera->get_Option(AutoWhiteBalance), 1);
}

TEST_F(UvcCameraTest, SizeWithoutRoomGivesWayToASmallerOne)
{
    webcam.tooLarge = {160, 120};
    const auto camera = Open();
    camera->Start(heard.Sink());
    ASSERT_TRUE(heard.WaitForSize({128, 96}));
    EXPECT_EQ(camera->get_Resolution(), 1);
    EXPECT_EQ(shown, QStringList{u"ids_camerasmaller"_s});

    camera->put_Resolution(0); // while it runs, to the one before
    size_t count = 0;
    ASSERT_TRUE(heard.Wait([&] {
        count = heard.frames.size();
        return heard.Count(CameraEvent::SizeChanged) == 1;
    }));
    EXPECT_TRUE(heard.Wait([&] { return heard.frames.size() > count; }));
    EXPECT_EQ(camera->get_Resolution(), 1);
    camera->Stop();
    EXPECT_EQ(shown.last(), u"ids_camerabandwidth"_s);
}

TEST_F(UvcCameraTest, OtherFormatsAreReadOrNamed)
{
    const struct {
        const char* what;
        std::vector<uint32_t> formats;
        std::string failure;
    } rows[] = {
        {"a frame grabber", {V4L2_PIX_FMT_UYVY}, "nothing failed"},
        {"only compressed", {V4L2_PIX_FMT_H264, V4L2_PIX_FMT_HEVC}, "ids_cameraformat"},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.what);
        webcam.modes.clear();
        for (const uint32_t format : row.formats)
            webcam.modes.push_back({format, {64, 48}, {30}});
        UvcCameras another(webcam, folder.path());
        ASSERT_FALSE(another.List().empty());
        std::shared_ptr<ISarnixCamera> camera;
        EXPECT_EQ(FailureKeyOf([&] { camera = another.Open(another.List().front().id); }), row.failure);
        if (!camera) continue;
        camera->Start(heard.Sink());
        ASSERT_TRUE(heard.WaitForSize({64, 48}));
        camera->Stop();
        EXPECT_NEAR(heard.frames.back().image.Row(10)[2], 255, 3);
    }
}

TEST_F(UvcCameraTest, CutFramesAreLeftOut)
{
    webcam.cutsFrames = true;
    const auto camera = Open();
    for (const int resolution : {0, 1, 2}) { // JPEG and YUYV
        camera->put_Resolution(resolution);
        heard.frames.clear();
        camera->Start(heard.Sink());
        ASSERT_TRUE(heard.Wait([&] { return heard.frames.size() >= 3; }));
        camera->Stop();
        for (const CameraFrame& frame : heard.frames)
            EXPECT_EQ(frame.timestamp % 2, 0u);
    }
    EXPECT_TRUE(shown.isEmpty());
}

TEST_F(UvcCameraTest, ItIsLeftAsItWasSet)
{
    const auto camera = Open();
    camera->Start(heard.Sink());
    ASSERT_TRUE(heard.WaitForSize({160, 120}));
    for (const int value : {17, 39, 80, 133}) { // it may be about to write, or to wait for a frame
        camera->put_Option(Brightness, value);
        camera->Stop();
        EXPECT_EQ(Device(V4L2_CID_BRIGHTNESS), value);
        camera->Start(heard.Sink());
    }
}

TEST_F(UvcCameraTest, AnotherProgramHasIt)
{
    webcam.isBusy = true;
    const auto camera = Open();
    EXPECT_EQ(FailureKeyOf([&] { camera->Start(heard.Sink()); }), "ids_camerainuse");
    webcam.isBusy = false;
    camera->Start(heard.Sink());
    EXPECT_TRUE(heard.WaitForSize({160, 120}));
}

TEST_F(UvcCameraTest, PulledWhileItRuns)
{
    const auto camera = Open();
    camera->Start(heard.Sink());
    ASSERT_TRUE(heard.WaitForSize({160, 120}));
    {
        std::lock_guard lock(webcam.mutex);
        webcam.isPulled = true;
    }
    ASSERT_TRUE(heard.Wait([&] { return heard.Count(CameraEvent::Lost) > 0; }));
    camera->Stop();
    camera->Stop();
    EXPECT_EQ(heard.Count(CameraEvent::Lost), 1);
    EXPECT_EQ(FailureKeyOf([&] { camera->Start(heard.Sink()); }), "ids_camerastart");
}

TEST_F(UvcCameraTest, PluggingInAndPullingOutIsTold)
{
    std::vector<size_t> counts;
    const CameraWatch watch(cameras, [&] {
        const size_t count = cameras.List().size();
        heard.Sink().event({CameraEvent::RangeChanged, ExposureTime, int(count)});
    });
    const auto told = [&](int count) {
        return heard.Wait([&] { return !heard.events.empty() && heard.events.back().value == count; });
    };
    Plug(u"video10"_s);
    EXPECT_TRUE(told(2));
    QElapsedTimer removal;
    removal.start();
    for (const char* name : {"video0", "video2", "video10"})
        QFile::remove(folder.filePath(QLatin1String(name)));
    const bool isAtOnce = removal.elapsed() < 300; // else it is told of some before the others
    EXPECT_TRUE(told(0));
    Plug(u"video11"_s); // only knows about pictures
    Plug(u"video0"_s);
    EXPECT_TRUE(told(1));
    EXPECT_TRUE(heard.events.size() == 3 || !isAtOnce) << heard.events.size();
}
