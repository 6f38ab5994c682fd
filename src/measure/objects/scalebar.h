#pragma once

#include "measure/objects/mobj.h"

// A bar of a known length with that length above it. Its sizes follow the height of the image, so that it looks the
// same on large and small ones. Its only point is the middle of the bar.
class Scalebar : public Mobj {
public:
    Scalebar(const ObjectScene& scene, MeasureMode mode);

    ScaleBarLook bar;      // except the width, which is that of the pen, in percent
    int lengthPixels = -1; // in image pixels; below 1 the length in metres counts
    double lengthMetres = 0;

    QString FormatScaleBarText() const; // empty where the length has none

    std::vector<ObjectHandle> GetHandles() const override { return {}; }
    bool HitTest(QPointF at) const override;
    bool IsInsideRect(const QRectF& rect) const override;
    QRectF Extent() const override;
    void Draw(ShapePainter& painter) const override;
    ShapeInfo FillShapeInfo() const override;

protected:
    void Measure(MeasuredValues& values) const override;
    std::array<QPoint, 2> Corners() const override { return {m_points[0], m_points[0]}; }
    void Save(ByteWriter& record, QPoint origin) const override;
    void Load(ByteReader& record, int version, size_t size) override;

private:
    struct Layout;
    int PixelLength() const;
    Layout GetLayout() const;
};
