#pragma once

#include "platform/sarnix/simulated/simulatedmodel.h"

#include <array>
#include <map>

struct SensorReadout;

using ColorOfLight = std::array<double, 3>; // blue, green, red

// How a simulated camera is set.
class CameraSettings {
public:
    explicit CameraSettings(const SimulatedModel& model);

    const SimulatedModel& Model() const { return *m_model; }
    OptionValue operator[](CameraOptionCode option) const; // the neutral value for what the model lacks
    void Put(CameraOptionCode option, OptionValue value);  // the nearest valid value; other options may follow
    void Reset(); // to those of the factory. The focus motor stays where it is, and what is measured stays true
    std::vector<CameraOptionCode> ChangedSince(const CameraSettings& before) const;

    // Ranges begin as the model's, and may change. A value that falls outside follows.
    std::optional<OptionRange> Range(CameraOptionCode option) const;
    void SetRange(CameraOptionCode option, const OptionRange& range);
    bool HasRangesOf(const CameraSettings& other) const { return m_ranges == other.m_ranges; }

    // Some families count their gain from 0, in tenths above unity.
    double GainPercent(OptionValue gain) const;
    double GainOfPercent(double percent) const;

    // White balance. Temperature with tint and the gains of red, green and blue say the same in two ways.
    void BalanceTo(const ColorOfLight& light); // light of this colour becomes grey, as nearly as the model can
    ColorOfLight BalanceGains() const;         // the smallest is 1, so that what is white stays white

    // The metering rectangle, in pixels of the resolution; empty: all of it.
    QRect MeasuredArea(CameraArea area) const;

    // What is in the light path during one frame; devices set it in their BeforeFrame.
    struct Optics {
        double transmission = 1;
        double zoom = 1;
        QPointF aim; // how far the mount has turned, in pixels of the sensor
    } optics;

    int resolution = 0;
    QRect region; // in pixels of the resolution; empty: all of it
    std::map<CameraArea, QRect> areas;

    // What devices do for one frame and the still that goes with it; set in their BeforeFrame.
    enum class Scene { Specimen, Covered, Blank } scene = Scene::Specimen;
    std::function<void(PackedDib&, const SensorReadout&, bool isFrame)> correct; // on what was read
    std::function<void(CameraFrame&)> applyLevels;                               // after the tone

private:
    void Store(CameraOptionCode option, double value);
    void StoreTemperature(const ColorOfLight& light);
    void StoreGains(const ColorOfLight& light);
    ColorOfLight LightOfTemperature() const;
    ColorOfLight LightOfGains() const;

    const SimulatedModel* m_model;
    std::map<CameraOptionCode, OptionValue> m_values;
    std::map<CameraOptionCode, OptionRange> m_ranges; // that were set
    ColorOfLight m_gray{1, 1, 1};                     // the light that becomes grey
};

// The region that the sensor reads for a requested one: whole pairs of pixels, and not too small. Empty: all of it.
QRect FittingRegion(const QRect& wanted, QSize whole, int minSize);

// Auto exposure: moves exposure time and gain towards the target brightness. measured: the brightness of the last
// frame, as a part of white.
void AdjustExposure(CameraSettings& settings, double measured, double frameSeconds);
