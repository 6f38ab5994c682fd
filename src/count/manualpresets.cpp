/*
 * Turns a list of named class sets into one binary blob and back. WriteClasses and ReadClasses
 * carry both the blob and the bytes of a single preset, so a field added to one must be added to
 * the other at the same place. Blobs of either format are read, but only the second is written.
 * The bytes inside a Preset have no signature and are taken to be in the layout of the second
 * format.
 */
#include "base/bytes.h"
#include "base/md5.h"
#include "count/manualclass.h"
#include "measure/objects/look.h"

// The blob: the signature of its format, the MD5 digest of the rest, the number of presets, and for each its name and
// its classes. Nothing is sized by a stored number, so one that is too large just runs into the end of the blob.

namespace {

constexpr QByteArrayView kFormat1 =
    "\x0E\xBE\xD7\xCB\x99\x96\x1E\x4A\x9F\x58\xF5\xA1\x9C\x05\x98\x66"; // no size, shape
constexpr QByteArrayView kFormat2 = "\x64\x42\x41\xBF\x90\xBB\xBA\x43\xBC\x33\xA1\x9A\x2B\x4B\x3D\x8F";
constexpr qsizetype kDigestAt = 16, kBodyAt = 32;

// The length counts UTF-16 units, not characters: a name of one letter and one surrogate pair is
// stored as 3 and three 16-bit units.
void WriteName(ByteWriter& writer, const QString& name)
{
    writer.Write(uint32_t(name.size()));
    for (const QChar unit : name)
        writer.Write(unit.unicode());
}

QString ReadName(ByteReader& reader)
{
    QString name;
    for (auto left = reader.Read<uint32_t>(); left > 0; --left)
        name += QChar(reader.Read<char16_t>());
    return name;
}

void WriteClasses(ByteWriter& writer, const CountManualClasses& classes)
{
    writer.Write(uint32_t(classes.size()));
    for (const CountManualClass& each : classes) {
        writer.Write(ToColorRef(each.color));
        writer.Write(each.size);
        writer.Write(each.shape);
        WriteName(writer, each.name);
    }
}

CountManualSaveV2 ReadClasses(ByteReader& reader, bool isFormat2)
{
    CountManualSaveV2 preset;
    for (auto left = reader.Read<uint32_t>(); left > 0; --left) {
        CountManualClass& each = preset.classes.emplace_back();
        each.color = FromColorRef(reader.Read<uint32_t>());
        // Blobs of the first format go straight from the colour to the name, so there the size and
        // shape keep the defaults of CountManualClass.
        if (isFormat2) {
            each.size = reader.Read<uint8_t>();
            each.shape = reader.Read<ManualMarkShape>();
        }
        each.name = ReadName(reader);
    }
    return preset;
}

QByteArray SerializeManualPresets(const QList<Preset>& presets)
{
    ByteWriter body;
    body.Write(uint32_t(presets.size()));
    for (const Preset& preset : presets) {
        WriteName(body, preset.name);
        WriteClasses(body, CountManualSaveV2::FromBytes(preset.data).classes);
    }
    return kFormat2.toByteArray() + Md5Of(body.Bytes()) + body.Bytes();
}

QList<Preset> ParseManualPresets(const QByteArray& blob)
{
    const QByteArray body = blob.mid(kBodyAt);
    const bool isFormat2 = blob.startsWith(kFormat2);
    // A blob shorter than its header fails here too, because its signature or its digest is then
    // cut short.
    if (!(isFormat2 || blob.startsWith(kFormat1)) || blob.mid(kDigestAt, kBodyAt - kDigestAt) != Md5Of(body))
        throw Failure("ids_errordata");
    ByteReader reader(body);
    QList<Preset> presets;
    for (auto left = reader.Read<uint32_t>(); left > 0; --left) {
        const QString name = ReadName(reader);
        // ToBytes writes the size and shape in any case, so presets from a blob of the first
        // format leave here in the layout that FromBytes expects.
        presets.append({name, ReadClasses(reader, isFormat2).ToBytes()});
    }
    return presets;
}

} // namespace

QByteArray CountManualSaveV2::ToBytes() const
{
    ByteWriter writer;
    WriteClasses(writer, classes);
    return writer.Bytes();
}

CountManualSaveV2 CountManualSaveV2::FromBytes(const QByteArray& bytes)
{
    ByteReader reader(bytes);
    return ReadClasses(reader, true);
}

const CountPresetKind kManualPresets{".cmpst", "CountManual", "save", SerializeManualPresets, ParseManualPresets};
