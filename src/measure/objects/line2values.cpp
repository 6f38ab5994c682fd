/*
 * Turns the points of an object made of lines into measured values, label spots and the data that
 * describes its shape. Measure works in image pixels and leaves the scale to Mobj::GetValues,
 * whereas GetLabels makes its texts from raw lines and divides by the scale itself. Kinds whose
 * further lines are placed by one point each take their values from Distances(); the others use
 * the end points of the lines.
 */
#include "measure/objects/labels.h"
#include "measure/objects/line2.h"

#include <numeric>

using M = MeasureMode;

// What is measured between lines.

static double AngleOf(const QLineF& line)
{
    return LineAngle(line.p1(), line.p2());
}

// An object still being drawn, or one placed by single points without a foot, gives its name and
// nothing else. Where there is a foot, it follows the three points as a fourth.
ShapeInfo Line2::FillShapeInfo() const
{
    ShapeInfo info = Mobj::FillShapeInfo();
    if (HasFoot()) info.points.push_back(m_foot);
    const bool isMadeOfLines = IsComplete() && (HasFoot() || !GetShape().ofPoints);
    return isMadeOfLines ? info : ShapeInfo{.name = info.name};
}

void Line2::Measure(MeasuredValues& values) const
{
    const bool isFree = GetShape().others == Others::Free, hasCenterLines = GetMeasureMode() == M::Parallel4;
    // What needs the first line alone is set before the check for completeness, so these values
    // are there while the rest is still being drawn.
    const QLineF first = Line(0);
    if (!isFree) values.angle = AngleOf(first);
    if (GetShape().ofPoints) return MeasurePoints(values);
    if (!hasCenterLines) values.length = first.length();
    if (!hasCenterLines && !isFree) values.points.assign(m_points.begin(), m_points.end());
    if (!IsComplete()) return;

    // A side whose ends coincide has no direction to measure square to, so the distance then stays
    // unset.
    const QLineF side = Side(0), other = Side(1);
    if (IsBetweenLines() && !side.isNull() && !other.isNull())
        values.distance = PointLineDistance(other.p1(), side.p1(), side.p2());
    if (hasCenterLines) {
        values.points = {side.p1(), side.p2(), other.p1(), other.p2()};
        return;
    }
    values.secondLength = other.length();
    values.meanSegment = (first.length() + other.length()) / 2;
    if (GetMeasureMode() == M::Vertical4) values.secondAngle = AngleOf(other);
}

void Line2::MeasurePoints(MeasuredValues& values) const
{
    const QLineF first = Line(0);
    if (GetMeasureMode() == M::VerticalAny) values.length = first.length();
    if (GetMeasureMode() == M::Vertical3) values.points.assign(m_points.begin(), m_points.end());
    const std::vector<Distance> distances = Distances();
    if (distances.empty()) return;

    const QLineF& last = distances.back().way;
    if (HasVariableCount())
        for (const Distance& distance : distances)
            values.segments.push_back(distance.way.length());
    // Ways of 10 and 15 give segments 10 and 15 and a mean of 12.5, and with VerticalAny a total
    // of 25. A single segment gets neither mean nor total.
    if (values.segments.size() > 1) values.meanSegment = Mean(values.segments);
    if (GetMeasureMode() == M::VerticalAny && distances.size() > 1)
        values.distance = std::accumulate(values.segments.begin(), values.segments.end(), 0.0);
    if (GetMeasureMode() == M::ParallelAny || GetMeasureMode() == M::Parallel3)
        values.distance = PointLineDistance(last.p1(), first.p1(), first.p2());
    // The length of the first line isn't reported here: length is that of the perpendicular, which
    // starts at the foot and ends at the third point.
    if (GetMeasureMode() == M::Vertical3) {
        values.length = last.length();
        values.secondAngle = AngleOf(last);
        values.end = last.p1();
        values.start = last.p2();
        values.points.push_back(last.p2());
    }
}

std::vector<LabelSpot> Line2::GetLabels() const
{
    const LabelItems items = MaskOf(GetShapeKind());
    // An item counts only if the kind offers it and the look has it switched on.
    const auto isWanted = [&](LabelItem item) { return (items & look.labelItems & Bit(item)) != 0; };
    const auto textOf = [&](const QLineF& line) {
        return LengthText(*this, line.length() / Scene().GetPixelsPerUnit());
    };
    std::vector<LabelSpot> labels;

    if (GetMeasureMode() == M::Vertical4) { // each line has its own
        const bool isShown = isWanted(LabelItem::Length);
        labels.push_back({m_points[0], LabelSpot::Above, 0, items, isShown ? textOf(Line(0)) : QString()});
        if (isShown && IsComplete())
            labels.push_back(
                {m_points[2], LabelSpot::Above, kAuxiliaryOffset, Bit(LabelItem::Length), textOf(Line(1))});
        return labels;
    }
    // These have one label for the whole object and, if wanted, one more for each distance.
    // Otherwise each distance carries the items of the object.
    const bool isOfAll = HasVariableCount() || GetShape().others == Others::Free;
    if (isOfAll) labels.push_back({m_points[0], LabelSpot::Above, 0, items, {}});
    if (isOfAll && !isWanted(LabelItem::SegmentDistance)) return labels;
    for (const auto& [way, line] : Distances()) {
        const QPointF anchor = GetMeasureMode() == M::VerticalAny ? way.p1() : way.center();
        if (isOfAll)
            labels.push_back({anchor, LabelSpot::Beside, 0, Bit(LabelItem::SegmentDistance), textOf(way)});
        else
            labels.push_back({anchor, LabelSpot::Beside, 0, items, {}});
    }
    return labels;
}
