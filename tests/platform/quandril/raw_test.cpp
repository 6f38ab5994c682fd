#include "pictures.h"
#include "platform/quandril/cameraraw.h"
#include "platform/quandril/tiff.h"

#include <tiff.h>

namespace {

// A camera's file: one sample for each pixel, under red, green, green and blue filters. The scene is plain red.
QByteArray RedSceneBehindFilters()
{
    constexpr uint16_t kFilters = 32803, kFilterSize = 33421, kFilterPattern = 33422;
    PackedDib sensor(64, 48, 16);
    const auto rows = EditRows<uint8_t>(sensor);
    for (int y = 0; y < 48; ++y)
        for (int x = 0; x < 64; ++x)
            reinterpret_cast<uint16_t*>(rows[y])[x] = x % 2 == 0 && y % 2 == 0 ? 30000 : 500;
    std::vector<int32_t> matrix;
    for (const int32_t factor : {1, 0, 0, 0, 1, 0, 0, 0, 1})
        matrix.insert(matrix.end(), {factor, 1});
    return WriteTiff(sensor, {}, TiffCompression::None,
                     {TiffNumbers<uint8_t>(TIFFTAG_DNGVERSION, TiffType::Byte, {1, 1, 0, 0}),
                      TiffText(TIFFTAG_MAKE, QStringLiteral("Maker")),
                      TiffText(TIFFTAG_MODEL, QStringLiteral("Model 5")),
                      TiffText(TIFFTAG_UNIQUECAMERAMODEL, QStringLiteral("Maker Model 5")),
                      TiffShorts(TIFFTAG_PHOTOMETRIC, {kFilters}), TiffShorts(kFilterSize, {2, 2}),
                      TiffNumbers<uint8_t>(kFilterPattern, TiffType::Byte, {0, 1, 1, 2}),
                      TiffNumbers(TIFFTAG_COLORMATRIX1, TiffType::SignedRational, matrix),
                      TiffRationals(TIFFTAG_ASSHOTNEUTRAL, {1, 1, 1, 1, 1, 1})});
}

const uint16_t* MiddleOf(const PackedDib& image)
{
    return reinterpret_cast<const uint16_t*>(image.Row(image.Height() / 2)) + image.Width() / 2 * 3;
}

} // namespace

TEST(CameraRaw, DevelopsWhatTheSensorSaw)
{
    const QByteArray file = RedSceneBehindFilters();
    const OpenedImage opened = Quandril_OpenMemory(BytesOf(file));
    ASSERT_EQ(opened.image.BitCount(), 48);
    const uint16_t* pixel = MiddleOf(opened.image);
    EXPECT_GT(pixel[2], 40000); // half the light is three quarters of the tone
    EXPECT_LT(pixel[0], pixel[2] / 2);
    EXPECT_LT(pixel[1], pixel[2] / 2);
    EXPECT_EQ(opened.info.capture.model, QStringLiteral("Model 5"));

    EXPECT_EQ(FailureKeyOf([&] { Quandril_OpenMemory(BytesOf(file.first(2000))); }), "ids_errordata");
}

TEST(Dng, GivesBackEveryBitAndShowsTheSameElsewhere)
{
    ImageInfo info{.measurementBlob = "measured"};
    info.capture.binning = 2;
    for (const int bitCount : {8, 12, 16, 24, 36, 48}) {
        SCOPED_TRACE(bitCount);
        const PackedDib image = TestPicture(61, 43, bitCount);
        const QByteArray file = Quandril_SaveMemory(ImageFormat::Dng, image, info, {});
        const OpenedImage opened = Quandril_OpenMemory(BytesOf(file));
        EXPECT_TRUE(SameImage(opened.image, image));
        EXPECT_EQ(opened.info.capture, info.capture);
        EXPECT_EQ(opened.info.measurementBlob, info.measurementBlob);
        EXPECT_TRUE(opened.info.losses.metadata) << "whether the samples are linear is forgotten";

        // Others develop it like any camera's file.
        const PackedDib developed = ReadCameraRaw(BytesOf(file), nullptr).image;
        ASSERT_EQ(developed.Width(), 61);
        const bool isDeep = bitCount != 8 && bitCount != 24;
        for (int x = 0; x < 61; ++x) {
            const int sample = isDeep ? reinterpret_cast<const uint16_t*>(image.Row(20))[x] : image.Row(20)[x];
            EXPECT_NEAR(reinterpret_cast<const uint16_t*>(developed.Row(20))[x], sample * 65535.0 / SampleMax(bitCount),
                        40);
        }
    }
}

// What the program writes of a sensor's own samples is a camera's file like any other.
TEST(Dng, OthersDevelopRawCaptures)
{
    PackedDib sensor(64, 48, 12);
    const auto rows = EditRows<uint8_t>(sensor);
    for (int y = 0; y < 48; ++y)
        for (int x = 0; x < 64; ++x)
            reinterpret_cast<uint16_t*>(rows[y])[x] = x % 2 == 1 && y % 2 == 0 ? 2000 : 0;
    const ImageInfo info{.capture = {.mosaic = MosaicPattern::Grbg}};
    const QByteArray file = Quandril_SaveMemory(ImageFormat::Dng, sensor, info, {});
    const PackedDib developed = ReadCameraRaw(BytesOf(file), nullptr).image;
    const uint16_t* pixel = MiddleOf(developed);
    EXPECT_GT(pixel[2], 40000);
    EXPECT_LT(pixel[0], pixel[2] / 2);
    EXPECT_LT(pixel[1], pixel[2] / 2);

    const OpenedImage own = Quandril_OpenMemory(BytesOf(file));
    EXPECT_TRUE(SameImage(own.image, sensor));
    EXPECT_EQ(own.info.capture.mosaic, MosaicPattern::Grbg);

    // Without filters too, half the light is three quarters of the tone.
    PackedDib gray(64, 48, 8);
    std::fill_n(gray.EditBits(), gray.Stride() * 48, uint8_t(128));
    const QByteArray mono = Quandril_SaveMemory(ImageFormat::Dng, gray, {.capture = {.raw = true}}, {});
    EXPECT_NEAR(*reinterpret_cast<const uint16_t*>(ReadCameraRaw(BytesOf(mono), nullptr).image.Row(20)), 48300, 500);
}
