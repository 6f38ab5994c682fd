#pragma once

#include "base/failure.h"

#include <QByteArray>
#include <algorithm>
#include <cstdint>
#include <cstring>
#include <span>
#include <type_traits>

enum class ByteOrder { Little, Big };

// Reads the fields of a binary file in order. Nothing is read behind the end: a file that is too short or asks for
// more than it holds throws a Failure with the key "ids_errordata".
class ByteReader {
public:
    explicit ByteReader(std::span<const uint8_t> bytes, ByteOrder order = ByteOrder::Little);
    explicit ByteReader(const QByteArray& bytes, ByteOrder order = ByteOrder::Little);

    template <class T> T Read() // a number or an enumeration
    {
        static_assert(std::is_arithmetic_v<T> || std::is_enum_v<T>);
        uint8_t raw[sizeof(T)];
        std::memcpy(raw, Take(sizeof(T)).data(), sizeof(T));
        if (m_order == ByteOrder::Big) std::reverse(raw, raw + sizeof(T));
        T value;
        std::memcpy(&value, raw, sizeof(T));
        return value;
    }

    std::span<const uint8_t> Take(size_t count); // the next bytes, not copied
    QString TakeText8(size_t bytes);             // a field of fixed size: UTF-8 up to its first zero
    QString TakeText16(size_t units);            // likewise in UTF-16

    void Seek(size_t position);
    void Skip(size_t count) { Take(count); }
    size_t Position() const { return m_position; }
    size_t Left() const { return m_bytes.size() - m_position; }

private:
    std::span<const uint8_t> m_bytes;
    size_t m_position = 0;
    ByteOrder m_order;
};

// Builds a binary file field by field.
class ByteWriter {
public:
    explicit ByteWriter(ByteOrder order = ByteOrder::Little) : m_order(order) {}

    template <class T> void Write(T value)
    {
        static_assert(std::is_arithmetic_v<T> || std::is_enum_v<T>);
        char raw[sizeof(T)];
        std::memcpy(raw, &value, sizeof(T));
        if (m_order == ByteOrder::Big) std::reverse(raw, raw + sizeof(T));
        m_bytes.append(raw, sizeof(T));
    }

    void Append(std::span<const uint8_t> bytes);
    void AppendText8(const QString& text, size_t bytes); // cut at a whole character, always ends with a zero
    void AppendText16(const QString& text, size_t units);
    void AppendZeros(size_t count) { m_bytes.append(qsizetype(count), '\0'); }

    // Overwrites a number written earlier, such as a length known only at the end.
    template <class T> void Patch(size_t position, T value)
    {
        ByteWriter part(m_order);
        part.Write(value);
        m_bytes.replace(qsizetype(position), sizeof(T), part.Bytes());
    }

    const QByteArray& Bytes() const { return m_bytes; }
    size_t Size() const { return size_t(m_bytes.size()); }

private:
    QByteArray m_bytes;
    ByteOrder m_order;
};
