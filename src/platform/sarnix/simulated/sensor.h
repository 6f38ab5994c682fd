#pragma once

#include "base/packeddib.h"
#include "platform/sarnix/lightfield.h"
#include "platform/sarnix/simulated/sensorflaws.h"

#include <QRect>
#include <array>
#include <vector>

// A sensor's characteristics. Signal, dark current and noise are in electrons.
struct SensorSpec {
    double brightest = 0;   // electrons a second in a pixel under the brightest light of the scene
    double fullWell = 0;    // electrons that are full scale at unity gain
    double readNoise = 0;   // electrons RMS
    double darkCurrent = 0; // electrons a second at 25 degrees
    double offset = 0;      // electrons added, so that dark noise isn't clipped
};

// How one frame is taken.
struct Shot {
    double seconds = 0;
    double gain = 1;
    std::array<double, 3> balance{1, 1, 1}; // further gain of blue, green and red
    double temperature = 25;
    int scale = 1;  // bin factor
    int summed = 1; // the part of it that is summed; the rest is averaged
    int bitCount = 8;
    double black = 0;     // the black level, in parts of white
    double noisiness = 1; // a factor of the read noise
    bool blank = false;   // even light in place of the scene
    double light = 1;     // the part of the scene's light that reaches the sensor
};

// Draws frames from a field of light.
class Sensor {
public:
    explicit Sensor(const SensorSpec& kind);

    PackedDib Read(const LightField& field, const QRect& part, const Shot& shot, const SensorFlaws& flaws);

    // What the brightest light of the scene gives, in parts of white.
    double Brightest(const Shot& shot) const { return Gain(shot) * m_kind.brightest * shot.light * shot.seconds; }

private:
    double Gain(const Shot& shot) const; // white for each electron
    void AddHotPixels(PackedDib& image, const Shot& shot, const SensorFlaws& flaws) const;

    const SensorSpec m_kind;
    std::vector<float> m_noise; // normally distributed, read from a new place for every row
    uint32_t m_random = 1;
};
