/*
 * Estimates how a slice is shifted, scaled and, on request, turned against the slice handed in
 * before it. The slice is packed into level 0 of the moving pyramid and halved up to the top; the
 * search then runs from the top down, each level starting from the result of the one above. After
 * each alignment the moving and the reference pyramid change places, so slices must come in stack
 * order. With rotation, the whole search is repeated for each angle tried.
 */
#include "multi/edf/fusion/pairsearch.h"

#include "multi/edf/fusion/resample.h"

#include <map>
#include <utility>

namespace {
constexpr int kMaxTopSide = 32; // the shorter one

// Halving needs both sides above 32: 1024 x 768 gives six levels, the last of 32 x 24.
Pyramid<uint32_t> SearchPyramid(QSize size)
{
    Pyramid<uint32_t> levels;
    levels.emplace_back(size);
    while (size.width() > kMaxTopSide && size.height() > kMaxTopSide)
        levels.emplace_back(size = {size.width() / 2, size.height() / 2});
    return levels;
}

void FillLevels(Pyramid<uint32_t>& levels)
{
    for (size_t level = 1; level < levels.size(); ++level)
        edf_halve_image(levels[level - 1], levels[level]);
}

// The descent on one level. It comes back to the same motions often, so their errors are kept.
class LevelSearch {
public:
    LevelSearch(const ColorPlane& moving, const ColorPlane& reference, const Progress& progress)
        : m_moving(moving), m_reference(reference), m_progress(progress)
    {
    }

    // Ends where neither a shift nor a scale improves any more.
    SliceMotion Descend(SliceMotion motion)
    {
        // This ends because both steps change the motion only for a strictly smaller error; an
        // unchanged motion means that neither found one.
        for (SliceMotion before; true;) {
            before = motion;
            motion = BestScale(BestShift(motion));
            if (motion == before) return motion;
        }
    }

private:
    int64_t Error(const SliceMotion& motion)
    {
        m_progress.ThrowIfCancelled();
        const auto [place, isNew] = m_errors.try_emplace(motion);
        if (isNew) place->second = edf_match_error(m_moving, m_reference, motion);
        return place->second;
    }

    SliceMotion BestShift(SliceMotion best)
    {
        // The flag is cleared on entering a pass and set again by a gain, so the loop stops after
        // a pass without one. Both directions start from the same place, which moves an axis by
        // one pixel a pass at most. Equal errors don't count, or the search could wander between
        // them for ever.
        for (bool improved = true; std::exchange(improved, false);)
            for (int SliceMotion::*axis : {&SliceMotion::dx, &SliceMotion::dy})
                for (const SliceMotion start = best; const int step : {-1, 1}) {
                    SliceMotion tried = start;
                    tried.*axis += step;
                    if (Error(tried) >= Error(best)) continue;
                    best = tried;
                    improved = true;
                }
        return best;
    }

    // Walks up, then down, as long as the error doesn't grow. A step moves the far edges by a pixel.
    SliceMotion BestScale(const SliceMotion& start)
    {
        // For a longer side of 256 the step is 2 / 256, about 0.0078. Finer levels thus try finer
        // scales.
        const auto side = float(std::max(m_moving.Width(), m_moving.Height()));
        const float step = (side + 2) / side - 1;
        SliceMotion best = start;
        for (const float signedStep : {step, -step}) {
            SliceMotion tried = start;
            // Equal errors let the walk cross a plateau, but best changes only for a smaller one.
            // An excluded motion has to end the walk: its error would stay equal from step to
            // step.
            for (int64_t before = Error(start); before != kExcluded;) {
                tried.scale += signedStep;
                const int64_t error = Error(tried);
                if (error > before) break;
                if (error < Error(best)) best = tried;
                before = error;
            }
        }
        return best;
    }

    const ColorPlane &m_moving, &m_reference;
    const Progress& m_progress;
    std::map<SliceMotion, int64_t> m_errors;
};
} // namespace

PairSearch::PairSearch(const PaddedFrame& frame, const Progress& progress)
    : m_frame(frame), m_progress(progress), m_reference(SearchPyramid(frame.size)), m_moving(SearchPyramid(frame.size))
{
}

void PairSearch::Store(const PackedDib& slice, ColorPlane& plane) const
{
    // Blue goes into the lowest byte, then green and red, so one 32-bit element holds a whole
    // pixel.
    m_frame.edf_store_slice(slice, plane, [](const Bgr<uint8_t>& p) { return p.blue | p.green << 8 | p.red << 16; });
}

SliceMotion PairSearch::SearchLevels()
{
    SliceMotion motion;
    // A shift of 3 pixels on one level is 6 on the next finer one. The scale is a ratio and
    // carries over as it is.
    for (size_t level = m_moving.size(); level-- > 0;) {
        motion.dx *= 2;
        motion.dy *= 2;
        motion = LevelSearch(m_moving[level], m_reference[level], m_progress).Descend(motion);
    }
    return motion;
}

SliceMotion PairSearch::edf_align_shift_scale(const PackedDib& slice)
{
    Store(slice, m_moving[0]);
    FillLevels(m_moving);
    // The first slice has nothing to be compared with, but its pyramid is filled all the same, as
    // it becomes the reference.
    const SliceMotion motion = std::exchange(m_hasReference, true) ? SearchLevels() : SliceMotion();
    std::swap(m_moving, m_reference);
    return motion;
}

PairSearch::Trial PairSearch::TryAngle(double angle)
{
    // Each trial turns the untouched slice again, so the losses of rounding to the nearest pixel
    // don't add up. The search sees pixels that are already turned, hence the angle is noted only
    // after it.
    edf_rotate_nearest(m_unturned, angle, m_moving[0]);
    FillLevels(m_moving);
    SliceMotion motion = SearchLevels();
    motion.angle = angle;
    return {motion, edf_match_error_disc(m_moving[0], m_reference[0], motion)};
}

// Tries a step to either side. It goes on where one is better, and else to the lowest point of the parabola through
// the three errors, with a smaller step.
SliceMotion PairSearch::SearchAngle(int maxAngle)
{
    constexpr double kSmallestStep = kFullTurn / 360'000;
    constexpr int kFlatShare = 1000;
    // A limit of 1 degree comes as 10 and gives a first step of about 0.0202, in radians 1.16
    // degrees.
    double step = maxAngle * 10 * 7.284 / 36'000; // a sixth more than the angle
    Trial best = TryAngle(0);
    while (best.error > 0) {
        const Trial below = TryAngle(best.motion.angle - step), above = TryAngle(best.motion.angle + step);
        const bool moves = std::min(below.error, above.error) < best.error;
        if (moves) best = below.error <= above.error ? below : above;

        // Errors of 140, 100 and 120 give a curvature of 60 and a place of 1/3: the angle moves by
        // a third of the halved step, and the step is halved once more below. After a move, best
        // is one of the two neighbours, so the place is -1 or 1, or the curvature 0, and the step
        // keeps its size.
        if (const int64_t curvature = above.error + below.error - 2 * best.error) {
            const double place = double(below.error - above.error) / double(curvature);
            if (std::abs(place) < 1) {
                step /= 2;
                best.motion.angle += place * step;
            }
        }
        if (!moves) step /= 2;
        // With a best error of 100000, the search ends once neither neighbour is more than 100
        // above it.
        const bool isFlat = std::max(below.error, above.error) - best.error <= best.error / kFlatShare;
        if (step < kSmallestStep || isFlat) break;
    }
    return best.motion;
}

SliceMotion PairSearch::edf_align_rotation(const PackedDib& slice, int maxAngle)
{
    if (!m_hasReference) {
        m_unturned = ColorPlane(m_frame.size);
        return edf_align_shift_scale(slice);
    }
    Store(slice, m_unturned);
    const SliceMotion motion = SearchAngle(maxAngle);
    std::swap(m_moving, m_reference); // the upper levels stay those of the last angle: they only give the start
    // The next slice must be compared with this one as it came, not as the last trial turned it.
    // The turned level left in m_unturned is overwritten by the next Store().
    std::swap(m_reference[0], m_unturned);
    return motion;
}
