/*
 * Makes the frames of a simulated camera from a drawn scene. Take has Aim prepare the turned
 * scene, the part of it in view and the exposure data, lets the sensor read that part, and applies
 * the tone settings to colour pictures. Brightness and LampColor sample the same prepared state,
 * so Aim must have run before them, directly or through Take.
 */
#include "platform/sarnix/framemaker.h"

#include <algorithm>
#include <cmath>

using enum CameraOption;

FrameMaker::FrameMaker(const SimulatedModel& model) : m_model(model), m_sensor(model.sensor) {}

QPointF FrameMaker::SceneOffset(double seconds, double exposure) const
{
    // At 0.1 s the shake is halved. Each sum of sines below is halved too, so the offset never
    // exceeds drift plus shake.
    const double shake = m_model.shake / (1 + 10 * exposure); // a long exposure takes the mean of it
    return {m_model.drift * std::sin(seconds / 7) + shake * (std::sin(seconds * 31) + std::sin(seconds * 17.3)) / 2,
            m_model.drift * std::sin(seconds / 11) + shake * (std::sin(seconds * 27) + std::sin(seconds * 13.9)) / 2};
}

void FrameMaker::Aim(const CameraSettings& settings, double seconds)
{
    const QSize sensor = m_model.info.resolutions.front();
    const QSize resolution = m_model.info.resolutions[size_t(settings.resolution)];
    const int summed = std::max(1, settings[HardwareBin]);
    const int bin = summed * std::max(1, settings[DigitalBin]);
    const int pixel = sensor.width() / resolution.width(); // of the resolution, in pixels of the sensor
    // A sensor 4000 wide at a resolution of 2000 has pixel 2; with a bin factor of 2, one pixel of
    // the frame spans 4 of the sensor.
    const int scale = pixel * bin;

    // The margin takes in the largest drift and shake, so the part stays inside the drawing.
    // Movement, exposure and gain aren't in the view, so they cause no new drawing.
    const SceneView view{sensor, int(m_model.drift + m_model.shake) + 2 * scale, scale, settings[Focus]};
    const Orientation orientation{settings[FlipHorizontal] != 0, settings[FlipVertical] != 0, settings[Rotation]};
    if (m_turned.IsNull() || view != m_view || orientation != m_orientation) {
        m_turned = {}; // the new one takes its memory
        m_turned = m_model.draw(view);
        if (orientation != Orientation()) m_turned = Turn(m_turned, orientation);
        m_view = view;
        m_orientation = orientation;
    }

    const int bitCount = m_model.info.monochrome ? settings[BitDepth] : settings[BitDepth] > 8 ? 48 : 24;
    // 20000 microseconds become 0.02 s and a gain of 150 becomes 1.5. Models without a sensor
    // temperature are taken to be at 25 degrees.
    m_shot = {.seconds = settings[ExposureTime] * 1e-6,
              .gain = settings[Gain] / 100.0,
              .balance = BalanceGains(settings),
              .temperature = m_model.Range(SensorTemperature) ? settings[SensorTemperature] / 10.0 : 25,
              .scale = scale,
              .summed = summed,
              .bitCount = bitCount};
    const QRect region = settings.region.isEmpty() ? QRect(QPoint(), resolution) : settings.region;
    const QPointF offset = SceneOffset(seconds, m_shot.seconds);
    // With pixel 2, scale 4 and margin 20, start 100 moved by 3.5 gives (200 + 20 + 3.5) / 4, cut
    // to 55.
    const auto place = [&](int start, double moved) { return int((start * pixel + view.margin + moved) / scale); };
    // The part is worked out upright, but the scene is already turned, so the rectangle must be
    // turned likewise.
    m_part = orientation.Turned(QRect(place(region.x(), offset.x()), place(region.y(), offset.y()),
                                      region.width() / bin, region.height() / bin),
                                view.FieldSize());
}

PackedDib FrameMaker::Take(const CameraSettings& settings, double seconds)
{
    Aim(settings, seconds);
    PackedDib image = m_sensor.Read(m_turned, m_part, m_shot);
    if (!m_model.info.monochrome) m_tone.Apply(image, settings);
    return image;
}

// The light at some places all over the picture, in parts of the brightest that there is.
std::vector<FrameMaker::Light> FrameMaker::LookAround() const
{
    constexpr int kPlaces = 64; // in each direction
    std::vector<Light> lights;
    for (int i = 0; i < kPlaces * kPlaces; ++i) {
        // A part 640 wide is sampled at every tenth pixel; one narrower than 64 repeats some.
        const uint16_t* root = m_turned.At(m_part.x() + m_part.width() * (i % kPlaces) / kPlaces,
                                           m_part.y() + m_part.height() * (i / kPlaces) / kPlaces);
        Light& light = lights.emplace_back();
        // The scene stores square roots of the light: half of full scale is a quarter of the
        // light. A single channel stands for all three colours.
        for (size_t c = 0; c < 3; ++c)
            light[c] = std::pow(root[m_turned.Channels() == 3 ? c : 0] / 65535.0, 2);
    }
    return lights;
}

double FrameMaker::Brightness() const
{
    const std::vector<Light> lights = LookAround();
    // Each colour is clipped at 1 like a saturated sample, so a glaring spot can't outweigh the
    // rest of the mean.
    const double brightest = m_sensor.Brightest(m_shot);
    double sum = 0;
    for (const Light& light : lights)
        for (size_t c = 0; c < 3; ++c)
            sum += std::min(1.0, light[c] * brightest * m_shot.balance[c]);
    return sum / 3 / double(lights.size());
}

std::array<double, 3> FrameMaker::LampColor() const
{
    const std::vector<Light> lights = LookAround();
    const auto sum = [](const Light& light) { return light[0] + light[1] + light[2]; };
    // Places within 3 per cent of the brightest are taken for the lamp. Their light is summed, not
    // averaged, and without white balance, so the ratios between the colours are what counts.
    const double bright = 0.97 * sum(*std::ranges::max_element(lights, {}, sum));
    Light lamp{};
    for (const Light& light : lights)
        for (size_t c = 0; c < 3; ++c)
            lamp[c] += sum(light) >= bright ? light[c] : 0;
    return lamp;
}
