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

using Levels = std::array<double, 3>; // one for each channel

// One hot pixel would count for all of its line.
double MeanWithoutHotPixels(std::vector<uint32_t>& line)
{
    const auto hot = line.end() - std::ssize(line) / 20;
    std::nth_element(line.begin(), hot, line.end());
    return std::accumulate(line.begin(), hot, 0.0) / double(hot - line.begin());
}

// How much brighter each line, a row or a column, is than the others. sumAt(line, pixel, channel) gives its samples.
template <class SumAt> std::vector<Levels> PatternOf(int lines, int pixels, int channels, SumAt sumAt)
{
    std::vector<Levels> pattern(size_t(lines), Levels{});
    ForEachBand(lines, int64_t(sizeof(uint32_t)) * pixels * channels, [&](int64_t first, int64_t last) {
        std::vector<uint32_t> line(size_t(pixels), 0);
        for (int i = int(first); i < last; ++i)
            for (int c = 0; c < channels; ++c) {
                for (int pixel = 0; pixel < pixels; ++pixel)
                    line[size_t(pixel)] = sumAt(i, pixel, c);
                pattern[size_t(i)][c] = MeanWithoutHotPixels(line);
            }
    });
    for (int c = 0; c < channels; ++c) {
        double mean = 0;
        for (const Levels& line : pattern)
            mean += line[c] / lines;
        for (Levels& line : pattern)
            line[c] -= mean;
    }
    return pattern;
}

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
    if (correction == Correction::FixedPattern) {
        const auto columns = PatternOf(m_size.width(), m_size.height(), m_channels, sum);
        const auto rows =
            PatternOf(m_size.height(), m_size.width(), m_channels, [&](int y, int x, int c) { return sum(x, y, c); });
        Fill(samples,
             [&](int x, int y, int c) { return ReferenceFrame::kPatternZero + scale * (columns[x][c] + rows[y][c]); });
        return {samples, m_readout};
    }
    const double black = m_readout.black * SampleMax(m_bitCount) * m_count; // no light, so not part of the flat field
    Levels means{};
    for (auto sample = m_sums.begin(); sample != m_sums.end();)
        for (int c = 0; c < m_channels; ++c)
            means[c] += *sample++;
    for (double& mean : means)
        mean = mean / m_size.width() / m_size.height() - black;
    Fill(samples, [&](int x, int y, int c) -> double {
        const double light = sum(x, y, c) - black;
        return ReferenceFrame::kUnitGain * (light > 0 && means[c] > 0 ? means[c] / light : 1); // the brightness stays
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
