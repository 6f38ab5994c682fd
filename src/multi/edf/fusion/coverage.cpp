#include "multi/edf/fusion/coverage.h"

#include <cmath>

// Works out which part of the frame shows real content of a moved slice. CountedPart marks it in
// the slice, the Coverage constructor maps it into the padded frame as a polygon, and InRow cuts
// that polygon with one row of a pyramid level.
QRectF CountedPart(QSize size, const QTransform& source, double margin)
{
    constexpr double kSameEdge = 0.5, kEndless = 1e9;
    const QRectF slice(QPointF(), size - QSize(1, 1)), seen = source.mapRect(slice);
    // If the frame's left edge sees place -3 of the slice, three columns are filled and the margin
    // applies. If it sees 3, that side is moved out endlessly.
    const auto inset = [margin](double filled) { return filled > kSameEdge ? margin : -kEndless; };
    return slice.adjusted(inset(-seen.left()), inset(-seen.top()), -inset(seen.right() - slice.right()),
                          -inset(seen.bottom() - slice.bottom()));
}

Coverage::Coverage(const PaddedFrame& frame, const QTransform& source)
    : m_covered(source.inverted().map(QPolygonF(CountedPart(frame.image, source, 0)))) // closed
{
    m_covered.translate(frame.offset, frame.offset);
}

// A pixel of a level stands for a square of the frame. Its centre decides.
Coverage::Columns Coverage::InRow(int level, int y, int width) const
{
    // On level 3, row 2 stands for the frame's rows 16 to 23, with its centre at 19.5.
    const double pixel = std::ldexp(1, level), row = (y + 0.5) * pixel - 0.5;
    double left = HUGE_VAL, right = -HUGE_VAL;
    for (qsizetype i = 1; i < m_covered.size(); ++i) {
        const QPointF from = m_covered[i - 1], side = m_covered[i] - from;
        // Skips sides that don't cross the row. Level ones are among them, so the division below
        // is never by zero.
        if ((from.y() <= row) == (from.y() + side.y() <= row)) continue;
        const double x = from.x() + side.x() * (row - from.y()) / side.y();
        left = std::min(left, x);
        right = std::max(right, x);
    }
    const auto column = [=](double x) { return (x + 0.5) / pixel - 0.5; };
    // Clamped before the cast, as a row without a crossing leaves both ends infinite. It gets
    // first = width and a count of 0.
    const int first = int(std::clamp(std::ceil(column(left)), 0.0, double(width)));
    const int end = int(std::clamp(std::floor(column(right)) + 1, double(first), double(width)));
    return {first, end - first};
}
