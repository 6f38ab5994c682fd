#pragma once

#include "measure/objects/mobj.h"

// Everything that is round: circles, arcs, rings between two circles around one centre, and pairs of circles. Points
// stand for a centre and a place on its circle, or for places on a circle.
class Circle : public Mobj {
public:
    using Mobj::Mobj;

    void TrackPoint(QPoint to, Qt::KeyboardModifiers keys) override;
    bool IsComplete() const override;
    std::vector<ObjectHandle> GetHandles() const override;
    bool HitTest(QPointF at) const override;
    int HitTestPart(QPointF at) const override; // its two circles
    QRectF Extent() const override;
    void Draw(ShapePainter& painter) const override;
    std::vector<LabelSpot> GetLabels() const override;
    ShapeInfo FillShapeInfo() const override;

protected:
    void Measure(MeasuredValues& values) const override;
    std::optional<ObjectRegion> GetRegion() const override;
    int PartOf(int point) const override { return point >= PointsOfFirst(); }
    void Save(ByteWriter& record, QPoint origin) const override;
    void Load(ByteReader& record, int version, size_t size) override;

private:
    // What the kinds differ in.
    struct Shape {
        MeasureMode mode;
        bool fromCenter = false; // the first point of a circle is its centre
        bool isRing = false;     // the second circle has the centre of the first
        bool isPair = false;     // the second circle has a centre of its own
    };
    const Shape& GetShape() const;

    struct Disk {
        QPointF center;
        double radius;
        double Beyond(QPointF at) const { return PointDistance(at, center) - radius; } // below 0: inside
    };
    static std::optional<Disk> CircleThroughPoints(QPointF a, QPointF b, QPointF c); // nothing when they lie on a line
    std::optional<Disk> GetCircle(std::span<const QPoint> points) const;             // of one part
    std::optional<Disk> GetFirstCircle() const { return GetCircle(PointsOf(0)); }
    std::optional<Disk> GetSecondCircle() const;
    std::array<std::optional<Disk>, 2> GetBothCircles() const { return {GetFirstCircle(), GetSecondCircle()}; }

    // The stretch of the circle from one end through the middle point to the other, clockwise on the screen.
    struct ArcSpan {
        QPoint from, to;
        double start, span; // radians
    };
    ArcSpan GetArc(const Disk& disk) const;

    int PointsOfFirst() const { return GetMeasureMode() == MeasureMode::TwoCircles1 ? 2 : 3; }
    int SlotOf(int point) const; // in records, which have room for three points of each circle
    std::span<const QPoint> PointsOf(size_t part) const;
    bool IsLinked() const; // by a line between the centres
    bool HitsPart(size_t part, QPointF at) const;
    void DrawInside(ShapePainter& painter, const Disk& disk) const;
    void MeasureArc(MeasuredValues& values, const Disk& disk) const;
};
