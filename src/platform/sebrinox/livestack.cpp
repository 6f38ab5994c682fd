/*
 * Stacks camera frames into a running mean held in floats. A frame goes from
 * sebrinox_livestack_add, through the worker if there is one, to LiveStacker::Add, which checks
 * and aligns it, mixes it into the mean and hands the callback an image of the result. The mean,
 * the count and the matcher have no lock, since they belong to the thread that runs Add. The
 * settings come from other threads, so they are atomic or guarded by the mutex.
 */
#include "platform/sebrinox/livestack.h"

#include "base/frameworker.h"
#include "base/parallel.h"
#include "platform/sebrinox/cvimage.h"
#include "platform/sebrinox/matcher.h"

#include <atomic>
#include <opencv2/imgproc.hpp>

namespace {

// Where the frame is clearly brighter than its sky, at half its size. Hot pixels are too small to count.
cv::Mat1b BrightPlaces(const PackedDib& frame)
{
    constexpr double kSigmas = 6;
    constexpr int kSampleSide = 128;
    cv::Mat gray = ReadMat(frame);
    if (gray.channels() > 1) cv::cvtColor(ReadMat(frame), gray, cv::COLOR_BGR2GRAY);
    cv::Mat calm, sample;
    cv::medianBlur(gray, calm, 3);
    cv::resize(calm, calm, (calm.size() + cv::Size(1, 1)) / 2, 0, 0, cv::INTER_NEAREST);

    cv::resize(calm, sample, {kSampleSide, kSampleSide}, 0, 0, cv::INTER_NEAREST);
    std::vector<float> levels;
    sample.reshape(1, 1).convertTo(levels, CV_32F);
    std::ranges::sort(levels);
    // From the darker part, which a large planet leaves alone. Noise of one sigma lies between the two.
    const double sky = levels[levels.size() * 16 / 100], noise = sky - levels[levels.size() * 23 / 1000];
    // In normal noise, 16 % of the levels lie more than one sigma below the mean, so sky is a
    // sigma too low and the 1 makes up for it. With sky 20 and noise 2 the limit is 34, six sigmas
    // above the mean of 22. The 0.5 keeps the limit off the sky when there is no noise.
    return calm > sky + (kSigmas + 1) * std::max(noise, 0.5);
}

LiveStackStatus Validate(const PackedDib& frame, LiveStackType type)
{
    constexpr int kFewestStars = 3, kSmallestPlanet = 12;
    const cv::Mat1b bright = BrightPlaces(frame);
    if (type == LiveStackType::Planet)
        return cv::countNonZero(bright) >= kSmallestPlanet ? LiveStackStatus::Normal
                                                           : LiveStackStatus::ValidationFailed;
    cv::Mat labels;
    // The background counts as a component, so three stars give 4 > 3.
    return cv::connectedComponents(bright, labels) > kFewestStars ? LiveStackStatus::Normal : LiveStackStatus::NoStars;
}

} // namespace

class LiveStacker {
public:
    LiveStacker(LiveStackMode mode, LiveStackType type, LiveStackCallback callback)
        : m_mode(mode), m_type(type), m_callback(std::move(callback))
    {
    }
    // Members are destroyed in reverse order, so without this the mean and the matcher would be
    // gone while the worker could still use them.
    ~LiveStacker() { worker.reset(); }

    void Add(const PackedDib& frame);

    void SetLevels(const CameraLevels& levels);

    std::atomic<bool> aligns = true;
    std::atomic<int> number = 10;
    std::optional<FrameWorker> worker;

private:
    LiveStackStatus Align(PackedDib& frame);
    void Accumulate(const PackedDib& frame);
    PackedDib Scaled(double factor, const CameraLevels& levels = {}) const;

    const LiveStackMode m_mode;
    const LiveStackType m_type;
    const LiveStackCallback m_callback;
    cv::Mat m_mean;      // in floats
    PackedDib m_average; // the same in the format of the frames
    // 0 means that there is no stack. It stops at the wanted number, so it isn't the total of
    // frames.
    int m_count = 0;
    std::optional<FrameMatcher> m_matcher;

    std::mutex m_mutex; // guards the levels
    CameraLevels m_levels;
};

void LiveStacker::SetLevels(const CameraLevels& levels)
{
    const std::lock_guard lock(m_mutex);
    m_levels = levels;
}

void LiveStacker::Add(const PackedDib& given)
{
    // With a count of 0, Accumulate replaces the old stack instead of mixing into it.
    if (given.Width() != m_average.Width() || given.Height() != m_average.Height() ||
        given.BitCount() != m_average.BitCount())
        m_count = 0;
    PackedDib frame = given;
    const bool align = aligns;
    // Without alignment the average moves on, so a later aligned frame needs a matcher made from
    // the new one.
    if (!align || m_count == 0) m_matcher.reset();
    const LiveStackStatus status = align ? Align(frame) : LiveStackStatus::Normal;
    if (status == LiveStackStatus::Normal) Accumulate(frame);
    if (m_count == 0) return m_callback(status, {}, 0);

    // Copied, so that the lock isn't held while rendering or in the callback, which may itself set
    // the levels.
    std::unique_lock lock(m_mutex);
    const CameraLevels levels = m_levels;
    lock.unlock();
    // The mean times the count is the sum: 4 frames with a mean of 50 show 200.
    const int exposures = m_mode == LiveStackMode::Additive ? m_count : 1;
    const bool isPlain = exposures == 1 && levels == CameraLevels();
    m_callback(status, isPlain ? m_average : Scaled(exposures, levels), exposures);
}

// Pixels that the frame doesn't cover are taken from the stack.
LiveStackStatus LiveStacker::Align(PackedDib& frame)
{
    const LiveStackStatus status = Validate(frame, m_type);
    if (status != LiveStackStatus::Normal || m_count == 0) return status;
    if (!m_matcher) m_matcher.emplace(m_average);
    const std::optional<QTransform> found = m_matcher->Find(frame);
    if (!found) return LiveStackStatus::NoMatches;
    frame = WarpOntoReference(frame, *found, m_average);
    return status;
}

void LiveStacker::Accumulate(const PackedDib& frame)
{
    // A running mean with the weight 2 / (n + 1) has the noise of the mean of n frames.
    const int wanted = number;
    // With 10 wanted, the weights are 1, 1/2, 1/3 and so on down to 1/10, which gives the exact
    // mean, and then stay at 2/11.
    const double weight = m_count < wanted ? 1.0 / (m_count + 1) : 2.0 / (wanted + 1);
    m_count = std::min(m_count + 1, wanted);
    const cv::Mat pixels = ReadMat(frame);
    if (m_count == 1) {
        pixels.convertTo(m_mean, CV_32F);
        m_average = frame;
        return;
    }
    ForEachBand(pixels.rows, frame.Stride() * 4, [&](int64_t first, int64_t last) {
        cv::Mat band = m_mean.rowRange(int(first), int(last));
        cv::accumulateWeighted(pixels.rowRange(int(first), int(last)), band, weight);
    });
    m_average = Scaled(1);
}

// From the floats: levels would show the rounding of the average.
PackedDib LiveStacker::Scaled(double factor, const CameraLevels& levels) const
{
    PackedDib result = m_average.NewLike();
    const cv::Mat pixels = EditMat(result);
    const int white = SampleMax(result.BitCount());
    cv::Scalar black, gain;
    for (int channel = 0; channel < 3; ++channel) {
        // Levels count to 255: with white at 4095, a low of 51 becomes 819.
        black[channel] = levels.low[size_t(channel)] * white / 255.0;
        gain[channel] = 255.0 / levels.Range(size_t(channel));
    }
    ForEachBand(pixels.rows, result.Stride() * 4, [&](int64_t first, int64_t last) {
        const cv::Mat mean = m_mean.rowRange(int(first), int(last));
        cv::Mat band = pixels.rowRange(int(first), int(last)), levelled;
        levels == CameraLevels() ? void(levelled = mean) : cv::multiply(mean - black, gain, levelled);
        levelled.convertTo(band, pixels.depth(), factor);
        // convertTo clips only at the limits of the sample type, and white can lie below them, as
        // with 12 bits in 16.
        cv::min(band, cv::Scalar::all(white), band);
    });
    return result;
}

LiveStackHandle sebrinox_livestack_new(LiveStackMode mode, LiveStackType type, LiveStackCallback callback)
{
    return {new LiveStacker(mode, type, std::move(callback)), sebrinox_livestack_delete};
}

void sebrinox_livestack_delete(LiveStacker* stack)
{
    delete stack;
}

void sebrinox_livestack_setalign(LiveStacker& stack, bool align)
{
    stack.aligns = align;
}

void sebrinox_livestack_setnum(LiveStacker& stack, int frames)
{
    // With 0, the count would never leave 0 and the mean would never be set.
    stack.number = std::max(1, frames);
}

void sebrinox_livestack_setlevels(LiveStacker& stack, const CameraLevels& levels)
{
    stack.SetLevels(levels);
}

void sebrinox_livestack_start(LiveStacker& stack)
{
    // The stack built so far is kept, so a restart goes on with it.
    stack.worker.emplace([&stack](const PackedDib& frame) { stack.Add(frame); });
}

void sebrinox_livestack_add(LiveStacker& stack, const PackedDib& frame)
{
    stack.worker ? stack.worker->Offer(frame) : stack.Add(frame);
}

void sebrinox_livestack_stop(LiveStacker& stack)
{
    stack.worker.reset();
}
