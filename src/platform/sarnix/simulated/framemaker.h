#pragma once

#include "platform/sarnix/simulated/tone.h"

// Takes the pictures of a simulated camera. Knows no threads and no clock.
class FrameMaker {
public:
    explicit FrameMaker(const SimulatedModel& model);

    // seconds: since the camera was opened. The scene moves with them. A still is taken as the frames are, but for what
    // it asks for. raw: gets what the sensor has read for this picture.
    PackedDib Take(const CameraSettings& settings, double seconds, const StillRequest& still = {},
                   PackedDib* raw = nullptr);

    // Of the last picture, before its tone is changed: how bright it is on the whole, in parts of white, and the colour
    // of its brightest places, which is that of the lamp. Both within the areas that are set for that.
    double Brightness(const CameraSettings& settings) const;
    ColorOfLight LampColor(const CameraSettings& settings) const;
    ColorOfLight Black() const { return m_black; } // the mean colour of the black balance's area, before the balance

private:
    void Aim(const CameraSettings& settings, double seconds, QSize resolution);
    Shot MakeShot(const CameraSettings& settings, CaptureFormat format) const;
    PackedDib ReadSensor(const CameraSettings& settings, const QTransform& toSensor, bool isFrame);
    QRect PartOf(const QRect& region) const;
    QRect SeenPartOf(const QRect& area) const;
    std::vector<ColorOfLight> SampleLight(const QRect& area) const;
    QPointF SceneOffset(double seconds, double exposure) const;

    const SimulatedModel& m_model;
    Sensor m_sensor;
    Tone m_tone;
    ColorOfLight m_black{};
    SceneView m_view; // the view for which the cached field was made
    Orientation m_orientation;
    LightField m_turned;
    QPointF m_offset; // how far the scene has moved
    int m_pixel = 1;  // of the resolution, in pixels of the sensor
    QRect m_part;     // of the field that the camera sees now
    Shot m_shot;
    SensorFlaws m_flaws;
};
