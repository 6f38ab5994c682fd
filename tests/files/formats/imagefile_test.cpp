#include "files/formats/imagefile.h"

#include "base/bytes.h"
#include "base/files.h"
#include "files/formats/storeddepth.h"
#include "image/convert.h"
#include "image/dib.h"
#include "image/pixels.h"
#include "platform/quandril/cameraraw.h"
#include "testprogram.h"

#include <QTemporaryDir>
#include <bzlib.h>
#include <cstring>

using namespace Qt::StringLiterals;

namespace {
PackedDib Sample(int bits)
{
    PackedDib image(37, 11, bits);
    uint8_t* pixels = image.EditBits();
    for (int64_t i = 0; i < image.Stride() * image.Height(); ++i)
        pixels[i] = uint8_t(i % 7); // small enough for any bit count
    return image;
}

QByteArray BlockOf(const PackedDib& image)
{
    return {reinterpret_cast<const char*>(image.Bytes().data()), qsizetype(image.Bytes().size())};
}

QByteArray WithFileHeader(const QByteArray& block, int pixelOffset)
{
    ByteWriter writer;
    writer.Write('B');
    writer.Write('M');
    writer.Write<uint32_t>(uint32_t(14 + block.size()));
    writer.Write<uint32_t>(0);
    writer.Write<uint32_t>(uint32_t(14 + pixelOffset));
    return writer.Bytes() + block;
}

QByteArray Zlib(const QByteArray& bytes)
{
    return qCompress(bytes).mid(4); // less the length that Qt puts before it
}

QByteArray Bzip2(const QByteArray& bytes)
{
    QByteArray packed(bytes.size() + 1000, '\0');
    auto size = unsigned(packed.size());
    BZ2_bzBuffToBuffCompress(packed.data(), &size, const_cast<char*>(bytes.data()), unsigned(bytes.size()), 9, 0, 0);
    return packed.first(size);
}

PackedDib Load(const QByteArray& bytes)
{
    return LoadDib({reinterpret_cast<const uint8_t*>(bytes.constData()), size_t(bytes.size())});
}
} // namespace

TEST(LoadDib, EveryWrapping)
{
    for (const int bits : {8, 12, 16, 24, 48}) {
        const PackedDib image = Sample(bits);
        const QByteArray block = BlockOf(image), file = WithFileHeader(block, 40 + PaletteEntries(bits) * 4);
        const std::pair<const char*, QByteArray> streams[] = {{"block", block},
                                                              {"file", file},
                                                              {"zlib", Zlib(block)},
                                                              {"bzip2", Bzip2(block)},
                                                              {"packed file", Bzip2(file)}};
        for (const auto& [what, stream] : streams)
            EXPECT_TRUE(SameImage(Load(stream), image)) << what << " of " << bits << " bits";
    }
}

TEST(LoadDib, AJpegInside)
{
    const QByteArray jpeg = Quandril_SaveMemory(ImageFormat::Jpeg, Sample(24), {}, {.quality = 95});
    const BitmapInfoHeader header{
        .biWidth = 37, .biHeight = 11, .biCompression = 4, .biSizeImage = uint32_t(jpeg.size())};
    const QByteArray stream = QByteArray(reinterpret_cast<const char*>(&header), sizeof(header)) + jpeg;
    EXPECT_EQ(Load(stream).Width(), 37);
    EXPECT_EQ(Load(Zlib(stream)).Height(), 11);
}

TEST(LoadDib, DamagedAndHostileStreams)
{
    const QByteArray block = BlockOf(Sample(24));
    QByteArray giant = block;
    const int32_t size = INT32_MAX;
    std::memcpy(giant.data() + 4, &size, 4);
    std::memcpy(giant.data() + 8, &size, 4);
    const struct {
        const char* what;
        QByteArray stream;
        const char* key;
    } rows[] = {
        {"nothing", {}, "ids_errordata"},
        {"cut off", block.chopped(1), "ids_errordata"},
        {"cut off while packed", Bzip2(block).chopped(30), "ids_errordata"},
        {"not even a header packed", Zlib("x"), "ids_errordata"},
        {"claims more than there is", giant, "ids_errordata"},
        {"claims more than fits, packed", Zlib(giant), "ids_imagetoobig"},
        {"file header alone", "BM", "ids_errordata"},
    };
    for (const auto& row : rows)
        EXPECT_EQ(FailureKeyOf([&] { Load(row.stream); }), row.key) << row.what;
}

TEST(ImageFile, ADarkPartIsShownInTheRangeOfTheWhole)
{
    const QTemporaryDir folder;
    for (const char* name : {"a.tif", "a.png", "a.jp2", "a.dng", "a.fits", "a.pnm"})
        for (const int channels : {1, 3})
            for (const int bits : {12, 16}) {
                SCOPED_TRACE(testing::Message() << name << ", " << channels << " x " << bits);
                PackedDib whole(2, 1, 16 * channels);
                MapSamples(whole, [bits](int, int) { return (1 << bits) - 1; });
                std::fill_n(EditRows<uint16_t>(whole)[0], channels, uint16_t(300));
                ImageInfo info;
                FitDisplayDepth(whole, info); // as one of another program is opened
                ASSERT_EQ(whole.BitCount(), bits * channels);

                const QString path = folder.filePath(QLatin1String(name));
                const PackedDib dark = DibCopyRect(whole, {0, 0, 1, 1});
                SaveImageFile(path, dark, info, {});
                EXPECT_TRUE(SameImage(OpenImageForDisplay(path).image, dark));
                EXPECT_EQ(PixelAt(OpenImageFile(path).image, 0, 0).blue, 300) << "in the file, too";
            }
}

TEST(ImageFile, ADngOfFewBitsIsAsBrightElsewhere)
{
    PackedDib half(64, 48, 12);
    MapSamples(half, [](int, int) { return 2048; });
    const QTemporaryDir folder;
    const QString path = folder.filePath(u"a.dng"_s);
    SaveImageFile(path, half, {.storedBits = 16}, {});
    EXPECT_NEAR(PixelAt(ReadCameraRaw(SpanOf(ReadWholeFile(path)), nullptr).image, 30, 20).green, 32'784, 100);
}

TEST(ImageFile, ADepthIsBelievedUnlessASampleExceedsIt)
{
    const struct {
        int namedBits, largest, shownBits;
    } rows[] = {{0, 300, 10}, {0, 1100, 12}, {12, 300, 12}, {14, 300, 14}, {16, 300, 16}, {10, 1100, 12}, {11, 9, 12}};
    for (const auto& row : rows) {
        PackedDib image(1, 1, 16);
        EditRows<uint16_t>(image)[0][0] = uint16_t(row.largest);
        ImageInfo info{.storedBits = row.namedBits};
        FitDisplayDepth(image, info);
        EXPECT_EQ(image.BitCount(), row.shownBits) << row.namedBits << " bits, " << row.largest;
        EXPECT_EQ(info.storedBits, 16);
    }
}

TEST(ImageFile, OpensByKind)
{
    const QTemporaryDir folder;
    const PackedDib image = Sample(12);
    ReplaceFile(folder.filePath(u"a.TFT"_s), BlockOf(image));
    EXPECT_TRUE(SameImage(OpenImageFile(folder.filePath(u"a.TFT"_s)).image, image));
    SaveImageFile(folder.filePath(u"a.png"_s), Sample(24), {}, {});
    EXPECT_TRUE(SameImage(OpenImageFile(folder.filePath(u"a.png"_s)).image, Sample(24)));

    const QString damaged = folder.filePath(u"damaged.tft"_s);
    ReplaceFile(damaged, "no picture");
    try {
        OpenImageFile(damaged);
        ADD_FAILURE();
    } catch (const Failure& failure) {
        EXPECT_EQ(failure.Arguments(), QStringList(damaged)) << "the user is told which file";
    }
}
