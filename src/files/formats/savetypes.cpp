/*
 * Decides which file types are offered for saving and opening, and translates between dialog
 * entries, extensions and type numbers. The formats are those of the image library, with FITS and
 * RAW described here. The astronomy flag chooses between the two: FITS belongs to that edition,
 * RAW to the other. GetFileTypeCode leads from an entry to a number, GetFormatInfo from there to
 * the format.
 */
#include "files/formats/savetypes.h"

namespace {
constexpr BoolSetting kOfferBmp{"Auto", "BMP"};
constexpr FormatInfo kFits{.id = kFitsFileType,
                           .extension = "fit",
                           .description = "FITS",
                           .canWrite = true,
                           .forCaptures = true,
                           .keepsExif = false,
                           .keepsBlob = false,
                           .maxSampleBits = 16};
constexpr FormatInfo kRaw{.id = kRawFileType,
                          .extension = "raw",
                          .description = "RAW",
                          .canWrite = false,
                          .forCaptures = false,
                          .keepsExif = false,
                          .keepsBlob = false,
                          .maxSampleBits = 16};

// StripFormatDescription cuts at the first space, so an extension must not contain one.
QString Entry(const FormatInfo& format)
{
    return QStringLiteral("%1 (%2)").arg(QLatin1String(format.extension), QLatin1String(format.description));
}

// The type of a bare extension in the image file library.
int LibraryType(const QString& extension)
{
    return Quandril_GetExtFmt(QStringLiteral("x.") + extension);
}
} // namespace

const FormatInfo* GetFormatInfo(int fileType)
{
    // The two numbers of the program's own are tested first; the library is asked about the others
    // only.
    return fileType == kFitsFileType ? &kFits : fileType == kRawFileType ? &kRaw : Quandril_GetFmtInfo(fileType);
}

QStringList ImageSaveFormats(const Profile& profile, bool astronomy)
{
    QStringList entries;
    for (const FormatInfo& format : Quandril_FmtInfo())
        if (format.canWrite && format.forCaptures && (astronomy || format.keepsExif)) entries += Entry(format);
    if (astronomy) entries += Entry(kFits);
    // Without capture data a microscope image loses its scale in other programs: such files are only made on wish.
    if (!astronomy && profile.Get(kOfferBmp)) entries += Entry(*Quandril_GetFmtInfo(ImageFormat::Bmp));
    return entries;
}

QList<const FormatInfo*> RawFormats(bool astronomy)
{
    return astronomy ? QList{&kFits} : QList{Quandril_GetFmtInfo(ImageFormat::Dng), &kRaw};
}

QStringList RawSaveFormats(bool astronomy)
{
    QStringList entries;
    // canWrite isn't asked here, which is how RAW gets into this list although
    // IsValidSaveExtension refuses it.
    for (const FormatInfo* format : RawFormats(astronomy))
        entries += Entry(*format);
    return entries;
}

QString StripFormatDescription(const QString& entry)
{
    // Without a space, or with one at the very start, the text stays whole.
    return entry.left(entry.indexOf(u' ') > 0 ? entry.indexOf(u' ') : entry.size());
}

int GetFileTypeCode(const QString& entryOrExtension, bool astronomy)
{
    // "jpg (JPEG)", ".JPG" and "jpg" all end as "jpg". One leading dot is removed, not more.
    QString extension = StripFormatDescription(entryOrExtension).toLower();
    if (extension.startsWith(u'.')) extension.remove(0, 1);
    if (!astronomy && extension == QLatin1String("raw")) return kRawFileType;
    if (astronomy && (extension == QLatin1String("fit") || extension == QLatin1String("fits"))) return kFitsFileType;
    return LibraryType(extension);
}

bool IsValidSaveExtension(const QString& extension, bool astronomy)
{
    const FormatInfo* format = GetFormatInfo(GetFileTypeCode(extension, astronomy));
    return format && format->canWrite;
}

bool GetExtensionFlag(const Profile& profile, const QString& extension, bool astronomy)
{
    // An extension that isn't listed for the edition gives false whatever the settings hold. A
    // listed one counts as wanted until the user has turned it off. It is looked up without a dot.
    return OpenableExtensions(astronomy).contains(extension, Qt::CaseInsensitive) &&
           profile.GetProfileInt(QStringLiteral("filefmt"), extension, 1) != 0;
}

QStringList OpenableExtensions(bool astronomy)
{
    QStringList extensions;
    for (const ExtensionRow& row : Quandril_ExtFmt())
        extensions += QLatin1String(row.extension);
    extensions += QStringLiteral("tft");
    extensions += VideoExtensions();
    if (astronomy)
        extensions += {QStringLiteral("ser"), QStringLiteral("fit"), QStringLiteral("fits")};
    else
        extensions += QStringLiteral("raw");
    return extensions;
}

QStringList KnownExtensions()
{
    // Extensions common to both editions stand here twice, which matters to a caller that shows or
    // counts them.
    return OpenableExtensions(true) + OpenableExtensions(false);
}

QStringList VideoExtensions()
{
    // Single spaces only: a double one would put an empty extension into the list.
    return QStringLiteral("avi mp4 m4v mov mkv webm wmv asf flv mpg mpeg ts mts m2ts ogv 3gp").split(u' ');
}
