/*
 * Reads and writes TGA files. Decoding runs one reader through header, name, palette and pixels in
 * that order, so each step must consume exactly its part; the attached blob is found separately,
 * from the footer at the end of the file. Pixels pass through PixelReader, which undoes the RLE,
 * and a store function, which arranges each row for the image. Encoding writes RLE rows from the
 * top down, then the blob, a directory with one entry for it, and the footer.
 */
#include "platform/quandril/codec.h"

#include "base/bytes.h"

#include <cstring>
#include <limits>

namespace {

enum class Content { None = 0, Indexed = 1, Color = 2, Gray = 3 };
// Type 10 is thus RLE with Content::Color, and type 2 the same without RLE.
constexpr uint8_t kIsRle = 8;                                   // in the type, with one of the above
enum : uint8_t { kIsMirrored = 0x10, kIsTopDown = 0x20 };       // in the flags
constexpr QByteArrayView kFooterEnd("TRUEVISION-XFILE.\0", 18); // the last bytes of files with a directory
constexpr size_t kFooterSize = 26;
constexpr uint16_t kBlobTag = 0x4D45; // in the developer directory

struct Header {
    uint8_t nameSize = 0;
    uint8_t paletteKind = 0; // 1 when there is one
    uint8_t type = 0;
    uint16_t firstColor = 0, colors = 0;
    uint8_t colorBits = 0;
    uint16_t width = 0, height = 0;
    uint8_t pixelBits = 0;
    uint8_t flags = 0;

    Content Kind() const { return Content(type & ~kIsRle); }
    bool IsRle() const { return type & kIsRle; }
    // Rounded up, so pixels of 15 bits take 2 bytes like those of 16.
    size_t PixelBytes() const { return size_t(pixelBits + 7) / 8; }
    // The low four flag bits hold the number of alpha bits per pixel.
    bool HasAlpha() const { return flags & 15; }
    bool IsGrayAlpha() const { return Kind() == Content::Gray && pixelBits == 16; }

    // Nothing else tells these files from others.
    bool IsPlausible() const
    {
        const auto isOneOf = [](int bits, std::initializer_list<int> list) {
            return std::ranges::count(list, bits) > 0;
        };
        if (width == 0 || height == 0 || flags & 0xC0 || paletteKind > 1) return false;
        if (Kind() == Content::Color) return isOneOf(pixelBits, {15, 16, 24, 32});
        if (Kind() == Content::Indexed)
            return pixelBits == 8 && paletteKind == 1 && isOneOf(colorBits, {15, 16, 24, 32});
        return Kind() == Content::Gray && isOneOf(pixelBits, {8, 16});
    }
};

// Consumes 18 bytes and leaves the reader at the name. AppendHeader writes the fields in the same
// order, so the two must change together.
Header ReadHeader(ByteReader& reader)
{
    Header header;
    header.nameSize = reader.Read<uint8_t>();
    header.paletteKind = reader.Read<uint8_t>();
    header.type = reader.Read<uint8_t>();
    header.firstColor = reader.Read<uint16_t>();
    header.colors = reader.Read<uint16_t>();
    header.colorBits = reader.Read<uint8_t>();
    // The position of the picture on the screen, two 16-bit numbers that decoding doesn't use.
    reader.Skip(4);
    header.width = reader.Read<uint16_t>();
    header.height = reader.Read<uint16_t>();
    header.pixelBits = reader.Read<uint8_t>();
    header.flags = reader.Read<uint8_t>();
    return header;
}

// A colour in 15 to 32 bits.
RgbQuad ColorFrom(std::span<const uint8_t> bytes)
{
    if (bytes.size() > 2) return {bytes[0], bytes[1], bytes[2]};
    const int color = bytes[0] | bytes[1] << 8;
    // Stretches 5 bits to 8 with rounding: 31 gives 255 and 16 gives (16 * 255 + 15) / 31 = 132.
    // The top bit of the 16 is ignored.
    const auto level = [color](int shift) { return uint8_t(((color >> shift & 31) * 255 + 15) / 31); };
    return {level(0), level(5), level(10)};
}

std::array<RgbQuad, 256> ReadPalette(ByteReader& reader, const Header& header)
{
    std::array<RgbQuad, 256> palette{};
    const size_t size = size_t(header.colorBits + 7) / 8;
    // A palette is read even when the pixels are colours that don't use it, because the pixels
    // begin after it.
    for (size_t i = 0; header.paletteKind == 1 && i < header.colors; ++i) {
        const auto entry = reader.Take(size);
        // Entries past 255 are taken from the reader but dropped: of 10 colours from 250 on, the
        // first 6 are kept.
        if (header.firstColor + i < palette.size()) palette[header.firstColor + i] = ColorFrom(entry);
    }
    return palette;
}

// Gives the pixels one after the other. RLE has run packets and raw packets, each of up to 128 pixels.
class PixelReader {
public:
    PixelReader(ByteReader& reader, const Header& header) : m_reader(reader), m_header(header) {}

    // What is left of a packet stays for the next call, so packets may run across the ends of
    // rows. The size must be a whole number of pixels, or the copies of a repeated pixel would not
    // end where the span does.
    void Read(std::span<uint8_t> pixels)
    {
        while (!pixels.empty()) {
            if (m_left == 0) StartRun(pixels.size());
            const size_t size = std::min(m_left, pixels.size());
            // Raw data comes as one piece of the full size and is copied once; a repeated pixel is
            // copied until the size is filled.
            const auto source = m_equal.empty() ? m_reader.Take(size) : m_equal;
            for (size_t at = 0; at < size; at += source.size())
                std::memcpy(&pixels[at], source.data(), source.size());
            m_left -= size;
            pixels = pixels.subspan(size);
        }
    }

private:
    void StartRun(size_t wanted)
    {
        // Without RLE, the whole request counts as one raw packet and m_equal stays empty.
        m_left = wanted;
        if (!m_header.IsRle()) return;
        const auto head = m_reader.Read<uint8_t>();
        // With 24-bit pixels, a head of 0x83 means 4 pixels or 12 bytes, all equal to the one
        // pixel of 3 bytes that follows. 0x03 also means 12 bytes, but they are all in the file.
        m_left = (head % 128 + 1) * m_header.PixelBytes();
        // For a raw packet, taking 0 bytes also clears the pixel of an earlier run.
        m_equal = m_reader.Take(head & 0x80 ? m_header.PixelBytes() : 0);
    }

    ByteReader& m_reader;
    const Header& m_header;
    size_t m_left = 0;                // bytes of the run
    std::span<const uint8_t> m_equal; // the pixel that it repeats
};

void StoreRow(std::span<const uint8_t> in, const Header& header, uint8_t* out)
{
    const size_t size = header.PixelBytes();
    // Colours of 15 and 16 bits are widened to 24; other pixels keep their size.
    const size_t newSize = size == 2 ? 3 : size;
    if (newSize == size && !(header.flags & kIsMirrored)) {
        std::memcpy(out, in.data(), in.size());
        return;
    }
    for (size_t x = 0; x < header.width; ++x) {
        const auto pixel = in.subspan(x * size, size);
        const size_t place = header.flags & kIsMirrored ? header.width - 1 - x : x;
        const RgbQuad color = size == 2 ? ColorFrom(pixel) : RgbQuad();
        // Copies 3 bytes from blue onwards, which relies on green and red following it in RgbQuad.
        std::memcpy(out + place * newSize, size == 2 ? &color.blue : pixel.data(), newSize);
    }
}

// Pixels of grey and alpha become grey on white.
void StoreGrayAlphaRow(std::span<const uint8_t> in, const Header& header, uint8_t* out)
{
    // Each pixel is a grey byte and an alpha byte. The second counts only when the flags declare
    // alpha bits; otherwise the pixel is opaque.
    for (size_t x = 0; x < header.width; ++x)
        out[x] = OnWhite({.blue = in[2 * x]}, header.HasAlpha() ? in[2 * x + 1] : 255).blue;
    if (header.flags & kIsMirrored) std::reverse(out, out + header.width);
}

PackedDib ReadPicture(ByteReader& reader, const Header& header)
{
    // Grey with alpha must be tested first, since its pixels also have 2 bytes but would otherwise
    // become 24-bit colour.
    PackedDib image(header.width, header.height,
                    header.IsGrayAlpha()       ? 8
                    : header.PixelBytes() == 2 ? 24
                                               : header.pixelBits);
    const auto rows = EditRows<uint8_t>(image);
    PixelReader pixels(reader, header);
    std::vector<uint8_t> row(header.width * header.PixelBytes());
    const auto store = header.IsGrayAlpha() ? StoreGrayAlphaRow : StoreRow;
    for (int y = 0; y < header.height; ++y) {
        pixels.Read(row);
        // Rows are stored from the bottom up unless the flag is set: of 480 rows, the first in the
        // file is then row 479.
        store(row, header, rows[header.flags & kIsTopDown ? y : header.height - 1 - y]);
    }
    if (image.BitCount() != 32) return image;
    return header.HasAlpha() ? BlendOnWhite(image, EmptyAlpha::IsOpaque) : ExpandDibTo24(image);
}

QByteArray TakeBlob(std::span<const uint8_t> bytes)
{
    if (bytes.size() < kFooterSize) return {};
    const auto footer = bytes.last(kFooterSize);
    ByteReader reader(bytes);
    if (!std::ranges::equal(footer.last(size_t(kFooterEnd.size())), SpanOf(kFooterEnd))) return {};
    // The footer is two 32-bit offsets and the 18 bytes of the signature. The first offset, of the
    // extension area, is skipped.
    reader.Seek(bytes.size() - kFooterSize + 4);
    const size_t directory = reader.Read<uint32_t>();
    if (directory == 0) return {};
    reader.Seek(directory);
    for (int left = reader.Read<uint16_t>(); left > 0; --left) {
        const auto tag = reader.Read<uint16_t>();
        const size_t position = reader.Read<uint32_t>(), size = reader.Read<uint32_t>();
        // The entry has been read in full by now, so the reader already stands at the next one.
        if (tag != kBlobTag) continue;
        reader.Seek(position);
        const auto blob = reader.Take(size);
        return CopyOf(blob.data(), blob.size());
    }
    return {};
}

Codec::Decoded Decode(std::span<const uint8_t> bytes, Progress*)
{
    ByteReader reader(bytes);
    const Header header = ReadHeader(reader);
    if (!header.IsPlausible()) ThrowDamaged();
    // Comes before the pixels are allocated. Smaller depths count as 24 bits, to which 15 and 16
    // are widened.
    CheckPictureSize(header.width, header.height, std::max<int>(header.pixelBits, 24));
    reader.Skip(header.nameSize);
    const auto palette = ReadPalette(reader, header);
    PackedDib image = ReadPicture(reader, header);
    if (header.Kind() == Content::Indexed) {
        std::ranges::copy(palette, image.EditPalette().begin());
        // The indices in the pixels aren't shifted by firstColor, so the colours before it count
        // too: 10 colours from 6 on need 16 entries.
        image = ToSmallestIndexed(image, header.firstColor + header.colors);
    }
    // Alpha is reported as a loss because it has been blended on white or dropped by now.
    const bool hasAlpha = header.HasAlpha() || header.IsGrayAlpha() || header.colorBits == 32;
    return {.image = std::move(image),
            .blob = TakeBlob(bytes),
            .losses = {.converted = hasAlpha, .metadata = header.nameSize > 0}};
}

// Packets end with the row. The pixels A A A B C C become 0x82 A, 0x00 B, 0x81 C: three equal, one
// raw, two equal.
template <size_t pixelBytes> void EncodeRleRow(const uint8_t* row, int width, QByteArray& file)
{
    const auto isSame = [row](int a, int b) {
        return std::memcmp(row + a * pixelBytes, row + b * pixelBytes, pixelBytes) == 0;
    };
    for (int x = 0; x < width;) {
        // The head stores the count less one in 7 bits, hence at most 128.
        const int maxCount = std::min(128, width - x);
        int count = 1;
        while (count < maxCount && isSame(x, x + count))
            ++count;
        const bool isRun = count > 1;
        // A raw packet grows until the next pixel begins a run of its own. The last pixel of the
        // row has no successor and joins; testing this first keeps the comparison inside the row.
        while (!isRun && count < maxCount && (x + count + 1 >= width || !isSame(x + count, x + count + 1)))
            ++count;
        file.append(char((isRun ? 0x80 : 0) | (count - 1)));
        file.append(QByteArrayView(row + x * pixelBytes, qsizetype(pixelBytes) * (isRun ? 1 : count)));
        x += count;
    }
}

void AppendHeader(ByteWriter& file, const PackedDib& image, bool isGray)
{
    const bool isIndexed = !isGray && !image.Palette().empty();
    const Content kind = isGray ? Content::Gray : isIndexed ? Content::Indexed : Content::Color;
    file.Write(uint8_t(0));
    file.Write(uint8_t(isIndexed));
    file.Write(uint8_t(uint8_t(kind) | kIsRle));
    file.Write(uint16_t(0));
    file.Write(uint16_t(isIndexed ? image.Palette().size() : 0));
    file.Write(uint8_t(isIndexed ? 24 : 0));
    file.Write(uint32_t(0));
    file.Write(uint16_t(image.Width()));
    file.Write(uint16_t(image.Height()));
    // Must agree with Encode, which turns images with a palette into 8 bits and others into 24.
    file.Write(uint8_t(image.Palette().empty() ? 24 : 8));
    file.Write(uint8_t(kIsTopDown)); // some programs show others upside down
    for (const RgbQuad& color : isIndexed ? image.Palette() : std::span<const RgbQuad>())
        for (const uint8_t level : {color.blue, color.green, color.red})
            file.Write(level);
}

QByteArray Encode(const PackedDib& original, const Codec::Extras& extras, const SaveOptions&)
{
    // The header has 16 bits for each side.
    CheckSides(original, 65535);
    const bool isGray = IsGrayscaleDib(original);
    ByteWriter header;
    AppendHeader(header, original, isGray);
    QByteArray file = ReserveBuffer(int64_t(original.Bytes().size())).append(header.Bytes());
    const PackedDib image = original.Palette().empty() ? ExpandDibTo24(original) : ToIndexed8(original);
    for (int y = 0; y < image.Height(); ++y)
        (image.BitCount() == 8 ? EncodeRleRow<1> : EncodeRleRow<3>)(image.Row(y), image.Width(), file);

    // Noted before the blob is appended, because the directory needs its offset.
    const qsizetype blob = file.size();
    file.append(extras.blob);
    // Offsets in the directory and the footer have 32 bits.
    if (file.size() > std::numeric_limits<uint32_t>::max()) throw Failure("ids_toobigforformat");
    ByteWriter end;
    if (!extras.blob.isEmpty()) {
        end.Write(uint16_t(1));
        end.Write(kBlobTag);
        end.Write(uint32_t(blob));
        end.Write(uint32_t(extras.blob.size()));
    }
    end.Write(uint32_t(0));
    // The directory begins where the file ends so far, as end is appended only afterwards. 0
    // stands for no directory, and TakeBlob then gives nothing.
    end.Write(uint32_t(extras.blob.isEmpty() ? 0 : file.size()));
    end.Append(SpanOf(kFooterEnd));
    return file.append(end.Bytes());
}

bool Matches(std::span<const uint8_t> bytes)
{
    ByteReader reader(bytes);
    // The size is tested first, so that the 18 bytes of the header are there to be read.
    return bytes.size() > 18 && ReadHeader(reader).IsPlausible();
}

} // namespace

const Codec TgaCodec = {Matches, Decode, Encode};
