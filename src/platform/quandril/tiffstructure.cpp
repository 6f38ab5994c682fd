/*
 * Reads the directories of a TIFF block and lays out new ones. The constructor takes byte order,
 * offset width and first offset from the header, At turns an offset into a directory, and that
 * directory's getters find entries by tag and decode them in the order it carries. Numbers are
 * read through NumberAt, so one that lies outside its bytes comes out as zero. Writing shares only
 * the type sizes with this: it takes finished values and the file position where the directory
 * will stand.
 */
#include "platform/quandril/tiffstructure.h"

#include <QStringDecoder>

namespace {

// Bytes of one value, by the type's number.
constexpr uint8_t kTypeBytes[] = {0, 1, 1, 2, 4, 8, 1, 1, 2, 4, 8, 4, 8, 4, 0, 0, 8, 8, 8};

// Zero stands for a type without a known size, whether inside the table or past its end; At drops
// such entries.
int TypeBytes(TiffType type)
{
    return size_t(type) < std::size(kTypeBytes) ? kTypeBytes[size_t(type)] : 0;
}

template <class T> T NumberAt(const QByteArray& bytes, qsizetype position, ByteOrder order)
{
    // The size is subtracted from the length, not added to the position, so nothing overflows.
    // With 3 bytes and a 4-byte T the limit is -1, and every position fails.
    if (position < 0 || position > bytes.size() - qsizetype(sizeof(T))) return 0;
    return ByteReader(QByteArray::fromRawData(bytes.data() + position, sizeof(T)), order).Read<T>();
}

} // namespace

QByteArray TiffDirectory::Bytes(uint16_t tag) const
{
    // If a tag occurs twice, the first entry counts.
    const auto entry = std::ranges::find(entries, tag, &TiffEntry::tag);
    return entry == entries.end() ? QByteArray() : entry->values;
}

// Texts should be ASCII; in fact they are UTF-8 or the author's own code page, and padded with blanks.
QString TiffDirectory::Text(uint16_t tag) const
{
    const QByteArray bytes = Bytes(tag);
    // The text ends at its first zero byte, or with the value where none is stored.
    const QByteArrayView text(bytes.data(), qstrnlen(bytes.data(), size_t(bytes.size())));
    QStringDecoder utf8(QStringDecoder::Utf8);
    const QString decoded = utf8(text);
    // Latin-1 has a character for every byte, so this fallback can't fail.
    return (utf8.hasError() ? QString::fromLatin1(text) : decoded).trimmed();
}

// The index counts values, not bytes: Short number 3 begins at byte 6. An index past the end gives
// 0.
double TiffDirectory::Number(uint16_t tag, int index) const
{
    const auto entry = std::ranges::find(entries, tag, &TiffEntry::tag);
    if (entry == entries.end()) return 0;
    switch (entry->type) {
    case TiffType::Byte:
        return NumberAt<uint8_t>(entry->values, index, order);
    case TiffType::Short:
        return NumberAt<uint16_t>(entry->values, 2 * index, order);
    case TiffType::Rational: {
        const auto [numerator, denominator] = Rational(tag, index);
        return denominator ? double(numerator) / denominator : 0;
    }
    case TiffType::Long8:
    case TiffType::Ifd8:
        return double(NumberAt<uint64_t>(entry->values, 8 * index, order));
    default:
        return NumberAt<uint32_t>(entry->values, 4 * index, order);
    }
}

std::pair<uint32_t, uint32_t> TiffDirectory::Rational(uint16_t tag, int index) const
{
    const QByteArray bytes = Bytes(tag);
    return {NumberAt<uint32_t>(bytes, 8 * index, order), NumberAt<uint32_t>(bytes, 8 * index + 4, order)};
}

TiffStructure::TiffStructure(const QByteArray& block) : m_block(block)
{
    // Without a byte order mark m_first stays 0, for which At returns an empty directory.
    if (!block.startsWith("II") && !block.startsWith("MM")) return;
    if (block[0] == 'M') m_order = ByteOrder::Big;
    m_isBigTiff = NumberAt<uint16_t>(block, 2, m_order) == 43;
    m_first = m_isBigTiff ? NumberAt<uint64_t>(block, 8, m_order) : NumberAt<uint32_t>(block, 4, m_order);
}

TiffDirectory TiffStructure::At(uint64_t offset) const
{
    TiffDirectory directory;
    directory.order = m_order;
    const auto size = uint64_t(m_block.size());
    const int offsetBytes = m_isBigTiff ? 8 : 4, entryBytes = 4 + 2 * offsetBytes;
    // The header takes up the first 8 bytes, so no directory can begin there.
    if (offset < 8 || offset >= size) return directory;
    const auto readOffset = [&](qsizetype position) {
        return m_isBigTiff ? NumberAt<uint64_t>(m_block, position, m_order)
                           : NumberAt<uint32_t>(m_block, position, m_order);
    };

    auto position = qsizetype(offset) + (m_isBigTiff ? 8 : 2);
    const uint64_t claimed =
        m_isBigTiff ? readOffset(qsizetype(offset)) : NumberAt<uint16_t>(m_block, qsizetype(offset), m_order);
    // The claimed count is cut to what the block has room for: with 100 bytes and offset 8, at
    // most 92 / 12 = 7 classic entries, even if 65535 are claimed.
    const auto count = std::min(claimed, (size - offset) / uint64_t(entryBytes));
    for (uint64_t i = 0; i < count; ++i, position += entryBytes) {
        const auto type = TiffType(NumberAt<uint16_t>(m_block, position + 2, m_order));
        const uint64_t values = readOffset(position + 4);
        // This also keeps the multiplication below from overflowing.
        if (values > size) continue;
        const uint64_t bytes = values * uint64_t(TypeBytes(type));
        // Values that fit into the offset field stand in it. In a classic file two Shorts (4
        // bytes) are at position + 8, while three (6 bytes) are where that field points.
        const uint64_t valueOffset = bytes <= uint64_t(offsetBytes) ? uint64_t(position) + 4 + uint64_t(offsetBytes)
                                                                    : readOffset(position + 4 + offsetBytes);
        if (bytes == 0 || valueOffset > size || bytes > size - valueOffset) continue;
        directory.entries.push_back({NumberAt<uint16_t>(m_block, position, m_order), type,
                                     QByteArray::fromRawData(m_block.constData() + valueOffset, qsizetype(bytes))});
    }
    return directory;
}

QByteArray WriteTiffDirectory(std::vector<TiffEntry> entries, uint64_t position, bool isBigTiff)
{
    // TIFF wants the entries in ascending order of their tags.
    std::ranges::sort(entries, {}, &TiffEntry::tag);
    ByteWriter directory;
    QByteArray values; // those that have no room in their entry
    const auto writeOffset = [&](uint64_t number) {
        if (isBigTiff)
            directory.Write(number);
        else
            directory.Write(uint32_t(number));
    };

    if (isBigTiff)
        directory.Write(uint64_t(entries.size()));
    else
        directory.Write(uint16_t(entries.size()));
    // Only the count has been written so far, so the rest of the directory is added by hand. Two
    // classic entries at position 8 give 8 + 2 + 24 + 4 = 38.
    const uint64_t valuesPosition =
        position + directory.Size() + entries.size() * (isBigTiff ? 20 : 12) + (isBigTiff ? 8 : 4);
    for (const TiffEntry& entry : entries) {
        directory.Write(entry.tag);
        directory.Write(entry.type);
        writeOffset(uint64_t(entry.values.size() / TypeBytes(entry.type)));
        if (entry.values.size() <= (isBigTiff ? 8 : 4)) {
            // Short values fill the field from its first byte, and the zeros pad the rest. In
            // little-endian order, narrowing to 32 bits keeps just those first bytes.
            uint64_t value = 0;
            std::memcpy(&value, entry.values.constData(), size_t(entry.values.size()));
            writeOffset(value);
            continue;
        }
        writeOffset(valuesPosition + uint64_t(values.size()));
        values += entry.values;
        // The padding isn't counted in the entry. It keeps offsets even only if the position
        // passed in is even.
        if (values.size() % 2) values += '\0'; // every value begins at an even offset
    }
    writeOffset(0); // no directory follows
    return directory.Bytes() + values;
}
