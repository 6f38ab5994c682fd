#include "platform/quandril/quandril.h"

#include "base/files.h"
#include "platform/quandril/codec.h"
#include "platform/quandril/orientation.h"
#include "platform/quandril/reduced.h"
#include "platform/quandril/sparsetiff.h"
#include "platform/quandril/tiff.h"

#include <QFileInfo>
#include <limits>
#include <unistd.h>

namespace {

constexpr FormatInfo kFormats[] = {
    // number, extension, description, written, for captures, EXIF, measurements, maximum bits of a sample
    {ImageFormat::Bmp, "bmp", "BMP", true, true, false, true, 8},
    {ImageFormat::Jpeg, "jpg", "JPEG", true, true, true, true, 8},
    {ImageFormat::Png, "png", "PNG", true, true, true, true, 16},
    {ImageFormat::Tiff, "tif", "TIFF", true, true, true, true, 16},
    {ImageFormat::Gif, "gif", "GIF", true, false, false, true, 8},
    {ImageFormat::WebP, "webp", "WebP", true, false, true, true, 8},
    {ImageFormat::Jpeg2000, "jp2", "JPEG 2000", true, false, true, true, 16},
    {ImageFormat::Tga, "tga", "TGA", true, false, false, true, 8},
    {ImageFormat::Pnm, "pnm", "PNM", true, false, false, false, 16},
    {ImageFormat::CameraRaw, "nef", "Camera RAW", false, false, true, false, 16},
    {ImageFormat::Dng, "dng", "DNG", true, false, true, true, 16},
    {ImageFormat::Other, "ico", "Other", false, false, false, false, 8},
};

constexpr ExtensionRow kExtensions[] = {
    {"bmp", ImageFormat::Bmp},       {"dib", ImageFormat::Bmp},       {"jpg", ImageFormat::Jpeg},
    {"jpeg", ImageFormat::Jpeg},     {"jpe", ImageFormat::Jpeg},      {"jfif", ImageFormat::Jpeg},
    {"png", ImageFormat::Png},       {"tif", ImageFormat::Tiff},      {"tiff", ImageFormat::Tiff},
    {"gif", ImageFormat::Gif},       {"webp", ImageFormat::WebP},     {"jp2", ImageFormat::Jpeg2000},
    {"j2k", ImageFormat::Jpeg2000},  {"j2c", ImageFormat::Jpeg2000},  {"jpc", ImageFormat::Jpeg2000},
    {"jpf", ImageFormat::Jpeg2000},  {"jpx", ImageFormat::Jpeg2000},  {"tga", ImageFormat::Tga},
    {"pnm", ImageFormat::Pnm},       {"pbm", ImageFormat::Pnm},       {"pgm", ImageFormat::Pnm},
    {"ppm", ImageFormat::Pnm},       {"pam", ImageFormat::Pnm},       {"dng", ImageFormat::Dng},
    {"3fr", ImageFormat::CameraRaw}, {"arw", ImageFormat::CameraRaw}, {"cr2", ImageFormat::CameraRaw},
    {"cr3", ImageFormat::CameraRaw}, {"crw", ImageFormat::CameraRaw}, {"dcr", ImageFormat::CameraRaw},
    {"erf", ImageFormat::CameraRaw}, {"iiq", ImageFormat::CameraRaw}, {"kdc", ImageFormat::CameraRaw},
    {"mef", ImageFormat::CameraRaw}, {"mos", ImageFormat::CameraRaw}, {"mrw", ImageFormat::CameraRaw},
    {"nef", ImageFormat::CameraRaw}, {"nrw", ImageFormat::CameraRaw}, {"orf", ImageFormat::CameraRaw},
    {"pef", ImageFormat::CameraRaw}, {"raf", ImageFormat::CameraRaw}, {"rw2", ImageFormat::CameraRaw},
    {"sr2", ImageFormat::CameraRaw}, {"srw", ImageFormat::CameraRaw}, {"x3f", ImageFormat::CameraRaw},
    {"ico", ImageFormat::Other},     {"cur", ImageFormat::Other},     {"icns", ImageFormat::Other},
    {"svg", ImageFormat::Other},     {"svgz", ImageFormat::Other},    {"xpm", ImageFormat::Other},
    {"xbm", ImageFormat::Other},
};

// The codecs in the order in which they are tried on a file. Where signatures are similar, the stricter check comes
// first; formats without a signature come last.
constexpr struct {
    int format;
    const Codec& codec;
} kCodecs[] = {
    {ImageFormat::Jpeg, JpegCodec},
    {ImageFormat::Png, PngCodec},
    {ImageFormat::Dng, DngCodec},
    {ImageFormat::Tiff, TiffCodec},
    {ImageFormat::Gif, GifCodec},
    {ImageFormat::WebP, WebPCodec},
    {ImageFormat::Jpeg2000, Jpeg2000Codec},
    {ImageFormat::Bmp, BmpCodec},
    {ImageFormat::Pnm, PnmCodec},
    {ImageFormat::Tga, TgaCodec},
    {ImageFormat::CameraRaw, CameraRawCodec},
    {ImageFormat::Other, QtCodec},
};

const Codec& CodecOf(int format)
{
    return std::ranges::find(kCodecs, format, [](const auto& row) { return row.format; })->codec;
}

// Most camera files are TIFF files with a small preview in front: only their name tells that there is more in them.
const Codec& RecogniseCodec(std::span<const uint8_t> bytes, const QString& name)
{
    for (const auto& row : kCodecs) {
        if (!row.codec.matches(bytes)) continue;
        const int named = Quandril_GetExtFmt(name);
        return row.format == ImageFormat::Tiff && named == ImageFormat::CameraRaw ? CameraRawCodec : row.codec;
    }
    ThrowDamaged();
}

int64_t MaxImageBytes()
{
    static const int64_t half = int64_t(sysconf(_SC_PHYS_PAGES)) * sysconf(_SC_PAGESIZE) / 2;
    return half;
}

int StoredBitsOf(const Codec::Decoded& decoded, const ExifData& exif)
{
    const bool asItIs = SampleMax(decoded.image.BitCount()) == UINT16_MAX && !decoded.losses.scaled;
    return asItIs && exif.usedBits > 0 ? exif.usedBits : decoded.storedBits;
}

OpenedImage ApplyExif(Codec::Decoded decoded)
{
    const ExifData exif = ParseExif(decoded.exif);
    // EXIF's rationals are more exact than the container's own resolution.
    if (exif.xPelsPerMeter > 0) decoded.image.SetResolution(exif.xPelsPerMeter, exif.yPelsPerMeter);
    const int storedBits = StoredBitsOf(decoded, exif);
    OpenedImage opened{std::move(decoded.image), {exif.capture, std::move(decoded.blob)}};
    opened.info.capture.mosaic = decoded.mosaic;
    opened.info.losses = decoded.losses;
    opened.info.losses.metadata |= exif.hasForeignTags;
    opened.info.storedBits = storedBits;
    if (!decoded.mosaic) opened.image = ApplyExifOrientation(std::move(opened.image), exif.orientation);
    return opened;
}

} // namespace

std::span<const FormatInfo> Quandril_FmtInfo()
{
    return kFormats;
}

const FormatInfo* Quandril_GetFmtInfo(int format)
{
    const auto row = std::ranges::find(kFormats, format, &FormatInfo::id);
    return row == std::end(kFormats) ? nullptr : row;
}

std::span<const ExtensionRow> Quandril_ExtFmt()
{
    return kExtensions;
}

int Quandril_GetExtFmt(const QString& path)
{
    const QString extension = QFileInfo(path).suffix();
    const auto row = std::ranges::find_if(kExtensions, [&](const ExtensionRow& candidate) {
        return extension.compare(QLatin1String(candidate.extension), Qt::CaseInsensitive) == 0;
    });
    return row == std::end(kExtensions) ? int(ImageFormat::Unknown) : row->format;
}

void CheckPictureSize(int64_t width, int64_t height, int bitCount)
{
    if (width <= 0 || height <= 0) ThrowDamaged();
    const int64_t maxSide = std::numeric_limits<int32_t>::max();
    if (width > maxSide || height > maxSide || (width * bitCount + 31) / 32 * 4 > MaxImageBytes() / height)
        throw Failure("ids_imagetoobig");
}

OpenedImage Quandril_OpenMemory(std::span<const uint8_t> bytes, const QString& name, Progress* progress)
{
    const auto decode = [&] { return ApplyExif(RecogniseCodec(bytes, name).decode(bytes, progress)); };
    return name.isEmpty() ? decode() : ForFile(name, decode);
}

// The file is read, not mapped: a mapped file that shrinks, or whose disk is pulled out, ends the program.
OpenedImage Quandril_Open(const QString& path, Progress* progress)
{
    if (const auto stack = Quandril_GetExtFmt(path) == ImageFormat::CameraRaw ? nullptr : SparseTiff::Open(path))
        return ForFile(path, [&] { return ApplyExif(ReadTiff(stack->Source(), progress)); });
    const FileBlock file(path, MaxImageBytes());
    return Quandril_OpenMemory(file.Bytes(), path, progress);
}

std::optional<ReducedImage> Quandril_OpenReducedTiff(const QString& path, int minRows, Progress* progress)
{
    const bool isOther = Quandril_GetExtFmt(path) == ImageFormat::CameraRaw;
    const auto file = isOther ? nullptr : SparseTiff::Open(path, std::numeric_limits<double>::infinity());
    if (!file) return std::nullopt;
    return ForFile(path, [&] {
        QSize size;
        Codec::Decoded decoded = ReadTiffRows(file->Source(), minRows, &size, progress);
        const ExifData exif = ParseExif(decoded.exif);
        const int storedBits = StoredBitsOf(decoded, exif);
        return ReducedImage{ApplyExifOrientation(std::move(decoded.image), exif.orientation),
                            ApplyExifOrientation(size, exif.orientation), storedBits};
    });
}

SaveOptions varno_get_default(int)
{
    return {};
}

bool KeepsEveryBit(int format, const PackedDib& image, const SaveOptions& options)
{
    const FormatInfo* info = Quandril_GetFmtInfo(format);
    if (!info || !info->canWrite) return false;
    if (IsDeep(image) && info->maxSampleBits <= 8) return false;
    switch (format) {
    case ImageFormat::Jpeg:
        return false;
    case ImageFormat::Gif:
        return PaletteEntries(image.BitCount()) > 0;
    case ImageFormat::WebP:
    case ImageFormat::Jpeg2000:
        return options.lossless;
    default:
        return true;
    }
}

static Codec::Extras ExtrasFor(const FormatInfo& format, const PackedDib& image, const ImageInfo& info,
                               const SaveOptions& options)
{
    Codec::Extras extras;
    const int usedBits = format.maxSampleBits == 16 && SampleMax(image.BitCount()) == UINT16_MAX ? info.storedBits : 0;
    const double scale = format.id == ImageFormat::Tiff ? options.tiffScale : 0;
    const bool hasExif =
        info.capture != CaptureInfo() || usedBits > 0 || scale > 0 || image.Header().biXPelsPerMeter > 0;
    if (format.keepsExif && hasExif) extras.exif = BuildExif(info.capture, image, usedBits, scale);
    if (format.keepsBlob) extras.blob = info.measurementBlob;
    extras.raw = info.capture.raw;
    extras.mosaic = info.capture.mosaic;
    if (usedBits > 0) extras.usedBits = usedBits;
    return extras;
}

QByteArray Quandril_SaveMemory(int format, const PackedDib& image, const ImageInfo& info, const SaveOptions& options)
{
    const FormatInfo* row = Quandril_GetFmtInfo(format);
    if (!row || !row->canWrite || image.IsNull()) throw Failure("ids_unsupportformat");
    const Codec::Extras extras = ExtrasFor(*row, image, info, options);
    try {
        return CodecOf(format).encode(row->maxSampleBits > 8 ? image : WithEightBits(image), extras, options);
    } catch (const Failure& failure) {
        // What a library refuses to write isn't damaged: it is too wide, for instance.
        if (qstrcmp(failure.Key(), "ids_errordata") != 0) throw;
        throw Failure("ids_savefilefail2", {}, failure.Detail());
    }
}

void Quandril_Save(const QString& path, const PackedDib& image, const ImageInfo& info, const SaveOptions& options,
                   Progress* progress)
{
    const int format = Quandril_GetExtFmt(path);
    QByteArray file;
    try {
        file = ForFile(path, [&] { return Quandril_SaveMemory(format, image, info, options); });
    } catch (const Failure& failure) {
        if (format != ImageFormat::Tiff || qstrcmp(failure.Key(), "ids_memory") != 0) throw;
        const Codec::Extras extras = ExtrasFor(*Quandril_GetFmtInfo(format), image, info, options);
        Progress unseen;
        Progress& report = progress ? *progress : unseen;
        const auto content = [&](const WritePart& write) { WriteTiffInParts(image, extras, write, report); };
        return ReplaceFileInParts(path, content, &report);
    }
    ReplaceFile(path, file, progress);
}
