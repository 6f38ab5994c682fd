/*
 * Turns a painted image into runs of visible pixels and blends these into pictures of several
 * pixel formats. The constructor collects the runs row by row, with their pixels one after another
 * in a shared array; BlendInto picks the sample type and channel layout for Blend, which handles
 * the runs in parallel bands. The runs of a stamp never overlap, so the bands write to different
 * pixels.
 */
#include "capture/overlay/stamp.h"

#include "base/parallel.h"

#include <new>

Stamp::Stamp(const QImage& painted, QPoint origin)
{
    const auto isSeen = [](QRgb pixel) { return qAlpha(pixel) != 0; };
    for (int y = 0; y < painted.height(); ++y) {
        const auto* row = reinterpret_cast<const QRgb*>(painted.constScanLine(y));
        const QRgb* end = row + painted.width();
        for (const QRgb* first = row; (first = std::find_if(first, end, isSeen)) != end;) {
            const QRgb* last = std::find_if_not(first, end, isSeen);
            // Must precede the insert: the present size of m_pixels is the index at which this
            // run's pixels will start.
            m_runs.push_back({origin.x() + int(first - row), origin.y() + y, int(last - first), m_pixels.size()});
            m_pixels.insert(m_pixels.end(), first, last);
            first = last;
        }
    }
}

template <class Sample, int kChannels, int kStep> void Stamp::Blend(PackedDib& image) const
{
    const auto max = uint32_t(sizeof(Sample) == 1 ? 255 : SampleMax(image.BitCount()));
    const int width = image.Width(), height = image.Height();
    const int64_t stride = image.Stride();
    uint8_t* bits = image.EditBits();
    const auto blendRun = [=, this](const Run& run) {
        if (run.y < 0 || run.y >= height) return;
        // The rows lie bottom up in memory: y = 0 is the last one.
        auto* row = reinterpret_cast<Sample*>(bits + (height - 1 - run.y) * stride);
        const QRgb* pixels = m_pixels.data() + run.first;
        // Cuts the run at the left and right edges. With run.x = -3 it starts at x = 0 and reads
        // the run's fourth pixel.
        for (int x = std::max(0, run.x), end = std::min(width, run.x + run.count); x < end; ++x) {
            const QRgb pixel = pixels[x - run.x];
            const auto kept = uint32_t(255 - qAlpha(pixel));
            for (int channel = 0; channel < kChannels; ++channel) {
                // On grey the brightest channel counts: a blue or red mark would else be nearly black.
                const uint32_t color = kChannels == 1 ? uint32_t(std::max({qRed(pixel), qGreen(pixel), qBlue(pixel)}))
                                                      : pixel >> 8 * channel & 0xff;
                Sample& sample = row[x * kStep + channel];
                // The colour is premultiplied, so only the old sample is weighted. White of alpha
                // 128 over 100 in 8 bits: (128 * 255 + 100 * 127 + 127) / 255 = 178.
                sample = Sample(std::min(max, (color * max + sample * kept + 127) / 255));
            }
        }
    };
    // The mean bytes in a run. The division needs at least one run, which BlendInto makes sure of.
    const auto runBytes = int64_t(m_pixels.size() / m_runs.size() * sizeof(QRgb));
    ForEachBand(int64_t(m_runs.size()), runBytes, [&](int64_t first, int64_t last) {
        std::for_each(m_runs.begin() + first, m_runs.begin() + last, blendRun);
    });
}

void Stamp::BlendInto(PackedDib& image) const
{
    if (m_runs.empty()) return;
    switch (image.Kind()) {
    case PixelKind::Indexed8: // of a camera: grey
        return Blend<uint8_t, 1, 1>(image);
    case PixelKind::Gray16:
        return Blend<uint16_t, 1, 1>(image);
    case PixelKind::Bgr24:
        return Blend<uint8_t, 3, 3>(image);
    case PixelKind::Bgrx32:
        return Blend<uint8_t, 3, 4>(image);
    case PixelKind::Bgr48:
        return Blend<uint16_t, 3, 3>(image);
    default:
        return;
    }
}

QImage TransparentImage(QSize size)
{
    QImage image(size, QImage::Format_ARGB32_Premultiplied);
    // An empty size also gives a null image, but that is no failure.
    if (image.isNull() && !size.isEmpty()) throw std::bad_alloc();
    image.fill(Qt::transparent);
    return image;
}
