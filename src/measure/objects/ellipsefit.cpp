#include "measure/objects/ellipsefit.h"

#include "measure/objects/geometry.h"

#include <cmath>

namespace {

// a x + b y + c, which is 0 on the line.
struct LineForm {
    double a, b, c;

    LineForm(QPointF p, QPointF q) : a(p.y() - q.y()), b(q.x() - p.x()), c(p.x() * q.y() - q.x() * p.y()) {}
    double At(QPointF point) const { return a * point.x() + b * point.y() + c; }
};

// xx x² + xy x y + yy y² + x x + y y + one, which is 0 on the curve.
struct Conic {
    double xx = 0, xy = 0, yy = 0, x = 0, y = 0, one = 0;

    void Add(const LineForm& p, const LineForm& q, double weight)
    {
        xx += weight * p.a * q.a;
        xy += weight * (p.a * q.b + p.b * q.a);
        yy += weight * p.b * q.b;
        x += weight * (p.a * q.c + p.c * q.a);
        y += weight * (p.b * q.c + p.c * q.b);
        one += weight * p.c * q.c;
    }
};

// Two pairs of lines through the first four points are curves of the second order, and so is every mixture of them: the
// one that is 0 at the fifth point, too, is the curve through all five.
Conic ConicThrough(std::span<const QPointF, 5> p)
{
    const LineForm a(p[0], p[1]), b(p[2], p[3]), c(p[0], p[2]), d(p[1], p[3]);
    Conic conic;
    conic.Add(a, b, c.At(p[4]) * d.At(p[4]));
    conic.Add(c, d, -a.At(p[4]) * b.At(p[4]));
    return conic;
}

std::optional<FittedEllipse> EllipseOf(const Conic& conic)
{
    constexpr double kFlattest = 1e-12; // what is flatter comes from rounding: two parallel lines
    const auto [xx, xy, yy, x, y, one] = conic;
    const double determinant = 4 * xx * yy - xy * xy, sum = xx + yy;
    if (!(determinant > kFlattest * sum * sum)) return std::nullopt;

    const QPointF center((xy * y - 2 * yy * x) / determinant, (xy * x - 2 * xx * y) / determinant);
    const double sign = sum < 0 ? -1 : 1;
    const double size = -sign * (one + (x * center.x() + y * center.y()) / 2);
    const double steep = (std::abs(sum) + std::hypot(xx - yy, xy)) / 2, flat = std::min(steep, determinant / 4 / steep);
    if (!(size > 0)) return std::nullopt;
    // Rounding must not tilt a horizontal one: the slightest tilt downwards would read 180 degrees.
    constexpr double kRoundingError = 1e-9;
    const auto exact = [&](double value) { return std::abs(value) < kRoundingError * std::abs(sum) ? 0 : value; };
    const double angle = std::atan2(exact(-sign * xy), exact(sign * (yy - xx))) / 2;
    return FittedEllipse{center, {std::cos(angle), std::sin(angle)}, std::sqrt(size / flat), std::sqrt(size / steep)};
}

} // namespace

bool FittedEllipse::Contains(QPointF at, double grown) const
{
    const double a = semiMajor + grown, b = semiMinor + grown;
    const QPointF away = at - center;
    const double x = QPointF::dotProduct(away, along) / a, y = QPointF::dotProduct(away, Across()) / b;
    return a > 0 && b > 0 && x * x + y * y < 1;
}

std::optional<FittedEllipse> FitEllipseFivePoints(std::span<const QPoint, 5> points)
{
    for (size_t i = 1; i < points.size(); ++i)
        if (std::ranges::count(points.first(i), points[i]) > 0) return std::nullopt;

    // Around 0 and of the size 1 nothing is lost to rounding, wherever on the image they lie.
    const QRectF box = BoxOf(points);
    const double size = std::max(box.width(), box.height());
    std::array<QPointF, 5> near;
    std::ranges::transform(points, near.begin(), [&](QPoint point) { return (point - box.center()) / size; });
    std::optional<FittedEllipse> ellipse = EllipseOf(ConicThrough(near));
    if (!ellipse) return std::nullopt;
    ellipse->center = ellipse->center * size + box.center();
    ellipse->semiMajor *= size;
    ellipse->semiMinor *= size;
    return ellipse;
}

std::optional<FittedEllipse> FitEllipseThreePoints(std::span<const QPoint, 3> points)
{
    const QPointF center = (QPointF(points[0]) + points[2]) / 2;
    const QPointF side1 = points[1] - points[0], side2 = points[2] - points[1];
    const double length1 = PointDistance({}, side1), length2 = PointDistance({}, side2);
    if (length1 == 0 || length2 == 0) return std::nullopt;
    if (length1 < length2) return FittedEllipse{center, side2 / length2, length2 / 2, length1 / 2};
    return FittedEllipse{center, side1 / length1, length1 / 2, length2 / 2};
}
