#include "base/bytes.h"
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
        {"0 INSERT 2 B 10 10 20 10 41 2 42 2 50 90", {8, 10, 2, 4}},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.entities.constData());
        const QRectF bounds = ReadDxf(Dxf(row.entities, block)).Bounds();
        EXPECT_LT(QLineF(bounds.topLeft(), row.bounds.topLeft()).length(), 0.01);
        EXPECT_LT(QLineF(bounds.bottomRight(), row.bounds.bottomRight()).length(), 0.01);
    }
    const Drawing red = ReadDxf(Dxf("0 CIRCLE 62 1 40 2", "0 SECTION 2 HEADER 9 $INSUNITS 70 13 0 ENDSEC "));
    EXPECT_EQ(red.metresPerUnit, 1e-6);
    EXPECT_TRUE(red.paths.contains(qRgb(255, 0, 0)));
}

TEST(Drawing, RefusesDamagedFiles)
{
    for (const QByteArray& file :
         {QByteArray("not\na\ndrawing"), Dxf("0 POINT 10 1"), Dxf("0 LWPOLYLINE 90 1073741825 10 0 20 0 10 1 20 1"),
          Dxf("0 LINE 8 " + QByteArray(5000, 'x')), Dxf("0 INSERT 2 B", "0 BLOCK 2 B 0 INSERT 2 B 0 ENDBLK ")})
        EXPECT_EQ(FailureKeyOf([&] { ReadDxf(file); }), "ids_erropenfile") << file.left(80).constData();
}
