#pragma once

#include "image/convert.h"
#include "image/pixels.h"
#include "platform/quandril/quandril.h"

#include <QImage>

// One file format, inside the image file library. Each format has a file of its own that defines its Codec; the table
// in quandril.cpp lists them.
struct Codec {
    // Whether the file is of this format, told by its first bytes. It may be as short as one byte.
    bool (*matches)(std::span<const uint8_t> bytes);

    // Reads the picture, straight into its rows. Throws a Failure for what is damaged, truncated or
    // not supported; the caller adds the file's name. exif is left empty by formats that have none.
    struct Decoded {
        PackedDib image;
        QByteArray exif; // the TIFF structure, without the marker that a format puts before it
        QByteArray blob; // the attached measurements
        std::optional<MosaicPattern> mosaic = std::nullopt; // of a grey picture that is still to be demosaiced
        ReadLosses losses{};
        int storedBits = 0; // see ImageInfo
    };
    Decoded (*decode)(std::span<const uint8_t> bytes, Progress* progress);

    // Writes the picture; null for formats that are only read. Samples are no deeper than the format table says; what
    // else the format can't hold, such as a palette, is converted here.
    struct Extras {
        QByteArray exif;
        QByteArray blob;
        bool raw = false; // the samples are linear, not gamma-encoded
        std::optional<MosaicPattern> mosaic = std::nullopt;
        int usedBits = 16; // of samples of 16 bits
    };
    QByteArray (*encode)(const PackedDib& image, const Extras& extras, const SaveOptions& options);
};

extern const Codec BmpCodec, JpegCodec, PngCodec, TiffCodec, GifCodec, WebPCodec, Jpeg2000Codec, TgaCodec, PnmCodec,
    CameraRawCodec, DngCodec, QtCodec;

// Checks a size that a file claims, before memory is taken for it: a picture beyond the program's reach is refused with
// "ids_imagetoobig".
void CheckPictureSize(int64_t width, int64_t height, int bitCount);

// Against decompression bombs: an enormous picture needs a file of some size.
void CheckPixelsPerByte(int64_t width, int64_t height, size_t fileSize);

// A damaged or truncated file; the detail is for those who look closer.
[[noreturn]] void ThrowDamaged(const QString& detail = {});

// A sound file of a kind that isn't read, such as "TIFF, 16-bit CMYK".
[[noreturn]] void ThrowUnsupported(const QString& kind);

// Conversions between types of byte views.
inline std::span<const uint8_t> SpanOf(QByteArrayView bytes)
{
    return {reinterpret_cast<const uint8_t*>(bytes.data()), size_t(bytes.size())};
}
inline QByteArray ViewOf(std::span<const uint8_t> bytes) // not copied: the bytes must outlive it
{
    return QByteArray::fromRawData(reinterpret_cast<const char*>(bytes.data()), qsizetype(bytes.size()));
}
inline QByteArray CopyOf(const uint8_t* bytes, size_t size)
{
    return QByteArray(reinterpret_cast<const char*>(bytes), qsizetype(size));
}

// An empty buffer with this capacity, if there is so much memory. What stays unused isn't allocated by the system.
QByteArray ReserveBuffer(int64_t bytes);

// Called for each row that is read. Ends the work when the user has cancelled it.
inline void ReportRow(Progress* progress, int64_t done, int64_t total)
{
    if (!progress || done % 64 != 0) return;
    progress->ThrowIfCancelled();
    progress->Report(double(done), double(total));
}

// For decoders that get pixels as numbers: 1 channel is grey, 3 are red, green and blue; 2 and 4 end with alpha.
// BitCountFor tells the picture that holds such samples exactly, where there is one; StoreSamples fills a row of it.
// The picture keeps no alpha: it is blended on white.
int BitCountFor(int channels, int bitsPerSample);
void StoreSamples(const uint16_t* samples, int channels, int maxValue, int width, int bitCount, uint8_t* row);

// For writers: refuses a picture with a larger width or height than the format can store.
void CheckSides(const PackedDib& image, int maxSide);

// What a format can't hold becomes something that it can.
bool HasGrayPalette(const PackedDib& image);                          // an even ramp from black to white
PackedDib ToIndexed8(const PackedDib& image);                         // 1- and 4-bit images with the same palette
PackedDib ToSmallestIndexed(const PackedDib& image, int usedEntries); // the reverse, when the palette allows it

// BGRA blended on white. Many writers leave alpha zero in the whole picture:
// where a format allows it, this means opaque.
enum class EmptyAlpha { IsTransparent, IsOpaque };
RgbQuad OnWhite(const RgbQuad& color, int alpha);
PackedDib BlendOnWhite(const PackedDib& bgra, EmptyAlpha empty);

PackedDib PictureFromQt(const QImage& image);

// How many bits the samples of a 16-bit file use: the number given by the file, or else that of a camera whose largest
// value is the given maximum. Many programs store the brightest pixel as the maximum, which tells nothing. 0: unknown.
int UsedBitsOf(int named, double maximum);

// The capture data as an EXIF block and back. An unreadable block gives what could be read of it. With a scale, in
// pixels per metre, the entries of the resolution tell that to other programs; reading gives the image's own resolution
// again.
struct ExifData {
    CaptureInfo capture;
    bool hasForeignTags = false; // tags that BuildExif wouldn't write
    int orientation = 1;         // 1..8
    int xPelsPerMeter = 0;       // 0: unknown
    int yPelsPerMeter = 0;
    int usedBits = 0; // of a sample that has 16, as far as the file says so
};
QByteArray BuildExif(const CaptureInfo& capture, const PackedDib& image, int usedBits = 0, double scale = 0);
ExifData ParseExif(const QByteArray& exif);
