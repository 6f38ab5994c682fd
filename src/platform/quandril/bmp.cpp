/*
 * Reads and writes bitmaps, both as files and as packed DIBs without a file header. Decoding turns
 * the header into a Header, whose offsets, masks and palette steer everything after it: plain rows
 * are copied, 16 and 32 bits go through their masks, and RLE is unpacked by a decoder of its own.
 * The size is checked before a picture is allocated. Encoding writes the picture's memory block
 * behind a file header, uncompressed, and may append a blob that decoding finds again behind the
 * pixels.
 */
#include "platform/quandril/codec.h"

#include "platform/quandril/bitfields.h"

#include <bit>
#include <cstring>
#include <limits>

namespace {

constexpr size_t kFileHeader = 14;

// The measurements lie behind the pixels, where other programs don't look: this name, their size, the bytes.
constexpr QByteArrayView kBlobName("Orvalen\0", 8);
// Eight bytes of name and four of size.
constexpr size_t kBlobHeader = 12;

enum class Compression : uint32_t {
    None = 0,
    Rle8 = 1,
    Rle4 = 2,
    BitFields = 3,
    Jpeg = 4,
    Png = 5,
    AlphaBitFields = 6
};

// Widths and heights are 64 bits wide, so that products and the negation of the lowest 32-bit
// height don't overflow. The masks stay zero unless the picture has 16 or 32 bits, and Decode
// relies on that when it works out the losses.
struct Header {
    int64_t width = 0, height = 0;
    bool isTopDown = false;
    int bitCount = 0;
    Compression compression = Compression::None;
    int32_t xPelsPerMeter = 0, yPelsPerMeter = 0;
    size_t start = 0;  // of the info header: a DIB may lack the file header
    size_t pixels = 0; // their position in the file
    std::vector<RgbQuad> palette;
    BitFields fields{};

    // Rows are padded to a multiple of four bytes: 5 pixels of 24 bits are 120 bits, so 16 bytes.
    size_t Stride() const { return size_t((width * bitCount + 31) / 32 * 4); }
};

// The file's count of colours isn't relied on: reading stops at what the bit count allows and at
// the start of the pixels. With 8 bits, a count of 0 and 64 bytes up to the pixels, 16 entries of
// 4 bytes are read, not 256. A packed DIB has no known pixel position yet, so that limit falls
// away.
void ReadPalette(ByteReader& reader, Header& header, size_t entryBytes, size_t used)
{
    const size_t maximum = size_t(1) << header.bitCount;
    const size_t available =
        header.pixels > reader.Position() ? (header.pixels - reader.Position()) / entryBytes : maximum;
    for (size_t i = 0; i < std::min({used ? used : maximum, maximum, available}); ++i) {
        const auto entry = reader.Take(entryBytes);
        header.palette.push_back({entry[0], entry[1], entry[2]});
    }
}

BitFields ReadBitFields(ByteReader& reader, const Header& header, bool hasAlpha)
{
    // Without masks in the file the layout is fixed: 8 bits for each colour in 32, 5 bits for each
    // in 16. The reader isn't moved then.
    if (header.compression == Compression::None)
        return header.bitCount == 32 ? BitFields{0xFF0000, 0xFF00, 0xFF} : BitFields{0x7C00, 0x3E0, 0x1F};
    if (header.compression != Compression::BitFields && header.compression != Compression::AlphaBitFields)
        ThrowDamaged();
    reader.Seek(header.start + sizeof(BitmapInfoHeader)); // behind a short header, inside a long one
    return BitFields::Read(reader, hasAlpha);
}

bool HasFileHeader(std::span<const uint8_t> bytes)
{
    return ViewOf(bytes).startsWith("BM");
}

// A packed DIB is known by the size of its header and its one plane.
bool IsPackedDib(std::span<const uint8_t> bytes)
{
    constexpr uint32_t kCoreSize = 12, kSizes[] = {kCoreSize, 40, 52, 56, 108, 124};
    ByteReader reader(bytes);
    const auto size = reader.Read<uint32_t>();
    // Skips width and height, which take two bytes each in the short header and four each in the
    // others, to reach the planes.
    reader.Skip(size == kCoreSize ? 4 : 8);
    return std::ranges::count(kSizes, size) > 0 && reader.Read<uint16_t>() == 1;
}

Header ReadHeader(std::span<const uint8_t> bytes)
{
    ByteReader reader(bytes);
    Header header;
    if (HasFileHeader(bytes)) {
        header.start = kFileHeader;
        // The position of the pixels stands at offset 10. Reading it leaves the reader at 14,
        // where the info header begins, just as a packed DIB begins at 0.
        reader.Seek(10);
        header.pixels = reader.Read<uint32_t>();
    }
    const size_t size = reader.Read<uint32_t>();
    const bool isCore = size == 12;
    // The fields up to the bit count take 16 bytes in the long form.
    if (!isCore && size < 16) ThrowDamaged();
    header.width = isCore ? reader.Read<uint16_t>() : reader.Read<int32_t>();
    header.height = isCore ? reader.Read<uint16_t>() : reader.Read<int32_t>();
    // A negative height means that the first row in the file is the top one.
    header.isTopDown = header.height < 0;
    header.height = std::abs(header.height);
    reader.Skip(2);
    header.bitCount = reader.Read<uint16_t>();
    size_t usedColors = 0;
    // A shorter header keeps the defaults: no compression, no resolution and a full palette.
    if (size >= sizeof(BitmapInfoHeader)) {
        header.compression = reader.Read<Compression>();
        reader.Skip(4);
        header.xPelsPerMeter = reader.Read<int32_t>();
        header.yPelsPerMeter = reader.Read<int32_t>();
        usedColors = reader.Read<uint32_t>();
    }
    // From 56 bytes on, the header has room for a fourth mask, the alpha.
    if (header.bitCount == 16 || header.bitCount == 32)
        header.fields = ReadBitFields(reader, header, size >= 56 || header.compression == Compression::AlphaBitFields);
    // Masks behind a 40-byte header have already taken the reader past its end, while a longer
    // header still has fields to skip. The palette begins at whichever position is further on.
    reader.Seek(std::max(reader.Position(), header.start + size));
    if (header.bitCount <= 8) ReadPalette(reader, header, isCore ? 3 : 4, usedColors);
    // In a packed DIB the pixels follow the palette directly. Above 8 bits the palette isn't read,
    // but a file may still carry one, which has to be stepped over.
    if (header.start == 0) header.pixels = reader.Position() + (header.bitCount > 8 ? 4 * usedColors : 0);
    return header;
}

// Rows of the file, in its own order, into a picture of the same bit count.
template <class StoreRow>
PackedDib ReadRows(std::span<const uint8_t> bytes, const Header& header, int bitCount, StoreRow store)
{
    // The stride includes the padding, the used bytes don't: 16 and 15 for 5 pixels of 24 bits.
    const size_t stride = header.Stride(), used = size_t((header.width * header.bitCount + 7) / 8);
    const size_t last = stride * size_t(header.height - 1); // many writers leave out the padding of the last row
    // The first test keeps the subtraction in the second from wrapping around.
    if (header.pixels > bytes.size() || last + used > bytes.size() - header.pixels) ThrowDamaged();
    PackedDib image(int(header.width), int(header.height), bitCount);
    const auto rows = EditRows<uint8_t>(image);
    // In a bottom-up file of 3 rows, the first one goes to row 2.
    for (int64_t i = 0; i < header.height; ++i)
        store(bytes.subspan(header.pixels + size_t(i) * stride, used),
              rows[header.isTopDown ? i : header.height - 1 - i]);
    return image;
}

void CopyRow(std::span<const uint8_t> in, uint8_t* out)
{
    std::memcpy(out, in.data(), in.size());
}

// Colour in 16 or 32 bits.
PackedDib ReadPacked(std::span<const uint8_t> bytes, const Header& header)
{
    const BitFields& fields = header.fields;
    const bool isUsual =
        header.bitCount == 32 && fields.red == 0xFF0000 && fields.green == 0xFF00 && fields.blue == 0xFF;
    // These bytes already stand as blue, green, red and a filler, so the rows can be copied and
    // the filler dropped without working on each pixel.
    if (isUsual && fields.alpha == 0) return ExpandDibTo24(ReadRows(bytes, header, 32, CopyRow));
    const size_t pixelBytes = size_t(header.bitCount) / 8;
    const PackedDib image = ReadRows(bytes, header, 32, [&](std::span<const uint8_t> in, uint8_t* out) {
        for (size_t at = 0; at < in.size(); at += pixelBytes, out += 4) {
            // A 16-bit pixel fills only the lower two bytes, so the rest must be zero.
            uint32_t pixel = 0;
            std::memcpy(&pixel, &in[at], pixelBytes);
            const RgbQuad color = fields.ColorOf(pixel);
            std::memcpy(out, &color, sizeof(color));
        }
    });
    // Some files declare an alpha mask but leave the alpha at zero throughout; they count as
    // opaque. Without a mask ColorOf gives 255, which leaves the colours as they are.
    return BlendOnWhite(image, EmptyAlpha::IsOpaque);
}

// RLE4 and RLE8. Pixels that the file skips have the first colour.
class RleDecoder {
public:
    // Decodes into one byte per pixel, for RLE4 too, so that runs may begin and end at odd pixels.
    // Read packs the result to 4 bits at the end.
    RleDecoder(std::span<const uint8_t> bytes, const Header& header)
        : m_reader(bytes), m_isRle4(header.compression == Compression::Rle4), m_isTopDown(header.isTopDown),
          m_image(int(header.width), int(header.height), 8), m_rows(EditRows<uint8_t>(m_image))
    {
        m_reader.Seek(header.pixels);
    }

    PackedDib Read()
    {
        while (ReadStep()) {
        }
        // Clears the rows that the file never reached.
        Reach(m_image.Height());
        return m_isRle4 ? ToSmallestIndexed(m_image, 16) : m_image;
    }

private:
    // A step is two bytes. A count above zero repeats the value; in RLE4 its two halves alternate,
    // so 05 12 gives 1 2 1 2 1. A count of zero makes the value a command, or from 3 on the number
    // of single pixels that follow. Returns false at the end of the picture.
    bool ReadStep()
    {
        if (m_reader.Left() == 0 && m_y >= m_image.Height() - 1) return false; // some writers leave out the end mark
        const int count = m_reader.Read<uint8_t>();
        const auto value = m_reader.Read<uint8_t>();
        if (count > 0) {
            const uint8_t pair[2] = {uint8_t(m_isRle4 ? value >> 4 : value), uint8_t(m_isRle4 ? value & 15 : value)};
            for (int i = 0; i < count; ++i)
                Put(pair[i % 2]);
        } else if (value == 0) { // the next row
            m_x = 0;
            ++m_y;
        } else if (value == 1) { // the end
            return false;
        } else if (value == 2) { // a jump
            // A jump only goes right and down. It may leave the picture; that matters only if a
            // pixel follows.
            m_x += m_reader.Read<uint8_t>();
            m_y += m_reader.Read<uint8_t>();
        } else {
            PutEach(value);
        }
        return true;
    }

    void PutEach(int count)
    {
        // RLE4 puts two pixels in a byte, so 5 pixels take 3 bytes. An odd number of bytes is
        // followed by a filler, which may be absent at the very end.
        const size_t size = size_t(m_isRle4 ? (count + 1) / 2 : count);
        const auto pixels = m_reader.Take(size);
        for (int i = 0; i < count; ++i)
            Put(m_isRle4 ? pixels[size_t(i) / 2] >> (i % 2 ? 0 : 4) & 15 : pixels[size_t(i)]);
        if (size % 2 && m_reader.Left() > 0) m_reader.Skip(1);
    }

    void Put(int index)
    {
        // Tested before Reach, which would otherwise clear memory beyond the picture. Pixels past
        // the right edge are merely dropped.
        if (m_y >= m_image.Height()) ThrowDamaged();
        Reach(m_y + 1);
        if (m_x < m_image.Width()) Row(m_y)[m_x++] = uint8_t(index);
    }

    // Rows are cleared when they are needed: a file that breaks off isn't worked on for long.
    void Reach(int64_t rows)
    {
        // Since m_y never goes back, each row is cleared once, before its first pixel, and nothing
        // written is lost.
        for (; m_cleared < rows; ++m_cleared)
            std::memset(Row(m_cleared), 0, size_t(m_image.Width()));
    }

    // Counts rows in the order of the file.
    uint8_t* Row(int64_t y) const { return m_rows[m_isTopDown ? y : m_image.Height() - 1 - y]; }

    ByteReader m_reader;
    bool m_isRle4, m_isTopDown;
    PackedDib m_image;
    // Made from m_image, so it must be declared after it.
    PixelRows<uint8_t, uint8_t> m_rows;
    int64_t m_x = 0, m_y = 0, m_cleared = 0;
};

// Returns nothing when the name isn't found. Only uncompressed pixels have an end that can be
// computed from the header, and Encode writes no others.
QByteArray TakeBlob(std::span<const uint8_t> bytes, const Header& header)
{
    const size_t end = header.pixels + header.Stride() * size_t(header.height);
    if (header.compression != Compression::None || bytes.size() < end + kBlobHeader) return {};
    ByteReader reader(bytes.subspan(end));
    if (!std::ranges::equal(reader.Take(size_t(kBlobName.size())), SpanOf(kBlobName))) return {};
    const auto blob = reader.Take(reader.Read<uint32_t>());
    return CopyOf(blob.data(), blob.size());
}

PackedDib ReadPicture(std::span<const uint8_t> bytes, const Header& header)
{
    const bool isPlain = header.compression == Compression::None;
    const int bits = header.bitCount;
    if (bits == 24 && isPlain) return ReadRows(bytes, header, 24, CopyRow);
    if (bits == 16 || bits == 32) return ReadPacked(bytes, header);
    const bool isRle = (bits == 8 && header.compression == Compression::Rle8) ||
                       (bits == 4 && header.compression == Compression::Rle4);
    if (!isRle && !(isPlain && PaletteEntries(bits) > 0)) ThrowDamaged();
    // A few bytes of RLE can claim a huge picture, so this must come before the decoder allocates
    // it.
    if (isRle) CheckPixelsPerByte(header.width, header.height, bytes.size());
    PackedDib image = isRle ? RleDecoder(bytes, header).Read() : ReadRows(bytes, header, bits, CopyRow);
    const auto palette = image.EditPalette();
    // Pixels may use colours that a short palette in the file leaves out; those get the default
    // colour.
    std::ranges::fill(palette, RgbQuad());
    std::ranges::copy(header.palette, palette.begin());
    return image;
}

Codec::Decoded Decode(std::span<const uint8_t> bytes, Progress*)
{
    const Header header = ReadHeader(bytes);
    if (header.compression == Compression::Jpeg) ThrowUnsupported(QStringLiteral("BMP, compression JPEG"));
    if (header.compression == Compression::Png) ThrowUnsupported(QStringLiteral("BMP, compression PNG"));
    if (header.bitCount == 2 || header.bitCount == 64)
        ThrowUnsupported(QStringLiteral("BMP, %1-bit").arg(header.bitCount));
    // At least 8 bits are counted, because RLE4 is unpacked to whole bytes.
    CheckPictureSize(header.width, header.height, std::max(header.bitCount, 8));
    PackedDib image = ReadPicture(bytes, header);
    image.SetResolution(std::max(header.xPelsPerMeter, 0), std::max(header.yPelsPerMeter, 0));
    // Masks with more than 24 colour bits together, such as 10 for each channel, lose precision
    // when reduced to 8 bits each.
    const bool isDeep = std::popcount(header.fields.red | header.fields.green | header.fields.blue) > 24;
    return {.image = std::move(image),
            .blob = TakeBlob(bytes, header),
            .losses = {.scaled = isDeep, .converted = header.fields.alpha != 0}};
}

// A picture in memory is laid out as in the file. Only what stands in the padding of its rows doesn't belong there.
void ClearPadding(char* pixels, const PackedDib& image)
{
    const int64_t stride = image.Stride(), used = (int64_t(image.Width()) * image.BitCount() + 7) / 8;
    for (int64_t y = 0; y < image.Height() && used < stride; ++y)
        std::memset(pixels + y * stride + used, 0, size_t(stride - used));
}

QByteArray Encode(const PackedDib& image, const Codec::Extras& extras, const SaveOptions&)
{
    const auto block = image.Bytes();
    // The block holds header, palette and pixels. With 256 colours the pixels begin at 14 + 40 +
    // 1024 = 1078.
    const size_t pixels = kFileHeader + size_t(image.Bits() - block.data());
    const size_t size =
        kFileHeader + block.size() + (extras.blob.isEmpty() ? 0 : kBlobHeader + size_t(extras.blob.size()));
    // The file header has only 32 bits for the size, which includes the blob.
    if (size > std::numeric_limits<uint32_t>::max()) throw Failure("ids_toobigforformat");
    ByteWriter start;
    start.Write(uint16_t(0x4D42)); // "BM"
    start.Write(uint32_t(size));
    start.Write(uint32_t(0));
    start.Write(uint32_t(pixels));
    // Fields not named here take their defaults, so nothing else from the picture's own header
    // gets into the file.
    const BitmapInfoHeader header{.biWidth = image.Width(),
                                  .biHeight = image.Height(),
                                  .biBitCount = uint16_t(image.BitCount()),
                                  .biXPelsPerMeter = image.Header().biXPelsPerMeter,
                                  .biYPelsPerMeter = image.Header().biYPelsPerMeter};

    QByteArray file = ReserveBuffer(int64_t(size));
    file.append(start.Bytes()).append(QByteArrayView(block));
    // Overwrites the header that has just been appended with the block.
    std::memcpy(file.data() + kFileHeader, &header, sizeof(header));
    ClearPadding(file.data() + pixels, image);
    if (extras.blob.isEmpty()) return file;
    ByteWriter blobSize;
    blobSize.Write(uint32_t(extras.blob.size()));
    // The order in which TakeBlob reads them.
    return file.append(kBlobName).append(blobSize.Bytes()).append(extras.blob);
}

bool Matches(std::span<const uint8_t> bytes)
{
    // A file header of 14 bytes and the shortest info header of 12 make 26. The test comes first
    // because IsPackedDib reads from the bytes.
    return bytes.size() > 26 && (HasFileHeader(bytes) || IsPackedDib(bytes));
}

} // namespace

const Codec BmpCodec = {Matches, Decode, Encode};
