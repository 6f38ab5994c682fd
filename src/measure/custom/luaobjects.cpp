/*
 * Records a measured object as a sequence of stack operations that builds one Lua table. PushLua
 * finds the entry for the object's mode in a table of types, reads the object's values once into a
 * Source, and lets the listed fields push from it. A field function must leave exactly one value
 * on the stack, nil included, because the SetField behind it takes one value off; one too many or
 * too few would shift whatever is recorded afterwards.
 */
#include "measure/custom/luaobjects.h"

#include "measure/objects/mobj.h"

namespace {

// Holds the object by reference, so it must not outlive it. The values are fetched once and shared
// by the fields of the object.
struct Source {
    const Mobj& object;
    MeasuredValues values;
};

using Values = MeasuredValues;
using M = MeasureMode;

// ---- Values of fields. Each puts one on the stack; nil stands for a field that is absent.

void PushNumber(LuaStack& stack, Values::Value number)
{
    if (number)
        stack.PushNumber(*number);
    else
        stack.PushNil();
}

// An array of two numbers, read in a script as [1] and [2].
void PushPair(LuaStack& stack, double first, double second)
{
    stack.PushTable();
    stack.PushNumber(first);
    stack.SetIndex(1);
    stack.PushNumber(second);
    stack.SetIndex(2);
}

void PushPlace(LuaStack& stack, Values::Place place)
{
    if (place)
        PushPair(stack, place->x(), place->y());
    else
        stack.PushNil();
}

// Points have the keys x and y, unlike the pairs that PushPair makes: a script reads pt[1].x but
// center[1]. No points give an empty table, not nil.
void PushPoints(LuaStack& stack, std::span<const QPoint> points)
{
    stack.PushTable();
    for (int i = 0; const QPoint& point : points) {
        stack.PushTable();
        stack.PushNumber(point.x());
        stack.SetField("x");
        stack.PushNumber(point.y());
        stack.SetField("y");
        stack.SetIndex(++i);
    }
}

// The member is a template argument, so that an instance is a plain function and fits into
// Field::push.
template <auto Value> void Number(LuaStack& stack, const Source& source)
{
    PushNumber(stack, source.values.*Value);
}

// With one of the two values absent the whole field is nil, so a script does not meet half a pair.
template <auto First, auto Second> void Pair(LuaStack& stack, const Source& source)
{
    const Values::Value first = source.values.*First, second = source.values.*Second;
    if (first && second)
        PushPair(stack, *first, *second);
    else
        stack.PushNil();
}

// Of the smaller and the larger of two values.
template <auto First, auto Second, double (*Ratio)(double smaller, double larger)>
void RatioOf(LuaStack& stack, const Source& source)
{
    // Sorting the two makes the result independent of which shape was drawn as the first.
    const Values::Value first = source.values.*First, second = source.values.*Second;
    if (first && second)
        stack.PushNumber(Ratio(std::min(*first, *second), std::max(*first, *second)));
    else
        stack.PushNil();
}

template <auto List> void Numbers(LuaStack& stack, const Source& source)
{
    stack.PushTable();
    for (int i = 0; double number : source.values.*List) {
        stack.PushNumber(number);
        stack.SetIndex(++i);
    }
}

template <auto List> void Deviation(LuaStack& stack, const Source& source)
{
    PushNumber(stack, StandardDeviation(source.values.*List));
}

void Points(LuaStack& stack, const Source& source)
{
    PushPoints(stack, source.object.Points());
}

void TwoPoints(LuaStack& stack, const Source& source)
{
    // There must be at least two points. Points beyond the second are left out.
    PushPoints(stack, std::span(source.object.Points()).first(2));
}

// A rectangle that lies askew keeps three of its corners.
void FourCorners(LuaStack& stack, const Source& source)
{
    const auto corners = source.object.Points();
    // The fourth corner completes the parallelogram: (0,0), (4,0), (4,3) give (0,0) + (4,3) -
    // (4,0) = (0,3).
    PushPoints(stack, std::array{corners[0], corners[1], corners[2], corners[0] + corners[2] - corners[1]});
}

// An array of two point lists, the outer ring at 1 and the inner one at 2.
void Rings(LuaStack& stack, const Source& source)
{
    const ShapeInfo shape = source.object.FillShapeInfo();
    stack.PushTable();
    PushPoints(stack, shape.points);
    stack.SetIndex(1);
    PushPoints(stack, shape.innerPoints);
    stack.SetIndex(2);
}

void Center(LuaStack& stack, const Source& source)
{
    PushPlace(stack, source.values.center);
}

void CenterInPixels(LuaStack& stack, const Source& source)
{
    // The center must be present here. Unlike Center, this converts it from units to pixels.
    PushPlace(stack, *source.values.center * source.object.Scene().GetPixelsPerUnit());
}

void PushPlaces(LuaStack& stack, QPointF first, QPointF second)
{
    stack.PushTable();
    PushPlace(stack, first);
    stack.SetIndex(1);
    PushPlace(stack, second);
    stack.SetIndex(2);
}

// Both centers must be present. The types that list this field are refused without a second
// radius.
void Centers(LuaStack& stack, const Source& source)
{
    PushPlaces(stack, *source.values.firstCenter, *source.values.secondCenter);
}

void Foot(LuaStack& stack, const Source& source)
{
    // Rounded to whole pixels: a start of (1.26, 2) at 10 pixels per unit becomes (13, 20).
    const QPoint foot = (*source.values.start * source.object.Scene().GetPixelsPerUnit()).toPoint();
    PushPair(stack, foot.x(), foot.y());
}

// Of an ellipse, in pixels. The lower one comes first.
void Foci(LuaStack& stack, const Source& source)
{
    const Values& values = source.values;
    const double a = *values.radius, b = *values.secondRadius;
    // The distance of a focus from the center: radii of 5 and 3 give the root of 25 - 9, which is
    // 4. The lower bound of 0 keeps the root defined when the second radius is the larger. The
    // sign turns for angles above 0, so that the first focus is the one with the larger y.
    const double distance = std::sqrt(std::max(a * a - b * b, 0.0)) * (*values.angle > 0 ? -1 : 1);
    // The angle is in radians. The sine is negated because y grows downwards: at a quarter turn
    // the distance is -4, the way is (0, 4), and the first focus lies 4 below the center.
    const QPointF way = QPointF(std::cos(*values.angle), -std::sin(*values.angle)) * distance;
    const double pixels = source.object.Scene().GetPixelsPerUnit();
    PushPlaces(stack, (*values.center + way) * pixels, (*values.center - way) * pixels);
}

double PercentOf(double smaller, double larger)
{
    // 25 and 100 give 25.
    return smaller * 100 / larger;
}

double MissingPercent(double smaller, double larger)
{
    // What the smaller lacks of the larger: 80 and 100 give 20.
    return (larger - smaller) * 100 / larger;
}

double Remainder(double smaller, double larger)
{
    // The smaller against what is left of the larger: 20 and 100 give 20 / 80 = 0.25.
    return smaller / (larger - smaller);
}

void Flatness(LuaStack& stack, const Source& source)
{
    // Divides in the given order, not smaller by larger, so the result may be above 1. Both
    // lengths must be present.
    stack.PushNumber(*source.values.length / *source.values.secondLength);
}

// ---- Fields

struct Field {
    const char* name;
    void (*push)(LuaStack& stack, const Source& source);
};

// Four fields share the key pt with different contents, so a type should list just one of them; a
// second would overwrite the first.
constexpr Field kPoints{"pt", Points}, kTwoPoints{"pt", TwoPoints}, kFourCorners{"pt", FourCorners};
constexpr Field kRings{"pt", Rings};
constexpr Field kCenter{"center", Center}, kCenterInPixels{"center", CenterInPixels}, kCenters{"center", Centers};
constexpr Field kArea{"area", Number<&Values::area>};
constexpr Field kAreas{"area", Pair<&Values::area, &Values::secondArea>};
constexpr Field kLength{"length", Number<&Values::length>};
constexpr Field kLengths{"length", Pair<&Values::length, &Values::secondLength>};
constexpr Field kRadius{"radius", Number<&Values::radius>};
constexpr Field kRadii{"radius", Pair<&Values::radius, &Values::secondRadius>};
constexpr Field kAngle{"angle", Number<&Values::angle>};
constexpr Field kDistance{"distance", Number<&Values::distance>};
constexpr Field kWidth{"width", Number<&Values::width>}, kHeight{"height", Number<&Values::height>};
constexpr Field kEccentricity{"eccentricity", Number<&Values::eccentricity>};
constexpr Field kSegments{"segmentlength", Numbers<&Values::segments>};
constexpr Field kLengthDeviation{"lengthdeviation", Deviation<&Values::segments>};
constexpr Field kAngles{"segmentangle", Numbers<&Values::vertexAngles>};
constexpr Field kAngleDeviation{"angledeviation", Deviation<&Values::vertexAngles>};
constexpr Field kHollowness{"hollowness", RatioOf<&Values::area, &Values::secondArea, PercentOf>};
constexpr Field kNcr{"ncr", RatioOf<&Values::area, &Values::secondArea, Remainder>};
constexpr Field kProfileDegree{"profiledegree", RatioOf<&Values::length, &Values::secondLength, MissingPercent>};
constexpr Field kFlatness{"flatnessratio", Flatness};
constexpr Field kFoot{"foot", Foot}, kFoci{"f", Foci};

// What the modes of one kind have in common. Without a type name, an object gets its name and row
// but neither a type nor values.
struct Type {
    std::initializer_list<MeasureMode> modes;
    const char* name;
    std::initializer_list<Field> fields;
    Values::Value Values::*required = nullptr; // without which scripts can't use it
};

const Type* FindType(MeasureMode mode)
{
    // Types marked with this are refused as a whole when the second radius is absent, instead of
    // being passed on with gaps.
    constexpr auto kTwo = &Values::secondRadius;
    // Static, because the pointer that FindType returns leads into it. Several modes may share a
    // type name and still differ in fields: Polygon and Rectangle3 are both poly, but the latter
    // has no segments.
    static constexpr Type kTypes[] = {
        {{M::Text, M::ScaleBar}, nullptr, {}},
        {{M::Point}, "point", {kPoints}},
        {{M::Angle3, M::Angle4}, "angle", {kPoints, kAngle}},
        {{M::Rectangle2}, "rect", {kTwoPoints, kWidth, kHeight, kArea, kLength}},
        {{M::Ellipse2}, "ellipse2p", {kTwoPoints, kArea, kLength, kEccentricity, kRadii}},
        {{M::Line, M::VerticalLine, M::HorizontalLine, M::Line3, M::VerticalLine3, M::HorizontalLine3},
         "line",
         {kTwoPoints, kLength}},
        {{M::Circle1, M::Circle2, M::Circle3}, "circle", {kPoints, kRadius, kCenter, kLength, kArea}},
        {{M::Arc}, "arc", {kPoints, kRadius, kCenter, kLength}},
        {{M::Annulus, M::Annulus3}, "annulus", {kPoints, kCenterInPixels, kRadii, kArea, kLengths}, kTwo},
        {{M::TwoCircles1, M::TwoCircles3}, "twocircle", {kPoints, kAreas, kLengths, kRadii, kCenters, kDistance}, kTwo},
        {{M::CircleHollowness}, "circlehollowness", {kPoints, kAreas, kLengths, kRadii, kCenters, kHollowness}, kTwo},
        {{M::Polygon},
         "poly",
         {kPoints, kArea, kLength, kCenter, kSegments, kLengthDeviation, kAngles, kAngleDeviation}},
        {{M::Polygon2}, "poly", {kPoints, kArea, kLength, kCenter}},
        {{M::Rectangle3}, "poly", {kFourCorners, kArea, kLength, kCenter}},
        {{M::Ellipse3}, "ellipse3p", {kPoints, kArea, kLength, kCenter, kAngle, kEccentricity, kRadii, kFoci}},
        {{M::Ellipse5}, "ellipse5p", {kPoints, kArea, kLength, kCenter, kAngle, kEccentricity, kRadii, kFoci}},
        {{M::Curve1}, "curve2", {kPoints, kLength}}, // scripts know it by this name
        {{M::Curve2}, "linemulti", {kPoints, kLength, kSegments, kLengthDeviation, kAngles, kAngleDeviation}},
        {{M::LineMulti}, "linemulti", {kPoints, kLength, kSegments, kLengthDeviation}},
        {{M::PolygonHollowness}, "polyhollowness", {kRings, kAreas, kHollowness}},
        {{M::Ncr1, M::Ncr2}, "ncr", {kRings, kAreas, kNcr}},
        {{M::Parallel2}, "parallel2", {kPoints, kLengths, kDistance}},
        {{M::Vertical4}, "vertical", {kPoints, kLengths}},
        {{M::Vertical3}, "vertical", {kPoints, kLength, kFoot}},
        {{M::Parallel4}, "parallel4", {kPoints, kDistance}},
        {{M::Parallel3}, "parallel3", {kPoints, kDistance}},
        {{M::ProfileDegree}, "profiledegree", {kPoints, kLengths, kProfileDegree}},
        {{M::FlatnessRatio}, "flatnessratio", {kPoints, kLengths, kFlatness}},
        {{M::ParallelAny}, "parallelany", {kPoints, kDistance}},
        {{M::VerticalAny}, "verticalany", {kPoints, kDistance, kLength}},
    };
    for (const Type& type : kTypes)
        if (std::ranges::find(type.modes, mode) != type.modes.end()) return &type;
    // A mode without an entry can't be used by scripts; PushLua then returns false.
    return nullptr;
}

} // namespace

void LuaStack::PushNumber(double number)
{
    // An operation is its code followed by its operand as raw bytes. Whoever replays them must
    // read the same types in the same order.
    Append(LuaOp::Number);
    Append(number);
}

void LuaStack::PushString(const QByteArray& text)
{
    Append(LuaOp::String);
    AppendText(text);
}

void LuaStack::SetField(const QByteArray& name)
{
    Append(LuaOp::SetField);
    AppendText(name);
}

void LuaStack::SetIndex(int index)
{
    Append(LuaOp::SetIndex);
    // The cast fixes the width of the recorded index, whatever the size of int.
    Append(int32_t(index));
}

void LuaStack::AppendText(const QByteArray& text)
{
    // The length goes first, so the text needs no terminator and may contain zero bytes.
    Append(uint32_t(text.size()));
    m_bytes += text;
}

bool PushLua(LuaStack& stack, const Mobj& object)
{
    const Type* type = FindType(object.GetMeasureMode());
    // The refusals come before the first push, so that on false the stack is as it was. On true
    // there is exactly one more table on it.
    if (!type || !object.IsComplete()) return false;
    const Source source{object, object.GetValues()};
    if (type->required && !(source.values.*type->required)) return false;

    stack.PushTable();
    stack.PushString(object.GetDisplayName().toUtf8());
    stack.SetField("name");
    // An object with a negative row gets no group, which a script sees as nil. Row 0 is recorded.
    if (object.listRow >= 0) {
        stack.PushNumber(object.listRow);
        stack.SetField("group");
    }
    if (!type->name) return true;
    stack.PushString(type->name);
    stack.SetField("type");
    for (const Field& field : type->fields) {
        field.push(stack, source);
        stack.SetField(field.name);
    }
    return true;
}
