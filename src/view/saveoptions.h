#pragma once

#include "base/profile.h"
#include "files/formats/savetypes.h"

// Holds all that a picture can have: every bit, the capture data and the measurements.
inline constexpr int CompleteFormat = ImageFormat::Tiff;

// What there is to choose when a picture is saved in a format.
struct FormatChoices {
    int format;
    bool quality = false;
    bool lossless = false; // quality counts only without it
    bool compression = false;
    bool zeroPadding = false; // of grey that doesn't fill its 16 bits
    bool Any() const { return quality || lossless || compression || zeroPadding; }
};
FormatChoices ChoicesOf(int format);
FormatChoices ChoicesFor(int format, const PackedDib& image); // those that make a difference to the picture

// The last choice for a format is kept and holds for its next picture.
SaveOptions LoadSaveOptions(const Profile& profile, int format);
void StoreSaveOptions(Profile& profile, int format, const SaveOptions& options);

// What a picture would lose in a format, in words for the user; empty when nothing is lost but what the quality costs.
QStringList LossesOf(int format, const PackedDib& image, const ImageInfo& info);

// The formats that pictures can be written in: FITS in the astronomy edition, then those of the image file library.
QList<const FormatInfo*> WritableFormats(bool astronomy);

// The format of a path by its extension; null when pictures can't be written in it.
const FormatInfo* WritableFormatOf(const QString& path, bool astronomy);

// The path with the extension of a format, in place of that of another one. A dot inside a name is no extension.
QString WithExtensionOf(const QString& path, const FormatInfo& format, bool astronomy);
