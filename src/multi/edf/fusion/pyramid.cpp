/*
 * Builds the coarser levels of a pyramid and expands a level back to twice its size. Each
 * reduction works upwards from level 0, a level being made from the one below it alone. Expander
 * goes the other way, row by row, into buffers of its own, which is why threads can't share one.
 * Sizes are rounded up, so a missing neighbour at an odd edge is replaced by the edge itself.
 */
#include "multi/edf/fusion/pyramid.h"

#include "base/processor.h"

namespace {
WITH_AVX2_CLONE void HalveRows(const int16_t* a, const int16_t* b, int width, int16_t* __restrict half)
{
    for (int x = 0; x < width / 2; ++x)
        half[x] = int16_t((a[2 * x] + a[2 * x + 1] + b[2 * x] + b[2 * x + 1]) >> 2);
    // Of 5 columns the last has no partner, so the third result is the mean of its two values
    // alone.
    if (width % 2) half[width / 2] = int16_t((a[width - 1] + b[width - 1]) >> 1);
}

// count may be one more than the level's width. sums: room for count + 4.
WITH_AVX2_CLONE void BoxMeanRow(const Plane<int16_t>& level, int y, int count, uint16_t* __restrict sums,
                                int16_t* __restrict means)
{
    const int width = level.Width();
    const int16_t *a = level.Clamped(y - 2), *b = level.Clamped(y - 1), *c = level.Clamped(y),
                  *d = level.Clamped(y + 1), *e = level.Clamped(y + 2);
    // Five values of up to 4080 add up to 20400 at most, which 16 bits hold. Column x lies at x +
    // 2, which leaves room for two repeated columns before the first.
    for (int x = 0; x < width; ++x)
        sums[x + 2] = uint16_t(a[x] + b[x] + c[x] + d[x] + e[x]);
    sums[0] = sums[1] = sums[2];
    std::fill(sums + width + 2, sums + count + 4, uint16_t(sums[width + 1]));
    // Adding 12 before dividing by 25 rounds to the nearest.
    for (int x = 0; x < count; ++x)
        means[x] = int16_t((12u + sums[x] + sums[x + 1] + sums[x + 2] + sums[x + 3] + sums[x + 4]) / 25);
}

// columns: room for width + 2.
template <class T>
WITH_AVX2_CLONE void ExpandRows(const T* near, const T* far, int width, int* __restrict columns, int* __restrict row)
{
    for (int x = 0; x < width; ++x)
        columns[x + 1] = 3 * near[x] + far[x];
    columns[0] = columns[1];
    columns[width + 1] = columns[width];
    for (int x = 0; x < width; ++x) {
        // The weights 3 and 1 in both directions add up to 16: a flat area of 100 has columns of
        // 400 and gives 1600 / 16 = 100.
        row[2 * x] = (3 * columns[x + 1] + columns[x]) / 16;
        row[2 * x + 1] = (3 * columns[x + 1] + columns[x + 2]) / 16;
    }
}
} // namespace

std::vector<QSize> LevelSizes(QSize frame)
{
    std::vector<QSize> sizes{frame};
    // A frame of 5 x 3 goes on to 3 x 2 and ends with 2 x 1.
    while (sizes.back().width() > 2 || sizes.back().height() > 2)
        sizes.emplace_back((sizes.back().width() + 1) / 2, (sizes.back().height() + 1) / 2);
    return sizes;
}

void ReduceByMeans(Pyramid<int16_t>& pyramid)
{
    for (size_t level = 1; level < pyramid.size(); ++level) {
        const Plane<int16_t>& fine = pyramid[level - 1];
        Plane<int16_t>& coarse = pyramid[level];
        coarse.ForEachRow([&](int y) { HalveRows(fine[2 * y], fine.Clamped(2 * y + 1), fine.Width(), coarse[y]); });
    }
}

void ReduceSmoothly(Pyramid<int16_t>& pyramid)
{
    for (size_t level = 1; level < pyramid.size(); ++level) {
        Plane<int16_t>& coarse = pyramid[level];
        // Can be one more than the finer level's width; being even, it leaves HalveRows() no
        // single column.
        const int count = 2 * coarse.Width();
        coarse.ForEachRows([&](int first, int last) {
            std::vector<uint16_t> sums(count + 4);
            std::vector<int16_t> even(count), odd(count);
            for (int y = first; y < last; ++y) {
                BoxMeanRow(pyramid[level - 1], 2 * y, count, sums.data(), even.data());
                BoxMeanRow(pyramid[level - 1], 2 * y + 1, count, sums.data(), odd.data());
                HalveRows(even.data(), odd.data(), count, coarse[y]);
            }
        });
    }
}

template <class T>
Expander<T>::Expander(const Plane<T>& coarse)
    : m_coarse(coarse), m_columns(coarse.Width() + 2), m_row(2 * coarse.Width())
{
}

template <class T> int* Expander<T>::Row(int y)
{
    // Row 4 leans towards coarse row 1 and row 5 towards row 3, both with row 2 as the near one.
    ExpandRows(m_coarse[y / 2], m_coarse.Clamped(y / 2 + (y % 2 ? 1 : -1)), m_coarse.Width(), m_columns.data(),
               m_row.data());
    return m_row.data();
}

template class Expander<int16_t>;
template class Expander<int32_t>;
