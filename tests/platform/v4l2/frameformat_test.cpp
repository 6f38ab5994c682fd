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
    // A row of red and white above one of black and white; with a byte or more behind each row.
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
