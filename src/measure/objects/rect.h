#pragma once

#include "measure/objects/mobj.h"

// Everything that two points define: rectangles and ellipses by their corners, lines and arrows. Three-point lines have
// another point through which their dimension line runs.
class Rect : public Mobj {
public:
    Rect(const ObjectScene& scene, MeasureMode mode);

    void TrackPoint(QPoint to, Qt::KeyboardModifiers keys) override;
    bool IsComplete() const override;
    std::vector<ObjectHandle> GetHandles() const override;
    bool HitTest(QPointF at) const override;
    QRectF Extent() const override;
    void Draw(ShapePainter& painter) const override;
    std::vector<LabelSpot> GetLabels() const override;
    ShapeInfo FillShapeInfo() const override;

protected:
    void Measure(MeasuredValues& values) const override;
    std::optional<ObjectRegion> GetRegion() const override;
    void ApplyConstraints(int moved, Qt::KeyboardModifiers keys) override;
    std::array<QPoint, 2> Corners() const override { return {m_points[0], m_points[1]}; }
    void Save(ByteWriter& record, QPoint origin) const override;
    void Load(ByteReader& record, int version, size_t size) override;

private:
    enum class Shape { Nothing, Rectangle, Ellipse, Line, Arrow, Dimension };
    Shape GetShape() const;
    bool IsBox() const;
    bool IsVertical() const; // a line that stays so
    bool IsHorizontal() const;

    QLineF DimensionLine() const;
    std::vector<QLineF> Lines() const; // that are drawn; the dimension line is the first
    void DrawBox(ShapePainter& painter) const;
    void DrawGuides(ShapePainter& painter) const;
    void MeasureBox(MeasuredValues& values) const;
};
