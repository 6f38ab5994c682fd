#pragma once

#include "base/packeddib.h"
#include "measure/objects/customlabelsource.h"
#include "measure/objects/look.h"
#include "measure/objects/textlayoutcache.h"
#include "measure/units/units.h"

#include <QRect>

// The settings by which objects are drawn and their values written. One for the whole program.
struct MeasureSettings {
    UnitTable units;
    MeasureDefaults defaults;
    const CustomLabelSource* custom = nullptr; // null: there are none
};

// What objects lie on. Their document has one; it lives longer than they do.
struct ObjectScene {
    const MeasureSettings& settings;
    QRect image{};         // where they may lie
    double scale = 0;      // pixels in a metre; 0: not calibrated
    QString calibration{}; // its name
    PackedDib pixels{};    // whose brightness they measure
    // Used instead of pixels for live pictures and videos: gives the frame on show. The frame isn't kept here, so that
    // its buffer can be reused.
    std::function<PackedDib()> currentFrame{};
    double zoom = 1; // screen pixels for one of the image: what can be hit keeps its size on the screen
    mutable TextLayoutCache texts{};

    bool IsCalibrated() const { return scale > 0 && settings.units.IsCalibrated(); }
    double GetPixelsPerUnit() const { return IsCalibrated() ? scale / settings.units.Current().factor : 1; }
    double HitTolerance() const { return 3.2 / zoom; } // image pixels
    double HandleHalfSize() const { return 3 / zoom; } // from the middle of a handle to its edge
};
