/*
 * Turns the bytes of a sound file into a damaged copy. Mutated judges whether they are text, then
 * applies up to eight changes drawn from tables of small functions, which work on one Mutation
 * holding the bytes and the random numbers. Every choice comes from that generator, so equal bytes
 * and an equal seed give equal damage, and an added draw or table entry changes what a seed leads
 * to.
 */
#include "mutator.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <random>

namespace {

struct Mutation {
    QByteArray bytes; // not empty
    std::mt19937 random;

    // The limit must be above 0. A plain remainder gives the same numbers with any standard
    // library, which the standard distributions don't promise.
    qsizetype Below(qsizetype limit) { return qsizetype(random() % size_t(limit)); }
    template <class Item, size_t count> Item OneOf(const Item (&items)[count]) { return items[Below(count)]; }

    // Headers stand at the beginning or at the end: damage there is the worst.
    qsizetype Place()
    {
        const qsizetype place = Below(std::min(OneOf<qsizetype>({64, 512, 4096, INT_MAX, INT_MAX}), bytes.size()));
        // One place in four is mirrored to the end: in 1000 bytes, 10 becomes 989.
        return Below(4) ? place : bytes.size() - 1 - place;
    }
    char& Byte() { return bytes.data()[Place()]; }

    template <class Number> void Put(Number number)
    {
        QByteArray field(reinterpret_cast<const char*>(&number), sizeof number);
        if (Below(3) == 0) std::ranges::reverse(field);
        const qsizetype alignment = OneOf({1, 2, 4}), place = Place() / alignment * alignment;
        // The place is rounded down, such as 13 to 12 at an alignment of 4. At the end the file
        // can grow: 8 bytes put at 8 into 10 bytes make 16.
        bytes.replace(place, field.size(), field);
    }

    // Place and length of a few bytes; of a few whole lines or XML tags.
    std::pair<qsizetype, qsizetype> Run() { return {Place(), 1 + Below(OneOf({4, 64, 1024}))}; }
    std::pair<qsizetype, qsizetype> Items()
    {
        const char mark = bytes.count('<') > bytes.count('\n') ? '<' : '\n';
        // A part begins at its mark and ends before a later one, or at the end of the bytes. Ahead
        // of the first mark lastIndexOf gives -1, which becomes 0.
        const qsizetype first = std::max<qsizetype>(0, bytes.lastIndexOf(mark, Below(bytes.size())));
        qsizetype end = first;
        for (qsizetype count = OneOf({1, 1, 2, 2, 4, 12}); count > 0 && end >= 0; --count)
            end = bytes.indexOf(mark, end + 1);
        return {first, (end < 0 ? bytes.size() : end) - first};
    }
    void Remove(std::pair<qsizetype, qsizetype> part) { bytes.remove(part.first, part.second); }
    void Repeat(std::pair<qsizetype, qsizetype> part)
    {
        const QByteArray piece = bytes.mid(part.first, part.second);
        // One time in 16 the copies fill up to 100,000 bytes: a piece of 99 bytes is repeated 1000
        // times. The added 1 keeps an empty piece from dividing by zero.
        bytes.insert(part.first, piece.repeated(Below(16) ? 1 + Below(3) : 100'000 / (piece.size() + 1)));
    }
};

void PutOddInteger(Mutation& m)
{
    const auto number = uint64_t(
        m.OneOf<int64_t>({0,     1,     2,     3,       8,       16,      33,        255,       256, 4096, 32767,
                          32768, 65535, 65536, 1 << 24, 1 << 27, 1 << 30, INT32_MAX, INT32_MIN, -1,  -2,   INT64_MAX}));
    const int size = m.OneOf({2, 4, 4, 8});
    // The casts keep the low bytes: in two bytes -1 becomes 65535, and 65536 becomes 0.
    size == 2 ? m.Put(uint16_t(number)) : size == 4 ? m.Put(uint32_t(number)) : m.Put(number);
}

// Blanks before it make room, so that fields of a fixed width stay where they are.
void WriteOddNumber(Mutation& m)
{
    constexpr char kDigits[] = "0123456789";
    const char* text = m.bytes.constData();
    const char* found = std::find_first_of(text + m.Below(m.bytes.size()), m.bytes.cend(), kDigits, kDigits + 10);
    // If no digit follows, found is the end, where the zero byte behind the data stops strspn at
    // once, and the number is appended.
    qsizetype first = found - text, length = qsizetype(std::strspn(found, "0123456789."));
    const QByteArray number = m.OneOf({"0",       "1",          "2",           "3",          "-1",
                                       "-32",     "64",         "255",         "1000",       "65536",
                                       "1000000", "2147483647", "-2147483648", "4294967295", "9223372036854775807",
                                       "1e-9",    "1e15",       "1e308",       "-1e308",     "1e-320",
                                       "nan",     "inf"});
    // One blank is kept as a separator. With four blanks before a 7, the number 1000 takes three
    // of them and the width stays the same.
    for (; length < number.size() && first > 1 && text[first - 1] == ' ' && text[first - 2] == ' '; ++length)
        --first;
    m.bytes.replace(first, length, first > 0 && text[first - 1] == ' ' ? number.rightJustified(length) : number);
}

using Mutate = void (*)(Mutation&);
constexpr Mutate kOfBinaries[] = {
    [](Mutation& m) { m.Byte() = char(m.random()); },
    [](Mutation& m) { m.Byte() ^= char(1 << m.Below(8)); },
    [](Mutation& m) { m.Byte() += char(m.Below(9) - 4); },
    [](Mutation& m) {
        m.Byte() = char(m.OneOf({0, 1, 127, 128, 255}));
    },
    PutOddInteger,
    PutOddInteger,
    WriteOddNumber,
    [](Mutation& m) {
        m.Put(m.OneOf<double>({NAN, INFINITY, -1, 1e308, 1e15, 1e-15, 1e-320}));
    },
};
constexpr Mutate kOfSizes[] = {
    [](Mutation& m) { m.bytes.truncate(m.Place()); },
    [](Mutation& m) { m.Remove(m.Run()); },
    [](Mutation& m) { m.Repeat(m.Run()); },
};
constexpr Mutate kOfTexts[] = {
    WriteOddNumber,
    WriteOddNumber,
    WriteOddNumber,
    [](Mutation& m) { m.Remove(m.Items()); },
    [](Mutation& m) { m.Repeat(m.Items()); },
    [](Mutation& m) {
        const auto [from, length] = m.Items();
        const QByteArray piece = m.bytes.mid(from, length);
        m.bytes.insert(m.Items().first, piece);
    },
};

} // namespace

QByteArray Mutated(QByteArray bytes, uint32_t seed)
{
    const bool isText = std::ranges::count_if(bytes, [](char c) { return c >= ' ' && c <= '~'; }) > bytes.size() * 0.7;
    Mutation m{std::move(bytes), std::mt19937(seed)};
    // A change can leave nothing, and Below can't take 0, so the loop stops at empty bytes.
    for (int changes = m.OneOf({1, 1, 2, 2, 3, 4, 8}); changes > 0 && !m.bytes.isEmpty(); --changes) {
        // For a text, 3 of 4 changes come from the text table. Of the rest, 7 of 8 come from the
        // table for binaries and 1 from that for sizes.
        const Mutate mutate = isText && m.Below(4) ? m.OneOf(kOfTexts)
                              : m.Below(8)         ? m.OneOf(kOfBinaries)
                                                   : m.OneOf(kOfSizes);
        mutate(m);
    }
    return m.bytes;
}
