#include "multi/edf/fusion/quickfusion.h"

#include "multi/edf/fusion/coverage.h"
#include "multi/edf/fusion/paddedframe.h"
#include "multi/edf/fusion/quickfft.h"
#include "platform/sebrinox/matcher.h"

#include <array>
#include <atomic>
#include <span>
#include <thread>

namespace {
constexpr int kChannels = 3;
constexpr int kSmoothingPasses = 5;

// Highlights are compressed, to leave room for the last boost.
INLINED int Tone(int value)
{
    return value <= 191 ? value : value - (value - 184) / 8;
}

// What undershoots beside a bright edge stays black.
INLINED int Rounded(float boosted)
{
    return std::clamp(int(boosted + 0.5f), 0, 255);
}

// The mean of 3 x 3, but for the rim.
WITH_AVX2_CLONE void SmoothRow(const int32_t* a, const int32_t* b, const int32_t* c, int32_t* __restrict row)
{
    for (int x = 1; x < kQuickTile - 1; ++x)
        row[x] =
            int(unsigned(a[x - 1] + a[x] + a[x + 1] + b[x - 1] + b[x] + b[x + 1] + c[x - 1] + c[x] + c[x + 1]) / 9);
}

// How far a slice is faded in along one row, from 0 to 1. Where it was moved or scaled, the reference fills its frame,
// and the step between the two would pass for sharpness. It fades in from there: one that is sharp would end in a line.
class CoveredRow {
public:
    CoveredRow(QSize size, const QTransform& found, int y)
        : m_start(found.map(QPointF(0, y))), m_step(found.map(QPointF(1, y)) - m_start),
          m_counted(CountedPart(size, found, kStep))
    {
    }

    double Share(int x) const
    {
        const QPointF at = m_start + x * m_step;
        const double inside = std::min({at.x() - m_counted.left(), m_counted.right() - at.x(), at.y() - m_counted.top(),
                                        m_counted.bottom() - at.y()});
        return std::clamp(inside / kFade, 0.0, 1.0);
    }

private:
    static constexpr double kStep = 12; // as far as it is seen in the sharpness
    static constexpr double kFade = 32;
    QPointF m_start, m_step;
    QRectF m_counted;
};

// A pixel is compared with the mean of the 11 x 11 pixels around it.
constexpr int kReach = 5, kAround = 2 * kReach + 1;

WITH_AVX2_CLONE void SumRows(const uint8_t* firstRow, uint16_t* __restrict sums)
{
    std::fill_n(sums, kChannels * kQuickTile, 0);
    for (int row = 0; row < kAround; ++row, firstRow += kChannels * kQuickTile)
        for (int i = 0; i < kChannels * kQuickTile; ++i)
            sums[i] = uint16_t(sums[i] + firstRow[i]);
}

// All channels count. Bright detail does a little more than dark detail.
WITH_AVX2_CLONE void MeasureRow(const uint8_t* samples, const uint16_t* sums, int32_t* __restrict sharpness)
{
    constexpr int kNoise = 4, kArea = kAround * kAround, kFirst = kChannels * kReach;
    std::array<int32_t, kChannels * kQuickTile> ofSamples{};
    for (int i = kFirst; i < kChannels * kQuickTile - kFirst; ++i) {
        unsigned sum = kArea / 2;
        for (int step = -kReach; step <= kReach; ++step)
            sum += sums[i + kChannels * step];
        const int detail = samples[i] - int(sum / kArea), square = detail * (detail + samples[i] / 64);
        ofSamples[i] = square < kNoise ? 0 : square;
    }
    for (int x = 0; x < kQuickTile; ++x)
        sharpness[x] = ofSamples[kChannels * x] + ofSamples[kChannels * x + 1] + ofSamples[kChannels * x + 2];
}

// Fades by the order of magnitude: a hundredth of a sharp slice's weight is still more than a blurred one has, and the
// picture would change within two or three pixels.
float FadedWeight(float weight, double share)
{
    return share < 1 ? std::pow(weight + 1, float(share)) - 1 : weight;
}

WITH_AVX2_CLONE void AddWeighted(const uint8_t* samples, const float* weights, float* __restrict sums, int width)
{
    for (int x = 0; x < width; ++x)
        sums[x] += weights[x] * float(Tone(samples[kChannels * x]));
}

// A part of the picture with what surrounds it, mirrored at the edges. One for each thread.
struct Tile {
    static constexpr int kMargin = 32; // as far as the boost and the smoothing spread what lies beyond
    static constexpr int kInside = kQuickTile - 2 * kMargin;

    // False after the last one.
    bool Place(QSize picture, int index)
    {
        const int across = (picture.width() + kInside - 1) / kInside;
        part = QRect(index % across * kInside, index / across * kInside, kInside, kInside) & QRect({}, picture);
        if (part.isEmpty()) return false;
        for (int i = 0; i < kQuickTile; ++i) {
            columns[i] = Mirrored(part.x() - kMargin + i, picture.width());
            rows[i] = Mirrored(part.y() - kMargin + i, picture.height());
        }
        return true;
    }

    QRect part;                                // of the picture, without the margins
    std::array<int, kQuickTile> columns, rows; // where they are in the picture
    Plane<Bgr<uint8_t>> pixels{{kQuickTile, kQuickTile}};
    Plane<float> values = EdfQuickFft::NewTile();
    Plane<int32_t> weights{{kQuickTile, kQuickTile}}, spare{{kQuickTile, kQuickTile}};
};

class QuickFusion {
public:
    QuickFusion(QSize size, const Progress& progress)
        : m_progress(progress), m_size(size),
          m_totals(size), m_sums{Plane<float>(size), Plane<float>(size), Plane<float>(size)}
    {
    }

    // found: where the points of the reference lay in the slice.
    void Add(const PackedDib& slice, const QTransform& found)
    {
        ForEachTile([&](Tile& tile) {
            Measure(slice, tile);
            for (int pass = 0; pass < kSmoothingPasses; ++pass) {
                for (int y = 1; y < kQuickTile - 1; ++y)
                    SmoothRow(tile.weights[y - 1], tile.weights[y], tile.weights[y + 1], tile.spare[y]);
                std::swap(tile.weights, tile.spare);
            }
            for (int y = tile.part.top(); y <= tile.part.bottom(); ++y)
                AddRow(slice, y, CoveredRow(m_size, found, m_size.height() - 1 - y), tile);
        });
    }

    PackedDib Finish()
    {
        PackedDib result(m_size.width(), m_size.height(), 24);
        uint8_t* bits = result.EditBits();
        ForEachTile([&](Tile& tile) {
            for (int channel = 0; channel < kChannels; ++channel) {
                for (int y = 0; y < kQuickTile; ++y) {
                    const float* sums = m_sums[channel][tile.rows[y]];
                    const float* totals = m_totals[tile.rows[y]];
                    for (int x = 0; x < kQuickTile; ++x)
                        tile.values[y][x] = sums[tile.columns[x]] / totals[tile.columns[x]];
                }
                m_fft.Boost(tile.values);
                for (int y = 0; y < tile.part.height(); ++y) {
                    const float* boosted = tile.values[y + Tile::kMargin] + Tile::kMargin;
                    uint8_t* samples =
                        bits + (tile.part.y() + y) * result.Stride() + kChannels * tile.part.x() + channel;
                    for (int x = 0; x < tile.part.width(); ++x)
                        samples[kChannels * x] = uint8_t(Rounded(boosted[x]));
                }
            }
        });
        return result;
    }

private:
    // work(tile), on all cores.
    template <class Work> void ForEachTile(Work work)
    {
        std::atomic<int> next = 0;
        ForEachBand(int64_t(m_tiles.size()), kQuickTile * kQuickTile * 8, [&](int64_t first, int64_t last) {
            for (Tile& tile : std::span(m_tiles).subspan(first, last - first))
                while (tile.Place(m_size, next++)) {
                    m_progress.ThrowIfCancelled();
                    work(tile);
                }
        });
    }

    static void Measure(const PackedDib& slice, Tile& tile)
    {
        for (int y = 0; y < kQuickTile; ++y) {
            const Bgr<uint8_t>* row = SliceRow(slice, tile.rows[y]);
            for (int x = 0; x < kQuickTile; ++x)
                tile.pixels[y][x] = row[tile.columns[x]];
        }
        const auto samples = [&](int y) { return reinterpret_cast<const uint8_t*>(tile.pixels[y]); };
        std::array<uint16_t, kChannels * kQuickTile> sums;
        for (int y = kReach; y < kQuickTile - kReach; ++y) {
            SumRows(samples(y - kReach), sums.data());
            MeasureRow(samples(y), sums.data(), tile.weights[y]);
        }
    }

    void AddRow(const PackedDib& slice, int y, const CoveredRow& covered, const Tile& tile)
    {
        const int left = tile.part.x(), width = tile.part.width();
        const int32_t* sharpness = tile.weights[y - tile.part.y() + Tile::kMargin] + Tile::kMargin;
        std::array<float, kQuickTile> weights;
        float* totals = m_totals[y] + left;
        for (int x = 0; x < width; ++x)
            weights[x] = float(std::max(sharpness[x], 1));
        const bool countsWhole = covered.Share(left) == 1 && covered.Share(left + width - 1) == 1;
        for (int x = 0; x < width && !countsWhole; ++x)
            weights[x] = FadedWeight(weights[x], covered.Share(left + x));
        for (int x = 0; x < width; ++x)
            totals[x] += weights[x];
        for (int channel = 0; channel < kChannels; ++channel) {
            const uint8_t* samples = slice.Bits() + y * slice.Stride() + kChannels * left + channel;
            float* sums = m_sums[channel][y] + left;
            AddWeighted(samples, weights.data(), sums, width);
        }
    }

    const Progress& m_progress;
    const QSize m_size;
    const EdfQuickFft m_fft;
    std::vector<Tile> m_tiles{std::max(1u, std::thread::hardware_concurrency())};
    Plane<float> m_totals;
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
    if (!matchedAny) throw Failure("ids_edfnomatch");
    return fusion.Finish();
}
