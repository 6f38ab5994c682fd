#include "platform/sarnix/simulated/simulatedmodel.h"

#include <cmath>

// The sky of the monochrome camera, with stars from bluish to reddish by where they stand.
LightField DrawColorSky(const SceneView& view)
{
    const LightField gray = DrawSky(view);
    const QSize size = gray.Size();
    std::vector<float> columns(size_t(size.width()));
    for (int x = 0; x < size.width(); ++x)
        columns[size_t(x)] = float(std::sin(view.ToSensor(x) / 53));

    constexpr float kNeutral = 0.85f, kSwing = 0.15f, kFaint = 6000; // the background keeps its grey
    LightField field(size, 3);
    for (int y = 0; y < size.height(); ++y) {
        const uint16_t* from = gray.At(0, y);
        uint16_t* to = field.Row(y);
        const float swing = kSwing * float(std::sin(view.ToSensor(y) / 41));
        for (int x = 0; x < size.width(); ++x) {
            const float light = from[x], warmth = swing * columns[size_t(x)] * std::max(0.0f, light - kFaint);
            to[3 * x] = uint16_t(kNeutral * light - warmth);
            to[3 * x + 1] = uint16_t(kNeutral * light);
            to[3 * x + 2] = uint16_t(kNeutral * light + warmth);
        }
    }
    return field;
}
