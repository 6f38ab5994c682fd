/*
 * Packs a unit table into fixed-size parts, each behind a marker, and closes with an MD5 digest;
 * loading takes the same steps in the same order. The unit records come first, then the angle
 * unit, the current unit and the digest. PartReader feeds the digest while it hands out parts, so
 * CheckDigest can only follow the last of them. The table is local until then, so a failure gives
 * the caller nothing half read.
 */
#include "measure/units/unitfile.h"

#include "base/bytes.h"
#include "base/md5.h"

namespace {

constexpr size_t kMarkerSize = 39; // with its zero
constexpr char kMarker[] = "{D67AA8E2-D559-4B75-9C1B-D03F58D42DE7}";
constexpr char kOldMarker[] = "{064E3698-563A-4457-AB34-2A4B85014F4B}"; // of files with 12 records
constexpr size_t kOldRecords = 12;
constexpr size_t kNameUnits = 64, kSymbolUnits = 16;
// Two 32-bit numbers and a double make 16 bytes, the texts 2 * (64 + 16) = 160: 176 in all. This
// must match what SaveUnitFile puts into a record.
constexpr size_t kRecordSize = 16 + 2 * (kNameUnits + kSymbolUnits);

// Built-in units are known in the file by these, whatever the language calls them.
constexpr const char* kSymbols[] = {"px", "m", "cm", "mm", "um", "nm", "pm", "in", "mil", "ang"};

std::span<const uint8_t> Bytes(const char* marker)
{
    return {reinterpret_cast<const uint8_t*>(marker), kMarkerSize};
}

// The parts of the file, each behind a marker, and the digest over all of them at the end.
class PartReader {
public:
    explicit PartReader(const QByteArray& file) : m_reader(file)
    {
        // The first marker decides the kind of the whole file. Next expects that marker again,
        // hence the step back to the start.
        m_old = std::ranges::equal(m_reader.Take(kMarkerSize), Bytes(kOldMarker));
        m_reader.Seek(0);
    }
    size_t Records() const { return m_old ? kOldRecords : size_t(UnitTable::kMaxUnits); }

    ByteReader Next(size_t size)
    {
        if (!std::ranges::equal(m_reader.Take(kMarkerSize), Bytes(m_old ? kOldMarker : kMarker)))
            throw Failure("ids_errordata");
        const auto part = m_reader.Take(size);
        // The markers stay out of the digest, as they do in SaveUnitFile.
        md5_update(m_digest, part.data(), part.size());
        return ByteReader(part);
    }
    void CheckDigest()
    {
        if (!std::ranges::equal(m_reader.Take(sizeof(Md5Digest)), md5_final(m_digest))) throw Failure("ids_errordata");
    }

private:
    ByteReader m_reader;
    Md5Context m_digest;
    bool m_old;
};

// Built-in records are passed over, since the table's constructor has added those units already;
// the user's own land behind them. The range of the factor also shuts out NaN, and a full table
// takes no more.
void TakeUserUnit(ByteReader record, std::vector<LengthUnit>& units)
{
    const auto builtIn = record.Read<int32_t>(), inUse = record.Read<int32_t>();
    const auto factor = record.Read<double>();
    const QString name = record.TakeText16(kNameUnits).left(kNameUnits - 1);
    const QString symbol = record.TakeText16(kSymbolUnits).left(kSymbolUnits - 1);
    const bool isUsable = factor >= 1e-36 && factor <= 1e36 && !name.isEmpty();
    if (inUse && !builtIn && isUsable && units.size() < UnitTable::kMaxUnits)
        units.push_back({false, factor, name, symbol});
}

void ReadUnitRecords(PartReader& parts, std::vector<LengthUnit>& units)
{
    for (size_t i = 0; i < parts.Records(); ++i)
        TakeUserUnit(parts.Next(kRecordSize), units);
}

} // namespace

UnitTable LoadUnitFile(const QByteArray& file)
{
    PartReader parts(file);
    UnitTable table;
    ReadUnitRecords(parts, table.units);
    const int angle = parts.Next(4).Read<int32_t>();
    const int unit = parts.Next(4).Read<int32_t>();
    parts.CheckDigest();
    table.angleUnit = AngleUnit(std::clamp(angle, 0, 2));
    // The built-in units keep the table from being empty, so the upper bound can't fall below 0.
    table.currentUnit = std::clamp(unit, 0, int(table.units.size()) - 1);
    return table;
}

QByteArray SaveUnitFile(const UnitTable& table)
{
    ByteWriter file;
    Md5Context digest;
    const auto add = [&](const ByteWriter& part) {
        file.Append(Bytes(kMarker));
        file.Append({reinterpret_cast<const uint8_t*>(part.Bytes().constData()), part.Size()});
        md5_update(digest, part.Bytes().constData(), part.Size());
    };
    const auto addNumber = [&add](int32_t number) {
        ByteWriter part;
        part.Write(number);
        add(part);
    };
    // Fills the records behind the last unit, because the reader expects 24 of them however few
    // are in use.
    const LengthUnit none;
    for (size_t i = 0; i < size_t(UnitTable::kMaxUnits); ++i) {
        const bool inUse = i < table.units.size();
        const LengthUnit& unit = inUse ? table.units[i] : none;
        ByteWriter record;
        record.Write(int32_t(unit.builtIn));
        record.Write(int32_t(inUse));
        record.Write(unit.factor);
        record.AppendText16(unit.name, kNameUnits);
        // The index fits only while the built-in units stand first and in the order of kSymbols.
        record.AppendText16(unit.builtIn ? QLatin1String(kSymbols[i]) : unit.abbreviation, kSymbolUnits);
        add(record);
    }
    addNumber(int32_t(table.angleUnit));
    addNumber(table.currentUnit);
    file.Append(md5_final(digest));
    return file.Bytes();
}
