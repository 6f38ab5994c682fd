#pragma once

#include "measure/objects/ellipsefit.h"
#include "measure/objects/mobj.h"

// Everything that any number of points makes: polygons, curves, lines of several parts, ellipses through points, the
// rectangle that lies askew, and shapes of two rings. While it is drawn, the last point follows the mouse.
class Poly : public Mobj {
public:
    static constexpr size_t kMaxPoints = 32768; // of a ring; records with more can't be read

    using Mobj::Mobj;

    bool IsFreehand() const; // takes points while the mouse moves with its button held
    void DrawOn(QPoint to);  // adds a point if it is far enough from the last
    void TrackPoint(QPoint to, Qt::KeyboardModifiers keys) override;
    bool AddPoint(QPoint at, Qt::KeyboardModifiers keys) override;
    DrawingEnd RemoveLastPoint() override;
    bool IsComplete() const override;
    bool HasInnerRing() const { return m_innerFrom != kNoInner; } // the outer one is closed

    // Corners of a finished polygon or curve.
    bool HasEditableVertices() const;
    int InsertPoint(int after, QPoint at); // returns its index; -1: the polygon has the maximum of points
    bool RemovePoint(int corner);          // false: too few would be left

    bool HitTest(QPointF at) const override;
    int HitTestPart(QPointF at) const override; // its two rings
    bool IsInsideRect(const QRectF& rect) const override;
    QRectF Extent() const override;
    void Draw(ShapePainter& painter) const override;
    std::vector<LabelSpot> GetLabels() const override;
    ShapeInfo FillShapeInfo() const override;

protected:
    void Measure(MeasuredValues& values) const override;
    std::optional<ObjectRegion> GetRegion() const override;
    int PartOf(int point) const override { return size_t(point) >= m_innerFrom; }
    void ApplyConstraints(int moved, Qt::KeyboardModifiers keys) override;
    std::array<QPoint, 2> Corners() const override;
    void Save(ByteWriter& record, QPoint origin) const override;
    void Load(ByteReader& record, int version, size_t size) override;

private:
    using Ring = std::span<const QPoint>;
    static constexpr size_t kNoInner = SIZE_MAX;
    static constexpr size_t kMinVertices = 3;

    // What the kinds differ in.
    struct Shape {
        MeasureMode mode;
        bool closed = false;
        bool freehand = false;
        bool twoRings = false;
        bool editableVertices = false;
    };
    const Shape& GetShape() const;
    bool IsRectangle() const { return GetMeasureMode() == MeasureMode::Rectangle3 && m_points.size() > 2; }
    bool IsEllipse() const
    {
        return GetMeasureMode() == MeasureMode::Ellipse3 || GetMeasureMode() == MeasureMode::Ellipse5;
    }
    bool IsFilled() const;

    Ring Outer() const { return Ring(m_points).first(std::min(m_innerFrom, m_points.size())); }
    Ring Inner() const { return Ring(m_points).subspan(Outer().size()); }
    Ring Growing() const { return m_innerFrom == kNoInner ? Outer() : Inner(); } // the ring that is drawn
    QPolygonF Outline(Ring ring) const;
    bool HitsOutline(Ring ring, QPointF at) const;

    QPoint OnLineOfOthers(size_t point) const;
    std::optional<FittedEllipse> Fit() const;
    void DrawCross(ShapePainter& painter) const;
    void MeasureRectangle(MeasuredValues& values) const;
    void MeasureEllipse(MeasuredValues& values) const;
    void MeasureSides(MeasuredValues& values) const;
    ObjectRegion RectangleRegion() const;

    size_t m_innerFrom = kNoInner; // the first point of the inner ring
    std::optional<FittedEllipse> m_ellipse;
};
