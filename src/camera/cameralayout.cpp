#include "camera/cameralayout.h"

using enum CameraOptionCode;
using namespace Qt::StringLiterals;

namespace {
constexpr IntSetting kType{"CameraPane", "DeviceType", -1};
constexpr TextSetting kOptions{"CameraPane", "Options"}; // hexadecimal

// As the edition file names them, by CameraDeviceType.
const QStringList kTypeNames{u""_s,         u"uvc"_s,          u"dravel"_s,     u"dravelcheck"_s,
                             u"netuvc"_s,   u"fbs"_s,          u"dravelgain"_s, u"dravelcheckgain"_s,
                             u"trigger1"_s, u"uvcwithoutwb"_s, u"nxp"_s,        u"4k"_s,
                             u"sam"_s,      u"trigger2"_s,     u"his"_s,        u"gh"_s};

// That of the last camera, where this edition has such cameras; else the edition's own.
CameraDeviceType LoadDeviceType(const Services& services)
{
    using enum CameraDeviceType;
    const int stored = services.profile.Get(kType);
    if (stored >= 0 && stored < kTypeNames.size()) {
        const auto type = CameraDeviceType(stored);
        const bool isSdk = type == Standard || type == Trigger || type == TriggerStills || type == TriggerNoGain;
        if (isSdk || !services.Astronomy()) return type;
    }
    return CameraDeviceType(std::max<qsizetype>(0, kTypeNames.indexOf(services.edition.cameraPane.sidebar)));
}

// Before any camera was there.
uint64_t UsualOptions(bool astronomy)
{
    const uint64_t all = OptionBits({ExposureTime, Gain, FlipHorizontal, FlipVertical, Rotation, BitDepth});
    if (astronomy) return all | OptionBits({Cooling, CoolingTarget, SensorTemperature});
    return all | OptionBits({AutoExposure, AutoExposureTarget, AutoExposureMaxTime, WhiteBalanceTemperature,
                             WhiteBalanceTint, Hue, Saturation, Brightness, Contrast, Gamma});
}
} // namespace

uint64_t OptionBits(std::initializer_list<CameraOptionCode> options)
{
    uint64_t bits = 0;
    for (CameraOptionCode option : options)
        bits |= uint64_t(1) << unsigned(option);
    return bits;
}

CameraLayout LayoutOf(const LiveCamera& camera)
{
    constexpr int kMaxOptions = 64; // more than there are
    CameraLayout layout{camera.Model().type};
    for (int i = 0; i < kMaxOptions; ++i)
        if (camera.Range(CameraOptionCode(i))) layout.options |= OptionBits({CameraOptionCode(i)});
    return layout;
}

CameraLayout LoadLayout(const Services& services)
{
    bool isKept = false;
    const uint64_t options = services.profile.Get(kOptions).toULongLong(&isKept, 16);
    return {LoadDeviceType(services), isKept ? options : UsualOptions(services.Astronomy())};
}

void SaveLayout(Profile& profile, const CameraLayout& layout)
{
    profile.Set(kType, int(layout.type));
    profile.Set(kOptions, QString::number(layout.options, 16));
}

const DeviceTraits& TraitsOf(CameraDeviceType type)
{
    using enum Unit;
    using enum Balance;
    static constexpr DeviceTraits kRows[] = {
        {Time, false, Marked},                   // Standard
        {Milliseconds, true, Once},              // Uvc
        {Time, true, Once},                      // Network
        {Time, true, Always},                    // NetworkCheck
        {Milliseconds, true, Always},            // NetworkUvc
        {WholeMilliseconds, false, ModesOrOnce}, // Fbs
        {Time, true, Once},                      // NetworkGain
        {Time, true, Always},                    // NetworkCheckGain
        {Time, false, Marked},                   // Trigger
        {Milliseconds, true, Always},            // UvcWithoutBalance
        {WholeMilliseconds, false, ModesOrOnce}, // Nxp
        {Time, true, Modes},                     // Network4K
        {ShortMilliseconds, false, ModesOrOnce}, // Sam
        {Time, false, Marked},                   // TriggerStills
        {WholeMilliseconds, true, Modes},        // His
        {Time, false, Marked},                   // TriggerNoGain
    };
    return kRows[size_t(type)];
}
