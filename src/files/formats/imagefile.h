#pragma once

#include "base/jobs.h"
#include "platform/quandril/quandril.h"

#include <QString>

struct CMetadataStore;

// The one place that knows which code reads and writes a picture file: the program's own formats stand here, all
// others are the image file library's.

// Opens every kind of picture file that the program knows, its own streams included; of a sequence the first frame.
OpenedImage OpenImageFile(const QString& path, Progress* progress = nullptr);

// The same for display: see FitDisplayDepth.
OpenedImage OpenImageForDisplay(const QString& path, Progress* progress = nullptr);

// Writes every kind of picture file that the program can write. The old file stays until the new one is whole. The
// metadata says what stands in the header of a FITS file; without it only what the format needs.
void SaveImageFile(const QString& path, const PackedDib& image, const ImageInfo& info, const SaveOptions& options,
                   Progress* progress = nullptr, const CMetadataStore* metadata = nullptr);

// A bitmap stream (".tft"): a bitmap, a JPEG inside one, or a compressed one.
PackedDib LoadDibFile(const QString& path);
PackedDib LoadDib(std::span<const uint8_t> bytes);
