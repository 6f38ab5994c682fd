#include "base/memory.h"
#include "pictures.h"
#include "platform/quandril/codec.h"
#include "platform/quandril/orientation.h"

#include <QFile>
#include <QFileInfo>
#include <QTemporaryDir>
#include <tiffio.h>

namespace {

// Whether two pictures show the same, whatever their kind: a palette may have become colour.
bool ShowTheSame(const PackedDib& a, const PackedDib& b)
{
    return SameImage(a, b) || (!IsDeep(a) && !IsDeep(b) && SameImage(ExpandDibTo24(a), ExpandDibTo24(b)));
}

QByteArray SavedAs(int format, const PackedDib& image, const ImageInfo& info = {})
{
    return Quandril_SaveMemory(format, image, info, varno_get_default(format));
}

} // namespace

TEST(Quandril, TablesAgree)
{
    for (const ExtensionRow& row : Quandril_ExtFmt()) {
        SCOPED_TRACE(row.extension);
        EXPECT_NE(Quandril_GetFmtInfo(row.format), nullptr);
        EXPECT_EQ(Quandril_GetExtFmt(QStringLiteral("/a.b/Image.") + QString::fromLatin1(row.extension).toUpper()),
                  row.format);
    }
    for (const FormatInfo& row : Quandril_FmtInfo())
        EXPECT_EQ(Quandril_GetExtFmt(QStringLiteral("x.") + QString::fromLatin1(row.extension)), row.id);
    EXPECT_EQ(Quandril_GetExtFmt(QStringLiteral("/a.png/image")), 0);
}

// The system would end the program with all unsaved work.
TEST(Quandril, RefusesToSaveWhatTakesMoreMemoryThanThereIs)
{
    const auto real = qScopeGuard([] { SimulateAvailableMemory({}); });
    const PackedDib image(3000, 2000, 24); // 18 megabytes
    constexpr int kKept = 128;             // megabytes for the rest of the program
    const struct {
        int format, megabytes;
    } rows[] = {{ImageFormat::Bmp, 10}, {ImageFormat::Png, 10}, {ImageFormat::Tiff, 10},  {ImageFormat::Tga, 10},
                {ImageFormat::Pnm, 10}, {ImageFormat::Dng, 10}, {ImageFormat::WebP, 100}, {ImageFormat::Jpeg2000, 100}};
    for (const auto& [format, megabytes] : rows) {
        SimulateAvailableMemory(int64_t(kKept + megabytes) << 20);
        try {
            SavedAs(format, image);
            ADD_FAILURE() << "format " << format << " was saved";
        } catch (const Failure& failure) {
            EXPECT_STREQ(failure.Key(), "ids_memory") << format;
        }
    }
    SimulateAvailableMemory(int64_t(kKept + 60) << 20); // also for the image, whose memory was never filled
    EXPECT_FALSE(SavedAs(ImageFormat::Bmp, image).isEmpty());
}

// So there is always a way to keep the work.
TEST(Quandril, ATiffFileNeedsNoMemory)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath(QStringLiteral("a.tif"));
    const auto real = qScopeGuard([] { SimulateAvailableMemory({}); });
    ImageInfo info{.measurementBlob = "measured"};
    info.capture.model = QStringLiteral("Cam 12");
    for (const int bitCount : {8, 12, 24, 48}) {
        SCOPED_TRACE(bitCount);
        const PackedDib image =
            bitCount == 8 ? TestPalettePicture(5003, 4001, bitCount) : TestPicture(5003, 4001, bitCount);
        SimulateAvailableMemory(0);
        Quandril_Save(path, image, info, {.tiffScale = 3995500});
        SimulateAvailableMemory({});
        const OpenedImage opened = Quandril_Open(path);
        EXPECT_TRUE(SameImage(opened.image, image));
        EXPECT_EQ(opened.info.measurementBlob, info.measurementBlob);
        EXPECT_EQ(opened.info.capture.model, info.capture.model);
    }
}

// What the table of formats promises, for every format that can be written and every kind of picture.
TEST(Quandril, FormatsKeepWhatTheyPromise)
{
    ImageInfo info{.measurementBlob = "measured"};
    info.capture.model = QStringLiteral("Cam 12");
    info.capture.binning = 2;
    for (const FormatInfo& format : Quandril_FmtInfo()) {
        if (!format.canWrite) continue;
        for (const int bitCount : {1, 4, 8, 12, 16, 24, 32, 36, 48}) {
            SCOPED_TRACE(testing::Message() << format.description << ", " << bitCount << " bits");
            PackedDib image = bitCount <= 8 ? TestPalettePicture(67, 45, bitCount) : TestPicture(67, 45, bitCount);
            const QByteArray file = SavedAs(format.id, image, info);
            const OpenedImage opened =
                Quandril_OpenMemory(BytesOf(file), QStringLiteral("x.") + QLatin1String(format.extension));
            EXPECT_EQ(opened.image.Width(), 67);
            EXPECT_EQ(opened.image.Height(), 45);
            if (KeepsEveryBit(format.id, image, varno_get_default(format.id))) {
                EXPECT_TRUE(ShowTheSame(opened.image, image)) << "read as " << opened.image.BitCount();
            }
            EXPECT_EQ(opened.info.capture, format.keepsExif ? info.capture : CaptureInfo());
            EXPECT_EQ(opened.info.measurementBlob, format.keepsBlob ? info.measurementBlob : QByteArray());
        }
    }
}

TEST(Quandril, TurnsPicturesUpright)
{
    // The picture 12/34/56 as a camera may have stored it, and the word for it.
    const struct {
        int orientation, width;
        const char* stored;
    } rows[] = {
        {ORIENTATION_TOPLEFT, 2, "123456"},  {ORIENTATION_TOPRIGHT, 2, "214365"}, {ORIENTATION_BOTRIGHT, 2, "654321"},
        {ORIENTATION_BOTLEFT, 2, "563412"},  {ORIENTATION_LEFTTOP, 3, "135246"},  {ORIENTATION_RIGHTTOP, 3, "246135"},
        {ORIENTATION_RIGHTBOT, 3, "642531"}, {ORIENTATION_LEFTBOT, 3, "531642"},
    };
    const QTemporaryDir folder;
    const QString path = folder.filePath(QStringLiteral("lying.tif"));
    for (const int bits : {4, 8, 16})
        for (const auto& row : rows) {
            SCOPED_TRACE(testing::Message() << "orientation " << row.orientation << ", " << bits << " bits");
            TIFF* tiff = TIFFOpen(path.toUtf8(), "w");
            TIFFSetField(tiff, TIFFTAG_IMAGEWIDTH, row.width);
            TIFFSetField(tiff, TIFFTAG_IMAGELENGTH, 6 / row.width);
            TIFFSetField(tiff, TIFFTAG_BITSPERSAMPLE, bits);
            TIFFSetField(tiff, TIFFTAG_SAMPLESPERPIXEL, 1);
            TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_MINISBLACK);
            TIFFSetField(tiff, TIFFTAG_ORIENTATION, row.orientation);
            for (int y = 0; y < 6 / row.width; ++y) {
                uint8_t bytes[8] = {};
                for (int x = 0; x < row.width; ++x) {
                    const int value = row.stored[y * row.width + x] - '0';
                    if (bits == 4) bytes[x / 2] = uint8_t(bytes[x / 2] | value << (x % 2 ? 0 : 4));
                    if (bits == 8) bytes[x] = uint8_t(value);
                    if (bits == 16) reinterpret_cast<uint16_t*>(bytes)[x] = uint16_t(value);
                }
                TIFFWriteScanline(tiff, bytes, uint32_t(y), 0);
            }
            TIFFClose(tiff);

            const PackedDib image = Quandril_Open(path).image;
            ASSERT_EQ(image.Width(), 2);
            std::string upright;
            for (int y = 0; y < image.Height(); ++y)
                for (int x = 0; x < 2; ++x) {
                    const uint8_t* bytes = image.Row(y);
                    upright += char('0' + (bits == 4 ? bytes[0] >> (x ? 0 : 4) & 15 : bytes[x * bits / 8]));
                }
            EXPECT_EQ(upright, "123456");
        }
}

TEST(Quandril, TurnsLargePicturesWhole)
{
    const PackedDib image = TestPicture(1501, 1003, 24);
    const PackedDib turned = ApplyExifOrientation(image, 6);
    ASSERT_EQ(turned.Width(), 1003);
    for (int y = 0; y < 1003; y += 7)
        for (int x = 0; x < 1501; x += 11)
            ASSERT_EQ(std::memcmp(image.Row(y) + 3 * x, turned.Row(x) + 3 * (1002 - y), 3), 0) << x << ", " << y;
}

TEST(Quandril, FailuresNameTheFileAndLeaveTheOldOne)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath(QStringLiteral("image.jpg"));
    Quandril_Save(path, TestPicture(30, 20, 24), {}, {});
    const qint64 size = QFileInfo(path).size();
    // Wider than the format allows.
    EXPECT_EQ(FailureKeyOf([&] { Quandril_Save(path, PackedDib(70'000, 1, 24), {}, {}); }), "ids_savefilefail2");
    EXPECT_EQ(QFileInfo(path).size(), size);
    EXPECT_EQ(Quandril_Open(path).image.Width(), 30);

    QFile(path).resize(size / 2);
    try {
        Quandril_Open(path);
        ADD_FAILURE() << "a cut file opened";
    } catch (const Failure& failure) {
        EXPECT_EQ(failure.Arguments(), QStringList(path));
    }
}

TEST(Quandril, ContentCountsMoreThanTheName)
{
    const PackedDib image = TestPicture(30, 20, 24);
    EXPECT_TRUE(SameImage(Quandril_OpenMemory(BytesOf(SavedAs(ImageFormat::Png, image)), QStringLiteral("x.jpg")).image,
                          image));
}

TEST(Quandril, OpeningCanBeCancelled)
{
    Progress progress;
    progress.Cancel();
    for (const int format : {ImageFormat::Jpeg, ImageFormat::Png, ImageFormat::Tiff}) {
        const QByteArray file = SavedAs(format, TestPicture(300, 200, 24));
        EXPECT_THROW(Quandril_OpenMemory(BytesOf(file), {}, &progress), Cancelled) << format;
    }
}
