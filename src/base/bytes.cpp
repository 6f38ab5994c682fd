#include "base/bytes.h"

ByteReader::ByteReader(std::span<const uint8_t> bytes, ByteOrder order) : m_bytes(bytes), m_order(order) {}

ByteReader::ByteReader(const QByteArray& bytes, ByteOrder order)
    : ByteReader({reinterpret_cast<const uint8_t*>(bytes.constData()), size_t(bytes.size())}, order)
{
}

std::span<const uint8_t> ByteReader::Take(size_t count)
{
    if (count > Left()) throw Failure("ids_errordata");
    const auto taken = m_bytes.subspan(m_position, count);
    m_position += count;
    return taken;
}

QString ByteReader::TakeText8(size_t bytes)
{
    const auto field = Take(bytes);
    const auto end = std::ranges::find(field, 0);
    return QString::fromUtf8(reinterpret_cast<const char*>(field.data()), end - field.begin());
}

QString ByteReader::TakeText16(size_t units)
{
    if (units > Left() / 2) throw Failure("ids_errordata");
    QString text;
    const size_t end = m_position + 2 * units;
    for (size_t i = 0; i < units; ++i) {
        const auto unit = Read<char16_t>();
        if (unit == 0) break;
        text += QChar(unit);
    }
    m_position = end;
    return text;
}

void ByteReader::Seek(size_t position)
{
    if (position > m_bytes.size()) throw Failure("ids_errordata");
    m_position = position;
}

void ByteWriter::Append(std::span<const uint8_t> bytes)
{
    m_bytes.append(reinterpret_cast<const char*>(bytes.data()), qsizetype(bytes.size()));
}

void ByteWriter::AppendText8(const QString& text, size_t bytes)
{
    QByteArray field = text.toUtf8();
    if (field.size() >= qsizetype(bytes)) {
        qsizetype end = std::max<qsizetype>(qsizetype(bytes) - 1, 0);
        while (end > 0 && (field[end] & 0xC0) == 0x80) // not inside a character
            --end;
        field.truncate(end);
    }
    m_bytes.append(field.leftJustified(qsizetype(bytes), '\0'));
}

void ByteWriter::AppendText16(const QString& text, size_t units)
{
    qsizetype end = std::min(text.size(), std::max<qsizetype>(qsizetype(units) - 1, 0));
    if (end > 0 && end < text.size() && text[end - 1].isHighSurrogate()) --end;
    for (qsizetype i = 0; i < qsizetype(units); ++i)
        Write(i < end ? text[i].unicode() : char16_t(0));
}
