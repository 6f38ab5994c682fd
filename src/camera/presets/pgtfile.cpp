/*
 * Reads and writes ".pgt" files, and edits the name at the start of a preset record. A file is an
 * id of 16 bytes, the model's name, records of equal size and a checksum of 4 bytes. The id picks
 * a row of kLayouts, which gives the sizes and tells Converted how to move the bytes of an old
 * record to their present places. Writing uses the last row only, so a file that is read and
 * written again comes out in the present layout.
 */
#include "camera/presets/pgtfile.h"

#include "base/bytes.h"

#include <QUuid>
#include <QtEndian>
#include <zlib.h>

using namespace Qt::StringLiterals;

namespace {

constexpr int kIdSize = 16, kCrcSize = 4;
constexpr size_t kPresetNameUnits = 128;

// The bytes first to last of the present record are those of an older one that begin at from.
struct Part {
    // Both ends are included: {456, 458, 368} takes the three bytes 368 to 370 of the old record
    // to 456 to 458.
    int first, last, from = first;
};

// Fields that were added to the records over time, and that older ones lack.
enum Lacks { Nothing, Flags, FlagsAndLimits };

struct Layout {
    const char* id;
    int recordSize;
    int nameSize; // of the model's name, in bytes
    Lacks lacks;
    Part parts[5]; // those that aren't used are empty
};

// From the oldest.
constexpr Layout kLayouts[] = {
    {"46DF005E-5A10-496D-A8DB-3D6EDC00742D", 376, 64, FlagsAndLimits, {{0, 367}, {456, 458, 368}}},
    {"B510FC6A-D235-45E2-85E4-E5E5EB397F15", 384, 64, FlagsAndLimits, {{0, 375}, {456, 458, 376}}},
    {"F3EA2626-2CA5-4100-88B4-05339ACA7D57", 392, 64, FlagsAndLimits, {{0, 375}, {456, 460, 376}, {464, 467, 384}}},
    {"DAA4FF31-F63F-4BD8-803F-0ADDB3091416", 400, 64, FlagsAndLimits, {{0, 375}, {456, 460, 376}, {464, 475, 384}}},
    {"33A78603-4F01-4753-8CFF-7982B793B1AF", 400, 64, FlagsAndLimits, {{0, 375}, {456, 460, 376}, {462, 475, 382}}},
    {"7B7DF5C5-D0F3-4E55-BB74-B8AD97EEB288", 416, 64, FlagsAndLimits, {{0, 391}, {456, 460, 392}, {462, 475, 398}}},
    {"AE84A8CD-517A-4012-8512-80E7CAA43225", 432, 64, Flags, {{0, 399}, {456, 483, 400}}},
    {"958DEC2A-2D7C-4D85-B4B5-B701CBC1455D", 440, 64, Flags, {{0, 399}, {401, 407}, {456, 483, 408}}},
    {"FFADEB38-63A4-4D38-8914-1DBD469D32CB", 456, 64, Flags, {{0, 399}, {401, 407}, {416, 423}, {456, 483, 424}}},
    {"E921124D-DB59-4BF4-8073-3B8345AF0156",
     464,
     64,
     Flags,
     {{0, 399}, {401, 407}, {416, 423}, {456, 483, 424}, {489, 489, 457}}},
    {"475E4FBF-291B-451C-8AF3-BC4F26ADAFA8", 464, 64, Nothing, {{0, 463}}},
    {"C64206B8-1DE1-4B4E-9A24-28D5F735C04B", 472, 64, Nothing, {{0, 471}}},
    {"E62EB917-504C-4A6F-B923-C1226CCD0658", 472, 64, Nothing, {{0, 471}}},
    {"261CEAF3-0D57-4E15-ABA1-838B13719CD1", 488, 128, Nothing, {{0, 423}, {456, 498, 424}, {500, 506, 468}}},
    {"9288A062-4C7B-4307-AEC1-5056488AEA8C", kPresetRecordSize, 128, Nothing, {{0, kPresetRecordSize - 1}}},
};
// The last row is the one that is written, so a new layout has to be added at the end, and the
// parts of the others must then be adapted to its records.
constexpr const Layout& kCurrent = std::end(kLayouts)[-1];

// The first three groups are little-endian.
QByteArray IdOf(const Layout& layout)
{
    const QUuid id(layout.id);
    ByteWriter bytes;
    bytes.Write(id.data1);
    bytes.Write(id.data2);
    bytes.Write(id.data3);
    bytes.Append(id.data4);
    return bytes.Bytes();
}

// The same function serves reading and writing, each time over everything in the file before the
// checksum.
uint32_t CrcOf(QByteArrayView bytes)
{
    return uint32_t(crc32_z(0, reinterpret_cast<const Bytef*>(bytes.data()), size_t(bytes.size())));
}

// Expects old to hold a whole record of the layout. Bytes that no part covers stay zero, unless
// one of the steps below fills them.
SarnixPresetRecord Converted(std::span<const uint8_t> old, const Layout& layout)
{
    SarnixPresetRecord record(kPresetRecordSize, '\0');
    char* bytes = record.data();
    // An unused entry of parts is all zero, which its last tells.
    for (const Part& part : layout.parts)
        if (part.last > 0) std::copy_n(old.begin() + part.from, part.last - part.first + 1, bytes + part.first);
    // No part of these layouts reaches bytes 400 or 408 to 415, so nothing that was copied is
    // overwritten.
    if (layout.lacks != Nothing) {
        bytes[400] = 1;
        qToLittleEndian<uint32_t>(5, bytes + 408);
        qToLittleEndian<uint32_t>(5, bytes + 412);
    }
    // Layouts that lack only the flags bring these bytes along in their part from 456 to 483, so
    // they must not be set for them.
    if (layout.lacks == FlagsAndLimits) {
        bytes[461] = 1;
        qToLittleEndian<uint32_t>(350'000, bytes + 476);
        qToLittleEndian<uint32_t>(500, bytes + 480);
    }
    // For records in the present layout, either of these two values is set to 0 if it is above
    // 1000; 1000 itself stays.
    if (&layout == &kCurrent)
        for (char* value : {bytes + 346, bytes + 370})
            if (qFromLittleEndian<uint16_t>(value) > 1000) qToLittleEndian<uint16_t>(0, value);
    return record;
}

// Tells the user as exactly as the names allow why a file isn't for this camera.
void CheckPgtModelName(QString inFile, QString ofCamera)
{
    // It shortens the captured names themselves, so the second call goes on with what the first
    // left. "X(USB2.0)@WBRGB" and "X(USB3.0)" still differ after the first, become "X" in the
    // second and give ids_errusb. A name that is nothing but a suffix isn't cut to nothing.
    const auto areEqualWithout = [&](std::initializer_list<QLatin1String> suffixes) {
        for (QString* name : {&inFile, &ofCamera})
            for (const QLatin1String suffix : suffixes)
                if (name->size() > suffix.size() && name->endsWith(suffix)) name->chop(suffix.size());
        return inFile == ofCamera;
    };
    if (inFile == ofCamera) return;
    if (areEqualWithout({"@WBRGB"_L1})) throw Failure("ids_errmode");
    throw Failure(areEqualWithout({"(USB2.0)"_L1, "(USB3.0)"_L1}) ? "ids_errusb" : "ids_errmsgproduct");
}

// At most 63 of the field's 64 units, which leaves one for a closing zero. The reader shortens the
// camera's name in the same way, or a long one would never match.
QString ModelField(const QString& model)
{
    return model.left(kCurrent.nameSize / 2 - 1);
}

} // namespace

std::vector<SarnixPresetRecord> ReadPgtParameterFile(const QByteArray& file, const QString& model)
{
    // A file of less than 16 bytes gives a shorter id, which matches no row.
    const Layout* layout = std::ranges::find(kLayouts, file.left(kIdSize), IdOf);
    if (layout == std::end(kLayouts)) throw Failure("ids_errfileformat");
    // Zero is allowed and means a file without records. A file of 1012 bytes with records of 464
    // has 1012 - 16 - 64 - 4 = 928 here, so two of them.
    const qsizetype recordBytes = file.size() - kIdSize - layout->nameSize - kCrcSize;
    if (recordBytes < 0) throw Failure("ids_errfileformat");

    ByteReader reader(file);
    reader.Skip(kIdSize);
    // Checked before the record size and the checksum, so that a file of another camera gets the
    // message about the model.
    CheckPgtModelName(reader.TakeText16(size_t(layout->nameSize) / 2), ModelField(model));
    if (recordBytes % layout->recordSize != 0) throw Failure("ids_errfileformat");
    std::vector<SarnixPresetRecord> records;
    // Stops exactly at the checksum, because the remainder was found to be zero above.
    while (reader.Left() > kCrcSize)
        records.push_back(Converted(reader.Take(size_t(layout->recordSize)), *layout));
    if (reader.Read<uint32_t>() != CrcOf(QByteArrayView(file).chopped(kCrcSize))) throw Failure("ids_errfileformat");
    return records;
}

// Each record must have kPresetRecordSize bytes, as Converted makes them, or the file can't be
// divided into records again.
QByteArray WritePgtParameterFile(const QString& model, const std::vector<SarnixPresetRecord>& records)
{
    ByteWriter name, crc;
    name.AppendText16(ModelField(model), size_t(kCurrent.nameSize) / 2);
    QByteArray file = IdOf(kCurrent) + name.Bytes();
    for (const SarnixPresetRecord& record : records)
        file += record;
    crc.Write(CrcOf(file));
    return file + crc.Bytes();
}

QString NameOfRecord(const SarnixPresetRecord& record)
{
    return ByteReader(record).TakeText16(kPresetNameUnits);
}

SarnixPresetRecord RenamedRecord(SarnixPresetRecord record, const QString& name)
{
    if (name == NameOfRecord(record)) return record; // with whatever the camera keeps behind the name
    ByteWriter field;
    field.AppendText16(name, kPresetNameUnits);
    // As many bytes are put in as are taken out, so the record keeps its size and the settings
    // behind the name stay in place.
    return record.replace(0, field.Bytes().size(), field.Bytes());
}
