#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>

// The header of every image block, byte for byte as bitmap files and the clipboard hold it.
struct BitmapInfoHeader {
    uint32_t biSize = 40;
    int32_t biWidth = 0;
    int32_t biHeight = 0; // always positive: the first stored row is the bottom row of the picture
    uint16_t biPlanes = 1;
    uint16_t biBitCount = 0;
    uint32_t biCompression = 0;
    uint32_t biSizeImage = 0;
    int32_t biXPelsPerMeter = 0;
    int32_t biYPelsPerMeter = 0;
    uint32_t biClrUsed = 0;
    uint32_t biClrImportant = 0;
};
static_assert(sizeof(BitmapInfoHeader) == 40);

struct RgbQuad {
    uint8_t blue = 0, green = 0, red = 0, reserved = 0;
    bool operator==(const RgbQuad&) const = default;
};

// How the pixels of a bit count are stored.
enum class PixelKind {
    Unsupported,
    Indexed1, // the leftmost pixel is the highest bit of its byte
    Indexed4, // the left pixel is the high nibble
    Indexed8,
    Gray16, // 9 to 16 bits: one unsigned 16-bit sample
    Bgr24,
    Bgrx32, // the fourth byte carries no colour
    Bgr48,  // 30, 33, 36, 42 and 48 bits: three unsigned 16-bit samples, a third of the bits each
};

PixelKind PixelKindOf(int bitCount);
int PaletteEntries(int bitCount);          // 2, 16 or 256, else 0
int SampleMax(int bitCount);               // the largest value of a sample; of an index for palette images
int64_t RowBytes(int width, int bitCount); // rows are padded to 4 bytes
inline bool IsDeepColor(int bitCount)
{
    return PixelKindOf(bitCount) == PixelKind::Bgr48;
}

// The colour filter array of a sensor: the first two filters of its first row, then those below them. Besides the Bayer
// patterns of red, green and blue there are some of cyan, yellow and magenta.
enum class MosaicPattern { Rggb, Grbg, Gbrg, Bggr, Cyym, Ycmy, Ymcy, Myyc };

// An image in memory: header, palette and bottom-up rows in one block. Copies share the block until one of them is
// changed, so passing an image on or keeping it in the history costs nothing. One object belongs to one thread at a
// time; copies may live on different threads.
class PackedDib {
public:
    PackedDib() = default; // no image

    // An image whose pixels are still undefined; palette images get a grey ramp. Throws a Failure when the size or
    // the bit count is impossible, or memory doesn't suffice.
    PackedDib(int width, int height, int bitCount);

    // A checked copy of a block from outside (clipboard, database, bitmap file). Throws a Failure when its parts don't
    // fit together.
    static PackedDib FromBlock(std::span<const uint8_t> block);

    // An image of another size or bit count that keeps what the header says besides, such as the resolution, and the
    // palette when the bit count stays.
    PackedDib NewLike(int width, int height, int bitCount) const;
    PackedDib NewLike() const { return NewLike(Width(), Height(), BitCount()); }

    bool IsNull() const { return !m_storage; }
    explicit operator bool() const { return !IsNull(); }

    int Width() const { return Header().biWidth; }
    int Height() const { return Header().biHeight; }
    int BitCount() const { return Header().biBitCount; }
    PixelKind Kind() const { return PixelKindOf(BitCount()); }
    int64_t Stride() const { return RowBytes(Width(), BitCount()); }

    const BitmapInfoHeader& Header() const; // of a null image: all zero
    std::span<const RgbQuad> Palette() const;
    std::span<const uint8_t> Bytes() const; // all bytes, header first
    const uint8_t* Bits() const;            // the first stored row: the bottom one
    const uint8_t* Row(int y) const { return Bits() + (Height() - 1 - int64_t(y)) * Stride(); } // y from the top

    // Access for writing. A block that is shared is copied first, so take the pointer once, not for every row.
    uint8_t* EditBits();
    std::span<RgbQuad> EditPalette();
    void SetResolution(int xPelsPerMeter, int yPelsPerMeter);

    bool IsShared() const { return m_storage.use_count() > 1; }
    bool SharesWith(const PackedDib& other) const { return m_storage == other.m_storage; }

private:
    struct Storage;
    void Detach();
    std::shared_ptr<Storage> m_storage;
};

// The same picture: size, bit count, palette and pixels, whatever stands in the padding of the rows.
bool SameImage(const PackedDib& a, const PackedDib& b);
