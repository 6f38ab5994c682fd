/*
 * Queues numbered pictures for SaveQueue, whose writers save them in the background, and checks
 * names, contents and counts of what arrives on disk. The Shots helper gives each test a folder
 * and makes the ShotSeries under which pictures are queued; progress is counted per series.
 * Destroying the queue writes what still waits, so several tests keep it in an inner block and
 * read the folder after it. Others need the queue alive for its counts and poll these instead.
 */
#include "capture/record/savequeue.h"

#include "base/files.h"
#include "capture/record/shottarget.h"
#include "files/formats/imagefile.h"
#include "platform/quandril/tiffstructure.h"
#include "testprogram.h"
#include "timezone.h"
#include "view/fakeshell.h"
#include "waituntil.h"

#include <QDir>
#include <QTimeZone>
#include <sys/stat.h>
#include <tiff.h>

using namespace Qt::StringLiterals;

namespace {

struct Shots {
    // The order of these members matters: shell is built from astronomy, and folder from shell.
    bool astronomy = false;
    FakeShell shell{astronomy};
    QDir folder{shell.Folder() + u"/shots"_s};

    // Two calls give two series that know nothing of each other but write into the same folder.
    std::shared_ptr<ShotSeries> Series(int nameFormat, const QString& extension = u"png"_s)
    {
        Naming naming = shell.GetNaming();
        naming.automatic.nameFormat = nameFormat;
        naming.automatic.imageExtension = extension;
        return std::make_shared<ShotSeries>(ShotSeries{.naming = naming, .folder = folder.path()});
    }
    QStringList Files() const { return folder.entryList(QDir::Files, QDir::Name); }
};

// With kNumbered the files are called 0001.png, 0002.png and so on; with kSeconds the name is the
// time of the shot, as in 260606123456.png.
constexpr int kNumbered = 6, kSeconds = 0;

// A picture that tells which one it is.
PackedDib NumberedPicture(int number)
{
    PackedDib image(40, 30, 16);
    auto* pixels = reinterpret_cast<uint16_t*>(image.EditBits());
    // Stride is in bytes and a pixel has two, hence the half; the fill covers the padding of the
    // 30 rows as well.
    std::fill_n(pixels, image.Stride() / 2 * 30, uint16_t(number));
    return image;
}

// Takes the number from the first pixel and demands that the whole picture equals one made of that
// number, so a file that is cut short or mixed from two shots fails here.
int NumberIn(const QString& path)
{
    const PackedDib image = OpenImageFile(path).image;
    EXPECT_TRUE(SameImage(image, NumberedPicture(*reinterpret_cast<const uint16_t*>(image.Bits()))))
        << qPrintable(path);
    return *reinterpret_cast<const uint16_t*>(image.Bits());
}

} // namespace

TEST(SaveQueue, LosesNothingAndKeepsTheOrder)
{
    constexpr int kShots = 1000, kRoom = 4 + 3;
    Shots shots;
    shots.folder.mkpath(u"."_s);
    EXPECT_TRUE(ReserveFile(shots.folder.filePath(u"0005.png"_s))) << "somebody else's";
    {
        SaveQueue queue([] { return 0; }, 3); // memory is short: four wait, three are being written
        const auto series = shots.Series(kNumbered);
        for (int number = 1; number <= kShots; ++number)
            while (!queue.EnqueueCapture({series, NumberedPicture(number), {}, QDateTime::currentDateTime()})) {
                // A refusal loses nothing, as the loop offers the same number again until there is
                // room. A series may then have at most 4 + 3 = 7 pictures outstanding.
                EXPECT_LE(queue.GetCounts(*series).waiting, kRoom);
                std::this_thread::yield();
            }
    } // what waits is written
    const QStringList files = shots.Files();
    ASSERT_EQ(files.size(), kShots + 1);
    EXPECT_EQ(QFileInfo(shots.folder.filePath(u"0005.png"_s)).size(), 0) << "not written over";
    int number = 0;
    for (const QString& file : files) {
        // Picture 4 is in 0004.png and picture 5 in 0006.png, since the taken name is passed over.
        // The other files in order of name must therefore give 1 to 1000 without a gap.
        if (file == u"0005.png"_s) continue;
        EXPECT_EQ(NumberIn(shots.folder.filePath(file)), ++number);
    }
}

TEST(SaveQueue, HoldsAnyNumberWhileMemoryIsPlentiful)
{
    constexpr int64_t kGiB = 1 << 30;
    // From 1 GiB of free memory the number waiting does not matter; one byte less, and a fourth
    // picture may still join three, but a fifth may not join four.
    EXPECT_TRUE(CanQueueCapture(kGiB, 100'000));
    EXPECT_TRUE(CanQueueCapture(kGiB - 1, 3));
    EXPECT_FALSE(CanQueueCapture(kGiB - 1, 4));
    // 16 << 20 is 16 MiB, a number that the same memory counted in megabytes would hardly reach.
    EXPECT_GT(AvailableMemory(), 16 << 20) << "in bytes";
}

TEST(SaveQueue, ShotsOfOneMomentGetNamesOfTheirOwn)
{
    Shots shots;
    const QDateTime taken(QDate(2026, 6, 6), QTime(12, 34, 56));
    {
        SaveQueue queue;
        for (const auto& series : {shots.Series(kSeconds), shots.Series(kSeconds)}) // the second knows not of the first
            for (int number = 0; number < 2; ++number)
                EXPECT_TRUE(queue.EnqueueCapture({series, NumberedPicture(number), {}, taken}));
    }
    // The first shot has the bare time as its name, and the three after it take the next free
    // suffix, across both series.
    EXPECT_EQ(shots.Files(), QStringList({u"260606123456.png"_s, u"260606123456v001.png"_s, u"260606123456v002.png"_s,
                                          u"260606123456v003.png"_s}));
}

TEST(SaveQueue, NamesGoOnWhenSummerTimeEnds)
{
    const TimeZone berlin("Europe/Berlin");
    Shots shots;
    const auto series = shots.Series(kSeconds);
    series->utcOffset = 2 * 3600;
    // 00:30 UTC with the fixed offset of two hours is 02:30. The second shot, at 01:15 UTC,
    // becomes 03:15, although clocks in Berlin went back at 01:00 UTC and show 02:15. Names made
    // from the local clock would run backwards here.
    const QDateTime first(QDate(2026, 10, 25), QTime(0, 30), QTimeZone::utc()); // half an hour before
    {
        SaveQueue queue;
        for (const int minutes : {0, 45})
            EXPECT_TRUE(
                queue.EnqueueCapture({series, NumberedPicture(1), {}, first.addSecs(minutes * 60).toLocalTime()}));
    }
    EXPECT_EQ(shots.Files(), QStringList({u"261025023000.png"_s, u"261025031500.png"_s}));
}

TEST(SaveQueue, TiffFilesTellOtherProgramsTheScale)
{
    Shots shots;
    const auto series = shots.Series(kNumbered, u"tif"_s);
    series->writeScale = [](double, const QString&) { return QByteArray(); };
    // The temporary queue is destroyed at the end of each statement, so the file for dpi 0 is
    // written before the one for 300 is queued, and the names sort in that order.
    for (const int dpi : {0, 300})
        EXPECT_TRUE(SaveQueue().EnqueueCapture({.series = series,
                                                .image = NumberedPicture(1),
                                                .taken = QDateTime::currentDateTime(),
                                                .scale = 3'995'500,
                                                .options = {.dpi = dpi}}));
    const auto resolution = [&](const QString& name) {
        return TiffStructure(ReadWholeFile(shots.folder.filePath(name))).First().Number(TIFFTAG_XRESOLUTION);
    };
    ASSERT_EQ(shots.Files().size(), 2);
    // Without a dpi the tag follows the scale: 3'995'500 divided by a million is 3.9955.
    EXPECT_NEAR(resolution(shots.Files()[0]), 3.9955, 1e-5);
    // A dpi that is set wins over the scale: 300 / 2.54 = 118.11 pixels per centimetre.
    EXPECT_NEAR(resolution(shots.Files()[1]), 118.11, 1e-5) << "as the user wants it";
}

TEST(SaveQueue, TellsWhatFailsAndGoesOn)
{
    Shots shots;
    const auto series = shots.Series(kNumbered), unknown = shots.Series(kNumbered, u"xyz"_s);
    SaveQueue queue;
    for (const auto& each : {unknown, series})
        EXPECT_TRUE(queue.EnqueueCapture({each, NumberedPicture(7), {}, QDateTime::currentDateTime()}));
    // The counts are read from the queue, so it has to stay alive, and the test waits here until
    // neither series has a shot outstanding.
    while (queue.GetCounts(*unknown).waiting + queue.GetCounts(*series).waiting > 0)
        std::this_thread::yield();
    EXPECT_EQ(queue.GetCounts(*unknown).failedInRow, 1);
    EXPECT_EQ(queue.GetCounts(*series).saved, 1);
    EXPECT_EQ(shots.shell.failures, QStringList(u"ids_unsupportformat"_s));
    // The good shot is number 2 because the failed one, queued before it, had used number 1.
    EXPECT_EQ(shots.Files(), QStringList(u"0002.png"_s)) << "no empty file stays behind";
}

TEST(SaveQueue, ASilentDiskHoldsUpOnlyItsOwnFolder)
{
    Shots shots;
    const auto silent = shots.Series(kNumbered), other = shots.Series(kNumbered);
    silent->folder = shots.shell.Folder() + u"/silent"_s;
    silent->timestampFile = true;
    const QString fifo = silent->folder + u"/timestamp.txt"_s; // opening it takes until somebody reads
    ASSERT_TRUE(QDir().mkpath(silent->folder));
    ASSERT_EQ(mkfifo(qPrintable(fifo), 0600), 0);
    // With two writers and the silent shots queued first, the other series gets through only if
    // the silent folder cannot occupy both.
    SaveQueue queue(AvailableMemory, 2);
    // The timestamp is not 0 because a shot with timestamp 0 writes no line and would not touch
    // the pipe.
    for (const auto& series : {silent, other})
        for (int number = 0; number < 5; ++number)
            queue.EnqueueCapture({series, NumberedPicture(1), {.timestamp = 1}, QDateTime::currentDateTime()});
    EXPECT_TRUE(WaitUntil([&] { return queue.GetCounts(*other).saved == 5; }));
    // The shot that hangs in opening the pipe counts as waiting too, so the number is still five.
    EXPECT_EQ(queue.GetCounts(*silent).waiting, 5);
    // Opening the read end releases the writer. The reader stays open until the five shots are
    // saved, since writing to a pipe without a reader fails.
    QFile reader(fifo);
    EXPECT_TRUE(reader.open(QIODevice::ReadOnly));
    EXPECT_TRUE(WaitUntil([&] { return queue.GetCounts(*silent).saved == 5; }));
}

TEST(SaveQueue, EachShotHasTheMetadataOfItsMoment)
{
    Shots shots{.astronomy = true};
    {
        SaveQueue queue;
        const auto series = shots.Series(kNumbered, u"fit"_s);
        series->naming.automatic.subfolderMode = 0;
        ImageShots target(queue, series);
        ShotContext context{MakeCaptureContext(shots.shell.GetServices())};
        for (const char* filter : {"Red", "Blue"}) { // changed by hand while the series runs
            // The same context object is changed between the two shots while the first may still
            // be waiting, so a shot has to keep the metadata that it was added with.
            context.capture.metadata.SetMetadataValue(u"filter"_s, QLatin1String(filter));
            target.Add({.image = NumberedPicture(1)}, context);
        }
    }
    ASSERT_EQ(shots.Files().size(), 2);
    // FITS pads the keyword to eight characters. The closing quote is left out of the search
    // because blanks may follow a short value.
    EXPECT_TRUE(ReadWholeFile(shots.folder.filePath(u"0001.fit"_s)).contains("FILTER  = 'Red"));
    EXPECT_TRUE(ReadWholeFile(shots.folder.filePath(u"0002.fit"_s)).contains("FILTER  = 'Blue"));
}

TEST(SaveQueue, NamesTheFolderThatHoldsAllShots)
{
    constexpr int kDateAndTarget = 6;
    Shots shots{.astronomy = true};
    SaveQueue queue;
    const auto series = shots.Series(kNumbered);
    series->naming.automatic.subfolderMode = kDateAndTarget;
    ImageShots target(queue, series);
    ShotContext context{MakeCaptureContext(shots.shell.GetServices())};
    // Adds one shot of the given object, waits until it is written and returns the folder that the
    // target then names.
    const auto folderAfter = [&](const QString& object) {
        context.capture.camera.object = object;
        target.Add({.image = NumberedPicture(1)}, context);
        EXPECT_TRUE(WaitUntil([&] { return target.GetProgress().waiting == 0; }));
        return target.Path();
    };
    const QString first = folderAfter(u"M31"_s), night = QFileInfo(first).path();
    EXPECT_TRUE(first.endsWith(u"/M31"_s) && night != shots.folder.path()) << qPrintable(first);
    // M3 lies beside M31, so the common folder moves up to the night and stays there when M31
    // comes again. As "M31" begins with "M3", comparing the paths as bare text instead of folder
    // by folder would go wrong.
    for (const QString& object : {u"M3"_s, u"M31"_s})
        EXPECT_EQ(folderAfter(object), night);
}

TEST(SaveQueue, TimestampFile)
{
    Shots shots;
    {
        SaveQueue queue(AvailableMemory, 1); // two would write the lines in any order
        const auto series = shots.Series(kNumbered);
        series->timestampFile = true;
        for (const uint64_t timestamp : {0, 5000000, 5040000})
            queue.EnqueueCapture({series,
                                  NumberedPicture(1),
                                  {.timestamp = timestamp, .frameNumber = 17},
                                  QDateTime::currentDateTime()});
    }
    QFile file(shots.folder.filePath(u"timestamp.txt"_s));
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    // A line holds timestamp, frame number and file name. The shot with timestamp 0 is saved as
    // 0001.png but gets no line.
    EXPECT_EQ(file.readAll(), "5000000\t17\t0002.png\n5040000\t17\t0003.png\n");
}
