#include "platform/sarnix/referenceframe.h"

#include "image/pixels.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace {

uint16_t ToSample(double value)
{
    return uint16_t(std::clamp(value + 0.5, 0.0, 65535.0));
}

// Gives every sample the value that make(x, y, channel) computes.
template <class Make> void Fill(PackedDib& samples, Make make)
{
    const auto rows = EditRows<uint16_t>(samples);
    const int width = samples.Width(), channels = ChannelsOf(samples);
    ForEachBand(samples.Height(), samples.Stride(), [&](int64_t first, int64_t last) {
        for (int y = int(first); y < last; ++y)
            for (int x = 0; x < width; ++x)
                for (int c = 0; c < channels; ++c)
                    rows[y][x * channels + c] = ToSample(make(x, y, c));
    });
}

// The means of a picture's columns, of its rows and of all of it, for each channel.
struct Means {
    Means(const std::vector<uint32_t>& sums, QSize size, int channels)
        : columns(size_t(size.width())), rows(size_t(size.height()))
    {
        const uint32_t* sum = sums.data();
        for (auto& row : rows)
            for (auto& column : columns)
                for (int c = 0; c < channels; ++c, ++sum) {
                    row[c] += *sum;
                    column[c] += *sum;
                }
        for (int c = 0; c < channels; ++c) {
            for (auto& column : columns)
                column[c] /= size.height();
            for (auto& row : rows)
                all[c] += (row[c] /= size.width()) / size.height();
        }
    }

    std::vector<std::array<double, 3>> columns, rows;
    std::array<double, 3> all{};
};

// The pixels of the reference, along one of its axes, that a pixel of the picture covers; at least the nearest.
struct Span {
    int first, last;
};

std::vector<Span> Spans(int count, double start, double step, int limit)
{
    constexpr double kRoundingError = 1e-6; // mustn't decide between two pixels that are equally near
    std::vector<Span> spans;
    for (int i = 0; i < count; ++i) {
        const double middle = start + (i + 0.5) * step, half = std::max(1.0, std::abs(step)) / 2;
        const auto edge = [=](double place) {
            return int(std::clamp(std::floor(place + 0.5 + kRoundingError), 0.0, double(limit)));
        };
        const int first = std::min(edge(middle - half), limit - 1);
        spans.push_back({first, std::max(edge(middle + half), first + 1)});
    }
    return spans;
}

} // namespace

QTransform PictureToSensor(QSize picture, QSize resolution, QPoint corner, int bin, const Orientation& orientation)
{
    const QTransform unturned = QTransform()
                                    .scale(orientation.flipHorizontal ? -1 : 1, orientation.flipVertical ? -1 : 1)
                                    .rotate(-orientation.rotation)
                                    .scale(bin, bin);
    const QPointF shift = corner - unturned.mapRect(QRectF(QPointF(), picture)).topLeft();
    return unturned * QTransform::fromTranslate(shift.x(), shift.y()) *
           QTransform::fromScale(1.0 / resolution.width(), 1.0 / resolution.height());
}

int ChannelsOf(const PackedDib& image)
{
    return image.BitCount() >= 24 ? 3 : 1;
}

void FrameSum::Add(const PackedDib& frame, const SensorReadout& readout)
{
    const QSize size(frame.Width(), frame.Height());
    const int count = size.width() * ChannelsOf(frame);
    if (size != m_size || frame.BitCount() != m_bitCount || readout.toSensor != m_readout.toSensor ||
        readout.black != m_readout.black) {
        m_sums.assign(size_t(count) * size_t(size.height()), 0);
        m_size = size;
        m_bitCount = frame.BitCount();
        m_channels = ChannelsOf(frame);
        m_count = 0;
    }
    m_readout = readout;
    ++m_count;
    const auto add = [&](auto rows) {
        ForEachBand(size.height(), frame.Stride(), [&](int64_t first, int64_t last) {
            for (int64_t y = first; y < last; ++y)
                std::transform(rows[y], rows[y] + count, &m_sums[size_t(y * count)], &m_sums[size_t(y * count)],
                               std::plus());
        });
    };
    SampleMax(m_bitCount) > 255 ? add(ReadRows<uint16_t>(frame)) : add(ReadRows<uint8_t>(frame));
}

ReferenceFrame FrameSum::Finish(Correction correction) const
{
    PackedDib samples(m_size.width(), m_size.height(), 16 * m_channels);
    const double scale = 65535.0 / SampleMax(m_bitCount) / m_count;
    const auto sum = [this](int x, int y, int c) { return m_sums[(size_t(y) * m_size.width() + x) * m_channels + c]; };
    if (correction == Correction::DarkField) {
        Fill(samples, [&](int x, int y, int c) { return scale * sum(x, y, c); });
        return {samples, m_readout};
    }
    const Means means(m_sums, m_size, m_channels);
    const double black = m_readout.black * SampleMax(m_bitCount) * m_count; // no light, so not part of the flat field
    Fill(samples, [&](int x, int y, int c) -> double {
        if (correction == Correction::FixedPattern)
            return ReferenceFrame::kPatternZero + scale * (means.columns[x][c] + means.rows[y][c] - 2 * means.all[c]);
        const double light = sum(x, y, c) - black, mean = means.all[c] - black;
        return ReferenceFrame::kUnitGain * (light > 0 && mean > 0 ? mean / light : 1); // the brightness stays
    });
    return {samples, m_readout};
}

// Binning leaves out a rim of less than two pixels, where the last ones of the reference serve as well.
static bool Covers(const ReferenceFrame& reference, const PackedDib& picture, const QTransform& toSensor)
{
    const QTransform toReference = toSensor * reference.readout.toSensor.inverted();
    const QRectF pixel = toReference.mapRect(QRectF(0, 0, 1, 1));
    const double across = 2 * std::max(1.0, pixel.width()), down = 2 * std::max(1.0, pixel.height());
    return QRectF(0, 0, reference.samples.Width(), reference.samples.Height())
        .adjusted(-across, -down, across, down)
        .contains(toReference.mapRect(QRectF(0, 0, picture.Width(), picture.Height())));
}

CorrectionFit FitOf(const ReferenceFrame& reference, Correction correction, const PackedDib& picture,
                    const SensorReadout& readout)
{
    constexpr double kClearly = 1.25; // times as long; automatic exposure wavers by less
    if (!Covers(reference, picture, readout.toSensor)) return CorrectionFit::CoversPart;
    const double measured = reference.readout.seconds, present = readout.seconds;
    const bool isKnown = correction == Correction::DarkField && measured > 0 && present > 0;
    return isKnown && std::max(measured, present) > kClearly * std::min(measured, present)
               ? CorrectionFit::OtherExposure
               : CorrectionFit::Fits;
}

PackedDib FitReference(const ReferenceFrame& reference, const PackedDib& picture, const QTransform& toSensor)
{
    const PackedDib& source = reference.samples;
    const int channels = ChannelsOf(source), width = picture.Width(), height = picture.Height();
    if (toSensor == reference.readout.toSensor && width == source.Width() && height == source.Height() &&
        channels == ChannelsOf(picture))
        return source;

    const QTransform t = toSensor * reference.readout.toSensor.inverted();
    const bool isTurned = std::abs(t.m12()) > std::abs(t.m11()); // by a right angle
    const auto across =
        isTurned ? Spans(width, t.dy(), t.m12(), source.Height()) : Spans(width, t.dx(), t.m11(), source.Width());
    const auto down =
        isTurned ? Spans(height, t.dx(), t.m21(), source.Width()) : Spans(height, t.dy(), t.m22(), source.Height());
    PackedDib fitted(width, height, 16 * ChannelsOf(picture));
    Fill(fitted, [&, rows = ReadRows<uint16_t>(source)](int x, int y, int c) -> double {
        const Span columns = isTurned ? down[y] : across[x], lines = isTurned ? across[x] : down[y];
        int64_t sum = 0;
        for (int line = lines.first; line < lines.last; ++line)
            for (int column = columns.first; column < columns.last; ++column)
                sum += rows[line][column * channels + (channels == 1 ? 0 : c)];
        const int count = (lines.last - lines.first) * (columns.last - columns.first);
        return double(sum) / count;
    });
    return fitted;
}
