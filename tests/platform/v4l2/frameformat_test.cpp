#include "platform/v4l2/frameformat.h"
#include "testprogram.h"

#include <QBuffer>
#include <QImage>

namespace {

v4l2_pix_format Format(uint32_t code, uint32_t width, uint32_t height, uint32_t stride)
{
    v4l2_pix_format format{};
    format.pixelformat = code;
    format.width = width;
    format.height = height;
    format.bytesperline = stride;
    return format;
}

} // namespace

TEST(FrameDecoder, EveryFormatBecomesTheSamePicture)
{
    const std::vector<uint8_t> kBlue{255, 0, 0, 255, 0, 0}, kBlackWhite{0, 0, 0, 255, 255, 255};
    // Two pixels above two others, some with a byte or more behind each row.
    const struct {
        const char* what;
        uint32_t code, stride;
        std::vector<uint8_t> bytes;
        std::vector<uint8_t> upper, lower;
    } rows[] = {
        {"BGR",
         V4L2_PIX_FMT_BGR24,
         7,
         {0, 0, 255, 255, 255, 255, 9, 0, 0, 0, 255, 255, 255, 9},
         {0, 0, 255, 255, 255, 255},
         {0, 0, 0, 255, 255, 255}},
        {"RGB",
         V4L2_PIX_FMT_RGB24,
         7,
         {255, 0, 0, 255, 255, 255, 9, 0, 0, 0, 255, 255, 255, 9},
         {0, 0, 255, 255, 255, 255},
         {0, 0, 0, 255, 255, 255}},
        {"grey", V4L2_PIX_FMT_GREY, 3, {10, 20, 9, 30, 40, 9}, {10, 20}, {30, 40}},
        {"YUYV of blue, and black beside white",
         V4L2_PIX_FMT_YUYV,
         5,
         {41, 240, 41, 110, 9, 16, 128, 235, 128, 9},
         {255, 0, 0, 255, 0, 0},
         {0, 0, 0, 255, 255, 255}},
        {"NV12 without colour",
         V4L2_PIX_FMT_NV12,
         3,
         {16, 235, 9, 126, 16, 9, 128, 128, 9},
         {0, 0, 0, 255, 255, 255},
         {128, 128, 128, 0, 0, 0}},
        {"BGR and a byte for nothing",
         V4L2_PIX_FMT_XBGR32,
         8,
         {0, 0, 255, 9, 255, 255, 255, 9, 0, 0, 0, 9, 255, 255, 255, 9},
         {0, 0, 255, 255, 255, 255},
         {0, 0, 0, 255, 255, 255}},
        {"UYVY", V4L2_PIX_FMT_UYVY, 4, {240, 41, 110, 41, 128, 16, 128, 235}, kBlue, kBlackWhite},
        {"YVYU", V4L2_PIX_FMT_YVYU, 4, {41, 110, 41, 240, 16, 128, 235, 128}, kBlue, kBlackWhite},
        {"VYUY", V4L2_PIX_FMT_VYUY, 4, {110, 41, 240, 41, 128, 16, 128, 235}, kBlue, kBlackWhite},
        {"NV16", V4L2_PIX_FMT_NV16, 2, {41, 41, 16, 235, 240, 110, 128, 128}, kBlue, kBlackWhite},
        {"NV61", V4L2_PIX_FMT_NV61, 2, {41, 41, 16, 235, 110, 240, 128, 128}, kBlue, kBlackWhite},
        {"NV21", V4L2_PIX_FMT_NV21, 2, {41, 41, 41, 41, 110, 240}, kBlue, kBlue},
        {"planes of a half", V4L2_PIX_FMT_YUV422P, 2, {41, 41, 16, 235, 240, 128, 110, 128}, kBlue, kBlackWhite},
        {"YU12", V4L2_PIX_FMT_YUV420, 4, {41, 41, 9, 9, 41, 41, 9, 9, 240, 9, 110, 9}, kBlue, kBlue},
        {"YV12", V4L2_PIX_FMT_YVU420, 4, {41, 41, 9, 9, 41, 41, 9, 9, 110, 9, 240, 9}, kBlue, kBlue},
        {"grey of 16 bits", V4L2_PIX_FMT_Y16, 4, {1, 2, 3, 255, 5, 6, 7, 8}, {1, 2, 3, 255}, {5, 6, 7, 8}},
        {"of 12 bits, with others above", V4L2_PIX_FMT_Y12, 4, {1, 2, 3, 255, 5, 6, 7, 8}, {1, 2, 3, 15}, {5, 6, 7, 8}},
        {"a sensor's own data",
         V4L2_PIX_FMT_SRGGB8,
         2,
         {10, 20, 30, 40},
         {40, 25, 10, 40, 20, 10},
         {40, 30, 10, 40, 25, 10}},
        {"of 16 bits, other filters",
         V4L2_PIX_FMT_SBGGR16,
         4,
         {0, 40, 0, 20, 0, 30, 0, 10},
         {0, 40, 0, 25, 0, 10, 0, 40, 0, 20, 0, 10},
         {0, 40, 0, 30, 0, 10, 0, 40, 0, 25, 0, 10}},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.what);
        FrameDecoder decoder(Format(row.code, 2, 2, row.stride));
        const PackedDib image = decoder.Decode(row.bytes);
        ASSERT_FALSE(image.IsNull());
        for (const auto& [y, wanted] : {std::pair(0, row.upper), {1, row.lower}})
            for (size_t i = 0; i < wanted.size(); ++i)
                EXPECT_NEAR(image.Row(y)[i], wanted[i], 1) << "row " << y << ", byte " << i;
        EXPECT_TRUE(decoder.Decode(std::span(row.bytes).first(row.bytes.size() - 1)).IsNull()) << "a short frame";
    }
}

TEST(FrameDecoder, DamagedJpegsAreLeftOut)
{
    QImage picture(64, 64, QImage::Format_RGB32);
    for (int y = 0; y < 64; ++y)
        for (int x = 0; x < 64; ++x)
            picture.setPixel(x, y, qRgb(x * 4, y * 4, x * y % 256));
    QBuffer file;
    ASSERT_TRUE(picture.save(&file, "JPG"));
    const auto* data = reinterpret_cast<const uint8_t*>(file.data().constData());
    const std::span whole(data, size_t(file.size()));

    FrameDecoder decoder(Format(V4L2_PIX_FMT_MJPEG, 64, 64, 0));
    EXPECT_FALSE(decoder.Decode(whole).IsNull());
    EXPECT_TRUE(decoder.Decode(whole.first(whole.size() / 2)).IsNull());
    EXPECT_TRUE(decoder.Decode({}).IsNull());
    EXPECT_TRUE(decoder.Decode(whole.subspan(100)).IsNull());
    EXPECT_FALSE(decoder.Decode(whole).IsNull()) << "a damaged frame spoils the next";

    FrameDecoder taller(Format(V4L2_PIX_FMT_MJPEG, 64, 60, 0)); // blocks of a JPEG are full, those of the camera not
    EXPECT_EQ(taller.Decode(whole).Height(), 60);
    FrameDecoder another(Format(V4L2_PIX_FMT_MJPEG, 640, 64, 0));
    EXPECT_TRUE(another.Decode(whole).IsNull());
}
