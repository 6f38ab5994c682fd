/*
 * Turns an object and its measured values into the named lines of text that a pane can show.
 * MeasuredLines bundles the object, its values and the unit table in a Source, finds the object's
 * mode in kLines, and has the Line entries there formatted, by a function pointer or from a list
 * of single values. A formatter without a value gives back an empty text, which becomes "ids_na"
 * on the way out. Angle entries go another way: they are recognised by their function and handed
 * to AngleLines, which can make a line for every unit. Intensities and the names of points don't
 * use the table.
 */
#include "measure/objects/propertyvalues.h"

#include "measure/objects/shownvalue.h"
#include "platform/glossan/glossan.h"

using namespace Qt::StringLiterals;
using M = MeasureMode;

namespace {

// Refers to the object and the unit table without owning them, so it must not outlive the call
// that makes it. The values are held by value: all lines of one call come from the same
// measurement.
struct Source {
    const Mobj& object;
    const ObjectValues values;
    const UnitTable& units;

    QString Text(ObjectValues::Value value, double factor = 1) const { return Text(value, std::nullopt, factor); }
    // Both values are parameters by value, so scaling them leaves the measurement in the Source
    // untouched. A missing value stays missing and doesn't turn into 0.
    QString Text(ObjectValues::Value first, ObjectValues::Value second, double factor) const
    {
        if (first) *first *= factor;
        if (second) *second *= factor;
        return ShownValue{first, second}.Text(units);
    }
    // The coordinates go to the unit table as they are, so callers that have pixels divide by
    // PixelsPerUnit() first.
    QString Text(QPointF place) const { return units.FormatPoint(place.x(), place.y()); }
};

// ---- The values that lines show. An empty text: the object hasn't got it.

template <LabelItem Item> QString Labelled(const Source& from)
{
    return GetShownValue(from.object, from.values, Item).Text(from.units);
}

// Member and factor are template arguments so that every instance has the plain signature
// Line::text needs. kDiameters uses a factor of 2: a radius of 3 is shown as 6.
template <auto Member, int Factor = 1> QString Number(const Source& from)
{
    return from.Text(from.values.*Member, Factor);
}

// Needs both values; with one missing the text is empty instead of the mean of a single value.
// Radii of 3 and 5 with a factor of 2 give 8, the mean diameter.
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

// Point must be a valid index for the modes whose rows use this, as it isn't checked here.
template <int Point> QString PointPlace(const Source& from)
{
    const QPoint point = from.object.Points()[Point];
    // Without a calibration there is nothing to convert to, so the bare pixel coordinates are
    // shown and the unit table is left out.
    if (!from.object.Scene().IsCalibrated()) return u"(%1, %2)"_s.arg(point.x()).arg(point.y());
    return from.Text(QPointF(point) / from.object.Scene().PixelsPerUnit());
}

// Its address also marks the angle rows: MeasuredLines compares Line::text with it and calls
// AngleLines instead. A row with another formatter for its angle would not be split into units.
QString Angles(const Source& from)
{
    return GetShownValue(from.object, from.values, LabelItem::Angle).Text(from.units);
}

// Lines that rise on the screen have a positive slope; upright ones have none.
QString SlopeText(const Source& from, QPointF a, QPointF b)
{
    const QPointF way = a - b;
    // Asked before the upright case, so two points in the same place give 0 and not "ids_na".
    if (way.y() == 0) return from.Text(0.0);
    // The sign is turned because y grows downwards on the screen. From (10, 20) to (30, 10) the
    // way is (-20, 10), and -10 / -20 gives 0.5 for a line that rises to the right.
    return way.x() == 0 ? glossan_string("ids_na") : from.Text(-way.y() / way.x());
}

QString Slope(const Source& from)
{
    // Pixels will do here: both axes have the same scale, so it cancels out in the ratio.
    const auto& points = from.object.Points();
    return SlopeText(from, points[0], points[1]);
}

QString TwoSlopes(const Source& from)
{
    // The second slope is that between the measured start and end if both are there. Otherwise
    // points 2 and 3 are read, so an object without start or end must have four points.
    const bool hasFoot = from.values.start && from.values.end;
    const auto& points = from.object.Points();
    const QString second =
        hasFoot ? SlopeText(from, *from.values.end, *from.values.start) : SlopeText(from, points[2], points[3]);
    return Slope(from) + u", "_s + second;
}

QString CenterSlope(const Source& from)
{
    // The tie is a tuple of references into the values; binding it to a const reference keeps that
    // tuple alive until the function returns.
    const auto& [center, other] = std::tie(from.values.center, from.values.secondCenter);
    return center && other ? SlopeText(from, *center, *other) : QString();
}

QString Foot(const Source& from)
{
    const auto& points = from.object.Points();
    return from.Text(FootOfPerpendicular(points[0], points[1], points[2]) / from.object.Scene().PixelsPerUnit());
}

QString Crossing(const Source& from)
{
    const auto& points = from.object.Points();
    const auto crossing = IntersectLines({points[0], points[1]}, {points[2], points[3]});
    // Lines that are nearly parallel can cross far away. A crossing outside the image counts as
    // none, just as when IntersectLines finds nothing, and ends up as "ids_na".
    const bool isShown = crossing && Holds(QRectF(from.object.Scene().image), *crossing);
    return isShown ? from.Text(*crossing / from.object.Scene().PixelsPerUnit()) : QString();
}

QString SegmentCount(const Source& from)
{
    return QString::number(from.values.segments.size());
}

QString MeanSegment(const Source& from)
{
    // The list holds lengths or distances depending on the mode, which is why kMeanDistance and
    // kMeanLength share this function and differ only in their names.
    return from.Text(Mean(from.values.segments));
}

QString SegmentDeviation(const Source& from)
{
    return from.Text(StandardDeviation(from.values.segments));
}

QString MeanVertexAngle(const Source& from)
{
    // The angles are in radians. Scaling is linear, so converting the mean gives the same as
    // averaging converted angles; the same holds for the deviation below.
    return from.Text(Mean(from.values.vertexAngles), from.units.AngleFactor());
}

QString VertexAngleDeviation(const Source& from)
{
    return from.Text(StandardDeviation(from.values.vertexAngles), from.units.AngleFactor());
}

// ---- The lines of each kind of object

struct Line {
    const char* key; // "ids_" key of its name
    int number = 0;  // behind the name, where there are two of a kind
    // An entry has either this or parts. MakeLine tries this first and then uses parts without a
    // check, so one of the two must be set.
    QString (*text)(const Source& from) = nullptr;
    std::vector<double> ObjectValues::*parts = nullptr; // in place of a text
};

using V = ObjectValues;
using enum LabelItem;

constexpr Line kLength{"ids_sheet5", 0, Labelled<Length>};
constexpr Line kPerimeter{"ids_perimeter", 0, Labelled<Perimeter>};
constexpr Line kArea{"ids_sheet4", 0, Labelled<Area>};
constexpr Line kDistance{"ids_sheet9", 0, Labelled<Distance>};
constexpr Line kDiameter{"ids_sheet3", 0, Labelled<Diameter>};
constexpr Line kRadius{"ids_radius", 0, Labelled<Radius>};
constexpr Line kAxes{"ids_axes", 0, Labelled<Axes>};
constexpr Line kEccentricity{"ids_ecce", 0, Labelled<Eccentricity>};
constexpr Line kHollowness{"ids_hollowness", 0, Labelled<Hollowness>};
constexpr Line kCenter{"ids_sheet2", 0, Place<&V::center>};
constexpr Line kAngle{"ids_angle", 0, Angles};
constexpr Line kSlope{"ids_slope", 0, Slope};
constexpr Line kTwoSlopes{"ids_slope", 0, TwoSlopes};
constexpr Line kWidth{"ids_width", 0, Number<&V::width>};
constexpr Line kHeight{"ids_height", 0, Number<&V::height>};
constexpr Line kTotalDistance{"ids_ttldistance", 0, Labelled<TotalDistance>};
constexpr Line kMeanDistance{"ids_avgdistance", 0, MeanSegment};
constexpr Line kTotalLength{"ids_ttllength", 0, Labelled<TotalLength>};
constexpr Line kMeanLength{"ids_avglength", 0, MeanSegment};
constexpr Line kDeviation{"ids_starddev", 0, SegmentDeviation};
constexpr Line kMeanVertexAngle{"ids_avgang", 0, MeanVertexAngle};
// Has the same name as kDeviation. In kLines each of them directly follows the mean it belongs to,
// and that order tells the user which is which.
constexpr Line kAngleDeviation{"ids_starddev", 0, VertexAngleDeviation};
constexpr Line kVertexAngles{"ids_angle", 0, nullptr, &V::vertexAngles};
constexpr Line kSegmentCount{"ids_segts", 0, SegmentCount};
constexpr Line kSegmentLengths{"ids_seglength", 0, nullptr, &V::segments};
constexpr Line kSegmentDistances{"ids_segdistance", 0, nullptr, &V::segments};
constexpr Line kDiameters[] = {{"ids_sheet3", 1, Number<&V::radius, 2>},
                               {"ids_sheet3", 2, Number<&V::secondRadius, 2>}};
constexpr Line kRadii[] = {{"ids_radius", 1, Number<&V::radius>}, {"ids_radius", 2, Number<&V::secondRadius>}};
constexpr Line kAreas[] = {{"ids_sheet4", 1, Number<&V::area>}, {"ids_sheet4", 2, Number<&V::secondArea>}};

// Lines are shown in the order given here. MeasuredLines doesn't stop at the first row that fits,
// so a mode entered in two rows would get the lines of both, and a mode in no row gets none.
constexpr struct {
    std::initializer_list<M> modes;
    std::initializer_list<Line> lines;
} kLines[] = {
    {{M::Point}, {{"ids_position", 0, PointPlace<0>}}},
    {{M::Angle3}, {kAngle}},
    {{M::Angle4}, {kAngle, {"ids_intersection", 0, Crossing}}},
    {{M::Line, M::VerticalLine, M::HorizontalLine, M::Line3, M::VerticalLine3, M::HorizontalLine3},
     {{"ids_sheet7", 0, PointPlace<0>}, {"ids_sheet8", 0, PointPlace<1>}, kLength, kSlope, kAngle}},
    {{M::Text}, {kWidth, kHeight}},

    {{M::Rectangle2}, {kWidth, kHeight, kPerimeter, kArea}},
    {{M::Rectangle3}, {kCenter, kPerimeter, kArea, kAngle}},
    {{M::Ellipse2}, {kCenter, kAxes, kPerimeter, kArea, kEccentricity}},
    {{M::Ellipse3, M::Ellipse5}, {kCenter, kAxes, kPerimeter, kArea, kEccentricity, kAngle}},

    {{M::Circle1, M::Circle2, M::Circle3, M::Annulus, M::Annulus3}, {kCenter, kDiameter, kRadius, kPerimeter, kArea}},
    {{M::Arc}, {kCenter, kDiameter, kRadius, {"ids_arclength", 0, Labelled<Length>}, kAngle}},
    {{M::TwoCircles1, M::TwoCircles3},
     {{"ids_sheet2", 1, Place<&V::center>},
      {"ids_sheet2", 2, Place<&V::secondCenter>},
      kDiameters[0],
      kDiameters[1],
      {"ids_avg", 0, MeanOf<&V::radius, &V::secondRadius, 2>},
      kRadii[0],
      kRadii[1],
      {"ids_avg", 0, MeanOf<&V::radius, &V::secondRadius>},
      {"ids_perimeter", 1, Number<&V::length>},
      {"ids_perimeter", 2, Number<&V::secondLength>},
      {"ids_avg", 0, MeanOf<&V::length, &V::secondLength>},
      kAreas[0],
      kAreas[1],
      {"ids_avg", 0, MeanOf<&V::area, &V::secondArea>},
      kDistance,
      {"ids_slope", 0, CenterSlope},
      kAngle}},
    {{M::CircleHollowness}, {kDiameters[0], kDiameters[1], kRadii[0], kRadii[1], kAreas[0], kAreas[1], kHollowness}},

    {{M::Polygon},
     {{"ids_edges", 0, SegmentCount},
      kPerimeter,
      kArea,
      {"ids_avgedge", 0, MeanSegment},
      kDeviation,
      {"ids_edgelen", 0, nullptr, &V::segments},
      kMeanVertexAngle,
      kAngleDeviation,
      kVertexAngles}},
    {{M::Polygon2}, {kPerimeter, kArea}},
    {{M::PolygonHollowness}, {kArea, kHollowness}},
    {{M::Ncr1, M::Ncr2}, {kArea, {"ids_ncr", 0, Labelled<Ncr>}}},
    {{M::Curve1}, {kLength}},
    {{M::Curve2},
     {kSegmentCount, kTotalLength, kMeanLength, kDeviation, kSegmentLengths, kMeanVertexAngle, kAngleDeviation,
      kVertexAngles}},
    {{M::LineMulti}, {kSegmentCount, kAngle, kSlope, kTotalLength, kMeanLength, kDeviation, kSegmentLengths}},

    {{M::Parallel2}, {kLength, kDistance, kAngle, kSlope}},
    {{M::Parallel3, M::Parallel4}, {kDistance, kAngle, kSlope}},
    {{M::ParallelAny}, {kTotalDistance, kMeanDistance, kDeviation, kSegmentDistances, kAngle, kSlope}},
    {{M::Vertical3}, {kLength, kAngle, kTwoSlopes}},
    {{M::Vertical4}, {kLength, {"ids_foot", 0, Foot}, kAngle, kTwoSlopes}},
    {{M::VerticalAny}, {kLength, kTotalDistance, kMeanDistance, kDeviation, kSegmentDistances, kAngle, kSlope}},
    {{M::ProfileDegree}, {kLength, {"ids_pdegree", 0, Labelled<ProfileDegree>}}},
    {{M::FlatnessRatio}, {kLength, {"ids_fratio", 0, Labelled<FlatnessRatio>}}},
};

// Number 0 means that the name stands alone; 2 makes "name 2".
QString NameOf(const Line& line)
{
    const QString name = glossan_string(line.key);
    return line.number > 0 ? u"%1 %2"_s.arg(name).arg(line.number) : name;
}

QString OrNothing(const QString& text)
{
    return text.isEmpty() ? glossan_string("ids_na") : text;
}

ValueLine MakeLine(const Source& from, const Line& line)
{
    // The text is replaced by "ids_na" if empty. An entry with parts keeps an empty text instead,
    // and its list may be empty too.
    if (line.text) return {NameOf(line), OrNothing(line.text(from))};
    ValueLine made{NameOf(line), {}};
    // Of the lists, the vertex angles are in radians and need the factor of the angle unit; the
    // segments are formatted unscaled.
    const double factor = line.parts == &V::vertexAngles ? from.units.AngleFactor() : 1;
    for (double part : from.values.*line.parts)
        made.parts.push_back(from.units.FormatNumber(part * factor));
    return made;
}

} // namespace

std::vector<ValueLine> AngleLines(const MeasureSettings& settings, const QString& name, std::optional<double> first,
                                  std::optional<double> second)
{
    constexpr std::pair<AngleUnit, const char*> kUnits[] = {
        {AngleUnit::Radians, "ids_angle0"}, {AngleUnit::Degrees, "ids_angle1"}, {AngleUnit::Pi, "ids_angle2"}};
    const bool all = settings.defaults.showsAllAngles;
    std::vector<ValueLine> lines;
    for (const auto& [unit, key] : kUnits) {
        // Unless all units are wanted, just the one from the settings gets through, so the list
        // then has a single line.
        if (!all && unit != settings.units.angleUnit) continue;
        // A copy, because the unit changes with each pass. The factor and the text both come from
        // it, so that number and unit belong together.
        UnitTable units = settings.units;
        units.angleUnit = unit;
        // Made anew from the radians in each pass; scaling one object repeatedly would multiply
        // the factors of all units so far. An angle of pi / 2 becomes 90 in the pass for degrees.
        ShownValue shown{first, second};
        for (auto* angle : {&shown.first, &shown.second})
            if (*angle) **angle *= units.AngleFactor();
        // The unit is put behind the name only where several lines would otherwise have the same
        // one.
        lines.push_back({all ? u"%1 (%2)"_s.arg(name, glossan_string(key)) : name, OrNothing(shown.Text(units))});
    }
    return lines;
}

std::vector<ValueLine> MeasuredLines(const Mobj& object)
{
    std::vector<ValueLine> lines;
    // Comes before the values are asked for: formatters such as PointPlace index the points
    // without checking how many there are.
    if (!object.IsComplete()) return lines;
    const Source from{object, object.GetValues(), object.Scene().settings.units};
    for (const auto& row : kLines) {
        if (std::ranges::find(row.modes, object.Mode()) == row.modes.end()) continue;
        // An angle entry may become three lines, which take its place in the order; every other
        // entry makes exactly one.
        for (const Line& line : row.lines)
            if (line.text == Angles)
                std::ranges::move(
                    AngleLines(object.Scene().settings, NameOf(line), from.values.angle, from.values.secondAngle),
                    std::back_inserter(lines));
            else
                lines.push_back(MakeLine(from, line));
    }
    return lines;
}

std::vector<ValueLine> IntensityLines(const Mobj& object)
{
    const auto& stats = object.GetIntensityStats();
    // No statistics means no lines at all, not lines with "ids_na".
    if (!stats) return {};
    const UnitTable& units = object.Scene().settings.units;
    // Count, minimum and maximum are printed directly; the mean and both deviations follow the
    // number format of the unit table.
    return {{glossan_string("ids_count"), QString::number(stats->count)},
            {glossan_string("ids_mean"), units.FormatNumber(stats->mean)},
            {glossan_string("ids_min"), QString::number(stats->min)},
            {glossan_string("ids_max"), QString::number(stats->max)},
            {glossan_string("ids_starddev"), units.FormatNumber(stats->stdDev)},
            {glossan_string("ids_samstarddev"), units.FormatNumber(stats->sampleStdDev)}};
}

// ---- Points

PointEditing PointEditingOf(const Mobj& object)
{
    // Asked first, so that a polygon is edited by number whatever its kind says about its points.
    if (object.Mode() == M::Polygon) return PointEditing::ByNumber;
    // A positive number of points in the kind means that it is fixed. Objects of class Line2 have
    // their points listed even without one.
    const bool isFixed = object.Kind().points > 0 || object.Kind().objectClass == ObjectClass::Line2;
    return isFixed ? PointEditing::Each : PointEditing::None;
}

QString PointName(const Mobj& object, int point)
{
    const auto numbered = [](const char* key, int number) { return u"%1 %2"_s.arg(glossan_string(key)).arg(number); };
    const MobjKind& kind = object.Kind();
    // A single point needs nothing to tell it apart, so callers must expect an empty name.
    if (kind.points == 1) return {};
    // A Rect with three points doesn't come in here; its points are numbered at the end of the
    // function.
    if ((kind.objectClass == ObjectClass::Rect && kind.points == 2) || kind.objectClass == ObjectClass::Text)
        return glossan_string(point == 0 ? "ids_sheet7" : "ids_sheet8");
    // Just the first point is the center. The others of these modes go on to the general
    // numbering, where the second one is called 2.
    const bool isCenter = point == 0 && (object.Mode() == M::Circle1 || object.Mode() == M::Annulus);
    if (isCenter) return glossan_string("ids_sheet2");
    if (kind.objectClass == ObjectClass::Line2 && kind.points > 0)
        return numbered(point % 2 == 0 ? "ids_sheet7" : "ids_sheet8", point / 2 + 1);
    // Indexes count from 0, names from 1.
    return glossan_string("ids_pointname", {QString::number(point + 1)});
}
