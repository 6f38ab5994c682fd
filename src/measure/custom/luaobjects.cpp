#include "measure/custom/luaobjects.h"

#include <lua.hpp>

// Errors of Lua leave functions without clearing up: nothing here owns memory while it calls Lua.

namespace {

using Source = LuaObject::Source;
using Values = MeasuredValues;
using M = MeasureMode;

// ---- Values of fields. Each puts one on Lua's stack; nil stands for a field that is absent.

void PushNumber(lua_State* state, Values::Value number)
{
    if (number)
        lua_pushnumber(state, *number);
    else
        lua_pushnil(state);
}

void PushPair(lua_State* state, double first, double second)
{
    lua_createtable(state, 2, 0);
    lua_pushnumber(state, first);
    lua_rawseti(state, -2, 1);
    lua_pushnumber(state, second);
    lua_rawseti(state, -2, 2);
}

void PushPlace(lua_State* state, Values::Place place)
{
    if (place)
        PushPair(state, place->x(), place->y());
    else
        lua_pushnil(state);
}

void PushPoints(lua_State* state, std::span<const QPoint> points)
{
    lua_createtable(state, int(points.size()), 0);
    for (int i = 0; const QPoint& point : points) {
        lua_createtable(state, 0, 2);
        lua_pushinteger(state, point.x());
        lua_setfield(state, -2, "x");
        lua_pushinteger(state, point.y());
        lua_setfield(state, -2, "y");
        lua_rawseti(state, -2, ++i);
    }
}

template <auto Value> void Number(lua_State* state, const Source& source)
{
    PushNumber(state, source.values.*Value);
}

template <auto First, auto Second> void Pair(lua_State* state, const Source& source)
{
    const Values::Value first = source.values.*First, second = source.values.*Second;
    if (first && second)
        PushPair(state, *first, *second);
    else
        lua_pushnil(state);
}

// Of the smaller and the larger of two values.
template <auto First, auto Second, double (*Ratio)(double smaller, double larger)>
void RatioOf(lua_State* state, const Source& source)
{
    const Values::Value first = source.values.*First, second = source.values.*Second;
    if (first && second)
        lua_pushnumber(state, Ratio(std::min(*first, *second), std::max(*first, *second)));
    else
        lua_pushnil(state);
}

template <auto List> void Numbers(lua_State* state, const Source& source)
{
    lua_createtable(state, int((source.values.*List).size()), 0);
    for (int i = 0; double number : source.values.*List) {
        lua_pushnumber(state, number);
        lua_rawseti(state, -2, ++i);
    }
}

template <auto List> void Deviation(lua_State* state, const Source& source)
{
    PushNumber(state, StandardDeviation(source.values.*List));
}

void Points(lua_State* state, const Source& source)
{
    PushPoints(state, source.object.Points());
}

void TwoPoints(lua_State* state, const Source& source)
{
    PushPoints(state, std::span(source.object.Points()).first(2));
}

void Corners(lua_State* state, const Source& source)
{
    const QRect box = BoxOf(source.object.Points()).toRect();
    const QPoint corners[] = {box.topLeft(), box.topLeft() + QPoint(box.width(), box.height())};
    PushPoints(state, corners);
}

void Rings(lua_State* state, const Source& source)
{
    const std::span points = source.object.Points();
    lua_createtable(state, 2, 0);
    PushPoints(state, points.first(source.outer));
    lua_rawseti(state, -2, 1);
    PushPoints(state, points.subspan(source.outer));
    lua_rawseti(state, -2, 2);
}

void Center(lua_State* state, const Source& source)
{
    PushPlace(state, source.values.center);
}

void CenterInPixels(lua_State* state, const Source& source)
{
    PushPlace(state, *source.values.center * source.object.Scene().GetPixelsPerUnit());
}

void PushPlaces(lua_State* state, QPointF first, QPointF second)
{
    lua_createtable(state, 2, 0);
    PushPlace(state, first);
    lua_rawseti(state, -2, 1);
    PushPlace(state, second);
    lua_rawseti(state, -2, 2);
}

void Centers(lua_State* state, const Source& source)
{
    PushPlaces(state, *source.values.firstCenter, *source.values.secondCenter);
}

void Foot(lua_State* state, const Source& source)
{
    const QPoint foot = (*source.values.start * source.object.Scene().GetPixelsPerUnit()).toPoint();
    PushPair(state, foot.x(), foot.y());
}

// Of an ellipse, in pixels. The lower one comes first.
void Foci(lua_State* state, const Source& source)
{
    const Values& values = source.values;
    const double a = *values.radius, b = *values.secondRadius;
    const double distance = std::sqrt(std::max(a * a - b * b, 0.0)) * (*values.angle > 0 ? -1 : 1);
    const QPointF way = QPointF(std::cos(*values.angle), -std::sin(*values.angle)) * distance;
    const double pixels = source.object.Scene().GetPixelsPerUnit();
    PushPlaces(state, (*values.center + way) * pixels, (*values.center - way) * pixels);
}

double Percent(double smaller, double larger)
{
    return smaller * 100 / larger;
}

double MissingPercent(double smaller, double larger)
{
    return (larger - smaller) * 100 / larger;
}

double Remainder(double smaller, double larger)
{
    return smaller / (larger - smaller);
}

void Flatness(lua_State* state, const Source& source)
{
    lua_pushnumber(state, *source.values.length / *source.values.secondLength);
}

// ---- Fields

struct Field {
    const char* name;
    void (*push)(lua_State* state, const Source& source);
};

constexpr Field kPoints{"pt", Points}, kTwoPoints{"pt", TwoPoints}, kCorners{"pt", Corners}, kRings{"pt", Rings};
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
constexpr Field kHollowness{"hollowness", RatioOf<&Values::area, &Values::secondArea, Percent>};
constexpr Field kNcr{"ncr", RatioOf<&Values::area, &Values::secondArea, Remainder>};
constexpr Field kProfileDegree{"profiledegree", RatioOf<&Values::length, &Values::secondLength, MissingPercent>};
constexpr Field kFlatness{"flatnessratio", Flatness};
constexpr Field kFoot{"foot", Foot}, kFoci{"f", Foci};

} // namespace

struct LuaObject::Type {
    std::initializer_list<MeasureMode> modes;
    const char* name;
    std::initializer_list<Field> fields;
    Values::Value Values::*needed = nullptr; // without which scripts can't use it
};

const LuaObject::Type* LuaObject::FindType(MeasureMode mode)
{
    constexpr auto kTwo = &Values::secondRadius;
    static constexpr Type kTypes[] = {
        {{M::Text, M::ScaleBar}, nullptr, {}},
        {{M::Point}, "point", {kPoints}},
        {{M::Angle3, M::Angle4}, "angle", {kPoints, kAngle}},
        {{M::Rectangle2}, "rect", {kCorners, kWidth, kHeight, kArea, kLength}},
        {{M::Ellipse2}, "ellipse2p", {kCorners, kArea, kLength, kEccentricity, kRadii}},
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
    return nullptr;
}

std::optional<LuaObject> LuaObject::From(const Mobj& object)
{
    const Type* type = FindType(object.GetMeasureMode());
    if (!type || !object.IsComplete()) return std::nullopt;
    const MeasuredValues values = object.GetValues();
    if (type->needed && !(values.*type->needed)) return std::nullopt;
    const auto outer = std::ranges::count(object.GetHandles(), 0, &ObjectHandle::part);
    return LuaObject(*type, {object, object.GetDisplayName().toUtf8(), values, size_t(outer)});
}

void LuaObject::PushLua(lua_State* state) const
{
    lua_createtable(state, 0, int(m_type->fields.size()) + 3);
    lua_pushlstring(state, m_source.name.constData(), size_t(m_source.name.size()));
    lua_setfield(state, -2, "name");
    if (m_source.object.listRow >= 0) {
        lua_pushinteger(state, m_source.object.listRow);
        lua_setfield(state, -2, "group");
    }
    if (!m_type->name) return;
    lua_pushstring(state, m_type->name);
    lua_setfield(state, -2, "type");
    for (const Field& field : m_type->fields) {
        field.push(state, m_source);
        lua_setfield(state, -2, field.name);
    }
}
