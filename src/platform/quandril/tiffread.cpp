#include "base/parallel.h"
#include "platform/quandril/tiff.h"
#include "platform/quandril/tiffhandle.h"

#include <atomic>
#include <cstdlib>
#include <cstring>
#include <limits>
#include <mutex>

namespace {

// How the picture lies in the file.
struct Layout {
    explicit Layout(const TiffHandle& file)
        : width(file.Field<uint32_t>(TIFFTAG_IMAGEWIDTH)), height(file.Field<uint32_t>(TIFFTAG_IMAGELENGTH)),
          bits(file.Field<uint16_t>(TIFFTAG_BITSPERSAMPLE)), samples(file.Field<uint16_t>(TIFFTAG_SAMPLESPERPIXEL)),
          photometric(file.Field<uint16_t>(TIFFTAG_PHOTOMETRIC)), format(file.Field<uint16_t>(TIFFTAG_SAMPLEFORMAT)),
          compression(file.Field<uint16_t>(TIFFTAG_COMPRESSION)),
          isPlanar(file.Field<uint16_t>(TIFFTAG_PLANARCONFIG) == PLANARCONFIG_SEPARATE && samples > 1)
    {
        if (bits < 1 || bits > 64 || samples < 1) ThrowDamaged();
        CheckPictureSize(width, height, bits * samples);
        if (bits >= 8) CheckPixelsPerByte(width, height, file.Size());
        if (compression == COMPRESSION_NONE && width * height / 8 * bits * samples > int64_t(file.Size()))
            ThrowDamaged();
        if (TIFFIsTiled(file)) {
            tileWidth = file.Field<uint32_t>(TIFFTAG_TILEWIDTH);
            blockRows = file.Field<uint32_t>(TIFFTAG_TILELENGTH);
            CheckPictureSize(tileWidth, blockRows, bits * samples);
        } else if (compression != COMPRESSION_NONE) {
            blockRows = std::clamp<int64_t>(file.Field<uint32_t>(TIFFTAG_ROWSPERSTRIP), 1, height);
        }
    }

    bool IsColor() const { return photometric == PHOTOMETRIC_RGB || (photometric == kLinearRaw && samples >= 3); }
    bool IsGray() const
    {
        return photometric == PHOTOMETRIC_MINISBLACK || photometric == PHOTOMETRIC_MINISWHITE ||
               photometric == PHOTOMETRIC_CFA || (photometric == kLinearRaw && samples < 3);
    }
    int Channels() const { return IsColor() ? 3 : 1; }

    static constexpr int kLinearRaw = 34892; // of DNG files
    int64_t width, height;
    int bits, samples, photometric, format, compression;
    bool isPlanar;
    int64_t tileWidth = 0; // 0: strips
    int64_t blockRows = 1; // that can be read without those before them
};

// A decoded piece of a row: all samples of its pixels, or one of each when the file keeps the colours apart.
struct Piece {
    int64_t x, y, width;
    int plane;
    const uint8_t* bytes;
};

// Calls store(piece) for the whole picture, on all cores.
template <class Store>
void ForEachPiece(std::span<const uint8_t> bytes, const Layout& layout, Progress* progress, const Store& store)
{
    const int64_t blocks = (layout.height + layout.blockRows - 1) / layout.blockRows;
    const int planes = layout.isPlanar ? layout.Channels() : 1;
    std::atomic<int64_t> done = 0;

    const int64_t blockBytes = layout.width * layout.blockRows * layout.bits * layout.samples / 8;

    ForEachBand(blocks, blockBytes, [&](int64_t first, int64_t last) {
        const TiffHandle file(bytes); // it remembers where it reads, so each thread needs its own
        const tmsize_t rowBytes = layout.tileWidth ? TIFFTileRowSize(file) : TIFFScanlineSize(file);
        const int64_t top = first * layout.blockRows, bottom = std::min(last * layout.blockRows, layout.height);
        // A damaged file may claim enormous rows. This memory costs nothing until it is filled.
        const size_t size = size_t(layout.tileWidth ? TIFFTileSize(file) : rowBytes);
        const std::unique_ptr<uint8_t, decltype(&std::free)> memory(static_cast<uint8_t*>(std::calloc(size, 1)),
                                                                    std::free);
        if (!memory) throw Failure("ids_memory");
        uint8_t* buffer = memory.get();

        const auto readTiles = [&](int plane, int64_t y) {
            for (int64_t x = 0; x < layout.width; x += layout.tileWidth) {
                if (TIFFReadTile(file, buffer, uint32_t(x), uint32_t(y), 0, uint16_t(plane)) < 0) file.ThrowError();
                const int64_t width = std::min(layout.tileWidth, layout.width - x);
                for (int64_t row = 0; row < std::min(layout.blockRows, bottom - y); ++row)
                    store(Piece{x, y + row, width, plane, buffer + row * rowBytes});
            }
        };
        const auto readRow = [&](int plane, int64_t y) {
            if (TIFFReadScanline(file, buffer, uint32_t(y), uint16_t(plane)) < 0) file.ThrowError();
            store(Piece{0, y, layout.width, plane, buffer});
        };
        for (int plane = 0; plane < planes; ++plane)
            for (int64_t y = top; y < bottom; y += layout.tileWidth ? layout.blockRows : 1) {
                ReportRow(progress, done += layout.tileWidth ? layout.blockRows : 1, layout.height * planes);
                layout.tileWidth ? readTiles(plane, y) : readRow(plane, y);
            }
    });
}

// ---- pictures that the program holds as they are: bits of a palette or of grey, and 8-bit colour

PackedDib ReadIndexed(std::span<const uint8_t> bytes, const Layout& layout, Progress* progress)
{
    PackedDib image(int(layout.width), int(layout.height), layout.bits);
    const TopRows rows(image);
    const uint8_t flip = layout.photometric == PHOTOMETRIC_MINISWHITE ? 0xFF : 0;
    ForEachPiece(bytes, layout, progress, [&](const Piece& piece) {
        const int64_t count = (piece.width * layout.bits + 7) / 8;
        std::transform(piece.bytes, piece.bytes + count, rows[piece.y] + piece.x * layout.bits / 8,
                       [flip](uint8_t value) { return uint8_t(value ^ flip); });
    });
    return image;
}

PackedDib ReadColor8(std::span<const uint8_t> bytes, const Layout& layout, Progress* progress)
{
    PackedDib image(int(layout.width), int(layout.height), 24);
    const TopRows rows(image);
    ForEachPiece(bytes, layout, progress, [&](const Piece& piece) {
        SwapColors(piece.bytes, layout.samples, piece.width, rows[piece.y] + 3 * piece.x);
    });
    return image;
}

// ---- samples of any width up to 16 bits

// They lie side by side without gaps, the highest bit first.
void Unpack(const uint8_t* in, int bits, int64_t count, uint16_t* out)
{
    if (bits == 16) {
        std::memcpy(out, in, size_t(count) * 2);
        return;
    }
    uint32_t held = 0;
    int heldBits = 0;
    for (int64_t i = 0; i < count; ++i) {
        for (; heldBits < bits; heldBits += 8)
            held = held << 8 | *in++;
        heldBits -= bits;
        out[i] = uint16_t(held >> heldBits & ((1u << bits) - 1));
    }
}

// What becomes of each possible sample, so that the loop over the pixels knows nothing of kinds and depths.
std::vector<uint16_t> SampleTable(const Layout& layout, int significantBits, int newLargest)
{
    const int dropped = layout.bits - significantBits, largest = (1 << significantBits) - 1;
    std::vector<uint16_t> table(size_t(1) << layout.bits);
    for (size_t sample = 0; sample < table.size(); ++sample) {
        const int64_t value =
            int64_t(layout.photometric == PHOTOMETRIC_MINISWHITE ? table.size() - 1 - sample : sample);
        const bool asItIs = largest == newLargest || layout.photometric == PHOTOMETRIC_PALETTE;
        table[sample] = uint16_t(asItIs ? value >> dropped : ((value >> dropped) * newLargest + largest / 2) / largest);
    }
    return table;
}

template <class Sample>
void FillFromSamples(std::span<const uint8_t> bytes, const Layout& layout, const std::vector<uint16_t>& table,
                     PackedDib& image, Progress* progress)
{
    const TopRows rows(image);
    const int channels = layout.Channels(), step = layout.isPlanar ? 1 : layout.samples;
    ForEachPiece(bytes, layout, progress, [&](const Piece& piece) {
        thread_local std::vector<uint16_t> samples;
        samples.resize(size_t(piece.width) * size_t(step));
        Unpack(piece.bytes, layout.bits, int64_t(samples.size()), samples.data());
        for (int i = 0; i < (layout.isPlanar ? 1 : channels); ++i) {
            const int channel = layout.isPlanar ? piece.plane : i;
            const uint16_t* in = samples.data() + i;
            auto* out = reinterpret_cast<Sample*>(rows[piece.y]) + piece.x * channels + (channels - 1 - channel);
            for (int64_t x = 0; x < piece.width; ++x, in += step, out += channels)
                *out = Sample(table[*in]);
        }
    });
}

PackedDib ReadSamples(std::span<const uint8_t> bytes, const Layout& layout, int significantBits, Progress* progress)
{
    if (layout.bits != 16) significantBits = layout.bits;
    PackedDib image(int(layout.width), int(layout.height), BitCountFor(layout.Channels(), significantBits));
    const std::vector<uint16_t> table = SampleTable(layout, significantBits, SampleMax(image.BitCount()));
    if (SampleMax(image.BitCount()) > 255)
        FillFromSamples<uint16_t>(bytes, layout, table, image, progress);
    else
        FillFromSamples<uint8_t>(bytes, layout, table, image, progress);
    return image;
}

// ---- measured values: fractions, signed or large numbers. Their range becomes that of 16 bits.

template <class Number> float ValueAt(const uint8_t* in, int64_t index)
{
    Number value;
    std::memcpy(&value, in + index * int64_t(sizeof(value)), sizeof(value));
    return float(value);
}

constexpr struct {
    int format, bits;
    float (*valueAt)(const uint8_t* in, int64_t index);
} kNumberKinds[] = {
    {SAMPLEFORMAT_IEEEFP, 32, ValueAt<float>}, {SAMPLEFORMAT_IEEEFP, 64, ValueAt<double>},
    {SAMPLEFORMAT_INT, 8, ValueAt<int8_t>},    {SAMPLEFORMAT_INT, 16, ValueAt<int16_t>},
    {SAMPLEFORMAT_INT, 32, ValueAt<int32_t>},  {SAMPLEFORMAT_UINT, 32, ValueAt<uint32_t>},
};

PackedDib ReadMeasured(std::span<const uint8_t> bytes, const Layout& layout, Progress* progress)
{
    const auto kind = std::ranges::find_if(
        kNumberKinds, [&](const auto& row) { return row.format == layout.format && row.bits == layout.bits; });
    if (kind == std::end(kNumberKinds)) throw Failure("ids_unsupportformat");
    const int channels = layout.Channels(), step = layout.isPlanar ? 1 : layout.samples;

    // The file is read twice: first to see how far the values reach.
    std::mutex mutex;
    float low = std::numeric_limits<float>::max(), high = std::numeric_limits<float>::lowest();
    ForEachPiece(bytes, layout, progress, [&](const Piece& piece) {
        float pieceLow = std::numeric_limits<float>::max(), pieceHigh = std::numeric_limits<float>::lowest();
        for (int64_t i = 0; i < piece.width * step; ++i) {
            const float value = kind->valueAt(piece.bytes, i);
            if (i % step >= channels || !std::isfinite(value)) continue;
            pieceLow = std::min(pieceLow, value);
            pieceHigh = std::max(pieceHigh, value);
        }
        std::lock_guard lock(mutex);
        low = std::min(low, pieceLow);
        high = std::max(high, pieceHigh);
    });

    PackedDib image(int(layout.width), int(layout.height), 16 * channels);
    const TopRows rows(image);
    const double scale = high > low ? 65535 / (double(high) - double(low)) : 0;
    ForEachPiece(bytes, layout, progress, [&](const Piece& piece) {
        auto* out = reinterpret_cast<uint16_t*>(rows[piece.y]) + piece.x * channels;
        for (int64_t x = 0; x < piece.width; ++x, out += channels)
            for (int i = 0; i < (layout.isPlanar ? 1 : channels); ++i) {
                const float value = kind->valueAt(piece.bytes, x * step + i);
                const double level = value > low ? std::min((double(value) - double(low)) * scale + 0.5, 65535.0) : 0;
                out[channels - 1 - (layout.isPlanar ? piece.plane : i)] = uint16_t(level);
            }
    });
    return image;
}

// ---- all else that the library can show in 8-bit colour: printers' inks, colour differences, colour by luminance

PackedDib ReadByLibrary(TiffHandle& file, const Layout& layout)
{
    CheckPictureSize(layout.width, layout.height, 32 + 24);
    PackedDib rgba(int(layout.width), int(layout.height), 32);
    TIFFSetField(file, TIFFTAG_ORIENTATION, ORIENTATION_TOPLEFT); // it is turned with all other formats
    if (!TIFFReadRGBAImageOriented(file, uint32_t(layout.width), uint32_t(layout.height),
                                   reinterpret_cast<uint32_t*>(rgba.EditBits()), ORIENTATION_BOTLEFT, 1))
        file.ThrowError();
    PackedDib image(int(layout.width), int(layout.height), 24);
    const TopRows rows(image);
    for (int y = 0; y < image.Height(); ++y)
        SwapColors(rgba.Row(y), 4, image.Width(), rows[y]);
    return image;
}

void ReadPalette(const TiffHandle& file, const Layout& layout, PackedDib& image)
{
    uint16_t *red = nullptr, *green = nullptr, *blue = nullptr;
    if (!TIFFGetField(file, TIFFTAG_COLORMAP, &red, &green, &blue)) ThrowDamaged();
    const size_t count = size_t(1) << layout.bits;
    // Some writers fill in 8 bits where 16 are meant.
    const bool isNarrow = std::max({*std::max_element(red, red + count), *std::max_element(green, green + count),
                                    *std::max_element(blue, blue + count)}) < 256;
    const int shift = isNarrow ? 0 : 8;
    const auto palette = image.EditPalette();
    for (size_t i = 0; i < count; ++i)
        palette[i] = {uint8_t(blue[i] >> shift), uint8_t(green[i] >> shift), uint8_t(red[i] >> shift)};
}

PackedDib ReadPicture(std::span<const uint8_t> bytes, int significantBits, Progress* progress)
{
    TiffHandle file(bytes);
    const Layout layout(file);
    const bool isPalette = layout.photometric == PHOTOMETRIC_PALETTE && layout.bits <= 8;
    const bool isNumber = layout.format != SAMPLEFORMAT_UINT && layout.format != SAMPLEFORMAT_VOID;
    // A compression for bits that only knows whole strips.
    const bool isByStrip = layout.compression == COMPRESSION_JBIG;
    if (isByStrip || !(isPalette || layout.IsGray() || layout.IsColor()) || layout.samples < layout.Channels())
        return ReadByLibrary(file, layout);
    if (isNumber || layout.bits > 16) return ReadMeasured(bytes, layout, progress);
    if (layout.IsColor() && layout.bits == 8 && !layout.isPlanar) return ReadColor8(bytes, layout, progress);

    const bool isIndexed = layout.samples == 1 && (layout.bits == 1 || layout.bits == 4 || layout.bits == 8);
    PackedDib image =
        isIndexed ? ReadIndexed(bytes, layout, progress) : ReadSamples(bytes, layout, significantBits, progress);
    if (isPalette) ReadPalette(file, layout, image);
    return image;
}

} // namespace

// The whole file is a structure like an EXIF block, so it is handed on as one.
Codec::Decoded ReadTiff(std::span<const uint8_t> bytes, Progress* progress)
{
    const QByteArray file = ViewOf(bytes);
    const TiffResources resources = ReadTiffResources(file);
    return {ReadPicture(bytes, resources.significantBits, progress), file, resources.blob};
}
