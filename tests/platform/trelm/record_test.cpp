#include "base/files.h"
#include "files/formats/ser.h"
#include "platform/glossan/glossan.h"
#include "platform/sarnix/framestills.h"
#include "platform/trelm/recording.h"
#include "platform/trelm/videofile.h"
#include "scriptedcamera.h"
#include "smalldisk.h"
#include "sourcepath.h"
#include "testprogram.h"
#include "waituntil.h"

#include <QDir>
#include <QFile>
#include <QProcess>
#include <QTemporaryDir>
#include <QtEndian>
#include <future>
#include <sys/syscall.h>
#include <unistd.h>

using namespace Qt::StringLiterals;

// Comes before the C library's. Through it a test throws what no part of the program throws by itself, and holds up the
// disk.
static std::atomic<bool> isDiskThrowing = false, isDiskStalled = false;
extern "C" int fallocate(int file, int mode, off_t from, off_t count)
{
    isDiskStalled.wait(true);
    if (isDiskThrowing) throw std::runtime_error("a library's own exception");
    return int(syscall(SYS_fallocate, file, mode, from, count));
}

namespace {
constexpr int kWidth = 64, kHeight = 48;

// Red, green and blue as fractions of 255: the top half in the given colour, the lower half black.
PackedDib FlatPicture(int bitCount, std::array<int, 3> rgb)
{
    PackedDib image(kWidth, kHeight, bitCount);
    const int channels = bitCount == 32 ? 4 : bitCount >= 24 ? 3 : 1;
    const int up = bitCount / channels - 8;
    uint8_t* bits = image.EditBits();
    std::fill_n(bits, image.Stride() * kHeight, 0);
    for (int y = kHeight / 2; y < kHeight; ++y) // stored from the bottom
        for (int i = 0; i < kWidth * channels; ++i) {
            const int sample = i % channels == 3 ? 0 : rgb[size_t(2 - i % channels)];
            if (up > 0)
                reinterpret_cast<uint16_t*>(bits + y * image.Stride())[i] = uint16_t(sample << up);
            else
                bits[y * image.Stride() + i] = uint8_t(sample);
        }
    return image;
}

// Also gives what its sensor has read for each frame.
class RawCamera : public ScriptedCamera, public CameraPart, public IFrameStills {
public:
    std::vector<CameraPart*> Parts() override { return {this}; }
    void SendFrameStills(const void* user, CaptureFormat format, Receiver receiver) override
    {
        EXPECT_EQ(format, CaptureFormat::Raw);
        receivers[user] = std::move(receiver);
        if (!receivers[user]) receivers.erase(user);
    }
    void SendBoth(const CameraFrame& raw, const PackedDib& frame)
    {
        for (const auto& [user, receive] : std::map(receivers))
            receive(raw);
        Send(frame, raw.timestamp);
    }
    std::map<const void*, Receiver> receivers;
};

QByteArray Output(const QString& program, const QStringList& arguments)
{
    QProcess process;
    process.start(program, arguments);
    EXPECT_TRUE(process.waitForFinished(100'000)) << "is the package ffmpeg installed?";
    EXPECT_EQ(process.exitCode(), 0) << process.readAllStandardError().constData();
    return process.readAllStandardOutput();
}

// What ffprobe says about the video, such as "nb_read_frames".
QString Probe(const QString& path, const QString& entry)
{
    return QString::fromUtf8(Output(u"ffprobe"_s, {u"-v"_s, u"error"_s, u"-count_frames"_s, u"-show_entries"_s,
                                                   u"stream="_s + entry, u"-of"_s, u"csv=p=0"_s, path}))
        .trimmed();
}

// What the beginning and the index of a file say, as a player has it before the first frame.
QByteArray ProbeHeader(const QString& path, const QString& entries)
{
    return Output(u"ffprobe"_s,
                  {u"-v"_s, u"error"_s, u"-show_entries"_s, entries, u"-of"_s, u"default=nw=1:nk=1"_s, path})
        .simplified();
}

class Record : public testing::Test {
protected:
    void SetUp() override
    {
        glossan_init(SourcePath("lang"), u"en"_s);
        trelm_start(handle, {.recordEnded = [this](const RecordStatus& status) { ended.set_value(status); }});
    }
    QString Path(const QString& name) const { return folder.filePath(name); }

    RecordStatus Stop()
    {
        trelm_stop_record(handle);
        return Ended();
    }

    // The state in which a recording has ended.
    RecordStatus Ended()
    {
        auto status = ended.get_future();
        if (status.wait_for(std::chrono::seconds(100)) != std::future_status::ready) return {.path = u"never"_s};
        ended = {};
        return status.get();
    }

    const QTemporaryDir folder;
    std::promise<RecordStatus> ended;
    const std::shared_ptr<ScriptedCamera> camera = std::make_shared<ScriptedCamera>();
    const TrelmHandle handle = trelm_device(camera);
};
} // namespace

// 20 frames a second, and from the middle 5: every frame is there, upright, in its colour and at its time.
TEST_F(Record, PlaysInAnotherProgram)
{
    const struct {
        const char* name;
        int bitCount;
    } rows[] = {{"color.mp4", 24}, {"gray.mp4", 8},  {"deep.mp4", 36},
                {"color.avi", 32}, {"deep.avi", 12}, {"color.ser", 24}};
    const std::array<int, 3> colors[] = {{250, 20, 20}, {20, 200, 40}, {30, 60, 230}, {128, 128, 128}};
    for (const auto& row : rows) {
        SCOPED_TRACE(row.name);
        const QString path = Path(QLatin1String(row.name));
        trelm_record_astro(handle, path, 0, 0);
        const bool gray = row.bitCount < 24;
        QList<double> times;
        for (int i = 0; i < 20; ++i) {
            times << (i < 10 ? i * 0.05 : 0.5 + (i - 10) * 0.2);
            const int level = 10 * i;
            camera->Send(FlatPicture(row.bitCount, gray ? std::array{level, level, level} : colors[i % 4]),
                         5'000'000 + uint64_t(times.back() * 1e6));
        }
        const RecordStatus status = Stop();
        EXPECT_FALSE(status.running);
        EXPECT_EQ(status.error, QString());
        EXPECT_EQ(status.frames, 20);
        EXPECT_EQ(status.bytes, QFile(path).size());

        const auto found = Output(u"ffprobe"_s, {u"-v"_s, u"error"_s, u"-show_entries"_s, u"frame=pts_time"_s, u"-of"_s,
                                                 u"csv=p=0"_s, path})
                               .replace(",", "")
                               .simplified()
                               .split(' ');
        ASSERT_EQ(found.size(), 20);
        if (!path.endsWith(u".ser"_s)) { // its times are for those who look for them
            EXPECT_NEAR(found[19].toDouble(), times[19], 0.001);
        }
        for (int i = 0; i < 20 && path.endsWith(u".mp4"_s); ++i)
            EXPECT_NEAR(found[i].toDouble(), times[i], 0.001);

        const QByteArray pixels = Output(u"ffmpeg"_s, {u"-v"_s, u"error"_s, u"-i"_s, path, u"-vsync"_s, u"0"_s, u"-f"_s,
                                                       u"rawvideo"_s, u"-pix_fmt"_s, u"rgb24"_s, u"-"_s});
        ASSERT_EQ(pixels.size(), 20 * kWidth * kHeight * 3);
        for (int i = 0; i < 20; ++i)
            for (int channel = 0; channel < 3; ++channel) {
                const auto at = [&](int y) {
                    return uint8_t(pixels[((i * kHeight + y) * kWidth + kWidth / 2) * 3 + channel]);
                };
                EXPECT_NEAR(at(kHeight / 4), gray ? 10 * i : colors[i % 4][size_t(channel)], 8) << i << " " << channel;
                EXPECT_NEAR(at(kHeight * 3 / 4), 0, 8) << i << " " << channel;
            }
    }
}

// As a time-lapse makes them: each picture upright and unchanged, at exactly the rate that was asked for.
TEST_F(Record, UncompressedAviKeepsThePictures)
{
    for (const int bitCount : {24, 32, 36}) {
        SCOPED_TRACE(bitCount);
        const QString path = Path(QString::number(bitCount) + u".avi"_s);
        Recording recording(path, {.frameRate = 30, .constantRate = true, .quality = 0}, {}, {});
        for (int i = 0; i < 3; ++i)
            EXPECT_TRUE(recording.Add({.image = FlatPicture(bitCount, {250, 20 + i, 7}), .timestamp = uint64_t(i)}));
        recording.Stop();
        EXPECT_EQ(Probe(path, u"r_frame_rate"_s), u"30/1"_s);
        const QByteArray pixels = Output(u"ffmpeg"_s, {u"-v"_s, u"error"_s, u"-i"_s, path, u"-f"_s, u"rawvideo"_s,
                                                       u"-pix_fmt"_s, u"rgb24"_s, u"-"_s});
        ASSERT_EQ(pixels.size(), 3 * kWidth * kHeight * 3);
        EXPECT_EQ(pixels.first(3), QByteArray("\xFA\x14\x07", 3));
        EXPECT_EQ(pixels.last(3), QByteArray(3, '\0'));
    }
}

// Uncompressed as long as disks keep up with that.
TEST_F(Record, AviForMeasuringLosesLittle)
{
    for (const auto& [frameRate, lost] : {std::pair(30., 0), {30'000., 4}}) {
        SCOPED_TRACE(frameRate);
        const QString path = Path(QString::number(frameRate) + u".avi"_s);
        Recording recording(path, {.frameRate = frameRate, .options = {.isForData = true}}, {}, {});
        PackedDib detail = FlatPicture(8, {90, 90, 90});
        for (int64_t i = 0; i < detail.Stride() * kHeight; ++i)
            detail.EditBits()[i] = uint8_t(100 + i * 7919 % 31);
        recording.Add({.image = detail});
        recording.Stop();
        const QByteArray pixels = Output(u"ffmpeg"_s, {u"-v"_s, u"error"_s, u"-i"_s, path, u"-f"_s, u"rawvideo"_s,
                                                       u"-pix_fmt"_s, u"gray"_s, u"-"_s});
        ASSERT_EQ(pixels.size(), kWidth * kHeight);
        for (int y = 0; y < kHeight; ++y)
            for (int x = 0; x < kWidth; ++x)
                ASSERT_NEAR(uint8_t(pixels[y * kWidth + x]), detail.Row(y)[x], lost) << x << ' ' << y;
    }
}

TEST_F(Record, TellsWhatThePlayerHasToKnow)
{
    for (const QString& type : {u".avi"_s, u".mp4"_s})
        for (const double sensorRatio : {1., 2.5})
            for (const bool hasText : {false, true}) {
                SCOPED_TRACE(testing::Message() << type.toStdString() << ' ' << sensorRatio << ' ' << hasText);
                const QString path = Path(QString::number(sensorRatio) + QString::number(hasText) + type);
                const RecordOptions options{.sensorRatio = sensorRatio, .hasText = hasText};
                Recording recording(path, {.frameRate = 30, .options = options}, {}, {});
                for (int i = 0; i < 3; ++i)
                    recording.Add({.image = FlatPicture(24, {250, 20, 7}), .timestamp = uint64_t(i) * 33'333});
                recording.Stop();
                VideoFile video(path);
                const auto frame = video.Next(), second = video.Next();
                ASSERT_TRUE(frame && second);
                EXPECT_EQ(frame->sensorRatio, sensorRatio);
                EXPECT_EQ(frame->hasText, hasText);
                const QDateTime now = QDateTime::currentDateTime();
                EXPECT_TRUE(frame->taken <= now && frame->taken > now.addSecs(-60))
                    << frame->taken.toString().toStdString();
                EXPECT_EQ(frame->taken.msecsTo(second->taken), 33);
            }
}

TEST_F(Record, SerKeepsEveryBit)
{
    for (const int bitCount : {8, 12, 16, 24, 36, 48}) {
        SCOPED_TRACE(bitCount);
        const QString path = Path(QString::number(bitCount) + u".SER"_s);
        trelm_record_astro(handle, path, 0, 0);
        std::vector<PackedDib> sent;
        for (int i = 0; i < 5; ++i) {
            PackedDib image(33, 7, bitCount); // rows with padding
            const int max = SampleMax(bitCount);
            uint8_t* bits = image.EditBits();
            for (int64_t at = 0; at < image.Stride() * 7 / 2; ++at)
                reinterpret_cast<uint16_t*>(bits)[at] = uint16_t((at * 7919 + i) & (max > 255 ? max : 0xFFFF));
            sent.push_back(image);
            camera->Send(image, 1000 + uint64_t(i) * 40'000);
        }
        Stop();
        SerReader reader(path);
        ASSERT_EQ(reader.Header().frameCount, 5);
        EXPECT_NEAR(reader.Header().frameRate, 25, 1e-6);
        EXPECT_EQ(reader.Header().instrument, u"Scripted"_s);
        EXPECT_LT(std::abs(reader.Header().time.secsTo(QDateTime::currentDateTime())), 60);
        for (int i = 0; i < 5; ++i)
            EXPECT_TRUE(SameImage(reader.ReadFrame(i), sent[size_t(i)])) << i;
    }
}

// As other programs read it: the sensor's numbers, one for each pixel, and where its colour filters are.
TEST_F(Record, RawSerHoldsWhatTheSensorRead)
{
    const struct {
        const char* what;
        int bitCount;
        std::optional<MosaicPattern> mosaic;
        int colors;
    } rows[] = {{"grey", 16, {}, 0},
                {"color", 12, MosaicPattern::Rggb, 8},
                {"flipped", 8, MosaicPattern::Bggr, 11},
                {"complementary", 16, MosaicPattern::Myyc, 19}};
    for (const auto& row : rows) {
        SCOPED_TRACE(row.what);
        const auto rawCamera = std::make_shared<RawCamera>();
        const TrelmHandle stream = trelm_device(rawCamera);
        trelm_start(stream, {});
        const QString path = Path(QLatin1String(row.what) + u".ser"_s);
        trelm_record_astro(stream, path, 0, 3, {.raw = true});
        for (int i = 0; i < 5; ++i)
            rawCamera->SendBoth({.image = FlatPicture(row.bitCount, {50 + i, 50 + i, 50 + i}),
                                 .timestamp = uint64_t(i) * 40'000,
                                 .mosaic = row.mosaic},
                                FlatPicture(24, {255, 255, 255}));
        EXPECT_TRUE(rawCamera->receivers.empty()) << "the camera goes on making them";
        trelm_stop_record(stream)->Stop();
        EXPECT_EQ(trelm_get_record(stream).error, QString());

        const SerHeader header = SerReader(path).Header();
        EXPECT_EQ(std::tuple(header.colorId, header.depth, header.frameCount), std::tuple(row.colors, row.bitCount, 3));
        const QByteArray samples = ReadWholeFile(path).mid(178);
        const int bytes = row.bitCount > 8 ? 2 : 1, last = 2 * kWidth * kHeight * bytes;
        const int sample = bytes == 1 ? uint8_t(samples[last]) : qFromLittleEndian<uint16_t>(samples.data() + last);
        EXPECT_EQ(sample, 52 << (row.bitCount - 8));

        trelm_record_astro(stream, Path(QLatin1String(row.what) + u" frames.ser"_s), 0, 0);
        rawCamera->SendBoth({.image = FlatPicture(8, {1, 1, 1})}, FlatPicture(24, {255, 255, 255}));
        trelm_stop_record(stream)->Stop();
        EXPECT_EQ(SerReader(Path(QLatin1String(row.what) + u" frames.ser"_s)).Header().channels, 3);
    }
}

TEST_F(Record, EndsByItself)
{
    const struct {
        const char* what;
        int seconds, frames, expected;
        std::function<void()> trouble; // after 30 frames
        const char* error;
    } rows[] = {
        {"after some frames", 0, 7, 7, {}, ""},
        {"after some time", 2, 0, 20, {}, ""},
        {"the camera is lost", 0, 0, 30, [&] { camera->Send({CameraEvent::Lost}); }, "ids_recordlost"},
        {"other size", 0, 0, 30, [&] { camera->Send(PackedDib(8, 8, 24), 3'000'000); }, "ids_recordsize"},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.what);
        const QString path = Path(QLatin1String(row.what) + u".mp4"_s);
        trelm_record_astro(handle, path, row.seconds, row.frames);
        for (int i = 0; i < 30; ++i)
            camera->Send(FlatPicture(24, {i, i, i}), uint64_t(i) * 100'000);
        if (row.trouble) row.trouble();
        const RecordStatus status = Ended();
        EXPECT_FALSE(status.running);
        EXPECT_EQ(status.frames, row.expected);
        EXPECT_EQ(status.error, *row.error ? glossan_string(row.error) : QString());
        EXPECT_EQ(Probe(path, u"nb_read_frames"_s), QString::number(row.expected));
    }
}

TEST_F(Record, TellsWhatItHasTakenBeforeTheCodecWritesIt)
{
    trelm_record_astro(handle, Path(u"a.mp4"_s), 0, 0);
    for (int i = 0; i < 3; ++i)
        camera->Send(FlatPicture(24, {i, i, i}), uint64_t(i) * 100'000);
    EXPECT_EQ(trelm_get_record(handle).taken, 3);
    EXPECT_TRUE(WaitUntil([&] { return trelm_get_record(handle).seconds > 0.3; })) << "no time between frames";
}

TEST_F(Record, BeginsWithTheSizeThatWasJustChosen)
{
    for (const auto& [what, before, after, frames] :
         {std::tuple("one was under way", 1, 3, 3), {"the camera keeps to its size", 6, 0, 2}}) {
        SCOPED_TRACE(what);
        trelm_record_astro(handle, Path(QLatin1String(what) + u".ser"_s), 0, 0, {.size = {kWidth, kHeight}});
        for (int i = 0; i < before + after; ++i)
            camera->Send(i < before ? PackedDib(8, 8, 24) : FlatPicture(24, {i, i, i}), uint64_t(i) * 100'000);
        const RecordStatus status = Stop();
        EXPECT_EQ(status.frames, frames);
        EXPECT_EQ(status.error, QString());
    }
}

// As when the user has a grey camera's video coloured.
TEST_F(Record, GoesOnInColorWhereTheFileCan)
{
    for (const auto& [name, frames, error] :
         {std::tuple("a.mp4", 2, ""), {"a.avi", 2, ""}, {"a.ser", 1, "ids_recorddepth"}}) {
        SCOPED_TRACE(name);
        Recording recording(Path(QLatin1String(name)), {}, {}, {});
        for (uint64_t i = 0; i < 2; ++i)
            recording.Add({.image = FlatPicture(i ? 24 : 8, {90, 90, 90}), .timestamp = i * 100'000});
        recording.Stop();
        EXPECT_EQ(recording.Status().frames, frames);
        EXPECT_EQ(recording.Status().error, *error ? glossan_string(error) : QString());
        EXPECT_EQ(Probe(Path(QLatin1String(name)), u"nb_read_frames"_s), QString::number(frames));
    }
}

TEST_F(Record, FullDiskLeavesAWholeFile)
{
    for (const char* name : {"full.mp4", "full.avi", "full.ser"}) {
        SCOPED_TRACE(name);
        const QString path = Path(QLatin1String(name));
        std::optional<SmallDisk> disk(2'000'000);
        trelm_record_astro(handle, path, 0, 0);
        PackedDib noise(320, 240, 24); // so that no codec makes it small
        uint32_t random = 1;
        for (uint64_t i = 0; i < 200; ++i) {
            uint8_t* bits = noise.EditBits();
            for (int64_t at = 0; at < noise.Stride() * 240; ++at)
                bits[at] = uint8_t((random = random * 1664525 + 1013904223) >> 24);
            camera->Send(noise, i * 40'000);
        }
        const RecordStatus status = Ended();
        disk.reset();
        EXPECT_EQ(status.error, glossan_string("ids_recorddiskfull"));
        EXPECT_GT(status.frames, 5);
        EXPECT_EQ(Probe(path, u"nb_read_frames"_s), QString::number(status.frames));
        if (path.endsWith(u".ser"_s)) {
            EXPECT_NEAR(SerReader(path).Header().frameRate, 25, 1e-6);
        }
    }
}

TEST_F(Record, SlowDiskLosesFramesOfTheRecordingOnly)
{
    const QString path = Path(u"slow.mp4"_s);
    Recording recording(path, {}, {.queueBytes = 1}, {});
    const PackedDib image(2000, 1000, 24);
    isDiskStalled = true;
    for (uint64_t i = 0; i < 1000; ++i)
        recording.Add({.image = image, .timestamp = i * 1000}); // would never return if it waited
    isDiskStalled = false;
    isDiskStalled.notify_all();
    recording.Stop();
    const RecordStatus status = recording.Status();
    EXPECT_GT(status.dropped, 0);
    EXPECT_EQ(status.frames + status.dropped, 1000);
    EXPECT_EQ(Probe(path, u"nb_read_frames"_s), QString::number(status.frames));
}

// A disk that stalls holds up only the recording: whoever starts it isn't the one who makes the file.
TEST_F(Record, EndsWhenItsFileCannotBeMade)
{
    QFile existing(Path(u"old.mp4"_s));
    ASSERT_TRUE(existing.open(QIODevice::WriteOnly));
    existing.write("precious");
    existing.close();
    for (const auto& [path, error] : {std::pair(existing.fileName(), glossan_string("ids_recordexists")),
                                      {Path(u"missing/new.mp4"_s), u"No such file or directory (0x00000002)"_s}}) {
        trelm_record_astro(handle, path, 0, 0);
        EXPECT_EQ(Ended().error.toStdString(), error.toStdString());
    }
    EXPECT_EQ(existing.size(), 8);
}

TEST_F(Record, TellsWhenItsFileIsGone)
{
    for (const QString& name : {u"gone/a.mp4"_s, u"gone/a.avi"_s, u"gone/a.ser"_s}) {
        SCOPED_TRACE(qPrintable(name));
        ASSERT_TRUE(QDir(folder.path()).mkdir(u"gone"_s));
        trelm_record_astro(handle, Path(name), 0, 0);
        for (int i = 0; i < 3; ++i)
            camera->Send(FlatPicture(24, {i, i, i}), uint64_t(i) * 100'000);
        ASSERT_TRUE(WaitUntil([&] { return QFile::exists(Path(name)); }));
        ASSERT_TRUE(QDir(Path(u"gone"_s)).removeRecursively());
        const RecordStatus status = Stop();
        EXPECT_EQ(status.error, glossan_string("ids_recordgone"));
        EXPECT_EQ(status.frames, 0);
    }
}

TEST_F(Record, NoExceptionEndsTheProgram)
{
    isDiskThrowing = true;
    for (const QString& name : {u"odd.mp4"_s, u"odd.ser"_s}) {
        trelm_record_astro(handle, Path(name), 0, 0);
        camera->Send(FlatPicture(24, {1, 2, 3}), 0);
        EXPECT_EQ(Ended().error, glossan_string("ids_errgeneric")) << qPrintable(name);
    }
    isDiskThrowing = false;
}

TEST_F(Record, RefusesWhatItCannotDo)
{
    const auto begin = [&](const QString& path) {
        return FailureKeyOf([&] { trelm_record_astro(handle, path, 0, 0); });
    };
    EXPECT_EQ(begin(Path(u"new.mov"_s)), "ids_recordformat");
    EXPECT_EQ(begin(Path(u"new.mp4"_s)), "nothing failed");
    EXPECT_EQ(begin(Path(u"second.mp4"_s)), "ids_recordbusy");
    trelm_stop(handle);
    EXPECT_EQ(Ended().error, glossan_string("ids_recordempty"));
    EXPECT_FALSE(QFile::exists(Path(u"new.mp4"_s))) << "it would be empty";
    EXPECT_EQ(begin(Path(u"third.mp4"_s)), "ids_recordbusy");
}

// The program's exit: whoever holds the stream lets it go.
TEST_F(Record, StreamThatGoesClosesItsFile)
{
    const QString path = Path(u"exit.mp4"_s);
    auto other = trelm_device(camera);
    trelm_stop(handle);
    trelm_start(other, {});
    trelm_record_astro(other, path, 0, 0);
    for (uint64_t i = 0; i < 10; ++i)
        camera->Send(FlatPicture(24, {90, 90, 90}), i * 50'000);
    other.reset();
    EXPECT_EQ(Probe(path, u"nb_read_frames"_s), u"10"_s);
}

// In the middle of it, too: players that know no fragments go by the index.
TEST_F(Record, Mp4KnowsItsLengthAndFrames)
{
    for (const Mp4Codec codec : {Mp4Codec::H264, Mp4Codec::H265}) {
        SCOPED_TRACE(int(codec));
        const QString path = Path(QString::number(int(codec)) + u".mp4"_s);
        Recording recording(path, {.options = {.mp4 = {codec}}}, {}, {});
        for (int i = 0; i < 150; ++i)
            recording.Add({.image = FlatPicture(24, {i, i, i}), .timestamp = uint64_t(i) * 100'000});
        recording.Stop();
        EXPECT_EQ(recording.Status().error, QString());
        EXPECT_EQ(ProbeHeader(path, u"stream=nb_frames:format=duration"_s), "150 15.000000");
        const QByteArray late =
            Output(u"ffmpeg"_s, {u"-v"_s, u"error"_s, u"-ss"_s, u"12"_s, u"-i"_s, path, u"-frames:v"_s, u"1"_s, u"-f"_s,
                                 u"rawvideo"_s, u"-pix_fmt"_s, u"gray"_s, u"-"_s});
        ASSERT_EQ(late.size(), kWidth * kHeight);
        EXPECT_NEAR(uint8_t(late[0]), 120, 3);
    }
}

// What is on the disk while a recording runs is what a killed program leaves.
TEST_F(Record, CanBePlayedBeforeItIsClosed)
{
    for (const QString& name : {u"killed.mp4"_s, u"killed.ser"_s, u"killed.avi"_s}) {
        SCOPED_TRACE(qPrintable(name));
        trelm_record_astro(handle, Path(name), 0, 0);
        for (int i = 0; i < 200; ++i)
            camera->Send(FlatPicture(24, {i, 20, 20}), uint64_t(i) * 100'000);
        const int written = name.endsWith(u".ser"_s) ? 200 : 130; // a codec holds some frames back
        ASSERT_TRUE(WaitUntil([&] { return trelm_get_record(handle).frames >= written; }));
        const QString copy = Path(u"copy-"_s + name);
        ASSERT_TRUE(QFile::copy(Path(name), copy));
        EXPECT_GE(Probe(copy, u"nb_read_frames"_s).toInt(), written - 11) << "all but the last second";
        Stop();

        if (!name.endsWith(u".mp4"_s)) continue;
        QFile whole(Path(name)), running(copy); // it also may be killed when the index is there and the head is old
        ASSERT_TRUE(whole.open(QIODevice::ReadWrite) && running.open(QIODevice::ReadOnly));
        whole.write(running.read(64));
        whole.close();
        EXPECT_EQ(Probe(Path(name), u"nb_read_frames"_s), u"200"_s);
    }
}
