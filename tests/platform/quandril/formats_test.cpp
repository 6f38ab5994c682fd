/*
 * Drives the codecs through memory: pictures are saved and opened again, or files are built by
 * hand and opened, and the outcome is compared as pixels, as losses or as the key of a failure.
 * Bmp, Tga, Png and Jpeg2000 build the foreign files, with Hex turning pixel text into bytes.
 * ColorsOf brings a picture to plain 0xRRGGBB numbers, so that expectations don't depend on the
 * pixel kind a reader chooses. kFormats tells the table-driven tests what a format must give back.
 */
#include "pictures.h"
#include "platform/quandril/codec.h"

#include "base/bytes.h"
#include "base/files.h"

#include <QBuffer>
#include <QTemporaryDir>
#include <openjpeg.h>
#include <png.h>
#include <webp/mux.h>

namespace {

PackedDib Open(const QByteArray& file)
{
    return Quandril_OpenMemory(BytesOf(file)).image;
}

// Red, green and blue of all pixels, row by row from the top.
std::vector<uint32_t> ColorsOf(const PackedDib& image)
{
    const PackedDib plain = ExpandDibTo24(image);
    std::vector<uint32_t> colors;
    // Stops after Width pixels and not at the stride, so padding at the end of a row doesn't
    // become a colour. Bytes lie as blue, green, red: 01 02 03 becomes 0x030201.
    for (int y = 0; y < plain.Height(); ++y)
        for (const uint8_t* pixel = plain.Row(y); pixel < plain.Row(y) + 3 * plain.Width(); pixel += 3)
            colors.push_back(uint32_t(pixel[2] << 16 | pixel[1] << 8 | pixel[0]));
    return colors;
}

QByteArray Hex(const char* text)
{
    // fromHex skips characters that are no hex digits, so the texts can be spaced into groups.
    return QByteArray::fromHex(text);
}

// A bitmap file. The rest of a long header, masks and palette come as they stand there.
QByteArray Bmp(int headerSize, int width, int height, int bits, int compression, const QByteArray& rest,
               const char* pixels)
{
    const QByteArray behind = QByteArray::fromHex(rest);
    ByteWriter file;
    file.Write(uint16_t(0x4D42));
    // The file size and two reserved fields stay zero.
    file.AppendZeros(8);
    // The offset of the pixels. The text in rest also holds the header beyond its first 40 bytes,
    // which headerSize already counts: for 108 with 68 bytes of rest it is 14 + 108 + 68 - 68 =
    // 122.
    file.Write(uint32_t(14 + headerSize + behind.size() - std::max(headerSize - 40, 0)));
    file.Write(uint32_t(headerSize));
    // The 12-byte header has 16-bit fields, so a negative height for rows from the top needs one
    // of the longer headers.
    if (headerSize == 12) {
        for (const int number : {width, height, 1, bits})
            file.Write(uint16_t(number));
    } else {
        file.Write(int32_t(width));
        file.Write(int32_t(height));
        file.Write(uint16_t(1));
        file.Write(uint16_t(bits));
        file.Write(uint32_t(compression));
        file.AppendZeros(20);
    }
    return file.Bytes() + behind + Hex(pixels);
}

// Without a palette.
QByteArray Tga(int type, int width, int height, int bits, int flags, const char* pixels)
{
    ByteWriter file;
    file.Write(uint8_t(2)); // a name of two letters
    file.Write(uint8_t(0));
    file.Write(uint8_t(type));
    // Five bytes on a colour map, which these files don't have, and four for the origin.
    file.AppendZeros(9);
    file.Write(uint16_t(width));
    file.Write(uint16_t(height));
    file.Write(uint8_t(bits));
    // Bits 0x20 and 0x10 put the first pixel at the top and at the right; the low four bits count
    // the alpha bits.
    file.Write(uint8_t(flags));
    return file.Bytes() + "ab" + Hex(pixels);
}

// With all rows one behind the other, and more entries as the library wants them.
template <class More>
QByteArray Png(int width, int height, int type, int depth, const char* pixels, More more,
               int interlace = PNG_INTERLACE_NONE)
{
    QByteArray file, rows = Hex(pixels);
    png_structp png = png_create_write_struct(PNG_LIBPNG_VER_STRING, nullptr, nullptr, nullptr);
    png_infop info = png_create_info_struct(png);
    // The callback can't capture as it is a plain function pointer, so the target comes back
    // through png_get_io_ptr.
    png_set_write_fn(
        png, &file,
        [](png_structp writer, png_bytep bytes, size_t size) {
            static_cast<QByteArray*>(png_get_io_ptr(writer))->append(QByteArrayView(bytes, qsizetype(size)));
        },
        nullptr);
    png_set_IHDR(png, info, png_uint_32(width), png_uint_32(height), depth, type, interlace, 0, 0);
    // Has to run after png_set_IHDR, since oneIsClear asks for the colour type, and before
    // png_write_info, which writes the chunks set here.
    more(png, info);
    png_write_info(png, info);
    std::vector<png_bytep> places;
    // Rows are equal shares of the bytes: 18 bytes in 3 rows begin at 0, 6 and 12. png_write_image
    // makes the passes of an interlaced file from them.
    for (int y = 0; y < height; ++y)
        places.push_back(reinterpret_cast<png_bytep>(rows.data()) + rows.size() / height * y);
    png_write_image(png, places.data());
    png_write_end(png, info);
    png_destroy_write_struct(&png, &info);
    return file;
}

// Samples of one colour, over the whole width or half of it.
struct Component {
    std::vector<int32_t> samples;
    // Columns that one sample covers: with 2, a width of 4 takes two samples.
    uint32_t step = 1;
    uint32_t bits = 8;
    bool isSigned = false, isAlpha = false;
};

QByteArray Jpeg2000(OPJ_CODEC_FORMAT format, OPJ_COLOR_SPACE space, uint32_t width,
                    const std::vector<Component>& components)
{
    std::vector<opj_image_cmptparm_t> kinds;
    for (const Component& component : components)
        kinds.push_back({.dx = component.step,
                         .dy = 1,
                         .w = uint32_t(component.samples.size()),
                         .h = 1,
                         .prec = component.bits,
                         .sgnd = component.isSigned});
    opj_image_t* image = opj_image_create(uint32_t(kinds.size()), kinds.data(), space);
    // The extent counts columns of the picture, not samples of a component, and opj_image_create
    // leaves it to the caller.
    image->x1 = width;
    image->y1 = 1;
    for (size_t i = 0; i < components.size(); ++i) {
        std::ranges::copy(components[i].samples, image->comps[i].data);
        // The creation parameters have no field for alpha, so it is set afterwards.
        image->comps[i].alpha = components[i].isAlpha;
    }
    const QTemporaryDir folder;
    const QString path = folder.filePath(QStringLiteral("image"));
    opj_cparameters_t parameters;
    opj_set_default_encoder_parameters(&parameters);
    // One resolution means no wavelet steps, which suits images one row high and a few pixels
    // wide.
    parameters.numresolution = 1;
    opj_codec_t* codec = opj_create_compress(format);
    opj_stream_t* stream = opj_stream_create_default_file_stream(path.toUtf8(), OPJ_FALSE);
    // The calls depend on this order, and && stops at the first that fails.
    EXPECT_TRUE(opj_setup_encoder(codec, &parameters, image) && opj_start_compress(codec, image, stream) &&
                opj_encode(codec, stream) && opj_end_compress(codec, stream));
    // Closes the file, so it has to come before the reading. The folder goes away with its object,
    // after the bytes have been read.
    opj_stream_destroy(stream);
    opj_destroy_codec(codec);
    opj_image_destroy(image);
    return ReadWholeFile(path);
}

// The options stay at their defaults, under which WebP and JPEG 2000 have to be lossless for the
// exact comparisons to hold.
OpenedImage SaveAndOpen(int format, const PackedDib& image, const ImageInfo& info = {})
{
    return Quandril_OpenMemory(BytesOf(Quandril_SaveMemory(format, image, info, {})));
}

// Blue grows to the right and green downwards, in steps.
PackedDib Blend(int step)
{
    PackedDib image(256, 256, 24);
    const auto rows = EditRows<uint8_t>(image);
    for (int y = 0; y < 256; ++y)
        for (int x = 0; x < 256; ++x) {
            // Integer division rounds down to the step: with 16, x = 37 gives 32.
            const uint8_t color[] = {uint8_t(x / step * step), uint8_t(y / step * step), 77};
            std::copy_n(color, 3, rows[y] + 3 * x);
        }
    return image;
}

// JPEG has no row here: its samples come back only approximately, and its own tests allow a
// tolerance.
constexpr struct {
    int format;
    const char* name;
    std::initializer_list<int> exact; // bit counts that come back as they were
    std::initializer_list<int> palettes;
    bool keepsResolution;
} kFormats[] = {
    {ImageFormat::Png, "PNG", {1, 4, 8, 9, 10, 12, 14, 16, 24, 30, 33, 36, 42, 48}, {1, 4, 8}, true},
    {ImageFormat::Bmp, "BMP", {1, 4, 8, 24}, {1, 4, 8}, true},
    {ImageFormat::Gif, "GIF", {1, 4, 8}, {1, 4, 8}, false},
    {ImageFormat::Tga, "TGA", {1, 4, 8, 24}, {1, 4, 8}, false},
    {ImageFormat::Pnm, "PNM", {1, 8, 9, 10, 12, 14, 16, 24, 30, 33, 36, 42, 48}, {}, false},
    {ImageFormat::WebP, "WebP", {24}, {}, true},
    {ImageFormat::Jpeg2000, "JPEG 2000", {8, 9, 10, 12, 14, 16, 24, 30, 33, 36, 42, 48}, {}, true},
};

} // namespace

TEST(Formats, GiveBackEveryBitAndWhatIsAttached)
{
    ImageInfo info{.measurementBlob = QByteArray(100'001, 'm')};
    info.capture.model = QStringLiteral("Cam 12");
    for (const auto& row : kFormats)
        for (const int bitCount : row.exact) {
            SCOPED_TRACE(testing::Message() << row.name << ", " << bitCount << " bits");
            // An odd width leaves padding at the end of the rows: 301 bytes at 8 bits become 304.
            PackedDib image = TestPicture(301, 203, bitCount);
            image.SetResolution(11'811, 11'811);
            const OpenedImage opened = SaveAndOpen(row.format, image, info);
            EXPECT_TRUE(SameImage(opened.image, image));
            EXPECT_EQ(opened.image.Header().biXPelsPerMeter, row.keepsResolution ? 11'811 : 0);
            // What a format doesn't keep must come back empty, so its own flags pick the
            // expectation.
            const FormatInfo* format = Quandril_GetFmtInfo(row.format);
            EXPECT_EQ(opened.info.measurementBlob, format->keepsBlob ? info.measurementBlob : QByteArray());
            EXPECT_EQ(opened.info.capture.model, format->keepsExif ? info.capture.model : QString());
        }
}

TEST(Formats, KeepPalettes)
{
    for (const auto& row : kFormats)
        for (const int bitCount : row.palettes) {
            SCOPED_TRACE(testing::Message() << row.name << ", " << bitCount << " bits");
            // 33 pixels are one more than 32, so even a 1-bit row goes past its first four bytes.
            const PackedDib image = TestPalettePicture(33, 5, bitCount);
            EXPECT_TRUE(SameImage(SaveAndOpen(row.format, image).image, image));
        }
}

TEST(Formats, KeepTheLookOfWhatTheyCannotHold)
{
    for (const auto& row : kFormats)
        for (const int bitCount : {1, 4, 8, 12, 16, 24, 32, 36, 48}) {
            SCOPED_TRACE(testing::Message() << row.name << ", " << bitCount << " bits");
            const PackedDib image = TestPalettePicture(9, 7, bitCount);
            // Both sides are compared at 24 bits, so a format may store another depth. GIF can be
            // exact even for colour, as 9 * 7 = 63 pixels need no more than 63 palette entries.
            EXPECT_EQ(ColorsOf(SaveAndOpen(row.format, image).image), ColorsOf(image));
        }
}

TEST(Formats, RefuseWhatIsTooWideForThem)
{
    // GIF and TGA have 16-bit sizes, up to 65,535, and WebP ends at 16,383.
    for (const int format : {ImageFormat::Gif, ImageFormat::Tga, ImageFormat::WebP})
        EXPECT_EQ(FailureKeyOf([&] { SaveAndOpen(format, PackedDib(70'000, 1, 8)); }), "ids_toobigforformat") << format;
}

// Transparent pixels are expected as laid over white: red with alpha 128 keeps 255 in red and gets
// 255 * 127 / 255 = 127 in the others, hence pink. A bitmap whose opacity is zero everywhere
// counts as opaque instead, or it would come out blank.
TEST(Formats, ReadWhatOthersWrite)
{
    // Masks for red, green, blue and alpha as little-endian numbers: 0000ff00 is 0x00FF0000. They
    // end at byte 56 of the header, and zeros, two digits a byte, fill it up to 108.
    const QByteArray longHeader = "0000ff00 00ff0000 ff000000 000000ff" + QByteArray(2 * (108 - 56), '0'); // with masks
    // Entries lie as blue, green, red, unused, so index 0 is blue and index 1 green.
    const char* blueAndGreen = "ff000000 00ff0000";
    constexpr uint32_t white = 0xFFFFFF, red = 0xFF0000, green = 0x00FF00, blue = 0x0000FF, pink = 0xFF7F7F, black = 0;
    const auto nothing = [](png_structp, png_infop) {};
    // Makes one colour clear in each colour type used: palette index 1 through the alpha bytes FF
    // 00, grey level 1 or the colour (1, 2, 3) through the key. The palette pixels 0x18 are 0, 1,
    // 2 at 2 bits each, so red, clear and thus white, blue.
    const auto oneIsClear = [](png_structp png, png_infop info) {
        const png_color colors[] = {{255, 0, 0}, {0, 255, 0}, {0, 0, 255}};
        const png_color_16 gray{.red = 1, .green = 2, .blue = 3, .gray = 1};
        // A grey PNG may not have a palette.
        if (png_get_color_type(png, info) == PNG_COLOR_TYPE_PALETTE) png_set_PLTE(png, info, colors, 3);
        png_set_tRNS(png, info, reinterpret_cast<png_const_bytep>("\xFF\0"), 2, &gray);
    };
    // Bitmap rows run from the bottom unless the height is negative. In the row with runs, 03 01
    // is three times index 1, 00 00 ends the line, 00 03 announces three single pixels with one
    // byte of padding, and 00 01 ends the picture; so the green line lies below. In the jump, 00
    // 02 00 01 moves up one line in the same column, and skipped pixels stay at index 0, blue.
    const struct {
        const char* what;
        // The DIB with a palette gets 2 at byte 32, its number of entries. Without a file header
        // no offset tells where the pixels begin, and 0 would stand for all 16 entries of 4 bits.
        QByteArray file;
        // Samples are stretched to 0..255: 50 of 100 is 127.5 and gives 0x80, level 1 of 2 bits
        // gives 85, signed -128 gives 0. In the mirrored TGA, 82 repeats red three times across
        // the row end and 00 adds one blue, so the second row reads blue, red.
        std::vector<uint32_t> colors;
    } rows[] = {
        {"BMP, oldest header", Bmp(12, 1, 2, 24, 0, "", "010203 00 040506 00"), {0x060504, 0x030201}},
        {"BMP, oldest header and a palette", Bmp(12, 3, 1, 1, 0, "ff0000 00ff00", "a0000000"), {green, blue, green}},
        {"BMP, from the top", Bmp(40, 1, -2, 24, 0, "", "010203 00 040506"), {0x030201, 0x060504}},
        {"BMP, 5 bits a colour", Bmp(40, 2, 1, 16, 0, "", "007c 1f00"), {red, blue}},
        {"BMP, 5 and 6 bits", Bmp(40, 2, 1, 16, 3, "00f80000 e0070000 1f000000", "00f8 e007"), {red, green}},
        {"BMP, fourth byte unused", Bmp(40, 1, 1, 32, 0, "", "01020300"), {0x030201}},
        {"BMP, half transparent", Bmp(108, 2, 1, 32, 3, longHeader, "0000ff80 ff0000ff"), {pink, blue}},
        {"BMP, opacity left empty", Bmp(108, 1, 1, 32, 3, longHeader, "01020300"), {0x030201}},
        {"BMP, runs and single pixels",
         Bmp(40, 3, 2, 8, 1, blueAndGreen, "0301 0000 0003 00010000 0001"),
         {blue, green, blue, green, green, green}},
        {"BMP, a jump", Bmp(40, 2, 2, 8, 1, blueAndGreen, "0101 0002 0001 0101 0001"), {blue, green, green, blue}},
        {"BMP, runs of 4 bits", Bmp(40, 3, 1, 4, 2, blueAndGreen, "0310 0001"), {green, blue, green}},
        {"DIB without file header",
         Bmp(40, 3, 1, 4, 2, blueAndGreen, "0310 0001").sliced(14).replace(32, 1, "\2"),
         {green, blue, green}},
        {"DIB with masks", Bmp(40, 2, 1, 16, 3, "00f80000 e0070000 1f000000", "00f8 e007").sliced(14), {red, green}},

        {"TGA, grey with alpha", Tga(3, 2, 1, 16, 0x18, "07ff 0080"), {0x7F7F7F, 0x070707}},
        {"TGA, from the bottom", Tga(2, 1, 2, 24, 0, "010203 040506"), {0x060504, 0x030201}},
        {"TGA, mirrored, a run over two rows", Tga(10, 2, 2, 24, 0x30, "82 0000ff 00 ff0000"), {red, red, blue, red}},
        {"TGA, 5 bits a colour", Tga(2, 1, 1, 16, 0, "007c"), {red}},
        {"TGA, half transparent", Tga(2, 1, 1, 32, 0x28, "0000ff80"), {pink}},

        {"PNM, bits as text", "P1 # one row\n3 1\n101", {black, white, black}},
        {"PNM, bits", "P4\n3 1\n\xA0", {black, white, black}},
        {"PNM, grey as text", "P2\n2 1\n15\n0 15\n", {black, white}},
        {"PNM, colour in per cent", "P3 1 1 100 100 50 0", {0xFF8000}},
        {"PNM, named numbers",
         "P7\nWIDTH 1\nHEIGHT 1\nDEPTH 4\nMAXVAL 255\nTUPLTYPE RGB_ALPHA\nENDHDR\n" + Hex("ff000080"),
         {pink}},

        {"PNG, 2-bit grey", Png(4, 1, PNG_COLOR_TYPE_GRAY, 2, "1b", nothing), {black, 0x555555, 0xAAAAAA, white}},
        {"PNG, 2-bit palette", Png(3, 1, PNG_COLOR_TYPE_PALETTE, 2, "18", oneIsClear), {red, white, blue}},
        {"PNG, one grey transparent", Png(2, 1, PNG_COLOR_TYPE_GRAY, 8, "0001", oneIsClear), {black, white}},
        {"PNG, one deep colour transparent",
         Png(2, 1, PNG_COLOR_TYPE_RGB, 16, "000100020003 ffff00000000", oneIsClear),
         {white, red}},
        {"PNG, half transparent", Png(2, 1, PNG_COLOR_TYPE_RGBA, 8, "ff000080 0000ffff", nothing), {pink, blue}},
        {"PNG, deep grey, half transparent", Png(1, 1, PNG_COLOR_TYPE_GRAY_ALPHA, 16, "00008000", nothing), {0x7F7F7F}},
        {"PNG, interlaced",
         Png(2, 3, PNG_COLOR_TYPE_RGB, 8, "ff000000ff00 0000ffffffff 000000ff0000", nothing, PNG_INTERLACE_ADAM7),
         {red, green, blue, white, black, red}},

        {"JPEG 2000, without a file around it",
         Jpeg2000(OPJ_CODEC_J2K, OPJ_CLRSPC_GRAY, 2, {{{7, 255}}}),
         {0x070707, white}},
        {"JPEG 2000, signed", Jpeg2000(OPJ_CODEC_JP2, OPJ_CLRSPC_GRAY, 2, {{{-128, 127}, 1, 8, true}}), {black, white}},
        {"JPEG 2000, 2 bits", Jpeg2000(OPJ_CODEC_JP2, OPJ_CLRSPC_GRAY, 2, {{{1, 3}, 1, 2}}), {0x555555, white}},
        {"JPEG 2000, half transparent",
         Jpeg2000(OPJ_CODEC_JP2, OPJ_CLRSPC_SRGB, 1, {{{255}}, {{0}}, {{0}}, {{128}, 1, 8, false, true}}),
         {pink}},
        {"JPEG 2000, brightness and half as much colour",
         Jpeg2000(OPJ_CODEC_JP2, OPJ_CLRSPC_SYCC, 4, {{{76, 76, 0, 255}}, {{85, 128}, 2}, {{255, 128}, 2}}),
         {0xFE0000, 0xFE0000, black, white}},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.what);
        // In the last row, brightness 76 with 85 and 255 gives red 76 + 1.402 * 127 = 254 and
        // about 0 for green and blue. Each colour sample serves two columns.
        EXPECT_EQ(ColorsOf(Open(row.file)), row.colors);
    }
}

TEST(Formats, TellWhatTheyLeaveBehind)
{
    const auto own = [](int format) { return Quandril_SaveMemory(format, TestPicture(4, 4, 8), {}, {}); };
    const auto addText = [](png_structp png, png_infop info) {
        char key[] = "Title";
        // png_text wants changeable characters, hence the array; png_set_text copies them, so it
        // may end with the lambda.
        const png_text text{.compression = PNG_TEXT_COMPRESSION_NONE, .key = key, .text = key};
        png_set_text(png, info, &text, 1);
    };
    const QByteArray gif = own(ImageFormat::Gif);
    // For two frames, the first file loses its trailer byte and the second gives what follows its
    // 13 bytes of header and 768 of palette. The JPEG comment goes in behind the two bytes that
    // open the file; its length of 4 counts itself and the two letters.
    const struct {
        const char* what;
        QByteArray file;
        // Compared as a whole, so a loss reported without cause fails too.
        ReadLosses losses;
    } rows[] = {
        {"PNG, alpha",
         Png(1, 1, PNG_COLOR_TYPE_RGBA, 8, "ff000080", [](png_structp, png_infop) {}),
         {.converted = true}},
        {"PNG, text", Png(1, 1, PNG_COLOR_TYPE_GRAY, 8, "00", addText), {.metadata = true}},
        {"JPEG, a comment", own(ImageFormat::Jpeg).insert(2, Hex("fffe 0004 6869")), {.metadata = true}},
        {"GIF, two frames", gif.chopped(1) + gif.sliced(13 + 3 * 256), {.morePages = true}},
        {"GIF, no trailer", gif.chopped(1), {}},
        {"PNM, per cent", "P3 1 1 100 100 50 0", {.scaled = true}},
        {"PNM, two images", own(ImageFormat::Pnm).repeated(2), {.morePages = true}},
        {"TGA, alpha and a name", Tga(2, 1, 1, 32, 0x28, "0000ff80"), {.converted = true, .metadata = true}},
        {"JPEG 2000, two channels",
         Jpeg2000(OPJ_CODEC_J2K, OPJ_CLRSPC_GRAY, 1, {{{7}}, {{8}}}),
         {.moreChannels = true}},
        {"JPEG 2000, signed", Jpeg2000(OPJ_CODEC_JP2, OPJ_CLRSPC_GRAY, 1, {{{-1}, 1, 8, true}}), {.scaled = true}},
    };
    for (const auto& row : rows)
        EXPECT_EQ(Quandril_OpenMemory(BytesOf(row.file)).info.losses, row.losses) << row.what;

    ImageInfo info{.capture = {.gain = 3, .latitude = 1, .comment = QStringLiteral("a")}, .measurementBlob = "b"};
    for (const FormatInfo& format : Quandril_FmtInfo()) {
        if (!format.canWrite || format.id == ImageFormat::Dng) continue;
        // A format that can't hold 36 bits reduces them on writing, which the reader must not
        // report as its own loss.
        const QByteArray file = Quandril_SaveMemory(format.id, TestPicture(9, 9, 36), info, {});
        EXPECT_FALSE(Quandril_OpenMemory(BytesOf(file)).info.losses.Any()) << "our own " << format.description;
    }
}

TEST(Formats, NameTheKindThatTheyCannotRead)
{
    QByteArray jpeg = Quandril_SaveMemory(ImageFormat::Jpeg, TestPicture(4, 4, 8), {}, {});
    // The frame header of a grey picture is 8 + 3 = 11 bytes long, 0x000b. The new bytes make it
    // extended sequential with 12 bits a sample. If the pattern weren't there, the file would open
    // and the test would fail.
    jpeg.replace(Hex("ffc0 000b 08"), Hex("ffc1 000b 0c"));
    EXPECT_EQ(UnsupportedKindOf([&] { Open(jpeg); }), "JPEG, 12-bit");
}

TEST(Gif, PlacesTheFirstPicture)
{
    // A column of eight pixels, as an interlaced file has them.
    PackedDib image(1, 8, 8);
    const auto rows = EditRows<uint8_t>(image);
    // Eight interlaced rows are stored as 0, then 4, then 2 and 6, then the odd ones. Each stored
    // row holds the number of the line it belongs to, so the levels come out ascending once the
    // reader has placed them.
    for (int y = 0; const int level : {0, 4, 2, 6, 1, 3, 5, 7})
        rows[y++][0] = uint8_t(level);
    QByteArray file = Quandril_SaveMemory(ImageFormat::Gif, image, {}, {});
    const int frame = 13 + 3 * 256; // behind header and palette
    // The flags of the image descriptor, with the interlace bit alone set.
    file[frame + 9] = 0x40;
    EXPECT_EQ(ColorsOf(Open(file)),
              (std::vector<uint32_t>{0, 0x010101, 0x020202, 0x030303, 0x040404, 0x050505, 0x060606, 0x070707}));

    // The same in the second column of a wider screen, with one level transparent.
    file[6] = 2;
    // The left edge of the picture. It is set before the insertion, which moves the descriptor by
    // 8 bytes.
    file[frame + 1] = 1;
    // A graphic control extension: flag 01 turns transparency on, and 03 is the index it applies
    // to.
    file.insert(frame, Hex("21f9 04 01 0000 03 00"));
    const auto colors = ColorsOf(Open(file));
    ASSERT_EQ(colors.size(), 16u);
    EXPECT_EQ(colors[0], 0xFFFFFFu);
    // With two columns, number 5 is row 2, column 1. Number 7, one row below, has the transparent
    // level 3, and number 0 lies in the column left free.
    EXPECT_EQ(colors[5], 0x020202u);
    EXPECT_EQ(colors[7], 0xFFFFFFu);
}

TEST(Gif, FindsAPaletteForColors)
{
    const PackedDib few = Blend(16), many = Blend(1); // 256 colours, and 65536 of which each gets one that lies near
    EXPECT_TRUE(SameImage(ExpandDibTo24(SaveAndOpen(ImageFormat::Gif, few).image), few));
    EXPECT_LE(LargestDifference(ExpandDibTo24(SaveAndOpen(ImageFormat::Gif, many).image), many), 16);
}

TEST(Formats, ObeyTheQuality)
{
    const PackedDib image = Blend(1);
    for (const int format : {ImageFormat::WebP, ImageFormat::Jpeg2000}) {
        SCOPED_TRACE(format);
        const QByteArray good = Quandril_SaveMemory(format, image, {}, {.quality = 95, .lossless = false});
        const QByteArray poor = Quandril_SaveMemory(format, image, {}, {.quality = 20, .lossless = false});
        // The sizes show that the quality reaches the encoder, and the tolerance that a high one
        // stays close to the picture.
        EXPECT_LT(poor.size(), good.size());
        EXPECT_LE(LargestDifference(Open(good), image), 16);
    }
}

TEST(WebP, ShowsTheFirstFrameOfAnAnimation)
{
    PackedDib image(2, 1, 24);
    std::ranges::fill(std::span(image.EditBits(), 6), uint8_t(9));
    const QByteArray still = Quandril_SaveMemory(ImageFormat::WebP, image, {}, {});
    WebPMux* mux = WebPMuxNew();
    // WebP stores offsets halved, so they have to be even. The frame covers columns 2 and 3 of the
    // canvas of 4, and the free columns must come out white.
    WebPMuxFrameInfo frame{.bitstream = {BytesOf(still).data(), size_t(still.size())},
                           .x_offset = 2,
                           .duration = 9,
                           .id = WEBP_CHUNK_ANMF};
    for (int i = 0; i < 2; ++i)
        ASSERT_EQ(WebPMuxPushFrame(mux, &frame, 1), WEBP_MUX_OK);
    const WebPMuxAnimParams params{};
    WebPMuxSetAnimationParams(mux, &params);
    WebPMuxSetCanvasSize(mux, 4, 1);
    WebPData file{};
    ASSERT_EQ(WebPMuxAssemble(mux, &file), WEBP_MUX_OK);
    EXPECT_EQ(ColorsOf(Quandril_OpenMemory({file.bytes, file.size}).image),
              (std::vector<uint32_t>{0xFFFFFF, 0xFFFFFF, 0x090909, 0x090909}));
    // WebPMuxAssemble allocated these bytes, so they are freed only after the last use.
    WebPDataClear(&file);
    WebPMuxDelete(mux);
}

TEST(Formats, LeaveRareOnesToQt)
{
    const PackedDib drawing = Open("<svg xmlns='http://www.w3.org/2000/svg' width='20' height='10'><rect width='10' "
                                   "height='10' fill='#f00'/></svg>");
    EXPECT_EQ(drawing.Width(), 1024); // a drawing has no pixels of its own
    EXPECT_EQ(drawing.Height(), 512);
    const auto colors = ColorsOf(drawing);
    // The square fills the left half of the drawing. Number 1023, the last of the top row, lies
    // outside it and has to be white.
    EXPECT_EQ(colors[0], 0xFF0000u);
    EXPECT_EQ(colors[1023], 0xFFFFFFu);

    QImage icon(2, 1, QImage::Format_ARGB32);
    icon.setPixel(0, 0, 0xFF102030);
    // Fully transparent, so white is expected although its colour bits say black.
    icon.setPixel(1, 0, 0);
    for (const char* format : {"ICO", "XPM"}) {
        SCOPED_TRACE(format);
        QByteArray file;
        QBuffer buffer(&file);
        ASSERT_TRUE(icon.save(&buffer, format));
        EXPECT_EQ(ColorsOf(Open(file)), (std::vector<uint32_t>{0x102030, 0xFFFFFF}));
    }
}

TEST(Formats, FailClearlyWhenDamaged)
{
    for (const auto& row : kFormats)
        for (const int bitCount : {8, 24}) {
            SCOPED_TRACE(testing::Message() << row.name << ", " << bitCount << " bits");
            // Unlike the GIF that lacks just its trailer, the shortened files lose pixel data, and
            // a partly filled picture doesn't count as success.
            const QByteArray file = Quandril_SaveMemory(row.format, TestPicture(61, 43, bitCount), {}, {});
            for (const double part : {0.05, 0.5, 0.9})
                EXPECT_EQ(FailureKeyOf([&] { Open(file.first(qsizetype(double(file.size()) * part))); }),
                          "ids_errordata")
                    << part;
        }
}

// The bitmap claims 60,000 * 60,000 = 3.6 billion pixels, and its run-length data ends at once
// with 0001, so few bytes are no contradiction in themselves.
TEST(Formats, RefuseBombsAtOnce)
{
    // A few bytes that stand for billions of pixels.
    EXPECT_EQ(FailureKeyOf([] { Open(Bmp(40, 60'000, 60'000, 8, 1, "00000000", "0001")); }), "ids_errordata");
    QByteArray gif = Quandril_SaveMemory(ImageFormat::Gif, PackedDib(1, 1, 8), {}, {});
    // Width and height of the screen become 65,535 each, while the frame stays at one pixel.
    gif.replace(6, 4, Hex("ffffffff"));
    EXPECT_EQ(FailureKeyOf([&] { Open(gif); }), "ids_errordata");
}
