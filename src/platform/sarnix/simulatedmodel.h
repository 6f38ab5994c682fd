#pragma once

#include "platform/sarnix/camera.h"
#include "platform/sarnix/sensor.h"

#include <array>
#include <map>
#include <span>

// What one of the simulated cameras is, and what it looks at.
struct SimulatedModel {
    CameraDevice device;
    CameraModelInfo info;
    std::vector<std::pair<CameraOption, OptionRange>> options;
    SensorKind sensor;
    LightField (*draw)(const SceneView& view);
    double drift = 0;        // pixels of the sensor that the scene moves from its middle
    double shake = 0;        // pixels that unsteady air moves it
    double frameSeconds = 0; // the shortest time between two frames
    double rowSeconds = 0;   // to read out one row; a small region comes faster

    const OptionRange* Range(CameraOption option) const;
};

std::span<const SimulatedModel> SimulatedModels(); // in the order of SimulatedKind

// How a simulated camera is set.
class CameraSettings {
public:
    explicit CameraSettings(const SimulatedModel& model);

    int operator[](CameraOption option) const; // 0 for what the model doesn't have
    int& operator[](CameraOption option) { return m_values[option]; }

    int resolution = 0;
    QRect region; // in pixels of the resolution; empty: all of it

private:
    std::map<CameraOption, int> m_values;
};

// The value that the camera takes when it is asked for another one.
int FittingValue(CameraOption option, const OptionRange& range, int value);

// The part of the sensor that is read for a wanted one: whole pairs of pixels, and not too few. Empty: all of it.
QRect FittingRegion(const QRect& wanted, QSize whole);

// Gains of blue, green and red for the set white balance. The smallest is 1, so that what is white stays white.
std::array<double, 3> BalanceGains(const CameraSettings& settings);

// Sets the white balance by which light of this colour becomes grey.
void BalanceTo(CameraSettings& settings, const SimulatedModel& model, const std::array<double, 3>& light);

// Takes exposure time and gain nearer to the wanted brightness. measured: what the last frame had, as a part of white.
void AdjustExposure(CameraSettings& settings, const SimulatedModel& model, double measured, double frameSeconds);
