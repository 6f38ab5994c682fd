#include "platform/sarnix/levels.h"

#include "image/pixels.h"
#include "image/samplecounts.h"

#include <algorithm>
#include <numeric>
#include <utility>

namespace {

constexpr size_t kLevelBins = 256, kGrayLevel = 3;
constexpr std::chrono::milliseconds kPause(50); // nobody reads more histograms than that allows

// The grey of a colour picture is its green: it is asked for only where all three are equal.
CameraHistogram HistogramOf(const PackedDib& picture, CountOptions options)
{
    SampleCounts samples;
    CountSamples(picture, samples, options);
    CameraHistogram histogram{};
    const size_t count = size_t(1) << samples.bits;
    for (size_t series = 0; series < 4; ++series) {
        const size_t channel = samples.mono ? 0 : series == 0 ? 1 : series - 1;
        for (size_t i = 0; i < count; ++i)
            histogram[series * kLevelBins + i * kLevelBins / count] += float(samples.counts[channel * count + i]);
    }
    return histogram;
}

// Cuts off a few pixels at each end. All channels get the same levels, so that the colours stay.
CameraLevels AutoLevels(const CameraHistogram& histogram)
{
    constexpr double kCut = 0.005;
    int low = kLevelBins - 1, high = 0;
    for (size_t series = 1; series < 4; ++series) {
        std::array<double, kLevelBins> sums;
        std::inclusive_scan(&histogram[series * kLevelBins], &histogram[series * kLevelBins] + kLevelBins, sums.begin(),
                            std::plus(), 0.0);
        const auto levelAt = [&](double part) {
            return int(std::ranges::lower_bound(sums, part * sums.back()) - sums.begin());
        };
        low = std::min(low, levelAt(kCut));
        high = std::max(high, levelAt(1 - kCut));
    }
    CameraLevels levels;
    if (low >= high) return levels; // nothing to stretch
    levels.low.fill(uint16_t(low));
    levels.high.fill(uint16_t(high));
    return levels;
}

} // namespace

void MapCameraSamples(PackedDib& picture, const std::function<int(int sample, int channel)>& level)
{
    if (picture.BitCount() != 8) return MapByTables(picture, level);
    std::array<uint8_t, kLevelBins> table;
    for (size_t i = 0; i < kLevelBins; ++i)
        table[i] = uint8_t(std::clamp(level(int(i), 0), 0, 255));
    MapPixels<uint8_t>(picture, [values = table.data()](uint8_t gray) { return values[gray]; });
}

CameraLevels Leveller::get_Levels()
{
    const std::lock_guard lock(m_mutex);
    return m_levels;
}

void Leveller::put_Levels(const CameraLevels& levels)
{
    const std::lock_guard lock(m_mutex);
    m_levels = levels;
    m_findsLevels = false;
}

void Leveller::AutoLevelsOnce()
{
    const std::lock_guard lock(m_mutex);
    m_findsLevels = true;
}

void Leveller::put_HistogramCallback(HistogramCallback callback)
{
    std::unique_ptr<FrameWorker> counter; // the one before ends after the lock
    if (callback)
        counter = std::make_unique<FrameWorker>(
            [callback](const PackedDib& frame) { callback(HistogramOf(frame, {.oneCore = true})); }, kPause);
    const std::lock_guard lock(m_mutex);
    m_counter.swap(counter);
}

void Leveller::Process(CameraFrame& frame, CameraLevels levels, bool isGray)
{
    PackedDib& picture = frame.image;
    std::unique_lock lock(m_mutex);
    if (m_counter) m_counter->Offer(picture);
    const bool finds = std::exchange(m_findsLevels, false);
    lock.unlock();
    if (finds) put_Levels(AutoLevels(HistogramOf(picture, {})));

    if (isGray) {
        levels.low.fill(levels.low[kGrayLevel]);
        levels.high.fill(levels.high[kGrayLevel]);
    }
    if (levels == CameraLevels()) return;
    frame.unlevelled = {picture, levels};
    const double step = SampleMax(picture.BitCount()) / 255.0;
    MapCameraSamples(picture, [&](int sample, int channel) {
        const auto index = size_t(channel);
        return int((sample - levels.low[index] * step) * 255 / levels.Range(index) + 0.5);
    });
}
