#pragma once

#include "base/jobs.h"
#include "platform/quandril/quandril.h"

#include <QString>

// Opens every kind of picture file that the program knows, its own streams included; of a sequence the first frame.
OpenedImage OpenImageFile(const QString& path, Progress* progress = nullptr);

// Writes every kind of picture file that the program can write. The old file stays until the new one is whole.
void SaveImageFile(const QString& path, const PackedDib& image, const ImageInfo& info, const SaveOptions& options);

// A bitmap stream (".tft"): a bitmap, a JPEG inside one, or a compressed one.
PackedDib LoadDibFile(const QString& path);
PackedDib LoadDib(std::span<const uint8_t> bytes);
