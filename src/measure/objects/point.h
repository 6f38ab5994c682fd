/*
 * Declares a measuring object that stands on one point but answers for the whole cross around it,
 * so the overrides work with its arm length where one bare point would be too small a target.
 */
#pragma once

#include "measure/objects/mobj.h"

// Marks a place with a cross.
class Point : public Mobj {
public:
    using Mobj::Mobj;

    QRectF GetHandleRect(const ObjectHandle& handle) const override; // all of the cross
    bool HitTest(QPointF at) const override;
    bool IsInsideRect(const QRectF& rect) const override; // with its arms
    QRectF Extent() const override;
    void Draw(ShapePainter& painter) const override;
    std::vector<LabelSpot> GetLabels() const override;

protected:
    void Measure(MeasuredValues& values) const override;
    // A box without size, from which Load() takes the point back.
    std::array<QPoint, 2> Corners() const override { return {m_points[0], m_points[0]}; }
    void Save(ByteWriter& record, QPoint origin) const override;
    void Load(ByteReader& record, int version, size_t size) override;
};
