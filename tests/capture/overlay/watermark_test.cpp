#include "base/bytes.h"
#include "capture/overlay/dxfrecord.h"
#include "capture/overlay/watermark.h"
#include "testprogram.h"

namespace {

// Of 2 x 2 pixels: the first stored row is grey 200, the second white and grey.
QByteArray Bitmap(int height = 2, uint16_t bits = 24, uint32_t compression = 0, uint32_t offset = 58)
{
    ByteWriter file;
    file.Write<uint16_t>(0x4d42);
    for (const uint32_t field : {0u, 0u, offset, 40u, 2u, uint32_t(height), 1u | uint32_t(bits) << 16, compression})
        file.Write(field);
    file.AppendZeros(24);
    return file.Bytes() + QByteArray(8, char(200)) + QByteArray(3, char(255)) + QByteArray(5, char(200));
}

// Of one pixel with 32 bits and a header of any size, which holds the masks, or has them behind it.
QByteArray MaskedBitmap(uint32_t headerBytes, uint32_t pixel, std::array<uint32_t, 4> masks)
{
    constexpr uint32_t kFileHeader = 14, kBitFields = 3;
    const uint32_t offset = kFileHeader + std::max(headerBytes, 40u + 12);
    ByteWriter file;
    file.Write<uint16_t>(0x4d42);
    for (const uint32_t field : {0u, 0u, offset, headerBytes, 1u, 1u, 1u | 32u << 16, kBitFields})
        file.Write(field);
    file.AppendZeros(20);
    for (const uint32_t mask : masks)
        file.Write(mask);
    file.AppendZeros(128);
    return file.Bytes().first(offset) + QByteArray(reinterpret_cast<const char*>(&pixel), sizeof(pixel));
}

QRgb StoredPixel(const QImage& image, int x, int y)
{
    return reinterpret_cast<const QRgb*>(image.constScanLine(y))[x];
}

QByteArray Dxf(const QByteArray& entities, const QByteArray& before = {})
{
    return QByteArray(before + "0 SECTION 2 ENTITIES " + entities + " 0 ENDSEC 0 EOF ").replace(' ', "\r\n");
}

} // namespace

TEST(Watermark, PreparesBitmaps)
{
    const QImage keyed = PrepareWatermarkBitmap(Bitmap(), 0);
    EXPECT_EQ(StoredPixel(keyed, 0, 0), 0u);
    EXPECT_EQ(StoredPixel(keyed, 1, 0), qRgb(200, 200, 200));
    EXPECT_EQ(StoredPixel(PrepareWatermarkBitmap(Bitmap(), 50), 1, 1), qRgba(100, 100, 100, 128));
    EXPECT_EQ(StoredPixel(PrepareWatermarkBitmap(Bitmap(-2), 0), 0, 1), qRgb(255, 255, 255)) << "top row first";
}

TEST(Watermark, ReadsPixelsByTheirMasks)
{
    const struct {
        const char* what;
        uint32_t headerBytes, pixel;
        std::array<uint32_t, 4> masks; // red, green, blue, alpha
        QRgb expected;
    } rows[] = {
        {"version 5", 124, 0xff102030, {0xff0000, 0xff00, 0xff, 0xff000000}, qRgb(0x10, 0x20, 0x30)},
        {"version 4, alpha first", 108, 0x10203080, {0xff000000, 0xff0000, 0xff00, 0xff}, qRgba(8, 16, 24, 128)},
        {"without alpha", 124, 0x00102030, {0xff0000, 0xff00, 0xff, 0}, qRgb(0x10, 0x20, 0x30)},
        {"10 bits", 108, 1023u << 20 | 512u << 10, {1023u << 20, 1023u << 10, 1023, 0}, qRgb(255, 128, 0)},
        {"masks behind a short header", 40, 0x00102030, {0xff0000, 0xff00, 0xff, 0}, qRgb(0x10, 0x20, 0x30)},
    };
    for (const auto& row : rows)
        EXPECT_EQ(StoredPixel(PrepareWatermarkBitmap(MaskedBitmap(row.headerBytes, row.pixel, row.masks), 0), 0, 0),
                  row.expected)
            << row.what;
    EXPECT_EQ(FailureKeyOf([] {
                  PrepareWatermarkBitmap(MaskedBitmap(124, 0, {0xff, 0, 0xff00, 0}), 0);
              }),
              "ids_errordata");
}

TEST(Watermark, RefusesWhatIsNotAllThere)
{
    for (const QByteArray& file : {Bitmap().left(15), Bitmap().chopped(1), Bitmap(3), Bitmap(0), Bitmap(INT32_MIN),
                                   Bitmap(2, 24, 1), Bitmap(2, 24, 0, 60), Bitmap(2, 24, 0, UINT32_MAX)})
        EXPECT_EQ(FailureKeyOf([&] { PrepareWatermarkBitmap(file, 0); }), "ids_erropenfile");
    EXPECT_EQ(FailureKeyOf([] { PrepareWatermarkBitmap(Bitmap(2, 8), 0); }), "ids_watermarkdlg24bit");
    EXPECT_EQ(FailureKeyOf([] { ReadWatermark(QStringLiteral("a.DWG"), 0); }), "ids_watermarkdwg");
}

TEST(Drawing, HasItsEntitiesWhereTheyBelong)
{
    const QByteArray block = "0 SECTION 2 BLOCKS 0 BLOCK 2 B 10 1 20 0 0 LINE 10 1 20 0 11 3 21 1 0 ENDBLK 0 ENDSEC ";
    const struct {
        QByteArray entities;
        QRectF bounds;
    } rows[] = {
        {"0 LINE 10 1 20 2 11 4 21 6", {1, 2, 3, 4}},
        {"0 CIRCLE 10 5 20 5 40 2", {3, 3, 4, 4}},
        {"0 ARC 10 0 20 0 40 2 50 0 51 90", {0, 0, 2, 2}},
        {"0 ELLIPSE 10 0 20 0 11 0 21 4 40 0.5 41 0 42 6.283185307179586", {-2, -4, 4, 8}},
        {"0 LWPOLYLINE 90 2 70 0 10 0 20 0 42 1 10 4 20 0", {0, -2, 4, 2}},
        {"0 POLYLINE 66 1 0 VERTEX 10 0 20 0 0 VERTEX 10 3 20 2 0 SEQEND", {0, 0, 3, 2}},
        {"0 SPLINE 71 2 72 6 73 3 40 0 40 0 40 0 40 1 40 1 40 1 10 0 20 0 10 2 20 4 10 4 20 0", {0, 0, 4, 2}},
        {"0 SPLINE 71 3 74 3 11 0 21 0 11 2 21 2 11 4 21 0", {0, 0, 4, 2}},
        {"0 INSERT 2 B 10 10 20 10 41 2 42 2 50 90", {8, 10, 2, 4}},
        {"0 DIMENSION 2 B 10 50 20 50 11 7 21 7", {0, 0, 2, 1}},
        {"0 SOLID 10 1 20 1 11 3 21 1 12 2 22 5", {1, 1, 2, 4}},
        {"0 HATCH 10 0 20 0 70 1 91 1 92 2 72 1 73 1 93 2 10 0 20 0 42 1 10 4 20 0 42 0", {0, -2, 4, 2}},
        {"0 HATCH 70 1 91 1 92 0 93 2 72 1 10 2 20 0 11 -2 21 0 72 2 10 0 20 0 40 2 50 180 51 360 73 0", {-2, 0, 4, 2}},
        {"0 HATCH 230 -1 70 1 91 1 92 0 93 1 72 3 10 5 20 0 11 2 21 0 40 0.5 50 0 51 360 73 1", {-7, -1, 4, 2}},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.entities.constData());
        const QRectF bounds = ReadDxf(Dxf(row.entities, block)).Bounds();
        EXPECT_LT(QLineF(bounds.topLeft(), row.bounds.topLeft()).length(), 0.01);
        EXPECT_LT(QLineF(bounds.bottomRight(), row.bounds.bottomRight()).length(), 0.01);
    }
    EXPECT_EQ(ReadDxf(Dxf("0 CIRCLE 40 2", "0 SECTION 2 HEADER 9 $INSUNITS 70 13 0 ENDSEC ")).metresPerUnit, 1e-6);
}

TEST(Drawing, HasItsColors)
{
    const QByteArray tables = "0 SECTION 2 TABLES 0 TABLE 2 LAYER 0 LAYER 2 green 70 0 62 3 0 ENDTAB 0 ENDSEC "
                              "0 SECTION 2 BLOCKS 0 BLOCK 2 B 0 LINE 8 0 11 1 0 LINE 8 0 62 0 11 1 0 ENDBLK 0 ENDSEC ";
    const QRgb red = qRgb(255, 0, 0), green = qRgb(0, 255, 0);
    const struct {
        QByteArray entities;
        std::vector<QRgb> colors;
    } rows[] = {
        {"0 CIRCLE 8 green 40 2", {green}},
        {"0 CIRCLE 8 green 62 1 40 2", {red}},
        {"0 CIRCLE 8 green 62 1 420 4660 40 2", {qRgb(0, 0x12, 0x34)}},
        {"0 INSERT 8 green 62 1 2 B", {green, red}}, // the one of its layer, the one of its own color
        {"0 DIMENSION 8 green 62 1 2 B", {green, red}},
    };
    for (const auto& row : rows) {
        std::vector<QRgb> colors;
        for (const auto& [color, path] : ReadDxf(Dxf(row.entities, tables)).paths)
            colors.push_back(color);
        EXPECT_EQ(colors, row.colors) << row.entities.constData();
    }
}

TEST(Drawing, ShowsWhatItsProgramShows)
{
    const QByteArray layers = "0 SECTION 2 TABLES 0 TABLE 2 LAYER 0 LAYER 2 off 70 0 62 -3 0 LAYER 2 frozen 70 1 62 3 "
                              "0 ENDTAB 0 ENDSEC ";
    for (const char* hidden : {"0 CIRCLE 8 off 40 9 ", "0 CIRCLE 8 frozen 40 9 ", "0 CIRCLE 60 1 40 9 ",
                               "0 CIRCLE 67 1 40 9 ", "0 POLYLINE 8 off 66 1 0 VERTEX 8 0 10 9 0 VERTEX 0 SEQEND "})
        EXPECT_EQ(ReadDxf(Dxf(QByteArray(hidden) + "0 LINE 11 2 21 1", layers)).Bounds(), QRectF(0, 0, 2, 1)) << hidden;
}

TEST(Drawing, TextsOfOneLineHangOnTheirPoint)
{
    const auto centre = [](const QByteArray& alignment) {
        return ReadDxf(Dxf("0 TEXT 10 50 20 50 40 1 1 HHHH " + alignment)).Bounds().center();
    };
    const QPointF left = centre("72 0"), point(20, 10);
    EXPECT_GT(left.x(), 51);
    EXPECT_LT((centre("72 4 11 20 21 10") - point).manhattanLength(), 0.2);
    EXPECT_NEAR(centre("72 1 11 20 21 10").y(), 10.5, 0.1);
    EXPECT_NEAR(centre("72 2 73 3 11 20 21 10").x(), 20 - (left.x() - 50), 0.2);
    EXPECT_NEAR(centre("72 2 73 3 11 20 21 10").y(), 9.5, 0.1);
}

TEST(Drawing, HatchesLeaveTheirIslandsOut)
{
    const QByteArray loops = "91 2 92 2 72 0 73 1 93 4 10 0 20 0 10 10 20 0 10 10 20 4 10 0 20 4 97 0 "
                             "92 2 72 0 73 1 93 4 10 3 20 1 10 7 20 1 10 7 20 3 10 3 20 3 97 0 ";
    const struct {
        const char *what, *pattern;
        double length;
    } rows[] = {
        {"level", "78 1 53 0 43 0 44 0.5 45 0 46 1 79 0", 10 + 6 + 6 + 10},
        {"upright", "78 1 53 90 43 2 44 0 45 3 46 0 79 0", 4 + 2 + 4},
        {"dashed", "78 1 53 0 43 0 44 0.5 45 0 46 3 79 2 49 1 49 -1", 5 + 5},
        {"a blur", "78 1 53 0 43 0 44 0 45 0 46 1e-9 79 0", 28 + 12},
        {"no distance", "78 1 53 0 43 0 44 0 45 0 46 0 79 0", 28 + 12},
    };
    for (const auto& row : rows)
        EXPECT_NEAR(ReadDxf(Dxf("0 HATCH 62 1 70 0 " + loops + row.pattern)).paths.at(qRgb(255, 0, 0)).length(),
                    row.length, 1e-6)
            << row.what;
    const QPainterPath solid = ReadDxf(Dxf("0 HATCH 70 1 " + loops + "75 0")).fills.at(0).path;
    EXPECT_TRUE(solid.contains(QPointF(1, 2)));
    EXPECT_FALSE(solid.contains(QPointF(5, 2)));
}

TEST(Drawing, TextsOfSeveralLinesHangOnTheirPoint)
{
    EXPECT_EQ(MTextCharacters(R"(\A1;{\fSans|b1;%%c5\U+00B5m}\P\S1#2;\L\{\\P)"), QStringLiteral("Ø5µm\n1/2{\\P"));
    const QRectF topRight = ReadDxf(Dxf("0 MTEXT 10 100 20 50 40 3 71 3 3 HH\\P 1 H")).Bounds();
    EXPECT_NEAR(topRight.right(), 100, 0.6);
    EXPECT_NEAR(topRight.bottom(), 50, 0.3);
    EXPECT_NEAR(topRight.top(), 50 - 3 - 5, 0.3);
    const QRectF upright = ReadDxf(Dxf("0 MTEXT 10 0 20 0 11 0 21 1 40 3 71 5 1 HHHH")).Bounds();
    EXPECT_NEAR(upright.width(), 3, 0.3);
    EXPECT_LT(upright.center().manhattanLength(), 0.5);
}

TEST(Drawing, RefusesDamagedFiles)
{
    for (const QByteArray& file :
         {QByteArray("not\na\ndrawing"), Dxf("0 POINT 10 1"), Dxf("0 HATCH 91 999999999 92 2 93 999999999 10 0 20 0"),
          Dxf("0 LWPOLYLINE 90 1073741825 10 0 20 0 10 1 20 1"), Dxf("0 LINE 8 " + QByteArray(5000, 'x')),
          Dxf("0 INSERT 2 B", "0 BLOCK 2 B 0 INSERT 2 B 0 ENDBLK ")})
        EXPECT_EQ(FailureKeyOf([&] { ReadDxf(file); }), "ids_erropenfile") << file.left(80).constData();
    const QByteArray whole = Dxf("0 CIRCLE 40 2 0 LINE 11 2 21 1");
    EXPECT_EQ(FailureKeyOf([&] { ReadDxf(whole.left(whole.indexOf("LINE"))); }), "ids_erropenfile") << "cut off";
}
