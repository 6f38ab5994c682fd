/*
 * Turns raw camera frames into images, by a table that gives each V4L2 pixel format its layout and
 * a function for one row. FrameDecoder looks up the stream's format once; Decode then checks the
 * frame's length and runs the row function over bands of rows, each row independent of the others.
 * YUV formats differ only in where their samples lie, so their row functions all end in
 * ConvertRow, which writes BGR. Formats without a row function go to the JPEG decoder, and sensor
 * mosaics are stored like grey images first and then go through Demosaic.
 */
#include "platform/v4l2/frameformat.h"

#include "base/parallel.h"
#include "base/processor.h"
#include "image/demosaic.h"

namespace {

// YUV to RGB, in fixed point with 13 fraction bits.
struct YuvWeights {
    // Factors for luma and chroma, to be applied after black is subtracted from luma and 128 from
    // chroma. Those for green are negative.
    int black, light, redV, greenU, greenV, blueU;
};

// Takes the shares of red and blue in luma; green has the rest. Limited range is stretched, luma
// from 219 steps and chroma from 224 to 255: light becomes 8192 * 255 / 219 = 9539, so white gives
// (235 - 16) * 9539, which ends as 255. Conversion to int cuts towards zero, hence 0.5 is added to
// positive factors and subtracted from negative ones.
constexpr YuvWeights MakeWeights(double red, double blue, bool isFull)
{
    const double unit = 8192, green = 1 - red - blue;
    const double light = isFull ? unit : unit * 255 / 219, color = isFull ? unit : unit * 255 / 224;
    return {.black = isFull ? 0 : 16,
            .light = int(light + 0.5),
            .redV = int(2 * (1 - red) * color + 0.5),
            .greenU = int(-2 * (1 - blue) * blue / green * color - 0.5),
            .greenV = int(-2 * (1 - red) * red / green * color - 0.5),
            .blueU = int(2 * (1 - blue) * color + 0.5)};
}

const YuvWeights& WeightsOf(const v4l2_pix_format& format)
{
    static constexpr YuvWeights kWeights[2][2] = {
        {MakeWeights(0.299, 0.114, false), MakeWeights(0.299, 0.114, true)},
        {MakeWeights(0.2126, 0.0722, false), MakeWeights(0.2126, 0.0722, true)},
    };
    const bool isJpeg = format.colorspace == V4L2_COLORSPACE_JPEG;
    // What the driver states about the range counts; only its default is decided by the colour
    // space. Likewise every encoding but 709 uses the first row of weights.
    const bool isFull =
        format.quantization == V4L2_QUANTIZATION_DEFAULT ? isJpeg : format.quantization == V4L2_QUANTIZATION_FULL_RANGE;
    return kWeights[format.ycbcr_enc == V4L2_YCBCR_ENC_709][isFull];
}

// YUV 4:2:2: two pixels share their chroma.
template <int LightStep, int ColorStep, int VOffset>
WITH_AVX2_CLONE void ConvertRow(const uint8_t* __restrict light, const uint8_t* __restrict color, int width,
                                const YuvWeights& weights, uint8_t* __restrict out)
{
    const YuvWeights w = weights;
    // 4096 is half of 1 << 13 and rounds to the nearest. Strong chroma can lead below 0 or above
    // 255, so the clamp is needed before the cast.
    const auto sample = [](int value) { return uint8_t(std::clamp((value + 4096) >> 13, 0, 255)); };
    for (int pair = 0; pair < width / 2; ++pair, light += 2 * LightStep, color += ColorStep, out += 6) {
        // The pointer stands on U; VOffset is negative where V comes first.
        const int u = color[0] - 128, v = color[VOffset] - 128;
        const int blue = w.blueU * u, green = w.greenU * u + w.greenV * v, red = w.redV * v;
        for (int i = 0; i < 2; ++i) {
            const int gray = (light[i * LightStep] - w.black) * w.light;
            out[3 * i] = sample(gray + blue);
            out[3 * i + 1] = sample(gray + green);
            out[3 * i + 2] = sample(gray + red);
        }
    }
}

// Two pixels in four bytes. Luma is the first or the second of each pair of them.
template <int Luma, int U> void PackedRow(const uint8_t* frame, const v4l2_pix_format& format, int y, uint8_t* out)
{
    const uint8_t* row = frame + int64_t(y) * format.bytesperline;
    // U and V are two bytes apart, so U ^ 2 is the place of V: for U = 1 it is 3, offset 2; for U
    // = 3 it is 1, offset -2.
    ConvertRow<2, 4, (U ^ 2) - U>(row + Luma, row + U, int(format.width), WeightsOf(format), out);
}

// The chroma samples of two pixels stand side by side, below the luma.
template <int U, int ChromaRows>
void SemiPlanarRow(const uint8_t* frame, const v4l2_pix_format& format, int y, uint8_t* out)
{
    const int64_t stride = format.bytesperline;
    // Chroma rows have the full stride and follow the luma rows directly. With 480 rows and
    // ChromaRows 2, rows 100 and 101 both take their chroma from row 480 + 50 = 530.
    ConvertRow<1, 2, (U ^ 1) - U>(frame + y * stride, frame + (format.height + y / ChromaRows) * stride + U,
                                  int(format.width), WeightsOf(format), out);
}

// They are in two planes, with rows of half the length.
template <int U, int ChromaRows>
void PlanarRow(const uint8_t* frame, const v4l2_pix_format& format, int y, uint8_t* out)
{
    const int64_t stride = format.bytesperline, half = stride / 2;
    const uint8_t* first = frame + format.height * stride + y / ChromaRows * half;
    // The first plane's rows are rounded up for an odd height. At 640 x 480 with ChromaRows 2 and
    // no padding, the planes begin at 307200 and 307200 + 240 * 320 = 384000.
    const uint8_t* second = first + (format.height + ChromaRows - 1) / ChromaRows * half;
    // Holds one U and one V for every two pixels, so the width must not exceed kLongestSide.
    std::array<uint8_t, kLongestSide> color;
    for (uint32_t pair = 0; pair < format.width / 2; ++pair) {
        // U is 1 when the V plane comes first. Either way U lands on the even places and V on the
        // odd ones, as ConvertRow expects with VOffset 1.
        color[2 * pair + U] = first[pair];
        color[2 * pair + 1 - U] = second[pair];
    }
    ConvertRow<1, 2, 1>(frame + y * stride, color.data(), int(format.width), WeightsOf(format), out);
}

template <int Channels> void CopyRow(const uint8_t* frame, const v4l2_pix_format& format, int y, uint8_t* out)
{
    std::copy_n(frame + int64_t(y) * format.bytesperline, int64_t(format.width) * Channels, out);
}

// Samples of two bytes. What stands above their bits isn't part of the picture.
template <int Bits> void DeepRow(const uint8_t* frame, const v4l2_pix_format& format, int y, uint8_t* out)
{
    const uint8_t* in = frame + int64_t(y) * format.bytesperline;
    // The low byte comes first, so only the second one has bits to clear: for 12 bits the mask is
    // (1 << 4) - 1 = 15, for 16 bits it is 255 and keeps all.
    constexpr uint8_t kHighByte = (1 << (Bits - 8)) - 1;
    for (uint32_t x = 0; x < format.width; ++x) {
        out[2 * x] = in[2 * x];
        out[2 * x + 1] = in[2 * x + 1] & kHighByte;
    }
}

// Blue is the place of the blue byte, 0 or 2; red is at the other end and green between them. Step
// 4 passes over the fourth byte.
template <int Step, int Blue> void ColorRow(const uint8_t* frame, const v4l2_pix_format& format, int y, uint8_t* out)
{
    const uint8_t* in = frame + int64_t(y) * format.bytesperline;
    for (uint32_t x = 0; x < format.width; ++x, in += Step, out += 3) {
        out[0] = in[Blue];
        out[1] = in[1];
        out[2] = in[2 - Blue];
    }
}

// Meant for 8 and 16 bits only: any other number would get the row function for 16.
constexpr FrameFormat Mosaic(uint32_t code, int bits, MosaicPattern pattern)
{
    return {.code = code,
            .bitCount = bits,
            .pixelBytes = bits / 8,
            .row = bits == 8 ? CopyRow<1> : DeepRow<16>,
            .mosaic = pattern};
}

} // namespace

std::span<const FrameFormat> FrameFormats()
{
    using enum MosaicPattern;
    // For planar formats pixelBytes counts luma alone, as chroma has rows of its own. An entry
    // without a row function is decoded as JPEG. FindFrameFormat hands out pointers into this
    // table, which therefore has to be static.
    static constexpr FrameFormat kFormats[] = {
        {.code = V4L2_PIX_FMT_BGR24, .pixelBytes = 3, .row = CopyRow<3>},
        {.code = V4L2_PIX_FMT_RGB24, .pixelBytes = 3, .row = ColorRow<3, 2>},
        {.code = V4L2_PIX_FMT_BGR32, .pixelBytes = 4, .row = ColorRow<4, 0>},
        {.code = V4L2_PIX_FMT_XBGR32, .pixelBytes = 4, .row = ColorRow<4, 0>},
        {.code = V4L2_PIX_FMT_ABGR32, .pixelBytes = 4, .row = ColorRow<4, 0>},
        {.code = V4L2_PIX_FMT_YUYV, .pixelBytes = 2, .row = PackedRow<0, 1>},
        {.code = V4L2_PIX_FMT_UYVY, .pixelBytes = 2, .row = PackedRow<1, 0>},
        {.code = V4L2_PIX_FMT_YVYU, .pixelBytes = 2, .row = PackedRow<0, 3>},
        {.code = V4L2_PIX_FMT_VYUY, .pixelBytes = 2, .row = PackedRow<1, 2>},
        {.code = V4L2_PIX_FMT_NV16, .pixelBytes = 1, .chromaRows = 1, .row = SemiPlanarRow<0, 1>},
        {.code = V4L2_PIX_FMT_NV61, .pixelBytes = 1, .chromaRows = 1, .row = SemiPlanarRow<1, 1>},
        {.code = V4L2_PIX_FMT_YUV422P, .pixelBytes = 1, .chromaRows = 1, .row = PlanarRow<0, 1>},
        {.code = V4L2_PIX_FMT_NV12, .pixelBytes = 1, .chromaRows = 2, .row = SemiPlanarRow<0, 2>},
        {.code = V4L2_PIX_FMT_NV21, .pixelBytes = 1, .chromaRows = 2, .row = SemiPlanarRow<1, 2>},
        {.code = V4L2_PIX_FMT_YUV420, .pixelBytes = 1, .chromaRows = 2, .row = PlanarRow<0, 2>},
        {.code = V4L2_PIX_FMT_YVU420, .pixelBytes = 1, .chromaRows = 2, .row = PlanarRow<1, 2>},
        {.code = V4L2_PIX_FMT_MJPEG},
        {.code = V4L2_PIX_FMT_JPEG},
        {.code = V4L2_PIX_FMT_GREY, .bitCount = 8, .pixelBytes = 1, .row = CopyRow<1>},
        {.code = V4L2_PIX_FMT_Y16, .bitCount = 16, .pixelBytes = 2, .row = DeepRow<16>},
        {.code = V4L2_PIX_FMT_Y14, .bitCount = 14, .pixelBytes = 2, .row = DeepRow<14>},
        {.code = V4L2_PIX_FMT_Y12, .bitCount = 12, .pixelBytes = 2, .row = DeepRow<12>},
        {.code = V4L2_PIX_FMT_Y10, .bitCount = 10, .pixelBytes = 2, .row = DeepRow<10>},
        Mosaic(V4L2_PIX_FMT_SRGGB8, 8, Rggb),
        Mosaic(V4L2_PIX_FMT_SGRBG8, 8, Grbg),
        Mosaic(V4L2_PIX_FMT_SGBRG8, 8, Gbrg),
        Mosaic(V4L2_PIX_FMT_SBGGR8, 8, Bggr),
        Mosaic(V4L2_PIX_FMT_SRGGB16, 16, Rggb),
        Mosaic(V4L2_PIX_FMT_SGRBG16, 16, Grbg),
        Mosaic(V4L2_PIX_FMT_SGBRG16, 16, Gbrg),
        Mosaic(V4L2_PIX_FMT_SBGGR16, 16, Bggr),
    };
    return kFormats;
}

const FrameFormat* FindFrameFormat(uint32_t code)
{
    const auto formats = FrameFormats();
    const auto found = std::ranges::find(formats, code, &FrameFormat::code);
    return found == formats.end() ? nullptr : &*found;
}

// The pixel format must be one that FindFrameFormat knows, because its entry is used without a
// test for null.
FrameDecoder::FrameDecoder(const v4l2_pix_format& format)
    : m_format(format), m_kind(FindFrameFormat(format.pixelformat))
{
    // Raises a stride that is 0 or too small to that of rows without padding: 640 pixels of YUYV
    // need 1280 bytes. JPEG has pixelBytes 0 and keeps what it has.
    m_format.bytesperline = std::max(m_format.bytesperline, m_format.width * uint32_t(m_kind->pixelBytes));
}

PackedDib FrameDecoder::Decode(std::span<const uint8_t> bytes)
{
    const QSize size(int(m_format.width), int(m_format.height));
    if (!m_kind->row) return m_jpeg.Decode(bytes, size);
    const int shared = m_kind->chromaRows;
    // Counts chroma in rows of full stride; two planes with rows of half the length take as much.
    // For 480 rows this makes 480 + 240 = 720 with ChromaRows 2, and 960 with 1.
    const int64_t rows = size.height() + (shared ? (size.height() + shared - 1) / shared : 0);
    // The row functions don't check any length themselves, so a frame that is too short has to be
    // refused here.
    if (int64_t(bytes.size()) < rows * m_format.bytesperline) return {};

    PackedDib image(size.width(), size.height(), m_kind->bitCount);
    const int64_t stride = image.Stride();
    // The image is stored from the bottom, so the frame's first row goes to the last one in memory
    // and each further row one stride lower.
    uint8_t* const top = image.EditBits() + (size.height() - 1) * stride;
    ForEachBand(size.height(), stride, [&](int64_t first, int64_t last) {
        for (int64_t y = first; y < last; ++y)
            m_kind->row(bytes.data(), m_format, int(y), top - y * stride);
    });
    return m_kind->mosaic ? Demosaic(image, *m_kind->mosaic) : image;
}
