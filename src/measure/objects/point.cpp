/*
 * Gives a one-point object its reach and its lines: Extent() spans the arms around m_points[0],
 * and hit testing, rectangle selection and the handle all work on that box. A record gets nothing
 * from here but the arm length; the place comes back through the corners.
 */
#include "measure/objects/point.h"

#include "measure/objects/record.h"
#include "measure/objects/shapepainter.h"

QRectF Point::GetHandleRect(const ObjectHandle& handle) const
{
    return Mobj::GetHandleRect(handle) | Extent();
}

bool Point::HitTest(QPointF at) const
{
    return Contains(Extent(), at);
}

bool Point::IsInsideRect(const QRectF& rect) const
{
    const QRectF cross = Extent();
    return Contains(rect, cross.topLeft()) && Contains(rect, cross.bottomRight());
}

QRectF Point::Extent() const
{
    // A place of (10, 10) with size 4 covers (6, 6) to (14, 14); the pen width isn't counted.
    const QPoint place = m_points[0], arm(look.size, look.size);
    return {QPointF(place - arm), QPointF(place + arm)};
}

void Point::Draw(ShapePainter& painter) const
{
    const QPoint place = m_points[0];
    painter.SetPen(look.pen);
    painter.DrawLine(place - QPoint(0, look.size), place + QPoint(0, look.size));
    painter.DrawLine(place - QPoint(look.size, 0), place + QPoint(look.size, 0));
}

std::vector<LabelSpot> Point::GetLabels() const
{
    return {{m_points[0] - QPoint(0, look.size), LabelSpot::Above, 0, MaskOf(GetShapeKind()), {}}};
}

void Point::Measure(MeasuredValues& values) const
{
    values.center = m_points[0];
    values.points = {m_points[0]};
}

void Point::Save(ByteWriter& record, QPoint) const
{
    record.Write(int32_t(look.size));
}

void Point::Load(ByteReader& record, int, size_t)
{
    constexpr int kMaxArmLength = 1000;
    // Corners() gives the place twice, so the first corner is enough.
    m_points = {m_corners[0]};
    look.size = std::clamp(record.Read<int32_t>(), 0, kMaxArmLength);
}
