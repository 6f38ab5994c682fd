#pragma once

#include "base/profile.h"
#include "platform/sarnix/camera.h"

// A named region of the sensor.
struct RoiPreset {
    QRect rect;       // as the sensor lies, in pixels after its binning; all zero: the whole frame
    bool def = false; // the camera starts with it
    QString name;
    bool operator==(const RoiPreset&) const = default;
};
using RoiPresets = std::vector<RoiPreset>;

// The model, resolution and binning that a list of regions belongs to. Each combination has its own list.
struct RoiMode {
    QString model;
    int resolution = 0;
    QSize size;  // of that resolution
    int bin = 1; // on the sensor

    QRect ToVideo(const QRect& binned) const { return {binned.topLeft() * bin, binned.size() * bin}; }
    QRect FromVideo(const QRect& video) const;
};

inline constexpr int kMinRoiSize = 32;

// The bytes of a ".roi" file, and of a list in the settings. Parsing drops invalid regions; it throws a
// Failure for damaged data and for another model or resolution.
QByteArray SerializeRoiPresets(const RoiPresets& presets, const RoiMode& mode);
RoiPresets ParseRoiPresets(const QByteArray& blob, const RoiMode& mode);

RoiPresets LoadRoiPresets(const Profile& profile, const RoiMode& mode); // none when they are unusable
void SaveRoiPresets(Profile& profile, const RoiPresets& presets, const RoiMode& mode);
QRect LoadDefaultRoi(const Profile& profile, const RoiMode& mode); // in pixels of the resolution; null: none
