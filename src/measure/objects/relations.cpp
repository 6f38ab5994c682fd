/*
 * Compares two measured objects and appends what relates them to the results of a sheet.
 * AddRelationRows first puts the pair in order of kind and wraps each object in a Side, which
 * reduces it to centers and lines. The free functions work out distances, angles and crossings
 * from the two sides alone, and Rows turns the numbers into named texts. Which comparisons run
 * depends on both kinds, so a pair that fits none leaves the sheet as it was.
 */
#include "measure/objects/relations.h"

#include "measure/objects/shownvalue.h"
#include "platform/glossan/glossan.h"

namespace {

using S = ShapeKind;
using Value = MeasuredValues::Value;

// The one or two places and lines that an object is measured by.
struct Side {
    const Mobj& object;
    const MeasuredValues values = object.GetValues();
    // The initializers run in order of declaration: object has to stay above values and kind,
    // which are read through it.
    const S kind = object.GetShapeKind();
    std::vector<QPointF> centers{};
    std::vector<QLineF> lines{};

    explicit Side(const Mobj& object) : object(object)
    {
        if (IsOneOf(kind, {S::Point, S::Rectangle, S::Ellipse, S::Polygon, S::Circle, S::Arc, S::Annulus}) &&
            values.center)
            centers.push_back(*values.center);
        if (kind == S::TwoCircles && values.secondCenter) centers = {*values.firstCenter, *values.secondCenter};
        if (!IsOneOf(kind, {S::Line, S::Parallel, S::Vertical, S::Parallel4})) return;
        // Points are taken in pairs, 0 with 1 and 2 with 3, so four points give two lines. A last
        // point without a partner is left out, and no points give no lines.
        for (size_t i = 1; i < values.points.size(); i += 2)
            lines.push_back({values.points[i - 1], values.points[i]});
    }
    bool HasTwoDirections() const { return kind == S::Vertical && lines.size() > 1; }
};

double AngleBetweenLines(const QLineF& a, const QLineF& b) // the smaller one
{
    // The absolute cross and dot products keep the result between 0 and a right angle, whichever
    // way the lines were drawn. For directions (1, 0) and (-1, 1) they are 1 and 1, which gives 45
    // degrees instead of 135. A line without length gives 0.
    const QPointF along = a.p2() - a.p1(), other = b.p2() - b.p1();
    const double across = along.x() * other.y() - along.y() * other.x();
    return std::atan2(std::abs(across), std::abs(QPointF::dotProduct(along, other)));
}

class Rows {
public:
    Rows(ObjectValues& sheet, const MeasureSettings& settings) : m_sheet(sheet), m_settings(settings) {}

    void Add(const char* key, const std::vector<double>& numbers)
    {
        // A single number goes under the plain name; several are numbered from 1. An empty list
        // adds no row, and callers rely on that.
        for (size_t i = 0; i < numbers.size(); ++i)
            AddText(numbers.size() > 1 ? Numbered(key, i) : glossan_string(key), TextOf(numbers[i]));
    }
    void Add(const char* key, QPointF place)
    {
        AddText(glossan_string(key), m_settings.units.FormatPoint(place.x(), place.y()));
    }
    void AddNothing(const char* key) { AddText(glossan_string(key), glossan_string("ids_na")); }

    void AddAngleValueRows(const char* key, const std::vector<double>& radians)
    {
        for (size_t i = 0; i < radians.size(); ++i)
            m_sheet.AddAngleRows(m_settings, radians.size() > 1 ? Numbered(key, i) : glossan_string(key), radians[i]);
    }

    // Two of a kind, beside their mean and their ratio.
    void Compare(const char* key, Value first, Value second)
    {
        if (!first || !second) return;
        Add(key, std::vector{*first, *second});
        AddMeanAndRatio(*first, *second);
    }
    void AddMeanAndRatio(double first, double second)
    {
        Add("ids_avg", std::vector{(first + second) / 2});
        AddRatio(first, second);
    }
    void AddRatio(double first, double second) { Add("ids_ratio", std::vector{first / second}); }

private:
    static QString Numbered(const char* key, size_t i) { return IndexedName(key, int(i) + 1); }
    QString TextOf(double number) const
    {
        // A ratio with a zero divisor is infinite or not a number, and is written as not
        // available.
        return std::isfinite(number) ? m_settings.units.FormatNumber(number) : glossan_string("ids_na");
    }
    void AddText(const QString& name, const QString& text) { m_sheet.results.push_back({name, text}); }

    ObjectValues& m_sheet;
    const MeasureSettings& m_settings;
};

std::vector<double> Distances(const Side& a, const Side& b)
{
    std::vector<double> distances;
    // Two objects with two centers each are matched first to first and second to second, which
    // gives two distances instead of four.
    const bool arePairs = a.centers.size() == 2 && b.centers.size() == 2;
    for (size_t i = 0; i < a.centers.size(); ++i) {
        for (size_t j = 0; j < b.centers.size(); ++j)
            if (!arePairs || i == j) distances.push_back(PointDistance(a.centers[i], b.centers[j]));
        // Lines of a are not looked at here, so the result depends on the order of the arguments.
        for (const QLineF& line : b.lines)
            distances.push_back(PointLineDistance(a.centers[i], line.p1(), line.p2()));
    }
    return distances;
}

// Parallel lines have one direction between them.
std::vector<double> AnglesBetween(const Side& a, const Side& b)
{
    if (a.lines.empty() || b.lines.empty() || (a.HasTwoDirections() && b.HasTwoDirections())) return {};
    // The swap happens at most once: the line above has already dealt with two directions on both
    // sides.
    if (a.HasTwoDirections()) return AnglesBetween(b, a);
    std::vector<double> angles{AngleBetweenLines(a.lines[0], b.lines[0])};
    if (b.HasTwoDirections()) angles.push_back(AngleBetweenLines(a.lines[0], b.lines[1]));
    return angles;
}

void AddCrossing(Rows& rows, const QLineF& a, const QLineF& b)
{
    const auto crossing = IntersectLines(a, b);
    // Lines that would meet only when extended still get their row, but without a place.
    if (crossing && IsBetween(*crossing, a.p1(), a.p2()) && IsBetween(*crossing, b.p1(), b.p2()))
        rows.Add("ids_intersection", *crossing);
    else
        rows.AddNothing("ids_intersection");
}

void CompareAngles(Rows& rows, Value first, Value second)
{
    if (!first || !second) return;
    rows.AddAngleValueRows("ids_angle", {*first, *second});
    rows.AddAngleValueRows("ids_avg", {(*first + *second) / 2});
    rows.AddRatio(*first, *second);
}

} // namespace

void AddRelationRows(ObjectValues& sheet, const Mobj& first, const Mobj& second)
{
    // Sorting by kind makes the rows independent of the order of selection when the kinds differ.
    // Two objects of one kind keep their order, so lengths of 20 and 10 have a ratio of 2, and 0.5
    // when selected the other way round.
    const bool isSorted = first.GetShapeKind() <= second.GetShapeKind();
    const Side a(isSorted ? first : second), b(isSorted ? second : first);
    const auto areBoth = [&](std::initializer_list<S> kinds) {
        return IsOneOf(a.kind, kinds) && IsOneOf(b.kind, kinds);
    };
    Rows rows(sheet, first.Scene().settings);
    if (areBoth({S::Angle, S::Arc})) {
        // Two arcs end here too, so they get no distance although both have centers.
        CompareAngles(rows, a.values.angle, b.values.angle);
        return;
    }
    const std::vector<double> distances = Distances(a, b);
    // The second try serves a pair where a has just lines and b has the centers. If both have just
    // lines, it is empty as well and no row appears.
    rows.Add("ids_sheet9", distances.empty() ? Distances(b, a) : distances);
    rows.AddAngleValueRows("ids_angle", AnglesBetween(a, b));
    if (areBoth({S::Line})) {
        rows.Compare("ids_sheet5", a.values.length, b.values.length);
        if (!a.lines.empty() && !b.lines.empty()) AddCrossing(rows, a.lines[0], b.lines[0]);
    }
    if (areBoth({S::Rectangle, S::Ellipse, S::Polygon, S::Circle, S::Polygon2})) {
        rows.Compare("ids_sheet4", a.values.area, b.values.area);
        if (!areBoth({S::Circle})) rows.Compare("ids_perimeter", a.values.length, b.values.length);
    }
    if (areBoth({S::Ncr1, S::Ncr2})) {
        // The values themselves are not repeated, just their mean and ratio, and those need both
        // numbers.
        const Value ncr = ValueFormatter(a.object, a.values).FormatNcr().first;
        const Value other = ValueFormatter(b.object, b.values).FormatNcr().first;
        if (ncr && other) rows.AddMeanAndRatio(*ncr, *other);
    }
}
