#pragma once

#include "base/packeddib.h"
#include "platform/sarnix/simulated/camerasettings.h"

// What a camera does to its picture at the end: hue, saturation, brightness, contrast, gamma, grey and negative.
class Tone {
public:
    void Apply(PackedDib& image, const CameraSettings& settings);

private:
    using Values = std::array<int, 7>;
    void Prepare(const Values& values, int white);
    template <class Sample> void ApplyTo(PackedDib& image) const;

    Values m_values{};      // for which the rest was made
    float m_colors[3][3]{}; // rows and columns are blue, green and red
    std::vector<uint16_t> m_curve;
    bool m_mixes = false; // the colours are changed
    bool m_bends = false; // the curve isn't straight
};
