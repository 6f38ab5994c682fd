/*
 * Checks the layout of a packed bitmap: a 40-byte header, a palette of 4-byte entries up to 8 bits
 * per pixel, and rows from bottom to top, each filled up to a multiple of 4 bytes. Images are made
 * from a size, from another image or from a foreign block, and impossible input has to end in a
 * Failure with the right key. Copies share their pixels until EditBits is called on one of them.
 */
#include "base/packeddib.h"
#include "testprogram.h"

#include <cstring>

namespace {
// The bytes of a block as another program would write them: a header, a palette and zeroed pixels.
QByteArray Block(BitmapInfoHeader header, int paletteEntries, int pixelBytes)
{
    // The palette is filled with 'p' and the pixels with 7, so reading from a wrong offset is
    // noticed.
    return QByteArray(reinterpret_cast<const char*>(&header), sizeof(header)) + QByteArray(paletteEntries * 4, 'p') +
           QByteArray(pixelBytes, '\x07');
}

std::span<const uint8_t> Span(const QByteArray& bytes)
{
    return {reinterpret_cast<const uint8_t*>(bytes.constData()), size_t(bytes.size())};
}
} // namespace

TEST(PackedDib, LaysOutEveryKindOfPixel)
{
    // Five pixels of 24 bits are 15 bytes, filled up to 16. From 9 to 16 bits a pixel takes 2
    // bytes, 10 filled up to 12; at 30 bits and from 33 on it takes 6, 30 filled up to 32.
    const struct {
        int bits;
        int64_t stride;
        int palette, sampleMax;
    } rows[] = {
        {1, 4, 2, 1},       {4, 4, 16, 15},     {8, 8, 256, 255},   {9, 12, 0, 511},  {12, 12, 0, 4095},
        {16, 12, 0, 65535}, {24, 16, 0, 255},   {30, 32, 0, 1023},  {32, 20, 0, 255}, {33, 32, 0, 2047},
        {36, 32, 0, 4095},  {42, 32, 0, 16383}, {48, 32, 0, 65535},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.bits);
        const PackedDib image(5, 3, row.bits);
        EXPECT_EQ(image.Stride(), row.stride);
        EXPECT_EQ(image.Palette().size(), size_t(row.palette));
        EXPECT_EQ(SampleMax(row.bits), row.sampleMax);
        EXPECT_EQ(image.Bytes().size(), size_t(40 + row.palette * 4 + row.stride * 3));
        EXPECT_EQ(image.Row(2), image.Bits()) << "the bottom row is stored first";
        EXPECT_EQ(image.Header().biSizeImage, row.stride * 3);
    }
}

TEST(PackedDib, RefusesImpossibleSizes)
{
    // INT32_MAX x 6 bytes x INT32_MAX rows are about 2.8e19, more than an int64_t holds, so the
    // product itself can't be relied on to refuse the last row.
    const struct {
        int width, height, bits;
        const char* key;
    } rows[] = {
        {0, 1, 24, "ids_unsupportformat"},
        {1, -1, 24, "ids_unsupportformat"},
        {1, 1, 17, "ids_unsupportformat"},
        {INT32_MAX, INT32_MAX, 48, "ids_memory"},
    };
    for (const auto& row : rows)
        EXPECT_EQ(FailureKeyOf([&] { PackedDib(row.width, row.height, row.bits); }), row.key) << row.width;
}

TEST(PackedDib, CopiesAreIndependentOnceChanged)
{
    PackedDib image(2, 2, 24);
    // Two pixels are 6 bytes, filled up to 8, and two rows make 16. Bytes 6 and 7 are padding,
    // which SameImage ignores.
    std::memset(image.EditBits(), 1, 16);
    PackedDib copy = image;
    EXPECT_TRUE(copy.SharesWith(image));
    copy.EditBits()[0] = 9;
    EXPECT_EQ(image.Bits()[0], 1);
    EXPECT_EQ(copy.Bits()[0], 9);
    EXPECT_FALSE(SameImage(image, copy));
    copy.EditBits()[0] = 1;
    copy.EditBits()[7] = 99; // padding
    EXPECT_TRUE(SameImage(image, copy));
}

TEST(PackedDib, NewLikeKeepsWhatStillHolds)
{
    PackedDib image(4, 4, 8);
    image.SetResolution(3000, 4000);
    image.EditPalette()[7] = {1, 2, 3, 0};
    const PackedDib larger = image.NewLike(9, 2, 8);
    EXPECT_EQ(larger.Header().biXPelsPerMeter, 3000);
    EXPECT_EQ(larger.Palette()[7].red, 3);
    EXPECT_EQ(larger.Header().biSizeImage, 24u);
    EXPECT_EQ(image.NewLike(4, 4, 24).Header().biYPelsPerMeter, 4000);
}

TEST(PackedDib, TakesOnlySoundBlocks)
{
    // Five pixels of 8 bits fill rows of 8 bytes, so two rows need exactly 16 and 15 is one too
    // few.
    const BitmapInfoHeader sound{.biWidth = 5, .biHeight = 2, .biBitCount = 8};
    const auto changed = [&](auto change) {
        BitmapInfoHeader header = sound;
        change(header);
        return header;
    };
    // With UINT32_MAX colours, 40 + 4 x 4294967295 would wrap round to 36 in 32 bits and seem to
    // fit into the block.
    const struct {
        const char* what;
        BitmapInfoHeader header;
        int palette, pixels;
        bool taken;
    } rows[] = {
        {"sound", sound, 256, 16, true},
        {"more bytes than needed", sound, 256, 99, true},
        {"short palette", changed([](auto& h) { h.biClrUsed = 3; }), 3, 16, true},
        {"one byte missing", sound, 256, 15, false},
        {"header alone", sound, 0, 0, false},
        {"palette longer than the block", changed([](auto& h) { h.biClrUsed = UINT32_MAX; }), 256, 16, false},
        {"no rows", changed([](auto& h) { h.biHeight = 0; }), 256, 16, false},
        {"top-down", changed([](auto& h) { h.biHeight = -2; }), 256, 16, false},
        {"size beyond all memory", changed([](auto& h) { h.biWidth = h.biHeight = INT32_MAX; }), 256, 16, false},
        {"compressed", changed([](auto& h) { h.biCompression = 1; }), 256, 16, false},
        {"longer header", changed([](auto& h) { h.biSize = 124; }), 256, 99, false},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.what);
        const QByteArray block = Block(row.header, row.palette, row.pixels);
        if (!row.taken) {
            EXPECT_EQ(FailureKeyOf([&] { PackedDib::FromBlock(Span(block)); }), "ids_errordata");
            continue;
        }
        const PackedDib image = PackedDib::FromBlock(Span(block));
        // With 3 colours, entry 2 is the last one and the pixels start at byte 52 instead of 1064.
        EXPECT_EQ(image.Palette()[2].red, 'p');
        EXPECT_EQ(image.Bits()[0], 7);
        EXPECT_EQ(image.Bits()[15], 7);
    }
}
