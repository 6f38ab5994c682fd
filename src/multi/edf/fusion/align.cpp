/*
 * Finds out how each slice differs from the last one in brightness and geometry, and applies that
 * correction. edf_align measures the gains against the last slice directly, but the motion from
 * slice to slice, and then adds the steps up from the end. Corrected changes a slice accordingly,
 * and SourceOf describes the same motion as a transform, so both need the same mode and motion.
 */
#include "multi/edf/fusion/align.h"

#include "multi/edf/fusion/paddedframe.h"
#include "multi/edf/fusion/resample.h"

namespace {
constexpr int kUnitGain = 64;
constexpr int kMaxGainFactor = 4; // the noise of a nearly black channel must not turn into colour

using ChannelSums = std::array<int64_t, 3>;

// Sums at most 100 by 100 points spread over the padded frame: a height of 1080 gives a step of 11
// and 99 rows. Slices of one size give sums of equally many points, which can be compared
// directly.
ChannelSums SampleSums(const PackedDib& slice, const PaddedFrame& frame)
{
    ChannelSums sums{};
    const int width = frame.size.width(), height = frame.size.height();
    for (int y = 0; y < height; y += 1 + height / 100)
        for (int x = 0; x < width; x += 1 + width / 100) {
            const Bgr<uint8_t> pixel = SliceRow(slice, frame.ImageRow(y))[frame.ImageColumn(x)];
            sums[kBlue] += pixel.blue;
            sums[kGreen] += pixel.green;
            sums[kRed] += pixel.red;
        }
    // A black channel would otherwise make GainsBetween divide by zero.
    for (int64_t& sum : sums)
        sum = std::max<int64_t>(sum, 1);
    return sums;
}

// Own 50000 and wanted 100000 give 128, twice the brightness. The results stay within 16 and 256,
// a quarter and four times.
ChannelGains GainsBetween(const ChannelSums& own, const ChannelSums& wanted)
{
    ChannelGains gains;
    for (size_t channel = 0; channel < gains.size(); ++channel)
        gains[channel] = int(std::clamp<int64_t>(wanted[channel] * kUnitGain / own[channel], kUnitGain / kMaxGainFactor,
                                                 kUnitGain * kMaxGainFactor));
    return gains;
}
} // namespace

void edf_equalise_brightness(PackedDib& slice, const ChannelGains& gains)
{
    if (gains == SliceCorrection().gains) return;
    MapPixels<Bgr<uint8_t>>(slice, [gains](Bgr<uint8_t> pixel) {
        unsigned blue = pixel.blue * unsigned(gains[kBlue]) / kUnitGain,
                 green = pixel.green * unsigned(gains[kGreen]) / kUnitGain,
                 red = pixel.red * unsigned(gains[kRed]) / kUnitGain;
        // Scaling all three by the largest keeps the hue. With gains of 128, the pixel 200, 100,
        // 50 becomes 400, 200, 100 and then 255, 127, 63.
        if (const unsigned most = std::max({blue, green, red}); most > 255) {
            blue = blue * 255 / most;
            green = green * 255 / most;
            red = red * 255 / most;
        }
        return Bgr<uint8_t>{uint8_t(blue), uint8_t(green), uint8_t(red)};
    });
}

// Needs at least one slice and a mode other than None, which would be searched like Rotation.
std::vector<SliceCorrection> edf_align(Slices& slices, EdfAlignMode mode, int maxAngle, Progress& progress,
                                       double fraction)
{
    const int count = slices.Count();
    const PaddedFrame frame(slices.Size());
    const ChannelSums wanted = SampleSums(slices.Take(count - 1), frame);

    std::vector<SliceCorrection> corrections(count);
    std::vector<SliceMotion> steps(count);
    PairSearch search(frame, progress);
    for (int index = 0; index < count; ++index) {
        PackedDib slice = slices.Take(index);
        corrections[index].gains = GainsBetween(SampleSums(slice, frame), wanted);
        // Evened out before the search, because edf_match_error counts a difference in brightness
        // as a mismatch.
        edf_equalise_brightness(slice, corrections[index].gains);
        steps[index] = mode == EdfAlignMode::ShiftScale ? search.edf_align_shift_scale(slice)
                                                        : search.edf_align_rotation(slice, maxAngle);
        progress.Report(fraction * (index + 1), count);
    }
    // steps[i] leads from slice i - 1 to slice i, so the sum runs backwards from the last slice,
    // which keeps no motion. With dx steps of 3 and then -1, slice 1 gets -1 and slice 0 gets 2.
    // Scales are multiplied. The first slice's own step isn't used.
    for (int index = count - 2; index >= 0; --index) {
        const SliceMotion &rest = corrections[index + 1].motion, &step = steps[index + 1];
        corrections[index].motion = {rest.dx + step.dx, rest.dy + step.dy, rest.scale * step.scale,
                                     rest.angle + step.angle};
    }
    return corrections;
}

PackedDib Corrected(PackedDib slice, const SliceCorrection& correction, EdfAlignMode mode)
{
    edf_equalise_brightness(slice, correction.gains);
    const SliceMotion& motion = correction.motion;
    if (motion == SliceMotion()) return slice;
    if (mode == EdfAlignMode::Rotation) return edf_resample_rotation(slice, motion);
    // A product of float scales may miss 1 by rounding. So small a difference isn't worth
    // resampling.
    const bool moves = motion.dx || motion.dy || motion.scale <= 0.9999f || motion.scale >= 1.0001f;
    return moves ? edf_resample_shift_scale(slice, motion) : slice;
}

QTransform SourceOf(QSize size, const SliceMotion& motion, EdfAlignMode mode)
{
    const PaddedFrame frame(size);
    const int centreX = frame.size.width() / 2 - frame.offset, centreY = frame.size.height() / 2 - frame.offset;
    const double shift = mode == EdfAlignMode::ShiftScale ? motion.scale : 1; // there it is scaled, too
    // The call written last acts first: a point is taken relative to the centre, scaled, turned,
    // and moved to the shifted centre. With dx 10 and a scale of 1.02 the centre goes 10.2 to the
    // right in ShiftScale, but 10 in Rotation.
    return QTransform()
        .translate(centreX + shift * motion.dx, centreY + shift * motion.dy)
        .rotateRadians(motion.angle)
        .scale(motion.scale, motion.scale)
        .translate(-centreX, -centreY);
}
