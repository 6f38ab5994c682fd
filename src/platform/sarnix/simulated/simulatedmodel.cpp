/*
 * Describes the simulated cameras as data: small tables of options with their ranges are joined
 * into one list per camera, next to its sensor, formats, flags and the function that draws its
 * picture. SlideCamera and Telescope make the basic models, and other functions extend them or
 * copy and change them. MakeModels collects all of them and then makes a last pass for what
 * depends on the type, the flags or the finished options. SimulatedModels does this once, at its
 * first call, and hands out the same read-only list from then on.
 */
#include "platform/sarnix/simulated/simulatedmodel.h"

#include <algorithm>

using enum CameraOptionCode;

namespace {

using Options = std::vector<SimulatedOption>;
using Areas = std::vector<CameraArea>;

// What cameras have in common. An exposure of 10 ms makes the lamp white in most.

constexpr SimulatedOption kPicture[]{
    {Hue, {-180, 180, 0}},   {Saturation, {0, 255, 128}}, {Brightness, {-255, 255, 0}}, {Contrast, {-255, 255, 0}},
    {Gamma, {20, 180, 100}}, {Gray, {0, 1, 0}},           {Negative, {0, 1, 0}},        {LightSource, {0, 2, 2}}};
constexpr SimulatedOption kFlips[]{{FlipHorizontal, {0, 1, 0}}, {FlipVertical, {0, 1, 0}}};
constexpr SimulatedOption kAutomatic[]{{AutoExposure, {0, 1, 1}}};
// Models take this or kCompensation, not both, and some take neither. The tables kSdk, kFbs and
// kSam have a target of their own, so kTarget must not be joined to them.
constexpr SimulatedOption kTarget[]{{AutoExposureTarget, {16, 220, 120}}};
constexpr SimulatedOption kCompensation[]{{ExposureCompensation, {-10, 10, 0}}};

// The fourth value is the step and the fifth marks the option as one that can be read but not set.
constexpr OptionRange ReadOnly(OptionValue min, OptionValue max, OptionValue value)
{
    return {min, max, value, 1, true};
}
// For switches, and also for lists of two choices: with kUsbCodecs or kBinMethods, kOff means the
// numbers 0 and 1, starting with the first choice.
constexpr OptionRange kOff{0, 1, 0}, kOn{0, 1, 1};

// Those of the standard kind, with and without a trigger.
constexpr SimulatedOption kSdk[]{{AutoExposure, kOff},
                                 {AutoExposureTarget, {16, 220, 120}},
                                 {AutoExposureMaxTime, {1000, 5'000'000, 350'000}},
                                 {AutoExposureThreshold, {2, 15, 5}},
                                 {AutoExposurePeak, {0, 99, 0}},
                                 {AutoExposureTimeDamping, {0, 100, 0}},
                                 {OverExposurePolicy, {0, 1000, 0}},
                                 {Rotation, {0, 270, 0, 90}},
                                 {DigitalBin, {1, 8, 1}},
                                 {DigitalBinAverage, kOn},
                                 {Focus, {0, 1000, 500}},
                                 {SharpenStrength, {0, 500, 0}},
                                 {SharpenRadius, {1, 10, 2}},
                                 {SharpenThreshold, {0, 255, 0}},
                                 {PseudoColorMap, {-1, 27, 0}},
                                 {PseudoColorStart, {0, 0xFFFFFF, 0x0000FF}},
                                 {PseudoColorEnd, {0, 0xFFFFFF, 0x4080FF}},
                                 {DeadPixelThreshold, {0, 100, 0}},
                                 {HotPixelThreshold, {0, 100, 0}},
                                 {BlackBalanceRed, {0, 255, 0}},
                                 {AdOffset, {-255, 255, 0}},
                                 {TestPattern, {0, 9, 0}}};
// Kept apart from kSdk so that the monochrome telescope can go without these.
constexpr SimulatedOption kSdkColor[]{{WhiteBalanceTemperature, {2000, 15'000, 6503}},
                                      {WhiteBalanceTint, {200, 2500, 1000}},
                                      {RedGain, {-127, 127, 0}},
                                      {GreenGain, {-127, 127, 0}},
                                      {BlueGain, {-127, 127, 0}},
                                      {AutoWhiteBalance, {0, 1, 0}},
                                      {WhiteBalancePeriod, {100, 600'000, 1000}},
                                      {BlackBalanceGreen, {0, 255, 0}},
                                      {BlackBalanceBlue, {0, 255, 0}},
                                      {DemosaicMethod, {0, 4, 0}}};
constexpr SimulatedOption kStandard[]{{ExposureTime, {50, 15'000'000, 10'000}}, {ToneMapping, {0, 2, 2}}};
// From 8 to 12 in steps of 4 leaves just 8 and 12, which matches the Raw8 and Raw12 that
// StandardCamera lists. Tables with a BitDepth of their own, such as kScientific, are used without
// this one.
constexpr SimulatedOption kTwelveBits[]{{BitDepth, {8, 12, 8, 4}}};
constexpr SimulatedOption kFrameRate[]{{FrameRateLimit, {10, 300, 300}}};
constexpr SimulatedOption kStandardGain[]{{Gain, {100, 3200, 100}},
                                          {AutoExposureMaxGain, {100, 5000, 500}},
                                          {AutoExposurePolicy, {0, 3, 1}},
                                          {AutoExposureGainDamping, {0, 100, 0}}};
// Takes the range of the first entry of kStandard, so ExposureTime must stay first there.
// Triggered and running exposures then have the same limits.
constexpr SimulatedOption kTriggerTime{TriggerExposureTime, kStandard[0].range};
constexpr SimulatedOption kSoftwareTrigger[]{{TriggerMode, {0, 1, 0}}, kTriggerTime};
// Mode 2 is offered only here, and the models that join this table also have the flag
// ExternalTrigger. Those with kSoftwareTrigger stop at 1.
constexpr SimulatedOption kTrigger[]{{TriggerMode, {0, 2, 0}}, kTriggerTime, {TriggerMix, kOff}};

// Options that only some cameras have, distributed so that each panel can be tried with one of them.
constexpr SimulatedChoice kBins[]{{1, "1x1"}, {2, "2x2"}, {3, "3x3"}, {4, "4x4"}};
constexpr SimulatedChoice kBinMethods[]{{0, "Add"}, {1, "Average"}};
constexpr SimulatedChoice kLanes[]{{0, "2"}, {1, "4"}, {2, "8"}};
constexpr SimulatedChoice kDeepFormats[]{{0, "RAW8"}, {2, "RAW12"}, {4, "RAW16"}};
// The numbers have gaps, so the choices and not the range tell what is valid: PixelFormat may run
// from 0 to 17 in kScientific, but only 0, 2 and 17 are listed. The range must reach the highest
// number listed.
constexpr SimulatedChoice kHdrFormats[]{{0, "RAW8"}, {2, "RAW12"}, {17, "HDR12HL"}};
constexpr SimulatedOption kMicroscope[]{{Skip, kOff},
                                        {NoiseReduction, {0, 100, 0}},
                                        {LightLevel, {0, 100, 50}},
                                        {BlackLevel, {0, 31, 0}},
                                        {TailLight, kOn}};
constexpr SimulatedOption kIndustrial[]{{Bandwidth, {1, 100, 100}}, {Readout, kOff},
                                        {Lanes, {0, 2, 2}, kLanes}, {HardwareDefectCorrection, kOff},
                                        {LowPower, kOff},           {LowPowerTime, {0, 1'000'000, 0}},
                                        {ConversionGain, {0, 2, 0}}};
// BitDepth is read-only here and in kColorTelescope, the two tables that offer PixelFormat
// instead. Its step of 4 admits 8, 12 and 16.
constexpr SimulatedOption kScientific[]{{PixelFormat, {0, 17, 0}, kHdrFormats},
                                        {BitDepth, {8, 16, 8, 4, true}},
                                        {ConversionGain, {0, 2, 0}},
                                        {HdrK, {1, 25'500, 1600}},
                                        {HdrB, {0, 65'535, 0}},
                                        {HdrThreshold, {0, 4094, 3500}},
                                        {Cds, {0, 100, 50}},
                                        {AntiBlooming, {0, 15, 0}},
                                        {VoltageBias, {0, 100, 50}},
                                        {ShutterMode, kOff},
                                        {FocusValue, ReadOnly(0, 8, 0)}};
constexpr SimulatedOption kSpeedLevels[]{{SpeedLevel, {0, 3, 3}}, {Overclock, {0, 300, 0}}};

// Of the other families.
constexpr SimulatedChoice kNetworkCodecs[]{{0, "H264"}, {1, "H265"}, {2, "MJPG"}};
constexpr SimulatedChoice kUsbCodecs[]{{0, "MJPG"}, {1, "YUY2"}};
constexpr SimulatedOption kNetworkCodec[]{{VideoCodec, {0, 2, 0}, kNetworkCodecs}};
constexpr SimulatedOption kUsbCodec[]{{VideoCodec, kOff, kUsbCodecs}};
constexpr SimulatedOption kBitRate[]{{BitRate, {1, 60, 30}}};
// The range of kBitRate in units 1024 times smaller: 1 to 60 with 30 becomes 1024 to 61440 with
// 30720. MakeModels puts it in for cameras of the network kind.
constexpr OptionRange kNetworkBitRates{1024, 60 * 1024, 30 * 1024};
constexpr SimulatedOption kLamp[]{{LightLevel, {0, 100, 50}}};
constexpr SimulatedOption kSharpness[]{{Sharpness, {0, 100, 0}}};
constexpr SimulatedOption kDenoise[]{{DenoiseLevel, {0, 100, 0}}};
// The cells 0 to 24 belong to the grid of 5 by 5 that MakeModels sets wherever FocusCell is
// present; change both together.
constexpr SimulatedOption kFocus[]{{Focus, {0, 1000, 500}}, {FocusValue, ReadOnly(0, 8, 0)}, {FocusCell, {0, 24, 12}}};
constexpr SimulatedOption kAutoFocusLens[]{{FocusMode, {0, 3, 0}}, {FocusDistance, ReadOnly(-5000, 5000, 0)}};
constexpr SimulatedOption kZoomLens[]{{FocusMode, {0, 3, 0}}, {ZoomFactor, {10, 50, 10}}};

// USB cameras know exposures by the power of two.
constexpr SimulatedOption kUsb[]{{ExposureTime, {122, 1'000'000, 7813, 0}}, {Gain, {0, 70, 0}}};
constexpr SimulatedOption kLowLight[]{{LowLight, {0, 1, 0}}};
constexpr SimulatedOption kUsbBalance[]{{WhiteBalanceTemperature, {2800, 6500, 5000}}, {AutoWhiteBalance, {0, 1, 1}}};

constexpr SimulatedOption kNetwork[]{{ExposureTime, {100, 1'000'000, 8000}}, {Gain, {100, 1600, 100}}};
constexpr SimulatedOption kTemperature[]{{WhiteBalanceTemperature, {2000, 15'000, 6503}}};
constexpr SimulatedOption kTint[]{{WhiteBalanceTint, {200, 2500, 1000}}};
constexpr SimulatedOption kGains[]{{RedGain, {1, 255, 128}}, {GreenGain, {1, 255, 128}}, {BlueGain, {1, 255, 128}}};
constexpr SimulatedOption kAutoBalance[]{{AutoWhiteBalance, {0, 1, 1}}};
// Three modes instead of a switch. Each model that joins this table also gets a white balance
// area, unlike those with kAutoBalance.
constexpr SimulatedOption kBalanceModes[]{{AutoWhiteBalance, {0, 2, 1}}};

// These count exposures in whole milliseconds.
constexpr SimulatedOption kFbs[]{{ExposureTime, {1000, 999'000, 16'000, 1000}},
                                 {Gain, {0, 63, 0}},
                                 {AutoExposureTarget, {0, 19, 9}},
                                 {RedGain, {0, 63, 18}},
                                 {BlueGain, {0, 63, 20}},
                                 {Sharpness, {0, 7, 3}},
                                 {DenoiseLevel, {0, 7, 5}}};
constexpr SimulatedOption kNxp[]{{ExposureTime, {1000, 1'000'000, 10'000, 1000}},
                                 {Gain, {100, 1600, 100}},
                                 {RedGain, {5, 50, 24}},
                                 {BlueGain, {10, 60, 30}}};
constexpr SimulatedOption kHis[]{{ExposureTime, {1000, 1'000'000, 10'000, 1000}}, {Gain, {100, 1600, 100}}};

constexpr SimulatedOption kSam[]{{ExposureTime, {50, 2'000'000, 8000}},
                                 {Gain, {100, 1600, 100}},
                                 {AutoExposureTarget, {16, 208, 120}},
                                 {RedGain, {1, 255, 128}},
                                 {GreenGain, {1, 255, 64}},
                                 {BlueGain, {1, 255, 128}}};

// Cameras for the sky are cooled, and expose for up to an hour.
constexpr SimulatedOption kTelescope[]{{ExposureTime, {100, 3'600'000'000, 100'000}},
                                       {Gain, {100, 10'000, 100}},
                                       {AutoExposureMaxGain, {100, 10'000, 500}},
                                       {AutoExposurePolicy, {0, 3, 1}},
                                       {AutoExposureGainDamping, {0, 100, 0}},
                                       {Cooling, kOff},
                                       {CoolingTarget, {-400, 300, -100}},
                                       {SensorTemperature, ReadOnly(-500, 600, 250)},
                                       {CoolingPower, ReadOnly(0, 100, 0)},
                                       {Fan, {0, 3, 1}},
                                       {Heat, {0, 4, 0}},
                                       {BlackLevel, {0, 31, 0}},
                                       {ConversionGain, kOff},
                                       {TailLight, kOn},
                                       {FrameRateLimit, {10, 2000, 2000}}};
// Stands in for kPicture, without Hue, Saturation and Gray, which need colour. A step of 8 leaves
// the depths 8 and 16, as in the formats Raw8 and Raw16 of Telescope.
constexpr SimulatedOption kMonoTelescope[]{
    {BitDepth, {8, 16, 8, 8}},  {HardwareBin, {1, 4, 1}, kBins}, {HardwareBinMethod, kOff, kBinMethods},
    {MechanicalShutter, kOff},  {AntiShutterEffect, kOff},       {Brightness, {-255, 255, 0}},
    {Contrast, {-255, 255, 0}}, {Gamma, {20, 180, 100}},         {Negative, kOff},
    {LightSource, {0, 2, 2}}};
constexpr SimulatedOption kColorTelescope[]{{PixelFormat, {0, 4, 0}, kDeepFormats},
                                            {BitDepth, {8, 16, 8, 4, true}},
                                            {LowNoise, kOff},
                                            {HighFullWell, kOff},
                                            {LowPower, kOff}};

// Copies the entries in the order given, so the spans need to last only for the call and temporary
// lists may be passed. Repeated options are not removed: Find would return the earlier one, and
// the later one would stay in the list.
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
    // The id must be unique, because what a camera remembers while closed is kept by it. The
    // serial number cannot serve for that: it is made from the type, and the three microscopes of
    // type Standard share one.
    const QString fullName = QStringLiteral("Simulated ") + QLatin1String(name);
    // The smaller resolutions derive from the sensor: 1920 x 1080 also gives 960 x 540 and 640 x
    // 360. Taking brightest as a rate per second, 10 ms of 1.4e6 make 14,000, close to the full
    // well of 15,000; this is why the lamp is about white at that exposure.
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
    // The options of the caller come last and must not repeat those of the standard tables.
    // SlideCamera adds the picture options and flips after them, so callers leave those out too.
    SimulatedModel model = SlideCamera(type, id, name, kSlide, Join({kStandard, kSdk, kSdkColor, options}),
                                       {CameraArea::AutoExposure, WhiteBalance, BlackBalance, CameraArea::Focus});
    model.info.roiSupported = true;
    model.info.formats = {PixelFormatCode::Raw8, PixelFormatCode::Raw12};
    model.takesRaw = true;
    return model;
}

// For live stitching and live depth of field.
SimulatedModel MotorisedMicroscope(const char* id, const char* name, double stageSpeed, int focusSweep)
{
    // MakeModels uses this once with a stage speed and no sweep, and once the other way round, so
    // each camera shows one kind of movement.
    SimulatedModel model =
        StandardCamera(CameraDeviceType::Standard, id, name, Join({kStandardGain, kTwelveBits, kFrameRate}));
    // Replaces the list that SlideCamera made, so the full sensor size is not offered.
    model.info.resolutions = {kSlide / 2, kSlide / 4};
    model.stageSpeed = stageSpeed;
    model.focusSweep = focusSweep;
    // With a moving stage, the picture should shift by the stage alone; a drift on top would add
    // to it. At speed 0 the default drift stays.
    if (stageSpeed > 0) model.drift = 0;
    return model;
}

// The base of all three telescopes. It does not go through SlideCamera, so everything that
// function fills in is given here, and the type keeps its default.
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
                 .roiSupported = true,
                 .flags = {CameraFlag::Tec, CameraFlag::FilterWheel, CameraFlag::FocusMotor},
                 .formats = {PixelFormatCode::Raw8, PixelFormatCode::Raw16}},
        .options = Join({kTelescope, kMonoTelescope, kSdk, kFlips}),
        .areas = {CameraArea::AutoExposure, CameraArea::BlackBalance},
        .takesRaw = true,
        .sensor = {.brightest = 5e6, .fullWell = 50'000, .readNoise = 2, .darkCurrent = 20, .offset = 60},
        .draw = DrawSky,
        .drift = 6,
        .shake = 1.5,
        .frameSeconds = 0.005,
        .rowSeconds = 20e-6,
    };
}

SimulatedModel ColorTelescope()
{
    using enum PixelFormatCode;
    // Whatever is not replaced below comes from the monochrome camera: resolution, pixel size,
    // sensor, drift and shake.
    SimulatedModel model = Telescope();
    model.info.name = QStringLiteral("Simulated color sky camera");
    // A new id is essential, or this camera would share its memory with the monochrome one. The
    // name has to be set first, since it is copied from here.
    model.device = {QStringLiteral("simulated-telescope-color"), model.info.name};
    model.info.serialNumber = QStringLiteral("SIM-A-0002");
    model.info.monochrome = false;
    // Assigned, not added to: the filter wheel and the focus motor of the base are dropped.
    model.info.flags = {CameraFlag::Tec};
    model.info.formats = {Raw8, Raw12, Raw16};
    // Joined anew because kMonoTelescope would bring a second BitDepth, Brightness, Contrast,
    // Gamma, Negative and LightSource beside those of kColorTelescope and kPicture.
    model.options = Join({kTelescope, kColorTelescope, kSdk, kSdkColor, kPicture, kFlips});
    model.areas.push_back(CameraArea::WhiteBalance);
    model.draw = DrawColorSky;
    return model;
}

// For a night of deep-sky work: cooler and filter wheel, with exposures that the program triggers.
SimulatedModel TriggeredTelescope()
{
    SimulatedModel model = Telescope();
    model.info.name = QStringLiteral("Simulated deep-sky camera");
    model.device = {QStringLiteral("simulated-telescope-trigger"), model.info.name};
    model.info.serialNumber = QStringLiteral("SIM-A-0003");
    model.info.type = CameraDeviceType::Trigger;
    model.info.flags.insert(CameraFlag::LoopTrigger);
    // The triggered exposure takes the range of the first entry of kTelescope, up to an hour, so
    // ExposureTime must stay first there. In microseconds that is 3,600,000,000, more than a
    // signed 32-bit number holds.
    model.options.insert(model.options.end(), {{TriggerMode, kOff}, {TriggerExposureTime, kTelescope[0].range}});
    return model;
}

// Adds flags to those the model already has and returns the changed copy, so that it can wrap a
// model inside the list of MakeModels.
SimulatedModel With(std::set<CameraFlag> flags, SimulatedModel model)
{
    model.info.flags.merge(flags);
    return model;
}

// Where a family's picture has other ranges than the usual ones.
void FitPictureRanges(SimulatedModel& model)
{
    // Precondition: the option is in the list. The result of the search is used unchecked, so
    // every model that reaches one of these calls needs the option, Gamma for the Sdk kind for
    // instance. Only the range changes; choices stay.
    const auto set = [&](CameraOptionCode option, const OptionRange& range) {
        std::ranges::find(model.options, option, &SimulatedOption::option)->range = range;
    };
    const CameraDeviceType type = model.info.type;
    if (KindOf(type) == CameraKind::Sdk) set(Gamma, {20, 400, 100});
    // Erases two options that kPicture brought along. The ranges set below are for others, so the
    // order does no harm.
    if (type == CameraDeviceType::Fbs || type == CameraDeviceType::Nxp)
        std::erase_if(model.options, [](const auto& each) { return each.option == Hue || each.option == Brightness; });
    if (type != CameraDeviceType::Fbs) return;
    set(Saturation, {0, 15, 8});
    set(Contrast, {0, 15, 8});
    set(Gamma, {0, 63, 32});
}

std::vector<SimulatedModel> MakeModels()
{
    using enum CameraDeviceType;
    using enum CameraFlag;
    constexpr QSize kHd(1920, 1080);
    // For the models whose only area is the one for white balance.
    const Areas balance{CameraArea::WhiteBalance};
    // Common to the network families. None of them may join kNetwork, kAutomatic, kSharpness or
    // kDenoise again; what they add is mainly the balance, target, codec and lens options that set
    // them apart.
    const Options network = Join({kNetwork, kAutomatic, kSharpness, kDenoise});
    // Each entry needs an id of its own and must list an option only once. A new type is also
    // worth checking against the pass below, which goes by type, flag and option and so reaches
    // new entries without being told.
    std::vector<SimulatedModel> models{
        With({FocusMotor, Isp}, StandardCamera(Standard, "microscope", "microscope camera",
                                               Join({kStandardGain, kTwelveBits, kFrameRate, kMicroscope}))),
        Telescope(),
        ColorTelescope(),
        TriggeredTelescope(),
        SlideCamera(Uvc, "usb", "USB camera", kHd, Join({kUsb, kLowLight, kAutomatic, kUsbBalance, kSharpness})),
        SlideCamera(UvcWithoutBalance, "usb-plain", "USB camera, plain", kHd, Join({kUsb, kLowLight, kAutomatic})),
        With({AutoFocusLens}, SlideCamera(Network, "network", "network camera", kHd,
                                          Join({network, kTarget, kTemperature, kTint, kNetworkCodec, kBitRate, kFocus,
                                                kAutoFocusLens}))),
        SlideCamera(NetworkCheck, "network-auto", "network camera, auto", kHd,
                    Join({network, kTarget, kTemperature, kTint, kAutoBalance, kBitRate, kLamp})),
        With({ZoomLens}, SlideCamera(NetworkGain, "network-gains", "network camera, RGB", kHd,
                                     Join({network, kCompensation, kGains, kFocus, kZoomLens}))),
        SlideCamera(NetworkCheckGain, "network-gains-auto", "network camera, auto RGB", kHd,
                    Join({network, kTarget, kGains, kAutoBalance})),
        SlideCamera(NetworkUvc, "network-usb", "network webcam", kHd, Join({network, kUsbBalance, kLowLight})),
        With({ReportingLens},
             SlideCamera(Network4K, "network-4k", "4K network camera", kSlide,
                         Join({network, kTarget, kGains, kBalanceModes, kNetworkCodec, kBitRate, kLamp, kFocus}),
                         balance)),
        With({GigE, GlobalShutter, MiddleGain, ExternalTrigger, LoopTrigger},
             StandardCamera(Trigger, "trigger", "trigger camera",
                            Join({kStandardGain, kTrigger, kTwelveBits, kFrameRate, kIndustrial}))),
        With({GenICam, HdrGain, LongLevels, ReportingLens, ExternalTrigger},
             StandardCamera(TriggerStills, "trigger-stills", "trigger camera, stills",
                            Join({kStandardGain, kTrigger, kFrameRate, kScientific}))),
        With({SingleTrigger}, StandardCamera(TriggerNoGain, "trigger-plain", "trigger camera, no gain",
                                             Join({kSoftwareTrigger, kTwelveBits, kSpeedLevels}))),
        SlideCamera(Fbs, "fbs", "FBS camera", kHd, Join({kFbs, kAutomatic, kBalanceModes}), balance),
        SlideCamera(Nxp, "nxp", "NXP camera", kHd,
                    Join({kNxp, kAutomatic, kCompensation, kBalanceModes, kSharpness, kDenoise}), balance),
        With({AutoFocusLens}, SlideCamera(His, "his", "HIS camera", kHd,
                                          Join({kHis, kAutomatic, kCompensation, kGains, kBalanceModes, kSharpness,
                                                kDenoise, kUsbCodec, kBitRate, kLamp, kFocus, kAutoFocusLens}),
                                          balance)),
        SlideCamera(Sam, "sam", "SAM camera", kHd,
                    Join({kSam, kAutomatic, kBalanceModes, kSharpness, kUsbCodec, kLamp}),
                    {CameraArea::AutoExposure, CameraArea::WhiteBalance}),
        MotorisedMicroscope("stage", "microscope, moving stage", 0.3, 0),
        MotorisedMicroscope("focus", "microscope, turning focus", 0, 200),
    };
    // Runs on the finished models, by reference, since it depends on flags that With adds and on
    // options joined from several tables.
    for (SimulatedModel& model : models) {
        FitPictureRanges(model);
        // Here stills come in every resolution of the live picture, while the 4K camera below
        // takes them only at full size.
        if (model.info.type == TriggerStills) model.info.stills = model.info.resolutions;
        if (model.info.type == Network4K) model.info.stills = {kSlide};
        if (model.info.type == NetworkCheck) model.info.flags.insert(LightSetsExposure);
        // Changes the range in place; cameras of other kinds keep 1 to 60.
        for (SimulatedOption& each : model.options)
            if (each.option == BitRate && KindOf(model.info.type) == CameraKind::Network) each.range = kNetworkBitRates;
        if (model.info.type == TriggerStills) model.info.ownFormats = {PixelFormatCode::Hdr12};
        if (model.info.Has(ExternalTrigger)) model.info.ioLines = 4;
        // Five by five makes 25 cells, numbered 0 to 24 as in kFocus. The initial cell 12 is the
        // middle one: 2 * 5 + 2.
        if (model.Find(FocusCell)) model.info.focusGrid = {5, 5};
        if (model.info.type == Sam) model.info.roiSupported = true;
        // At 16 ms, 1.4e6 per second would make 22,400 and overflow the full well of 15,000; half
        // of it makes 11,200.
        if (model.info.type == Fbs) model.sensor.brightest /= 2; // its usual exposure is longer
    }
    return models;
}

} // namespace

const SimulatedOption* SimulatedModel::Find(CameraOptionCode option) const
{
    // Returns the first match, or null when the camera lacks the option, so callers must check.
    // The pointer leads into the model's own list and is void once that list is changed.
    const auto row = std::ranges::find(options, option, &SimulatedOption::option);
    return row == options.end() ? nullptr : &*row;
}

std::span<const SimulatedModel> SimulatedModels()
{
    // Never destroyed: a camera's thread may still run when the program ends.
    static const auto& models = *new const std::vector<SimulatedModel>(MakeModels());
    // The vector is never changed after it is built, so spans and references into it stay valid.
    // The simulated devices rely on this: some keep a reference to the device of their model.
    return models;
}
