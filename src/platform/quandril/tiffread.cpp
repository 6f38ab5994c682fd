/*
 * Decodes TIFF pictures into packed DIBs. ReadPicture takes the Layout from the file and picks a
 * reader: a direct copy for indexed pixels and 8-bit colour, a lookup table for other samples up
 * to 16 bits, two passes for numbers whose range must be found first, and libtiff's RGBA
 * conversion for the rest. All but the last get their rows through ForEachPiece, which decodes
 * blocks on several threads, each with its own handle, and calls back from them at once. ReadTiff
 * adds private resources, capture data and notes of what is lost.
 */
#include "base/parallel.h"
#include "platform/quandril/tiff.h"
#include "platform/quandril/tiffhandle.h"

#include <QRegularExpression>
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
        // Depth and samples are checked before they are multiplied, and the size before anything
        // is allocated for it.
        if (bits < 1 || bits > 64 || samples < 1) ThrowDamaged();
        CheckPictureSize(width, height, bits * samples);
        if (bits >= 8) CheckPixelsPerByte(width, height, file.Size());
        const int fullPlanes = photometric == PHOTOMETRIC_YCBCR ? 1 : samples; // chroma may be subsampled
        // Uncompressed pixels must really be in the file: 1000 x 1000 in 8-bit RGB need 125000 * 8
        // * 3 = 3000000 bytes. For YCbCr just one plane is demanded.
        if (compression == COMPRESSION_NONE && width * height / 8 * bits * fullPlanes > int64_t(file.Size()))
            ThrowDamaged();
        if (TIFFIsTiled(file)) {
            tileWidth = file.Field<uint32_t>(TIFFTAG_TILEWIDTH);
            blockRows = file.Field<uint32_t>(TIFFTAG_TILELENGTH);
            CheckPictureSize(tileWidth, blockRows, bits * samples);
        } else if (compression != COMPRESSION_NONE) {
            // Rows of a compressed strip can be decoded only from its start, so the strip is the
            // block. A file without this field gets a huge default, which the upper limit turns
            // into one strip. Uncompressed rows stay blocks of their own.
            blockRows = std::clamp<int64_t>(file.Field<uint32_t>(TIFFTAG_ROWSPERSTRIP), 1, height);
        }
    }

    // Rounded up, as row 0 is among them: 10 rows in steps of 3 leave rows 0, 3, 6 and 9, and (10
    // + 2) / 3 = 4.
    int Rows() const { return int((height + rowStep - 1) / rowStep); }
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
    int64_t rowStep = 1;   // from one row that is wanted to the next
};

// Describes the file for the message, for instance "TIFF, 16-bit CMYK, compression LZW". Unsigned
// samples and unlisted colour spaces get no word, and a scheme that libtiff doesn't know appears
// as its number.
[[noreturn]] void ThrowUnsupportedTiff(const Layout& layout)
{
    constexpr std::pair<int, const char*> kFormats[] = {{SAMPLEFORMAT_INT, " signed"},
                                                        {SAMPLEFORMAT_IEEEFP, " floating-point"},
                                                        {SAMPLEFORMAT_COMPLEXINT, " complex"},
                                                        {SAMPLEFORMAT_COMPLEXIEEEFP, " complex"}};
    constexpr std::pair<int, const char*> kColorSpaces[] = {
        {PHOTOMETRIC_RGB, " RGB"},      {PHOTOMETRIC_PALETTE, " palette"}, {PHOTOMETRIC_SEPARATED, " CMYK"},
        {PHOTOMETRIC_YCBCR, " YCbCr"},  {PHOTOMETRIC_CIELAB, " L*a*b*"},   {PHOTOMETRIC_ICCLAB, " L*a*b*"},
        {PHOTOMETRIC_ITULAB, " L*a*b*"}};
    QString kind = QStringLiteral("TIFF, %1-bit").arg(layout.bits);
    for (const auto& [format, name] : kFormats)
        if (format == layout.format) kind += QLatin1String(name);
    for (const auto& [photometric, name] : kColorSpaces)
        if (photometric == layout.photometric) kind += QLatin1String(name);
    if (layout.compression != COMPRESSION_NONE) {
        const TIFFCodec* codec = TIFFFindCODEC(uint16_t(layout.compression));
        kind += QStringLiteral(", compression ") +
                (codec ? QLatin1String(codec->name) : QString::number(layout.compression));
    }
    ThrowUnsupported(kind);
}

// A decoded piece of a row: all samples of its pixels, or one of each in a planar file.
struct Piece {
    int64_t x, y, width; // y among the rows that are wanted
    int plane;
    // Lies in the thread's buffer, which the next read overwrites, so it holds good only during
    // the call.
    const uint8_t* bytes;
};

// Calls storePiece(piece) for the whole picture, on all cores.
template <class Store>
void ForEachPiece(const TiffSource& source, const Layout& layout, Progress* progress, const Store& storePiece)
{
    // With rowStep 3, rows 0, 3 and 6 are passed on as 0, 1 and 2, and the others dropped.
    const auto store = [&](Piece piece) {
        if (piece.y % layout.rowStep != 0) return;
        piece.y /= layout.rowStep;
        storePiece(piece);
    };
    const int64_t blocks = (layout.height + layout.blockRows - 1) / layout.blockRows;
    const int planes = layout.isPlanar ? layout.Channels() : 1;
    std::atomic<int64_t> done = 0;

    const int64_t blockBytes = layout.width * layout.blockRows * layout.bits * layout.samples / 8;

    // Bands consist of whole blocks, so no strip or tile is decoded by two threads, and no row of
    // the result is stored by two of them. storePiece can therefore write its rows without a lock,
    // but needs one for anything else it shares.
    ForEachBand(blocks, blockBytes, [&](int64_t first, int64_t last) {
        const TiffHandle file(source); // it remembers where it reads, so each thread needs its own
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
                // Tiles at the right and bottom edges may reach beyond the picture; what lies
                // outside isn't stored.
                const int64_t width = std::min(layout.tileWidth, layout.width - x);
                for (int64_t row = 0; row < std::min(layout.blockRows, bottom - y); ++row)
                    store(Piece{x, y + row, width, plane, buffer + row * rowBytes});
            }
        };
        const auto readRow = [&](int plane, int64_t y) {
            // Unwanted rows are skipped unread where each stands alone. In a compressed strip they
            // have to be decoded, as the next ones build on them.
            if (layout.blockRows == 1 && y % layout.rowStep != 0) return;
            if (TIFFReadScanline(file, buffer, uint32_t(y), uint16_t(plane)) < 0) file.ThrowError();
            store(Piece{0, y, layout.width, plane, buffer});
        };
        // One plane after the other: switching planes at every row would make the library start
        // compressed strips anew each time.
        for (int plane = 0; plane < planes; ++plane)
            for (int64_t y = top; y < bottom; y += layout.tileWidth ? layout.blockRows : 1) {
                ReportRow(progress, done += layout.tileWidth ? layout.blockRows : 1, layout.height * planes);
                layout.tileWidth ? readTiles(plane, y) : readRow(plane, y);
            }
    });
}

// ---- pictures that the program holds as they are: bits of a palette or of grey, and 8-bit colour

PackedDib ReadIndexed(const TiffSource& source, const Layout& layout, Progress* progress)
{
    PackedDib image(int(layout.width), layout.Rows(), layout.bits);
    const auto rows = EditRows<uint8_t>(image);
    // Inverting all bits turns white-is-zero into black-is-zero at any depth: a 4-bit 0x3 becomes
    // 0xC.
    const uint8_t flip = layout.photometric == PHOTOMETRIC_MINISWHITE ? 0xFF : 0;
    ForEachPiece(source, layout, progress, [&](const Piece& piece) {
        const int64_t count = (piece.width * layout.bits + 7) / 8;
        // Needs tiles that begin on a whole byte: with 1 bit, a tile at x = 16 goes to byte 2.
        std::transform(piece.bytes, piece.bytes + count, rows[piece.y] + piece.x * layout.bits / 8,
                       [flip](uint8_t value) { return uint8_t(value ^ flip); });
    });
    return image;
}

PackedDib ReadColor8(const TiffSource& source, const Layout& layout, Progress* progress)
{
    PackedDib image(int(layout.width), layout.Rows(), 24);
    const auto rows = EditRows<uint8_t>(image);
    ForEachPiece(source, layout, progress, [&](const Piece& piece) {
        SwapColors(piece.bytes, layout.samples, piece.width, rows[piece.y] + 3 * piece.x);
    });
    return image;
}

// ---- samples of any width up to 16 bits

// They lie side by side without gaps, the highest bit first.
void Unpack(const uint8_t* in, int bits, int64_t count, uint16_t* out)
{
    // libtiff has already brought 16-bit samples into the byte order of the machine. The other
    // depths come as a stream of bits.
    if (bits == 16) {
        std::memcpy(out, in, size_t(count) * 2);
        return;
    }
    uint32_t held = 0;
    int heldBits = 0;
    for (int64_t i = 0; i < count; ++i) {
        // Two 12-bit samples lie in the bytes AB CD EF. After two bytes 16 bits are held, and the
        // upper 12 give 0xABC; the third byte fills the remaining 4 up to 12, for 0xDEF. Used bits
        // stay in held and are masked off. At most 22 bits are needed at once, so 32 suffice.
        for (; heldBits < bits; heldBits += 8)
            held = held << 8 | *in++;
        heldBits -= bits;
        out[i] = uint16_t(held >> heldBits & ((1u << bits) - 1));
    }
}

// What becomes of each possible sample, so that the loop over the pixels knows nothing of kinds and depths.
std::vector<uint16_t> SampleTable(const Layout& layout, int significantBits, int newMax)
{
    // dropped is above 0 when a 16-bit file has fewer significant bits. With 12, 0xABCA >> 4 gives
    // back the 0xABC that FillRow widened.
    const int dropped = layout.bits - significantBits, maxValue = (1 << significantBits) - 1;
    std::vector<uint16_t> table(size_t(1) << layout.bits);
    for (size_t sample = 0; sample < table.size(); ++sample) {
        const int64_t value =
            int64_t(layout.photometric == PHOTOMETRIC_MINISWHITE ? table.size() - 1 - sample : sample);
        // Palette samples are indexes, and scaling them would pick other colours.
        const bool asItIs = maxValue == newMax || layout.photometric == PHOTOMETRIC_PALETTE;
        // Adding half of maxValue rounds to the nearest: from 2 bits to 8, sample 1 becomes (1 *
        // 255 + 1) / 3 = 85.
        table[sample] = uint16_t(asItIs ? value >> dropped : ((value >> dropped) * newMax + maxValue / 2) / maxValue);
    }
    return table;
}

template <class Sample>
void FillFromSamples(const TiffSource& source, const Layout& layout, const std::vector<uint16_t>& table,
                     PackedDib& image, Progress* progress)
{
    const auto rows = EditRows<Sample>(image);
    const int channels = layout.Channels(), step = layout.isPlanar ? 1 : layout.samples;
    ForEachPiece(source, layout, progress, [&](const Piece& piece) {
        thread_local std::vector<uint16_t> samples;
        samples.resize(size_t(piece.width) * size_t(step));
        Unpack(piece.bytes, layout.bits, int64_t(samples.size()), samples.data());
        for (int i = 0; i < (layout.isPlanar ? 1 : channels); ++i) {
            // Files have red first, the picture blue, so channel 0 of 3 goes to place 2. A planar
            // piece fills one channel, and the calls for the other planes fill the rest.
            const int channel = layout.isPlanar ? piece.plane : i;
            const uint16_t* in = samples.data() + i;
            Sample* out = rows[piece.y] + piece.x * channels + (channels - 1 - channel);
            for (int64_t x = 0; x < piece.width; ++x, in += step, out += channels)
                *out = Sample(table[*in]);
        }
    });
}

Codec::Decoded ReadSamples(const TiffSource& source, const Layout& layout, int significantBits, Progress* progress)
{
    // The number from the private resource applies to 16-bit samples; in all other depths each bit
    // counts.
    if (layout.bits != 16) significantBits = layout.bits;
    PackedDib image(int(layout.width), layout.Rows(), BitCountFor(layout.Channels(), significantBits));
    const std::vector<uint16_t> table = SampleTable(layout, significantBits, SampleMax(image.BitCount()));
    if (IsDeep(image))
        FillFromSamples<uint16_t>(source, layout, table, image, progress);
    else
        FillFromSamples<uint8_t>(source, layout, table, image, progress);
    const bool scaled =
        SampleMax(image.BitCount()) != (1 << significantBits) - 1 && layout.photometric != PHOTOMETRIC_PALETTE;
    const bool isPacked = layout.bits > 8 && layout.bits < 16;
    return {
        .image = std::move(image), .losses = {.scaled = scaled}, .storedBits = isPacked && !scaled ? layout.bits : 0};
}

// ---- floating-point, signed and 32-bit samples. Whole numbers that fit into 16 bits are kept; otherwise their range
// becomes that of 16 bits.

using ValueReader = double (*)(const uint8_t* in, int64_t index);

template <class Number> double ValueAt(const uint8_t* in, int64_t index)
{
    Number value;
    std::memcpy(&value, in + index * int64_t(sizeof(value)), sizeof(value));
    return double(value);
}

constexpr struct {
    int format, bits;
    ValueReader valueAt;
} kNumberKinds[] = {
    {SAMPLEFORMAT_IEEEFP, 32, ValueAt<float>}, {SAMPLEFORMAT_IEEEFP, 64, ValueAt<double>},
    {SAMPLEFORMAT_INT, 8, ValueAt<int8_t>},    {SAMPLEFORMAT_INT, 16, ValueAt<int16_t>},
    {SAMPLEFORMAT_INT, 32, ValueAt<int32_t>},  {SAMPLEFORMAT_UINT, 32, ValueAt<uint32_t>},
};

struct ValueRange {
    // Starts as an empty range with low above high, so the first value sets both.
    double low = std::numeric_limits<double>::max(), high = std::numeric_limits<double>::lowest();
    bool allWhole = true, allFinite = true;

    void Add(double value)
    {
        if (std::isfinite(value))
            Add({value, value, value == std::floor(value), true});
        else
            allFinite = false;
    }
    void Add(const ValueRange& other)
    {
        low = std::min(low, other.low);
        high = std::max(high, other.high);
        allWhole &= other.allWhole;
        allFinite &= other.allFinite;
    }
    bool Fits16Bits() const { return allWhole && low >= 0 && high <= UINT16_MAX; }
};

ValueRange FindValueRange(const TiffSource& source, const Layout& layout, ValueReader valueAt, Progress* progress)
{
    const int channels = layout.Channels(), step = layout.isPlanar ? 1 : layout.samples;
    std::mutex mutex;
    ValueRange range;
    ForEachPiece(source, layout, progress, [&](const Piece& piece) {
        ValueRange part;
        // Extra samples such as alpha must not stretch the range: with 4 samples and 3 channels
        // every fourth is skipped.
        for (int64_t i = 0; i < piece.width * step; ++i)
            if (i % step < channels) part.Add(valueAt(piece.bytes, i));
        std::lock_guard lock(mutex);
        range.Add(part);
    });
    return range;
}

Codec::Decoded ReadNumbers(const TiffSource& source, const Layout& layout, Progress* progress)
{
    const auto kind = std::ranges::find_if(
        kNumberKinds, [&](const auto& row) { return row.format == layout.format && row.bits == layout.bits; });
    if (kind == std::end(kNumberKinds)) ThrowUnsupportedTiff(layout);
    const int channels = layout.Channels(), step = layout.isPlanar ? 1 : layout.samples;
    // The first pass over the pixels finds the range, the second converts them. Both keep to the
    // wanted rows, so a preview may be scaled differently from the full picture.
    const ValueRange range = FindValueRange(source, layout, kind->valueAt, progress);
    const bool fits = range.Fits16Bits();
    const double low = fits ? 0 : range.low;
    // Values from -1 to 1 get the scale 65535 / 2 = 32767.5, so 0 becomes 32768 after rounding. If
    // all are equal the scale is 0, which avoids a division by zero and makes the picture black.
    const double scale = fits ? 1 : range.high > low ? UINT16_MAX / (range.high - low) : 0;

    PackedDib image(int(layout.width), layout.Rows(), 16 * channels);
    const auto rows = EditRows<uint16_t>(image);
    ForEachPiece(source, layout, progress, [&](const Piece& piece) {
        uint16_t* out = rows[piece.y] + piece.x * channels;
        for (int64_t x = 0; x < piece.width; ++x, out += channels)
            for (int i = 0; i < (layout.isPlanar ? 1 : channels); ++i) {
                const double level = (kind->valueAt(piece.bytes, x * step + i) - low) * scale + 0.5;
                // NaN fails the comparison and becomes 0, and anything above 65535 is cut, because
                // converting either to an integer would be undefined.
                out[channels - 1 - (layout.isPlanar ? piece.plane : i)] =
                    level > 0 ? uint16_t(std::min(level, 65535.0)) : 0;
            }
    });
    return {.image = std::move(image), .losses = {.scaled = !fits, .clipped = !range.allFinite, .converted = true}};
}

// ---- all else that the library can show in 8-bit RGB: CMYK, YCbCr, L*a*b*, LogLuv

PackedDib ReadAsRgba(TiffHandle& file, const Layout& layout)
{
    char reason[1024];
    TIFFRGBAImage converter{};
    // Just a test whether the library can convert this kind, to tell an unsupported file from a
    // damaged one. The converter is ended at once, as the reading below makes its own.
    if (!TIFFRGBAImageBegin(&converter, file, 1, reason)) ThrowUnsupportedTiff(layout);
    TIFFRGBAImageEnd(&converter);
    CheckPictureSize(layout.width, layout.height, 32 + 24);
    PackedDib rgba(int(layout.width), int(layout.height), 32);
    TIFFSetField(file, TIFFTAG_ORIENTATION, ORIENTATION_TOPLEFT); // it is turned with all other formats
    // Rows are asked for from the bottom up, the order of a DIB in memory. rowStep plays no part
    // here: the result has the full height.
    if (!TIFFReadRGBAImageOriented(file, uint32_t(layout.width), uint32_t(layout.height),
                                   reinterpret_cast<uint32_t*>(rgba.EditBits()), ORIENTATION_BOTLEFT, 1))
        file.ThrowError();
    PackedDib image(int(layout.width), int(layout.height), 24);
    const auto rows = EditRows<uint8_t>(image);
    for (int y = 0; y < image.Height(); ++y)
        SwapColors(rgba.Row(y), 4, image.Width(), rows[y]);
    return image;
}

void ReadPalette(const TiffHandle& file, const Layout& layout, PackedDib& image)
{
    uint16_t *red = nullptr, *green = nullptr, *blue = nullptr;
    // The tables belong to the handle and stay valid while it is open at this directory.
    if (!TIFFGetField(file, TIFFTAG_COLORMAP, &red, &green, &blue)) ThrowDamaged();
    const size_t count = size_t(1) << layout.bits;
    // Some writers fill in 8 bits where 16 are meant.
    const bool isNarrow = std::max({*std::max_element(red, red + count), *std::max_element(green, green + count),
                                    *std::max_element(blue, blue + count)}) < 256;
    // With a shift of 8, 0x8080 gives 0x80; values of just 8 bits would all become 0 by it.
    const int shift = isNarrow ? 0 : 8;
    const auto palette = image.EditPalette();
    for (size_t i = 0; i < count; ++i)
        palette[i] = {uint8_t(blue[i] >> shift), uint8_t(green[i] >> shift), uint8_t(red[i] >> shift)};
}

bool HasAlpha(const TiffHandle& file)
{
    uint16_t count = 0, *kinds = nullptr;
    // Looks at the first extra sample alone. ReadPicture also uses the answer as the number 0 or
    // 1.
    return TIFFGetField(file, TIFFTAG_EXTRASAMPLES, &count, &kinds) && count > 0 && kinds[0] != EXTRASAMPLE_UNSPECIFIED;
}

Codec::Decoded ReadPicture(const TiffSource& source, int significantBits, Progress* progress, int minRows = INT_MAX,
                           QSize* fullSize = nullptr)
{
    TiffHandle file(source);
    Layout layout(file);
    // Must be set before any reader asks for Rows(). With 4000 rows and at least 300 wanted the
    // step is 13, which leaves 308; without minRows it is 1.
    layout.rowStep = std::max<int64_t>(1, layout.height / minRows);
    if (fullSize) *fullSize = {int(layout.width), int(layout.height)};
    const bool isDeepJpeg = layout.compression == COMPRESSION_JPEG && layout.bits != 8;
    if (!TIFFIsCODECConfigured(uint16_t(layout.compression)) || isDeepJpeg) ThrowUnsupportedTiff(layout);
    const bool isPalette = layout.photometric == PHOTOMETRIC_PALETTE && layout.bits <= 8;
    const bool isNumber = layout.format != SAMPLEFORMAT_UINT && layout.format != SAMPLEFORMAT_VOID;
    const bool isByStrip = layout.compression == COMPRESSION_JBIG; // it can't be read by scanlines
    if (isByStrip || !(isPalette || layout.IsGray() || layout.IsColor()) || layout.samples < layout.Channels())
        return {.image = ReadAsRgba(file, layout), .losses = {.scaled = layout.bits > 8, .converted = true}};

    Codec::Decoded decoded;
    // The order matters, as each case takes what the ones before it leave. ReadSamples gets the
    // rest, for instance planar colour, 16-bit samples and 8-bit grey with alpha.
    if (isNumber || layout.bits > 16)
        decoded = ReadNumbers(source, layout, progress);
    else if (layout.IsColor() && layout.bits == 8 && !layout.isPlanar)
        decoded.image = ReadColor8(source, layout, progress);
    else if (layout.samples == 1 && PaletteEntries(layout.bits) > 0)
        decoded.image = ReadIndexed(source, layout, progress);
    else
        decoded = ReadSamples(source, layout, significantBits, progress);
    if (isPalette && !decoded.image.Palette().empty()) ReadPalette(file, layout, decoded.image);
    // Alpha is noted under converted instead. RGB with alpha has 4 samples, no more than 3 + 1, so
    // nothing is noted here; a fifth sample would be.
    decoded.losses.moreChannels = layout.samples > layout.Channels() + HasAlpha(file);
    decoded.losses.converted |= HasAlpha(file) || (layout.photometric == PHOTOMETRIC_MINISWHITE && layout.bits > 1);
    return decoded;
}

// Thumbnails and the levels of a pyramid are no pages. A stack may also lie behind a single directory, with its length
// in the description.
bool HasMorePages(const TiffSource& source)
{
    // The option lets ^ match at each line of the description. Without a match the captured text
    // is empty and counts as 0.
    static const QRegularExpression stack(QStringLiteral("^images=(\\d+)"), QRegularExpression::MultilineOption);
    const QString description = TiffStructure(ViewOf(source.bytes)).First().Text(TIFFTAG_IMAGEDESCRIPTION);
    if (stack.match(description).captured(1).toLongLong() > 1) return true;
    const TiffHandle file(source);
    // This moves the handle on from the first directory, hence one of its own. A directory that
    // can't be read counts as another page.
    while (!TIFFLastDirectory(file))
        if (!TIFFReadDirectory(file) || !(file.Field<uint32_t>(TIFFTAG_SUBFILETYPE) & FILETYPE_REDUCEDIMAGE))
            return true;
    return false;
}

} // namespace

// The whole file is a structure like an EXIF block, so it is handed on as one.
Codec::Decoded ReadTiff(const TiffSource& source, Progress* progress)
{
    const QByteArray file = ViewOf(source.bytes);
    // Comes before the picture, because the number of significant bits decides how 16-bit samples
    // are taken.
    const TiffResources resources = ReadTiffResources(file);
    Codec::Decoded decoded = ReadPicture(source, resources.significantBits, progress);
    decoded.exif = file;
    decoded.blob = resources.blob;
    decoded.losses.morePages = HasMorePages(source);
    decoded.losses.metadata = resources.hasForeign;
    return decoded;
}

Codec::Decoded ReadTiffRows(const TiffSource& source, int minRows, QSize* fullSize, Progress* progress)
{
    const QByteArray file = ViewOf(source.bytes);
    Codec::Decoded decoded = ReadPicture(source, ReadTiffResources(file).significantBits, progress, minRows, fullSize);
    decoded.exif = file;
    return decoded;
}
