#include "platform/trelm/videofile.h"

#include "base/files.h"
#include "samplevideo.h"
#include "testprogram.h"

#include <QFile>
#include <QPoint>
#include <QProcess>
#include <QSize>
#include <QTemporaryDir>
#include <QtEndian>
#include <cstring>
#include <map>

using namespace Qt::StringLiterals;

namespace {
constexpr int kFrames = 40, kFrameTime = 40'000;
constexpr int64_t kHour = 3'600'000'000;

class Video : public testing::Test {
protected:
    QString Path(const QString& name) const { return folder.filePath(name); }

    // Another program's file, made with these words of ffmpeg.
    QString Make(const QString& arguments, const QString& name)
    {
        const QString path = Path(name);
        const QString line = u"-v error "_s + arguments + u' ' + path;
        EXPECT_EQ(QProcess::execute(u"ffmpeg"_s, line.split(u' ')), 0) << "is the package ffmpeg installed?";
        return path;
    }

    const QTemporaryDir folder;
};
} // namespace

TEST_F(Video, FindsEachFrameExactly)
{
    const QString avi = Path(u"own.avi"_s), mp4 = Path(u"own.mp4"_s);
    MakeSampleVideo(avi, kFrames, kFrameTime);
    MakeSampleVideo(mp4, kFrames, kFrameTime);
    // Frames that need later ones, few that need none, and containers that know their places only roughly.
    const QString x264 = u"-i %1 -c:v libx264 -bf 3 -g 25"_s.arg(avi);
    for (const QString& path : {avi, mp4, Make(x264, u"a.mkv"_s), Make(x264, u"a.mov"_s), Make(x264, u"a.ts"_s)}) {
        SCOPED_TRACE(path.toStdString());
        VideoFile file(path);
        EXPECT_NEAR(double(file.Duration()), kFrames * kFrameTime, kFrameTime);
        EXPECT_NEAR(double(file.FrameTime()), kFrameTime, 10);
        std::vector<int64_t> times;
        while (const auto frame = file.Next()) {
            EXPECT_EQ(SampleNumber(frame->image), int(times.size()));
            EXPECT_NEAR(double(frame->time), double(times.size()) * kFrameTime, 1000);
            times.push_back(frame->time);
        }
        ASSERT_EQ(times.size(), size_t(kFrames));

        for (const int wanted : {39, 0, 17, 16, 24, 25, 38, 5}) {
            file.Seek(times[size_t(wanted)]);
            EXPECT_EQ(SampleNumber(file.Next().value_or(VideoFrame()).image), wanted);
            const auto next = file.Next();
            EXPECT_EQ(next ? SampleNumber(next->image) : kFrames, wanted + 1);
            file.Seek(times[size_t(wanted)] - 1);
            EXPECT_EQ(SampleNumber(file.Next().value_or(VideoFrame()).image), std::max(0, wanted - 1));
        }
        file.Seek(kHour);
        EXPECT_EQ(SampleNumber(file.Next().value_or(VideoFrame()).image), kFrames - 1);
    }
}

TEST_F(Video, KeepsDepthAndColour)
{
    const struct {
        const char* pixels;
        int bitCount;
        std::array<int, 3> blueGreenRed; // of orange, in parts of 255
    } rows[] = {{"yuv420p", 24, {0, 165, 255}},
                {"yuv444p10le", 48, {0, 165, 255}},
                {"bgr0", 24, {0, 165, 255}},
                {"gray", 8, {173, 173, 173}},
                {"gray16le", 16, {173, 173, 173}}};
    for (const auto& row : rows) {
        SCOPED_TRACE(row.pixels);
        const QString path =
            Make(u"-f lavfi -i color=orange:s=50x30:d=0.2 -c:v ffv1 -pix_fmt %1"_s.arg(QLatin1String(row.pixels)),
                 QLatin1String(row.pixels) + u".mkv"_s);
        const PackedDib image = VideoFile(path).Next().value_or(VideoFrame()).image;
        ASSERT_EQ(image.BitCount(), row.bitCount);
        ASSERT_EQ(image.Width(), 50);
        ASSERT_EQ(image.Height(), 30);
        const int channels = row.bitCount >= 24 ? 3 : 1;
        for (const int x : {0, 49})
            for (int channel = 0; channel < channels; ++channel) {
                const int at = x * channels + channel;
                const int sample = row.bitCount / channels > 8
                                       ? reinterpret_cast<const uint16_t*>(image.Row(29))[at] / 257
                                       : image.Row(29)[at];
                EXPECT_NEAR(sample, row.blueGreenRed[size_t(channel)], 4) << x << " " << channel;
            }
    }
}

// Files without a name for their colours are as ffmpeg makes them, also large ones.
TEST_F(Video, GoesByTheColourSpaceThatItNames)
{
    for (const QString& kind :
         {u"yuv444p -vf scale=out_color_matrix=bt601 -s 1280x720"_s,
          u"yuv444p -vf scale=out_color_matrix=bt709 -s 64x48 -colorspace bt709"_s, u"bgr0 -vf setsar=4/3"_s}) {
        SCOPED_TRACE(kind.toStdString());
        const QString orange = u"-y -f lavfi -i color=0xc83c1e:d=0.2 -c:v ffv1 -pix_fmt "_s;
        VideoFile file(Make(orange + kind, u"a.mkv"_s));
        const PackedDib image = file.Next().value_or(VideoFrame()).image;
        for (const auto& [channel, level] : {std::pair(0, 0x1e), {1, 0x3c}, {2, 0xc8}})
            EXPECT_NEAR(image.Row(9)[channel], level, 5);
    }
}

TEST_F(Video, StandsUprightHoweverThePhoneWasHeld)
{
    const struct {
        std::array<int, 4> steps; // where the file leads one to the right, and one down
        QSize size;
        QPoint corner; // that is stored at the top left
    } rows[] = {{{1, 0, 0, 1}, {64, 32}, {4, 4}},
                {{0, -1, 1, 0}, {32, 64}, {4, 60}},
                {{-1, 0, 0, -1}, {64, 32}, {60, 28}},
                {{0, 1, -1, 0}, {32, 64}, {28, 4}}};
    const QString path =
        Make(u"-f lavfi -i color=black:s=64x32:d=0.2,drawbox=c=white:w=8:h=8:t=fill"_s, u"phone.mp4"_s);
    QByteArray file = ReadWholeFile(path);
    const qsizetype track = file.indexOf("tkhd");
    ASSERT_GT(track, 0);
    for (const auto& row : rows) {
        SCOPED_TRACE(testing::PrintToString(row.steps));
        for (const int i : {0, 1, 2, 3}) // of a matrix with three columns
            qToBigEndian(row.steps[size_t(i)] * 0x10000, file.data() + track + 44 + 4 * (i + i / 2));
        ReplaceFile(path, file);
        const PackedDib image = VideoFile(path).Next().value_or(VideoFrame()).image;
        ASSERT_EQ(QSize(image.Width(), image.Height()), row.size);
        for (const int x : {4, row.size.width() - 4})
            for (const int y : {4, row.size.height() - 4})
                EXPECT_EQ(image.Row(y)[x * 3] > 128, QPoint(x, y) == row.corner) << x << " " << y;
    }
}

TEST_F(Video, HasSquarePixels)
{
    const struct {
        const char* aspect; // of a pixel
        QSize size;
    } rows[] = {{"1/1", {72, 40}}, {"16/15", {77, 40}}, {"3/2", {108, 40}}, {"1/2", {72, 80}}};
    for (const auto& row : rows) {
        SCOPED_TRACE(row.aspect);
        const QString scene = u"-f lavfi -i color=white:s=72x40:d=0.2,drawbox=c=black:w=36:h=20:t=fill,setsar=%1 -y"_s;
        const QString path = Make(scene.arg(QLatin1String(row.aspect)), u"a.mkv"_s);
        const PackedDib image = VideoFile(path).Next().value_or(VideoFrame()).image;
        ASSERT_EQ(QSize(image.Width(), image.Height()), row.size);
        const int x = row.size.width() / 2, y = row.size.height() / 2;
        EXPECT_LT(image.Row(y - 4)[(x - 4) * 3], 60);
        EXPECT_GT(image.Row(y - 4)[(x + 4) * 3], 195);
        EXPECT_GT(image.Row(y + 4)[(x - 4) * 3], 195);
    }
}

TEST_F(Video, PlaysWhatIsWhole)
{
    const QString path = Path(u"cut.avi"_s);
    MakeSampleVideo(path, kFrames, kFrameTime);
    const QByteArray whole = ReadWholeFile(path);
    QByteArray damaged = whole.left(whole.size() / 2);
    ReplaceFile(path, damaged);
    VideoFile file(path);
    int last = -1;
    while (const auto frame = file.Next())
        last = SampleNumber(frame->image);
    EXPECT_GT(last, kFrames / 8);
    EXPECT_LT(last, kFrames - 1);
    file.Seek(kHour);
    EXPECT_EQ(SampleNumber(file.Next().value_or(VideoFrame()).image), last);
}

TEST_F(Video, ShowsNothingFalseOfADamagedPicture)
{
    const struct {
        const char *codec, *name;
    } rows[] = {{"mjpeg", "single.avi"}, {"libx264 -bf 0", "moving.mp4"}, {"mpeg4", "old.avi"}};
    for (const auto& row : rows) {
        SCOPED_TRACE(row.codec);
        const QString path = Make(u"-f lavfi -i testsrc2=s=320x240:r=25:d=2 -g 10 -c:v "_s + QLatin1String(row.codec),
                                  QLatin1String(row.name));
        std::map<int64_t, PackedDib> whole;
        for (VideoFile file(path); const auto frame = file.Next();)
            whole[frame->time] = frame->image;
        ASSERT_EQ(whole.size(), 50u);

        QByteArray bytes = ReadWholeFile(path);
        bytes.replace(bytes.size() / 2, 300, QByteArray(300, '\x55')); // so much that every decoder notices
        ReplaceFile(path, bytes);
        size_t count = 0;
        int64_t last = 0;
        for (VideoFile file(path); const auto frame = file.Next(); ++count) {
            ASSERT_TRUE(whole.contains(last = frame->time));
            EXPECT_TRUE(SameImage(frame->image, whole[last])) << last;
        }
        EXPECT_LT(count, whole.size());
        EXPECT_GE(count, whole.size() - 21) << "it goes on with the next picture that stands alone";
        EXPECT_EQ(last, whole.rbegin()->first);
    }
}

TEST_F(Video, RefusesWhatIsNone)
{
    const QString video = Path(u"video.mp4"_s);
    MakeSampleVideo(video, kFrames, kFrameTime);
    const QByteArray whole = ReadWholeFile(Make(u"-i %1 -c copy"_s.arg(video), u"unfragmented.mp4"_s));

    QByteArray huge = ReadWholeFile(Make(u"-i %1 -c:v rawvideo"_s.arg(video), u"raw.avi"_s));
    const int32_t size[] = {60000, 60000};
    std::memcpy(huge.data() + huge.indexOf("strf") + 12, size, sizeof(size));

    const struct {
        const char* what;
        QByteArray bytes;
        const char* failure;
    } rows[] = {{"cut before its table", whole.left(whole.size() / 2), "ids_novideo"},
                {"no video", "nothing of the kind", "ids_novideo"},
                {"a list of other files", "ffconcat version 1.0\nfile video.mp4\n", "ids_novideo"},
                {"a list for the network", "#EXTM3U\n#EXTINF:1,\nvideo.mp4\n#EXT-X-ENDLIST\n", "ids_novideo"},
                {"impossibly large", huge, "ids_videodamaged"}};
    for (const auto& row : rows) {
        SCOPED_TRACE(row.what);
        const QString path = Path(u"bad.avi"_s);
        ReplaceFile(path, row.bytes);
        EXPECT_EQ(FailureKeyOf([&] { VideoFile file(path); }), row.failure);
    }
}
