/*
 * Turns the first image of a GIF into a packed DIB and writes a DIB as a GIF with one image, while
 * giflib works on bytes in memory through callbacks. Reading follows the records in file order:
 * extensions leave transparency and measurements in the reader's members, the image is read with
 * these, and then the walk goes on to learn whether another image follows. Writing goes screen,
 * measurements, image, and closing the handle adds the trailer.
 */
#include "platform/quandril/codec.h"

#include "platform/quandril/quantize.h"

#include <cstring>
#include <gif_lib.h>

namespace {

// Eleven bytes, the length that GIF fixes for the first sub-block of an application extension.
constexpr QByteArrayView kBlobName("OrvalenMeas"); // of the application extension that holds the measurements
constexpr qsizetype kMaxSubBlock = 255;

using GifHandle = std::unique_ptr<GifFileType, void (*)(GifFileType*)>;

void Check(const GifHandle& file, int result)
{
    if (result != GIF_OK) ThrowDamaged(QString::fromLatin1(GifErrorString(file->Error)));
}

// ---- reading

// The bytes are consumed as the library reads them.
GifHandle OpenForReading(std::span<const uint8_t>& bytes)
{
    const auto read = [](GifFileType* file, GifByteType* out, int count) {
        auto& left = *static_cast<std::span<const uint8_t>*>(file->UserData);
        // A short count tells giflib that the data has ended, and it fails the call that asked for
        // more.
        const size_t taken = std::min(size_t(count), left.size());
        std::memcpy(out, left.data(), taken);
        left = left.subspan(taken);
        return int(taken);
    };
    int error = 0;
    // The library gets the address of the caller's span, which must stay in place while the handle
    // is open. What is left in the span shows how far the library has read.
    GifHandle file(DGifOpen(&bytes, read, &error), [](GifFileType* open) { DGifCloseFile(open, nullptr); });
    if (!file) ThrowDamaged(QString::fromLatin1(GifErrorString(error)));
    return file;
}

// The image's rows in the order in which a file has them.
std::vector<int> RowOrder(int height, bool isInterlaced)
{
    struct Pass {
        int first, step;
    };
    // An interlaced height of 10 gives 0, 8, then 4, then 2, 6, then 1, 3, 5, 7, 9.
    const std::vector<Pass> passes =
        isInterlaced ? std::vector<Pass>{{0, 8}, {4, 8}, {2, 4}, {1, 2}} : std::vector<Pass>{{0, 1}};
    std::vector<int> order;
    for (const Pass& pass : passes)
        for (int y = pass.first; y < height; y += pass.step)
            order.push_back(y);
    return order;
}

class GifReader {
public:
    explicit GifReader(std::span<const uint8_t> bytes) : m_left(bytes), m_file(OpenForReading(m_left)) {}

    Codec::Decoded Read(Progress* progress)
    {
        if (!SeekImage()) ThrowDamaged();
        m_decoded.image = ReadImage(progress);
        try {
            // The picture is complete by now, so a failure here costs no more than the answer.
            // Extensions behind the image are still taken in on the way.
            m_decoded.losses.morePages = SeekImage();
        } catch (const Failure&) { // many files lack their trailer
        }
        return std::move(m_decoded);
    }

private:
    // Reads the extensions before the next image; false at the trailer.
    bool SeekImage()
    {
        for (GifRecordType record{};; ReadExtension()) {
            Check(m_file, DGifGetRecordType(m_file.get(), &record));
            if (record != EXTENSION_RECORD_TYPE) return record == IMAGE_DESC_RECORD_TYPE;
        }
    }

    void ReadExtension()
    {
        int code = 0;
        GifByteType* block = nullptr; // its size, then its bytes
        QByteArray data;
        Check(m_file, DGifGetExtension(m_file.get(), &code, &block));
        // A null block ends the extension. Sub-blocks are joined, so 300 bytes of measurements,
        // stored as 11 + 255 + 45, come back as 311 bytes, of which the name is cut off.
        while (block) {
            data.append(QByteArrayView(block + 1, block[0]));
            Check(m_file, DGifGetExtensionNext(m_file.get(), &block));
        }
        if (code == GRAPHICS_EXT_FUNC_CODE)
            DGifExtensionToGCB(size_t(data.size()), SpanOf(data).data(), &m_control);
        else if (code == APPLICATION_EXT_FUNC_CODE && data.startsWith(kBlobName))
            m_decoded.blob = data.sliced(kBlobName.size());
        else
            m_decoded.losses.metadata = true;
    }

    // The first image may cover only a part of the logical screen. The rest of it is transparent, so white.
    PackedDib ReadImage(Progress* progress)
    {
        Check(m_file, DGifGetImageHeader(m_file.get()));
        const GifImageDesc& frame = m_file->Image;
        const ColorMapObject* colors = frame.ColorMap ? frame.ColorMap : m_file->SColorMap;
        if (!colors) ThrowDamaged();
        // An image that sticks out of the screen widens the picture, so that its rows have room: a
        // screen of 100 with an image 20 wide at 90 gives 110.
        const int width = std::max(m_file->SWidth, frame.Left + frame.Width);
        const int height = std::max(m_file->SHeight, frame.Top + frame.Height);
        CheckPictureSize(frame.Width, frame.Height, 8);
        CheckPictureSize(width, height, 8);
        CheckPixelsPerByte(width, height, m_left.size());

        PackedDib image(width, height, 8);
        // An offset needs no test: with Left 5 and Width 10, width is at least 15.
        const bool isPart = frame.Width < width || frame.Height < height;
        int used = colors->ColorCount, transparent = m_control.TransparentColor;
        // The area outside the image needs a colour. A table of 16 gets a white entry 16 and used
        // becomes 17. A full table of 256 has no room for one, and the area takes entry 0.
        if (isPart && transparent < 0 && used < 256) transparent = used++;
        SetPalette(image, *colors, transparent);
        m_decoded.losses.converted = isPart || transparent >= 0;

        const auto rows = EditRows<uint8_t>(image);
        // Goes before the reading, which then writes over the part that the image covers.
        for (int y = 0; y < height && isPart; ++y)
            std::memset(rows[y], std::max(transparent, 0), size_t(width));
        for (int done = 0; const int y : RowOrder(frame.Height, frame.Interlace)) {
            ReportRow(progress, done++, frame.Height);
            Check(m_file, DGifGetLine(m_file.get(), rows[frame.Top + y] + frame.Left, frame.Width));
        }
        return ToSmallestIndexed(image, used);
    }

    static void SetPalette(PackedDib& image, const ColorMapObject& colors, int transparent)
    {
        const auto palette = image.EditPalette();
        // Pixels may hold indices past the colour table, so the entries there get a defined colour
        // too.
        std::ranges::fill(palette, RgbQuad());
        std::transform(colors.Colors, colors.Colors + colors.ColorCount, palette.begin(),
                       [](const GifColorType& color) {
                           return RgbQuad{color.Blue, color.Green, color.Red};
                       });
        // After the copy, or the file's colour would win.
        if (transparent >= 0) palette[size_t(transparent)] = {255, 255, 255};
    }

    // Has to stand before m_file: opening reads through it, and members are set up in this order
    // and destroyed in the reverse.
    std::span<const uint8_t> m_left;
    GifHandle m_file;
    GraphicsControlBlock m_control{.TransparentColor = NO_TRANSPARENT_COLOR};
    Codec::Decoded m_decoded;
};

Codec::Decoded Decode(std::span<const uint8_t> bytes, Progress* progress)
{
    return GifReader(bytes).Read(progress);
}

// ---- writing

GifHandle OpenForWriting(QByteArray& bytes)
{
    const auto write = [](GifFileType* file, const GifByteType* data, int count) {
        static_cast<QByteArray*>(file->UserData)->append(QByteArrayView(data, count));
        return count;
    };
    // Closing writes through the callback, so bytes must outlive the handle.
    GifHandle file(EGifOpen(&bytes, write, nullptr), [](GifFileType* open) { EGifCloseFile(open, nullptr); });
    if (!file) throw std::bad_alloc();
    EGifSetGifVersion(file.get(), true); // extensions need GIF89a
    return file;
}

void WriteScreen(const GifHandle& file, const PackedDib& image)
{
    std::vector<GifColorType> colors;
    for (const RgbQuad& color : image.Palette())
        colors.push_back({color.red, color.green, color.blue});
    const ColorMapObject map{int(colors.size()), image.BitCount(), false, colors.data()};
    Check(file, EGifPutScreenDesc(file.get(), image.Width(), image.Height(), 8, 0, &map));
}

void WriteBlob(const GifHandle& file, const QByteArray& blob)
{
    Check(file, EGifPutExtensionLeader(file.get(), APPLICATION_EXT_FUNC_CODE));
    Check(file, EGifPutExtensionBlock(file.get(), int(kBlobName.size()), kBlobName.data()));
    for (qsizetype at = 0; at < blob.size(); at += kMaxSubBlock)
        Check(file, EGifPutExtensionBlock(file.get(), int(std::min(kMaxSubBlock, blob.size() - at)), blob.data() + at));
    Check(file, EGifPutExtensionTrailer(file.get()));
}

void WriteImage(const GifHandle& file, const PackedDib& indices)
{
    Check(file, EGifPutImageDesc(file.get(), 0, 0, indices.Width(), indices.Height(), false, nullptr));
    std::vector<GifPixelType> row; // the library masks it in place
    for (int y = 0; y < indices.Height(); ++y) {
        row.assign(indices.Row(y), indices.Row(y) + indices.Width());
        Check(file, EGifPutLine(file.get(), row.data(), indices.Width()));
    }
}

QByteArray Encode(const PackedDib& original, const Codec::Extras& extras, const SaveOptions&)
{
    // GIF stores the sides in 16 bits.
    CheckSides(original, 65535);
    const PackedDib image = original.Palette().empty() ? QuantizeColors(ExpandDibTo24(original)) : original;
    QByteArray bytes;
    GifHandle file = OpenForWriting(bytes);
    WriteScreen(file, image);
    if (!extras.blob.isEmpty()) WriteBlob(file, extras.blob);
    // The colour table keeps the image's own bit count, while giflib takes the pixels one to a
    // byte.
    WriteImage(file, ToIndexed8(image));
    file.reset(); // writes the trailer
    return bytes;
}

bool Matches(std::span<const uint8_t> bytes)
{
    // The stamp of 6 bytes and the screen descriptor of 7 make 13, and something has to follow.
    return bytes.size() > 13 && (ViewOf(bytes).startsWith(GIF87_STAMP) || ViewOf(bytes).startsWith(GIF89_STAMP));
}

} // namespace

const Codec GifCodec = {Matches, Decode, Encode};
