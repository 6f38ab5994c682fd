#pragma once

#include "platform/sarnix/simulated/camerasettings.h"

// A simulated camera as its devices see it.
class SimulatorHost : public ISarnixCamera {
public:
    // Runs the change under the camera's lock, which also guards what a device keeps. Events follow for the options and
    // ranges that it changed. Not from a device's hooks: they have the lock already.
    virtual void Edit(const std::function<void(CameraSettings&)>& change) = 0;
};

// A part of a simulated camera with a life of its own, such as the cooler. It may implement one of the optional
// interfaces as well; Query then finds it. What it does to the picture, it does through the settings (effects.cpp).
class SimulatedDevice : public CameraPart {
public:
    virtual void OnOpened() {} // without the lock

    // The hooks run under the camera's lock, on any thread.
    virtual void CheckPut(const CameraSettings&, CameraOptionCode, OptionValue) {} // refuses with a Failure
    virtual void OnChanged(CameraSettings&, const CameraSettings& /*before*/) {}   // lets values and ranges follow
    virtual void Advance(CameraSettings&, double /*seconds*/) {} // time has passed, ten times a second
    virtual void BeforeFrame(CameraSettings& /*ofThatFrame*/) {}
    virtual void OnTriggeredFrame() {}       // after BeforeFrame; not for stills, nor for a trigger that is lost
    virtual int TakeTriggers() { return 0; } // after Advance: the frames that signals from outside have asked for
};

// Each gives null for a model that doesn't have the device. A new one is a row in simulated.cpp.
using DeviceMaker = std::unique_ptr<SimulatedDevice>(SimulatorHost& camera, const SimulatedModel& model);
DeviceMaker MakeAntiFlicker;
DeviceMaker MakeBlackRange;
DeviceMaker MakeCooler;
DeviceMaker MakeFilterWheel;
DeviceMaker MakeFocusDrive;
DeviceMaker MakeGuidePort;
DeviceMaker MakeRegisterBank;
DeviceMaker MakeFrameRateRange;
int ExposureFactor(const CameraSettings& settings);  // the exposures that make one frame
double FrameSeconds(const CameraSettings& settings); // from one frame to the next
DeviceMaker MakePixelFormats;

DeviceMaker MakeCorrections;
DeviceMaker MakeLevels;
DeviceMaker MakeSensorModes; // after the pixel formats

DeviceMaker MakeIoLines;
DeviceMaker MakeSequencer;
DeviceMaker MakeUart;

DeviceMaker MakeCameraName;
DeviceMaker MakeGigeAddress;
DeviceMaker MakePresetMemory;
DeviceMaker MakeSettingsMemory;
QString SimulatedCameraName(const CameraDevice& device); // the one that the user gave it, else its own

// A camera that is closed stays powered, and keeps its settings until it is unplugged or the program ends.
CameraSettings SettingsOf(const SimulatedModel& model);
void KeepSettings(const CameraSettings& settings);
void ForgetSettings(const SimulatedModel& model);
