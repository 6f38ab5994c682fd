/*
 * Writes objects as binary records and makes objects from them again. SaveRecord writes the fields
 * that all objects have, lets Save of the class add its own, and then fills in the size.
 * CreateMobjFromRecord goes the same way back: size and kind choose the class, then LoadBase and
 * Load read on from the same position. Fields carry no tags, so both directions must keep the same
 * order, and a field that older versions lack is read depending on the version. Data that can't be
 * accepted ends in a Failure, and no object is returned.
 */
#include "measure/objects/record.h"

#include "measure/objects/mobj.h"

namespace {

constexpr int kMaxPenWidth = 10000; // of a scale bar they are percent
// In 16-bit units. Reading keeps at most 63 of them, one less than the field holds.
constexpr size_t kNameUnits = 64;
constexpr size_t kMaxKeys = 255, kMaxKeyLength = 255;
constexpr size_t kFrameSize = 8;   // size and kind
constexpr int kCurrentLayout = 21; // the first version whose records are as they are written now

// All objects of these two classes are stored under one kind each. Which exactly it was must come
// from the fields of the class, as Rect::Load does with its subtype.
ShapeKind RecordKindOf(const MobjKind& kind)
{
    switch (kind.objectClass) {
    case ObjectClass::Rect:
        return ShapeKind::Rectangle;
    case ObjectClass::Circle:
        return ShapeKind::Circle;
    default:
        return kind.shapeKind;
    }
}

// What to make of a record; its class then reads what exactly it is.
const MobjKind& FindRecordKind(ShapeKind recordKind, bool isPoly)
{
    if (recordKind == ShapeKind::Rectangle && !isPoly) return *FindKind(ObjectClass::Rect, 0);
    // The first kind that fits wins. Rect is left out, so a rectangle with the mark at its end
    // finds the other class that uses the same shape kind.
    for (const MobjKind& kind : MobjKinds())
        if (kind.objectClass != ObjectClass::None && kind.objectClass != ObjectClass::Rect &&
            kind.shapeKind == recordKind)
            return kind;
    FailBlobRead();
}

// The reader is a copy, so looking at the last four bytes doesn't move the position of the caller.
bool EndsWithPolyMark(ByteReader record, size_t end)
{
    record.Seek(end - sizeof(kPolyMark));
    return record.Read<uint32_t>() == kPolyMark;
}

QByteArray ReadKey(ByteReader& record)
{
    const auto key = record.Take(record.Read<uint8_t>());
    return {reinterpret_cast<const char*>(key.data()), qsizetype(key.size())};
}

} // namespace

void FailBlobRead()
{
    throw Failure("ids_errordata");
}

QPoint ReadPoint(ByteReader& record)
{
    const auto x = record.Read<int32_t>();
    const auto y = record.Read<int32_t>();
    // Widened to 64 bits first, because the absolute value of the smallest int32_t doesn't fit
    // into 32.
    if (std::max(std::abs(int64_t(x)), std::abs(int64_t(y))) > Mobj::kMaxCoordinate) FailBlobRead();
    return {x, y};
}

std::vector<QPoint> ReadPoints(ByteReader& record, size_t count)
{
    // A point takes 8 bytes. Checked before the vector is made, so a wrong count fails here and
    // doesn't allocate a huge block; with 20 bytes left, 2 points are the most.
    if (count > record.Left() / 8) FailBlobRead();
    std::vector<QPoint> points(count);
    for (QPoint& point : points)
        point = ReadPoint(record);
    return points;
}

void WritePoint(ByteWriter& record, QPoint point, QPoint origin)
{
    record.Write(int32_t(point.x() - origin.x()));
    record.Write(int32_t(point.y() - origin.y()));
}

ObjectPen ReadPen(ByteReader& record)
{
    const auto style = record.Read<uint32_t>();
    const auto width = record.Read<int32_t>();
    record.Skip(4);
    // The style is read unsigned, so a stored -1 is a large number and becomes 0 as well.
    return {style > 4 ? 0 : int(style), std::clamp(width, 0, kMaxPenWidth), FromColorRef(record.Read<uint32_t>())};
}

void WritePen(ByteWriter& record, const ObjectPen& pen)
{
    record.Write(uint32_t(pen.style));
    record.Write(int32_t(pen.width));
    record.Write(int32_t(0));
    record.Write(ToColorRef(pen.color));
}

void Mobj::SaveRecord(ByteWriter& blob, QPoint origin) const
{
    const size_t start = blob.Size();
    blob.Write(uint32_t(0)); // the size, known at the end
    blob.Write(int32_t(RecordKindOf(Kind())));
    for (QPoint corner : Corners())
        WritePoint(blob, corner, origin);
    blob.Write(int32_t(look.frame));
    WritePen(blob, look.pen);
    blob.Write(int32_t(look.filled));
    blob.Write(uint32_t(0));
    blob.Write(ToColorRef(look.fill));
    blob.Write(uint32_t(0));
    blob.Write(uint8_t(0));
    WritePoint(blob, labelOffsets[0]);
    blob.AppendText16(name, kNameUnits);
    blob.Write(uint8_t(look.labelPosition));
    blob.Write(look.labelItems);
    // Count and lengths are stored in a byte each, so keys beyond 255 and bytes beyond 255 in a
    // key are cut off.
    const size_t keys = std::min(labelKeys.size(), kMaxKeys);
    blob.Write(uint8_t(keys));
    for (size_t i = 0; i < keys; ++i) {
        const size_t length = std::min(size_t(labelKeys[i].size()), kMaxKeyLength);
        blob.Write(uint8_t(length));
        blob.Append({reinterpret_cast<const uint8_t*>(labelKeys[i].constData()), length});
    }
    blob.Write(ToColorRef(labelColor));
    Save(blob, origin);
    // The size counts from the start of its own field; CreateMobjFromRecord relies on that.
    blob.Patch(start, uint32_t(blob.Size() - start));
}

void Mobj::LoadBase(ByteReader& record, int version)
{
    // Braces guarantee evaluation from left to right, so the corners are read in the order
    // written.
    m_corners = {ReadPoint(record), ReadPoint(record)};
    look.frame = record.Read<int32_t>() != 0;
    look.pen = ReadPen(record);
    look.filled = record.Read<int32_t>() != 0;
    record.Skip(4);
    look.fill = FromColorRef(record.Read<uint32_t>());
    record.Skip(4);
    if (version >= 4) {
        const auto item = record.Read<uint8_t>();
        // Before version 15 there was a single item, stored as its number: 3 becomes bit 3, the
        // value 8. The mask keeps the shift below 64. Later versions still have the byte, but its
        // value isn't used.
        if (version < 15) look.labelItems = LabelItems(1) << (item & 63);
        labelOffsets[0] = ReadPoint(record);
        name = record.TakeText16(kNameUnits).left(kNameUnits - 1);
    }
    look.labelPosition = version >= 11 ? record.Read<uint8_t>() : 0;
    if (version >= 15) look.labelItems = record.Read<LabelItems>();
    labelKeys.clear();
    if (version >= 20)
        for (int i = record.Read<uint8_t>(); i > 0; --i)
            labelKeys.push_back(ReadKey(record));
    if (const CustomLabelSource* custom = m_scene.settings.custom) custom->DropUnknownCustomKeys(labelKeys);
    if (version >= 21) labelColor = FromColorRef(record.Read<uint32_t>());
}

std::unique_ptr<Mobj> CreateMobjFromRecord(ByteReader& blob, int version, const ObjectScene& scene)
{
    const size_t start = blob.Position();
    const auto size = blob.Read<uint32_t>();
    // The order matters: with at least 8 bytes ensured, size - 4 can't wrap around. The 4 are the
    // size field, which has already been read.
    if (size < kFrameSize || size - 4 > blob.Left()) FailBlobRead();
    const auto recordKind = ShapeKind(blob.Read<int32_t>());
    const MobjKind& kind =
        FindRecordKind(recordKind, recordKind == ShapeKind::Rectangle && EndsWithPolyMark(blob, start + size));

    std::unique_ptr<Mobj> object = MakeMobj(scene, kind.mode);
    object->LoadBase(blob, version);
    object->Load(blob, version, start + size - blob.Position());
    // Only records in the current layout must be used up exactly; older ones may have bytes left.
    if (version >= kCurrentLayout && blob.Position() != start + size) FailBlobRead();
    // Must follow Load, which may change the kind and with it the items that are allowed.
    object->look.labelItems = MaskPropertyFlagsForKind(object->look.labelItems, object->GetShapeKind());
    object->finished = true;
    return object;
}
