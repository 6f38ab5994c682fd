#include "platform/quandril/codec.h"

#include "base/bytes.h"
#include "platform/quandril/commonpalette.h"

#include <cstring>

namespace {

enum : uint8_t { kExtension = 0x21, kImage = 0x2C, kEnd = 0x3B }; // blocks
enum : uint8_t { kGraphicControl = 0xF9, kApplication = 0xFF };   // extensions
enum : uint8_t { kHasPalette = 0x80, kIsInterlaced = 0x40, kHasTransparent = 1 };
constexpr QByteArrayView kBlobName("OrvalenMeas");
constexpr int kMostCodes = 4096;
constexpr int kMostCodeBits = 12;

// Data comes in pieces of up to 255 bytes, ended by an empty one.
QByteArray ReadPieces(ByteReader& reader)
{
    QByteArray data;
    while (const size_t size = reader.Read<uint8_t>()) {
        const auto piece = reader.Take(size);
        data.append(QByteArrayView(piece));
    }
    return data;
}

void AppendPieces(QByteArray& file, const QByteArray& data)
{
    for (qsizetype at = 0; at < data.size(); at += 255) {
        const auto piece = QByteArrayView(data).sliced(at).first(std::min<qsizetype>(255, data.size() - at));
        file.append(char(piece.size())).append(piece);
    }
    file.append('\0');
}

struct Palette {
    int used = 0;
    std::array<RgbQuad, 256> colors{};
};

// The lowest three bits of the flags say how many colours follow.
Palette ReadPalette(ByteReader& reader, uint8_t flags)
{
    Palette palette;
    if (!(flags & kHasPalette)) return palette;
    palette.used = 2 << (flags & 7);
    for (int i = 0; i < palette.used; ++i) {
        const auto color = reader.Take(3);
        palette.colors[size_t(i)] = {color[2], color[1], color[0]};
    }
    return palette;
}

// Codes of growing width, lowest bits first.
class CodeReader {
public:
    explicit CodeReader(const QByteArray& data) : m_data(SpanOf(data)) {}

    int Next(int width)
    {
        while (m_bits < width) {
            if (m_position == m_data.size()) ThrowDamaged();
            m_pending |= uint32_t(m_data[m_position++]) << m_bits;
            m_bits += 8;
        }
        const int code = int(m_pending & ((1u << width) - 1));
        m_pending >>= width;
        m_bits -= width;
        return code;
    }

private:
    std::span<const uint8_t> m_data;
    size_t m_position = 0;
    uint32_t m_pending = 0;
    int m_bits = 0;
};

// Each code stands for a string of pixels, and each string has appeared in the picture before: so it is enough to
// know where.
void Unpack(const QByteArray& data, int firstWidth, std::span<uint8_t> pixels)
{
    struct Place {
        size_t start = 0, length = 0;
    };
    const int clear = 1 << firstWidth;
    std::array<Place, kMostCodes> places;
    CodeReader codes(data);
    Place previous;
    int next = clear + 2, width = firstWidth + 1;
    for (size_t done = 0; done < pixels.size();) {
        const int code = codes.Next(width);
        if (code == clear + 1) ThrowDamaged(); // the end, too early
        if (code == clear) {
            previous = {};
            next = clear + 2;
            width = firstWidth + 1;
            continue;
        }
        if (previous.length > 0 && next < kMostCodes) {
            places[size_t(next++)] = {previous.start, previous.length + 1};
            if (next == 1 << width && width < kMostCodeBits) ++width;
        }
        if (code >= next) ThrowDamaged();
        const size_t start = done;
        if (code < clear) {
            pixels[done++] = uint8_t(code);
        } else {
            const Place place = places[size_t(code)];
            for (size_t i = 0; i < place.length && done < pixels.size(); ++i) // may run into what it writes
                pixels[done++] = pixels[place.start + i];
        }
        previous = {start, done - start};
    }
}

// The picture's rows in the order in which a file has them.
std::vector<int> RowOrder(int height, bool isInterlaced)
{
    struct Pass {
        int first, step;
    };
    const std::vector<Pass> passes =
        isInterlaced ? std::vector<Pass>{{0, 8}, {4, 8}, {2, 4}, {1, 2}} : std::vector<Pass>{{0, 1}};
    std::vector<int> order;
    for (const Pass& pass : passes)
        for (int y = pass.first; y < height; y += pass.step)
            order.push_back(y);
    return order;
}

struct Screen {
    int width = 0, height = 0;
    Palette palette;
    int transparent = -1;
};

// The first picture may cover only a part of the screen. The rest of it is transparent, so white.
PackedDib ReadImage(ByteReader& reader, const Screen& screen)
{
    const int left = reader.Read<uint16_t>(), top = reader.Read<uint16_t>();
    const int width = reader.Read<uint16_t>(), height = reader.Read<uint16_t>();
    const auto flags = reader.Read<uint8_t>();
    Palette palette = flags & kHasPalette ? ReadPalette(reader, flags) : screen.palette;
    const int firstWidth = reader.Read<uint8_t>();
    if (firstWidth < 1 || firstWidth > 8 || palette.used == 0) ThrowDamaged();
    const int fullWidth = std::max(screen.width, left + width), fullHeight = std::max(screen.height, top + height);
    CheckPictureSize(width, height, 8);
    CheckPictureSize(fullWidth, fullHeight, 16); // twice, while it is read
    CheckPixelsPerByte(fullWidth, fullHeight, reader.Left());

    const QByteArray data = ReadPieces(reader);
    const size_t count = size_t(width) * size_t(height);
    const auto pixels = std::make_unique_for_overwrite<uint8_t[]>(count);
    Unpack(data, firstWidth, {pixels.get(), count});

    int empty = screen.transparent;
    const bool isPart = width < fullWidth || height < fullHeight;
    if (isPart && empty < 0 && palette.used < 256) empty = palette.used++;
    if (empty >= 0) palette.colors[size_t(empty)] = {255, 255, 255};
    PackedDib image(fullWidth, fullHeight, 8);
    std::ranges::copy(palette.colors, image.EditPalette().begin());
    const TopRows rows(image);
    for (int y = 0; y < fullHeight && isPart; ++y)
        std::memset(rows[y], std::max(empty, 0), size_t(fullWidth));
    const uint8_t* in = pixels.get();
    for (const int y : RowOrder(height, flags & kIsInterlaced)) {
        std::memcpy(rows[top + y] + left, in, size_t(width));
        in += width;
    }
    return ToSmallestIndexed(image, palette.used);
}

void ReadExtension(ByteReader& reader, Screen& screen, QByteArray& blob)
{
    const auto kind = reader.Read<uint8_t>();
    const QByteArray data = ReadPieces(reader);
    if (kind == kGraphicControl && data.size() >= 4 && data[0] & kHasTransparent) screen.transparent = uint8_t(data[3]);
    if (kind == kApplication && data.startsWith(kBlobName)) blob = data.sliced(kBlobName.size());
}

Codec::Decoded Decode(std::span<const uint8_t> bytes, Progress*)
{
    ByteReader reader(bytes);
    reader.Seek(6);
    Screen screen;
    screen.width = reader.Read<uint16_t>();
    screen.height = reader.Read<uint16_t>();
    const auto flags = reader.Read<uint8_t>();
    reader.Skip(2);
    screen.palette = ReadPalette(reader, flags);
    QByteArray blob;
    for (;;) {
        const auto block = reader.Read<uint8_t>();
        if (block == kImage) return {ReadImage(reader, screen), {}, std::move(blob)};
        if (block != kExtension) ThrowDamaged();
        ReadExtension(reader, screen, blob);
    }
}

class CodeWriter {
public:
    void Write(int code, int width)
    {
        m_pending |= uint32_t(code) << m_bits;
        for (m_bits += width; m_bits >= 8; m_bits -= 8, m_pending >>= 8)
            m_data.append(char(m_pending));
    }
    QByteArray Finish()
    {
        if (m_bits > 0) m_data.append(char(m_pending));
        return std::move(m_data);
    }

private:
    QByteArray m_data;
    uint32_t m_pending = 0;
    int m_bits = 0;
};

// The strings that have a code: each is one with a code, longer by a pixel.
class CodeTable {
public:
    CodeTable() { Clear(); }
    void Clear() { m_keys.fill(kFree); }

    // The code of the longer string. Where it has none yet, it gets the new one, and the result is -1.
    int FindOrAdd(int code, uint8_t pixel, int newCode)
    {
        const uint32_t key = uint32_t(code) << 8 | pixel;
        uint32_t slot = key * 2654435761u >> (32 - kSlotBits);
        while (m_keys[slot] != key && m_keys[slot] != kFree)
            slot = (slot + 1) % kSlots;
        if (m_keys[slot] == key) return m_codes[slot];
        m_keys[slot] = key;
        m_codes[slot] = uint16_t(newCode);
        return -1;
    }

private:
    static constexpr int kSlotBits = 14;
    static constexpr uint32_t kSlots = 1 << kSlotBits;
    static constexpr uint32_t kFree = UINT32_MAX;
    std::array<uint32_t, kSlots> m_keys;
    std::array<uint16_t, kSlots> m_codes;
};

QByteArray Pack(const PackedDib& image, int firstWidth)
{
    const int clear = 1 << firstWidth;
    int next = clear + 2, width = firstWidth + 1;
    CodeWriter codes;
    CodeTable table;
    const auto write = [&](int code) {
        codes.Write(code, width);
        if (++next > 1 << width && width < kMostCodeBits) ++width;
    };
    codes.Write(clear, width);
    int current = image.Row(0)[0];
    for (int y = 0; y < image.Height(); ++y) {
        const uint8_t* row = image.Row(y);
        for (int x = y == 0; x < image.Width(); ++x) {
            const int longer = table.FindOrAdd(current, row[x], next);
            if (longer >= 0) {
                current = longer;
                continue;
            }
            write(current);
            current = row[x];
            if (next < kMostCodes) continue;
            codes.Write(clear, width);
            table.Clear();
            next = clear + 2;
            width = firstWidth + 1;
        }
    }
    write(current);
    codes.Write(clear + 1, width);
    return codes.Finish();
}

QByteArray Encode(const PackedDib& original, const Codec::Extras& extras, const SaveOptions&)
{
    CheckSides(original, 65535);
    const PackedDib image = original.Palette().empty() ? ToCommonPalette(ToBgr24(original)) : original;
    ByteWriter start;
    start.Append(SpanOf("GIF89a"));
    start.Write(uint16_t(image.Width()));
    start.Write(uint16_t(image.Height()));
    start.Write(uint8_t(kHasPalette | 7 << 4 | (image.BitCount() - 1)));
    start.Write(uint16_t(0));
    for (const RgbQuad& color : image.Palette())
        for (const uint8_t level : {color.red, color.green, color.blue})
            start.Write(level);

    QByteArray file = start.Bytes();
    if (!extras.blob.isEmpty()) {
        file.append(char(kExtension)).append(char(kApplication)).append(char(kBlobName.size())).append(kBlobName);
        AppendPieces(file, extras.blob);
    }
    const int firstWidth = std::max(image.BitCount(), 2);
    ByteWriter frame;
    frame.Write(kImage);
    for (const int number : {0, 0, image.Width(), image.Height()})
        frame.Write(uint16_t(number));
    frame.Write(uint8_t(0));
    frame.Write(uint8_t(firstWidth));
    file.append(frame.Bytes());
    AppendPieces(file, Pack(ToIndexed8(image), firstWidth));
    return file.append(char(kEnd));
}

bool Matches(std::span<const uint8_t> bytes)
{
    return bytes.size() > 13 &&
           (std::memcmp(bytes.data(), "GIF87a", 6) == 0 || std::memcmp(bytes.data(), "GIF89a", 6) == 0);
}

} // namespace

const Codec GifCodec = {Matches, Decode, Encode};
