// Opening a 20-megapixel colour file beside the bare decoder library. Both read the file from the disk's cache; the
// library fills a buffer that is there already. "ratio" is what the program takes more.
//   ninja -C build/release bench_openimage && build/release/bin/bench_openimage

#include "picture.h"
#include "platform/quandril/quandril.h"

#include <QTemporaryDir>
#include <benchmark/benchmark.h>
#include <chrono>
#include <cstdio>

#include <jpeglib.h>
#include <png.h>
#include <tiffio.h>

namespace {

// Measures how much longer the program needs to open an image than a plain decoder does. OpenImage
// saves a generated photo in one format, then times Quandril_Open and one of the bare readers on
// that file in turn and keeps the fastest of each. The bare readers share one buffer through
// BufferRow and count on a 24-bit image of this size, so these numbers have to match the picture
// that Photo makes.
constexpr int kWidth = 5472, kHeight = 3648;

// In memory of the same kind as the program's pictures, or the comparison would be one of memory.
uint8_t* BufferRow(int64_t y)
{
    // Made at the first call and kept, so just the first bare read pays for it, and the minimum
    // over the runs drops that cost. Rows are taken to lie back to back: 5472 * 3 = 16416 bytes
    // divide by 4, so rounding rows up to 4 bytes adds nothing.
    static PackedDib buffer(kWidth, kHeight, 24);
    static uint8_t* const bits = buffer.EditBits();
    return bits + y * kWidth * 3;
}

void ReadBareJpeg(const QByteArray& path)
{
    std::FILE* file = std::fopen(path, "rb");
    jpeg_decompress_struct info;
    jpeg_error_mgr errors;
    // Has to be set before the decompressor is created, as errors there already go through it. The
    // standard handler ends the process on a fatal error.
    info.err = jpeg_std_error(&errors);
    jpeg_create_decompress(&info);
    jpeg_stdio_src(&info, file);
    jpeg_read_header(&info, TRUE);
    // Goes after the header, since reading it sets the defaults, and before the start, which fixes
    // the output format.
    info.out_color_space = JCS_EXT_BGR;
    jpeg_start_decompress(&info);
    // The library advances output_scanline by the rows it delivers, so the target row has to be
    // worked out again for each call.
    while (info.output_scanline < info.output_height) {
        uint8_t* row = BufferRow(info.output_scanline);
        jpeg_read_scanlines(&info, &row, 1);
    }
    jpeg_finish_decompress(&info);
    jpeg_destroy_decompress(&info);
    std::fclose(file);
}

void ReadBareTiff(const QByteArray& path)
{
    TIFF* tiff = TIFFOpen(path, "r");
    uint32_t stripRows = 0;
    TIFFGetField(tiff, TIFFTAG_ROWSPERSTRIP, &stripRows);
    // A strip lands at its first row: with 16 rows per strip, strip 2 starts at row 32. The size
    // -1 asks for the whole strip, and the last one may be shorter.
    for (uint32_t strip = 0; strip < TIFFNumberOfStrips(tiff); ++strip)
        TIFFReadEncodedStrip(tiff, strip, BufferRow(int64_t(strip) * stripRows), -1);
    TIFFClose(tiff);
}

void ReadBarePng(const QByteArray& path)
{
    std::FILE* file = std::fopen(path, "rb");
    png_structp png = png_create_read_struct(PNG_LIBPNG_VER_STRING, nullptr, nullptr, nullptr);
    png_infop info = png_create_info_struct(png);
    png_init_io(png, file);
    png_read_info(png, info);
    // Has to be set before the first row is read.
    png_set_bgr(png);
    for (int y = 0; y < kHeight; ++y)
        png_read_row(png, BufferRow(y), nullptr);
    png_destroy_read_struct(&png, &info, nullptr);
    std::fclose(file);
}

void OpenImage(benchmark::State& state, const char* name, const SaveOptions& options, void (*bare)(const QByteArray&))
{
    const QTemporaryDir folder;
    const QString path = folder.filePath(QLatin1String(name));
    Quandril_Save(path, Photo(), {}, options);
    const auto secondsOf = [](const auto& action) {
        const auto start = std::chrono::steady_clock::now();
        action();
        return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
    };

    double own = 1e9, library = 1e9; // the fastest of each: what else runs on the machine only adds
    for ([[maybe_unused]] auto step : state) {
        const double seconds = secondsOf([&] { Quandril_Open(path); });
        own = std::min(own, seconds);
        library = std::min(library, secondsOf([&] { bare(path.toUtf8()); }));
        // Reports the program's own time alone; the bare read shows up in the counters. This needs
        // UseManualTime, which Measured sets.
        state.SetIterationTime(seconds);
    }
    state.counters["own_ms"] = 1000 * own;
    state.counters["bare_ms"] = 1000 * library;
    state.counters["ratio"] = own / library;
}

const SaveOptions kPlain{.tiff = TiffCompression::None}, kLzw{.tiff = TiffCompression::Lzw},
    kDeflate{.tiff = TiffCompression::Deflate};

void Measured(benchmark::internal::Benchmark* benchmark)
{
    benchmark->UseManualTime()->Unit(benchmark::kMillisecond)->Iterations(20);
}
BENCHMARK_CAPTURE(OpenImage, jpeg, "image.jpg", kPlain, ReadBareJpeg)->Apply(Measured);
BENCHMARK_CAPTURE(OpenImage, tiff, "image.tif", kPlain, ReadBareTiff)->Apply(Measured);
BENCHMARK_CAPTURE(OpenImage, tiff_lzw, "image.tif", kLzw, ReadBareTiff)->Apply(Measured);
BENCHMARK_CAPTURE(OpenImage, tiff_deflate, "image.tif", kDeflate, ReadBareTiff)->Apply(Measured);
BENCHMARK_CAPTURE(OpenImage, png, "image.png", kPlain, ReadBarePng)->Apply(Measured);

} // namespace

BENCHMARK_MAIN();
