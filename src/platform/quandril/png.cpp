#include "platform/quandril/codec.h"

#include "base/bytes.h"

#include <cstring>
#include <png.h>
#include <zlib.h>

namespace {

// Ancillary, private and safe to copy, as the case of its letters says: other programs skip the chunk, and those that
// edit the picture may keep it.
constexpr png_byte kBlobChunk[] = "meAs";

// What the program has no use for isn't even inflated.
constexpr png_byte kIgnoredChunks[] = "iCCP\0iTXt\0tEXt\0zTXt\0sPLT\0hIST";

// The library's side of one file. A failing call does a longjmp; Run turns that into a Failure.
struct PngHandle {
    PngHandle(bool writes, void* stream, png_rw_ptr transfer) : isWriter(writes)
    {
        png = writes ? png_create_write_struct(PNG_LIBPNG_VER_STRING, this, OnError, OnWarning)
                     : png_create_read_struct(PNG_LIBPNG_VER_STRING, this, OnError, OnWarning);
        info = png ? png_create_info_struct(png) : nullptr;
        if (!info) throw std::bad_alloc();
        if (writes)
            png_set_write_fn(png, stream, transfer, nullptr);
        else
            png_set_read_fn(png, stream, transfer);
    }
    ~PngHandle()
    {
        if (isWriter)
            png_destroy_write_struct(&png, &info);
        else
            png_destroy_read_struct(&png, &info, nullptr);
    }
    PngHandle(const PngHandle&) = delete;

    // What the calls own would be lost by a jump, so they may own nothing that needs a destructor.
    template <class Calls> void Run(Calls calls)
    {
        if (setjmp(png_jmpbuf(png))) ThrowDamaged(QString::fromLatin1(error));
        calls();
    }

    [[noreturn]] static void OnError(png_structp png, png_const_charp text)
    {
        static_cast<PngHandle*>(png_get_error_ptr(png))->error = text;
        png_longjmp(png, 1);
    }
    static void OnWarning(png_structp, png_const_charp) {}

    const bool isWriter;
    png_structp png = nullptr;
    png_infop info = nullptr;
    QByteArray error;
};

void ReadBytes(png_structp png, png_bytep out, size_t count)
{
    auto& left = *static_cast<std::span<const uint8_t>*>(png_get_io_ptr(png));
    if (count > left.size()) png_error(png, "The file is truncated");
    std::memcpy(out, left.data(), count);
    left = left.subspan(count);
}

void WriteBytes(png_structp png, png_bytep bytes, size_t count)
{
    static_cast<QByteArray*>(png_get_io_ptr(png))->append(QByteArrayView(bytes, qsizetype(count)));
}

// The bits of a sample that carry something: scientific cameras deliver 10, 12 or 14 of 16. Colours share one number.
int SignificantBits(const PngHandle& file, int channels)
{
    png_color_8p bits = nullptr;
    if (!png_get_sBIT(file.png, file.info, &bits)) return 16;
    const int maximum = channels == 1 ? bits->gray : std::max({bits->red, bits->green, bits->blue});
    if (maximum <= 8 || maximum >= 16) return 16;
    return channels == 1 ? maximum : BitCountFor(channels, maximum) / 3;
}

// Before the library takes and clears memory for its rows: deflate can't pack more than so many bytes into one.
void CheckRowsFitFile(const PngHandle& file, int64_t height, size_t fileSize)
{
    constexpr size_t kMaxDeflateRatio = 1032;
    const int bits = png_get_bit_depth(file.png, file.info) * png_get_channels(file.png, file.info);
    CheckPictureSize(png_get_image_width(file.png, file.info), height, bits);
    if (png_get_rowbytes(file.png, file.info) * size_t(height) > fileSize * kMaxDeflateRatio) ThrowDamaged();
}

// Asks the library for rows as the program stores them, and gives the bit count of the picture.
int PrepareRows(const PngHandle& file)
{
    png_structp png = file.png;
    const int type = png_get_color_type(png, file.info);
    const int depth = png_get_bit_depth(png, file.info);
    const int channels = type == PNG_COLOR_TYPE_RGB || type == PNG_COLOR_TYPE_RGBA ? 3 : 1;
    const int bits = depth == 16 ? SignificantBits(file, channels) : depth;

    if (type == PNG_COLOR_TYPE_PALETTE) {
        if (depth == 2) png_set_packing(png);
    } else if (type & PNG_COLOR_MASK_ALPHA || png_get_valid(png, file.info, PNG_INFO_tRNS)) {
        const auto maximum = png_uint_16(depth == 16 ? 65535 : 255);
        const png_color_16 white{.index = 0, .red = maximum, .green = maximum, .blue = maximum, .gray = maximum};
        png_set_expand(png);
        png_set_background_fixed(png, &white, PNG_BACKGROUND_GAMMA_SCREEN, 0, PNG_FP_1);
    } else if (depth == 2) {
        png_set_expand_gray_1_2_4_to_8(png);
    }
    if (channels == 3) png_set_bgr(png);
    if (depth == 16) png_set_swap(png);
    const auto kept = png_byte(bits);
    const png_color_8 shift{kept, kept, kept, kept, kept};
    if (depth == 16 && bits < 16) png_set_shift(png, &shift);
    png_set_interlace_handling(png);
    png_read_update_info(png, file.info);
    return channels * (depth == 16 ? bits : png_get_bit_depth(png, file.info));
}

void ReadPalette(const PngHandle& file, PackedDib& image)
{
    png_colorp colors = nullptr;
    png_bytep alphas = nullptr;
    int count = 0, alphaCount = 0;
    if (png_get_color_type(file.png, file.info) != PNG_COLOR_TYPE_PALETTE) return;
    png_get_PLTE(file.png, file.info, &colors, &count);
    png_get_tRNS(file.png, file.info, &alphas, &alphaCount, nullptr);
    const auto palette = image.EditPalette();
    std::ranges::fill(palette, RgbQuad());
    for (int i = 0; i < std::min(count, int(palette.size())); ++i)
        palette[size_t(i)] =
            OnWhite({colors[i].blue, colors[i].green, colors[i].red}, i < alphaCount ? alphas[i] : 255);
}

void ReadRows(const PngHandle& file, PackedDib& image, Progress* progress)
{
    const auto rows = EditRows<uint8_t>(image);
    const int passes =
        png_get_interlace_type(file.png, file.info) == PNG_INTERLACE_NONE ? 1 : PNG_INTERLACE_ADAM7_PASSES;
    for (int pass = 0; pass < passes; ++pass)
        for (int y = 0; y < image.Height(); ++y) {
            ReportRow(progress, y + int64_t(pass) * image.Height(), int64_t(passes) * image.Height());
            png_read_row(file.png, rows[y], nullptr);
        }
    png_read_end(file.png, file.info);
}

QByteArray TakeExif(const PngHandle& file)
{
    png_bytep exif = nullptr;
    png_uint_32 size = 0;
    png_get_eXIf_1(file.png, file.info, &size, &exif);
    return exif ? CopyOf(exif, size) : QByteArray();
}

QByteArray TakeBlob(const PngHandle& file)
{
    png_unknown_chunkp chunks = nullptr;
    const int count = png_get_unknown_chunks(file.png, file.info, &chunks);
    return count > 0 ? CopyOf(chunks->data, chunks->size) : QByteArray();
}

ReadLosses LossesOfChunks(std::span<const uint8_t> bytes)
{
    // They are written again, or are mere hints to a viewer.
    static const QByteArrayList harmless =
        QByteArray("IHDR PLTE IDAT pHYs sBIT eXIf meAs sRGB gAMA cHRM bKGD tIME").split(' ');
    constexpr size_t kSignature = 8, kColorType = 9, kCrc = 4;
    ReadLosses losses;
    ByteReader reader(bytes.subspan(kSignature), ByteOrder::Big);
    for (;;) {
        const size_t size = reader.Read<uint32_t>();
        const QByteArray type = ViewOf(reader.Take(4));
        if (type == "IEND") return losses;
        const auto data = reader.Take(size + kCrc);
        losses.converted |= type == "tRNS" || (type == "IHDR" && data[kColorType] & PNG_COLOR_MASK_ALPHA);
        losses.morePages |= type == "fdAT";
        losses.metadata |= type != "tRNS" && !harmless.contains(type);
    }
}

Codec::Decoded Decode(std::span<const uint8_t> whole, Progress* progress)
{
    const size_t size = whole.size();
    std::span<const uint8_t> bytes = whole; // what is still to be read
    PngHandle file(false, &bytes, ReadBytes);
    file.Run([&] {
        png_set_user_limits(file.png, PNG_UINT_31_MAX, PNG_UINT_31_MAX);
        png_set_chunk_malloc_max(file.png, size); // the measurements may be large, but not larger than the file
        png_set_keep_unknown_chunks(file.png, PNG_HANDLE_CHUNK_ALWAYS, kBlobChunk, 1);
        png_set_keep_unknown_chunks(file.png, PNG_HANDLE_CHUNK_NEVER, kIgnoredChunks, sizeof(kIgnoredChunks) / 5);
        png_read_info(file.png, file.info);
    });
    const int64_t width = png_get_image_width(file.png, file.info);
    const int64_t height = png_get_image_height(file.png, file.info);
    CheckRowsFitFile(file, height, size);
    int bitCount = 0;
    file.Run([&] { bitCount = PrepareRows(file); });
    CheckPictureSize(width, height, bitCount);
    PackedDib image(int(width), int(height), bitCount);
    ReadPalette(file, image);
    file.Run([&] { ReadRows(file, image, progress); });
    const auto resolution = [](png_uint_32 pixels) { return int(std::min(pixels, PNG_UINT_31_MAX)); };
    image.SetResolution(resolution(png_get_x_pixels_per_meter(file.png, file.info)),
                        resolution(png_get_y_pixels_per_meter(file.png, file.info)));
    return {.image = std::move(image), .exif = TakeExif(file), .blob = TakeBlob(file), .losses = LossesOfChunks(whole)};
}

void WriteHeader(const PngHandle& file, const PackedDib& image, const Codec::Extras& extras)
{
    png_structp png = file.png;
    const bool isColor = image.BitCount() >= 24;
    const bool isDeep = IsDeep(image);
    const bool isIndexed = !isColor && !isDeep && !HasGrayPalette(image);
    const int type = isIndexed ? PNG_COLOR_TYPE_PALETTE : isColor ? PNG_COLOR_TYPE_RGB : PNG_COLOR_TYPE_GRAY;
    const int depth = isDeep ? 16 : isColor ? 8 : image.BitCount();
    png_set_IHDR(png, file.info, png_uint_32(image.Width()), png_uint_32(image.Height()), depth, type,
                 PNG_INTERLACE_NONE, PNG_COMPRESSION_TYPE_DEFAULT, PNG_FILTER_TYPE_DEFAULT);
    if (isIndexed) {
        png_color colors[256];
        std::ranges::transform(image.Palette(), colors, [](const RgbQuad& color) {
            return png_color{color.red, color.green, color.blue};
        });
        png_set_PLTE(png, file.info, colors, int(image.Palette().size()));
    }
    const auto bits = png_byte(isColor ? image.BitCount() / 3 : image.BitCount());
    const png_color_8 significant{bits, bits, bits, bits, bits};
    if (isDeep && bits < 16) png_set_sBIT(png, file.info, &significant);
    const auto& header = image.Header();
    if (header.biXPelsPerMeter > 0 && header.biYPelsPerMeter > 0)
        png_set_pHYs(png, file.info, png_uint_32(header.biXPelsPerMeter), png_uint_32(header.biYPelsPerMeter),
                     PNG_RESOLUTION_METER);
    const auto exif = SpanOf(extras.exif), blob = SpanOf(extras.blob);
    if (!exif.empty()) // the library only reads it
        png_set_eXIf_1(png, file.info, png_uint_32(exif.size()), const_cast<png_bytep>(exif.data()));
    png_write_info(png, file.info);
    if (!blob.empty()) png_write_chunk(png, kBlobChunk, blob.data(), blob.size());

    // How the rows come, from here on.
    if (isDeep && bits < 16) png_set_shift(png, &significant);
    if (isDeep) png_set_swap(png);
    if (isColor) png_set_bgr(png);
    if (image.Kind() == PixelKind::Bgrx32) png_set_filler(png, 0, PNG_FILLER_AFTER);
}

// Noise leaves nothing to find in camera pictures but small differences: looking only for those takes an eighth of the
// usual time, and the files are even smaller. Drawings and masks repeat themselves.
void ChooseCompression(png_structp png, const PackedDib& image)
{
    const bool isDrawing = !image.Palette().empty() && !IsGrayscaleDib(image);
    png_set_filter(png, PNG_FILTER_TYPE_BASE, isDrawing ? PNG_FILTER_NONE : PNG_FILTER_SUB);
    png_set_compression_strategy(png, isDrawing ? Z_DEFAULT_STRATEGY : Z_RLE);
    png_set_compression_buffer_size(png, 1 << 20);
}

QByteArray Encode(const PackedDib& image, const Codec::Extras& extras, const SaveOptions&)
{
    QByteArray bytes = ReserveBuffer(int64_t(image.Bytes().size()));
    PngHandle file(true, &bytes, WriteBytes);
    file.Run([&] {
        png_set_user_limits(file.png, PNG_UINT_31_MAX, PNG_UINT_31_MAX);
        WriteHeader(file, image, extras);
        ChooseCompression(file.png, image);
        for (int y = 0; y < image.Height(); ++y)
            png_write_row(file.png, image.Row(y));
        png_write_end(file.png, nullptr);
    });
    return bytes;
}

bool Matches(std::span<const uint8_t> start)
{
    return start.size() >= 8 && png_sig_cmp(start.data(), 0, 8) == 0;
}

} // namespace

const Codec PngCodec{Matches, Decode, Encode};
