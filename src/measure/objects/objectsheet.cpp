/*
 * Builds the sheet of one object: its result rows, its intensity rows and its points. FillSheet
 * looks up the class of the object in kResultsByClass and runs the matching function of SheetRows,
 * which picks its rows by measure mode. SheetRows takes the values once, when it is constructed,
 * and appends to the sheet in the order of the calls, so that order is the order of the rows.
 * Lengths and positions follow the scale of the scene, angles the unit in its settings. Objects
 * still being drawn are accepted too, and several rows depend on whether the object is complete or
 * finished.
 */
#include "measure/objects/objectsheet.h"

#include "base/text.h"
#include "measure/objects/shownvalue.h"
#include "platform/glossan/glossan.h"

using namespace Qt::StringLiterals;
using M = MeasureMode;

namespace {

// Rows pass an empty text for a missing value; this is where it becomes visible to the user.
QString OrNotAvailable(const QString& text)
{
    return text.isEmpty() ? glossan_string("ids_na") : text;
}

// Appends the rows of what is measured of one object. One that it hasn't got a value for says "not available".
class SheetRows {
public:
    SheetRows(ObjectValues& sheet, const Mobj& object) : m_sheet(sheet), m_object(object) {}

    void AddPointResults();
    void AddAngleResults();
    void AddRectResults();
    void AddTextResults();
    void AddCircleResults();
    void AddPolyResults();
    void AddLine2Results();

private:
    // Parts of the functions above, which choose them by mode. The ellipse rows serve both the
    // Rect and the Poly class.
    void AddTwoCircleResults();
    void AddEllipseResults();
    void AddPolygonResults();
    void AddCurveResults();

    // Takes the name as it stands. A key with a ready text must go through glossan_string first,
    // as in AddPointRow; the overload below looks up the key itself.
    void AddResultRow(const QString& name, const QString& text)
    {
        m_sheet.results.push_back({name, OrNotAvailable(text)});
    }
    void AddResultRow(const char* key, const ShownValue& value)
    {
        AddResultRow(glossan_string(key), value.Text(m_units));
    }
    void AddObjectRow(const char* key, const std::vector<double>& parts, double factor = 1);
    void AddPairRows(const char* key, const ShownValue& pair, bool withMean);

    void AddWidthRow() { AddResultRow("ids_width", InWholePixels(m_format.FormatWidth())); }
    void AddHeightRow() { AddResultRow("ids_height", InWholePixels(m_format.FormatHeight())); }
    void AddAreaRow() { AddResultRow("ids_sheet4", m_format.FormatArea()); }
    void AddLengthRow(const char* key) { AddResultRow(key, m_format.FormatLength()); }
    void AddCenterRow(const char* key) { AddResultRow(key, m_format.FormatCenter()); }
    void AddDiameterRow() { AddResultRow("ids_sheet3", m_format.FormatDiameter()); }
    void AddRadiusRow() { AddResultRow("ids_radius", m_format.FormatRadius()); }
    void AddDistanceRow(const char* key) { AddResultRow(key, m_format.FormatDistance()); }
    void AddEccentricityRow() { AddResultRow("ids_ecce", m_format.FormatEccentricity()); }
    void AddHollownessRow() { AddResultRow("ids_hollowness", m_format.FormatHollowness()); }
    void AddSegmentCountRow(const char* key) { AddResultRow(key, m_format.FormatSegmentCount()); }
    void AddMeanSegmentRow(const char* key) { AddResultRow(key, m_format.FormatMeanSegment()); }
    void AddSegmentStdDevRow() { AddResultRow("ids_starddev", m_format.FormatSegmentStdDev()); }
    void AddMeanVertexAngleRow() { AddResultRow("ids_avgang", m_format.FormatMeanAngle()); }
    void AddAngleStdDevRow() { AddResultRow("ids_starddev", m_format.FormatAngleStdDev()); }
    void AddVertexAnglesRow() { AddObjectRow("ids_angle", m_values.vertexAngles, m_units.AngleFactor()); }
    void AddLastSegmentRow(const char* key);
    void AddAngleRows();
    void AddPositionRow(const char* key, QPoint point);
    void AddPointRow(const char* key, std::optional<QPointF> point); // image pixels
    void AddSlopeRow(std::initializer_list<QPointF> directions);

    // All segments and vertex angles; while it is drawn, only those at the mouse.
    void AddSegmentRows(const char* meanKey, const char* listKey);
    void AddVertexAngleRows();

    ShownValue InWholePixels(ShownValue size) const; // where the image has no scale
    QPointF Direction(size_t from, size_t to) const { return m_points[to] - m_points[from]; }

    // The order of these members matters: each initializer uses ones declared before it, from
    // m_object down to m_format, which needs m_values. Sheet and object are held by reference and
    // must outlive this.
    ObjectValues& m_sheet;
    const Mobj& m_object;
    const ObjectScene& m_scene = m_object.Scene();
    const UnitTable& m_units = m_scene.settings.units;
    const MeasureMode m_mode = m_object.GetMeasureMode();
    const std::vector<QPoint>& m_points = m_object.Points();
    // A copy taken at construction. If the object changed afterwards, m_points would show it but
    // these values would not, so a SheetRows is made anew for each filling.
    const MeasuredValues m_values = m_object.GetValues();
    const ValueFormatter m_format{m_object, m_values};
};

// ---- Rows

void SheetRows::AddObjectRow(const char* key, const std::vector<double>& parts, double factor)
{
    // One row holds the whole list: the numbers go into parts and the text stays empty. Without
    // any part, the text says "not available" instead.
    SheetResultRow list{glossan_string(key), parts.empty() ? glossan_string("ids_na") : QString()};
    for (double part : parts)
        list.parts.push_back(m_units.FormatNumber(part * factor));
    m_sheet.results.push_back(std::move(list));
}

// Splits a pair into two numbered rows. A missing half still gets its row, but the mean is left
// out unless both halves exist.
void SheetRows::AddPairRows(const char* key, const ShownValue& pair, bool withMean)
{
    AddResultRow(IndexedName(key, 1), ShownValue{pair.first}.Text(m_units));
    AddResultRow(IndexedName(key, 2), ShownValue{pair.second}.Text(m_units));
    // The mean is taken of the values themselves, whatever they are. For areas of circles with
    // radii 1 and 3 it is 5 pi, not the 4 pi of a circle with the mean radius 2.
    if (withMean && pair.first && pair.second) AddResultRow("ids_avg", ShownValue{(*pair.first + *pair.second) / 2});
}

// The length between the last two points, which is the segment at the mouse while drawing. It
// needs at least two points. From (0, 0) to (30, 40) with 10 pixels per unit it gives 5.
void SheetRows::AddLastSegmentRow(const char* key)
{
    const std::span<const QPoint> ends = std::span(m_points).last(2);
    AddResultRow(key, ShownValue{PointDistance(ends[0], ends[1]) / m_scene.GetPixelsPerUnit()});
}

// Adds one row or three, depending on the settings, and passes on the second angle for objects
// that have two.
void SheetRows::AddAngleRows()
{
    m_sheet.AddAngleRows(m_scene.settings, glossan_string("ids_angle"), m_values.angle, m_values.secondAngle);
}

void SheetRows::AddPositionRow(const char* key, QPoint point)
{
    // Without a scale the whole pixel coordinates are shown as they are, such as (12, 34); with
    // one, AddPointRow converts them to units.
    if (m_scene.IsCalibrated()) return AddPointRow(key, point);
    AddResultRow(glossan_string(key), u"(%1, %2)"_s.arg(point.x()).arg(point.y()));
}

void SheetRows::AddPointRow(const char* key, std::optional<QPointF> point)
{
    // The parameter is a copy, so scaling it leaves the point of the caller alone. No point leads
    // to an empty text and so to "not available".
    if (point) *point /= m_scene.GetPixelsPerUnit();
    AddResultRow(glossan_string(key), point ? m_units.FormatPoint(point->x(), point->y()) : QString());
}

// Lines that rise on the screen have a positive slope; vertical ones have none.
void SheetRows::AddSlopeRow(std::initializer_list<QPointF> directions)
{
    QStringList slopes;
    for (QPointF way : directions) {
        // Tested before the vertical case, so a direction of no length counts as horizontal with
        // slope 0. It also keeps a negative zero out of the text.
        if (way.y() == 0)
            slopes << m_units.FormatNumber(0);
        else
            slopes << (way.x() == 0 ? glossan_string("ids_na") : m_units.FormatNumber(-way.y() / way.x()));
    }
    // All slopes share one row. As y grows downwards in the image, the sign is turned: the
    // direction (10, -5) rises and gives 0.5, and so does its reverse (-10, 5).
    AddResultRow(glossan_string("ids_slope"), JoinNumbers(slopes));
}

void SheetRows::AddSegmentRows(const char* meanKey, const char* listKey)
{
    AddMeanSegmentRow(meanKey);
    AddSegmentStdDevRow();
    // The Line2 modes that come here list distances, not gaps between successive points, so
    // AddLastSegmentRow would not fit them; they show the whole list even while drawn.
    if (m_object.finished || m_object.Kind().objectClass == ObjectClass::Line2)
        AddObjectRow(listKey, m_values.segments);
    else
        AddLastSegmentRow(listKey);
}

void SheetRows::AddVertexAngleRows()
{
    AddMeanVertexAngleRow();
    AddAngleStdDevRow();
    // The finished object gets one row with all angles in the current unit. Before that, the
    // single current angle goes through AddAngleRows, which may write it in several units.
    if (m_object.finished)
        AddVertexAnglesRow();
    else
        AddAngleRows();
}

ShownValue SheetRows::InWholePixels(ShownValue size) const
{
    // Sizes in pixels are shown in the form of a count. Only the local copy changes, so the value
    // from the formatter keeps its own form.
    if (!m_scene.IsCalibrated()) size.form = ShownValue::Count;
    return size;
}

// ---- The rows of each class of objects

void SheetRows::AddPointResults()
{
    AddPositionRow("ids_position", m_points[0]);
}

void SheetRows::AddAngleResults()
{
    AddAngleRows();
    // The crossing needs all four points, so the check for completeness also guards the indexes
    // below. Until then the row is absent, not marked as unavailable.
    if (m_mode != M::Angle4 || !m_object.IsComplete()) return;
    const auto crossing = IntersectLines({m_points[0], m_points[1]}, {m_points[2], m_points[3]});
    // A crossing outside the image is reported as not available, just like lines that have none.
    // The test for a value must come first, since the crossing is dereferenced after it.
    AddPointRow("ids_intersection", crossing && Contains(QRectF(m_scene.image), *crossing) ? crossing : std::nullopt);
}

void SheetRows::AddRectResults()
{
    // An arrow falls through all branches and gets no rows. What remains after the named modes is
    // treated as a line from point 0 to point 1, so two points must exist.
    if (m_mode == M::Ellipse2) {
        AddCenterRow("ids_sheet2");
        AddEllipseResults();
    } else if (m_mode == M::Rectangle2) {
        AddWidthRow();
        AddHeightRow();
        AddLengthRow("ids_perimeter");
        AddAreaRow();
    } else if (m_mode != M::Arrow) {
        AddPositionRow("ids_sheet7", m_points[0]);
        AddPositionRow("ids_sheet8", m_points[1]);
        AddLengthRow("ids_sheet5");
        AddSlopeRow({Direction(0, 1)});
        AddAngleRows();
    }
}

void SheetRows::AddTextResults()
{
    AddWidthRow();
    AddHeightRow();
}

void SheetRows::AddEllipseResults()
{
    // The diameter of an ellipse is a pair, shown here in one row as its axes instead of being
    // split by AddPairRows.
    AddResultRow("ids_axes", m_format.FormatDiameter());
    AddLengthRow("ids_perimeter");
    AddAreaRow();
    AddEccentricityRow();
}

void SheetRows::AddCircleResults()
{
    // Modes with two circles or two rings leave early, because their values are pairs that need
    // numbered rows; the rest below has a single circle.
    if (m_mode == M::TwoCircles1 || m_mode == M::TwoCircles3) return AddTwoCircleResults();
    if (m_mode == M::CircleHollowness) {
        AddPairRows("ids_sheet3", m_format.FormatDiameter(), false);
        AddPairRows("ids_radius", m_format.FormatRadius(), false);
        AddPairRows("ids_sheet4", m_format.FormatArea(), false);
        return AddHollownessRow();
    }
    AddCenterRow("ids_center");
    AddDiameterRow();
    AddRadiusRow();
    // An arc encloses nothing, so its own length and angle take the place of perimeter and area.
    if (m_mode == M::Arc) {
        AddLengthRow("ids_arclength");
        AddAngleRows();
    } else {
        AddLengthRow("ids_perimeter");
        AddAreaRow();
    }
}

void SheetRows::AddTwoCircleResults()
{
    AddResultRow(IndexedName("ids_center", 1), m_format.FormatEndPoint().Text(m_units));
    AddResultRow(IndexedName("ids_center", 2), m_format.FormatStartPoint().Text(m_units));
    AddPairRows("ids_sheet3", m_format.FormatDiameter(), true);
    AddPairRows("ids_radius", m_format.FormatRadius(), true);
    AddPairRows("ids_perimeter", m_format.FormatLength(), true);
    AddPairRows("ids_sheet4", m_format.FormatArea(), true);
    AddDistanceRow("ids_sheet9");
    // Slope and angle belong to the line from the first center to the second, so both must be
    // known. Until then TwoCircles1 simply lacks these rows.
    if (m_values.firstCenter && m_values.secondCenter) {
        AddSlopeRow({*m_values.secondCenter - *m_values.firstCenter});
        AddAngleRows();
    } else if (m_mode == M::TwoCircles3) { // these have their rows from the start
        AddResultRow("ids_slope", ShownValue());
        AddResultRow("ids_angle", ShownValue());
    }
}

void SheetRows::AddPolyResults()
{
    switch (m_mode) {
    case M::Polygon:
        return AddPolygonResults();
    case M::Curve1:
        return AddLengthRow("ids_sheet5");
    case M::Curve2:
    case M::LineMulti:
        return AddCurveResults();
    case M::Polygon2:
        AddLengthRow("ids_perimeter");
        return AddAreaRow();
    case M::PolygonHollowness:
        AddAreaRow();
        return AddHollownessRow();
    case M::Ncr1:
    case M::Ncr2:
        AddAreaRow();
        return AddResultRow("ids_ncr", m_format.FormatNcr());
    default: // rectangles and ellipses
        AddCenterRow("ids_sheet2");
        // Before the last point is set there is only the row of the center; size and angle follow
        // once the shape is determined.
        if (!m_object.IsComplete()) return;
        if (m_mode == M::Rectangle3) {
            AddLengthRow("ids_perimeter");
            AddAreaRow();
        } else {
            AddEllipseResults();
        }
        AddAngleRows();
    }
}

void SheetRows::AddPolygonResults()
{
    AddResultRow("ids_edges", m_format.FormatVertexCount());
    AddLengthRow("ids_perimeter");
    AddAreaRow();
    AddSegmentRows("ids_avgedge", "ids_edgelen");
    AddVertexAngleRows();
}

void SheetRows::AddCurveResults()
{
    AddSegmentCountRow("ids_segts");
    // Angle and slope describe the first segment side of a LineMulti, taken from points 0 and 1;
    // Curve2 gets the statistics of its vertex angles at the end instead.
    if (m_mode == M::LineMulti) {
        AddAngleRows();
        AddSlopeRow({Direction(0, 1)});
    }
    AddLengthRow("ids_ttllength");
    AddSegmentRows("ids_avglength", "ids_seglength");
    if (m_mode == M::Curve2) AddVertexAngleRows();
}

void SheetRows::AddLine2Results()
{
    const bool isComplete = m_object.IsComplete();
    // The modes that fall out here have no length row. ProfileDegree and FlatnessRatio do get one,
    // then end with their own ratio and skip distances, angles and slopes.
    if (m_mode != M::Parallel3 && m_mode != M::Parallel4 && m_mode != M::ParallelAny) AddLengthRow("ids_sheet5");
    if (m_mode == M::ProfileDegree) return AddResultRow("ids_pdegree", m_format.FormatProfileDegree());
    if (m_mode == M::FlatnessRatio) return AddResultRow("ids_fratio", m_format.FormatFlatnessRatio());

    // Any number of distances gives a total with statistics, a single one gives one row. Vertical3
    // gets neither row here; its foot is listed among the points by AddPoints.
    if (m_mode == M::ParallelAny || m_mode == M::VerticalAny) {
        AddDistanceRow("ids_ttldistance");
        AddSegmentRows("ids_avgdistance", "ids_segdistance");
    } else if (m_mode != M::Vertical3 && m_mode != M::Vertical4) {
        AddDistanceRow("ids_sheet9");
    } else if (m_mode == M::Vertical4 && isComplete) {
        // The foot of the perpendicular from point 2 on the line through points 0 and 1. Point 2
        // exists only later in the drawing, hence the check for completeness.
        AddPointRow("ids_foot", FootOfPerpendicular(m_points[0], m_points[1], m_points[2]));
    }
    AddAngleRows();
    // Two slopes share the row where there is a second line: points 2 and 3 in a complete
    // Vertical4, else the measured start and end. Otherwise only the first line counts.
    if (m_mode == M::Vertical4 && isComplete)
        AddSlopeRow({Direction(0, 1), Direction(2, 3)});
    else if (m_values.start && m_values.end) // of the perpendicular from a point
        AddSlopeRow({Direction(0, 1), *m_values.end - *m_values.start});
    else
        AddSlopeRow({Direction(0, 1)});
}

// A scale bar has none.
constexpr std::pair<ObjectClass, void (SheetRows::*)()> kResultsByClass[] = {
    {ObjectClass::Point, &SheetRows::AddPointResults},   {ObjectClass::Angle, &SheetRows::AddAngleResults},
    {ObjectClass::Rect, &SheetRows::AddRectResults},     {ObjectClass::Text, &SheetRows::AddTextResults},
    {ObjectClass::Circle, &SheetRows::AddCircleResults}, {ObjectClass::Poly, &SheetRows::AddPolyResults},
    {ObjectClass::Line2, &SheetRows::AddLine2Results},
};

// The six rows of the intensity inside an object.
void FormatSegmentRow(ObjectValues& sheet, const Mobj& object)
{
    const auto& stats = object.GetIntensityStats();
    // An object without intensity values leaves the list untouched, so the new sheet from
    // FillSheet shows no intensity rows at all, rather than six unavailable ones.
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
    // Even points are starts and odd ones ends. Line2 adds the number of the line, point / 2 + 1:
    // points 0 to 3 become sheet7.1, sheet8.1, sheet7.2 and sheet8.2.
    const char* endKey = point % 2 == 0 ? "ids_sheet7" : "ids_sheet8";
    if (kind.mode == M::Point || kind.mode == M::Polygon) return {};
    if (kind.mode == M::Circle1) return glossan_string(point == 0 ? "ids_center" : "ids_point");
    // The center takes index 0, so the points on the rings count from 1 without an offset, unlike
    // the last line, which adds 1.
    if (kind.mode == M::Annulus) return point == 0 ? glossan_string("ids_center") : numbered(point);
    // Must precede the Line2 rule, which would name this derived point as the end of a second
    // line.
    if (kind.mode == M::Vertical3 && point == 3) return glossan_string("ids_foot");
    if (kind.objectClass == ObjectClass::Line2 && kind.points > 0) return IndexedName(endKey, point / 2 + 1);
    const bool hasEnds = kind.objectClass != ObjectClass::Circle && (kind.points == 1 || kind.points == 2);
    return hasEnds ? glossan_string(endKey) : numbered(point + 1);
}

void AddPoints(ObjectValues& sheet, const Mobj& object)
{
    const MobjKind& kind = object.Kind();
    sheet.isPointList = kind.mode == M::Polygon;
    // Poly kinds whose points field is 0 show no points; the polygon is the exception and is
    // marked as a point list.
    if (kind.objectClass == ObjectClass::Poly && kind.points == 0 && !sheet.isPointList) return;
    std::vector<QPoint> points = object.Points();
    // The foot isn't among the stored points. It is taken from the last handle, so that handle
    // must stay the foot, rounded to whole pixels and appended behind the others, where PointLabel
    // expects it as point 3.
    if (kind.mode == M::Vertical3 && object.IsComplete()) points.push_back(object.GetHandles().back().place.toPoint());
    // The order must stay that of the object: Mobj::SetPointFromSheet takes the index in this list
    // when a coordinate is typed.
    for (int i = 0; QPoint point : points)
        sheet.points.push_back({PointLabel(object, i++), point});
}

} // namespace

// Joins the translated name and the number with a dot: a name "Radius" with index 2 becomes
// "Radius.2".
QString IndexedName(const char* key, int index)
{
    return u"%1.%2"_s.arg(glossan_string(key)).arg(index);
}

// Adds a row in the chosen angle unit, or in all three when showsAllAngles is set. Only then does
// the name carry the unit in parentheses, as the rows would look alike without it.
void ObjectValues::AddAngleRows(const MeasureSettings& settings, const QString& name, std::optional<double> first,
                                std::optional<double> second)
{
    constexpr std::pair<AngleUnit, const char*> kUnits[] = {
        {AngleUnit::Radians, "ids_angle0"}, {AngleUnit::Degrees, "ids_angle1"}, {AngleUnit::Pi, "ids_angle2"}};
    const bool all = settings.defaults.showsAllAngles;
    for (const auto& [unit, key] : kUnits) {
        if (!all && unit != settings.units.angleUnit) continue;
        // A copy with the unit replaced, so that the factor and the text agree on the same unit
        // while the settings of the user stay as they are.
        UnitTable units = settings.units;
        units.angleUnit = unit;
        const ShownValue shown = ShownValue{first, second}.Times(units.AngleFactor());
        results.push_back(
            {all ? u"%1 (%2)"_s.arg(name, glossan_string(key)) : name, OrNotAvailable(shown.Text(units))});
    }
}

ObjectValues FillSheet(const Mobj& object)
{
    ObjectValues sheet;
    SheetRows rows(sheet, object);
    // A class that isn't in the table leaves the results empty; intensity and points are still
    // filled in below.
    for (const auto& [objectClass, addResults] : kResultsByClass)
        if (objectClass == object.Kind().objectClass) (rows.*addResults)();
    FormatSegmentRow(sheet, object);
    AddPoints(sheet, object);
    return sheet;
}
