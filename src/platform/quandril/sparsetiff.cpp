/*
 * Makes a large TIFF look as if it were wholly in memory while reading only its header and first
 * directories. Reserve sets aside zeroed address space as large as the file, and Load copies
 * pieces to the same offsets they have in the file, so the TIFF parser can follow offsets
 * unchanged. LoadFirstPage must load a directory before anything parses it, because parts not yet
 * loaded read as zeros.
 */
#include "platform/quandril/sparsetiff.h"

#include "platform/quandril/tiff.h"

#include <QFileInfo>
#include <sys/mman.h>

std::unique_ptr<SparseTiff> SparseTiff::Open(const QString& path, double maxPart)
{
    if (!QFileInfo(path).isFile()) return nullptr;
    std::unique_ptr<SparseTiff> file(new SparseTiff(path));
    return file->Reserve() && file->LoadFirstPage(maxPart) ? std::move(file) : nullptr;
}

SparseTiff::~SparseTiff()
{
    if (!m_block.empty()) munmap(m_block.data(), m_block.size());
}

bool SparseTiff::Reserve()
{
    if (!m_file.open(QIODevice::ReadOnly) || !TiffCodec.matches(SpanOf(m_file.peek(4)))) return false;
    const auto size = size_t(m_file.size());
    void* memory = mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
    if (memory == MAP_FAILED) return false;
    m_block = {static_cast<uint8_t*>(memory), size};
    return true;
}

// What lies outside the file is left out, as TiffStructure leaves it out.
bool SparseTiff::Load(uint64_t offset, uint64_t size)
{
    constexpr uint64_t kMaxLoaded = 256 << 20; // a hostile file names the same gigabyte in every entry
    if (offset >= m_block.size()) return true;
    // Clipped without adding offset and size, which could overflow: 200 bytes at 900 in a file of
    // 1000 become 100.
    size = std::min(size, m_block.size() - offset);
    m_loaded += size;
    return m_loaded <= kMaxLoaded && m_file.seek(qint64(offset)) &&
           m_file.read(reinterpret_cast<char*>(&m_block[offset]), qint64(size)) == qint64(size);
}

bool SparseTiff::LoadDirectory(uint64_t offset)
{
    constexpr uint64_t kMaxDirectoryBytes = 96 << 10; // libtiff refuses more than 4096 entries
    if (offset == 0) return true;
    // Read before the number of entries is known. 4096 entries of BigTIFF, at 20 bytes each, take
    // 81920 bytes and fit.
    if (!Load(offset, kMaxDirectoryBytes)) return false;
    // The values are views into m_block, so their distance from its start is their offset in the
    // file, even before they are loaded.
    return std::ranges::all_of(TiffStructure(ViewOf(m_block)).At(offset).entries, [this](const TiffEntry& entry) {
        const auto values = SpanOf(entry.values);
        return Load(uint64_t(values.data() - m_block.data()), values.size());
    });
}

bool SparseTiff::LoadFirstPage(double maxPart)
{
    constexpr uint64_t kHeaderBytes = 16;
    if (!Load(0, kHeaderBytes)) return false;
    const TiffStructure structure(ViewOf(m_block));
    if (!LoadDirectory(structure.FirstOffset()) || DngCodec.matches(m_block)) return false;
    const TiffDirectory first = structure.First();
    // Starts at an eighth because the product is in bits. 2000 x 1000 pixels with one 16-bit
    // sample give 4000000 bytes, so at a maxPart of 0.5 the file must be larger than 8000000.
    double pageBytes = 1.0 / 8;
    for (const uint16_t tag : {TIFFTAG_IMAGEWIDTH, TIFFTAG_IMAGELENGTH, TIFFTAG_BITSPERSAMPLE, TIFFTAG_SAMPLESPERPIXEL})
        pageBytes *= std::max(1.0, first.Number(tag));
    return pageBytes < maxPart * double(m_block.size()) && LoadDirectory(uint64_t(first.Number(TIFFTAG_EXIFIFD))) &&
           LoadDirectory(uint64_t(first.Number(TIFFTAG_GPSIFD)));
}
