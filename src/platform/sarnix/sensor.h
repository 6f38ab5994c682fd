#pragma once

#include "base/packeddib.h"
#include "platform/sarnix/lightfield.h"

#include <QRect>
#include <array>
#include <vector>

// What a sensor is made of. Light, warmth and noise are counted in electrons, as in nature.
struct SensorKind {
    double brightest = 0;   // electrons a second in a pixel under the brightest light of the scene
    double fullWell = 0;    // electrons that are white at the sensor's own gain
    double readNoise = 0;   // electrons that each reading is off
    double darkCurrent = 0; // electrons a second at 25 degrees
    double offset = 0;      // electrons added, so that the noise of the dark isn't cut off
};

// How one frame is taken.
struct Shot {
    double seconds = 0;
    double gain = 1;
    std::array<double, 3> balance{1, 1, 1}; // further gain of blue, green and red
    double temperature = 25;
    int scale = 1;  // pixels read as one, in each direction
    int summed = 1; // of these, those that add their light; the others share it
    int bitCount = 8;
};

// Draws frames from a field of light.
class Sensor {
public:
    explicit Sensor(const SensorKind& kind);

    PackedDib Read(const LightField& field, const QRect& part, const Shot& shot);

    // What the brightest light of the scene gives, in parts of white.
    double Brightest(const Shot& shot) const { return Gain(shot) * m_kind.brightest * shot.seconds; }

private:
    double Gain(const Shot& shot) const; // white for each electron

    const SensorKind m_kind;
    std::vector<float> m_noise; // normally distributed, read from a new place for every row
    uint32_t m_random = 1;
};
