#pragma once

#include <QString>
#include <span>

// Everything that can be drawn. The numbers are stored in settings and definition files.
enum class MeasureMode {
    None,
    Select,
    Point,
    Angle3,
    Angle4,
    Line,
    Rectangle2,
    Ellipse2,
    Polygon,
    Text,
    Parallel2,
    Vertical4,
    Arc,
    Circle1,
    Circle2,
    Circle3,
    Annulus,
    Annulus3,
    Vertical3,
    VerticalLine,
    HorizontalLine,
    TwoCircles3,
    TwoCircles1,
    Parallel4,
    Curve1,
    Curve2,
    Arrow,
    Line3,
    VerticalLine3,
    HorizontalLine3,
    LineMulti,
    Ellipse5,
    Ellipse3,
    Rectangle3,
    Polygon2,
    ProfileDegree,
    CircleHollowness,
    PolygonHollowness,
    FlatnessRatio,
    ParallelAny,
    Parallel3,
    VerticalAny,
    Ncr1,
    Ncr2,
    CustomObject,
    ScaleBar,
};

enum class ObjectClass { None, Point, Angle, Rect, Poly, Text, Line2, Circle, Scalebar };

// What lists and labels go by. The numbers stand in measurement files.
enum class ShapeKind {
    None = -1,
    Point = 0,
    Angle = 1,
    Line = 2,
    Rectangle = 3,
    Ellipse = 5,
    Polygon = 6,
    Text = 7,
    Parallel = 8,
    Vertical = 9,
    Circle = 10,
    Arc = 11,
    Annulus = 12,
    TwoCircles = 13,
    Parallel4 = 14,
    ScaleBar = 15,
    Curve1 = 16,
    Curve2 = 17,
    Arrow = 18,
    LineMulti = 19,
    ProfileDegree = 20,
    CircleHollowness = 21,
    PolygonHollowness = 22,
    FlatnessRatio = 23,
    ParallelAny = 25,
    Polygon2 = 26,
    Parallel3 = 27,
    VerticalAny = 28,
    Ncr1 = 29,
    Ncr2 = 30,
};

// Whose look a new object gets.
enum class LookType {
    None,
    Point,
    Angle,
    Angle4,
    Arc,
    Annulus,
    TwoCircles,
    ProfileDegree,
    FlatnessRatio,
    CircleHollowness,
    PolygonHollowness,
    Ncr,
    Parallel,
    Parallel4,
    Parallel3,
    ParallelAny,
    Vertical,
    VerticalAny,
    Rectangle,
    Ellipse,
    Circle,
    Line,
    Line3,
    Arrow,
    Polygon,
    Polygon2,
    Curve1,
    Curve2,
    LineMulti,
    ScaleBar,
    Text,
    Count,
};

// One row for everything that can be drawn; whatever depends on the kind of an object is read from here.
struct MobjKind {
    MeasureMode mode;
    const char* jsonName;   // in definition files; empty: none
    const char* nameKey;    // "ids_" key of its name; empty: none
    const char* variantKey; // stands in brackets behind it; empty: none
    ObjectClass objectClass;
    int subtype;         // within the class, as records hold it
    ShapeKind shapeKind; // kinds that are drawn in other ways may share one
    LookType look;
    int prefix; // of automatic names; 0: none
    int points; // that the user places; 0: any number
};

std::span<const MobjKind> MobjKinds();
const MobjKind& KindOf(MeasureMode mode);                       // of an unknown mode: the first row, which is nothing
const MobjKind* FindKind(ObjectClass objectClass, int subtype); // null: there is no such thing
QString MeasureModeName(MeasureMode mode);                      // for the user; empty: it has none

// Families of shape kinds.
bool IsOneOf(ShapeKind shapeKind, std::initializer_list<ShapeKind> shapeKinds);
bool IsAnnotation(ShapeKind shapeKind); // measures nothing and is in no list
bool HasPerimeter(ShapeKind shapeKind);
bool IsCurve(ShapeKind shapeKind); // open, of any number of points
