/*
 * Checks the bytes of raw files, the storing of their header layout, and that captures of a colour
 * sensor open in colour. The first test writes small pictures and compares the whole file in
 * hexadecimal, the second sends a layout through the profile and then damages it. The last one
 * saves a mosaic as DNG and FITS and opens it again, so that writing, metadata and demosaicing are
 * tested together. Picture builds the images for this, and RedScene uses it to simulate a sensor.
 */
#include "files/formats/rawfile.h"

#include "base/files.h"
#include "files/formats/imagefile.h"
#include "files/formats/metadatastore.h"
#include "image/convert.h"
#include "image/pixels.h"
#include "testprogram.h"

#include <QTemporaryDir>

using namespace Qt::StringLiterals;

namespace {
// The samples from the top left, row by row.
PackedDib Picture(int bitCount, int width, const std::vector<int>& samples)
{
    // The height follows from the number of samples: six at a width of 3 make two rows. The
    // samples have to fill whole rows, because the division drops a remainder that the loop would
    // still write.
    PackedDib image(width, int(samples.size()) / width, bitCount);
    for (size_t i = 0; i < samples.size(); ++i) {
        const int x = int(i) % width, y = int(i) / width;
        // Depths above 8 bits keep a sample in 16 bits, so the rows have to be accessed with the
        // matching type.
        if (bitCount > 8)
            EditRows<uint16_t>(image)[y][x] = uint16_t(samples[i]);
        else
            EditRows<uint8_t>(image)[y][x] = uint8_t(samples[i]);
    }
    return image;
}

// What a sensor reads of a scene that is all red.
PackedDib RedScene(int bitCount, MosaicPattern pattern)
{
    constexpr int kWidth = 20, kHeight = 16;
    // The number of the pattern tells where red lies in the block of 2 by 2 pixels: its low bit is
    // the column and the next one the row. Pattern 1, for example, has red at column 1 of row 0.
    const QPoint red(int(pattern) % 2, int(pattern) / 2);
    std::vector<int> samples;
    for (int y = 0; y < kHeight; ++y)
        for (int x = 0; x < kWidth; ++x)
            samples.push_back(x % 2 == red.x() && y % 2 == red.y() ? SampleMax(bitCount) * 3 / 4 : 0);
    return Picture(bitCount, kWidth, samples);
}
} // namespace

TEST(RawFile, Bytes)
{
    const CaptureInfo bayer{.exposureNumerator = 5, .gain = 0x123, .raw = true, .mosaic = MosaicPattern::Rggb};
    const PackedDib eight = Picture(8, 3, {1, 2, 3, 4, 5, 6}), twelve = Picture(12, 1, {0x0ABC});
    // Entries that aren't given remain zero. A size of 0 bytes writes nothing, so they don't show
    // in the file.
    const auto header = [](std::initializer_list<RawHeaderEntry> entries) {
        RawHeader all{};
        std::ranges::copy(entries, all.begin());
        return all;
    };
    // An entry is a field and its size in bytes. 0x0ABC is moved up four bits to fill 16, giving
    // 0xABC0, or "c0ab" with the low byte first. Rows are written from the bottom, so with two of
    // them the filters begin with the second row: "47425247" is GBRG for an RGGB sensor, while a
    // single row keeps RGGB. Sizes that don't suit a field drop it without touching the pixels.
    const struct {
        const char* what;
        const PackedDib& image;
        SaveOptions options;
        const char* hex;
    } rows[] = {
        {"rows without padding, the bottom one first", eight, {}, "040506010203"},
        {"values as they are", twelve, {.zeroPadding = false}, "bc0a"},
        {"values that fill 16 bits", twelve, {}, "c0ab"},
        {"big-endian", twelve, {.bigEndian = true}, "abc0"},
        {"the size before them", eight, {.rawHeader = header({{0, 2}, {1, 4}})}, "030002000000040506010203"},
        {"big-endian size", eight, {.bigEndian = true, .rawHeader = header({{0, 2}, {1, 2}})}, "00030002040506010203"},
        {"letters of the filters as the rows stand", eight, {.rawHeader = header({{2, 4}})}, "47425247040506010203"},
        {"likewise, of one row", twelve, {.bigEndian = true, .rawHeader = header({{2, 4}})}, "52474742abc0"},
        {"depth, exposure, gain", twelve, {.rawHeader = header({{3, 1}, {4, 4}, {5, 2}})}, "0c050000002301c0ab"},
        {"sizes that can't be", twelve, {.rawHeader = header({{4, 2}, {2, 1}, {0, 3}})}, "c0ab"},
    };
    const QTemporaryDir folder;
    const QString path = folder.filePath(u"a.raw"_s);
    for (const auto& row : rows) {
        SaveImageFile(path, row.image, {.capture = bayer}, row.options);
        EXPECT_EQ(ReadWholeFile(path).toHex().toStdString(), row.hex) << row.what;
    }
    // Colour images with 24 bits have no place in this format and are refused.
    EXPECT_EQ(FailureKeyOf([&] { SaveImageFile(path, PackedDib(2, 2, 24), {}, {}); }), "ids_unsupportformat");
}

TEST(RawFile, LayoutIsKeptUnlessDamaged)
{
    const QTemporaryDir folder;
    Profile profile(folder.filePath(u"p.conf"_s), false);
    const auto load = [&profile] {
        SaveOptions options;
        LoadRawFileOptions(profile, options);
        return options;
    };
    // The order of the fields and the ones of size 0 belong to the user's layout too, so the
    // comparison below covers them.
    const SaveOptions chosen{
        .zeroPadding = false, .bigEndian = true, .rawHeader = {{{5, 2}, {0, 4}, {1, 0}, {2, 4}, {3, 1}, {4, 0}}}};
    StoreRawFileOptions(profile, chosen);
    EXPECT_EQ(load(), chosen);

    QByteArray block = BuildRawHeaderBlock(chosen.rawHeader);
    // The text starts after 16 bytes and lists the entries in their order, so the first is the
    // gain with its two bytes.
    EXPECT_TRUE(block.mid(16).startsWith("[\n    {\n        \"b\": 2,\n        \"e\": \"ExpoGain\"\n    },"));
    // Byte 30 lies in the indentation of the text, where a letter makes the JSON invalid. The
    // block then counts as a whole as unreadable, and loading falls back to no header.
    block[30] = 'x';
    EXPECT_TRUE(ParseRawSizePresets(block).empty());
    profile.WriteProfileBinary(u"Settings"_s, u"traw"_s, block);
    EXPECT_EQ(load().rawHeader, kNoRawHeader);
}

// A user captures what the sensor reads and opens the file again.
TEST(RawCaptures, OpenInTheirColors)
{
    const QTemporaryDir folder;
    const CMetadataStore metadata{Edition()};
    for (const QString& name : {u"a.dng"_s, u"a.fits"_s})
        for (const int bitCount : {8, 12, 16})
            for (const auto pattern :
                 {MosaicPattern::Rggb, MosaicPattern::Grbg, MosaicPattern::Gbrg, MosaicPattern::Bggr}) {
                SCOPED_TRACE(testing::Message() << name.toStdString() << ' ' << bitCount << ' ' << int(pattern));
                const ImageInfo info{.capture = {.gain = 7, .model = u"Camera"_s, .raw = true, .mosaic = pattern}};
                SaveImageFile(folder.filePath(name), RedScene(bitCount, pattern), info, {.zeroPadding = false}, nullptr,
                              &metadata);
                const OpenedImage opened = OpenImageFile(folder.filePath(name));
                EXPECT_EQ(opened.image.BitCount(), 3 * bitCount);
                // Well inside the picture, so no edge is involved. Red lies at odd columns and
                // rows in only one of the four patterns, so in the others its value has to come
                // from neighbouring pixels.
                const PixelValue pixel = PixelAt(opened.image, 9, 9);
                EXPECT_EQ(pixel.red, SampleMax(bitCount) * 3 / 4);
                // The scene has no green or blue. A pattern that is shifted or mixed up on the way
                // would put the red into one of them.
                EXPECT_EQ(pixel.green + pixel.blue, 0);
                EXPECT_EQ(opened.info.capture.model, u"Camera"_s);
                EXPECT_FALSE(opened.info.capture.mosaic) << "it isn't one any more";
            }
}
