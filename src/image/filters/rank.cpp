#include "image/filters/rank.h"

#include "base/processor.h"

namespace {

// The sample at an index of the sorted window is the highest level with no more than that many samples below it. Its
// bits are found from the top by counting, which needs no sorting and no branch, so vectors do many samples at once.
template <int window> WITH_AVX2_CLONE void RankRun(const SampleRun& run, uint8_t index)
{
    const int64_t count = run.count, right = run.right;
    uint8_t level[kMaxRun], below[kMaxRun];
    std::fill_n(level, count, 0);
    for (uint8_t bit = 128; bit != 0; bit /= 2) {
        std::fill_n(below, count, 0);
        for (int dy = -window / 2; dy <= window / 2; ++dy) {
            const uint8_t* samples = run.source + dy * run.up - window / 2 * right;
            for (int64_t i = 0; i < count; ++i) {
                const uint8_t tried = level[i] | bit;
                for (int dx = 0; dx < window; ++dx)
                    below[i] += samples[i + dx * right] < tried;
            }
        }
        for (int64_t i = 0; i < count; ++i)
            level[i] |= below[i] <= index ? bit : 0;
    }
    std::copy_n(level, count, run.target);
}

} // namespace

bool DibRankFilter(PackedDib& image, int window, int passes, int rank, Progress& progress)
{
    if (window != 3 && window != 5 && window != 7) return false;
    const auto index = uint8_t((window * window - 1) * std::clamp(rank, 0, 100) / 100);
    return FilterInterior(image, QMargins() + window / 2, passes, progress, [=](const SampleRun& run) {
        if (window == 3)
            RankRun<3>(run, index);
        else if (window == 5)
            RankRun<5>(run, index);
        else
            RankRun<7>(run, index);
    });
}
