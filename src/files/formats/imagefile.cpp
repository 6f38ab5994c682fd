/*
 * Opens and saves pictures by choosing who handles a file. For opening, the extension picks one of
 * the program's own readers, and everything else goes to the Quandril library, whose Bayer frames
 * are then turned into colour. Saving tries raw files first, then FITS, then the library. Bitmaps
 * from a file or from memory are recognised by their content instead: they may be packed with zlib
 * or bzip2, and may lack the file header.
 */
#include "files/formats/imagefile.h"

#include "base/bytes.h"
#include "base/files.h"
#include "files/formats/fits.h"
#include "files/formats/rawfile.h"
#include "files/formats/savetypes.h"
#include "files/formats/ser.h"
#include "files/formats/storeddepth.h"
#include "platform/quandril/codec.h"

#include <QFileInfo>
#include <bzlib.h>
#include <cstring>
#include <memory>
#include <zlib.h>

namespace {
OpenedImage OpenDibStream(const QString& path, Progress*)
{
    return {LoadDibFile(path), {}};
}

// Reports further pages without counting the frames.
OpenedImage OpenSerFirstFrame(const QString& path, Progress*)
{
    return {LoadSerFirstFrame(path), {.losses = {.morePages = true}}};
}

// What the program reads itself.
constexpr struct {
    const char* extension;
    OpenedImage (*open)(const QString& path, Progress* progress);
} kOwnFormats[] = {{"tft", OpenDibStream}, {"ser", OpenSerFirstFrame}, {"fit", ReadFitsImage}, {"fits", ReadFitsImage}};

bool IsFits(const QString& path)
{
    return GetFileTypeCode(QFileInfo(path).suffix(), true) == kFitsFileType;
}

bool IsRaw(const QString& path)
{
    return GetFileTypeCode(QFileInfo(path).suffix(), false) == kRawFileType;
}

// A Bayer mosaic is shown in colour.
OpenedImage Developed(OpenedImage opened, const QString& path)
{
    // The pattern is taken out of the capture data as it is used. If it stayed, SaveImageFile
    // would pass it on to the FITS writer for a picture that is no mosaic any more.
    if (const auto mosaic = std::exchange(opened.info.capture.mosaic, std::nullopt)) {
        opened.image = ForFile(path, [&] { return Demosaic(opened.image, *mosaic); });
        opened.info.losses.converted = true;
    }
    return opened;
}

bool StartsWith(std::span<const uint8_t> bytes, std::string_view mark)
{
    return bytes.size() >= mark.size() && std::memcmp(bytes.data(), mark.data(), mark.size()) == 0;
}

// Decompression, up to a number of bytes: a small file may hold any amount. What is damaged or cut off just ends early;
// the picture that is then too short tells.
using Decompress = QByteArray (*)(std::span<const uint8_t> compressed, int64_t maxBytes);

// next(buffer, size) fills the buffer as far as it can and tells how far.
template <class Next> QByteArray Collect(int64_t maxBytes, Next next)
{
    QByteArray result;
    while (result.size() < maxBytes) {
        const qsizetype done = result.size();
        // Pieces of at most 1 MiB, so memory grows with what really comes out and not with the
        // limit. A limit of 2.5 MiB is asked for as 1, 1 and 0.5 MiB.
        const auto size = unsigned(std::min<int64_t>(maxBytes - done, 1 << 20));
        result.resize(done + size);
        const unsigned count = next(result.data() + done, size);
        result.truncate(done + count);
        // Nothing more came: the stream has ended, is damaged, or has run out of input.
        if (count == 0) break;
    }
    return result;
}

QByteArray DecompressZlib(std::span<const uint8_t> compressed, int64_t maxBytes)
{
    z_stream stream{};
    if (inflateInit(&stream) != Z_OK) throw Failure("ids_memory");
    const std::unique_ptr<z_stream, int (*)(z_stream*)> end(&stream, inflateEnd);
    stream.next_in = const_cast<Bytef*>(compressed.data());
    stream.avail_in = unsigned(compressed.size());
    return Collect(maxBytes, [&](char* buffer, unsigned size) {
        stream.next_out = reinterpret_cast<Bytef*>(buffer);
        stream.avail_out = size;
        // The result isn't needed: after an error or the end no bytes come, and Collect stops at
        // that.
        inflate(&stream, Z_NO_FLUSH);
        return size - stream.avail_out;
    });
}

QByteArray DecompressBzip2(std::span<const uint8_t> compressed, int64_t maxBytes)
{
    bz_stream stream{};
    if (BZ2_bzDecompressInit(&stream, 0, 0) != BZ_OK) throw Failure("ids_memory");
    const std::unique_ptr<bz_stream, int (*)(bz_stream*)> end(&stream, BZ2_bzDecompressEnd);
    stream.next_in = reinterpret_cast<char*>(const_cast<uint8_t*>(compressed.data()));
    stream.avail_in = unsigned(compressed.size());
    return Collect(maxBytes, [&](char* buffer, unsigned size) {
        stream.next_out = buffer;
        stream.avail_out = size;
        BZ2_bzDecompress(&stream);
        return size - stream.avail_out;
    });
}

Decompress DecompressorOf(std::span<const uint8_t> bytes)
{
    if (StartsWith(bytes, "BZh")) return DecompressBzip2;
    // The first two bytes of a zlib stream, read as one big-endian number, are a multiple of 31:
    // 0x789C is 30876 = 31 * 996.
    const bool zlib = bytes.size() > 2 && bytes[0] == 0x78 && (bytes[0] << 8 | bytes[1]) % 31 == 0;
    return zlib ? DecompressZlib : nullptr;
}

constexpr size_t kFileHeaderBytes = 14; // before the bitmap, where it was a file

bool HasFileHeader(std::span<const uint8_t> bytes)
{
    return StartsWith(bytes, "BM");
}

BitmapInfoHeader HeaderOf(std::span<const uint8_t> bytes)
{
    ByteReader reader(bytes);
    if (HasFileHeader(bytes)) reader.Skip(kFileHeaderBytes);
    BitmapInfoHeader header;
    // Copied, since the bytes may start at an address that isn't aligned for the structure.
    std::memcpy(&header, reader.Take(sizeof(header)).data(), sizeof(header));
    return header;
}

// As many bytes as a bitmap with this header can have.
int64_t MaxBitmapBytes(const BitmapInfoHeader& header)
{
    constexpr int64_t kHeadersAndPalette = 4096;
    // Negative where the rows are stored from top to bottom. It is widened first, because the
    // smallest 32-bit number has no positive counterpart in 32 bits.
    const int64_t height = std::abs(int64_t(header.biHeight));
    // Shallower pictures are counted as 24 bits too, which only makes the limit more generous: 640
    // x 480 with 8 bits may have 4096 + 1920 * 480 = 925696 bytes.
    const int bits = std::max<int>(header.biBitCount, 24); // that of a JPEG inside is 0
    CheckPictureSize(header.biWidth, height, bits);
    return kHeadersAndPalette + RowBytes(header.biWidth, bits) * height;
}

PackedDib LoadUncompressedDib(std::span<const uint8_t> bytes)
{
    constexpr uint32_t kJpegInside = 4;
    const BitmapInfoHeader header = HeaderOf(bytes);
    const auto block = HasFileHeader(bytes) ? bytes.subspan(kFileHeaderBytes) : bytes;
    if (header.biCompression == kJpegInside) {
        // Checked first, because subspan must not start behind the end of the block.
        if (header.biSize > block.size()) ThrowDamaged();
        return Quandril_OpenMemory(block.subspan(header.biSize)).image;
    }
    // Other programs know no deep pixels, and take 16 bits for colour.
    const bool isDeep = header.biBitCount > 8 && header.biBitCount != 24 && header.biBitCount != 32;
    // Only an ordinary bitmap with its file header goes to the library, which gets that header
    // too. Deep pixels, such as 12 or 48 bits, and bare blocks are taken as they lie in memory.
    if (isDeep || !HasFileHeader(bytes)) return PackedDib::FromBlock(block);
    return Quandril_OpenMemory(bytes).image;
}
} // namespace

OpenedImage OpenImageFile(const QString& path, Progress* progress)
{
    const QString extension = QFileInfo(path).suffix();
    // The own readers come first, so the library isn't asked about these extensions. They return
    // directly, without Developed; the FITS reader turns a mosaic into colour itself.
    for (const auto& format : kOwnFormats)
        if (extension.compare(QLatin1String(format.extension), Qt::CaseInsensitive) == 0)
            return format.open(path, progress);
    return Developed(Quandril_Open(path, progress), path);
}

OpenedImage OpenImageForDisplay(const QString& path, Progress* progress)
{
    OpenedImage opened = OpenImageFile(path, progress);
    FitDisplayDepth(opened.image, opened.info);
    return opened;
}

void SaveImageFile(const QString& path, const PackedDib& image, const ImageInfo& info, const SaveOptions& options,
                   Progress* progress, const CMetadataStore* metadata)
{
    const CaptureInfo& capture = info.capture;
    // The order matters: a path that counts as raw is never looked at as FITS, and the library
    // gets only what is neither.
    if (IsRaw(path)) return WriteRawFile(path, image, capture, options, progress);
    if (IsFits(path))
        return WriteFitsImage(path, WithSampleBits(image, info.storedBits), capture,
                              {.compression = options.fits,
                               .zeroPadding = options.zeroPadding && info.storedBits == 0,
                               .usedBits = SampleBits(image),
                               .mosaic = capture.mosaic,
                               .metadata = metadata},
                              progress);
    // May be null, which the next condition allows for; such a picture isn't widened.
    const FormatInfo* format = Quandril_GetFmtInfo(Quandril_GetExtFmt(path));
    // 16-bit samples need EXIF data that tell the bits in use. PNM has none, but names the largest number itself.
    const bool widens = info.storedBits > 0 && format && format->maxSampleBits == 16 && format->keepsExif;
    ImageInfo stored = info;
    // Measured on the picture as it came, not on the copy that may be widened to 16 bits below.
    stored.storedBits = SampleBits(image); // a dark part is shown as the whole was when it is opened again
    PackedDib samples = image;
    try {
        if (widens) samples = WithSampleBits(image, 16);
    } catch (const Failure&) { // no memory for the copy: the file has them scaled to 16 bits
    }
    Quandril_Save(path, samples, stored, options, progress);
}

PackedDib LoadDibFile(const QString& path)
{
    const QByteArray bytes = ReadWholeFile(path);
    return ForFile(path, [&] { return LoadDib(SpanOf(bytes)); });
}

// Compressed data is unpacked twice. The first pass yields just the 14 bytes of a file header and
// the bitmap header, enough for HeaderOf with or without the former. The size given there then
// limits the second pass, so a small input can't unpack to more than its own header accounts for.
PackedDib LoadDib(std::span<const uint8_t> bytes)
{
    const Decompress decompress = DecompressorOf(bytes);
    if (!decompress) return LoadUncompressedDib(bytes);
    const QByteArray start = decompress(bytes, kFileHeaderBytes + sizeof(BitmapInfoHeader));
    const QByteArray whole = decompress(bytes, MaxBitmapBytes(HeaderOf(SpanOf(start))));
    return LoadUncompressedDib(SpanOf(whole));
}
