/*
 * Builds the list of simulated cameras and fits wanted option values to what a camera can take.
 * Short option tables are joined into the options of each model. SlideCamera makes the basic
 * colour camera, StandardCamera and MotorisedMicroscope extend it, and Telescope is put together
 * on its own. MakeModels lists them all and finally adjusts some by their type. SimulatedModels
 * does this once and then hands out the same list, in which Find looks up options, while Nearest
 * and Highest work on a single option.
 */
#include "platform/sarnix/simulatedmodel.h"

#include <algorithm>
#include <cmath>

using enum CameraOptionCode;

namespace {

using Options = std::vector<SimulatedOption>;
using Areas = std::vector<CameraArea>;

// What cameras have in common. An exposure of 10 ms makes the lamp white in most.

constexpr SimulatedOption kPicture[]{
    {Hue, {-180, 180, 0}},   {Saturation, {0, 255, 128}}, {Brightness, {-255, 255, 0}}, {Contrast, {-255, 255, 0}},
    {Gamma, {20, 180, 100}}, {Gray, {0, 1, 0}},           {Negative, {0, 1, 0}},        {LightSource, {0, 2, 2}}};
constexpr SimulatedOption kFlips[]{{FlipHorizontal, {0, 1, 0}}, {FlipVertical, {0, 1, 0}}};
// Here automatic exposure starts switched on, while kStandard has its own entry that starts
// switched off. A model takes one or the other, as Find would see only the first of two.
constexpr SimulatedOption kAutomatic[]{{AutoExposure, {0, 1, 1}}};
constexpr SimulatedOption kTarget[]{{AutoExposureTarget, {16, 220, 120}}};
constexpr SimulatedOption kCompensation[]{{ExposureCompensation, {-10, 10, 0}}};

// Those of the standard kind, with and without a trigger.
constexpr SimulatedOption kStandard[]{{ExposureTime, {50, 15'000'000, 10'000}},
                                      {AutoExposure, {0, 1, 0}},
                                      {AutoExposureTarget, {16, 220, 120}},
                                      {AutoExposureMaxTime, {1000, 5'000'000, 350'000}},
                                      {AutoExposureThreshold, {2, 15, 5}},
                                      {AutoExposurePeak, {0, 99, 0}},
                                      {AutoExposureTimeDamping, {0, 100, 0}},
                                      {OverExposurePolicy, {0, 1000, 0}},
                                      {WhiteBalanceTemperature, {2000, 15'000, 6503}},
                                      {WhiteBalanceTint, {200, 2500, 1000}},
                                      {RedGain, {-127, 127, 0}},
                                      {GreenGain, {-127, 127, 0}},
                                      {BlueGain, {-127, 127, 0}},
                                      {AutoWhiteBalance, {0, 1, 0}},
                                      {WhiteBalancePeriod, {100, 600'000, 1000}},
                                      {Rotation, {0, 270, 0}, 90},
                                      {BitDepth, {8, 12, 8}, 4},
                                      {DigitalBin, {1, 4, 1}},
                                      {Focus, {0, 1000, 500}},
                                      {FrameRateLimit, {0, 300, 0}}};
// Kept apart from kStandard so that the trigger camera without gain can leave out all four: the
// three automatic ones make no sense without Gain.
constexpr SimulatedOption kStandardGain[]{{Gain, {100, 3200, 100}},
                                          {AutoExposureMaxGain, {100, 3200, 500}},
                                          {AutoExposurePolicy, {0, 3, 1}},
                                          {AutoExposureGainDamping, {0, 100, 0}}};
constexpr SimulatedOption kTrigger[]{{TriggerMode, {0, 1, 0}}};

// USB cameras know exposures by the power of two.
constexpr SimulatedOption kUsb[]{{ExposureTime, {122, 1'000'000, 7813}, 0}, {Gain, {100, 800, 100}}};
constexpr SimulatedOption kLowLight[]{{LowLight, {0, 1, 0}}};
constexpr SimulatedOption kUsbBalance[]{{WhiteBalanceTemperature, {2800, 6500, 5000}}, {AutoWhiteBalance, {0, 1, 1}}};

constexpr SimulatedOption kNetwork[]{{ExposureTime, {100, 1'000'000, 8000}}, {Gain, {100, 1600, 100}}};
constexpr SimulatedOption kTemperature[]{{WhiteBalanceTemperature, {2000, 15'000, 6503}}};
constexpr SimulatedOption kTint[]{{WhiteBalanceTint, {200, 2500, 1000}}};
constexpr SimulatedOption kGains[]{{RedGain, {1, 255, 128}}, {GreenGain, {1, 255, 128}}, {BlueGain, {1, 255, 128}}};
constexpr SimulatedOption kAutoBalance[]{{AutoWhiteBalance, {0, 1, 1}}};
// The same option as in kAutoBalance, but with a third value, 2. A model joins only one of these
// two tables.
constexpr SimulatedOption kBalanceModes[]{{AutoWhiteBalance, {0, 2, 1}}};

// These count exposures in whole milliseconds.
constexpr SimulatedOption kFbs[]{{ExposureTime, {1000, 999'000, 16'000}, 1000},
                                 {Gain, {100, 730, 100}},
                                 {AutoExposureTarget, {0, 19, 9}},
                                 {RedGain, {0, 63, 18}},
                                 {BlueGain, {0, 63, 20}}};
// Like kFbs, this has no GreenGain, so Find returns null for it in these models. A step of 1000
// microseconds keeps exposures at whole milliseconds.
constexpr SimulatedOption kNxp[]{{ExposureTime, {1000, 1'000'000, 10'000}, 1000},
                                 {Gain, {100, 1600, 100}},
                                 {RedGain, {5, 50, 24}},
                                 {BlueGain, {10, 60, 30}}};
constexpr SimulatedOption kHis[]{{ExposureTime, {1000, 1'000'000, 10'000}, 1000}, {Gain, {100, 1600, 100}}};

// Has an AutoExposureTarget of its own that ends at 208, so it is joined without kTarget. The same
// goes for kFbs, whose target runs from 0 to 19.
constexpr SimulatedOption kSam[]{{ExposureTime, {50, 2'000'000, 8000}},
                                 {Gain, {100, 1600, 100}},
                                 {AutoExposureTarget, {16, 208, 120}},
                                 {RedGain, {1, 255, 128}},
                                 {GreenGain, {1, 255, 64}},
                                 {BlueGain, {1, 255, 128}}};

// Temperatures are in tenths of a degree: the target starts at -10 degrees, and the sensor at 25,
// the room temperature of the cooler. SensorTemperature is also what makes MakeCooler create a
// cooler for this model. The longest exposure, 1000 seconds in microseconds, still fits an int.
// BitDepth has a step of 8 and so allows 8 or 16, where kStandard allows 8 or 12.
constexpr SimulatedOption kTelescope[]{{ExposureTime, {100, 1'000'000'000, 100'000}},
                                       {Gain, {100, 10'000, 100}},
                                       {Rotation, {0, 270, 0}, 90},
                                       {BitDepth, {8, 16, 8}, 8},
                                       {HardwareBin, {1, 4, 1}},
                                       {Cooling, {0, 1, 0}},
                                       {CoolingTarget, {-400, 300, -100}},
                                       {SensorTemperature, {-500, 600, 250}},
                                       {Focus, {0, 1000, 500}},
                                       {FrameRateLimit, {0, 2000, 0}}};

// Copies the entries in the given order and keeps duplicates. Because Find stops at the first
// match, a second entry for the same option would have no effect, so the tables of one model must
// not overlap.
Options Join(std::initializer_list<std::span<const SimulatedOption>> parts)
{
    Options all;
    for (const auto& part : parts)
        all.insert(all.end(), part.begin(), part.end());
    return all;
}

// A colour camera that looks at the slide.
SimulatedModel SlideCamera(CameraDeviceType type, const char* id, const char* name, QSize sensor,
                           const Options& options, Areas areas = {})
{
    const QString fullName = QStringLiteral("Simulated ") + QLatin1String(name);
    // The serial number depends on the type alone, so models of one type share it and only the
    // device id tells them apart. For a sensor of 1920 x 1080 the resolutions are 1920 x 1080, 960
    // x 540 and 640 x 360. The picture options and flips are added here, so callers must not pass
    // them too.
    return {.device = {QStringLiteral("simulated-") + QLatin1String(id), fullName},
            .info = {.name = fullName,
                     .serialNumber = QStringLiteral("SIM-%1-0001").arg(int(type)),
                     .type = type,
                     .resolutions = {sensor, sensor / 2, sensor / 3},
                     .pixelWidth = 2,
                     .pixelHeight = 2},
            .options = Join({options, kPicture, kFlips}),
            .areas = std::move(areas),
            .sensor = {.brightest = 1.4e6, .fullWell = 15'000, .readNoise = 3, .darkCurrent = 10}};
}

SimulatedModel StandardCamera(CameraDeviceType type, const char* id, const char* name, const Options& options)
{
    using enum CameraArea;
    // The options go through SlideCamera, which adds the picture options and flips. What is set
    // below is what the plainer slide cameras do without.
    SimulatedModel model = SlideCamera(type, id, name, kSlide, options,
                                       {CameraArea::AutoExposure, WhiteBalance, BlackBalance, CameraArea::Focus});
    model.info.roiSupported = true;
    model.takesRaw = true;
    return model;
}

// For live stitching and live depth of field.
SimulatedModel MotorisedMicroscope(const char* id, const char* name, double stageSpeed, int focusSweep)
{
    SimulatedModel model = StandardCamera(CameraDeviceType::Standard, id, name, Join({kStandard, kStandardGain}));
    // Replaces the three sizes from SlideCamera. Without the full one, the largest frame has about
    // a quarter of the pixels.
    model.info.resolutions = {kSlide / 2, kSlide / 4};
    model.stageSpeed = stageSpeed;
    model.focusSweep = focusSweep;
    // The stage moves the scene already, and drift would add a second movement. The model with the
    // turning focus has a stage speed of 0 and keeps its drift.
    if (stageSpeed > 0) model.drift = 0;
    return model;
}

// Doesn't go through SlideCamera, so it has none of the kPicture options: Find returns null for
// Hue, Gamma and the others. It is the only monochrome model here and offers a single resolution.
SimulatedModel Telescope()
{
    return {
        .device = {QStringLiteral("simulated-telescope"), QStringLiteral("Simulated astronomy camera")},
        .info = {.name = QStringLiteral("Simulated astronomy camera"),
                 .serialNumber = QStringLiteral("SIM-A-0001"),
                 .monochrome = true,
                 .resolutions = {kSky},
                 .pixelWidth = 4.5,
                 .pixelHeight = 4.5,
                 .roiSupported = true},
        .options = Join({kTelescope, kFlips}),
        .takesRaw = true,
        .sensor = {.brightest = 5e6, .fullWell = 50'000, .readNoise = 2, .darkCurrent = 20, .offset = 60},
        .draw = DrawSky,
        .drift = 6,
        .shake = 1.5,
        .frameSeconds = 0.005,
        .rowSeconds = 20e-6,
    };
}

std::vector<SimulatedModel> MakeModels()
{
    using enum CameraDeviceType;
    constexpr QSize kHd(1920, 1080);
    const Areas balance{CameraArea::WhiteBalance};
    std::vector<SimulatedModel> models{
        StandardCamera(Standard, "microscope", "microscope camera", Join({kStandard, kStandardGain})),
        Telescope(),
        SlideCamera(Uvc, "usb", "USB camera", kHd, Join({kUsb, kLowLight, kAutomatic, kUsbBalance})),
        SlideCamera(UvcWithoutBalance, "usb-plain", "USB camera, plain", kHd, Join({kUsb, kLowLight, kAutomatic})),
        SlideCamera(Network, "network", "network camera", kHd,
                    Join({kNetwork, kAutomatic, kTarget, kTemperature, kTint})),
        SlideCamera(NetworkCheck, "network-auto", "network camera, auto", kHd,
                    Join({kNetwork, kAutomatic, kTarget, kTemperature, kTint, kAutoBalance})),
        SlideCamera(NetworkGain, "network-gains", "network camera, RGB", kHd,
                    Join({kNetwork, kAutomatic, kCompensation, kGains})),
        SlideCamera(NetworkCheckGain, "network-gains-auto", "network camera, auto RGB", kHd,
                    Join({kNetwork, kAutomatic, kTarget, kGains, kAutoBalance})),
        SlideCamera(NetworkUvc, "network-usb", "network webcam", kHd,
                    Join({kNetwork, kAutomatic, kUsbBalance, kLowLight})),
        SlideCamera(Network4K, "network-4k", "4K network camera", kSlide,
                    Join({kNetwork, kAutomatic, kTarget, kGains, kBalanceModes}), balance),
        StandardCamera(Trigger, "trigger", "trigger camera", Join({kStandard, kStandardGain, kTrigger})),
        StandardCamera(TriggerStills, "trigger-stills", "trigger camera, stills",
                       Join({kStandard, kStandardGain, kTrigger})),
        StandardCamera(TriggerNoGain, "trigger-plain", "trigger camera, no gain", Join({kStandard, kTrigger})),
        SlideCamera(Fbs, "fbs", "FBS camera", kHd, Join({kFbs, kAutomatic, kBalanceModes}), balance),
        SlideCamera(Nxp, "nxp", "NXP camera", kHd, Join({kNxp, kAutomatic, kCompensation, kBalanceModes}), balance),
        SlideCamera(His, "his", "HIS camera", kHd, Join({kHis, kAutomatic, kCompensation, kGains, kBalanceModes}),
                    balance),
        SlideCamera(Sam, "sam", "SAM camera", kHd, Join({kSam, kAutomatic, kBalanceModes}),
                    {CameraArea::AutoExposure, CameraArea::WhiteBalance}),
        MotorisedMicroscope("stage", "microscope, moving stage", 0.3, 0),
        MotorisedMicroscope("focus", "microscope, turning focus", 0, 200),
    };
    // These changes go by type and not by place in the list, so another model of one of these
    // types would get them as well. They need the finished models, since the stills are a copy of
    // the resolutions.
    for (SimulatedModel& model : models) {
        if (model.info.type == TriggerStills || model.info.type == Network4K)
            model.info.stills = model.info.resolutions;
        if (model.info.type == Sam) model.info.roiSupported = true;
        // Over 16 ms, 1.4e6 would come to 22'400, well above the full well of 15'000; half of it
        // gives 11'200.
        if (model.info.type == Fbs) model.sensor.brightest /= 2; // its usual exposure is longer
    }
    return models;
}

} // namespace

// The value is limited first, so that with a minimum above 0 the logarithm gets a positive number.
// It is limited again at the end, since rounding can lead past either end of the range.
int SimulatedOption::Nearest(double value) const
{
    value = std::clamp(value, double(range.min), double(range.max));
    // Steps count from the minimum, not from 0: with a range from 1000 and a step of 1000, 1600
    // becomes 2000. A step of 0 stands for powers of two of a second, in microseconds: 10'000 is
    // nearest to 1/128 s, 7812.5, which is then rounded to 7813.
    const double fitting = step ? range.min + std::floor((value - range.min) / step + 0.5) * step
                                : 1e6 * std::exp2(std::round(std::log2(value / 1e6)));
    return std::clamp(int(std::lround(fitting)), range.min, range.max);
}

// The highest value that doesn't exceed the limit, except that a limit below the range still gives
// the minimum; callers that can't accept this must check for it.
int SimulatedOption::Highest(double limit) const
{
    const int nearest = Nearest(limit);
    // If rounding went up, the value one place lower is taken. In steps of 1000, a limit of 1600
    // gives 2000 at first and then 1000. In powers of two, 12'000 gives 15'625 at first, and half
    // of that leads to 7813.
    return nearest <= limit ? nearest : Nearest(step ? nearest - step : nearest / 2.0);
}

// Null if the camera doesn't have the option. Otherwise the pointer leads into the model's own
// options, so it is valid only as long as these exist and aren't changed.
const SimulatedOption* SimulatedModel::Find(CameraOptionCode option) const
{
    const auto row = std::ranges::find(options, option, &SimulatedOption::option);
    return row == options.end() ? nullptr : &*row;
}

std::span<const SimulatedModel> SimulatedModels()
{
    // Made at the first call, once even if several threads call at the same time, and constant
    // from then on. Spans and pointers into the list can therefore be kept while the program runs.
    static const std::vector<SimulatedModel> models = MakeModels();
    return models;
}
