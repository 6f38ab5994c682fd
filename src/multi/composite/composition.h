#pragma once

#include "image/composite.h"
#include "multi/sources.h"

#include <QString>

// What a colour composite is made of. Plain values that share their pictures, so a worker gets a copy for nothing.

// What the user adjusts, of a channel or of the whole.
struct CompositeAdjustment {
    CompositeLevels levels;
    QPoint offset; // to the right, and up
    bool operator==(const CompositeAdjustment&) const = default;
};

// How the camera was set when a channel was captured.
struct ExposureRecord {
    bool autoExposure = false;
    int exposure = 0; // microseconds
    int gain = 0;

    // Only then it says something.
    bool IsConsistent() const { return autoExposure ? exposure == 0 && gain == 0 : exposure != 0 && gain != 0; }
    bool operator==(const ExposureRecord&) const = default;
};

// What a preset keeps of a channel.
struct CompositePresetChannel {
    QRgb color = kUntinted;
    CompositeAdjustment adjustment{};
    bool background = false; // is added untinted
    ExposureRecord record{};
    QString dyeName{}; // empty: the dye table knows it by its colour
    bool operator==(const CompositePresetChannel&) const = default;
};

struct CompositeChannel : CompositePresetChannel {
    QString name{};
    PackedDib image{}; // none: still to be captured
    PixelScale pixelScale{};
    bool inList = true; // otherwise it waits among the source images
    bool enabled = true;

    bool IsComposed() const { return inList && enabled; }
    void SetDye(QRgb dyeColor, const QString& dye, bool isBackground);
};

struct Composition {
    QSize size;
    int bitCount = 24;
    std::vector<CompositeChannel> channels{};
    CompositeAdjustment global{};

    // The first channel that is still to be captured shows the live frame.
    PackedDib Recompose(const PackedDib& liveFrame = {}) const;
    CompositeLevels BestFit(const PackedDib& liveFrame = {}) const; // of the sum without any levels
    PackedDib ExportChannel(const CompositeChannel& channel) const; // alone, without the global levels

    // Of the first captured channel in the sum, or else of the live frame.
    PixelScale GetPixelScale(const PixelScale& live = {}) const;
    bool HasBackground() const;
};
