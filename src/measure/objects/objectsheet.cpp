#include "measure/objects/objectsheet.h"

#include "measure/objects/shownvalue.h"
#include "platform/glossan/glossan.h"

using namespace Qt::StringLiterals;
using M = MeasureMode;

namespace {

struct Source {
    const Mobj& object;
    const MeasuredValues values;
    const UnitTable& units;

    QString Text(MeasuredValues::Value value, double factor = 1) const { return Text(value, std::nullopt, factor); }
    QString Text(MeasuredValues::Value first, MeasuredValues::Value second, double factor) const
    {
        if (first) *first *= factor;
        if (second) *second *= factor;
        return ShownValue{first, second}.Text(units);
    }
    QString Text(QPointF place) const { return units.FormatPoint(place.x(), place.y()); }
};

// ---- The values that rows show. An empty text: the object hasn't got it.

template <LabelItem Item> QString Labelled(const Source& from)
{
    return GetShownValue(from.object, from.values, Item).Text(from.units);
}

template <auto Member, int Factor = 1> QString Number(const Source& from)
{
    return from.Text(from.values.*Member, Factor);
}

template <auto First, auto Second, int Factor = 1> QString MeanOf(const Source& from)
{
    const auto first = from.values.*First, second = from.values.*Second;
    return first && second ? from.Text((*first + *second) / 2, Factor) : QString();
}

template <auto Member> QString Place(const Source& from)
{
    const auto& place = from.values.*Member;
    return place ? from.Text(*place) : QString();
}

template <int Point> QString PointPlace(const Source& from)
{
    const QPoint point = from.object.Points()[Point];
    if (!from.object.Scene().IsCalibrated()) return u"(%1, %2)"_s.arg(point.x()).arg(point.y());
    return from.Text(QPointF(point) / from.object.Scene().GetPixelsPerUnit());
}

QString FormatAngle(const Source& from)
{
    return GetShownValue(from.object, from.values, LabelItem::Angle).Text(from.units);
}

// Lines that rise on the screen have a positive slope; upright ones have none.
QString SlopeText(const Source& from, QPointF a, QPointF b)
{
    const QPointF way = a - b;
    if (way.y() == 0) return from.Text(0.0);
    return way.x() == 0 ? glossan_string("ids_na") : from.Text(-way.y() / way.x());
}

QString Slope(const Source& from)
{
    const auto& points = from.object.Points();
    return SlopeText(from, points[0], points[1]);
}

QString TwoSlopes(const Source& from)
{
    if (!from.object.IsComplete()) return Slope(from);
    const bool hasFoot = from.values.start && from.values.end;
    const auto& points = from.object.Points();
    const QString second =
        hasFoot ? SlopeText(from, *from.values.end, *from.values.start) : SlopeText(from, points[2], points[3]);
    return Slope(from) + u", "_s + second;
}

QString CenterSlope(const Source& from)
{
    const auto& [first, second] = std::tie(from.values.firstCenter, from.values.secondCenter);
    return first && second ? SlopeText(from, *first, *second) : QString();
}

QString Foot(const Source& from)
{
    const auto& points = from.object.Points();
    return from.Text(FootOfPerpendicular(points[0], points[1], points[2]) / from.object.Scene().GetPixelsPerUnit());
}

QString Crossing(const Source& from)
{
    const auto& points = from.object.Points();
    const auto crossing = IntersectLines({points[0], points[1]}, {points[2], points[3]});
    const bool isShown = crossing && Contains(QRectF(from.object.Scene().image), *crossing);
    return isShown ? from.Text(*crossing / from.object.Scene().GetPixelsPerUnit()) : QString();
}

// Whole pixels where the image has no scale.
template <auto Member> QString Size(const Source& from)
{
    const double size = *(from.values.*Member);
    return from.object.Scene().IsCalibrated() ? from.Text(size) : QString::number(qRound(size));
}

// The one that follows the mouse.
QString LastSegment(const Source& from)
{
    const std::span<const QPoint> ends = std::span(from.object.Points()).last(2);
    return from.Text(PointDistance(ends[0], ends[1]) / from.object.Scene().GetPixelsPerUnit());
}

QString FormatSegmentCount(const Source& from)
{
    return QString::number(from.values.segments.size());
}

QString FormatMeanSegment(const Source& from)
{
    return from.Text(from.values.meanSegment);
}

QString FormatSegmentStdDev(const Source& from)
{
    return from.Text(StandardDeviation(from.values.segments));
}

QString FormatMeanAngle(const Source& from)
{
    return from.Text(Mean(from.values.vertexAngles), from.units.AngleFactor());
}

QString FormatAngleStdDev(const Source& from)
{
    return from.Text(StandardDeviation(from.values.vertexAngles), from.units.AngleFactor());
}

// ---- The rows of each kind of object

struct Row {
    const char* key; // "ids_" key of its name
    int number = 0;  // behind the name, where there are two of a kind
    QString (*text)(const Source& from) = nullptr;
    std::vector<double> MeasuredValues::*parts = nullptr; // in place of a text
    bool (*isShown)(const Mobj& object) = nullptr;        // null: always
};

constexpr Row If(bool (*isShown)(const Mobj&), Row row)
{
    row.isShown = isShown;
    return row;
}

bool IsFinished(const Mobj& object)
{
    return object.finished;
}

bool IsUnfinished(const Mobj& object)
{
    return !object.finished;
}

bool IsComplete(const Mobj& object)
{
    return object.IsComplete();
}

bool HasTwoCircles(const Mobj& object)
{
    return object.GetValues().secondRadius.has_value();
}

// By three points each, two circles have these rows from the start.
bool HasCenterLine(const Mobj& object)
{
    return object.GetMeasureMode() == M::TwoCircles3 || HasTwoCircles(object);
}

using V = MeasuredValues;
using enum LabelItem;

constexpr Row kLength{"ids_sheet5", 0, Labelled<Length>};
constexpr Row kPerimeter{"ids_perimeter", 0, Labelled<Perimeter>};
constexpr Row kArea{"ids_sheet4", 0, Labelled<Area>};
constexpr Row kDistance{"ids_sheet9", 0, Labelled<Distance>};
constexpr Row kDiameter{"ids_sheet3", 0, Labelled<Diameter>};
constexpr Row kRadius{"ids_radius", 0, Labelled<Radius>};
constexpr Row kAxes{"ids_axes", 0, Labelled<Axes>};
constexpr Row kEccentricity{"ids_ecce", 0, Labelled<Eccentricity>};
constexpr Row kHollowness{"ids_hollowness", 0, Labelled<Hollowness>};
constexpr Row kCenter{"ids_sheet2", 0, Place<&V::center>};
constexpr Row kCircleCenter{"ids_center", 0, Place<&V::center>};
constexpr Row kAngle{"ids_angle", 0, FormatAngle};
constexpr Row kSlope{"ids_slope", 0, Slope};
constexpr Row kTwoSlopes{"ids_slope", 0, TwoSlopes};
constexpr Row kWidth{"ids_width", 0, Size<&V::width>};
constexpr Row kHeight{"ids_height", 0, Size<&V::height>};
constexpr Row kTotalDistance{"ids_ttldistance", 0, Labelled<TotalDistance>};
constexpr Row kMeanDistance{"ids_avgdistance", 0, FormatMeanSegment};
constexpr Row kTotalLength{"ids_ttllength", 0, Labelled<TotalLength>};
constexpr Row kMeanLength{"ids_avglength", 0, FormatMeanSegment};
constexpr Row kDeviation{"ids_starddev", 0, FormatSegmentStdDev};
constexpr Row kMeanVertexAngle{"ids_avgang", 0, FormatMeanAngle};
constexpr Row kAngleDeviation{"ids_starddev", 0, FormatAngleStdDev};
constexpr Row kVertexAngles{"ids_angle", 0, nullptr, &V::vertexAngles, IsFinished};
constexpr Row kSegmentCount{"ids_segts", 0, FormatSegmentCount};
constexpr Row kSegmentLengths{"ids_seglength", 0, nullptr, &V::segments, IsFinished};
constexpr Row kLastSegment = If(IsUnfinished, {"ids_seglength", 0, LastSegment});
constexpr Row kLastVertexAngle = If(IsUnfinished, kAngle);
constexpr Row kSegmentDistances{"ids_segdistance", 0, nullptr, &V::segments};
constexpr Row kDiameters[] = {{"ids_sheet3", 1, Number<&V::radius, 2>}, {"ids_sheet3", 2, Number<&V::secondRadius, 2>}};
constexpr Row kRadii[] = {{"ids_radius", 1, Number<&V::radius>}, {"ids_radius", 2, Number<&V::secondRadius>}};
constexpr Row kAreas[] = {{"ids_sheet4", 1, Number<&V::area>}, {"ids_sheet4", 2, Number<&V::secondArea>}};

constexpr struct {
    std::initializer_list<M> modes;
    std::initializer_list<Row> rows;
} kRows[] = {
    {{M::Point}, {{"ids_position", 0, PointPlace<0>}}},
    {{M::Angle3}, {kAngle}},
    {{M::Angle4}, {kAngle, If(IsComplete, {"ids_intersection", 0, Crossing})}},
    {{M::Line, M::VerticalLine, M::HorizontalLine, M::Line3, M::VerticalLine3, M::HorizontalLine3},
     {{"ids_sheet7", 0, PointPlace<0>}, {"ids_sheet8", 0, PointPlace<1>}, kLength, kSlope, kAngle}},
    {{M::Text}, {kWidth, kHeight}},

    {{M::Rectangle2}, {kWidth, kHeight, kPerimeter, kArea}},
    {{M::Rectangle3}, {kCenter, If(IsComplete, kPerimeter), If(IsComplete, kArea), If(IsComplete, kAngle)}},
    {{M::Ellipse2}, {kCenter, kAxes, kPerimeter, kArea, kEccentricity}},
    {{M::Ellipse3, M::Ellipse5},
     {kCenter, If(IsComplete, kAxes), If(IsComplete, kPerimeter), If(IsComplete, kArea), If(IsComplete, kEccentricity),
      If(IsComplete, kAngle)}},

    {{M::Circle1, M::Circle2, M::Circle3, M::Annulus, M::Annulus3},
     {kCircleCenter, kDiameter, kRadius, kPerimeter, kArea}},
    {{M::Arc}, {kCircleCenter, kDiameter, kRadius, {"ids_arclength", 0, Labelled<Length>}, kAngle}},
    {{M::TwoCircles1, M::TwoCircles3},
     {{"ids_center", 1, Place<&V::firstCenter>},
      {"ids_center", 2, Place<&V::secondCenter>},
      kDiameters[0],
      kDiameters[1],
      If(HasTwoCircles, {"ids_avg", 0, MeanOf<&V::radius, &V::secondRadius, 2>}),
      kRadii[0],
      kRadii[1],
      If(HasTwoCircles, {"ids_avg", 0, MeanOf<&V::radius, &V::secondRadius>}),
      {"ids_perimeter", 1, Number<&V::length>},
      {"ids_perimeter", 2, Number<&V::secondLength>},
      If(HasTwoCircles, {"ids_avg", 0, MeanOf<&V::length, &V::secondLength>}),
      kAreas[0],
      kAreas[1],
      If(HasTwoCircles, {"ids_avg", 0, MeanOf<&V::area, &V::secondArea>}),
      kDistance,
      If(HasCenterLine, {"ids_slope", 0, CenterSlope}),
      If(HasCenterLine, kAngle)}},
    {{M::CircleHollowness}, {kDiameters[0], kDiameters[1], kRadii[0], kRadii[1], kAreas[0], kAreas[1], kHollowness}},

    {{M::Polygon},
     {{"ids_edges", 0, FormatSegmentCount},
      kPerimeter,
      kArea,
      {"ids_avgedge", 0, FormatMeanSegment},
      kDeviation,
      {"ids_edgelen", 0, nullptr, &V::segments, IsFinished},
      If(IsUnfinished, {"ids_edgelen", 0, LastSegment}),
      kMeanVertexAngle,
      kAngleDeviation,
      kVertexAngles,
      kLastVertexAngle}},
    {{M::Polygon2}, {kPerimeter, kArea}},
    {{M::PolygonHollowness}, {kArea, kHollowness}},
    {{M::Ncr1, M::Ncr2}, {kArea, {"ids_ncr", 0, Labelled<Ncr>}}},
    {{M::Curve1}, {kLength}},
    {{M::Curve2},
     {kSegmentCount, kTotalLength, kMeanLength, kDeviation, kSegmentLengths, kLastSegment, kMeanVertexAngle,
      kAngleDeviation, kVertexAngles, kLastVertexAngle}},
    {{M::LineMulti},
     {kSegmentCount, kAngle, kSlope, kTotalLength, kMeanLength, kDeviation, kSegmentLengths, kLastSegment}},

    {{M::Parallel2}, {kLength, kDistance, kAngle, kSlope}},
    {{M::Parallel3, M::Parallel4}, {kDistance, kAngle, kSlope}},
    {{M::ParallelAny}, {kTotalDistance, kMeanDistance, kDeviation, kSegmentDistances, kAngle, kSlope}},
    {{M::Vertical3}, {kLength, kAngle, kTwoSlopes}},
    {{M::Vertical4}, {kLength, If(IsComplete, {"ids_foot", 0, Foot}), kAngle, kTwoSlopes}},
    {{M::VerticalAny}, {kLength, kTotalDistance, kMeanDistance, kDeviation, kSegmentDistances, kAngle, kSlope}},
    {{M::ProfileDegree}, {kLength, {"ids_pdegree", 0, Labelled<ProfileDegree>}}},
    {{M::FlatnessRatio}, {kLength, {"ids_fratio", 0, Labelled<FlatnessRatio>}}},
};

QString OrNotAvailable(const QString& text)
{
    return text.isEmpty() ? glossan_string("ids_na") : text;
}

void AddResultRow(ObjectValues& sheet, const Source& from, const Row& row)
{
    const QString name = row.number > 0 ? IndexedName(row.key, row.number) : glossan_string(row.key);
    if (row.text == FormatAngle)
        return sheet.AddAngleRows(from.object.Scene().settings, name, from.values.angle, from.values.secondAngle);
    if (row.text) return sheet.results.push_back({name, OrNotAvailable(row.text(from))});
    SheetResultRow list{name, {}};
    const double factor = row.parts == &V::vertexAngles ? from.units.AngleFactor() : 1;
    for (double part : from.values.*row.parts)
        list.parts.push_back(from.units.FormatNumber(part * factor));
    if (list.parts.empty()) list.text = glossan_string("ids_na");
    sheet.results.push_back(std::move(list));
}

void AddResultRows(ObjectValues& sheet, const Mobj& object)
{
    const Source from{object, object.GetValues(), object.Scene().settings.units};
    const auto kind = std::ranges::find_if(
        kRows, [&](const auto& each) { return std::ranges::count(each.modes, object.GetMeasureMode()) > 0; });
    if (kind == std::end(kRows)) return;
    for (const Row& row : kind->rows)
        if (!row.isShown || row.isShown(object)) AddResultRow(sheet, from, row);
}

void AddIntensityTexts(ObjectValues& sheet, const Mobj& object)
{
    const auto& stats = object.GetIntensityStats();
    if (!stats) return;
    const UnitTable& units = object.Scene().settings.units;
    sheet.intensity = {{glossan_string("ids_count"), QString::number(stats->count)},
                       {glossan_string("ids_mean"), units.FormatNumber(stats->mean)},
                       {glossan_string("ids_min"), QString::number(stats->min)},
                       {glossan_string("ids_max"), QString::number(stats->max)},
                       {glossan_string("ids_starddev"), units.FormatNumber(stats->stdDev)},
                       {glossan_string("ids_samstarddev"), units.FormatNumber(stats->sampleStdDev)}};
}

// ---- Points

QString PointLabel(const Mobj& object, int point)
{
    const MobjKind& kind = object.Kind();
    const auto numbered = [](int number) { return glossan_string("ids_pointname", {QString::number(number)}); };
    const char* endKey = point % 2 == 0 ? "ids_sheet7" : "ids_sheet8";
    if (kind.mode == M::Point || kind.mode == M::Polygon) return {};
    if (kind.mode == M::Circle1) return glossan_string(point == 0 ? "ids_center" : "ids_point");
    if (kind.mode == M::Annulus) return point == 0 ? glossan_string("ids_center") : numbered(point);
    if (kind.mode == M::Vertical3 && point == 3) return glossan_string("ids_foot");
    if (kind.objectClass == ObjectClass::Line2 && kind.points > 0) return IndexedName(endKey, point / 2 + 1);
    const bool hasEnds = kind.objectClass != ObjectClass::Circle && (kind.points == 1 || kind.points == 2);
    return hasEnds ? glossan_string(endKey) : numbered(point + 1);
}

void AddPoints(ObjectValues& sheet, const Mobj& object)
{
    const MobjKind& kind = object.Kind();
    sheet.isPointList = kind.mode == M::Polygon;
    if (kind.objectClass == ObjectClass::Poly && kind.points == 0 && !sheet.isPointList) return;
    std::vector<QPoint> points = object.Points();
    if (kind.mode == M::Vertical3 && object.IsComplete()) points.push_back(object.GetHandles().back().place.toPoint());
    for (int i = 0; QPoint point : points)
        sheet.points.push_back({PointLabel(object, i++), point});
}

} // namespace

QString IndexedName(const char* key, int index)
{
    return u"%1.%2"_s.arg(glossan_string(key)).arg(index);
}

void ObjectValues::AddAngleRows(const MeasureSettings& settings, const QString& name, std::optional<double> first,
                                std::optional<double> second)
{
    constexpr std::pair<AngleUnit, const char*> kUnits[] = {
        {AngleUnit::Radians, "ids_angle0"}, {AngleUnit::Degrees, "ids_angle1"}, {AngleUnit::Pi, "ids_angle2"}};
    const bool all = settings.defaults.showsAllAngles;
    for (const auto& [unit, key] : kUnits) {
        if (!all && unit != settings.units.angleUnit) continue;
        UnitTable units = settings.units;
        units.angleUnit = unit;
        ShownValue shown{first, second};
        for (auto* angle : {&shown.first, &shown.second})
            if (*angle) **angle *= units.AngleFactor();
        results.push_back(
            {all ? u"%1 (%2)"_s.arg(name, glossan_string(key)) : name, OrNotAvailable(shown.Text(units))});
    }
}

ObjectValues FillSheet(const Mobj& object)
{
    ObjectValues sheet;
    AddResultRows(sheet, object);
    AddIntensityTexts(sheet, object);
    AddPoints(sheet, object);
    return sheet;
}
