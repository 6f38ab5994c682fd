/*
 * Collects the colours of the pixels under a line of segments. SampleAlong goes through the
 * segments in order, and WalkSegment leaves out the end of each, because the next one visits it as
 * its start.
 */
#include "image/lineprofile.h"

#include "image/convert.h"

#include <QRect>

namespace {

// Bresenham's steps from one point up to, but without, the other.
template <class Visit> void WalkSegment(QPoint from, QPoint to, Visit visit)
{
    const int64_t dx = std::abs(int64_t(to.x()) - from.x()), dy = std::abs(int64_t(to.y()) - from.y());
    const int stepX = to.x() > from.x() ? 1 : -1, stepY = to.y() > from.y() ? 1 : -1;
    for (int64_t error = dx - dy; from != to;) {
        visit(from);
        // Both tests use the error from before the step, so one turn can move diagonally. From (0,
        // 0) to (3, 1) the visits are (0, 0), (1, 0) and (2, 1).
        const int64_t twice = 2 * error;
        if (twice > -dy) {
            error -= dy;
            from.rx() += stepX;
        }
        if (twice < dx) {
            error += dx;
            from.ry() += stepY;
        }
    }
}

} // namespace

std::vector<COLORREF16> SampleAlong(const PackedDib& image, const ProfileLine& line)
{
    const QPolygon& points = line.points;
    std::vector<COLORREF16> samples;
    if (points.isEmpty()) return samples;
    const QRect inside(0, 0, image.Width(), image.Height());
    const auto sample = [&](QPoint point) {
        if (!inside.contains(point)) return;
        const PixelValue value = PixelAt(image, point.x(), point.y());
        samples.push_back({uint16_t(value.red), uint16_t(value.green), uint16_t(value.blue)});
    };
    for (qsizetype i = 1; i < points.size(); ++i)
        WalkSegment(points[i - 1], points[i], sample);
    // An open line has no further segment to supply its last point, so that is sampled separately.
    if (line.closed)
        WalkSegment(points.last(), points.first(), sample);
    else
        sample(points.last());
    return samples;
}
