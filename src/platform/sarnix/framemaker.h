#pragma once

#include "platform/sarnix/simulatedmodel.h"
#include "platform/sarnix/tone.h"

// Takes the pictures of a simulated camera. Knows no threads and no clock.
class FrameMaker {
public:
    explicit FrameMaker(const SimulatedModel& model);

    // seconds: since the camera was opened. The scene moves with them.
    PackedDib Take(const CameraSettings& settings, double seconds);

    // Of the last picture, before its tone is changed: how bright it is on the whole, in parts of white, and the colour
    // of its brightest places, which is that of the lamp: blue, green and red.
    double Brightness() const;
    std::array<double, 3> LampColor() const;

private:
    using Light = std::array<double, 3>;

    void Aim(const CameraSettings& settings, double seconds);
    std::vector<Light> LookAround() const;
    QPointF SceneOffset(double seconds, double exposure) const;

    const SimulatedModel& m_model;
    Sensor m_sensor;
    Tone m_tone;
    SceneView m_view; // of the field that is kept
    Orientation m_orientation;
    LightField m_turned;
    QRect m_part; // of it that the camera sees now
    Shot m_shot;
};
