/*
 * Turns a packed picture into a TIFF file and recognises such files by their first bytes.
 * StripLayoutFor decides how the rows are cut up; libtiff compresses the strips on several
 * threads, while TiffFile puts the file around them together. Pixels go in first and the first
 * directory last, because it holds their offsets. WriteTiffInParts turns this round, so that rows
 * can be handed out as they are converted. Private resources carry a blob and the number of
 * significant bits to the reader.
 */
#include "platform/quandril/tiff.h"
#include "base/parallel.h"

#include "base/memory.h"
#include "platform/quandril/tiffhandle.h"

#include <cstring>
#include <limits>

namespace {

// Resources stand in the entry that image editors use for theirs. Those of their plug-ins have numbers from 4000 on.
constexpr QByteArrayView kResourceStart("8BIM", 4);
// With its length byte the name takes 8 bytes and needs no padding. A name of even length would:
// ReadTiffResources takes the padding byte along with it and would no longer know it as ours.
constexpr QByteArrayView kResourceName("Orvalen", 7);
enum Resource : uint16_t { MeasurementBlob = 4700, SignificantBits = 4701 };

// ---- pixels

int SampleBits(const PackedDib& image)
{
    return IsDeep(image) ? 16 : std::min(image.BitCount(), 8);
}

int Channels(const PackedDib& image)
{
    return PaletteEntries(image.BitCount()) || image.Kind() == PixelKind::Gray16 ? 1 : 3;
}

int SignificantBitsOf(const PackedDib& image)
{
    return IsDeep(image) ? image.BitCount() / Channels(image) : 16;
}

// One row as TIFF has it: red first, samples over the full range.
void FillRow(const PackedDib& image, int y, uint8_t* out)
{
    const uint8_t* in = image.Row(y);
    const auto* deepIn = reinterpret_cast<const uint16_t*>(in);
    auto* deepOut = reinterpret_cast<uint16_t*>(out);
    const int width = image.Width(), bits = SignificantBitsOf(image);
    // Shifts the value to the top and fills the low bits with its highest ones, so that white
    // becomes 65535. With 12 bits, up is 4 and down is 8: 0xABC becomes 0xABC0 | 0xA = 0xABCA.
    // With 16 bits nothing changes. Fewer than 8 bits would make down negative.
    const auto widen = [up = 16 - bits, down = 2 * bits - 16](int value) {
        return uint16_t(value << up | value >> down);
    };

    switch (image.Kind()) {
    case PixelKind::Gray16:
        std::transform(deepIn, deepIn + width, deepOut, widen);
        break;
    case PixelKind::Bgr48:
        for (int x = 0; x < width; ++x, deepIn += 3, deepOut += 3)
            for (int i = 0; i < 3; ++i)
                deepOut[i] = widen(deepIn[2 - i]);
        break;
    case PixelKind::Bgr24:
    case PixelKind::Bgrx32:
        SwapColors(in, image.BitCount() / 8, width, out);
        break;
    default:
        // Copies just the bytes that hold pixels, as rows of a DIB may be padded and those of the
        // file aren't: 10 pixels of 1 bit take (10 + 7) / 8 = 2 bytes.
        std::memcpy(out, in, size_t(width * int64_t(image.BitCount()) + 7) / 8);
    }
}

struct StripLayout {
    int64_t rowBytes, stripRows, strips;
    int compression;
    bool hasPredictor; // neighbouring pixels are alike, so their differences compress better
};

StripLayout StripLayoutFor(const PackedDib& image, TiffCompression compression)
{
    constexpr int64_t kStripBytes = 256 << 10; // enough to compress well, little enough to share out among the cores
    constexpr int kSchemes[] = {COMPRESSION_NONE, COMPRESSION_LZW, COMPRESSION_ADOBE_DEFLATE};
    StripLayout layout;
    layout.rowBytes = (int64_t(image.Width()) * Channels(image) * SampleBits(image) + 7) / 8;
    // Without compression the whole picture is one strip. Otherwise a row longer than kStripBytes
    // still gets a strip through the lower limit. Rows of 3000 bytes give 262144 / 3000 = 87 per
    // strip, and 1000 of them make (1000 + 86) / 87 = 12 strips, the last with 43 rows.
    layout.stripRows = compression == TiffCompression::None
                           ? image.Height()
                           : std::clamp<int64_t>(kStripBytes / layout.rowBytes, 1, image.Height());
    layout.strips = (image.Height() + layout.stripRows - 1) / layout.stripRows;
    // The enum value is the index, so kSchemes must keep the order of TiffCompression.
    layout.compression = kSchemes[int(compression)];
    // Differences pay where close numbers mean close tones, which isn't so for indexes into a
    // colour palette. Samples must also fill whole bytes.
    layout.hasPredictor = compression != TiffCompression::None && SampleBits(image) >= 8 &&
                          (image.BitCount() != 8 || HasGrayPalette(image));
    return layout;
}

// Sets the library up to compress strips. Where they stand in the file is up to us.
void PrepareCompression(TiffHandle& file, const PackedDib& image, const StripLayout& layout)
{
    // These fields don't reach the file, PictureEntries writes the real ones. Both must agree on
    // what shapes the compressed bytes, such as depth and predictor. The photometric value
    // doesn't, so palettes pass as grey here.
    TIFFSetField(file, TIFFTAG_IMAGEWIDTH, image.Width());
    TIFFSetField(file, TIFFTAG_IMAGELENGTH, image.Height());
    TIFFSetField(file, TIFFTAG_BITSPERSAMPLE, SampleBits(image));
    TIFFSetField(file, TIFFTAG_SAMPLESPERPIXEL, Channels(image));
    TIFFSetField(file, TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG);
    TIFFSetField(file, TIFFTAG_PHOTOMETRIC, Channels(image) == 1 ? PHOTOMETRIC_MINISBLACK : PHOTOMETRIC_RGB);
    TIFFSetField(file, TIFFTAG_ROWSPERSTRIP, uint32_t(layout.stripRows));
    TIFFSetField(file, TIFFTAG_COMPRESSION, layout.compression);
    // Has to follow the compression, since libtiff knows this field only once a scheme that uses
    // it is set.
    if (layout.hasPredictor) TIFFSetField(file, TIFFTAG_PREDICTOR, PREDICTOR_HORIZONTAL);
    // The library writes a header of its own on opening. Left there, it would become part of the
    // first strip taken.
    file.TakeWritten(); // the header
}

std::vector<QByteArray> CompressStrips(const PackedDib& image, const StripLayout& layout)
{
    CheckMemory(layout.rowBytes * image.Height());
    std::vector<QByteArray> strips(static_cast<size_t>(layout.strips));
    // A libtiff handle can't be shared between threads, so each band has its own. The bands fill
    // different elements of strips, whose size is fixed beforehand, so no lock is needed.
    ForEachBand(layout.strips, layout.rowBytes * image.Height() / layout.strips, [&](int64_t first, int64_t last) {
        TiffHandle file;
        PrepareCompression(file, image, layout);
        std::vector<uint8_t> rows(size_t(layout.stripRows * layout.rowBytes));
        for (int64_t strip = first; strip < last; ++strip) {
            const int64_t top = strip * layout.stripRows,
                          bottom = std::min<int64_t>(top + layout.stripRows, image.Height());
            for (int64_t y = top; y < bottom; ++y)
                FillRow(image, int(y), rows.data() + (y - top) * layout.rowBytes);
            if (TIFFWriteEncodedStrip(file, uint32_t(strip), rows.data(), (bottom - top) * layout.rowBytes) < 0)
                file.ThrowError();
            strips[size_t(strip)] = file.TakeWritten();
        }
    });
    return strips;
}

// ---- entries

TiffEntry ColorMap(const PackedDib& image)
{
    // The table has all reds, then all greens, then all blues. Times 257 spreads 8 bits over 16:
    // 0x80 becomes 0x8080 and 255 becomes 65535.
    std::vector<uint16_t> colors;
    for (const auto channel : {&RgbQuad::red, &RgbQuad::green, &RgbQuad::blue})
        for (const RgbQuad& color : image.Palette())
            colors.push_back(uint16_t(color.*channel * 257));
    return TiffShorts(TIFFTAG_COLORMAP, colors);
}

std::vector<TiffEntry> PictureEntries(const PackedDib& image, const StripLayout& layout)
{
    const auto channels = uint16_t(Channels(image));
    const bool hasPalette = PaletteEntries(image.BitCount()) > 0 && !HasGrayPalette(image);
    const uint16_t photometric = hasPalette      ? PHOTOMETRIC_PALETTE
                                 : channels == 1 ? PHOTOMETRIC_MINISBLACK
                                                 : PHOTOMETRIC_RGB;
    std::vector<TiffEntry> entries = {
        TiffLongs(TIFFTAG_IMAGEWIDTH, {uint32_t(image.Width())}),
        TiffLongs(TIFFTAG_IMAGELENGTH, {uint32_t(image.Height())}),
        TiffShorts(TIFFTAG_BITSPERSAMPLE, std::vector(channels, uint16_t(SampleBits(image)))),
        TiffShorts(TIFFTAG_COMPRESSION, {uint16_t(layout.compression)}),
        TiffShorts(TIFFTAG_PHOTOMETRIC, {photometric}),
        TiffShorts(TIFFTAG_SAMPLESPERPIXEL, {channels}),
        TiffShorts(TIFFTAG_PLANARCONFIG, {PLANARCONFIG_CONTIG}),
        TiffLongs(TIFFTAG_ROWSPERSTRIP, {uint32_t(layout.stripRows)}),
    };
    if (layout.hasPredictor) entries.push_back(TiffShorts(TIFFTAG_PREDICTOR, {PREDICTOR_HORIZONTAL}));
    if (hasPalette) entries.push_back(ColorMap(image));
    return entries;
}

// A file that grows from its header on. Its first directory comes last, when all offsets are known.
class TiffFile {
public:
    TiffFile(int64_t expectedBytes, bool isBig) : m_bytes(ReserveBuffer(expectedBytes)), m_isBig(isBig)
    {
        // The signature contains zero bytes, so its length is given. The zeros after it are room
        // for the offset of the first directory, which Finish fills in.
        m_bytes += isBig ? QByteArray("II\x2B\0\x08\0\0\0", 8) : QByteArray("II\x2A\0", 4);
        m_bytes += QByteArray(isBig ? 8 : 4, '\0');
    }

    // Starts at the next even offset, as TIFF asks: after 13 bytes the space begins at 14. The
    // caller has to fill it. Growing may move the buffer, so pointers from At hold only until the
    // next call.
    uint64_t AddSpace(int64_t size)
    {
        const qsizetype offset = (m_bytes.size() + 1) / 2 * 2;
        m_bytes.resize(offset + size);
        return uint64_t(offset);
    }
    uint8_t* At(uint64_t offset) { return reinterpret_cast<uint8_t*>(m_bytes.data()) + offset; }
    uint64_t Add(const QByteArray& bytes)
    {
        const uint64_t offset = AddSpace(bytes.size());
        std::memcpy(At(offset), bytes.constData(), size_t(bytes.size()));
        return offset;
    }
    uint64_t Add(const std::vector<TiffEntry>& directory)
    {
        // The directory has to be written for the place where it will stand. AddSpace computes
        // that offset again a moment later, so both roundings must stay alike.
        return Add(WriteTiffDirectory(directory, uint64_t(m_bytes.size() + 1) / 2 * 2, m_isBig));
    }
    TiffEntry Offsets(uint16_t tag, const std::vector<uint64_t>& offsets) const
    {
        return m_isBig ? TiffNumbers(tag, TiffType::Long8, offsets) : TiffLongs(tag, {offsets.begin(), offsets.end()});
    }
    QByteArray Finish(const std::vector<TiffEntry>& first)
    {
        const uint64_t offset = Add(first);
        // The first 4 bytes of the 64-bit number are its low half on a little-endian machine,
        // which is also what the II in the header promises.
        std::memcpy(At(m_isBig ? 8 : 4), &offset, m_isBig ? 8 : 4);
        return m_bytes;
    }

private:
    QByteArray m_bytes;
    bool m_isBig;
};

// They are converted straight into the file.
uint64_t AddUncompressedRows(TiffFile& file, const PackedDib& image, const StripLayout& layout)
{
    const int64_t size = layout.rowBytes * image.Height();
    const uint64_t offset = file.AddSpace(size);
    // The address is taken once, before the threads start, because data() may detach the array.
    // Nothing resizes the file while they run, and each writes its own rows.
    ForEachBand(image.Height(), layout.rowBytes, [&, start = file.At(offset)](int64_t first, int64_t last) {
        for (int64_t y = first; y < last; ++y)
            FillRow(image, int(y), start + y * layout.rowBytes);
    });
    return offset;
}

// The capture data: what EXIF has in its first directory belongs to the picture's own, the others are put beside it.
std::vector<TiffEntry> AddExif(TiffFile& file, const QByteArray& exif)
{
    // Offsets in the EXIF block count from its own start and mean nothing in the new file. So the
    // EXIF and GPS directories are copied into the file first, and their entries replaced by ones
    // with the new offsets.
    const TiffStructure structure(exif);
    TiffDirectory first = structure.First();
    for (TiffEntry& entry : first.entries)
        if (entry.tag == TIFFTAG_EXIFIFD || entry.tag == TIFFTAG_GPSIFD)
            entry = file.Offsets(entry.tag, {file.Add(structure.At(uint64_t(first.Number(entry.tag))).entries)});
    return first.entries;
}

// The places and sizes of the strips in the file.
struct StripPlaces {
    std::vector<uint64_t> offsets, sizes;
};

QByteArray FinishPicture(TiffFile& file, const PackedDib& image, const Codec::Extras& extras, const StripLayout& layout,
                         const StripPlaces& places, const std::vector<TiffEntry>& special = {})
{
    std::vector<TiffEntry> entries = AddExif(file, extras.exif);
    std::ranges::copy(PictureEntries(image, layout), std::back_inserter(entries));
    entries.push_back(file.Offsets(TIFFTAG_STRIPOFFSETS, places.offsets));
    entries.push_back(file.Offsets(TIFFTAG_STRIPBYTECOUNTS, places.sizes));
    if (const QByteArray resources = WriteTiffResources({extras.blob, SignificantBitsOf(image)}); !resources.isEmpty())
        entries.push_back({TIFFTAG_PHOTOSHOP, TiffType::Byte, resources});
    // A special entry replaces any with its tag, even an earlier special one, so the last of two
    // wins.
    for (const TiffEntry& entry : special) {
        std::erase_if(entries, [&](const TiffEntry& usual) { return usual.tag == entry.tag; });
        entries.push_back(entry);
    }
    return file.Finish(entries);
}

Codec::Decoded Decode(std::span<const uint8_t> bytes, Progress* progress)
{
    return ReadTiff({bytes}, progress);
}

QByteArray Encode(const PackedDib& image, const Codec::Extras& extras, const SaveOptions& options)
{
    return WriteTiff(image, extras, options.tiff);
}

bool Matches(std::span<const uint8_t> bytes)
{
    const QByteArrayView start(bytes.data(), qsizetype(std::min<size_t>(bytes.size(), 4)));
    return start == QByteArrayView("II\x2A\0", 4) || start == QByteArrayView("MM\0\x2A", 4) ||
           start == QByteArrayView("II\x2B\0", 4) || start == QByteArrayView("MM\0\x2B", 4);
}

} // namespace

QByteArray WriteTiff(const PackedDib& image, const Codec::Extras& extras, TiffCompression compression,
                     const std::vector<TiffEntry>& special)
{
    const StripLayout layout = StripLayoutFor(image, compression);
    // The strips are compressed before the file is begun, because their total size decides whether
    // it needs 64-bit offsets.
    const std::vector<QByteArray> strips =
        compression == TiffCompression::None ? std::vector<QByteArray>() : CompressStrips(image, layout);
    // The extra megabyte is for EXIF data, directories and resources, the 1 per strip for the byte
    // that AddSpace may skip.
    int64_t expected = extras.blob.size() + (1 << 20) + (strips.empty() ? layout.rowBytes * image.Height() : 0);
    for (const QByteArray& strip : strips)
        expected += strip.size() + 1;

    TiffFile file(expected, expected > std::numeric_limits<uint32_t>::max());
    StripPlaces places;
    for (const QByteArray& strip : strips) {
        places.offsets.push_back(file.Add(strip));
        places.sizes.push_back(uint64_t(strip.size()));
    }
    if (strips.empty()) {
        places.offsets.push_back(AddUncompressedRows(file, image, layout));
        places.sizes.push_back(uint64_t(layout.rowBytes * image.Height()));
    }
    return FinishPicture(file, image, extras, layout, places, special);
}

void WriteTiffInParts(const PackedDib& image, const Codec::Extras& extras, const WritePart& write, Progress& progress)
{
    constexpr int64_t kPart = 1 << 20, kAlignment = 16;
    const StripLayout layout = StripLayoutFor(image, TiffCompression::None);
    const int64_t pixels = layout.rowBytes * image.Height(), expected = extras.blob.size() + kPart;
    // Builds everything but the pixels. It runs twice, with offset 0 to learn the length and then
    // with the real one. Both runs choose the same kind of file, as the expected size is the same,
    // so the offset takes equally many bytes.
    const auto beforePixels = [&](uint64_t offset) {
        TiffFile file(expected, expected + pixels > std::numeric_limits<uint32_t>::max());
        return FinishPicture(file, image, extras, layout, {{offset}, {uint64_t(pixels)}});
    };
    // The pixels come last. Where they begin doesn't change how long the rest is.
    const int64_t start = (beforePixels(0).size() + kAlignment - 1) / kAlignment * kAlignment;
    // Zeros fill the gap up to the pixels: 1000 bytes before them give 1015 / 16 * 16 = 1008.
    write(beforePixels(uint64_t(start)).leftJustified(start, '\0'));

    const int64_t partRows = std::max<int64_t>(1, kPart / layout.rowBytes);
    for (int64_t top = 0; top < image.Height(); top += partRows) {
        const int64_t bottom = std::min<int64_t>(top + partRows, image.Height());
        QByteArray part((bottom - top) * layout.rowBytes, Qt::Uninitialized);
        for (int64_t y = top; y < bottom; ++y)
            FillRow(image, int(y), reinterpret_cast<uint8_t*>(part.data()) + (y - top) * layout.rowBytes);
        write(part);
        // The total is twice the height, so the last row brings it to one half.
        progress.Report(double(bottom), 2.0 * image.Height());
    }
}

// Each resource is a start mark, a number, the name with its length, a size and the data,
// big-endian whatever the file around it uses. Significant bits alone take 4 + 2 + 8 + 4 + 1 + 1 =
// 20 bytes, the last being padding that the size doesn't count.
QByteArray WriteTiffResources(const TiffResources& resources)
{
    ByteWriter writer(ByteOrder::Big);
    const auto add = [&](Resource id, QByteArrayView data) {
        writer.Append(SpanOf(kResourceStart));
        writer.Write(id);
        writer.Write(uint8_t(kResourceName.size()));
        writer.Append(SpanOf(kResourceName));
        writer.Write(uint32_t(data.size()));
        writer.Append(SpanOf(data));
        writer.AppendZeros(size_t(data.size() % 2));
    };
    const char bits = char(resources.significantBits);
    if (!resources.blob.isEmpty()) add(MeasurementBlob, resources.blob);
    if (bits < 16) add(SignificantBits, {&bits, 1});
    return writer.Bytes();
}

// Other programs may have put their resources beside ours. A list that breaks off ends there: the picture counts more.
TiffResources ReadTiffResources(const QByteArray& file)
{
    TiffResources resources;
    const QByteArray list = TiffStructure(file).First().Bytes(TIFFTAG_PHOTOSHOP);
    ByteReader reader(list, ByteOrder::Big);
    const auto take = [&reader](size_t count) {
        const auto bytes = reader.Take(std::min(count, reader.Left()));
        return QByteArrayView(bytes.data(), qsizetype(bytes.size()));
    };
    while (take(4) == kResourceStart && reader.Left() > 3) {
        const auto id = reader.Read<uint16_t>();
        // A name of length 4 is taken as 5 bytes, the last being padding, and an empty one as 1
        // byte.
        const QByteArrayView name = take(reader.Read<uint8_t>() | 1u); // with its length, an even number of bytes
        if (reader.Left() < 4) break;
        const size_t size = reader.Read<uint32_t>();
        const QByteArrayView data = take(size);
        take(size % 2);
        resources.hasForeign |= name != kResourceName;
        // Data that is cut off isn't used, and data[0] below needs at least one byte.
        if (name != kResourceName || size_t(data.size()) < size || size == 0) continue;
        if (id == MeasurementBlob) resources.blob = data.toByteArray();
        // 9 to 15 are accepted; anything else leaves the 16 that stands for full samples.
        if (id == SignificantBits && data[0] > 8 && data[0] < 16) resources.significantBits = data[0];
    }
    return resources;
}

const Codec TiffCodec = {Matches, Decode, Encode};
