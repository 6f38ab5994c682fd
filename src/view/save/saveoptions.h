#pragma once

#include "base/profile.h"
#include "files/formats/savetypes.h"

// The format that keeps everything: every bit, the capture data and the measurements.
inline constexpr int kCompleteFormat = ImageFormat::Tiff;

// The options that a format offers when a picture is saved.
struct FormatChoices {
    int format;
    bool quality = false;
    bool lossless = false;    // quality counts only without it
    bool compression = false; // of TIFF
    bool fitsCompression = false;
    bool zeroPadding = false; // of grey that doesn't fill its 16 bits
    bool rawLayout = false;   // byte order and header
    bool Any() const { return quality || lossless || compression || fitsCompression || zeroPadding || rawLayout; }
};
FormatChoices ChoicesOf(int format);
FormatChoices ChoicesFor(int format, const PackedDib& image); // those that make a difference to the picture

// The options last chosen for a format are stored, and are the default for its next picture.
SaveOptions LoadSaveOptions(const Profile& profile, int format);
void StoreSaveOptions(Profile& profile, int format, const SaveOptions& options);

// For a picture that is saved without asking. FITS files aren't compressed then: many programs don't read them so.
SaveOptions AutomaticSaveOptions(const Profile& profile, int format);

// What a picture would lose in a format, as texts for the user; empty when nothing is lost but what the quality costs.
QStringList LossesOf(int format, const PackedDib& image, const ImageInfo& info);

// For automatic names, which aren't confirmed by the user: the given extension if its format keeps all of the picture,
// else that of kCompleteFormat, or of FITS in the astronomy edition.
QString LosslessExtension(const QString& extension, const PackedDib& image, const ImageInfo& info, bool astronomy);

// The formats that pictures can be written in: FITS in the astronomy edition, then those of the image file library.
// Only a few hold raw frames.
QList<const FormatInfo*> WritableFormats(bool astronomy, bool raw = false);

// The format of a path by its extension; null when such pictures can't be written in it.
const FormatInfo* WritableFormatOf(const QString& path, bool astronomy, bool raw = false);

// The path with the extension of a format, in place of that of another one. A dot inside a name is no extension.
QString WithExtensionOf(const QString& path, const FormatInfo& format, bool astronomy);

// The same path, unless its extension says something else of the picture than its format: ".pgm" is only for grey.
QString WithExtensionFor(const QString& path, const PackedDib& image);
