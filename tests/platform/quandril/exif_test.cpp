/*
 * Checks that capture data survives the way through BuildExif and ParseExif, and that ParseExif
 * copes with blocks from elsewhere. Round trips compare whole CaptureInfo values, the filled one
 * coming from FullCapture. Foreign and broken blocks are put together in CameraBlock, whose
 * callers work out the offsets of the values themselves. The picture handed to BuildExif brings
 * the resolution.
 */
#include "pictures.h"
#include "platform/quandril/codec.h"
#include "platform/quandril/tiffstructure.h"
#include "timezone.h"

namespace {

// The values sit where a narrower path would lose something: the timestamp is 2^53 + 1, the frame
// number is above the signed 32-bit limit of 2,147,483,647, the texts go beyond Latin-1, and one
// time has a fraction and an offset while the other has neither.
CaptureInfo FullCapture()
{
    CaptureInfo capture;
    capture.exposureNumerator = 1;
    capture.exposureDenominator = 128;
    capture.gain = 347;
    capture.binning = 2;
    capture.sensorRatio = 1.5;
    capture.pixelWidth = 3.45f;
    capture.pixelHeight = 2.9f;
    capture.latitude = -33'856'784;
    capture.longitude = 151'215'297;
    capture.timestamp = 9'007'199'254'740'993; // more than a double holds
    capture.frameNumber = 4'000'000'000u;
    capture.writeImageId = true;
    capture.originalTime = QStringLiteral("2024-05-06T07:08:09.25+05:30");
    capture.digitisedTime = QStringLiteral("2024-05-06T07:08:10");
    capture.model = QStringLiteral("Cam 12");
    capture.serialNumber = QStringLiteral("00A1B2C3");
    capture.copyright = QStringLiteral("© Mäder");
    capture.observer = QStringLiteral("Ada");
    capture.comment = QStringLiteral("Zelle 細胞");
    capture.description = QStringLiteral("Leaf, cut across");
    capture.sensorTemperature = QStringLiteral("-10.5");
    capture.targetTemperature = QStringLiteral("-12.0");
    capture.object = QStringLiteral("M 31");
    capture.imageType = QStringLiteral("Light Frame");
    capture.monochrome = true;
    return capture;
}

// An EXIF block as cameras write it: big-endian, one directory and what it points to.
QByteArray CameraBlock(std::initializer_list<std::array<uint32_t, 4>> entries, const QByteArray& values)
{
    ByteWriter writer(ByteOrder::Big);
    writer.Write(uint32_t(0x4D4D002A));
    writer.Write(uint32_t(8));
    // Values begin at 8 + 2 + 12 * entries + 4, so at 38 for two entries. A value of four bytes or
    // fewer stands in the entry itself, left-aligned: a 16-bit 6 is 6 << 16.
    writer.Write(uint16_t(entries.size()));
    for (const auto& [tag, type, count, value] : entries) {
        writer.Write(uint16_t(tag));
        writer.Write(uint16_t(type));
        writer.Write(count);
        writer.Write(value);
    }
    writer.Write(uint32_t(0));
    return writer.Bytes() + values;
}

} // namespace

TEST(Exif, KeepsAllCaptureData)
{
    PackedDib image = TestPicture(4, 3, 24);
    // Different numbers for the two axes would show a mix-up.
    image.SetResolution(1'234'567, 2'000'000);
    const ExifData read = ParseExif(BuildExif(FullCapture(), image));
    EXPECT_EQ(read.capture, FullCapture());
    EXPECT_EQ(read.xPelsPerMeter, 1'234'567);
    EXPECT_EQ(read.yPelsPerMeter, 2'000'000);

    CaptureInfo few;
    few.gain = -3; // no standard entry holds it
    few.latitude = 1;
    EXPECT_EQ(ParseExif(BuildExif(few, image)).capture, few);
    EXPECT_EQ(ParseExif(BuildExif({}, image)).capture, CaptureInfo());
}

TEST(Exif, HasTheLocalTime)
{
    // The row ending in Z depends on this zone: 20:08:09.5 plus nine hours is 05:08:09.5 on the
    // next day.
    const TimeZone tokyo("Asia/Tokyo");
    const std::pair<const char*, const char*> rows[] = {
        {"2024-05-06T07:08:09", "2024-05-06T07:08:09"},
        {"2024-05-06T07:08:09.1", "2024-05-06T07:08:09.1"},
        {"2024-05-06T07:08:09+00:00", "2024-05-06T07:08:09+00:00"},
        {"2024-05-06T20:08:09.5Z", "2024-05-07T05:08:09.500+09:00"}, // as FITS files have it
        {"2024-05-06T20:08:09 TAI", ""},                             // it would be taken for local time
        {"2024-05-06", ""},
    };
    for (const auto& [time, read] : rows) {
        CaptureInfo capture;
        capture.originalTime = QLatin1String(time);
        EXPECT_EQ(ParseExif(BuildExif(capture, TestPicture(4, 3, 8))).capture.originalTime, QLatin1String(read));
    }
}

// The resolution 300/1 lies at 74 + 8 = 82, and 300 / 0.0254 gives 11,811 per metre. The false
// directory points to 82 too, where the first two bytes are 0 and so count no entries.
TEST(Exif, ReadsWhatCamerasWrite)
{
    // The values begin behind five entries: 8 + 2 + 5 * 12 + 4.
    const ExifData read = ParseExif(CameraBlock({{0x0110, 2, 8, 74},         // model, padded
                                                 {0x0112, 3, 1, 6u << 16},   // lying
                                                 {0x011A, 5, 1, 82},         // resolution, in inches without saying so
                                                 {0x013B, 2, 4, 0x4DFC6C00}, // a name in Latin-1
                                                 {0x8769, 4, 1, 82}},        // a directory that is none
                                                QByteArray("Cam 7  \0\0\0\1\x2C\0\0\0\1", 16)));
    EXPECT_EQ(read.capture.model, QStringLiteral("Cam 7"));
    EXPECT_EQ(read.capture.observer, QStringLiteral("Mül"));
    EXPECT_EQ(read.orientation, 6);
    EXPECT_EQ(read.xPelsPerMeter, 11'811);
}

TEST(Exif, HostileBlocksGiveWhatCanBeRead)
{
    const QByteArray good = BuildExif(FullCapture(), TestPicture(4, 3, 8));
    // Nothing is expected of the result: each shortened block just has to come back without a
    // throw or a read past its end.
    for (qsizetype length = 0; length < good.size(); ++length)
        ParseExif(QByteArray(good.constData(), length)); // a copy of its own: reading behind it is noticed

    // In the last two blocks the bad entry comes first, so the model is found only if the parser
    // goes on after it. A 32-bit sum would hide the second one: 8 + 0xFFFFFFFF wraps to 7, inside
    // the 38 bytes.
    const struct {
        const char* what;
        QByteArray block;
    } rows[] = {
        {"directory that points to itself", CameraBlock({{0x0110, 2, 3, 0x61620000}, {0x8769, 4, 1, 8}}, {})},
        {"more values than there are bytes", CameraBlock({{0x010E, 2, 0xFFFFFFFF, 8}, {0x0110, 2, 3, 0x61620000}}, {})},
        {"values outside", CameraBlock({{0x010E, 2, 100, 0xFFFFFFF0}, {0x0110, 2, 3, 0x61620000}}, {})},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.what);
        EXPECT_EQ(ParseExif(row.block).capture.model, QStringLiteral("ab"));
    }
}
