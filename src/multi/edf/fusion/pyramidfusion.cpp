/*
 * Fuses aligned slices into one picture by way of Laplacian pyramids. Add() first takes the detail
 * of the grey picture, from which Weigh() makes the weights, and then sends each colour through
 * the same m_slice, where Accumulate() uses those weights. The grey pass must therefore come
 * first, and only one slice can be added at a time. Finish() starts from the top level of the last
 * slice and adds the gathered detail level by level, with the gains applied. The two subclasses
 * differ in how they gather: one keeps the winner's detail, the other a weighted sum.
 */
#include "multi/edf/fusion/pyramidfusion.h"

namespace {

// Turns the expanded row into the detail in place. Adding the expansion back would restore the
// level exactly, since both are whole numbers.
WITH_AVX2_CLONE void SubtractFrom(const int16_t* level, int* __restrict expanded, int width)
{
    for (int x = 0; x < width; ++x)
        expanded[x] = level[x] - expanded[x];
}

// Keeps the detail of the slice with the highest energy; of equal ones the earlier.
class SelectionFusion : public PyramidFusion {
public:
    SelectionFusion(QSize size, const Progress& progress) : PyramidFusion(size, progress)
    {
        for (Pyramid<int16_t>& details : m_details)
            details = DetailPyramid<int16_t>();
    }

private:
    WITH_AVX2_CLONE static void Compete(const int* detail, uint16_t* __restrict best, uint16_t* __restrict wins,
                                        int width)
    {
        for (int x = 0; x < width; ++x) {
            // Grey values go up to 255, so the energy is at most 65026 and fits 16 bits. A detail
            // of -12 gives 145; a later slice with 12 there only equals it and loses.
            const auto energy = uint16_t(detail[x] * detail[x] + 1); // so the first slice always wins
            wins[x] = energy > best[x];
            best[x] = std::max(energy, uint16_t(best[x]));
        }
    }
    WITH_AVX2_CLONE static void Select(const int* detail, const uint16_t* wins, int16_t* __restrict kept, int width)
    {
        for (int x = 0; x < width; ++x) {
            const int16_t own = int16_t(detail[x]), before = kept[x];
            kept[x] = wins[x] ? own : before;
        }
    }

    void Weigh(RowPlace row, const int* grayDetail, uint16_t* weights) override
    {
        // The detail and the weights already begin at row.left; only the row of the plane has to
        // be moved on to it.
        Compete(grayDetail, m_energy[row.level][row.y] + row.left, weights, row.width);
    }
    void Accumulate(RowPlace row, int channel, const int* detail, const uint16_t* weights) override
    {
        Select(detail, weights, m_details[channel][row.level][row.y], row.width);
    }
    int BackgroundGain(int level, int background) const override
    {
        const int top = TopLevel();
        // The four broadest levels keep 100 percent. Below them the gain fades with the square of
        // the level: with a top level of 9 and a background of 150, level 5 gets 50 * 25 / 81 +
        // 100 = 115.
        return top - level < 4 ? 100 : (background - 100) * level * level / (top * top) + 100;
    }
    void AddDetail(RowPlace row, int channel, LevelGains gains, int* values) const override
    {
        // On entry values holds the coarser levels, expanded to this one; on return it includes
        // this level's detail.
        const int16_t* detail = m_details[channel][row.level][row.y];
        for (int x = 0; x < row.width; ++x)
            values[x] = detail[x] * gains.detail / 100 + values[x] * gains.coarser / 100;
    }

    Pyramid<uint16_t> m_energy = DetailPyramid<uint16_t>();
    std::array<Pyramid<int16_t>, kChannels> m_details;
};

// Averages the details of all slices, weighted by their energy.
class WeightingFusion : public PyramidFusion {
public:
    WeightingFusion(QSize size, const Progress& progress) : PyramidFusion(size, progress)
    {
        for (Pyramid<int32_t>& sums : m_sums)
            sums = DetailPyramid<int32_t>();
    }

private:
    // The sums of a long stack need 35 bits, and 64 for each would double the memory. So the high bits are moved to
    // planes of their own before 32 can overflow, which most stacks never come to.
    static constexpr int kLowBits = 30;
    // This is 64. A slice adds at most 255 * 255 to the weight times 255 of detail, so 64 of them
    // stay below 30 bits, and with what a carry leaves behind the sum stays below 31.
    static constexpr int kSlicesBetweenCarries = (1 << kLowBits) / (255 * 255 * 255);

    void BeginSlice() override
    {
        // The carry comes before the slice adds anything. The planes for the high bits are made at
        // the 64th slice, so shorter stacks do without them.
        if (++m_slices % kSlicesBetweenCarries) return;
        for (int channel = 0; channel < kChannels; ++channel) {
            if (m_carries[channel].empty()) m_carries[channel] = DetailPyramid<int8_t>();
            for (int level = 0; level < TopLevel(); ++level)
                Carry(m_sums[channel][level], m_carries[channel][level]);
        }
    }
    static void Carry(Plane<int32_t>& sums, Plane<int8_t>& carries)
    {
        sums.ForEachRow([&](int y) {
            for (int x = 0; x < sums.Width(); ++x) {
                // The shift rounds down and the mask leaves a remainder that isn't negative: -5
                // becomes a carry of -1 and a rest of 2^30 - 5, which together are -5 again.
                carries[y][x] = int8_t(carries[y][x] + (sums[y][x] >> kLowBits));
                sums[y][x] &= (1 << kLowBits) - 1;
            }
        });
    }

    void Weigh(RowPlace row, const int* grayDetail, uint16_t* weights) override
    {
        // The first slice to cover a place weighs at least 1, even without detail, so its colours
        // count. Grey details of 0 and then 3 give weights of 1 and 9 and a total of 10.
        int32_t* totals = m_totals[row.level][row.y] + row.left;
        for (int x = 0; x < row.width; ++x)
            totals[x] += weights[x] = uint16_t(std::max(int(totals[x] == 0), grayDetail[x] * grayDetail[x]));
    }
    void Accumulate(RowPlace row, int channel, const int* detail, const uint16_t* weights) override
    {
        // To the nearest: what is cut off on each level would add up, and the dim parts of a picture would go black.
        constexpr int kHalf = 1 << (kFractionBits - 1);
        int32_t* sums = m_sums[channel][row.level][row.y];
        // With four fraction bits, a detail of 24 becomes 2 and one of 23 becomes 1. AddDetail()
        // shifts the fraction bits back in before it divides.
        for (int x = 0; x < row.width; ++x)
            sums[x] += weights[x] * ((detail[x] + kHalf) >> kFractionBits);
    }
    int BackgroundGain(int level, int background) const override
    {
        // Much gentler than a full gain, at most an eighth of it: with a top level of 9 and a
        // background of 180, level 6 gets 80 * 6 / 72 + 100 = 106.
        return TopLevel() - level < 2 ? 100 : (background - 100) * level / (8 * TopLevel()) + 100;
    }
    void AddDetail(RowPlace row, int channel, LevelGains gains, int* values) const override
    {
        const int32_t *sums = m_sums[channel][row.level][row.y], *totals = m_totals[row.level][row.y];
        const int8_t* carries = m_carries[channel].empty() ? nullptr : m_carries[channel][row.level][row.y];
        for (int x = 0; x < row.width; ++x) {
            const int64_t sum = sums[x] + (carries ? int64_t(carries[x]) << kLowBits : 0);
            // The gain is put into the divisor: a sum of 900 with a total of 90 and a gain of 150
            // is 14400 / 60 = 240, which is 15 instead of 10. The lower limit of 1 serves places
            // that no slice covers, where sum and total are both 0.
            const int64_t divisor = std::max<int64_t>(1, int64_t(totals[x]) * 100 / gains.detail);
            values[x] = int((sum << kFractionBits) / divisor) + values[x] * gains.coarser / 100;
        }
    }

    int m_slices = 0;
    Pyramid<int32_t> m_totals = DetailPyramid<int32_t>();
    std::array<Pyramid<int32_t>, kChannels> m_sums;
    std::array<Pyramid<int8_t>, kChannels> m_carries;
};

} // namespace

std::unique_ptr<PyramidFusion> PyramidFusion::Create(EdfMethod method, QSize size, const Progress& progress)
{
    if (method == EdfMethod::Weighting) return std::make_unique<WeightingFusion>(size, progress);
    return std::make_unique<SelectionFusion>(size, progress);
}

// The order of the members matters: the sizes come from the frame, and DetailPyramid() reads both
// the sizes and m_progress.
PyramidFusion::PyramidFusion(QSize size, const Progress& progress)
    : m_progress(progress), m_frame(size), m_sizes(LevelSizes(m_frame.size)), m_slice(m_sizes.begin(), m_sizes.end()),
      m_weights(DetailPyramid<uint16_t>())
{
}

// work(row, detail) for what each level of m_slice has more than the next.
template <class Work> void PyramidFusion::ForEachDetailRow(Work work) const
{
    for (int level = 0; level < TopLevel(); ++level) {
        const Plane<int16_t>& plane = m_slice[level];
        plane.ForEachRows([&](int first, int last) {
            Expander expander(m_slice[level + 1]);
            for (int y = first; y < last; ++y) {
                // The expanded row can be one element longer than the level's; the surplus is left
                // alone.
                int* detail = expander.Row(y);
                SubtractFrom(plane[y], detail, plane.Width());
                work(RowPlace{level, y, plane.Width()}, detail);
            }
        });
    }
}

void PyramidFusion::Add(const PackedDib& slice, const QTransform& source)
{
    BeginSlice();
    const Coverage coverage(m_frame, source);
    // Grey is stored without fraction bits, which keeps its squared detail within 16 bits.
    m_frame.edf_store_slice(slice, m_slice[0], [](const Bgr<uint8_t>& p) { return (p.blue + p.green + p.red) / 3; });
    ReduceByMeans(m_slice);
    ForEachDetailRow([&](RowPlace row, const int* detail) {
        const auto [left, width] = coverage.InRow(row.level, row.y, row.width);
        uint16_t* weights = m_weights[row.level][row.y];
        // The weights of the slice before are still here. Places outside the coverage must end up
        // with 0, so that they neither win nor add to a sum.
        std::fill_n(weights, row.width, 0);
        Weigh({row.level, row.y, width, left}, detail + left, weights + left);
    });

    const auto addChannel = [&](Channel channel, auto value) {
        m_progress.ThrowIfCancelled();
        m_frame.edf_store_slice(slice, m_slice[0], value);
        ReduceSmoothly(m_slice);
        ForEachDetailRow(
            [&](RowPlace row, const int* detail) { Accumulate(row, channel, detail, m_weights[row.level][row.y]); });
        const Plane<int16_t>& top = m_slice.back();
        // Rows lie without gaps, so the top level is copied as one run of at most four values.
        // Each slice overwrites the last one's.
        std::copy_n(top[0], top.Width() * top.Height(), m_tops[channel].begin());
    };
    // The largest value is 255 * 16 = 4080, the limit that the reduction allows.
    addChannel(kBlue, [](const Bgr<uint8_t>& pixel) { return pixel.blue << kFractionBits; });
    addChannel(kGreen, [](const Bgr<uint8_t>& pixel) { return pixel.green << kFractionBits; });
    addChannel(kRed, [](const Bgr<uint8_t>& pixel) { return pixel.red << kFractionBits; });
}

// The foreground gain acts on the three finest levels, most on the finest.
PyramidFusion::LevelGains PyramidFusion::GainsOf(int level, const EdfParams& params) const
{
    // A foreground of 160 gives 155, 150 and 145 percent on levels 0 to 2. Even a foreground of 0
    // leaves 9 percent on level 0, so the gain is no zero divisor.
    const int coarser = level + 1;
    return {coarser <= 3 ? (params.foreground - 100) * (12 - coarser) / 12 + 100 : 100,
            level == 0 ? 100 : BackgroundGain(coarser, params.background)};
}

Plane<int32_t> PyramidFusion::RebuildLevelOne(int channel, const EdfParams& params) const
{
    Plane<int32_t> coarse(m_sizes.back());
    for (int i = 0; i < coarse.Width() * coarse.Height(); ++i)
        coarse[0][i] = m_tops[channel][i] * params.background / 100;
    // Each level is rebuilt from the finished one above it, which is then released, so only two
    // are held at a time.
    for (int level = TopLevel() - 1; level >= 1; --level) {
        Plane<int32_t> fine(m_sizes[level]);
        fine.ForEachRows([&](int first, int last) {
            Expander expander(coarse);
            for (int y = first; y < last; ++y) {
                std::copy_n(expander.Row(y), fine.Width(), fine[y]);
                AddDetail({level, y, fine.Width()}, channel, GainsOf(level, params), fine[y]);
            }
        });
        coarse = std::move(fine);
    }
    return coarse;
}

// Level 0 goes straight into the result, without the margins.
void PyramidFusion::edf_write_output(int channel, const EdfParams& params, PackedDib& result) const
{
    const Plane<int32_t> coarse = RebuildLevelOne(channel, params);
    const int offset = m_frame.offset, width = result.Width();
    uint8_t* bits = result.EditBits();
    ForEachBand(result.Height(), result.Stride(), [&](int64_t first, int64_t last) {
        Expander expander(coarse);
        for (int y = int(first); y < last; ++y) {
            int* values = expander.Row(y + offset);
            // The row is worked out from the left margin to the picture's right edge; the margin
            // is skipped when reading.
            AddDetail({0, y + offset, offset + width}, channel, GainsOf(0, params), values);
            // The channel's number is also its byte within a pixel, so each channel fills every
            // third byte.
            uint8_t* samples = bits + y * result.Stride() + channel;
            for (int x = 0; x < width; ++x) {
                // A value of 3200 at a brightness of 110 becomes 3520 and, without its fraction
                // bits, 220. Amplified detail can overshoot either end, hence the clamp.
                const int64_t value = int64_t(values[offset + x]) * params.brightness / 100 >> kFractionBits;
                samples[kChannels * x] = uint8_t(std::clamp<int64_t>(value, 0, 255));
            }
        }
    });
}

PackedDib PyramidFusion::Finish(const EdfParams& gains) const
{
    PackedDib result(m_frame.image.width(), m_frame.image.height(), 24);
    for (int channel = 0; channel < kChannels; ++channel) {
        m_progress.ThrowIfCancelled();
        edf_write_output(channel, gains, result);
    }
    return result;
}
