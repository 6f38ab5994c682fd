#include "image/curves.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace {

constexpr double kZero = 1e-11;
constexpr size_t kMaxChainPoints = 16384;

int Nearest(double value)
{
    return int(std::floor(value + 0.5));
}

int Sign(int value)
{
    return (value > 0) - (value < 0);
}

// a0 + a1 t + a2 t^2 + a3 t^3
struct Cubic {
    double a0, a1, a2, a3;

    static Cubic OfSegment(double q0, double q1, double q2, double q3)
    {
        return {(q0 + 4 * q1 + q2) / 6, (q2 - q0) / 2, (q0 - 2 * q1 + q2) / 2, (3 * (q1 - q2) + q3 - q0) / 6};
    }
    double At(double t) const { return ((a3 * t + a2) * t + a1) * t + a0; }
    double Slope(double t) const { return (3 * a3 * t + 2 * a2) * t + a1; }
    bool IsConstant() const { return std::max({std::abs(a1), std::abs(a2), std::abs(a3)}) <= kZero; }
    Cubic Plus(const Cubic& other, double factor) const
    {
        return {a0 + factor * other.a0, a1 + factor * other.a1, a2 + factor * other.a2, a3 + factor * other.a3};
    }
};

// Where the slopes of the cubics are zero between from and to, ascending, and then to.
std::vector<double> SplitAtExtremes(std::initializer_list<Cubic> cubics, double from, double to)
{
    std::vector<double> splits;
    for (const Cubic& cubic : cubics) {
        const double a = 3 * cubic.a3, b = 2 * cubic.a2, c = cubic.a1, discriminant = b * b - 4 * a * c;
        if (std::abs(a) <= kZero) {
            if (std::abs(b) > kZero) splits.push_back(-c / b);
        } else if (discriminant >= -kZero) {
            const double root = std::sqrt(std::max(discriminant, 0.0));
            splits.insert(splits.end(), {(-b - root) / (2 * a), (-b + root) / (2 * a)});
        }
    }
    std::erase_if(splits, [=](double t) { return t <= from || t >= to; });
    std::ranges::sort(splits);
    splits.push_back(to);
    return splits;
}

// The smallest t above from and up to to at which the cubic has the value. By bisection between its extremes: the
// closed form loses all its digits on a segment that is nearly straight.
std::optional<double> FirstCrossing(const Cubic& cubic, double value, double from, double to)
{
    for (double high : SplitAtExtremes({cubic}, from, to)) {
        double low = std::exchange(from, high);
        const double before = cubic.At(low) - value;
        if (before == 0 || before * (cubic.At(high) - value) > 0) continue;
        while (high - low > 1e-14) {
            const double middle = (low + high) / 2;
            (before * (cubic.At(middle) - value) > 0 ? low : high) = middle;
        }
        return high;
    }
    return std::nullopt;
}

// The n + 2 control points of the spline through n >= 3 points. Those between the first and the last come from a
// tridiagonal system, whose first and last rows make the spline leave and arrive along the chords.
std::vector<QPointF> SolveSplineControlPoints(const std::vector<QPointF>& data)
{
    const size_t n = data.size();
    std::vector<QPointF> p(n + 2);
    std::vector<double> upper(n + 1); // after the elimination, row i reads p[i] + upper[i] * p[i + 1]
    upper[1] = -1;
    p[1] = data[0] - data[1];
    for (size_t i = 2; i < n; ++i) {
        upper[i] = 1 / (4 - upper[i - 1]);
        p[i] = (6 * data[i - 1] - p[i - 1]) * upper[i];
    }
    p[n] = (data[n - 1] - data[n - 2] + p[n - 1]) / (1 + upper[n - 1]);
    for (size_t i = n - 1; i >= 1; --i)
        p[i] -= upper[i] * p[i + 1];
    p[0] = 6 * data[0] - 4 * p[1] - p[2];
    p[n + 1] = 6 * data[n - 1] - 4 * p[n] - p[n - 1];
    return p;
}

class CurveTracer {
public:
    explicit CurveTracer(QPointF start) : m_chain{{Nearest(start.x()), Nearest(start.y())}} {}

    std::vector<QPoint> Chain() const { return m_chain.size() > kMaxChainPoints ? std::vector<QPoint>() : m_chain; }

    void TraceLine(QPointF from, QPointF to)
    {
        const bool alongY = std::abs(to.y() - from.y()) > std::abs(to.x() - from.x());
        const QPointF a = alongY ? from.transposed() : from, b = alongY ? to.transposed() : to;
        double other = a.y();
        while (Last(alongY).x() != Nearest(b.x())) {
            other += (b.y() - a.y()) / std::abs(b.x() - a.x());
            Step(alongY, Last(alongY).x() + (b.x() > a.x() ? 1 : -1), Nearest(other));
        }
        EndAt(to);
    }

    // In pieces, in each of which one axis moves faster than the other. False for a degenerate segment.
    bool TraceSegment(const QPointF* q)
    {
        const Cubic x = Cubic::OfSegment(q[0].x(), q[1].x(), q[2].x(), q[3].x());
        const Cubic y = Cubic::OfSegment(q[0].y(), q[1].y(), q[2].y(), q[3].y());
        double start = 0, t = 0;
        for (const double end : SplitAtExtremes({y.Plus(x, 1), y.Plus(x, -1)}, 0, 1)) {
            const double middle = (std::exchange(start, end) + end) / 2;
            const bool alongY = std::abs(y.Slope(middle)) >= std::abs(x.Slope(middle));
            const Cubic &stepping = alongY ? y : x, &other = alongY ? x : y;
            if (stepping.IsConstant()) return false;
            const int direction = stepping.Slope(middle) > 0 ? 1 : -1;
            while (const auto next = FirstCrossing(stepping, Last(alongY).x() + direction, t, end)) {
                t = *next;
                Step(alongY, Last(alongY).x() + direction, Nearest(other.At(t)));
            }
        }
        EndAt({x.At(1), y.At(1)});
        return true;
    }

private:
    // With the stepping coordinate as x.
    QPoint Last(bool alongY) const { return alongY ? m_chain.back().transposed() : m_chain.back(); }

    void Step(bool alongY, int target, int other)
    {
        const auto append = [&](QPoint point) { m_chain.push_back(alongY ? point.transposed() : point); };
        const QPoint last = Last(alongY);
        if (std::abs(other - last.y()) > 1) append({last.x(), other - Sign(other - last.y())});
        append({target, other});
    }

    void EndAt(QPointF exact)
    {
        const QPoint end(Nearest(exact.x()), Nearest(exact.y())), gap = end - m_chain.back();
        if (std::abs(gap.x()) > 1) m_chain.emplace_back(end.x() - Sign(gap.x()), end.y() - gap.y());
        if (std::abs(gap.y()) > 1) m_chain.push_back({m_chain.back().x(), end.y() - Sign(gap.y())});
        if (!gap.isNull()) m_chain.push_back(end);
    }

    std::vector<QPoint> m_chain;
};

} // namespace

CurveTable IdentityCurve()
{
    CurveTable table;
    std::iota(table.begin(), table.end(), 0);
    return table;
}

std::vector<QPoint> TraceCurve(std::vector<QPointF> points)
{
    points.erase(std::unique(points.begin(), points.end()), points.end());
    if (points.empty()) return {};
    if (points.size() == 1) return {{int(points[0].x()), int(points[0].y())}};
    CurveTracer tracer(points[0]);
    if (points.size() == 2) {
        tracer.TraceLine(points[0], points[1]);
        return tracer.Chain();
    }
    const std::vector<QPointF> control = SolveSplineControlPoints(points);
    for (size_t segment = 0; segment + 1 < points.size(); ++segment)
        if (!tracer.TraceSegment(&control[segment])) return {};
    return tracer.Chain();
}

// The curve is traced as the editor shows it, with y downwards; that decides which way the means are rounded.
std::optional<CurveTable> CurveTableFromPoints(std::span<const QPoint> points)
{
    std::vector<QPointF> shown;
    for (const QPoint point : points)
        shown.emplace_back(point.x(), 255 - point.y());
    std::vector<QPoint> chain = TraceCurve(std::move(shown));
    if (chain.empty()) return std::nullopt;

    std::array<int, 256> sums{}, counts{};
    for (QPoint& point : chain) {
        point = {std::clamp(point.x(), 0, 255), std::clamp(point.y(), 0, 255)};
        sums[point.x()] += point.y();
        ++counts[point.x()];
    }
    const QPoint first = chain.front(), last = chain.back();
    CurveTable table;
    for (int x = 0, mean = first.y(); x < 256; ++x) {
        if (counts[x] > 0) mean = sums[x] / counts[x];
        table[x] = 255 - (x < first.x() ? first.y() : x > last.x() ? last.y() : mean);
    }
    return table;
}
