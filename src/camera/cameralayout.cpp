/*
 * Determines which controls a camera calls for, either by asking the camera or from the stored
 * settings. Capabilities() is the shared table: it ties each capability to its setting and to the
 * options and flags that reveal it. LayoutOf builds a layout from a camera, SaveLayout stores one,
 * and LoadLayout rebuilds it when there is no camera to ask. The rules by which one capability
 * excludes another are applied only in CapabilitiesOf; loading takes the settings as they stand.
 */
#include "camera/cameralayout.h"

using namespace Qt::StringLiterals;

namespace {
constexpr char kLayoutSection[] = "CameraPane";
// The default of -1 lies outside the type names, so LoadDeviceType falls back to the edition's
// type until one has been stored.
constexpr IntSetting kType{kLayoutSection, "DeviceType", -1};
// Reading brings the value into 0 to 3, so that the cast in LoadLayout can't receive a number
// outside that range. The same holds for the conversion gains.
constexpr IntSetting kFormatType{kLayoutSection, "FormatType", 1, 0, 3};
constexpr IntSetting kConversionGains{kLayoutSection, "SupportCG", 0, 0, 3};

// As the edition file names them, by CameraDeviceType.
const QStringList kTypeNames{u""_s,         u"uvc"_s,          u"dravel"_s,     u"dravelcheck"_s,
                             u"netuvc"_s,   u"fbs"_s,          u"dravelgain"_s, u"dravelcheckgain"_s,
                             u"trigger1"_s, u"uvcwithoutwb"_s, u"nxp"_s,        u"4k"_s,
                             u"sam"_s,      u"trigger2"_s,     u"his"_s,        u"gh"_s};

// That of the last camera, where this edition has such cameras; else the edition's own.
CameraDeviceType LoadDeviceType(const Services& services)
{
    const int stored = services.profile.Get(kType);
    if (stored >= 0 && stored < kTypeNames.size()) {
        const auto type = CameraDeviceType(stored);
        // In the astronomy edition, a stored type that isn't of the Sdk kind is passed over.
        if (KindOf(type) == CameraKind::Sdk || !services.Astronomy()) return type;
    }
    // indexOf gives -1 for a name that isn't in the list; max turns that into 0, the first type.
    return CameraDeviceType(std::max<qsizetype>(0, kTypeNames.indexOf(services.edition.cameraPane.sidebar)));
}

// A camera has a capability when it has one of the options or flags.
struct CapabilityRow {
    Capability capability;
    BoolSetting setting;
    std::vector<CameraOptionCode> options;
    std::vector<CameraFlag> flags = {};
};

const std::vector<CapabilityRow>& Capabilities()
{
    using enum Capability;
    using Option = CameraOptionCode;
    // Color has neither options nor flags, so the search in CapabilitiesOf can't find it and adds
    // it by the model instead. A setting with true as its third value counts as present until
    // something else is stored.
    static const std::vector<CapabilityRow> rows{
        {Color, {kLayoutSection, "ColorMode", true}, {}},
        {Cool, {kLayoutSection, "IsCool", true}, {Option::Cooling, Option::Fan}, {CameraFlag::Tec}},
        {Sampling, {kLayoutSection, "IsSampling", true}, {Option::Skip}},
        {Readout, {kLayoutSection, "Readout"}, {Option::Readout}},
        {Heat, {kLayoutSection, "IsHeat", true}, {Option::Heat}},
        {BitRate, {kLayoutSection, "SupportBps"}, {Option::BitRate}},
        {LightSource, {kLayoutSection, "SupportLightSource"}, {Option::LightLevel}},
        {AutoFocus, {kLayoutSection, "SupportAF"}, {}, {CameraFlag::AutoFocusLens}},
        {Zoom, {kLayoutSection, "SupportAFDM"}, {}, {CameraFlag::ZoomLens}},
        {Lens, {kLayoutSection, "SupportEfl"}, {}, {CameraFlag::ReportingLens}},
        {Motor, {kLayoutSection, "SupportMotor"}, {}, {CameraFlag::FocusMotor}},
        {Precise, {kLayoutSection, "Precise"}, {Option::FrameRateLimit}},
        {NoiseReduction, {kLayoutSection, "SupportNR"}, {Option::NoiseReduction}},
        {Cds, {kLayoutSection, "SupportCDS"}, {Option::Cds}},
        {Shutter,
         {kLayoutSection, "SupportShutter"},
         {Option::MechanicalShutter, Option::AntiShutterEffect, Option::ShutterMode}},
        {Lane, {kLayoutSection, "SupportLane"}, {Option::Lanes}},
        {AntiBlooming, {kLayoutSection, "SupportAntiBlooming"}, {Option::AntiBlooming}},
        {VoltageBias, {kLayoutSection, "SupportVoltageBias"}, {Option::VoltageBias}},
        {Hdr, {kLayoutSection, "SupportHDR"}, {Option::HdrK}},
        {Codec, {kLayoutSection, "SupportCodec"}, {Option::VideoCodec}},
        {BlackLevel, {kLayoutSection, "IsBlackLevel", true}, {Option::BlackLevel}},
        {Overclock, {kLayoutSection, "SupportOverclock"}, {Option::Overclock}},
        {Bandwidth, {kLayoutSection, "SupportBandwidth"}, {Option::Bandwidth}},
        {HardwareBin, {kLayoutSection, "SupportHardwareBin"}, {Option::HardwareBin}},
        {HardwareDefect, {kLayoutSection, "SupportHwDefect"}, {Option::HardwareDefectCorrection}},
        {FilterWheel, {kLayoutSection, "Fw"}, {}, {CameraFlag::FilterWheel}},
    };
    return rows;
}

std::set<Capability> CapabilitiesOf(const ISarnixCamera& camera)
{
    using enum Capability;
    const CameraModelInfo& model = camera.Model();
    // An option counts only if its range leaves a choice: 0 to 1 does, 0 to 0 doesn't, and neither
    // does a missing range.
    const auto canBeSet = [&](CameraOptionCode option) {
        const auto range = camera.range_Option(option);
        return range && range->min < range->max;
    };
    std::set<Capability> found;
    // One match in either list is enough: a camera with a fan but no Tec flag still gets Cool. An
    // empty list matches nothing.
    for (const CapabilityRow& row : Capabilities())
        if (std::ranges::any_of(row.options, canBeSet) ||
            std::ranges::any_of(row.flags, [&](CameraFlag flag) { return model.Has(flag); }))
            found.insert(row.capability);

    const bool isSdk = KindOf(model.type) == CameraKind::Sdk;
    // The monochrome flag counts only for Sdk cameras; the other kinds get Color regardless.
    if (!isSdk || !model.monochrome) found.insert(Color);
    if (!found.contains(Precise)) found.erase(Bandwidth);
    // Lens outranks Zoom, and both outrank AutoFocus. These steps must run before Lens is
    // exchanged below: an Sdk camera with all three loses Zoom, then AutoFocus, and ends with
    // AutoFocus in place of Lens. Exchanged first, Zoom would survive and remove AutoFocus.
    if (found.contains(Lens)) found.erase(Zoom);
    if (found.contains(Lens) || found.contains(Zoom)) found.erase(AutoFocus);
    if (isSdk && found.erase(Lens)) found.insert(AutoFocus); // of these cameras, that stands for the lens panel
    return found;
}

// The first matching rule wins, so the order matters: a camera that announces both Gmcy12 and
// Gmcy8 gets BitDepth, not None.
FormatType FormatTypeOf(const CameraModelInfo& model)
{
    const auto announces = [&](PixelFormatCode format) { return std::ranges::count(model.formats, format) > 0; };
    if (announces(PixelFormatCode::Gmcy12)) return FormatType::BitDepth;
    if (announces(PixelFormatCode::Gmcy8)) return FormatType::None;
    if (model.Has(CameraFlag::ChangingFormats) || model.ownFormats.size() > 1) return FormatType::List;
    // Exactly two formats, both raw and one of them Raw8, can be offered as a choice of depth
    // instead of a list.
    const bool hasTwoDepths =
        CountAnnouncedFormats(model) == 2 && AllAnnouncedFormatsRaw(model) && announces(PixelFormatCode::Raw8);
    // At most one own format is left after the test above, so front() is the only one. If it is an
    // HDR format beside two depths, the result is WithHdr.
    if (!model.ownFormats.empty())
        return hasTwoDepths && InfoOf(model.ownFormats.front()).hdr ? FormatType::WithHdr : FormatType::List;
    if (CountAnnouncedFormats(model) <= 1) return FormatType::None;
    return hasTwoDepths ? FormatType::BitDepth : FormatType::List;
}

ConversionGains ConversionGainsOf(const ISarnixCamera& camera)
{
    if (!camera.HasOption(CameraOptionCode::ConversionGain)) return ConversionGains::None;
    // Asked before MiddleGain, so a camera with both flags counts as WithHdr.
    if (camera.Model().Has(CameraFlag::HdrGain)) return ConversionGains::WithHdr;
    return camera.Model().Has(CameraFlag::MiddleGain) ? ConversionGains::WithMiddle : ConversionGains::Two;
}
} // namespace

int CountAnnouncedFormats(const CameraModelInfo& model)
{
    return int(model.formats.size());
}

bool AllAnnouncedFormatsRaw(const CameraModelInfo& model)
{
    // An empty list also gives true, so a caller that needs formats must check their number as
    // well, as FormatTypeOf does.
    return std::ranges::all_of(model.formats, [](PixelFormatCode format) { return InfoOf(format).raw; });
}

CameraLayout LayoutOf(const ISarnixCamera& camera, const CameraLayout& before)
{
    const CameraModelInfo& model = camera.Model();
    // Only for Sdk cameras is the format type worked out from the model. Others keep the one in
    // the layout passed as before.
    return {model.type, KindOf(model.type) == CameraKind::Sdk ? FormatTypeOf(model) : before.formatType,
            ConversionGainsOf(camera), CapabilitiesOf(camera)};
}

CameraLayout LoadLayout(const Services& services)
{
    const Profile& profile = services.profile;
    CameraLayout layout{LoadDeviceType(services), FormatType(profile.Get(kFormatType)),
                        ConversionGains(profile.Get(kConversionGains))};
    // With nothing stored, the defaults yield Color, Cool, Sampling, Heat and BlackLevel.
    for (const CapabilityRow& row : Capabilities())
        if (profile.Get(row.setting)) layout.capabilities.insert(row.capability);
    return layout;
}

void SaveLayout(Profile& profile, const CameraLayout& layout)
{
    // The enumerators are stored as numbers, so renumbering one would change the meaning of
    // settings already saved.
    profile.Set(kType, int(layout.type));
    profile.Set(kFormatType, int(layout.formatType));
    profile.Set(kConversionGains, int(layout.conversionGains));
    // Absent capabilities are written as false too. Otherwise a default of true, or the value from
    // an earlier camera, would bring them back at the next load.
    for (const CapabilityRow& row : Capabilities())
        profile.Set(row.setting, layout.Has(row.capability));
}
