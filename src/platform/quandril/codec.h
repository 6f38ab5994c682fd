#pragma once

#include "platform/quandril/quandril.h"

// One file format, inside the image file library. Each format has a file of its own that defines its Codec; the table
// in quandril.cpp lists them.
struct Codec {
    // Whether the first bytes (up to 64) are of this format.
    bool (*matches)(std::span<const uint8_t> start);

    // Reads the picture, straight into its rows. Throws a Failure "ids_errordata" for what is damaged, truncated or
    // not supported; the caller adds the file's name. exif is left empty by formats that have none.
    struct Decoded {
        PackedDib image;
        QByteArray exif; // the TIFF structure, without the marker that a format puts before it
        QByteArray blob; // the attached measurements
    };
    Decoded (*decode)(std::span<const uint8_t> bytes, Progress* progress);

    // Writes the picture; null for formats that are only read. The image is already one that the format can hold.
    struct Extras {
        QByteArray exif;
        QByteArray blob;
    };
    QByteArray (*encode)(const PackedDib& image, const Extras& extras, const SaveOptions& options);
};

extern const Codec BmpCodec, JpegCodec, PngCodec, TiffCodec, GifCodec, WebPCodec, Jpeg2000Codec, TgaCodec, PnmCodec,
    CameraRawCodec, DngCodec, QtCodec;

// Checks a size that a file claims, before memory is taken for it: a picture beyond the program's reach is refused with
// "ids_imagetoobig".
void CheckPictureSize(int64_t width, int64_t height, int bitCount);

// The capture data as an EXIF block and back. An unreadable block gives what could be read of it.
struct ExifData {
    CaptureInfo capture;
    bool hasCapture = false;
    int orientation = 1; // 1..8, as cameras store it
    double pixelsPerMetre = 0;
};
QByteArray BuildExif(const CaptureInfo& capture, const PackedDib& image);
ExifData ParseExif(const QByteArray& exif);
