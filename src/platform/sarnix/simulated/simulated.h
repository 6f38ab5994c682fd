#pragma once

#include "platform/sarnix/camera.h"

// Cameras without hardware, to try the program and to test it. They behave like the real ones: light, noise,
// temperature and exposure do to the picture what they do there. These are what a user tries; the others show what
// differs from one family of cameras to the next.
enum class SimulatedKind {
    Microscope, // a stained slide with depth, seen by a colour camera
    Telescope,  // stars and a planet on a cooled monochrome camera
    ColorTelescope,
};

inline constexpr size_t kDefaultSimulated = 2;
std::vector<CameraDevice> SimulatedCameras(bool astronomy);            // all, the usual ones of that edition first
std::shared_ptr<ISarnixCamera> OpenSimulatedCamera(const QString& id); // null when the id is none of theirs

// Lets tests cause what happens to real hardware. Query finds it.
class SimulatorControl {
public:
    virtual ~SimulatorControl() = default;
    virtual void Unplug() = 0;
    virtual void StopDrift() = 0;                     // the scene stands still in its middle from now on
    virtual void DropNextFrame() = 0;                 // as a transfer error does
    virtual void Raise(const CameraEvent& event) = 0; // such as that of a button on the camera
};
