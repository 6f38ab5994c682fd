#include "platform/trelm/imagemaker.h"

#include "base/failure.h"
#include "platform/quandril/orientation.h"

#include <cstring>

extern "C" {
#include <libavutil/opt.h>
#include <libavutil/pixdesc.h>
}

namespace {
struct PixelRow {
    AVPixelFormat pixels;
    int bitCount;
};

PixelRow PixelsFor(AVPixelFormat format)
{
    const AVPixFmtDescriptor* video = av_pix_fmt_desc_get(format);
    const bool deep = video && video->comp[0].depth > 8;
    const bool gray = video && video->nb_components == 1 && !(video->flags & AV_PIX_FMT_FLAG_BAYER);
    if (gray) return deep ? PixelRow{AV_PIX_FMT_GRAY16LE, 16} : PixelRow{AV_PIX_FMT_GRAY8, 8};
    return deep ? PixelRow{AV_PIX_FMT_BGR48LE, 48} : PixelRow{AV_PIX_FMT_BGR24, 24};
}
} // namespace

// One direction is stretched, never the other reduced: no detail is lost.
QSize ImageMaker::SizeOf(const AVFrame& picture) const
{
    constexpr double kMostStretched = 4; // what claims more is damaged
    const QSize size(picture.width, picture.height);
    if (!(m_aspect >= 1 / kMostStretched && m_aspect <= kMostStretched)) return size;
    return m_aspect > 1 ? QSize(qRound(size.width() * m_aspect), size.height())
                        : QSize(size.width(), qRound(size.height() / m_aspect));
}

void ImageMaker::Prepare(const AVFrame& picture)
{
    const std::array<int, 5> shape{picture.width, picture.height, picture.format, picture.colorspace,
                                   picture.color_range};
    if (m_scaler && shape == m_shape) return;
    const auto format = AVPixelFormat(picture.format);
    const QSize size = SizeOf(picture);

    m_output.reset(CheckAlloc(av_frame_alloc()));
    m_output->width = size.width();
    m_output->height = size.height();
    m_output->format = PixelsFor(format).pixels;
    if (av_frame_get_buffer(m_output.get(), 0) < 0) throw std::bad_alloc();

    m_scaler.reset(CheckAlloc(sws_alloc_context()));
    const std::pair<const char*, int64_t> options[] = {
        {"srcw", picture.width},     {"srch", picture.height}, {"src_format", format},
        {"dstw", size.width()},      {"dsth", size.height()},  {"dst_format", m_output->format},
        {"sws_flags", SWS_BILINEAR}, {"threads", 0}, // automatic
    };
    for (const auto& [name, value] : options)
        av_opt_set_int(m_scaler.get(), name, value, 0);
    if (sws_init_context(m_scaler.get(), nullptr, nullptr) < 0) throw Failure("ids_videodamaged");
    m_shape = shape;
    if (PixelsFor(format).bitCount < 24) return; // grey keeps its numbers
    // Only now are the threads' contexts there, and they don't take over what was set before. RGB that is stretched
    // goes through YUV and back, so both ways need the same weights. YUV that calls itself RGB names none.
    const AVColorSpace space = picture.colorspace == AVCOL_SPC_RGB ? AVCOL_SPC_UNSPECIFIED : picture.colorspace;
    const int* weights = sws_getCoefficients(space);
    sws_setColorspaceDetails(m_scaler.get(), weights, picture.color_range == AVCOL_RANGE_JPEG, weights, 0, 0, 1 << 16,
                             1 << 16);
}

PackedDib ImageMaker::Make(const AVFrame& picture)
{
    const QSize size = SizeOf(picture);
    PackedDib image(size.width(), size.height(), PixelsFor(AVPixelFormat(picture.format)).bitCount);
    Prepare(picture);
    // Through rows of the library's own: it may write a little more than the width.
    if (sws_scale_frame(m_scaler.get(), m_output.get(), &picture) < 0) throw Failure("ids_videodamaged");
    uint8_t* bits = image.EditBits();
    const int64_t stride = image.Stride();
    const size_t bytes = size_t(int64_t(size.width()) * std::max(8, image.BitCount()) / 8);
    for (int y = 0; y < size.height(); ++y)
        std::memcpy(bits + (size.height() - 1 - y) * stride, m_output->data[0] + int64_t(y) * m_output->linesize[0],
                    bytes);
    return ApplyExifOrientation(std::move(image), m_orientation);
}
