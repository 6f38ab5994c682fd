/*
 * Builds a FITS file in memory, has it compressed if that is wanted, and only then replaces the
 * file on disk. LayoutOf decides on planes, depth and shift; the keywords and the samples both
 * follow that decision, so that the reader can undo it. A FitsWriter is created with the size of
 * the picture, gets its keywords, then its samples, and is finished last. What Finish returns
 * still lies in the writer's buffer.
 */
#include "base/files.h"
#include "base/memory.h"
#include "files/formats/capturedata.h"
#include "files/formats/fits.h"
#include "files/formats/fitshandle.h"
#include "files/formats/fitspack.h"
#include "image/convert.h"
#include "image/pixels.h"
#include "platform/quandril/codec.h"

namespace {
void CheckWritten(int status)
{
    if (status != 0) throw Failure("ids_savefilefail2", {}, FitsErrorText(status));
}

// A buffer that the library reallocates as it grows.
struct ReallocBuffer {
    // The memory must come from malloc, since the library enlarges it with std::realloc and the
    // destructor frees it.
    explicit ReallocBuffer(size_t first) : size(first)
    {
        CheckMemory(int64_t(first));
        bytes = std::malloc(first);
        if (!bytes) throw Failure("ids_memory");
    }
    ~ReallocBuffer() { std::free(bytes); }
    ReallocBuffer(const ReallocBuffer&) = delete;

    // The library keeps the addresses of both members and updates them when the block moves, so
    // this object has to stay in place while the file is open.
    void* bytes = nullptr;
    size_t size;
};

class FitsWriter {
public:
    FitsWriter(int64_t pictureBytes, int type, std::span<LONGLONG> sides) : m_memory(size_t(pictureBytes) + kHeader)
    {
        fitsfile* file = nullptr;
        int status = 0;
        fits_create_memfile(&file, &m_memory.bytes, &m_memory.size, kHeader, std::realloc, &status);
        // The handle takes over before the status is checked, so the file is released if
        // CheckWritten throws. The library's calls do nothing once the status is an error, so one
        // check serves both.
        m_file.reset(file);
        fits_create_imgll(file, type, int(sides.size()), sides.data(), &status);
        CheckWritten(status);
    }

    void Add(const FitsKeyword& keyword);
    template <class Sample> void Write(int64_t first, std::span<Sample> samples)
    {
        int status = 0;
        // Here samples count from 0, in the library from 1.
        fits_write_img(m_file.get(), sizeof(Sample) == 1 ? TBYTE : TUSHORT, first + 1, int64_t(samples.size()),
                       samples.data(), &status);
        CheckWritten(status);
    }
    QByteArray Finish(); // the whole file, as long as this lives

private:
    void AddText(const FitsKeyword& keyword, const QByteArray& text);

    static constexpr size_t kHeader = 1 << 16; // room for any usual one
    // Declared before m_file, and so destroyed after it: the open file still refers to this
    // buffer.
    ReallocBuffer m_memory;
    FitsHandle m_file;
};

void FitsWriter::Add(const FitsKeyword& keyword)
{
    if (const auto* text = std::get_if<QString>(&keyword.value)) return AddText(keyword, FitsText(*text));
    const QByteArray name = keyword.name.toLatin1();
    int status = 0;
    // The negative number of decimals asks for the general format with 15 significant digits.
    if (const auto* number = std::get_if<double>(&keyword.value))
        fits_update_key_dbl(m_file.get(), name, *number, -15, keyword.comment, &status);
    else
        fits_update_key_lng(m_file.get(), name, std::get<int64_t>(keyword.value), keyword.comment, &status);
    CheckWritten(status);
}

void FitsWriter::AddText(const FitsKeyword& keyword, const QByteArray& text)
{
    constexpr qsizetype kLine = 68; // a longer text goes on in further lines, which the header has to announce
    const QByteArray name = keyword.name.toUpper().toLatin1();
    int status = 0;
    if (name == "COMMENT") {
        fits_write_comment(m_file.get(), text, &status);
    } else if (name == "HISTORY") {
        fits_write_history(m_file.get(), text, &status);
    } else {
        // A quote is doubled in the card, so it counts twice: 66 characters with 3 quotes among
        // them need 69 places and go beyond one line.
        if (text.size() + text.count('\'') > kLine) fits_write_key_longwarn(m_file.get(), &status);
        fits_update_key_longstr(m_file.get(), name, text, keyword.comment, &status);
    }
    CheckWritten(status);
}

// Flushing brings what the library still holds into the buffer. The length is the end of the HDU,
// not the size of the buffer: a header of one 2880-byte record and 10000 bytes of samples, filled
// up to 11520, end at 14400. The result doesn't own its bytes.
QByteArray FitsWriter::Finish()
{
    int status = 0;
    LONGLONG header = 0, data = 0, end = 0;
    fits_flush_file(m_file.get(), &status);
    fits_get_hduaddrll(m_file.get(), &header, &data, &end, &status);
    CheckWritten(status);
    return QByteArray::fromRawData(static_cast<const char*>(m_memory.bytes), end);
}

// How a picture lies in the file.
struct Layout {
    int planes = 1;
    int bits = 8; // of a sample
    // to the left, which puts the samples at the top of 16 bits
    int shift = 0;
};

// Cameras without colour may deliver three equal samples for each pixel: one of them is enough.
Layout LayoutOf(const PackedDib& image, bool monochrome, bool zeroPadding)
{
    Layout layout{.bits = image.BitCount()};
    if (layout.bits > 16) {
        layout.bits /= 3;
        // Pixels are compared only for monochrome cameras; a colour picture that happens to be
        // gray keeps its three planes.
        layout.planes = monochrome && HasOnlyGray(image) ? 1 : 3;
    }
    // 12-bit samples are shifted by 4, so 4095 becomes 65520. Colour isn't shifted; BITDEPTH tells
    // its depth instead.
    if (zeroPadding && layout.planes == 1 && layout.bits > 8) layout.shift = 16 - layout.bits;
    return layout;
}

std::vector<FitsKeyword> FormatKeywords(const Layout& layout, int usedBits, std::optional<MosaicPattern> mosaic)
{
    std::vector<FitsKeyword> keywords;
    if (layout.planes == 3) keywords.push_back({QStringLiteral("COLORTYP"), QStringLiteral("RGB"), "Color type"});
    // The depth is that of the whole pixel: 48 for three planes of 16 bits, 12 for one plane of
    // 12. One plane that fills 16 bits, by itself or by the shift, needs no keyword.
    if (layout.bits > 8 && (layout.planes == 3 || (layout.bits < 16 && layout.shift == 0)))
        keywords.push_back({QStringLiteral("BITDEPTH"), int64_t(layout.bits * layout.planes), "Bit Depth"});
    // Shifted samples reach up to the highest bit, so for them all 16 are in use.
    if (usedBits > 0 && layout.bits + layout.shift == 16)
        keywords.push_back({QLatin1String(kFitsUsedBits), int64_t(layout.shift ? 16 : usedBits), "Bits in use"});
    if (!mosaic || size_t(*mosaic) >= std::size(kFitsPatterns) || layout.planes == 3) return keywords;
    const int pattern = int(*mosaic);
    const QString filters = QLatin1String(kFitsPatterns[pattern]);
    // The number of the pattern holds both offsets: pattern 2 gives X = 0 and Y = 1.
    keywords.insert(keywords.end(), {{QStringLiteral("COLORTYP"), filters, "Bayer mosaic"},
                                     {QStringLiteral("BAYERPAT"), filters, "Bayer pattern"},
                                     {QStringLiteral("BAYOFFX"), int64_t(pattern % 2), "Bayer offset X"},
                                     {QStringLiteral("BAYOFFY"), int64_t(pattern / 2), "Bayer offset Y"}});
    return keywords;
}

void WriteFitsKeywords(FitsWriter& file, const CaptureInfo& capture, const CMetadataStore& metadata)
{
    for (const FitsKeyword& keyword : FitsKeywordsOf(capture, metadata))
        file.Add(keyword);
}

template <class Sample> void WriteFitsRows(FitsWriter& file, const PackedDib& image, const Layout& layout)
{
    const auto rows = ReadRows<Sample>(image);
    // Taken from the picture, not from the layout: a gray picture of 24 bits is written as one
    // plane, but its pixels are still three samples apart.
    const int channels = image.BitCount() > 16 ? 3 : 1;
    std::vector<Sample> line(size_t(image.Width()));
    for (int plane = 0; plane < layout.planes; ++plane)
        for (int64_t y = 0; y < image.Height(); ++y) {
            const Sample* from = rows[y] + (layout.planes - 1 - plane); // red comes first in the file, last in a pixel
            for (Sample& sample : line) {
                sample = Sample(*from << layout.shift);
                from += channels;
            }
            file.Write<Sample>((plane * int64_t(image.Height()) + y) * image.Width(), line);
        }
}
} // namespace

void WriteFitsImage(const QString& path, const PackedDib& image, const CaptureInfo& capture, const FitsOptions& options,
                    Progress* progress)
{
    ForFile(path, [&] {
        if (image.IsNull()) throw Failure("ids_unsupportformat");
        // Other kinds, such as those with a coloured palette, become 24-bit colour first.
        const bool asItIs = IsGrayscaleDib(image) || image.Kind() == PixelKind::Gray16 ||
                            image.Kind() == PixelKind::Bgr24 || image.Kind() == PixelKind::Bgr48;
        const PackedDib picture = asItIs ? image : ExpandDibTo24(image);
        const Layout layout = LayoutOf(picture, capture.monochrome, options.zeroPadding);
        const bool deep = layout.bits > 8;
        LONGLONG sides[] = {picture.Width(), picture.Height(), layout.planes};
        const int64_t bytes = sides[0] * sides[1] * sides[2] * (deep ? 2 : 1);
        FitsWriter file(bytes, deep ? USHORT_IMG : BYTE_IMG, std::span(sides).first(layout.planes == 3 ? 3 : 2));
        // Keywords come before the samples, because a header that outgrows its records later would
        // have to push the data back.
        for (const FitsKeyword& keyword : FormatKeywords(layout, options.usedBits, options.mosaic))
            file.Add(keyword);
        if (options.metadata) WriteFitsKeywords(file, capture, *options.metadata);
        deep ? WriteFitsRows<uint16_t>(file, picture, layout) : WriteFitsRows<uint8_t>(file, picture, layout);
        // Hcompress needs at least 4 pixels in both directions, so a picture of 1000 x 3 gets
        // Rice.
        const bool tooSmall = options.compression == FitsCompression::Hcompress && std::min(sides[0], sides[1]) < 4;
        // Without compression this is still the writer's own buffer, so the writer must live until
        // the file is replaced.
        const QByteArray content =
            PackFits(file.Finish(), tooSmall ? FitsCompression::Rice : options.compression, progress);
        ReplaceFile(path, content, progress);
    });
}
