/*
 * Holds the one table that ties each measure mode to its object class, subtype, shape, look and
 * name keys, and answers questions from it. Lookups go either way, from a mode to its row or from
 * class and subtype back to a row, and both take the first row that fits. The predicates at the
 * end sort shapes into groups and don't use the table. Nothing here changes at run time.
 */
#include "measure/objects/kinds.h"

#include "platform/glossan/glossan.h"

using namespace Qt::StringLiterals;

namespace {

using M = MeasureMode;
using C = ObjectClass;
using L = LookType;
using S = ShapeKind;

// The order of the rows matters. The first one is what KindOf falls back to, so None has to stay
// there. Line occurs twice: KindOf finds the row with subtype 3, while the last row is reached
// only through class Rect and subtype 1, so it must stay behind the other. Ellipse5 and Ellipse3
// share class Poly and subtype 5, for which FindKind returns Ellipse5; what tells them apart has
// to come from elsewhere. Other pairs of class and subtype are unique, and a new row should keep
// to that.
constexpr MobjKind kKinds[] = {
    {M::None, "NONE", "", "", C::None, 0, S::None, L::None, 0, 0},
    {M::Select, "", "", "", C::None, 1, S::None, L::None, 0, 0},
    {M::Point, "POINT", "ids_point", "", C::Point, 0, S::Point, L::Point, 1, 1},
    {M::Angle3, "ANGLE3", "ids_angle3p", "", C::Angle, 0, S::Angle, L::Angle, 2, 3},
    {M::Angle4, "ANGLE4", "ids_angle4p", "", C::Angle, 1, S::Angle, L::Angle4, 21, 4},
    {M::Line, "LINE", "ids_line", "", C::Rect, 3, S::Line, L::Line, 3, 2},
    {M::Rectangle2, "RECT2", "ids_rect2p", "", C::Rect, 0, S::Rectangle, L::Rectangle, 4, 2},
    {M::Ellipse2, "ELLIPSE2P", "ids_ellipse2p", "", C::Rect, 2, S::Ellipse, L::Ellipse, 5, 2},
    {M::Polygon, "POLY", "ids_polygon", "ids_multicon", C::Poly, 6, S::Polygon, L::Polygon, 6, 0},
    {M::Text, "", "", "", C::Text, 0, S::Text, L::Text, 0, 2},
    {M::Parallel2, "PARALLEL2", "ids_line2", "", C::Line2, 0, S::Parallel, L::Parallel, 7, 4},
    {M::Vertical4, "VERTICAL4", "ids_vertical4p", "", C::Line2, 1, S::Vertical, L::Vertical, 8, 4},
    {M::Arc, "ARC", "ids_arc", "", C::Circle, 3, S::Arc, L::Arc, 10, 3},
    {M::Circle1, "CIRCLE1", "ids_circle1", "", C::Circle, 0, S::Circle, L::Circle, 9, 2},
    {M::Circle2, "CIRCLE2", "ids_circle2", "", C::Circle, 1, S::Circle, L::Circle, 9, 2},
    {M::Circle3, "CIRCLE3", "ids_circle3", "", C::Circle, 2, S::Circle, L::Circle, 9, 3},
    {M::Annulus, "ANNULUS", "ids_annulus2", "", C::Circle, 4, S::Annulus, L::Annulus, 11, 3},
    {M::Annulus3, "ANNULUS3", "ids_annulus3", "", C::Circle, 8, S::Annulus, L::Annulus, 11, 4},
    {M::Vertical3, "VERTICAL3", "ids_vertical3p", "", C::Line2, 2, S::Vertical, L::Vertical, 8, 3},
    {M::VerticalLine, "VLINE", "ids_vline", "", C::Rect, 4, S::Line, L::Line, 3, 2},
    {M::HorizontalLine, "HLINE", "ids_hline", "", C::Rect, 5, S::Line, L::Line, 3, 2},
    {M::TwoCircles3, "TWOCIRCLE3", "ids_twocircle3p", "", C::Circle, 6, S::TwoCircles, L::TwoCircles, 12, 6},
    {M::TwoCircles1, "TWOCIRCLE1", "ids_twocircle2p", "", C::Circle, 5, S::TwoCircles, L::TwoCircles, 12, 4},
    {M::Parallel4, "PARALLEL4", "ids_line4", "", C::Line2, 3, S::Parallel4, L::Parallel4, 19, 8},
    {M::Curve1, "CURVE1", "ids_curve", "ids_randomcon", C::Poly, 16, S::Curve1, L::Curve1, 13, 0},
    {M::Curve2, "CURVE2", "ids_curve", "ids_multicon", C::Poly, 17, S::Curve2, L::Curve2, 22, 0},
    {M::Arrow, "", "", "", C::Rect, 6, S::Arrow, L::Arrow, 0, 2},
    {M::Line3, "LINE3P", "ids_line3p", "", C::Rect, 7, S::Line, L::Line3, 18, 3},
    {M::VerticalLine3, "VLINE3P", "ids_vline3p", "", C::Rect, 8, S::Line, L::Line3, 18, 3},
    {M::HorizontalLine3, "HLINE3P", "ids_hline3p", "", C::Rect, 9, S::Line, L::Line3, 18, 3},
    {M::LineMulti, "LINEMULTI", "ids_linemulti", "", C::Poly, 19, S::LineMulti, L::LineMulti, 24, 0},
    {M::Ellipse5, "ELLIPSE5P", "ids_ellipse5p", "", C::Poly, 5, S::Ellipse, L::Ellipse, 5, 5},
    {M::Ellipse3, "ELLIPSE3P", "ids_ellipse3p", "", C::Poly, 5, S::Ellipse, L::Ellipse, 5, 3},
    {M::Rectangle3, "RECT3", "ids_rect3p", "", C::Poly, 3, S::Rectangle, L::Rectangle, 4, 3},
    {M::Polygon2, "POLY2", "ids_polygon", "ids_randomcon", C::Poly, 26, S::Polygon2, L::Polygon2, 23, 0},
    {M::ProfileDegree, "PROFILEDEGREE", "ids_pdegree", "", C::Line2, 4, S::ProfileDegree, L::ProfileDegree, 14, 4},
    {M::CircleHollowness, "CIRCLEHOLLOWNESS", "ids_chollowness", "", C::Circle, 7, S::CircleHollowness,
     L::CircleHollowness, 15, 6},
    {M::PolygonHollowness, "POLYHOLLOWNESS", "ids_phollowness", "", C::Poly, 22, S::PolygonHollowness,
     L::PolygonHollowness, 16, 0},
    {M::FlatnessRatio, "FLATNESSRATIO", "ids_fratio", "", C::Line2, 5, S::FlatnessRatio, L::FlatnessRatio, 17, 4},
    {M::ParallelAny, "PARALLELANY", "", "", C::Line2, 6, S::ParallelAny, L::ParallelAny, 20, 0},
    {M::Parallel3, "PARALLEL3", "ids_line3", "", C::Line2, 7, S::Parallel3, L::Parallel3, 25, 3},
    {M::VerticalAny, "VERTICALANY", "", "", C::Line2, 8, S::VerticalAny, L::VerticalAny, 26, 0},
    {M::Ncr1, "NCR1", "ids_ncr", "ids_multicon", C::Poly, 29, S::Ncr1, L::Ncr, 27, 0},
    {M::Ncr2, "NCR2", "ids_ncr", "ids_randomcon", C::Poly, 30, S::Ncr2, L::Ncr, 28, 0},
    {M::CustomObject, "MEAOBJ", "", "", C::None, 2, S::None, L::None, 0, 0},
    {M::ScaleBar, "", "", "", C::Scalebar, 0, S::ScaleBar, L::ScaleBar, 0, 1},

    {M::Line, "LINE", "ids_line", "", C::Rect, 1, S::None, L::Line, 3, 2}, // in old files; shows and measures nothing
};

} // namespace

// Gives out the rows as they are, with None at the front and Line twice, so whoever lists modes
// from it has to expect both.
std::span<const MobjKind> MobjKinds()
{
    return kKinds;
}

// Never fails: a mode without a row gets that of None. The reference points into the constant
// table and stays valid.
const MobjKind& KindOf(MeasureMode mode)
{
    const auto kind = std::ranges::find(kKinds, mode, &MobjKind::mode);
    return kind == std::end(kKinds) ? kKinds[0] : *kind;
}

// Unlike KindOf, it reports a pair that has no row, with a null pointer that callers have to check
// for.
const MobjKind* FindKind(ObjectClass objectClass, int subtype)
{
    const auto kind = std::ranges::find_if(
        kKinds, [=](const MobjKind& kind) { return kind.objectClass == objectClass && kind.subtype == subtype; });
    return kind == std::end(kKinds) ? nullptr : kind;
}

QString MeasureModeName(MeasureMode mode)
{
    const MobjKind& kind = KindOf(mode);
    // Tests the first character of the key, so rows need an empty string, not a null pointer,
    // where there is no name. The same holds for variantKey.
    if (!*kind.nameKey) return {};
    const QString name = glossan_string(kind.nameKey);
    // The variant separates modes that share a name, such as Polygon and Polygon2. Both texts go
    // into one call of arg, so a percent sign within the name isn't taken for a place to fill.
    return *kind.variantKey ? u"%1 (%2)"_s.arg(name, glossan_string(kind.variantKey)) : name;
}

bool IsOneOf(ShapeKind shapeKind, std::initializer_list<ShapeKind> shapeKinds)
{
    return std::ranges::find(shapeKinds, shapeKind) != shapeKinds.end();
}

// Decided by shape, not by class: an arrow has the class Rect, as rectangles and lines do.
bool IsAnnotation(ShapeKind shapeKind)
{
    return IsOneOf(shapeKind, {S::Text, S::ScaleBar, S::Arrow});
}

// One shape covers several modes, Circle for instance Circle1 to Circle3. Open shapes such as
// arcs, lines and curves are left out. A new closed shape has to be added by hand, or it silently
// counts as having no perimeter.
bool HasPerimeter(ShapeKind shapeKind)
{
    return IsOneOf(shapeKind, {S::Rectangle, S::Ellipse, S::Polygon, S::Circle, S::Annulus, S::TwoCircles,
                               S::CircleHollowness, S::PolygonHollowness, S::Polygon2, S::Ncr1, S::Ncr2});
}

// LineMulti belongs here too. No shape is in more than one of these three groups, and some, such
// as Point and Angle, are in none.
bool IsCurve(ShapeKind shapeKind)
{
    return IsOneOf(shapeKind, {S::Curve1, S::Curve2, S::LineMulti});
}
