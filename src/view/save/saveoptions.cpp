/*
 * Answers which options a format offers, how they are kept in the profile, and which format a
 * picture can be written in without loss. One table of choices steers both loading and storing, so
 * an option that isn't marked there is neither read nor written for its format. Raw files go their
 * own way through the raw file functions. The path helpers work on extensions alone and don't
 * touch the disk.
 */
#include "view/save/saveoptions.h"

#include "files/formats/rawfile.h"
#include "files/formats/storeddepth.h"
#include "image/dib.h"
#include "platform/glossan/glossan.h"

#include <QFileInfo>

namespace {

constexpr FormatChoices kChoices[] = {
    {.format = ImageFormat::Jpeg, .quality = true},
    {.format = ImageFormat::Tiff, .compression = true},
    {.format = ImageFormat::WebP, .quality = true, .lossless = true},
    {.format = ImageFormat::Jpeg2000, .quality = true, .lossless = true},
    {.format = kFitsFileType, .fitsCompression = true, .zeroPadding = true},
    {.format = kRawFileType, .zeroPadding = true, .rawLayout = true},
};

constexpr IntSetting kFitsStretch{"Settings", "FitsStretch", 1, 0, 1}; // shared with captures
const QString kSection = QStringLiteral("SaveOptions");

// The settings of a format bear its usual extension: "jpgQuality".
QString SettingName(int format, const char* what)
{
    // The extension keeps formats apart that share an option name: TIFF and FITS both use
    // "Compression", but with enums of their own.
    const FormatInfo* info = GetFormatInfo(format);
    return QLatin1String(info ? info->extension : "") + QLatin1String(what);
}

} // namespace

FormatChoices ChoicesOf(int format)
{
    for (const FormatChoices& choices : kChoices)
        if (choices.format == format) return choices;
    // A format without a row offers nothing, so Any() is false for it.
    return {.format = format};
}

FormatChoices ChoicesFor(int format, const PackedDib& image)
{
    FormatChoices choices = ChoicesOf(format);
    // This can only clear the choice, not add it: 12-bit grey keeps it, full 16-bit grey loses it.
    choices.zeroPadding &= image.Kind() == PixelKind::Gray16 && image.BitCount() < 16;
    return choices;
}

SaveOptions LoadSaveOptions(const Profile& profile, int format)
{
    SaveOptions options = varno_get_default(format);
    if (format == kRawFileType) {
        LoadRawFileOptions(profile, options);
        return options;
    }
    const auto read = [&](const char* what, int defaultValue, int min, int max) {
        // Stored values are clamped, not rejected: a quality of 250 loads as 100.
        return std::clamp(profile.GetProfileInt(kSection, SettingName(format, what), defaultValue), min, max);
    };
    const FormatChoices choices = ChoicesOf(format);
    if (choices.quality) options.quality = read("Quality", options.quality, 1, 100);
    if (choices.lossless) options.lossless = read("Lossless", options.lossless, 0, 1);
    // The clamp comes before the cast, so no stored number gives a value past the last enumerator.
    // An enumerator added after Deflate, or after Hcompress below, needs a new bound here.
    if (choices.compression)
        options.tiff = TiffCompression(read("Compression", int(options.tiff), 0, int(TiffCompression::Deflate)));
    if (choices.fitsCompression)
        options.fits = FitsCompression(read("Compression", int(options.fits), 0, int(FitsCompression::Hcompress)));
    if (choices.zeroPadding) options.zeroPadding = profile.Get(kFitsStretch);
    return options;
}

void StoreSaveOptions(Profile& profile, int format, const SaveOptions& options)
{
    if (format == kRawFileType) return StoreRawFileOptions(profile, options);
    const auto write = [&](const char* what, int value) {
        profile.WriteProfileInt(kSection, SettingName(format, what), value);
    };
    const FormatChoices choices = ChoicesOf(format);
    if (choices.quality) write("Quality", options.quality);
    if (choices.lossless) write("Lossless", options.lossless);
    if (choices.compression) write("Compression", int(options.tiff));
    if (choices.fitsCompression) write("Compression", int(options.fits));
    if (choices.zeroPadding) profile.Set(kFitsStretch, options.zeroPadding);
}

SaveOptions AutomaticSaveOptions(const Profile& profile, int format)
{
    SaveOptions options = LoadSaveOptions(profile, format);
    // Changes only the returned copy; the stored choice stays for the dialog.
    options.fits = FitsCompression::None;
    return options;
}

QStringList LossesOf(int format, const PackedDib& image, const ImageInfo& info)
{
    const FormatInfo* row = GetFormatInfo(format);
    if (!row) return {};
    QStringList losses;
    const QString name = QString::fromUtf8(row->description);
    const int bits = SampleBits(image);
    // At most one of these two losses is told: with too few bits, the check of the colors is
    // skipped. Formats with a quality setting are exempt from the second, as their loss is what
    // the quality costs.
    if (bits > row->maxSampleBits)
        losses << glossan_string("ids_losesbits", {name, QString::number(row->maxSampleBits), QString::number(bits)});
    else if (Quandril_GetFmtInfo(format) && !ChoicesOf(format).quality && !KeepsEveryBit(format, image, {}))
        losses << glossan_string("ids_losescolors", {name});
    // A blob that holds only the scale doesn't count as lost measurements.
    if (!row->keepsBlob && !info.measurementBlob.isEmpty() && !info.onlyScale)
        losses << glossan_string("ids_losesmeasurements", {name});
    return losses;
}

QString LosslessExtension(const QString& extension, const PackedDib& image, const ImageInfo& info, bool astronomy)
{
    // The dot makes a bare "tif" into ".tif", in which QFileInfo finds a suffix.
    const FormatInfo* format = WritableFormatOf(u'.' + extension, astronomy, info.capture.raw);
    // An extension that is unknown or can't be written falls through to the complete format too.
    if (format && LossesOf(format->id, image, info).isEmpty()) return extension;
    return QLatin1String(GetFormatInfo(astronomy ? kFitsFileType : kCompleteFormat)->extension);
}

QList<const FormatInfo*> WritableFormats(bool astronomy, bool raw)
{
    if (raw) return RawFormats(astronomy);
    QList<const FormatInfo*> formats;
    if (astronomy) formats << GetFormatInfo(kFitsFileType);
    for (const FormatInfo& row : Quandril_FmtInfo())
        if (row.canWrite) formats << &row;
    return formats;
}

const FormatInfo* WritableFormatOf(const QString& path, bool astronomy, bool raw)
{
    const FormatInfo* row = GetFormatInfo(GetFileTypeCode(QFileInfo(path).suffix(), astronomy));
    // Rows are compared by address, so the lookup and the list must point into the same tables.
    return row && WritableFormats(astronomy, raw).contains(row) ? row : nullptr;
}

QString WithExtensionOf(const QString& path, const FormatInfo& format, bool astronomy)
{
    const QString present = QFileInfo(path).suffix();
    // Compares formats, not spellings, so another extension of the same format stays as the user
    // typed it.
    if (GetFileTypeCode(present, astronomy) == format.id) return path;
    // With "scan.v2", "v2" is no known extension, so the new one is appended; a known one is cut
    // off together with its dot.
    const bool isExtension = KnownExtensions().contains(present, Qt::CaseInsensitive);
    const QString base = isExtension ? path.chopped(present.size() + 1) : path;
    return base + QLatin1Char('.') + QLatin1String(format.extension);
}

QString WithExtensionFor(const QString& path, const PackedDib& image)
{
    const QString extension = QFileInfo(path).suffix();
    if (Quandril_GetExtFmt(path) != ImageFormat::Pnm || extension.toLower() == QLatin1String("pnm")) return path;
    // Color is tested first, so the bit count only tells grey from black and white: 8 bits give
    // "pgm", 1 bit gives "pbm".
    const QLatin1String fitting(DibIsColor(image) ? "ppm" : image.BitCount() > 1 ? "pgm" : "pbm");
    // Only the suffix is cut and the dot stays: a color picture turns "a.pgm" into "a.ppm".
    return extension.toLower() == fitting ? path : path.chopped(extension.size()) + fitting;
}
