/*
 * Handles the table of named calibrations and its file. The file is a fixed number of records, the
 * current index and an MD5 digest of both, so its size alone tells which layout it has. Loading
 * accepts each layout in kLayouts, while saving uses the first. The operations on the table move
 * currentIndex along with the entry that it points to, or set it to -1 when that entry is gone.
 */
#include "measure/units/magnification.h"

#include "base/bytes.h"
#include "base/md5.h"
#include "base/text.h"

namespace {

// The file in the layouts of its history, the current one first. Their sizes tell them apart.
struct Layout {
    int records;
    bool wideName;    // UTF-16 instead of 8 bits
    bool wholeNumber; // the resolution, as int32
    // Characters of UTF-16; 0 in layouts that store no unit.
    int unitLength;

    // The first layout has 64 + 8 + 2 * 16 = 104 bytes for each record, so its table takes 1024 *
    // 104 + 4 = 106500 bytes, and 106516 with the digest. No two layouts may come to the same
    // size.
    size_t RecordSize() const { return (wideName ? 64 : 32) + (wholeNumber ? 4 : 8) + 2 * size_t(unitLength); }
    size_t TableSize() const { return size_t(records) * RecordSize() + 4; } // with the index
};
constexpr Layout kLayouts[] = {
    {1024, true, false, 16}, {1024, true, false, 0}, {1024, true, true, 0}, {20, false, true, 0}};
// With the terminating zero: 32 characters, which make the 64 or 32 bytes in RecordSize.
constexpr size_t kNameLength = MagnificationEntry::kMaxNameLength + 1;

MagnificationEntry ReadEntry(ByteReader& reader, const Layout& layout)
{
    MagnificationEntry entry;
    if (layout.wideName) {
        entry.name = reader.TakeText16(kNameLength);
    } else {
        const auto field = reader.Take(kNameLength);
        // A field without a zero gives all 32 characters; the truncation below brings it to the
        // permitted 31.
        entry.name = QString::fromLatin1(reinterpret_cast<const char*>(field.data()),
                                         std::ranges::find(field, 0) - field.begin());
    }
    entry.name.truncate(MagnificationEntry::kMaxNameLength);
    entry.resolution = layout.wholeNumber ? reader.Read<int32_t>() : reader.Read<double>();
    // An infinite or undefined resolution would spoil what is calculated from it. 0 stands for no
    // calibration.
    if (!std::isfinite(entry.resolution)) entry.resolution = 0;
    entry.unit = reader.TakeText16(size_t(layout.unitLength)).left(15);
    return entry;
}

Md5Digest DigestOf(const void* bytes, size_t size)
{
    Md5Context context;
    md5_update(context, bytes, size);
    return md5_final(context);
}

} // namespace

const MagnificationEntry* MagnificationTable::Current() const
{
    return currentIndex >= 0 && size_t(currentIndex) < entries.size() ? &entries[size_t(currentIndex)] : nullptr;
}

int MagnificationTable::Find(const QString& name) const
{
    const auto found = std::ranges::find_if(entries, [&name](const MagnificationEntry& entry) {
        return entry.name.compare(name, Qt::CaseInsensitive) == 0;
    });
    return found == entries.end() ? -1 : int(found - entries.begin());
}

// The index has to be valid. If entry 3 is current, removing entry 1 makes it 2, and removing
// entry 3 itself leaves none.
void MagnificationTable::Remove(int index)
{
    entries.erase(entries.begin() + index);
    if (currentIndex == index)
        currentIndex = -1;
    else if (currentIndex > index)
        --currentIndex;
}

void MagnificationTable::SwapRecords(int a, int b)
{
    std::swap(entries[size_t(a)], entries[size_t(b)]);
    if (currentIndex == a)
        currentIndex = b;
    else if (currentIndex == b)
        currentIndex = a;
}

void MagnificationTable::Replace(std::vector<MagnificationEntry> others)
{
    // This points into the old entries, so the search has to be done before they are replaced. All
    // fields are compared: an entry that was renamed or has another resolution is no longer the
    // current one.
    const MagnificationEntry* current = Current();
    const auto same = current ? std::ranges::find(others, *current) : others.end();
    currentIndex = same == others.end() ? -1 : int(same - others.begin());
    entries = std::move(others);
}

MagnificationTable LoadCalibrationTable(const QByteArray& file)
{
    const auto layout = std::ranges::find(kLayouts, size_t(file.size()),
                                          [](const Layout& l) { return l.TableSize() + sizeof(Md5Digest); });
    if (layout == std::end(kLayouts)) throw Failure("ids_errordata");
    // Checked before anything is read from the records, and over the index as well.
    const Md5Digest digest = DigestOf(file.constData(), layout->TableSize());
    if (!file.endsWith(QByteArray::fromRawData(reinterpret_cast<const char*>(digest.data()), digest.size())))
        throw Failure("ids_errordata");

    MagnificationTable table;
    ByteReader reader(file);
    for (int i = 0; i < layout->records; ++i) {
        MagnificationEntry entry = ReadEntry(reader, *layout);
        if (entry.name.isEmpty()) break; // what follows doesn't count
        table.entries.push_back(std::move(entry));
    }
    // The loop may have stopped early, but the index has its fixed place behind the last record.
    reader.Seek(layout->TableSize() - 4);
    // With 3 entries, a stored 5 becomes 2. With none, only -1 is left.
    table.currentIndex = std::clamp(reader.Read<int32_t>(), -1, int(table.entries.size()) - 1);
    return table;
}

QByteArray SaveCalibrationTable(const MagnificationTable& table)
{
    const Layout& layout = kLayouts[0];
    ByteWriter file;
    for (const MagnificationEntry& entry : table.entries) {
        file.AppendText16(entry.name, kNameLength);
        file.Write(entry.resolution);
        file.AppendText16(entry.unit, size_t(layout.unitLength));
    }
    // Fills up the unused records: 3 entries take 312 bytes, so 106184 zeros follow. The first
    // empty name ends the list when it is loaded. The table must not have more than kMaxEntries
    // entries, since the space is fixed.
    file.AppendZeros(layout.TableSize() - 4 - file.Size());
    file.Write(int32_t(table.currentIndex));
    file.Append(DigestOf(file.Bytes().constData(), file.Size()));
    return file.Bytes();
}

const char* ResolutionError(double pixelsPerMetre)
{
    using Limits = std::numeric_limits<float>; // measurements keep scales in it
    // min() is the smallest normal positive float, so zero and negative values end here, too.
    if (pixelsPerMetre <= Limits::min()) return "ids_calibratedlgtoosmall";
    // Comparisons with NaN are false, so it passes the test above and fails this one.
    return pixelsPerMetre < Limits::max() ? nullptr : "ids_calibratedlgtoobig"; // also when it is no number
}

QString GetMagnificationName(const QString& typed)
{
    double number = 0;
    const QString name = typed.trimmed();
    if (TextToNumber(name, &number)) return name + u'X';
    // "10 x" stays as it was typed because of the space. The number is tested first, as looking at
    // the character before the x needs one to be there.
    if (name.endsWith(u'x') && TextToNumber(name.chopped(1), &number) && !name.at(name.size() - 2).isSpace())
        return name.chopped(1) + u'X';
    return name;
}
