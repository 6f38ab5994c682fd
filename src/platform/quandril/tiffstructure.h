#pragma once

#include "base/bytes.h"

#include <QByteArray>
#include <QString>
#include <utility>
#include <vector>

// Tagged entries in directories (IFDs): what TIFF files and EXIF blocks consist of.

enum class TiffType : uint16_t {
    Byte = 1,
    Ascii = 2,
    Short = 3,
    Long = 4,
    Rational = 5,
    Undefined = 7,
    SignedRational = 10,
    Long8 = 16,
    Ifd8 = 18
};

struct TiffEntry {
    uint16_t tag = 0;
    TiffType type = TiffType::Undefined;
    QByteArray values; // in the byte order of their structure
};

// Entries for structures in this machine's byte order.
template <class T> TiffEntry TiffNumbers(uint16_t tag, TiffType type, const std::vector<T>& numbers)
{
    return {tag, type,
            QByteArray(reinterpret_cast<const char*>(numbers.data()), qsizetype(numbers.size() * sizeof(T)))};
}
inline TiffEntry TiffShorts(uint16_t tag, const std::vector<uint16_t>& numbers)
{
    return TiffNumbers(tag, TiffType::Short, numbers);
}
inline TiffEntry TiffLongs(uint16_t tag, const std::vector<uint32_t>& numbers)
{
    return TiffNumbers(tag, TiffType::Long, numbers);
}
inline TiffEntry TiffRationals(uint16_t tag, const std::vector<uint32_t>& rationals) // numerator, denominator, ...
{
    return TiffNumbers(tag, TiffType::Rational, rationals);
}
inline TiffEntry TiffText(uint16_t tag, const QString& text)
{
    return {tag, TiffType::Ascii, text.toUtf8() + '\0'};
}

// The entries of one directory. A missing or unsuitable one reads as nothing: zero or empty.
struct TiffDirectory {
    std::vector<TiffEntry> entries;
    ByteOrder order = ByteOrder::Little;

    QByteArray Bytes(uint16_t tag) const;
    QString Text(uint16_t tag) const;
    double Number(uint16_t tag, int index = 0) const;
    std::pair<uint32_t, uint32_t> Rational(uint16_t tag, int index = 0) const;
};

// Reads the directories of an untrusted block: entries that lie outside or are invalid are skipped. The entries refer
// to the block, which must outlive them.
class TiffStructure {
public:
    explicit TiffStructure(const QByteArray& block);
    uint64_t FirstOffset() const { return m_first; }
    TiffDirectory First() const { return At(m_first); }
    TiffDirectory At(uint64_t offset) const;

private:
    QByteArray m_block;
    ByteOrder m_order = ByteOrder::Little;
    bool m_isBigTiff = false; // for files beyond 4 GB: offsets and counts of 64 bits
    uint64_t m_first = 0;
};

// A directory as it stands at a position of a little-endian file, with its values behind it.
QByteArray WriteTiffDirectory(std::vector<TiffEntry> entries, uint64_t position, bool isBigTiff = false);
