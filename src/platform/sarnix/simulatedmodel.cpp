#include "platform/sarnix/simulatedmodel.h"

#include <algorithm>
#include <cmath>

using enum CameraOption;

const OptionRange* SimulatedModel::Range(CameraOption option) const
{
    const auto row = std::ranges::find(options, option, &std::pair<CameraOption, OptionRange>::first);
    return row == options.end() ? nullptr : &row->second;
}

std::span<const SimulatedModel> SimulatedModels()
{
    static const SimulatedModel models[] = {
        {
            .device = {QStringLiteral("simulated-microscope"), QStringLiteral("Simulated microscope camera")},
            .info = {.name = QStringLiteral("Simulated microscope camera"),
                     .serialNumber = QStringLiteral("SIM-M-0001"),
                     .resolutions = {kSlide, {1920, 1080}, {1280, 720}},
                     .pixelWidth = 2,
                     .pixelHeight = 2,
                     .hasRegion = true},
            .options = {{ExposureTime, {50, 15'000'000, 10'000}},
                        {Gain, {100, 3200, 100}},
                        {AutoExposure, {0, 1, 0}},
                        {AutoExposureTarget, {16, 220, 120}},
                        {AutoExposureMaxTime, {1000, 1'000'000, 200'000}},
                        {AutoExposureMaxGain, {100, 3200, 800}},
                        {WhiteBalanceTemperature, {2000, 15'000, 6503}},
                        {WhiteBalanceTint, {200, 2500, 1000}},
                        {Hue, {-180, 180, 0}},
                        {Saturation, {0, 255, 128}},
                        {Brightness, {-255, 255, 0}},
                        {Contrast, {-255, 255, 0}},
                        {Gamma, {20, 180, 100}},
                        {Gray, {0, 1, 0}},
                        {Negative, {0, 1, 0}},
                        {FlipHorizontal, {0, 1, 0}},
                        {FlipVertical, {0, 1, 0}},
                        {Rotation, {0, 270, 0}},
                        {BitDepth, {8, 12, 8}},
                        {DigitalBin, {1, 4, 1}},
                        {LightSource, {0, 2, 2}},
                        {Focus, {0, 1000, 500}},
                        {FrameRateLimit, {0, 300, 0}}},
            .sensor = {.brightest = 1.4e6, .fullWell = 15'000, .readNoise = 3, .darkCurrent = 10},
            .draw = DrawSlide,
            .drift = 40,
            .frameSeconds = 1 / 30.0,
        },
        {
            .device = {QStringLiteral("simulated-telescope"), QStringLiteral("Simulated astronomy camera")},
            .info = {.name = QStringLiteral("Simulated astronomy camera"),
                     .serialNumber = QStringLiteral("SIM-A-0001"),
                     .monochrome = true,
                     .resolutions = {kSky},
                     .pixelWidth = 4.5,
                     .pixelHeight = 4.5,
                     .hasRegion = true},
            .options = {{ExposureTime, {100, 1'000'000'000, 100'000}},
                        {Gain, {100, 10'000, 100}},
                        {FlipHorizontal, {0, 1, 0}},
                        {FlipVertical, {0, 1, 0}},
                        {Rotation, {0, 270, 0}},
                        {BitDepth, {8, 16, 8}},
                        {HardwareBin, {1, 4, 1}},
                        {Cooling, {0, 1, 0}},
                        {CoolingTarget, {-400, 300, -100}},
                        {SensorTemperature, {-500, 600, 250}},
                        {Focus, {0, 1000, 500}},
                        {FrameRateLimit, {0, 2000, 0}}},
            .sensor = {.brightest = 5e6, .fullWell = 50'000, .readNoise = 2, .darkCurrent = 20, .offset = 60},
            .draw = DrawSky,
            .drift = 6,
            .shake = 1.5,
            .frameSeconds = 0.005,
            .rowSeconds = 20e-6,
        },
    };
    return models;
}

CameraSettings::CameraSettings(const SimulatedModel& model)
{
    for (const auto& [option, range] : model.options)
        (*this)[option] = range.standard;
}

int CameraSettings::operator[](CameraOption option) const
{
    const auto value = m_values.find(option);
    return value == m_values.end() ? 0 : value->second;
}

int FittingValue(CameraOption option, const OptionRange& range, int value)
{
    value = std::clamp(value, range.min, range.max);
    if (option == Rotation) return value / 90 * 90;
    if (option == BitDepth) return value > range.min ? range.max : range.min; // the sensor has two ways to be read
    return value;
}

QRect FittingRegion(const QRect& wanted, QSize whole)
{
    constexpr int kLeast = 64;
    const QRect inside = wanted & QRect(QPoint(), whole);
    if (inside.isEmpty() || inside.size() == whole) return {};
    const auto pairs = [](int pixels) { return pixels / 2 * 2; };
    const QSize size(std::max(kLeast, pairs(inside.width())), std::max(kLeast, pairs(inside.height())));
    return {QPoint(std::min(pairs(inside.x()), whole.width() - size.width()),
                   std::min(pairs(inside.y()), whole.height() - size.height())),
            size};
}

std::array<double, 3> BalanceGains(const CameraSettings& settings)
{
    if (settings[WhiteBalanceTemperature] == 0) return {1, 1, 1}; // a camera without colours
    const double warm = std::sqrt(settings[WhiteBalanceTemperature] / 6503.0);
    const double green = std::sqrt(settings[WhiteBalanceTint] / 1000.0);
    const double least = std::min({1 / warm, green, warm});
    return {1 / warm / least, green / least, warm / least};
}

void BalanceTo(CameraSettings& settings, const SimulatedModel& model, const std::array<double, 3>& light)
{
    const auto [blue, green, red] = light;
    if (std::min({blue, green, red}) <= 0) return; // nothing to be seen
    const auto put = [&](CameraOption option, double value) {
        const OptionRange& range = *model.Range(option);
        settings[option] = int(std::lround(std::clamp(value, double(range.min), double(range.max))));
    };
    put(WhiteBalanceTemperature, 6503 * blue / red);
    put(WhiteBalanceTint, 1000 * blue * red / (green * green));
}

void AdjustExposure(CameraSettings& settings, const SimulatedModel& model, double measured, double frameSeconds)
{
    const double wanted = settings[AutoExposureTarget] / 255.0 / std::max(measured, 1e-3);
    if (std::abs(wanted - 1) < 0.02) return; // noise and the moving scene alone change as much
    constexpr double kSeconds = 0.12;        // in which it does most of the way
    const double step = std::pow(wanted, 1 - std::exp(-frameSeconds / kSeconds));
    const double light = step * settings[ExposureTime] * settings[Gain];

    // A longer time is better than gain. Lamps on mains current flicker twice in each period: whole ones look steady.
    const double flicker = std::array{1e6 / 120, 1e6 / 100, 0.0}[size_t(settings[LightSource])];
    const OptionRange &times = *model.Range(ExposureTime), &gains = *model.Range(Gain);
    double time = std::clamp(light / gains.min, double(times.min), double(settings[AutoExposureMaxTime]));
    if (flicker > 0 && time > flicker) time = std::floor(time / flicker) * flicker;
    settings[ExposureTime] = int(std::lround(time));
    settings[Gain] =
        int(std::lround(std::clamp(light / time, double(gains.min), double(settings[AutoExposureMaxGain]))));
}
