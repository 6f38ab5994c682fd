#pragma once

#include "measure/objects/mobj.h"

// An angle at a vertex, or between the directions of two lines, which needn't meet.
class Angle : public Mobj {
public:
    using Mobj::Mobj;

    void TrackPoint(QPoint to, Qt::KeyboardModifiers keys) override;
    bool HitTest(QPointF at) const override { return SideAt(at) >= 0; }
    int HitTestPart(QPointF at) const override { return HasTwoLines() ? SideAt(at) : -1; }
    QRectF Extent() const override;
    void Draw(ShapePainter& painter) const override;
    std::vector<LabelSpot> GetLabels() const override;
    ShapeInfo FillShapeInfo() const override;

protected:
    void Measure(MeasuredValues& values) const override;
    int PartOf(int point) const override { return HasTwoLines() && point >= 2; }
    void Save(ByteWriter& record, QPoint origin) const override;
    void Load(ByteReader& record, int version, size_t size) override;

private:
    // From where the sides meet along one of them.
    struct Leg {
        QPointF direction; // of length 1
        double length;     // below 0: the side lies the other way
    };
    using Legs = std::array<Leg, 2>;

    bool HasTwoLines() const { return GetMeasureMode() == MeasureMode::Angle4; }
    std::vector<QLineF> Sides() const; // that are drawn already
    int SideAt(QPointF at) const;
    double GetAngle() const;
    bool IsDisplayedRightAngle() const;
    std::optional<QPointF> Crossing() const; // of its two lines, wherever they meet
    double MarkerRadius(double zoom) const;
    void DrawIntersectionMarker(ShapePainter& painter, QPointF crossing) const;
    void DrawMarker(ShapePainter& painter, QPointF vertex, const Legs& legs) const;
};
