#include "multi/edf/fusion/quickfusion.h"

#include "multi/edf/fusion/quickfft.h"
#include "platform/glossan/glossan.h"
#include "platform/sebrinox/matcher.h"

#include <array>

namespace {
constexpr int kChannels = 3;
constexpr int kSmoothingPasses = 5;

// Highlights are compressed, to leave room for the last boost.
int Tone(int value)
{
    return value <= 191 ? value : value - (value - 184) / 8;
}

// What undershoots beside a bright edge stays black.
int Rounded(float boosted)
{
    return std::clamp(int(boosted + 0.5f), 0, 255);
}

// The mean of an element and those of its eight neighbours that lie inside.
int MeanAround(const Plane<int32_t>& plane, int x, int y)
{
    int sum = 0, count = 0;
    for (int row = std::max(y - 1, 0); row <= std::min(y + 1, plane.Height() - 1); ++row)
        for (int column = std::max(x - 1, 0); column <= std::min(x + 1, plane.Width() - 1); ++column, ++count)
            sum += plane[row][column];
    return sum / count;
}

void SmoothInterior(const Plane<int32_t>& from, Plane<int32_t>& to)
{
    to.ForEachRow([&, width = from.Width()](int y) {
        int32_t* row = to[y];
        std::copy_n(from[y], width, row);
        if (y == 0 || y == from.Height() - 1) return;
        const int32_t *a = from[y - 1], *b = from[y], *c = from[y + 1];
        for (int x = 1; x < width - 1; ++x)
            row[x] =
                int(unsigned(a[x - 1] + a[x] + a[x + 1] + b[x - 1] + b[x] + b[x + 1] + c[x - 1] + c[x] + c[x + 1]) / 9);
    });
}

// In place: each mean sees those that were taken before it.
void SmoothRim(Plane<int32_t>& plane)
{
    const int right = plane.Width() - 1, last = plane.Height() - 1;
    const auto smooth = [&](int x, int y) { plane[y][x] = MeanAround(plane, x, y); };
    smooth(0, 0), smooth(right, 0);
    for (int x = 1; x < right; ++x)
        smooth(x, 0), smooth(x, last);
    smooth(0, last), smooth(right, last);
    for (int y = 1; y < last; ++y)
        smooth(0, y), smooth(right, y);
}

// How much a slice counts in one row, from 0 to 1. Where it was moved or scaled, the reference fills its frame, and the
// step between the two would pass for sharpness. It fades in from there: one that is sharp would end in a line.
class CoveredRow {
public:
    CoveredRow(QSize size, const QTransform& found, int y)
        : m_start(found.map(QPointF(0, y))), m_step(found.map(QPointF(1, y)) - m_start)
    {
        constexpr double kSameEdge = 0.5;
        const QRectF slice(QPointF(), size - QSize(1, 1)), seen = found.mapRect(slice);
        const auto margin = [](double filled) { return filled > kSameEdge ? kFade : -1e9; };
        m_counted = slice.adjusted(margin(-seen.left()), margin(-seen.top()), -margin(seen.right() - slice.right()),
                                   -margin(seen.bottom() - slice.bottom()));
    }

    double Share(int x) const
    {
        const QPointF at = m_start + x * m_step;
        const double inside = std::min({at.x() - m_counted.left(), m_counted.right() - at.x(), at.y() - m_counted.top(),
                                        m_counted.bottom() - at.y()});
        return std::clamp(inside / kFade, 0.0, 1.0);
    }

private:
    static constexpr double kFade = 12; // as far as the step is seen, and as much again to fade in
    QPointF m_start, m_step;
    QRectF m_counted;
};

class QuickFusion {
public:
    QuickFusion(QSize size, const Progress& progress)
        : m_progress(progress), m_width(size.width()), m_fft(size), m_weights(size), m_spare(size),
          m_totals(size), m_sums{Plane<float>(size), Plane<float>(size), Plane<float>(size)}
    {
    }

    // found: where the points of the reference lay in the slice.
    void Add(const PackedDib& slice, const QTransform& found)
    {
        m_weights.ForEachRow([&](int y) { std::fill_n(m_weights[y], m_width, 0); });
        for (int channel = 0; channel < kChannels; ++channel)
            AddSharpness(slice.Bits() + channel, slice.Stride());
        for (int pass = 0; pass < kSmoothingPasses; ++pass) {
            m_progress.ThrowIfCancelled();
            SmoothInterior(m_weights, m_spare);
            std::swap(m_weights, m_spare);
            SmoothRim(m_weights);
        }
        m_weights.ForEachRow([&](int y) {
            const int fromTop = m_totals.Height() - 1 - y;
            const CoveredRow covered({m_width, m_totals.Height()}, found, fromTop);
            AddRow(y, slice.Bits() + y * slice.Stride(), covered);
        });
    }

    PackedDib Finish()
    {
        PackedDib result(m_width, m_totals.Height(), 24);
        uint8_t* bits = result.EditBits();
        for (int channel = 0; channel < kChannels; ++channel) {
            m_progress.ThrowIfCancelled();
            m_fft.Boost(
                [&](int y, float* values) {
                    for (int x = 0; x < m_width; ++x)
                        values[x] = m_sums[channel][y][x] / float(m_totals[y][x]);
                },
                [&](int y, const float* boosted) {
                    uint8_t* samples = bits + y * result.Stride() + channel;
                    for (int x = 0; x < m_width; ++x)
                        samples[kChannels * x] = uint8_t(Rounded(boosted[x]));
                });
        }
        return result;
    }

private:
    void AddSharpness(const uint8_t* channel, int64_t stride)
    {
        constexpr int kNoise = 4;
        m_progress.ThrowIfCancelled();
        m_fft.Boost(
            [&, width = m_width](int y, float* values) {
                for (int x = 0; x < width; ++x)
                    values[x] = channel[y * stride + kChannels * x];
            },
            [&, width = m_width](int y, const float* boosted) {
                int32_t* weights = m_weights[y];
                for (int x = 0; x < width; ++x) {
                    const int value = channel[y * stride + kChannels * x], change = value - Rounded(boosted[x]);
                    const int sharpness = change * (change - value / 64);
                    weights[x] += sharpness < kNoise ? 0 : sharpness;
                }
            });
    }

    void AddRow(int y, const uint8_t* samples, const CoveredRow& covered)
    {
        const int width = m_width;
        int32_t *weights = m_weights[y], *totals = m_totals[y];
        for (int x = 0; x < width; ++x)
            totals[x] += weights[x] = int(covered.Share(x) * std::max(weights[x], 1));
        for (int channel = 0; channel < kChannels; ++channel) {
            float* sums = m_sums[channel][y];
            for (int x = 0; x < width; ++x)
                sums[x] += float(weights[x] * Tone(samples[kChannels * x + channel]));
        }
    }

    const Progress& m_progress;
    const int m_width;
    EdfQuickFft m_fft;
    Plane<int32_t> m_weights, m_spare, m_totals;
    std::array<Plane<float>, kChannels> m_sums;
};
} // namespace

PackedDib edf_quick_fuse(Slices& slices, bool autoReference, Progress& progress)
{
    const int count = slices.Count();
    const double start = autoReference ? 0.1 : 0;
    const int reference = !autoReference ? 0 : dulex_entropy(count, [&](int index) {
        progress.Report(start * index, count);
        return slices.Take(index);
    });

    FrameMatcher matcher(slices.Take(reference));
    QuickFusion fusion(slices.Size(), progress);
    fusion.Add(matcher.Reference(), {});
    bool matchedAny = false;
    for (int index = 0, done = 1; index < count; ++index) {
        if (index == reference) continue;
        progress.Report(start + (1 - start) * done++ / (count + 1), 1);
        PackedDib slice = slices.Take(index);
        const std::optional<QTransform> found = dulex_matcher(slice, matcher);
        if (!found) continue;
        fusion.Add(slice, *found);
        matchedAny = true;
    }
    if (!matchedAny) throw Failure("ids_errgeneric", {}, glossan_string("ids_edfnomatch"));
    return fusion.Finish();
}
