#include "platform/trelm/streamcamera.h"

#include "platform/trelm/networkstream.h"
#include "platform/trelm/streamaddress.h"
#include "platform/trelm/taps.h"
#include "platform/trelm/trelm.h"
#include "rtspserver.h"
#include "samplevideo.h"
#include "testprogram.h"

#include <QElapsedTimer>
#include <QTemporaryDir>
#include <condition_variable>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {
// What a camera sends, from its thread to the test's.
class Watched {
public:
    explicit Watched(const TrelmHandle& handle) : m_handle(handle)
    {
        const auto taps = std::make_shared<TapList>();
        trelm_put_taps(handle, taps);
        m_tap = taps->Add(TapOrder::Display, TapPicture::Live, [this](const CameraFrame& frame) {
            std::lock_guard lock(m_mutex);
            m_frames.push_back(frame);
            m_changed.notify_all();
        });
        trelm_start(handle, {.event = [this](const CameraEvent& event) {
                        std::lock_guard lock(m_mutex);
                        m_lost = m_lost || event.kind == CameraEvent::Lost;
                        m_changed.notify_all();
                    }});
    }
    ~Watched() { trelm_stop(m_handle); }

    std::vector<CameraFrame> Frames(size_t count)
    {
        std::unique_lock lock(m_mutex);
        EXPECT_TRUE(m_changed.wait_for(lock, kTimeout, [&] { return m_frames.size() >= count; }));
        return m_frames;
    }
    bool GetsLost()
    {
        std::unique_lock lock(m_mutex);
        return m_changed.wait_for(lock, kTimeout, [&] { return m_lost; });
    }

private:
    static constexpr auto kTimeout = 100s; // as that of WaitUntil
    const TrelmHandle m_handle;
    std::shared_ptr<TapHold> m_tap;
    std::mutex m_mutex;
    std::condition_variable m_changed;
    std::vector<CameraFrame> m_frames;
    bool m_lost = false;
};

void ExpectColor(const PackedDib& image, int y, std::array<int, 3> blueGreenRed)
{
    for (size_t i = 0; i < 3; ++i)
        EXPECT_NEAR(image.Row(y)[image.Width() / 2 * 3 + int(i)], blueGreenRed[i], 6) << y << " " << i;
}
} // namespace

TEST(NetworkStream, ShowsWhatTheCameraSends)
{
    const struct {
        const char* what;
        RtspServer::Manners manners;
        const char* login = "";
        const char* protocol = "rtsp";
        bool hasTimes = true;
    } rows[] = {{"as it is", {}},
                {"only by datagrams", {.udpOnly = true}},
                {"with a password", {.login = "guest:p@ss:1/2"}, "guest:p@ss:1%2F2@"},
                {"single pictures", {}, "", "http", false}};
    for (const auto& row : rows) {
        SCOPED_TRACE(row.what);
        const RtspServer server(row.manners);
        const TrelmHandle handle = trelm_device(server.Address(QLatin1String(row.login), QLatin1String(row.protocol)));
        const CameraModelInfo& model = trelm_get_interface(handle)->Model();
        EXPECT_EQ(model.name, server.Address({}, QLatin1String(row.protocol)));
        EXPECT_EQ(model.resolutions, std::vector<QSize>(1, {RtspServer::kWidth, RtspServer::kHeight}));

        const auto frames = Watched(handle).Frames(10);
        ASSERT_GE(frames.size(), 10u);
        for (size_t i = 1; i < 10; ++i) {
            const double spacing = double(frames[i].timestamp) - double(frames[i - 1].timestamp);
            EXPECT_GT(spacing, 0);
            EXPECT_TRUE(!row.hasTimes || std::abs(spacing - 40'000) < 1000) << spacing;
        }
        const PackedDib& image = frames[9].image;
        ASSERT_EQ(QSize(image.Width(), image.Height()), model.resolutions[0]);
        ExpectColor(image, 5, {0, 0, 255});
        ExpectColor(image, 115, {255, 0, 0});
    }
}

TEST(NetworkStream, WaitsWhileOnlyDamagedPicturesCome)
{
    const RtspServer server({.damaged = 110}); // for 4.4 s
    const FrameSource source = NetworkStream(StreamAddress(server.Address({}, u"http"_s)), 4s);
    const auto frames = Watched(trelm_device(std::make_shared<StreamCamera>(source, Progress()))).Frames(20);
    ASSERT_GE(frames.size(), 20u);
    for (const CameraFrame& frame : frames)
        ExpectColor(frame.image, 5, {0, 0, 255});
}

TEST(NetworkStream, IsLostWithItsServer)
{
    const RtspServer server({.frames = 20});
    Watched watched(trelm_device(server.Address()));
    EXPECT_TRUE(watched.GetsLost());
    EXPECT_GE(watched.Frames(10).size(), 10u);
}

TEST(NetworkStream, SaysWhyItCannotOpen)
{
    const RtspServer server, locked({.login = "guest:right"}), silent({.isSilent = true});
    const struct {
        QString address;
        const char* failure;
        std::chrono::milliseconds timeout = 100s;
    } rows[] = {
        {server.Address().replace(u"live"_s, u"none"_s), "ids_streamnotfound"},
        {locked.Address(), "ids_streamlogin"},
        {locked.Address(u"guest:wrong@"_s), "ids_streamlogin"},
        {silent.Address(), "ids_streamsilent", 500ms},
        {u"rtsp://127.0.0.1:1/"_s, "ids_streamfailed"},
        {u"rtsp://no-such-host.invalid/"_s, "ids_streamnohost"},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.address.toStdString());
        const FrameSource source = NetworkStream(StreamAddress(row.address), row.timeout);
        EXPECT_EQ(FailureKeyOf([&] { StreamCamera camera(source, {}); }), row.failure);
    }
}

TEST(NetworkStream, StopsWaitingWhenNobodyWantsIt)
{
    const RtspServer silent({.isSilent = true});
    Progress progress;
    const std::jthread user([&] {
        while (!silent.WasAsked())
            std::this_thread::yield();
        progress.Cancel();
    });
    EXPECT_THROW(StreamCamera(NetworkStream(StreamAddress(silent.Address()), 1h), progress), Cancelled);
}

TEST(StreamAddress, KeepsItsPasswordToItself)
{
    const struct {
        const char *text, *whole, *shown;
    } rows[] = {
        {" RTSP://10.0.0.7:554/a?b=1 ", "rtsp://10.0.0.7:554/a?b=1", "rtsp://10.0.0.7:554/a?b=1"},
        {"rtsp://me:p@s:s@cam/live", "rtsp://me:p%40s:s@cam/live", "rtsp://cam/live"},
        {"http://cam/video?loginuse=me&loginpas=x1&fps=5", "http://cam/video?loginuse=me&loginpas=x1&fps=5",
         "http://cam/video?loginuse=&loginpas=&fps=5"},
        {"rtsp://cam/user=me_password=a_b_channel=1.sdp", "rtsp://cam/user=me_password=a_b_channel=1.sdp",
         "rtsp://cam/user=_password=_channel=1.sdp"},
        {"file:///etc/passwd", "", ""},
        {"concat:rtsp://cam/", "", ""},
        {"rtsp://", "", ""},
        {"/videos/rtsp.mp4", "", ""},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.text);
        const QUrl address = StreamAddress(QLatin1String(row.text));
        EXPECT_EQ(address.toEncoded().toStdString(), row.whole);
        EXPECT_EQ(PublicAddress(address).toStdString(), row.shown);
    }
}

TEST(PlayedFile, BeginsAgainAtItsEnd)
{
    constexpr int kFrames = 5, kFrameTime = 20'000;
    const QTemporaryDir folder;
    for (const QString& name : {u"a.avi"_s, u"a.mp4"_s}) {
        SCOPED_TRACE(name.toStdString());
        const QString path = folder.filePath(name);
        MakeSampleVideo(path, kFrames, kFrameTime);
        const TrelmHandle handle = trelm_device(path);
        EXPECT_EQ(trelm_get_interface(handle)->Model().name, name);
        QElapsedTimer timer;
        timer.start();
        const auto frames = Watched(handle).Frames(12);
        EXPECT_GE(timer.elapsed(), 11 * kFrameTime / 1000 - 5) << "at its own pace";
        for (size_t i = 0; i < std::min<size_t>(frames.size(), 12); ++i) {
            EXPECT_EQ(SampleNumber(frames[i].image), int(i % kFrames)) << i;
            EXPECT_NEAR(double(frames[i].timestamp), double(i * kFrameTime), 1000) << i;
        }
        EXPECT_GE(Watched(handle).Frames(2).size(), 2u) << "started again";
    }
}
