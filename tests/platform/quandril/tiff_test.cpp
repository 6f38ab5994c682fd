#include "pictures.h"
#include "platform/quandril/codec.h"
#include "platform/quandril/tiff.h"

#include <QProcess>
#include <QTemporaryDir>
#include <functional>
#include <tiffio.h>

namespace {

// A picture by another program: the fields and then the rows, or tiles, of raw samples.
struct ForeignTiff {
    int width = 0, height = 0, bits = 8, samples = 1, photometric = PHOTOMETRIC_MINISBLACK;
    std::vector<std::pair<int, int>> fields;
    std::vector<uint8_t> pixels; // whole rows, one colour after the other when planar
    const char* mode = "w";
    std::function<void(TIFF*)> addTags{};
};

OpenedImage OpenForeign(const ForeignTiff& foreign)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath(QStringLiteral("foreign.tif"));
    TIFF* tiff = TIFFOpen(path.toUtf8(), foreign.mode);
    TIFFSetField(tiff, TIFFTAG_IMAGEWIDTH, foreign.width);
    TIFFSetField(tiff, TIFFTAG_IMAGELENGTH, foreign.height);
    TIFFSetField(tiff, TIFFTAG_BITSPERSAMPLE, foreign.bits);
    TIFFSetField(tiff, TIFFTAG_SAMPLESPERPIXEL, foreign.samples);
    TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC, foreign.photometric);
    TIFFSetField(tiff, TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG);
    for (const auto& [tag, value] : foreign.fields)
        TIFFSetField(tiff, uint32_t(tag), value);
    if (foreign.addTags) foreign.addTags(tiff);
    std::vector<uint8_t> pixels = foreign.pixels;
    if (TIFFIsTiled(tiff)) {
        TIFFWriteTile(tiff, pixels.data(), 0, 0, 0, 0);
    } else if (foreign.photometric == PHOTOMETRIC_YCBCR) {
        TIFFWriteRawStrip(tiff, 0, pixels.data(), tmsize_t(pixels.size()));
    } else {
        const int64_t rowBytes = TIFFScanlineSize(tiff);
        for (int64_t row = 0; row < int64_t(pixels.size()) / rowBytes; ++row)
            TIFFWriteScanline(tiff, pixels.data() + row * rowBytes, uint32_t(row % foreign.height),
                              uint16_t(row / foreign.height));
    }
    TIFFClose(tiff);
    return Quandril_Open(path);
}

PackedDib ReadForeign(const ForeignTiff& foreign)
{
    return OpenForeign(foreign).image;
}

std::vector<int> SamplesOf(const PackedDib& image) // row by row from the top, as stored
{
    std::vector<int> samples;
    const bool isDeep = image.Kind() == PixelKind::Gray16 || image.Kind() == PixelKind::Bgr48;
    const int64_t count =
        image.Width() * (PaletteEntries(image.BitCount()) || image.Kind() == PixelKind::Gray16 ? 1 : 3);
    for (int y = 0; y < image.Height(); ++y)
        for (int64_t i = 0; i < count; ++i)
            samples.push_back(isDeep ? reinterpret_cast<const uint16_t*>(image.Row(y))[i] : image.Row(y)[i]);
    return samples;
}

template <class T> std::vector<uint8_t> RawBytes(std::initializer_list<T> numbers)
{
    const auto* bytes = reinterpret_cast<const uint8_t*>(numbers.begin());
    return {bytes, bytes + numbers.size() * sizeof(T)};
}

} // namespace

TEST(Tiff, GivesBackEveryBitAndPleasesOthers)
{
    const QTemporaryDir folder;
    ImageInfo info{.measurementBlob = QByteArray(100'001, 'm')};
    info.capture.model = QStringLiteral("Cam 12");
    info.capture.latitude = 51'000'001;
    info.capture.object = QStringLiteral("M 31");
    QStringList paths;
    for (const int bitCount : {1, 4, 8, 9, 10, 12, 14, 16, 24, 30, 33, 36, 42, 48})
        for (const auto compression : {TiffCompression::None, TiffCompression::Lzw, TiffCompression::Deflate}) {
            SCOPED_TRACE(testing::Message() << bitCount << " bits, compression " << int(compression));
            PackedDib image = TestPicture(601, 403, bitCount);
            image.SetResolution(11'811, 11'811);
            paths += folder.filePath(QStringLiteral("%1-%2.tif").arg(bitCount).arg(int(compression)));
            Quandril_Save(paths.back(), image, info, {.tiff = compression});
            const OpenedImage opened = Quandril_Open(paths.back());
            EXPECT_TRUE(SameImage(opened.image, image));
            EXPECT_EQ(opened.image.Header().biXPelsPerMeter, 11'811);
            EXPECT_EQ(opened.info, info);
        }

    QProcess other;
    other.start(QStringLiteral("tiffinfo"), QStringList(QStringLiteral("-D")) + paths); // reads the pixels too
    ASSERT_TRUE(other.waitForFinished());
    EXPECT_EQ(other.exitCode(), 0);
    EXPECT_EQ(other.readAllStandardError().toStdString(), "");
}

TEST(Tiff, TellsOthersTheScaleAndKeepsItsOwnResolution)
{
    const struct {
        double scale;
        int dotsPerMetre;
        const char* description;
        double resolution;
        int unit;
        const char* written;
    } rows[] = {{3'995'512.34, 2835, "", 3.99551234, RESUNIT_NONE, "ImageJ=\nunit=micron"},
                {3'995'512.34, 0, "Onion", 3.99551234, RESUNIT_NONE, "Onion"},
                {12.5, 0, "", 0.0000125, RESUNIT_NONE, "ImageJ=\nunit=micron"},
                {0, 11'811, "", 118.11, RESUNIT_CENTIMETER, ""}};
    for (const auto& row : rows) {
        SCOPED_TRACE(testing::Message() << row.scale << ", " << row.dotsPerMetre);
        PackedDib image = TestPicture(4, 3, 24);
        image.SetResolution(row.dotsPerMetre, row.dotsPerMetre);
        ImageInfo info;
        info.capture.description = QLatin1String(row.description);
        const QByteArray file = Quandril_SaveMemory(ImageFormat::Tiff, image, info, {.tiffScale = row.scale});
        const TiffDirectory first = TiffStructure(file).First();
        EXPECT_NEAR(first.Number(TIFFTAG_XRESOLUTION), row.resolution, 1e-9);
        EXPECT_NEAR(first.Number(TIFFTAG_YRESOLUTION), row.resolution, 1e-9);
        EXPECT_EQ(first.Number(TIFFTAG_RESOLUTIONUNIT), row.unit);
        EXPECT_EQ(first.Text(TIFFTAG_IMAGEDESCRIPTION), QLatin1String(row.written));
        const OpenedImage opened = Quandril_OpenMemory(BytesOf(file));
        EXPECT_EQ(opened.image.Header().biXPelsPerMeter, row.dotsPerMetre);
        EXPECT_EQ(opened.info, info) << "or Save would ask for a new name";
        EXPECT_EQ(Quandril_SaveMemory(ImageFormat::Png, image, info, {.tiffScale = row.scale}),
                  Quandril_SaveMemory(ImageFormat::Png, image, info, {}));
    }
}

TEST(Tiff, KeepsPalettes)
{
    for (const int bitCount : {1, 4, 8}) {
        SCOPED_TRACE(bitCount);
        const PackedDib image = TestPalettePicture(33, 5, bitCount);
        EXPECT_TRUE(SameImage(Quandril_OpenMemory(BytesOf(Quandril_SaveMemory(ImageFormat::Tiff, image, {}, {}))).image,
                              image));
    }
}

TEST(Tiff, ReadsWhatOthersWrite)
{
    const struct {
        const char* what;
        ForeignTiff file;
        int bitCount;
        std::vector<int> samples; // blue first
    } rows[] = {
        {"white is zero", {2, 1, 8, 1, PHOTOMETRIC_MINISWHITE, {}, {0, 200}}, 8, {255, 55}},
        {"2-bit grey", {4, 1, 2, 1, PHOTOMETRIC_MINISBLACK, {}, {0b00011011}}, 8, {0, 85, 170, 255}},
        {"12 bits, packed", {2, 1, 12, 1, PHOTOMETRIC_MINISBLACK, {}, {0xFF, 0xF1, 0x23}}, 12, {0xFFF, 0x123}},
        {"16-bit grey, white is zero", {1, 1, 16, 1, PHOTOMETRIC_MINISWHITE, {}, RawBytes<uint16_t>({1})}, 16, {65534}},
        {"colour, compressed as one strip",
         {1,
          2,
          8,
          3,
          PHOTOMETRIC_RGB,
          {{TIFFTAG_COMPRESSION, COMPRESSION_LZW}, {TIFFTAG_ROWSPERSTRIP, 2}},
          {1, 2, 3, 4, 5, 6}},
         24,
         {3, 2, 1, 6, 5, 4}},
        {"colour with opacity", {1, 1, 8, 4, PHOTOMETRIC_RGB, {}, {1, 2, 3, 0}}, 24, {3, 2, 1}},
        {"colours apart",
         {2, 1, 8, 3, PHOTOMETRIC_RGB, {{TIFFTAG_PLANARCONFIG, PLANARCONFIG_SEPARATE}}, {1, 2, 3, 4, 5, 6}},
         24,
         {5, 3, 1, 6, 4, 2}},
        {"deep colours apart",
         {1, 1, 16, 3, PHOTOMETRIC_RGB, {{TIFFTAG_PLANARCONFIG, PLANARCONFIG_SEPARATE}}, RawBytes<uint16_t>({1, 2, 3})},
         48,
         {3, 2, 1}},
        {"fractions, by their range",
         {4,
          1,
          32,
          1,
          PHOTOMETRIC_MINISBLACK,
          {{TIFFTAG_SAMPLEFORMAT, SAMPLEFORMAT_IEEEFP}},
          RawBytes({-1.f, 0.f, 1.f, NAN})},
         16,
         {0, 32768, 65535, 0}},
        {"signed numbers",
         {2, 1, 16, 1, PHOTOMETRIC_MINISBLACK, {{TIFFTAG_SAMPLEFORMAT, SAMPLEFORMAT_INT}}, RawBytes<int16_t>({-5, 5})},
         16,
         {0, 65535}},
        {"signed numbers that fit",
         {2,
          1,
          16,
          1,
          PHOTOMETRIC_MINISBLACK,
          {{TIFFTAG_SAMPLEFORMAT, SAMPLEFORMAT_INT}},
          RawBytes<int16_t>({100, 199})},
         16,
         {100, 199}},
        {"32 bits that fit", {2, 1, 32, 1, PHOTOMETRIC_MINISBLACK, {}, RawBytes<uint32_t>({7, 65535})}, 16, {7, 65535}},
        {"32 bits, close together",
         {2, 1, 32, 1, PHOTOMETRIC_MINISBLACK, {}, RawBytes<uint32_t>({1u << 30, (1u << 30) + 1})},
         16,
         {0, 65535}},
        {"YCbCr 4:2:0, uncompressed",
         {64, 64, 8, 3, PHOTOMETRIC_YCBCR, {}, std::vector<uint8_t>(64 * 64 * 3 / 2, 128)},
         24,
         std::vector(64 * 64 * 3, 128)},
        {"CMYK", {1, 1, 8, 4, PHOTOMETRIC_SEPARATED, {}, {255, 0, 0, 0}}, 24, {255, 255, 0}},
        {"more than 4 GB possible", {1, 1, 8, 1, PHOTOMETRIC_MINISBLACK, {}, {7}, "w8"}, 8, {7}},
        {"big-endian", {1, 1, 16, 1, PHOTOMETRIC_MINISBLACK, {}, RawBytes<uint16_t>({0x1234}), "wb"}, 16, {0x1234}},
        {"lying",
         {2, 1, 8, 1, PHOTOMETRIC_MINISBLACK, {{TIFFTAG_ORIENTATION, ORIENTATION_RIGHTTOP}}, {7, 8}},
         8,
         {7, 8}},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.what);
        const PackedDib image = ReadForeign(row.file);
        EXPECT_EQ(image.BitCount(), row.bitCount);
        EXPECT_EQ(SamplesOf(image), row.samples);
    }
}

TEST(Tiff, TellsWhatItLeavesBehind)
{
    const auto gray = [](std::function<void(TIFF*)> addTags) {
        return ForeignTiff{.width = 1, .height = 1, .pixels = {1}, .addTags = std::move(addTags)};
    };
    const auto numbers = [](int format, int bits, std::vector<uint8_t> pixels) {
        return ForeignTiff{2, 1, bits, 1, PHOTOMETRIC_MINISBLACK, {{TIFFTAG_SAMPLEFORMAT, format}}, std::move(pixels)};
    };
    const struct {
        const char* what;
        ForeignTiff file;
        ReadLosses losses;
    } rows[] = {
        {"plain", gray([](TIFF* tiff) { TIFFSetField(tiff, TIFFTAG_IMAGEDESCRIPTION, "Onion"); }), {}},
        {"four grey samples", {1, 1, 8, 4, PHOTOMETRIC_MINISBLACK, {}, {1, 2, 3, 4}}, {.moreChannels = true}},
        {"a stack behind one directory",
         gray([](TIFF* tiff) { TIFFSetField(tiff, TIFFTAG_IMAGEDESCRIPTION, "a=1\nimages=5\n"); }),
         {.morePages = true, .metadata = true}},
        {"a resolution without a unit",
         gray([](TIFF* tiff) {
             TIFFSetField(tiff, TIFFTAG_RESOLUTIONUNIT, RESUNIT_NONE);
             TIFFSetField(tiff, TIFFTAG_XRESOLUTION, 3.07);
         }),
         {.metadata = true}},
        {"a foreign tag", gray([](TIFF* tiff) { TIFFSetField(tiff, TIFFTAG_MAKE, "Somebody"); }), {.metadata = true}},
        {"whole numbers", numbers(SAMPLEFORMAT_IEEEFP, 32, RawBytes({1.f, 9.f})), {.converted = true}},
        {"not a number", numbers(SAMPLEFORMAT_IEEEFP, 32, RawBytes({1.f, NAN})), {.clipped = true, .converted = true}},
        {"fractions", numbers(SAMPLEFORMAT_IEEEFP, 32, RawBytes({1.f, 1.5f})), {.scaled = true, .converted = true}},
        {"negative", numbers(SAMPLEFORMAT_INT, 16, RawBytes<int16_t>({-1, 1})), {.scaled = true, .converted = true}},
        {"CMYK", {1, 1, 8, 4, PHOTOMETRIC_SEPARATED, {}, {255, 0, 0, 0}}, {.converted = true}},
    };
    for (const auto& row : rows)
        EXPECT_EQ(OpenForeign(row.file).info.losses, row.losses) << row.what;
    EXPECT_EQ(OpenForeign(rows[2].file).info.capture, CaptureInfo()) << "a saved copy mustn't claim to be a stack";
}

TEST(Tiff, TellsTheDepthThatTheFileNames)
{
    const auto maximum = [](int value) {
        return [value](TIFF* tiff) { TIFFSetField(tiff, TIFFTAG_MAXSAMPLEVALUE, value); };
    };
    const auto describe = [](const char* text) {
        return [text](TIFF* tiff) { TIFFSetField(tiff, TIFFTAG_IMAGEDESCRIPTION, text); };
    };
    const struct {
        const char* what;
        int bits;
        std::function<void(TIFF*)> addTags;
        int storedBits;
    } rows[] = {
        {"nothing", 16, {}, 0},
        {"10 bits", 16, maximum(1023), 10},
        {"14 bits", 16, maximum(16383), 14},
        {"the brightest pixel", 16, maximum(4094), 0},
        {"the sample type", 16, maximum(65535), 0},
        {"8 bits", 8, maximum(1023), 0},
        {"OME", 16, describe("<OME><Pixels Type=\"uint16\" SignificantBits=\"12\"/></OME>"), 12},
        {"OME that doesn't know", 16, describe("<OME><Pixels Type=\"uint16\" SignificantBits=\"16\"/></OME>"), 0},
    };
    for (const auto& row : rows) {
        const std::vector<uint8_t> pixel(size_t(row.bits / 8), 1);
        const ForeignTiff file{.width = 1, .height = 1, .bits = row.bits, .pixels = pixel, .addTags = row.addTags};
        EXPECT_EQ(OpenForeign(file).info.storedBits, row.storedBits) << row.what;
    }
}

TEST(Tiff, NamesTheKindThatItCannotRead)
{
    EXPECT_EQ(UnsupportedKindOf([] {
                  OpenForeign({1, 1, 16, 4, PHOTOMETRIC_SEPARATED, {}, std::vector<uint8_t>(8)});
              }),
              "TIFF, 16-bit CMYK");
    EXPECT_EQ(
        UnsupportedKindOf([] {
            OpenForeign({1, 1, 16, 1, PHOTOMETRIC_MINISBLACK, {{TIFFTAG_SAMPLEFORMAT, SAMPLEFORMAT_IEEEFP}}, {0, 0}});
        }),
        "TIFF, 16-bit floating-point");
}

TEST(Tiff, ReadsOnlyTheFirstPageOfAStack)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath(QStringLiteral("stack.tif"));
    const PackedDib image = TestPicture(601, 403, 36);
    const ImageInfo info{.capture = {.gain = 7, .latitude = 5}, .measurementBlob = QByteArray(300'000, 'm')};
    for (const auto compression : {TiffCompression::None, TiffCompression::Lzw}) {
        Quandril_Save(path, image, info, {.tiff = compression});
        ASSERT_TRUE(QFile::resize(path, int64_t(1) << 36)) << "a hole, larger than the memory";
        const OpenedImage opened = Quandril_Open(path);
        EXPECT_TRUE(SameImage(opened.image, image));
        EXPECT_EQ(opened.info, info);
    }
}

TEST(Tiff, AThumbnailIsNoPage)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath(QStringLiteral("pages.tif"));
    for (const std::vector<int>& types : {std::vector{0, 1}, {0, 0}, {0, 1, 0}}) {
        TIFF* tiff = TIFFOpen(path.toUtf8(), "w");
        for (const int type : types) {
            uint8_t pixel = 0;
            for (const uint32_t tag : {TIFFTAG_IMAGEWIDTH, TIFFTAG_IMAGELENGTH, TIFFTAG_PHOTOMETRIC})
                TIFFSetField(tiff, tag, 1);
            TIFFSetField(tiff, TIFFTAG_SUBFILETYPE, type * FILETYPE_REDUCEDIMAGE);
            TIFFWriteScanline(tiff, &pixel, 0, 0);
            TIFFWriteDirectory(tiff);
        }
        TIFFClose(tiff);
        EXPECT_EQ(Quandril_Open(path).info.losses.morePages, types.back() == 0);
    }
}

TEST(Tiff, ReadsTilesOfAllDepths)
{
    for (const int bits : {1, 8, 16}) {
        SCOPED_TRACE(bits);
        std::vector<uint8_t> tile(size_t(32 * 16 * bits / 8));
        for (size_t i = 0; i < tile.size(); ++i)
            tile[i] = uint8_t(i * 7);
        const PackedDib image = ReadForeign(
            {30, 13, bits, 1, PHOTOMETRIC_MINISBLACK, {{TIFFTAG_TILEWIDTH, 32}, {TIFFTAG_TILELENGTH, 16}}, tile});
        ASSERT_EQ(image.Height(), 13);
        for (int y = 0; y < 13; ++y)
            for (int i = 0; i < 30 * bits / 8; ++i)
                ASSERT_EQ(image.Row(y)[i], tile[size_t(y * 32 * bits / 8 + i)]);
    }
}

TEST(Tiff, BombsAreRefusedAtOnce)
{
    const struct {
        const char* what;
        uint32_t width, height;
        const char* failure;
    } rows[] = {
        {"beyond all memory", 1'000'000, 1'000'000, "ids_imagetoobig"},
        {"rows of half a gigabyte", 500'000'000, 1, "ids_errordata"},
        {"no height", 60, 0, "ids_errordata"},
    };
    for (const auto& row : rows)
        for (const auto compression : {TiffCompression::None, TiffCompression::Deflate}) {
            SCOPED_TRACE(row.what);
            const QByteArray file =
                WriteTiff(TestPicture(60, 40, 8), {}, compression,
                          {TiffLongs(TIFFTAG_IMAGEWIDTH, {row.width}), TiffLongs(TIFFTAG_IMAGELENGTH, {row.height})});
            EXPECT_EQ(FailureKeyOf([&] { Quandril_OpenMemory(BytesOf(file)); }), row.failure);
        }
}
