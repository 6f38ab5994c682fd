#include "platform/v4l2/frameformat.h"

#include "base/parallel.h"
#include "base/processor.h"

namespace {

// YUV to RGB, in fixed point with 13 fraction bits.
struct YuvWeights {
    int black, light, redV, greenU, greenV, blueU;
};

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
    const bool isFull =
        format.quantization == V4L2_QUANTIZATION_DEFAULT ? isJpeg : format.quantization == V4L2_QUANTIZATION_FULL_RANGE;
    return kWeights[format.ycbcr_enc == V4L2_YCBCR_ENC_709][isFull];
}

// YUV 4:2:2: two pixels share their chroma.
template <int LightStep, int ColorStep, int VOffset>
FOR_EACH_PROCESSOR void ConvertRow(const uint8_t* __restrict light, const uint8_t* __restrict color, int width,
                                   const YuvWeights& weights, uint8_t* __restrict out)
{
    const YuvWeights w = weights;
    const auto sample = [](int value) { return uint8_t(std::clamp((value + 4096) >> 13, 0, 255)); };
    for (int pair = 0; pair < width / 2; ++pair, light += 2 * LightStep, color += ColorStep, out += 6) {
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

void YuyvRow(const uint8_t* frame, const v4l2_pix_format& format, int y, uint8_t* out)
{
    const uint8_t* row = frame + int64_t(y) * format.bytesperline;
    ConvertRow<2, 4, 2>(row, row + 1, int(format.width), WeightsOf(format), out);
}

void Nv12Row(const uint8_t* frame, const v4l2_pix_format& format, int y, uint8_t* out)
{
    const int64_t stride = format.bytesperline;
    ConvertRow<1, 2, 1>(frame + y * stride, frame + (format.height + y / 2) * stride, int(format.width),
                        WeightsOf(format), out);
}

template <int Channels> void CopyRow(const uint8_t* frame, const v4l2_pix_format& format, int y, uint8_t* out)
{
    std::copy_n(frame + int64_t(y) * format.bytesperline, int64_t(format.width) * Channels, out);
}

void RgbRow(const uint8_t* frame, const v4l2_pix_format& format, int y, uint8_t* out)
{
    const uint8_t* in = frame + int64_t(y) * format.bytesperline;
    for (uint32_t x = 0; x < format.width; ++x, in += 3, out += 3) {
        out[0] = in[2];
        out[1] = in[1];
        out[2] = in[0];
    }
}

} // namespace

std::span<const FrameFormat> FrameFormats()
{
    static constexpr FrameFormat kFormats[] = {
        {.code = V4L2_PIX_FMT_BGR24, .pixelBytes = 3, .row = CopyRow<3>},
        {.code = V4L2_PIX_FMT_RGB24, .pixelBytes = 3, .row = RgbRow},
        {.code = V4L2_PIX_FMT_YUYV, .pixelBytes = 2, .row = YuyvRow},
        {.code = V4L2_PIX_FMT_NV12, .pixelBytes = 1, .hasChromaPlane = true, .row = Nv12Row},
        {.code = V4L2_PIX_FMT_MJPEG},
        {.code = V4L2_PIX_FMT_GREY, .isGray = true, .pixelBytes = 1, .row = CopyRow<1>},
    };
    return kFormats;
}

const FrameFormat* FindFrameFormat(uint32_t code)
{
    const auto formats = FrameFormats();
    const auto found = std::ranges::find(formats, code, &FrameFormat::code);
    return found == formats.end() ? nullptr : &*found;
}

FrameDecoder::FrameDecoder(const v4l2_pix_format& format)
    : m_format(format), m_kind(FindFrameFormat(format.pixelformat))
{
    m_format.bytesperline = std::max(m_format.bytesperline, m_format.width * uint32_t(m_kind->pixelBytes));
}

PackedDib FrameDecoder::Decode(std::span<const uint8_t> bytes)
{
    const QSize size(int(m_format.width), int(m_format.height));
    if (!m_kind->row) return m_jpeg.Decode(bytes, size);
    const int64_t rows = size.height() + (m_kind->hasChromaPlane ? (size.height() + 1) / 2 : 0);
    if (int64_t(bytes.size()) < rows * m_format.bytesperline) return {};

    PackedDib image(size.width(), size.height(), m_kind->isGray ? 8 : 24);
    const int64_t stride = image.Stride();
    uint8_t* const top = image.EditBits() + (size.height() - 1) * stride;
    ForEachBand(size.height(), stride, [&](int64_t first, int64_t last) {
        for (int64_t y = first; y < last; ++y)
            m_kind->row(bytes.data(), m_format, int(y), top - y * stride);
    });
    return image;
}
