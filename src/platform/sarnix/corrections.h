#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>

struct ReferenceFrame;

enum class Correction { DarkField, FlatField, FixedPattern };

// Whether the data suits the last frame.
enum class CorrectionFit {
    Fits,
    OtherExposure, // the dark field's was clearly longer or shorter; it is subtracted all the same
    CoversPart,    // was measured on a part of what the picture shows, and isn't applied
};

struct CorrectionState {
    bool hasData = false;
    bool enabled = false;
    CorrectionFit fit = CorrectionFit::Fits;
    int captured = 0; // frames so far
    int wanted = 0;   // 0: no capture runs
    bool operator==(const CorrectionState&) const = default;
};

// Corrections by averaged reference frames. Any thread; CameraEvent::CorrectionChanged tells of their progress.
class ICorrections {
public:
    virtual ~ICorrections() = default;
    virtual bool Has(Correction correction) = 0;
    virtual CorrectionState State(Correction correction) = 0;
    virtual void Enable(Correction correction, bool on) = 0;
    virtual void Capture(Correction correction, int frames) = 0; // ends another capture that runs
    // Begins the capture that runs anew, but for a dark field only if wanted. Tells of which correction it is.
    virtual std::optional<Correction> CaptureAnew(bool darkFieldToo) = 0;

    // The data is immutable, so a job may write it to a file while the camera goes on or closes. Null: there is none.
    using Reference = std::shared_ptr<const ReferenceFrame>;
    virtual void Import(Correction correction, Reference reference) = 0;
    virtual Reference Export(Correction correction) = 0;
};

// Black and white points of blue, green, red and grey, out of 255.
struct CameraLevels {
    std::array<uint16_t, 4> low{0, 0, 0, 0};
    std::array<uint16_t, 4> high{255, 255, 255, 255};
    bool operator==(const CameraLevels&) const = default;

    int Range(size_t channel) const { return std::max(1, high[channel] - low[channel]); }
};

// Of a frame before its levels are applied: 256 counts each of grey, red, green and blue.
using CameraHistogram = std::array<float, 4 * 256>;

// Any thread; CameraEvent::LevelsChanged tells of every change.
class ILevels {
public:
    virtual ~ILevels() = default;
    virtual CameraLevels get_Levels() = 0;
    virtual void put_Levels(const CameraLevels& levels) = 0;
    virtual void AutoLevelsOnce() = 0;

    // Frames are counted only while there is a callback, on a thread of their own. Returns once the callback before no
    // longer runs.
    using HistogramCallback = std::function<void(const CameraHistogram&)>;
    virtual void put_HistogramCallback(HistogramCallback callback) = 0;
};
