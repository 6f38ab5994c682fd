#pragma once

#include "platform/sarnix/camera.h"
#include "platform/v4l2/kernel.h"

struct ControlRow;

// One setting of a device, translated: values are those of CameraOptionCode.
struct DeviceControl {
    const ControlRow* row;
    OptionRange range;
    std::vector<int> choices; // of a menu control: the device's numbers for our 0, 1, ...
};

std::vector<DeviceControl> FindControls(const DeviceFile& file);
CameraOptionCode OptionOf(const DeviceControl& control);
std::optional<CameraOptionCode> AutomaticOf(CameraOptionCode option); // the option that controls this one automatically

std::optional<int> ReadControl(const DeviceFile& file, const DeviceControl& control);
int WriteControl(const DeviceFile& file, const DeviceControl& control,
                 int value); // the error number, or 0
