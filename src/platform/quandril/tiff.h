#pragma once

#include "base/files.h"
#include "image/convert.h"
#include "platform/quandril/codec.h"
#include "platform/quandril/tiffstructure.h"

#include <vector>

// TIFF files, and what DNG files share with them.
struct TiffSource;
Codec::Decoded ReadTiff(const TiffSource& source, Progress* progress);

// For previews: of a high picture only every second, third, ... row, but at least this many.
Codec::Decoded ReadTiffRows(const TiffSource& source, int minRows, QSize* fullSize, Progress* progress);

// special: entries that replace the usual ones or are added to them.
QByteArray WriteTiff(const PackedDib& image, const Codec::Extras& extras, TiffCompression compression,
                     const std::vector<TiffEntry>& special = {});

// An uncompressed file that is written while it is made, for a picture that leaves no room for its file in the memory.
void WriteTiffInParts(const PackedDib& image, const Codec::Extras& extras, const WritePart& write, Progress& progress);

// Between the program's BGR and the RGB of files. inStep: bytes of a pixel that is read.
inline void SwapColors(const uint8_t* in, int inStep, int64_t width, uint8_t* out)
{
    if (inStep == 3) return SwapRedAndBlue(in, width, out);
    for (int64_t x = 0; x < width; ++x, in += inStep, out += 3) {
        const uint8_t first = in[0], second = in[1], third = in[2];
        out[0] = third;
        out[1] = second;
        out[2] = first;
    }
}

// Private data inside a TIFF file: a list of resources, kept by other programs that edit the picture.
struct TiffResources {
    QByteArray blob;
    int significantBits = 16; // of a 16-bit sample: the others repeat them, so that every program shows the right tones
    bool hasForeign = false;  // resources of other programs
};
TiffResources ReadTiffResources(const QByteArray& bytes);
QByteArray WriteTiffResources(const TiffResources& resources);
