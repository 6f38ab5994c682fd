#pragma once

#include "measure/objects/mobj.h"

// A text in a box on the image, with a frame and a background if wanted. Measures nothing.
class Text : public Mobj {
public:
    static constexpr int kMaxTextLength = 8191;
    Text(const ObjectScene& scene, MeasureMode mode);

    const QString& GetText() const { return m_text; }
    void SetText(const QString& text) { m_text = text.left(kMaxTextLength); }
    TextLook textLook;

    void TrackPoint(QPoint to, Qt::KeyboardModifiers keys) override;
    std::vector<ObjectHandle> GetHandles() const override;
    void Transform(const QTransform& moved) override;
    bool HitTest(QPointF at) const override;
    void Draw(ShapePainter& painter) const override;

protected:
    void Measure(MeasuredValues& values) const override;
    std::array<QPoint, 2> Corners() const override { return {m_points[0], m_points[1]}; }
    void Save(ByteWriter& record, QPoint origin) const override;
    void Load(ByteReader& record, int version, size_t size) override;

private:
    QString m_text;
    double m_exactSize = 1; // of the letters, while textLook has it in whole points
};
