/*
 * Allocates, checks and copies images that live in one block: header, palette, then padded rows.
 * PackedDib holds the block through a shared pointer to Storage, which takes its memory in the
 * constructor and gives it back in the destructor. Large blocks pass through a cache that all
 * threads share under one mutex, and they still count as granted while they lie there. The reading
 * methods give views into the shared block; the editing ones call Detach first, so that a change
 * doesn't reach the other copies.
 */
#include "base/packeddib.h"

#include "base/failure.h"
#include "base/memory.h"

#include <cstring>
#include <limits>
#include <mutex>
#include <new>
#include <sys/mman.h>
#include <vector>

PixelKind PixelKindOf(int bitCount)
{
    switch (bitCount) {
    case 1:
        return PixelKind::Indexed1;
    case 4:
        return PixelKind::Indexed4;
    case 8:
        return PixelKind::Indexed8;
    case 24:
        return PixelKind::Bgr24;
    case 32:
        return PixelKind::Bgrx32;
    case 30:
    case 33:
    case 36:
    case 42:
    case 48:
        return PixelKind::Bgr48;
    default:
        // 12 bits end up as Gray16, 2 or 20 as Unsupported.
        return bitCount >= 9 && bitCount <= 16 ? PixelKind::Gray16 : PixelKind::Unsupported;
    }
}

int PaletteEntries(int bitCount)
{
    return bitCount == 1 || bitCount == 4 || bitCount == 8 ? 1 << bitCount : 0;
}

int SampleMax(int bitCount)
{
    switch (PixelKindOf(bitCount)) {
    case PixelKind::Unsupported:
        return 0;
    case PixelKind::Bgr24:
    case PixelKind::Bgrx32:
        return 255;
    case PixelKind::Bgr48:
        // 30 bits give 10 for each sample, so 1023; 48 bits give 65535.
        return (1 << bitCount / 3) - 1;
    default:
        return (1 << bitCount) - 1;
    }
}

int64_t RowBytes(int width, int bitCount)
{
    int64_t bits = bitCount;
    if (PixelKindOf(bitCount) == PixelKind::Gray16) bits = 16;
    if (PixelKindOf(bitCount) == PixelKind::Bgr48) bits = 48;
    // Rounds the bits up to whole 32-bit words, then counts bytes: 5 pixels of 24 bits are 120
    // bits, (120 + 31) >> 5 is 4 words, so 16 bytes. The product is made in 64 bits, since a very
    // wide row has more bits than an int can hold.
    return ((width * bits + 31) >> 5) << 2;
}

namespace {

// Large blocks are expensive when fresh: the system clears every page on its first touch, which can take longer than
// the work on the picture. So they come in huge pages, and the last ones given back are kept for the next picture.
constexpr size_t kHugePage = 2 << 20;
constexpr size_t kLarge = 2 * kHugePage;
constexpr size_t kKeptBlocks = 4;
constexpr size_t kKeptBytes = size_t(512) << 20;

struct FreeBlock {
    void* memory;
    size_t capacity;
};

struct BlockCache {
    std::mutex mutex;
    std::vector<FreeBlock> blocks;
    size_t bytes = 0;
};

BlockCache& Cache()
{
    static auto* cache = new BlockCache; // never destroyed: static images may give their blocks back at exit
    return *cache;
}

// Large sizes become whole huge pages, so 5 MiB turn into 6. Blocks of slightly different size
// thus get the same capacity and can replace each other in the cache, and aligned_alloc gets a
// multiple of its alignment.
size_t CapacityFor(size_t size)
{
    return size < kLarge ? size : (size + kHugePage - 1) / kHugePage * kHugePage;
}

#ifdef __SANITIZE_ADDRESS__
constexpr bool kKeepBlocks = false; // a reused block would hide accesses behind its end
#else
constexpr bool kKeepBlocks = true;
#endif

// Frees the oldest blocks of the pool.
void DropBlocks(size_t keptBlocks)
{
    // Collected here and freed after the lock is released, so that other threads needn't wait for
    // the system.
    std::vector<FreeBlock> surplus;
    {
        std::lock_guard lock(Cache().mutex);
        auto& blocks = Cache().blocks;
        // The byte count is the sum of the capacities, so it is 0 for an empty list, and front()
        // isn't reached then.
        while (blocks.size() > keptBlocks || Cache().bytes > kKeptBytes) {
            surplus.push_back(blocks.front());
            Cache().bytes -= blocks.front().capacity;
            blocks.erase(blocks.begin());
        }
    }
    for (const FreeBlock& block : surplus) {
        std::free(block.memory);
        ReturnMemory(int64_t(block.capacity));
    }
}

// Blocks in the cache still count as granted. When a request is refused, they are all freed and it
// is tried once more.
bool IsGranted(size_t size)
{
    if (GrantMemory(int64_t(size))) return true;
    DropBlocks(0);
    return GrantMemory(int64_t(size));
}

void* TakeMemory(size_t size)
{
    if (size < kLarge || !kKeepBlocks) return IsGranted(size) ? ::operator new(size, std::nothrow) : nullptr;
    const size_t capacity = CapacityFor(size);
    {
        std::lock_guard lock(Cache().mutex);
        auto& blocks = Cache().blocks;
        // Only an equal capacity will do, because GiveBack works out the capacity from the size of
        // the new owner. The block keeps its grant, so none is asked for here, and it still holds
        // old bytes.
        for (size_t i = blocks.size(); i-- > 0;) {
            if (blocks[i].capacity != capacity) continue;
            void* memory = blocks[i].memory;
            blocks.erase(blocks.begin() + ptrdiff_t(i));
            Cache().bytes -= capacity;
            return memory;
        }
    }
    if (!IsGranted(capacity)) return nullptr;
    void* memory = std::aligned_alloc(kHugePage, capacity);
    if (memory)
        madvise(memory, capacity, MADV_HUGEPAGE);
    else
        ReturnMemory(int64_t(capacity));
    return memory;
}

// Needs the size that TakeMemory got: it decides between operator delete and the cache, whose
// blocks come from aligned_alloc and go to free, and it tells how much memory to return.
void GiveBack(void* memory, size_t size)
{
    if (size < kLarge || !kKeepBlocks) {
        ::operator delete(memory);
        return ReturnMemory(int64_t(size));
    }
    const size_t capacity = CapacityFor(size);
    {
        std::lock_guard lock(Cache().mutex);
        Cache().blocks.push_back({memory, capacity});
        Cache().bytes += capacity;
    }
    DropBlocks(kKeptBlocks);
}

int64_t BlockBytes(int64_t width, int64_t height, int bitCount)
{
    return int64_t(sizeof(BitmapInfoHeader)) + PaletteEntries(bitCount) * int64_t(sizeof(RgbQuad)) +
           RowBytes(int(width), bitCount) * height;
}

} // namespace

// Owns one block. When the memory is refused, the constructor throws and the destructor doesn't
// run, so GiveBack gets no null pointer.
struct PackedDib::Storage {
    explicit Storage(size_t size) : size(size), bytes(static_cast<uint8_t*>(TakeMemory(size)))
    {
        if (!bytes) throw Failure("ids_memory");
    }
    ~Storage() { GiveBack(bytes, size); }
    Storage(const Storage&) = delete;

    BitmapInfoHeader& Header() { return *reinterpret_cast<BitmapInfoHeader*>(bytes); }
    RgbQuad* Palette() { return reinterpret_cast<RgbQuad*>(bytes + sizeof(BitmapInfoHeader)); }
    // Depends on the bit count in the block itself, so the header must be written first. With 8
    // bits the pixels begin at 40 + 256 * 4 = 1064.
    uint8_t* Bits() { return bytes + sizeof(BitmapInfoHeader) + size_t(PaletteEntries(Header().biBitCount)) * 4; }

    const size_t size;
    uint8_t* const bytes;
};

PackedDib::PackedDib(int width, int height, int bitCount)
{
    if (width <= 0 || height <= 0 || PixelKindOf(bitCount) == PixelKind::Unsupported)
        throw Failure("ids_unsupportformat");
    // 64 pixels of every row are spare, so that no padding can overflow what is computed here.
    if ((int64_t(width) + 64) * 48 / 8 > std::numeric_limits<int64_t>::max() / height) throw Failure("ids_memory");
    m_storage = std::make_shared<Storage>(size_t(BlockBytes(width, height, bitCount)));
    BitmapInfoHeader header;
    header.biWidth = width;
    header.biHeight = height;
    header.biBitCount = uint16_t(bitCount);
    const int64_t pixels = RowBytes(width, bitCount) * height;
    header.biSizeImage = pixels <= UINT32_MAX ? uint32_t(pixels) : 0; // 0 is allowed, a cut number isn't
    m_storage->Header() = header;
    const int entries = PaletteEntries(bitCount);
    for (int i = 0; i < entries; ++i) {
        // Spreads the entries evenly from black to white: 16 of them lie 17 apart, 2 give 0 and
        // 255.
        const auto level = uint8_t(i * 255 / (entries - 1));
        m_storage->Palette()[i] = {level, level, level, 0};
    }
}

PackedDib PackedDib::FromBlock(std::span<const uint8_t> block)
{
    BitmapInfoHeader header;
    if (block.size() < sizeof(header)) throw Failure("ids_errordata");
    // Copied out, since the block may lie at an address that isn't aligned for the header.
    std::memcpy(&header, block.data(), sizeof(header));
    // A block from outside may have a shorter palette than ours.
    const int entries = PaletteEntries(header.biBitCount);
    // A biClrUsed of 0 stands for a full palette. An 8-bit block with 16 colours has 64 bytes
    // here, and its pixels begin at 40 + 64 = 104.
    const int64_t stored = int64_t(sizeof(RgbQuad)) * (header.biClrUsed ? header.biClrUsed : uint32_t(entries));
    const int64_t room = int64_t(block.size()) - int64_t(sizeof(header)) - stored;
    // The order matters: height and bit count are checked before the last condition uses them.
    // That one divides the room instead of multiplying the rows, so that a huge height can't
    // overflow it.
    if (header.biSize != sizeof(header) || header.biCompression != 0 || header.biWidth <= 0 || header.biHeight <= 0 ||
        PixelKindOf(header.biBitCount) == PixelKind::Unsupported || room < 0 ||
        RowBytes(header.biWidth, header.biBitCount) > room / header.biHeight)
        throw Failure("ids_errordata");

    // The new header is built from the checked values; of the others only the resolution is taken
    // over.
    PackedDib image(header.biWidth, header.biHeight, header.biBitCount);
    image.SetResolution(header.biXPelsPerMeter, header.biYPelsPerMeter);
    const uint8_t* palette = block.data() + sizeof(header);
    // Takes the smaller of both palettes: missing entries keep the grey ramp, surplus ones are
    // skipped.
    std::memcpy(image.m_storage->Palette(), palette, size_t(std::min<int64_t>(stored, entries * 4)));
    std::memcpy(image.m_storage->Bits(), palette + stored, size_t(image.Stride()) * size_t(header.biHeight));
    return image;
}

PackedDib PackedDib::NewLike(int width, int height, int bitCount) const
{
    PackedDib result(width, height, bitCount);
    if (IsNull()) return result;
    BitmapInfoHeader header = Header();
    header.biWidth = width;
    header.biHeight = height;
    header.biBitCount = uint16_t(bitCount);
    header.biSizeImage = result.Header().biSizeImage;
    // The colour counts of the old palette wouldn't fit another bit count.
    if (bitCount != BitCount()) header.biClrUsed = header.biClrImportant = 0;
    // Written directly, without Detach: nobody else has this block yet.
    result.m_storage->Header() = header;
    if (bitCount == BitCount()) std::ranges::copy(Palette(), result.m_storage->Palette());
    return result;
}

const BitmapInfoHeader& PackedDib::Header() const
{
    // Gives a null image the width, height and bit count 0, so callers can ask for them without a
    // check.
    static const BitmapInfoHeader none{.biSize = 0, .biPlanes = 0};
    return m_storage ? m_storage->Header() : none;
}

std::span<const RgbQuad> PackedDib::Palette() const
{
    if (IsNull()) return {};
    return {m_storage->Palette(), size_t(PaletteEntries(BitCount()))};
}

std::span<const uint8_t> PackedDib::Bytes() const
{
    if (IsNull()) return {};
    return {m_storage->bytes, m_storage->size};
}

const uint8_t* PackedDib::Bits() const
{
    return m_storage ? m_storage->Bits() : nullptr;
}

uint8_t* PackedDib::EditBits()
{
    Detach();
    return m_storage ? m_storage->Bits() : nullptr;
}

std::span<RgbQuad> PackedDib::EditPalette()
{
    Detach();
    if (IsNull()) return {};
    return {m_storage->Palette(), size_t(PaletteEntries(BitCount()))};
}

void PackedDib::SetResolution(int xPelsPerMeter, int yPelsPerMeter)
{
    if (IsNull()) return;
    // Equal values return before Detach, which would copy the whole block of a shared image for
    // nothing.
    if (Header().biXPelsPerMeter == xPelsPerMeter && Header().biYPelsPerMeter == yPelsPerMeter) return;
    Detach();
    m_storage->Header().biXPelsPerMeter = xPelsPerMeter;
    m_storage->Header().biYPelsPerMeter = yPelsPerMeter;
}

// The copy is complete before m_storage changes: if memory runs out, the Failure leaves the image
// as it was. A null image has a use count of 0 and returns at once.
void PackedDib::Detach()
{
    if (!IsShared()) return;
    auto copy = std::make_shared<Storage>(m_storage->size);
    std::memcpy(copy->bytes, m_storage->bytes, copy->size);
    m_storage = std::move(copy);
}

bool SameImage(const PackedDib& a, const PackedDib& b)
{
    // Also true for two null images.
    if (a.SharesWith(b)) return true;
    if (a.Width() != b.Width() || a.Height() != b.Height() || a.BitCount() != b.BitCount()) return false;
    if (!std::ranges::equal(a.Palette(), b.Palette())) return false;
    // The bits that a pixel takes up in the row, not those it uses: 12-bit grey takes 16.
    const int bits = a.Kind() == PixelKind::Bgr48 ? 48 : a.Kind() == PixelKind::Gray16 ? 16 : a.BitCount();
    const int64_t used = int64_t(a.Width()) * bits;
    for (int y = 0; y < a.Height(); ++y) {
        if (std::memcmp(a.Row(y), b.Row(y), size_t(used / 8)) != 0) return false;
        // The last, partly used byte: for 10 pixels of 1 bit, memcmp compares one byte, then rest
        // is 2, and the shift by 6 leaves just the two leftmost bits. The padding drops out.
        if (const int rest = int(used % 8); rest && (a.Row(y)[used / 8] ^ b.Row(y)[used / 8]) >> (8 - rest))
            return false;
    }
    return true;
}
