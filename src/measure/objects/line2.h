#pragma once

#include "measure/objects/mobj.h"

// Everything that is measured between straight lines. The first two points make a line; what follows are more lines, or
// points, each with the line through it that is parallel or square to the first.
class Line2 : public Mobj {
public:
    Line2(const ObjectScene& scene, MeasureMode mode);

    DrawingEnd RemoveLastPoint() override;
    bool IsComplete() const override;
    std::vector<ObjectHandle> GetHandles() const override;
    bool DragHandle(int handle, QPoint to, Qt::KeyboardModifiers keys) override;
    bool MovePart(int part, QPoint offset) override;
    void Transform(const QTransform& moved) override;

    bool HitTest(QPointF at) const override;
    int HitTestPart(QPointF at) const override;
    bool MovesAlone(int part) const override { return part == kDimensionLine; }
    QRectF Extent() const override;
    void Draw(ShapePainter& painter) const override;
    std::vector<LabelSpot> GetLabels() const override;
    ShapeInfo FillShapeInfo() const override;

protected:
    void Measure(MeasuredValues& values) const override;
    int PartOf(int point) const override;
    bool IsInPart(int point, int part) const override;
    void ApplyConstraints(int moved, Qt::KeyboardModifiers keys) override;
    void SetTypedPoint(int point, QPoint to) override;
    std::array<QPoint, 2> Corners() const override { return {m_points[0], m_points[0]}; }
    void Save(ByteWriter& record, QPoint origin) const override;
    void Load(ByteReader& record, int version, size_t size) override;

private:
    // Parts, behind the lines themselves.
    static constexpr int kCenterLines = 4, kDimensionLine = 6;
    static constexpr int kAuxiliaryOffset = 1; // of the labelOffsets: moves the second length or the dimension line

    enum class Others { Free, Parallel, Perpendicular }; // to the first line

    // What the kinds differ in.
    struct Shape {
        MeasureMode mode;
        Others others;
        bool ofPoints = false; // they are placed by one point each, not by two
    };
    const Shape& GetShape() const;
    bool IsBetweenLines() const { return GetShape().others == Others::Parallel && !GetShape().ofPoints; }
    bool HasVariableCount() const { return Kind().points == 0; }
    bool HasFoot() const { return GetMeasureMode() == MeasureMode::Vertical3 && m_points.size() == 3; }

    // The way that a distance is measured, from a point to its foot on a line.
    struct Distance {
        QLineF way, line;
    };
    std::vector<Distance> Distances() const;
    QPointF DimensionStart() const;

    enum class Pen { Main, Dotted, Auxiliary };
    struct Stroke {
        QLineF line;
        Pen pen;
    };
    std::vector<Stroke> Strokes() const;

    QLineF Line(size_t line) const { return {m_points[2 * line], m_points[2 * line + 1]}; }
    QLineF CenterLine(size_t pair) const;
    QLineF Side(size_t side) const; // one of the two between which the distance lies
    std::vector<QLineF> Lines() const;
    std::vector<QLineF> CenterLines() const; // that are shown

    bool IsOn(const QLineF& line, QPointF at) const;
    void MeasurePoints(MeasuredValues& values) const;

    QPointF Related(int point, QPointF direction) const;
    QPoint ProjectToParallel(int point, QPointF to) const; // the nearest place inside the image
    void RotateOtherLines(int moved);
    void TakeDirection();
    bool SlideFoot(QPoint to);
    void SetTypedFoot(QPoint to);
    void TakeAuxiliaryLines(LookType type);

    QPointF m_direction; // of the first line: that of a short line is inexact in whole pixels
    QPoint m_foot;       // where the perpendicular from the third point meets the first line
};
