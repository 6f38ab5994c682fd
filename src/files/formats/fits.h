#pragma once

#include "image/demosaic.h"
#include "platform/quandril/quandril.h"

#include <optional>

struct CMetadataStore;

// FITS, the image files of astronomy. A picture that was written comes back as it was.

// Reads the first picture of a file, compressed ones too: 8 or 16 bits, grey or in three planes of colour. A Bayer
// mosaic is demosaiced.
OpenedImage ReadFitsImage(const QString& path, Progress* progress = nullptr);

struct FitsOptions {
    FitsCompression compression = FitsCompression::None; // none of them loses anything
    bool zeroPadding = true;                             // grey of 9 to 15 bits is shifted up to 16
    int usedBits = 0;                                    // of samples that have 16, where the file is to tell it
    std::optional<MosaicPattern> mosaic;                 // of a raw grey frame
    const CMetadataStore* metadata = nullptr; // says which keywords are written; null: none but those of the format
};

// Writes a file atomically. Pictures with a palette are written as colour.
void WriteFitsImage(const QString& path, const PackedDib& image, const CaptureInfo& capture, const FitsOptions& options,
                    Progress* progress = nullptr);
