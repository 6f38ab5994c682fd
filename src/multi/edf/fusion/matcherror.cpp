/*
 * Measures how badly two slices match under an assumed shift and scale. GridAxis works out once
 * per axis where the grid's points lie in the moving slice; GridError then adds up the rows in
 * bands, and RowError compares the colours of one row. The two public functions differ in the area
 * they look at: nearly the whole frame or a disc.
 */
#include "multi/edf/fusion/matcherror.h"

#include "base/processor.h"

#include <atomic>
#include <cmath>
#include <vector>

namespace {

// At a width of 1000 a shift of 125 still passes. The reciprocal is tested, so a scale of 0.95 is
// out (1.053) while 1.05 is in (0.952). This must come before GridAxis, which divides by the
// scale.
bool IsExcluded(QSize size, const SliceMotion& motion)
{
    const float reciprocal = 1 / motion.scale;
    return std::abs(motion.dx) > size.width() / 8 || std::abs(motion.dy) > size.height() / 8 || reciprocal > 1.05f ||
           reciprocal < 0.95f;
}

struct Span {
    int begin, end;
};

// The points of the grid along one axis, and where they lie in the moving slice.
struct GridAxis {
    GridAxis(int size, Span grid, Span allowed, int shift, float scale)
        : first(grid.begin), step(std::max(2, size / 1000))
    {
        for (int place = first; place < grid.end; place += step) {
            // Undoes the motion about the centre and rounds. With size 1000, shift 10 and scale
            // 1.02, place 800 comes from 290 / 1.02 + 500, which is 784.
            const int moved = int(float(place - shift - size / 2) / scale + float(size / 2) + 0.5f);
            // Places beyond the allowed part take its edge instead of being dropped. So no index
            // leaves the slice, and every motion is judged by equally many points.
            sources.push_back(std::clamp(moved, allowed.begin, std::min(allowed.end, size - 1)));
        }
    }
    int Count() const { return int(sources.size()); }
    int Place(int index) const { return first + index * step; }

    // The indexes of the points that are no further than this from the centre.
    Span Around(int centre, int reach) const
    {
        // The index of the first point at or after a place, rounded up. With first 100 and step 2,
        // a reach of 5 around 200 gives 48 to 53, the end excluded: the points 196 to 204.
        const auto from = [&](int place) { return std::clamp((place - first + step - 1) / step, 0, Count()); };
        return {from(centre - reach), from(centre + reach + 1)};
    }

    int first, step;
    std::vector<int> sources;
};

WITH_AVX2_CLONE int RowError(const uint32_t* moving, const int* sources, const uint32_t* reference, int step, int count)
{
    int sum = 0;
    for (int i = 0; i < count; ++i) {
        const uint32_t a = moving[sources[i]], b = reference[i * step];
        for (int shift = 0; shift < 24; shift += 8) {
            const int difference = int(a >> shift & 255) - int(b >> shift & 255);
            // Differences below 4 vanish in the shift. A point adds at most 3 * 4064, so an int is
            // enough for the points of a row.
            sum += difference * difference >> 4;
        }
    }
    return sum;
}

// columnsIn(y): the indexes of the columns that count in a row.
template <class Columns>
int64_t GridError(const ColorPlane& moving, const ColorPlane& reference, const GridAxis& columns, const GridAxis& rows,
                  Columns columnsIn)
{
    std::atomic<int64_t> total = 0;
    ForEachBand(rows.Count(), int64_t(columns.Count()) * 8, [&](int64_t first, int64_t last) {
        int64_t sum = 0;
        for (int row = int(first); row < last; ++row) {
            const Span span = columnsIn(rows.Place(row));
            // Sources are found by a point's index, the reference by its place. Both must start at
            // span.begin, or different points would be compared.
            sum +=
                RowError(moving[rows.sources[row]], columns.sources.data() + span.begin,
                         reference[rows.Place(row)] + columns.Place(span.begin), columns.step, span.end - span.begin);
        }
        // Each band adds its own sum once, so the threads seldom meet at the shared total.
        total += sum;
    });
    return total;
}

} // namespace

int64_t edf_match_error(const ColorPlane& moving, const ColorPlane& reference, const SliceMotion& motion)
{
    if (IsExcluded(moving.Size(), motion)) return kExcluded;
    const int width = moving.Width(), height = moving.Height(), right = width - width / 32;
    const GridAxis columns(width, {width / 32, right}, {right / 16, right * 15 / 16}, motion.dx, motion.scale);
    const GridAxis rows(height, {height / 32, height - height / 32}, {height / 16, height * 15 / 16}, motion.dy,
                        motion.scale);
    return GridError(moving, reference, columns, rows, [&](int) { return Span{0, columns.Count()}; });
}

int64_t edf_match_error_disc(const ColorPlane& moving, const ColorPlane& reference, const SliceMotion& motion)
{
    if (IsExcluded(moving.Size(), motion)) return kExcluded;
    const int width = moving.Width(), height = moving.Height();
    const int centreX = width / 2 - width / 32, centreY = height / 2 - height / 32;
    // The shorter side sets the radius: for 1024 by 768 the centre is 480, 360 and the radius 360
    // - 48 = 312.
    const int radius = (height < width ? centreY : centreX) - std::min(width, height) / 16;
    const auto axis = [&](int size, int centre, int shift) {
        return GridAxis(size, {centre - radius, centre + radius}, {2, (centre + radius) * 17 / 16}, shift,
                        motion.scale);
    };
    const GridAxis columns = axis(width, centreX, motion.dx);
    return GridError(moving, reference, columns, axis(height, centreY, motion.dy), [&](int y) {
        // Half the disc's width in this row: 120 rows from the centre, a radius of 312 leaves 288.
        // The rows stay within the radius, so the root's argument isn't negative.
        return columns.Around(centreX, int(std::sqrt(double(radius) * radius - double(y - centreY) * (y - centreY))));
    });
}
