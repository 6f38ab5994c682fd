#pragma once

#include "base/imageinfo.h"
#include "base/profile.h"
#include "platform/quandril/quandril.h"

#include <span>
#include <vector>

// RAW files: the bare samples of one channel, with a header before them that the user lays out. Nothing in them says
// what they are, so the program doesn't open them.

// The fields that a header can have, by the numbers of RawHeaderEntry::kind.
struct RawHeaderKind {
    const char* name;    // in the settings
    const char* textKey; // for the user
    std::vector<int> sizes;
};
std::span<const RawHeaderKind> RawHeaderKinds();

// The layout as the settings keep it: a digest, then the text that it belongs to.
QByteArray BuildRawHeaderBlock(const RawHeader& header);
std::vector<RawHeaderEntry> ParseRawSizePresets(const QByteArray& block); // empty when damaged

// The choice of the user for all RAW files. Loading changes only what belongs to them.
void LoadRawFileOptions(const Profile& profile, SaveOptions& options);
void StoreRawFileOptions(Profile& profile, const SaveOptions& options);

// Writes a grey picture. Its rows stand as the program holds them, the bottom one first.
void WriteRawFile(const QString& path, const PackedDib& image, const CaptureInfo& capture, const SaveOptions& options,
                  Progress* progress = nullptr);
