/*
 * Keeps a text in a box on the image, draws it, and writes and reads its record. The box comes
 * from two opposite points, and drawing, hit tests and measuring all start from it. Letter sizes
 * are whole points in textLook, with an exact size beside them that carries the fractions from one
 * resize to the next. Save and Load go through the same fields in the same order, so a change to
 * one needs the same change in the other.
 */
#include "measure/objects/text.h"

#include "base/text.h"
#include "measure/objects/box.h"
#include "measure/objects/record.h"
#include "measure/objects/shapepainter.h"

#include <cmath>

namespace {

// Weights from 600 up are read as bold, and bold is written as 700: a record with 600 comes back
// as 700 when saved again.
constexpr int kNormalWeight = 400, kBoldWeight = 700, kBoldFrom = 600;
constexpr size_t kFaceUnits = 32;
constexpr int kLargest = 1000;

// The fields before the face take 28 bytes, and ReadFont has to step over the same ones.
void WriteFont(ByteWriter& record, const TextLook& look)
{
    record.Write(int32_t(-look.size));
    record.AppendZeros(12); // width and angles
    record.Write(int32_t(look.bold ? kBoldWeight : kNormalWeight));
    record.Write(uint8_t(look.italic));
    record.AppendZeros(2);    // underlined, struck out
    record.Write(uint8_t(1)); // the usual characters
    record.AppendZeros(4);
    record.AppendText16(look.face, kFaceUnits);
}

void ReadFont(ByteReader& record, bool wide, TextLook& look)
{
    // Widened before abs, because the lowest 32-bit number has no positive counterpart in 32 bits.
    // The sign is dropped, and a size of 0 becomes 1.
    look.size = int(std::clamp<int64_t>(std::abs(int64_t(record.Read<int32_t>())), 1, kLargest));
    record.Skip(12);
    look.bold = record.Read<int32_t>() >= kBoldFrom;
    look.italic = record.Read<uint8_t>() != 0;
    // The 2 + 1 + 4 bytes that WriteFont puts between the italic flag and the face.
    record.Skip(7);
    look.face = wide ? record.TakeText16(kFaceUnits) : FromWindows1252(record.Take(kFaceUnits));
}

} // namespace

Text::Text(const ObjectScene& scene, MeasureMode mode) : Mobj(scene, mode), textLook(scene.settings.defaults.text) {}

void Text::TrackPoint(QPoint to, Qt::KeyboardModifiers)
{
    Mobj::TrackPoint(to, {}); // the keys would make it flat
}

std::vector<ObjectHandle> Text::GetHandles() const
{
    return BoxHandles(m_points[0], m_points[1]);
}

// The letters belong to the image as the box does. Undoing a resize restores their size exactly.
void Text::Transform(const QTransform& moved)
{
    const auto whole = [](double size) { return int(std::lround(std::clamp(size, 1.0, double(kLargest)))); };
    // textLook can be changed from outside. When the rounded exact size no longer matches it, the
    // exact one is out of date and starts again from there.
    if (whole(m_exactSize) != textLook.size) m_exactSize = textLook.size;
    // The root of the area factor: stretching by 2 and 8 makes the letters 4 times as large. Size
    // 10 shrunk to a quarter is 2.5, shown as 3; enlarged 4 times it is 10 again, where the
    // rounded 3 would give 12.
    m_exactSize *= std::sqrt(std::abs(moved.determinant()));
    textLook.size = whole(m_exactSize);
    Mobj::Transform(moved);
}

bool Text::HitTest(QPointF at) const
{
    return HitTestRect(BoxOf(m_points), at, Margins());
}

void Text::Draw(ShapePainter& painter) const
{
    constexpr double kPixelsPerPoint = 96.0 / 72; // the text belongs to the image: no screen changes its size
    const QRectF box = BoxOf(m_points);
    QPainter& canvas = painter.Painter();
    painter.SetPen(look.pen);
    // Has to follow SetPen, which would otherwise bring the frame back.
    if (!look.frame) canvas.setPen(Qt::NoPen);
    painter.SetFill(look);
    painter.DrawPolygon(QPolygonF{box.topLeft(), box.topRight(), box.bottomRight(), box.bottomLeft()});

    constexpr Qt::Alignment kAlignments[] = {Qt::AlignLeft, Qt::AlignHCenter, Qt::AlignRight};
    // In image pixels, as the canvas is scaled below. It grows with the pen, so that a thick frame
    // doesn't cover the letters.
    const double margin = std::max(2, look.pen.width);
    QFont font;
    if (!textLook.face.isEmpty()) font.setFamily(textLook.face);
    font.setPixelSize(std::max(1, int(std::lround(textLook.size * kPixelsPerPoint))));
    font.setBold(textLook.bold);
    font.setItalic(textLook.italic);
    canvas.save(); // scaled as a whole, so that its lines break at the same words at every zoom
    canvas.translate(painter.Map(box.topLeft()));
    canvas.scale(painter.Zoom(), painter.Zoom());
    canvas.setFont(font);
    canvas.setPen(QColor(textLook.color));
    canvas.drawText(QRectF(QPointF(), box.size()).adjusted(margin, margin, -margin, -margin),
                    int(kAlignments[textLook.alignment]) | Qt::TextWordWrap | Qt::TextDontClip, m_text);
    canvas.restore();
}

void Text::Measure(MeasuredValues& values) const
{
    const QRectF box = BoxOf(m_points);
    values.center = box.center();
    values.width = box.width();
    values.height = box.height();
}

void Text::Save(ByteWriter& record, QPoint) const
{
    WriteFont(record, textLook);
    record.Write(ToColorRef(textLook.color));
    record.Write(int32_t(textLook.alignment));
    // The length includes the closing zero: "abc" is stored as 4, an empty text as 1.
    record.Write(int32_t(m_text.size() + 1));
    record.AppendText16(m_text, size_t(m_text.size()) + 1);
}

void Text::Load(ByteReader& record, int version, size_t)
{
    const bool wide = version >= 3;
    m_points = {m_corners[0], m_corners[1]};
    ReadFont(record, wide, textLook);
    textLook.color = FromColorRef(record.Read<uint32_t>());
    // Draw uses this as an index into its three alignments without a check.
    textLook.alignment = std::clamp(record.Read<int32_t>(), 0, 2);
    const auto size = record.Read<int32_t>();
    // Checked before anything of that length is taken from the record. The closing zero counts, so
    // 1 to 8192 pass.
    if (size < 1 || size > kMaxTextLength + 1) FailBlobRead();
    SetText(wide ? record.TakeText16(size_t(size)) : FromWindows1252(record.Take(size_t(size))));
}
