/*
 * Translates between the controls of a V4L2 device and camera options. Rows holds the fixed table;
 * FindControls asks the device about each row and keeps a DeviceControl for those that leave
 * something to set. ReadControl and WriteControl work on such a DeviceControl, which points to its
 * row for id and scale and, for a menu, lists the device's number for each of ours. Plain numbers
 * are converted by the scale, menu values by their place among the choices.
 */
#include "platform/v4l2/controls.h"

using enum CameraOptionCode;

// How a device knows a setting.
struct ControlRow {
    CameraOptionCode option;
    uint32_t id;
    int scale = 1;                                  // of our numbers in one of the device's
    std::optional<CameraOptionCode> automatic = {}; // while this is on, the device sets the option by itself
    std::optional<int> defaultValue = {};           // for devices whose own is none that they can take
    std::vector<std::vector<int>> choices = {};     // its numbers for our 0, 1, ..., the wanted one first
};

namespace {

// Each DeviceControl keeps a pointer to its row, so the vector is static and must never change
// after it is built.
const std::vector<ControlRow>& Rows()
{
    static const std::vector<ControlRow> rows{
        {.option = AutoExposure,
         .id = V4L2_CID_EXPOSURE_AUTO,
         .choices = {{V4L2_EXPOSURE_MANUAL, V4L2_EXPOSURE_SHUTTER_PRIORITY},
                     {V4L2_EXPOSURE_APERTURE_PRIORITY, V4L2_EXPOSURE_AUTO}}},
        {.option = ExposureTime, .id = V4L2_CID_EXPOSURE_ABSOLUTE, .scale = 100, .automatic = AutoExposure},
        {.option = LowLight, .id = V4L2_CID_EXPOSURE_AUTO_PRIORITY},
        {.option = Gain, .id = V4L2_CID_GAIN}, // steps without a unit
        {.option = AutoWhiteBalance, .id = V4L2_CID_AUTO_WHITE_BALANCE},
        {.option = WhiteBalanceTemperature,
         .id = V4L2_CID_WHITE_BALANCE_TEMPERATURE,
         .automatic = AutoWhiteBalance,
         .defaultValue = 6503},
        {.option = Hue, .id = V4L2_CID_HUE},
        {.option = Saturation, .id = V4L2_CID_SATURATION},
        {.option = Brightness, .id = V4L2_CID_BRIGHTNESS},
        {.option = Contrast, .id = V4L2_CID_CONTRAST},
        {.option = Gamma, .id = V4L2_CID_GAMMA},
        {.option = Sharpness, .id = V4L2_CID_SHARPNESS},
        {.option = LightSource,
         .id = V4L2_CID_POWER_LINE_FREQUENCY,
         .choices = {{V4L2_CID_POWER_LINE_FREQUENCY_60HZ},
                     {V4L2_CID_POWER_LINE_FREQUENCY_50HZ},
                     {V4L2_CID_POWER_LINE_FREQUENCY_DISABLED, V4L2_CID_POWER_LINE_FREQUENCY_AUTO}}},
        {.option = AutoFocus, .id = V4L2_CID_FOCUS_AUTO},
        {.option = Focus, .id = V4L2_CID_FOCUS_ABSOLUTE, .automatic = AutoFocus},
    };
    return rows;
}

// The driver refuses the query for a menu entry that it lacks, so a failure here means no.
bool HasChoice(const DeviceFile& file, uint32_t id, int choice)
{
    v4l2_querymenu menu{};
    menu.id = id;
    menu.index = uint32_t(choice);
    return file.TryIoctl(VIDIOC_QUERYMENU, menu);
}

// Our number for the device's. One that isn't among the choices counts as the last.
int FromDevice(const DeviceControl& control, int value)
{
    // Needs the range to be set already, as both branches limit their result by it.
    const ControlRow& row = *control.row;
    if (row.choices.empty())
        return int(std::clamp<int64_t>(int64_t(value) * row.scale, control.range.min, control.range.max));
    // An unknown value finds the end, whose index is the number of groups. With three groups and a
    // range up to 2 that is min(3, 2) = 2.
    const auto choice =
        std::ranges::find_if(row.choices, [&](const auto& all) { return std::ranges::count(all, value); });
    return std::min(int(choice - row.choices.begin()), int(control.range.max));
}

// What the device can choose from. All of our numbers up to some one must be there; a single one is no choice.
bool FindChoices(const DeviceFile& file, DeviceControl& control)
{
    // Stops at the first group of which the device has nothing, since our numbers must have no
    // gaps: a device with 60 Hz but not 50 Hz ends with one choice, and the control is dropped.
    for (const auto& all : control.row->choices) {
        const auto can = std::ranges::find_if(all, [&](int each) { return HasChoice(file, control.row->id, each); });
        if (can == all.end()) break;
        control.choices.push_back(*can);
    }
    // The default stays 0 until FindControls fills it in, which takes this range.
    control.range = {0, int(control.choices.size()) - 1, 0};
    return control.choices.size() > 1;
}

bool FindNumbers(const v4l2_queryctrl& about, DeviceControl& control)
{
    const ControlRow& row = *control.row;
    // Multiplies in 64 bits and then limits, so a huge device maximum can't overflow. With scale
    // 100, a range of 1 to 5000 becomes 100 to 500000.
    const auto ours = [&](int value) {
        return int(std::clamp<int64_t>(int64_t(value) * row.scale, INT32_MIN, INT32_MAX));
    };
    // The difference is taken in 64 bits because the full int range would overflow. A step of 0,
    // or one larger than the range, is replaced by 1 in the device's numbers.
    const bool hasStep =
        about.step > 0 && about.step <= int64_t(about.maximum) - about.minimum; // some devices tell none
    control.range = {ours(about.minimum), ours(about.maximum), 0, ours(hasStep ? about.step : 1)};
    return about.minimum < about.maximum;
}

} // namespace

std::vector<DeviceControl> FindControls(const DeviceFile& file)
{
    std::vector<DeviceControl> controls;
    for (const ControlRow& row : Rows()) {
        v4l2_queryctrl about{};
        about.id = row.id;
        constexpr uint32_t kUseless = V4L2_CTRL_FLAG_DISABLED | V4L2_CTRL_FLAG_READ_ONLY;
        if (!file.TryIoctl(VIDIOC_QUERYCTRL, about) || about.flags & kUseless) continue;
        DeviceControl control{.row = &row};
        if (!(row.choices.empty() ? FindNumbers(about, control) : FindChoices(file, control))) continue;
        // Has to follow FindNumbers or FindChoices, which set the range that FromDevice limits by.
        control.range.defaultValue = FromDevice(control, about.default_value);
        // Judged by the device's own numbers, since FromDevice has already forced its result into
        // the range. For a temperature of 2800 to 6500 with default 0 it gave 2800; the row's 6503
        // then becomes 6500.
        const bool isSound = about.default_value >= about.minimum && about.default_value <= about.maximum;
        if (row.defaultValue && !isSound)
            control.range.defaultValue =
                std::clamp<OptionValue>(*row.defaultValue, control.range.min, control.range.max);
        controls.push_back(std::move(control));
    }
    return controls;
}

CameraOptionCode OptionOf(const DeviceControl& control)
{
    return control.row->option;
}

// Nothing both for an option without a row and for one that no other option controls.
std::optional<CameraOptionCode> AutomaticOf(CameraOptionCode option)
{
    const auto row = std::ranges::find(Rows(), option, &ControlRow::option);
    return row == Rows().end() ? std::nullopt : row->automatic;
}

std::optional<int> ReadControl(const DeviceFile& file, const DeviceControl& control)
{
    v4l2_control now{.id = control.row->id, .value = 0};
    return file.TryIoctl(VIDIOC_G_CTRL, now) ? std::optional(FromDevice(control, now.value)) : std::nullopt;
}

// The value must lie within the control's range, as for a menu it is the index into choices.
// Numbers are rounded to the device's steps: with scale 100, 250 is sent as 3 and reads back as
// 300.
int WriteControl(const DeviceFile& file, const DeviceControl& control, int value)
{
    const ControlRow& row = *control.row;
    v4l2_control wanted{.id = row.id, .value = 0};
    wanted.value = row.choices.empty() ? int(std::lround(double(value) / row.scale)) : control.choices[size_t(value)];
    return file.IoctlError(VIDIOC_S_CTRL, wanted);
}
