/*
 * Checks JPEG where an exact round trip can't: pictures within a tolerance, printers' colours, cut
 * files and false sizes. SmoothPicture feeds our own writer, while WriteWithLibrary calls libjpeg
 * directly for colour spaces and modes that a test chooses. Some tests then change bytes in the
 * finished file, so they depend on where its markers stand.
 */
#include "pictures.h"
#include "platform/quandril/codec.h"

#include <cstdio>
#include <cstring>

#include <jpeglib.h>

namespace {

// Channels are whole bytes, bitCount / 8 of them, so this is for 8 and 24 bits; grey gets the
// horizontal ramp alone.
PackedDib SmoothPicture(int width, int height, int bitCount)
{
    PackedDib image(width, height, bitCount);
    const auto rows = EditRows<uint8_t>(image);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            for (int i = 0; i < bitCount / 8; ++i)
                rows[y][x * bitCount / 8 + i] = uint8_t((i == 0   ? x
                                                         : i == 1 ? y
                                                                  : 255 - x) *
                                                        255 / std::max(width, height));
    return image;
}

// A file of another program, with its own kind of colours.
QByteArray WriteWithLibrary(J_COLOR_SPACE space, int components, const std::vector<uint8_t>& pixel, int size,
                            bool progressive)
{
    jpeg_compress_struct info{};
    jpeg_error_mgr errors{};
    info.err = jpeg_std_error(&errors);
    jpeg_create_compress(&info);
    unsigned char* bytes = nullptr;
    unsigned long length = 0;
    // With a null buffer the library allocates one and may replace it while it grows. The pointer
    // and length are final after jpeg_finish_compress, and freeing is left to the caller.
    jpeg_mem_dest(&info, &bytes, &length);
    info.image_width = info.image_height = JDIMENSION(size);
    info.input_components = components;
    // Has to be set before jpeg_set_defaults, which picks the colour space of the file from it.
    info.in_color_space = space;
    jpeg_set_defaults(&info);
    if (progressive) jpeg_simple_progression(&info);
    jpeg_start_compress(&info, TRUE);
    std::vector<uint8_t> row;
    for (int x = 0; x < size; ++x)
        row.insert(row.end(), pixel.begin(), pixel.end());
    uint8_t* rows = row.data();
    while (info.next_scanline < info.image_height)
        jpeg_write_scanlines(&info, &rows, 1);
    jpeg_finish_compress(&info);
    jpeg_destroy_compress(&info);
    const QByteArray file(reinterpret_cast<char*>(bytes), qsizetype(length));
    std::free(bytes);
    return file;
}

} // namespace

TEST(Jpeg, KeepsPictureResolutionAndMeasurements)
{
    for (const int bitCount : {8, 24}) {
        SCOPED_TRACE(bitCount);
        PackedDib image = SmoothPicture(301, 203, bitCount);
        // This is 200,000 pixels a centimetre, more than the 16-bit density of a JFIF header can
        // hold.
        image.SetResolution(20'000'000, 20'000'000);                       // 50 nanometres a pixel
        const ImageInfo info{.measurementBlob = QByteArray(200'000, 'm')}; // more than one segment holds
        const OpenedImage opened =
            Quandril_OpenMemory(BytesOf(Quandril_SaveMemory(ImageFormat::Jpeg, image, info, {})));
        EXPECT_LE(LargestDifference(opened.image, image), 8);
        EXPECT_EQ(opened.image.Header().biXPelsPerMeter, 20'000'000);
        EXPECT_EQ(opened.info.measurementBlob, info.measurementBlob);
    }
}

TEST(Jpeg, ReadsPrintersColors)
{
    // Without the mark of the usual writers, ink is stored as ink: full cyan, nothing else.
    QByteArray file = WriteWithLibrary(JCS_CMYK, 4, {255, 0, 0, 0}, 16, false);
    // libjpeg puts this mark into CMYK files. With it the values count inverted: 255 is no cyan
    // and 0 is full black, so even red ends at 0.
    const qsizetype mark = file.indexOf("Adobe");
    ASSERT_GT(mark, 0);
    const PackedDib light = Quandril_OpenMemory(BytesOf(file)).image;
    EXPECT_EQ(light.Row(0)[2], 0); // all is dark where no black is left
    // A name of the same length keeps the segment intact. Now 255 is full cyan, which takes away
    // red and leaves blue and green.
    file.replace(mark, 5, "Other");
    const PackedDib ink = Quandril_OpenMemory(BytesOf(file)).image;
    EXPECT_GT(ink.Row(0)[0], 250);
    EXPECT_GT(ink.Row(0)[1], 250);
    EXPECT_LT(ink.Row(0)[2], 5);
}

TEST(Jpeg, DamageIsAnError)
{
    const QByteArray file = Quandril_SaveMemory(ImageFormat::Jpeg, SmoothPicture(300, 200, 24), {}, {});
    for (const double part : {0.01, 0.5, 0.99}) {
        SCOPED_TRACE(part);
        const QByteArray cut = file.first(qsizetype(double(file.size()) * part));
        EXPECT_EQ(FailureKeyOf([&] { Quandril_OpenMemory(BytesOf(cut)); }), "ids_errordata");
        // With an end marker the file looks finished, yet the lost data must still count as an
        // error; libjpeg by itself only warns and fills the gap.
        EXPECT_EQ(FailureKeyOf([&] { Quandril_OpenMemory(BytesOf(cut + "\xFF\xD9")); }), "ids_errordata");
    }
}

TEST(Jpeg, BombsAreRefusedAtOnce)
{
    // A grey square that claims to be enormous: the size stands behind the mark of the frame.
    for (const bool progressive : {false, true}) {
        SCOPED_TRACE(progressive);
        QByteArray file = WriteWithLibrary(JCS_GRAYSCALE, 1, {128}, 16, progressive);
        const qsizetype frame = file.indexOf(progressive ? "\xFF\xC2" : "\xFF\xC0");
        ASSERT_GT(frame, 0);
        // Two marker bytes, two of length and one of precision come first, then height and width.
        // Both become 32,767, about a billion pixels.
        file.replace(frame + 5, 4, "\x7F\xFF\x7F\xFF");
        // Which failure it is stays open; the file just must not be accepted.
        EXPECT_NE(FailureKeyOf([&] { Quandril_OpenMemory(BytesOf(file)); }), "nothing failed");
    }
}
