/*
 * Decides which groups of controls a camera gets, and in which order. BuildGroups puts two fixed
 * groups first, asks GroupsOfType for the candidates of the camera's type, and drops those whose
 * test in kGroups rejects the layout. The order comes from the Build functions, while the table
 * holds what is known about each group. To add a group, give it a row in the table and a place in
 * the lists that should offer it.
 */
#include "camera/groups.h"

#include "platform/glossan/glossan.h"

using enum CameraPaneGroupId;
using Groups = std::vector<CameraPaneGroupId>;

namespace {

// True if the layout has at least one of the listed capabilities. Each instance is a plain
// function of the layout, so it can stand in the table as a test.
template <Capability... any> bool Has(const CameraLayout& layout)
{
    return (layout.Has(any) || ...);
}

bool HasBitDepths(const CameraLayout& layout)
{
    return layout.formatType == FormatType::BitDepth;
}

// Relies on the order of FormatType: every value declared after BitDepth counts as a pixel format.
// Together with HasBitDepths this means that a camera never gets both groups.
bool HasPixelFormats(const CameraLayout& layout)
{
    return layout.formatType > FormatType::BitDepth;
}

bool HasConversionGains(const CameraLayout& layout)
{
    return layout.conversionGains != ConversionGains::None;
}

// Any one of the four is enough to show the focus group.
constexpr auto HasFocus = Has<Capability::Motor, Capability::AutoFocus, Capability::Zoom, Capability::Lens>;

// GroupOf uses the id as an index, so each row must stand at the position of its id in
// CameraPaneGroupId. Inserting or moving a row without the same change in the enum would give
// groups the wrong titles and tests. A row without a last entry has no test, and is shown for
// every type whose list names it.
constexpr CameraPaneGroup kGroups[] = {
    {Capture, nullptr, "ids_capres", "camera-photo"},
    {Exposure, nullptr, "ids_expandgain", "contrast"},
    {BitDepth, "bitdepth", "ids_bitdepth", "depth8to16", HasBitDepths},
    {WhiteBalance, "whitebalance", "ids_whitebalance", "color-picker-white", Has<Capability::Color>},
    {ColorAdjust, "coloradjust", "ids_coloradjust", "adjustrgb"},
    {Power, "power", "ids_power", "flash"},
    {FrameRate, "framerate", "ids_framerate", "chronometer"},
    {ColorMode, "color", "ids_colorgray", "bwtonal", Has<Capability::Color>},
    {Flip, "flip", "ids_flip", "object-flip-horizontal"},
    {Rotate, "rotate", "ids_rotate", "transform-rotate"},
    {Sampling, "sample", "ids_sampling", "grid-rectangular", Has<Capability::Sampling>},
    {Roi, "roi", "ids_roi", "transform-crop"},
    {DigitalBin, "digitalbin", "ids_digbin", "gnumeric-cells-merge"},
    {Histogram, "histogram", "ids_histogram", "adjustlevels"},
    {DarkField, "dfc", "ids_dfc", "color-picker-black"},
    {BlackLevel, "bl", "ids_bl", "blacklevel", Has<Capability::BlackLevel>},
    {LiveStack, "livestack", "ids_livestack", "object-order-front"},
    {Cool, "cool", "ids_cool", "temperature-cold", Has<Capability::Cool>},
    {Misc, "misc", "ids_misc", "configure"},
    {Preset, "preset", "ids_preset", "bookmarks"},
    {BitRate, "bps", "ids_bpsmb", "kt-speed-limits", Has<Capability::BitRate>},
    {Format, "format", "ids_propfmt", "document-properties"},
    {ConversionGain, "cg", "ids_cvtgain", "adjustcurves", HasConversionGains},
    {BlackBalance, "blackbalance", "ids_blackbalance", "color-picker-grey"},
    {PixelFormat, "pixelformat", "ids_pxf", "depth8to16", HasPixelFormats},
    {FlatField, "ffc", "ids_ffc", "antivignetting"},
    {Sharpen, "usm", "ids_sharpen", "sharpenimage"},
    {Focus, "focus", "ids_af", "crosshairs", HasFocus},
    {NoiseReduction, "nr", "ids_den", "noisereduction", Has<Capability::NoiseReduction>},
    {Heat, "heat", "ids_heat", "temperature-warm", Has<Capability::Heat>},
    {Codec, "codec", "ids_codec", "tool-animator", Has<Capability::Codec>},
    {LightSource, "lightsource", "ids_lightsource", "help-hint", Has<Capability::LightSource>},
    {DynamicDefect, "dynamicdefect", "ids_dynamicdefect", "hotpixels"},
    {Hdr, nullptr, "ids_hdr", "overexposure", Has<Capability::Hdr>},
    {Overclock, "overclock", "ids_oclock", "speedometer", Has<Capability::Overclock>},
    {FilterWheel, nullptr, "ids_fw", "color-management", Has<Capability::FilterWheel>},
    {PseudoColor, nullptr, "ids_pdpseudocolor", "color-gradient"},
    {FixedPattern, nullptr, "ids_fpnc", "filmgrain"},
    {Nosepiece, nullptr, "ids_nosep", "lensautofix"},
    {Cds, "cds", "ids_cds", "exchange-positions", Has<Capability::Cds>},
    {Shutter, "shutter", "ids_shtt", "draw-halfcircle1", Has<Capability::Shutter>},
    {Readout, "readout", "ids_exporm", "object-rows", Has<Capability::Readout>},
    {HardwareBin, "hardwarebin", "ids_hwbin", "gnumeric-cells-merge", Has<Capability::HardwareBin>},
    {Lane, "lane", "ids_lane", "object-columns", Has<Capability::Lane>},
    {VoltageBias, "voltagebias", "ids_vbias", "flash", Has<Capability::VoltageBias>},
    {AntiBlooming, nullptr, "ids_antiblooming", "lighttable", Has<Capability::AntiBlooming>},
    {HardwareDefect, nullptr, "ids_hwdefect", "hotpixels", Has<Capability::HardwareDefect>},
};

// Lists the candidates in the order in which they will be shown. Naming a group here doesn't
// promise it: BuildGroups still applies its test.
Groups BuildGroupsSdk(bool hasTrigger, bool astronomy)
{
    Groups groups;
    // Appends a run of groups if the condition holds, so the calls below read from top to bottom
    // like the finished list.
    const auto add = [&](bool wanted, const Groups& more) {
        if (wanted) groups.insert(groups.end(), more.begin(), more.end());
    };
    add(!hasTrigger, {Exposure}); // else it is in the first group
    add(true, {Focus});
    // For astronomy these two come ahead of the colour groups, otherwise after them. The opposite
    // conditions here and below ensure that they are listed exactly once.
    add(astronomy, {BitDepth, PixelFormat});
    add(true, {WhiteBalance, BlackBalance, ColorAdjust});
    add(!astronomy, {BitDepth, PixelFormat});
    add(true, {Power, FrameRate, Overclock, ColorMode, Flip, Rotate, Sampling, Readout, Roi, HardwareBin, DigitalBin,
               Histogram, BlackLevel});
    add(astronomy, {LiveStack});
    add(true, {ConversionGain, Hdr, DarkField, FlatField, FixedPattern});
    // Needs both a trigger type and, through its test in the table, the capability itself.
    add(hasTrigger, {HardwareDefect});
    add(true, {DynamicDefect, Cool, Heat, Sharpen, NoiseReduction, Cds, Shutter, Lane, AntiBlooming, VoltageBias,
               LightSource});
    add(!astronomy, {PseudoColor});
    add(true, {Misc, FilterWheel, Preset});
    return groups;
}

Groups BuildGroupsUvc()
{
    return {Exposure, WhiteBalance, ColorAdjust, Power, ColorMode, Flip, DarkField, Misc, Format};
}

// The list for UVC without ColorMode and Format.
Groups BuildGroupsNetUvc()
{
    return {Exposure, WhiteBalance, ColorAdjust, Power, Flip, DarkField, Misc};
}

// The list for UVC without Format.
Groups BuildGroupsFbs()
{
    return {Exposure, WhiteBalance, ColorAdjust, Power, ColorMode, Flip, DarkField, Misc};
}

// All three types share the opening groups and differ in what follows. The last branch is for Nxp,
// the one other type that GroupsOfType sends here.
Groups BuildGroupsHisSam(CameraDeviceType type)
{
    Groups groups{Exposure, Focus, WhiteBalance, ColorAdjust, Power, ColorMode};
    const Groups rest =
        type == CameraDeviceType::Sam   ? Groups{Codec, Flip, Roi, Histogram, DarkField, FlatField, LightSource, Misc}
        : type == CameraDeviceType::His ? Groups{Codec, Flip, DarkField, FlatField, BitRate, LightSource, Misc, Preset}
                                        : Groups{Flip, DarkField, Misc};
    std::ranges::copy(rest, std::back_inserter(groups));
    return groups;
}

Groups BuildGroupsDravel()
{
    return {Exposure, Focus,     WhiteBalance, ColorAdjust, Power,       Codec,
            BitRate,  ColorMode, Flip,         DarkField,   LightSource, Misc};
}

// The same as BuildGroupsDravel except for Codec, so a change to one list probably concerns the
// other.
Groups BuildGroupsDravelCheck()
{
    return {Exposure, Focus, WhiteBalance, ColorAdjust, Power, BitRate, ColorMode, Flip, DarkField, LightSource, Misc};
}

// Only the list at the end depends on astronomy; the other types have one fixed order.
Groups GroupsOfType(CameraDeviceType type, bool astronomy)
{
    using Type = CameraDeviceType;
    // There is no default label, so that compilers which check switches over enums can point out a
    // new type. Such a type would get the list at the end.
    switch (type) {
    case Type::Uvc:
    case Type::UvcWithoutBalance:
        return BuildGroupsUvc();
    case Type::NetworkUvc:
        return BuildGroupsNetUvc();
    case Type::Fbs:
        return BuildGroupsFbs();
    case Type::Nxp:
    case Type::Sam:
    case Type::His:
        return BuildGroupsHisSam(type);
    case Type::Network:
    case Type::NetworkGain:
    case Type::Network4K:
        return BuildGroupsDravel();
    case Type::NetworkCheck:
    case Type::NetworkCheckGain:
        return BuildGroupsDravelCheck();
    case Type::Standard:
    case Type::Trigger:
    case Type::TriggerStills:
    case Type::TriggerNoGain:
        break;
    }
    // The four types that break out of the switch share this list, and HasTrigger tells them
    // apart.
    return BuildGroupsSdk(HasTrigger(type), astronomy);
}

} // namespace

std::span<const CameraPaneGroup> CameraPaneGroups()
{
    // The span refers to a constant table that lasts as long as the program, so callers may keep
    // it.
    return kGroups;
}

const CameraPaneGroup& GroupOf(CameraPaneGroupId id)
{
    // The index isn't checked, so the id must have a row.
    return kGroups[size_t(id)];
}

// Menu texts serve as titles here: "&Sharpen..." becomes "Sharpen".
QString GroupTitle(const char* key)
{
    return glossan_string(key).remove(u'&').remove(QLatin1String("..."));
}

Groups BuildGroups(const CameraLayout& layout, bool astronomy)
{
    // These two are added without asking for a test; neither has one in the table.
    Groups groups{Nosepiece, Capture};
    for (const CameraPaneGroupId id : GroupsOfType(layout.type, astronomy))
        if (const auto fits = GroupOf(id).fits; !fits || fits(layout)) groups.push_back(id);
    return groups;
}
