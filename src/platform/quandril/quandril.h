#pragma once

#include "base/imageinfo.h"
#include "base/jobs.h"
#include "base/packeddib.h"

#include <QString>
#include <array>
#include <span>

// Image files: every format but FITS, SER, RAW and the program's own streams. All functions may be called on any
// thread and throw a Failure that names the file and the reason.

// The numbers are stored in settings, so they never change. 65 (FITS) and 66 (RAW) belong to the program itself.
namespace ImageFormat {
enum : int {
    Unknown = 0,
    Bmp = 1,
    Jpeg = 2,
    Png = 3,
    Tiff = 4,
    Gif = 5,
    WebP = 6,
    Jpeg2000 = 7,
    Tga = 8,
    Pnm = 9,
    CameraRaw = 16,
    Dng = 17,
    Other = 18
};
}

struct FormatInfo {
    int id;
    const char* extension;   // the usual one, such as "jpg"
    const char* description; // "JPEG"
    bool canWrite;
    bool forCaptures; // offered as a type for captured images
    bool keepsExif;
    bool keepsBlob;    // can carry the attached measurements
    int maxSampleBits; // when written: 8 or 16
};

struct ExtensionRow {
    const char* extension;
    int format;
};

std::span<const FormatInfo> Quandril_FmtInfo();
const FormatInfo* Quandril_GetFmtInfo(int format); // null for a number that isn't the library's
std::span<const ExtensionRow> Quandril_ExtFmt();
int Quandril_GetExtFmt(const QString& path); // by its extension, without regard to case; 0 when not an image file

struct OpenedImage {
    PackedDib image;
    ImageInfo info;
};

// The format is recognised by the file's signature, and by its extension where that is not enough. Of a file with
// several pictures, the first is read. The EXIF orientation is applied. Raw pictures that the program has written are
// not demosaiced: their capture data has the Bayer pattern.
OpenedImage Quandril_Open(const QString& path, Progress* progress = nullptr);
OpenedImage Quandril_OpenMemory(std::span<const uint8_t> bytes, const QString& name = {}, Progress* progress = nullptr);

enum class TiffCompression { None, Lzw, Deflate };
enum class FitsCompression { None, Gzip, Rice, Hcompress }; // of files that the program writes itself

// A number in the header of RAW files, which the program writes itself.
struct RawHeaderEntry {
    uint8_t kind = 0;
    uint8_t size = 0; // in bytes; 0: left out
    bool operator==(const RawHeaderEntry&) const = default;
};
using RawHeader = std::array<RawHeaderEntry, 6>;
inline constexpr RawHeader kNoRawHeader = {{{0, 0}, {1, 0}, {2, 0}, {3, 0}, {4, 0}, {5, 0}}};

struct SaveOptions {
    int quality = 92;     // of JPEG, and of WebP and JPEG 2000 when not lossless
    bool lossless = true; // WebP and JPEG 2000
    TiffCompression tiff = TiffCompression::Lzw;
    double tiffScale = 0; // pixels per metre of what the picture shows, for other programs; 0: its dots per metre
    FitsCompression fits = FitsCompression::None;
    bool zeroPadding = true; // FITS and RAW, which the program writes itself: grey of 9 to 15 bits fills 16
    bool bigEndian = false;  // RAW
    RawHeader rawHeader = kNoRawHeader;
    bool operator==(const SaveOptions&) const = default;
};

SaveOptions varno_get_default(int format);

// Whether an image can be saved in a format without loss.
bool KeepsEveryBit(int format, const PackedDib& image, const SaveOptions& options);

// Writes the file in the format of its extension, atomically. What the format can't hold is converted:
// deep samples to 8 bits where it has no more. When it is cancelled in time, the old file stays.
void Quandril_Save(const QString& path, const PackedDib& image, const ImageInfo& info, const SaveOptions& options,
                   Progress* progress = nullptr);
QByteArray Quandril_SaveMemory(int format, const PackedDib& image, const ImageInfo& info, const SaveOptions& options);
