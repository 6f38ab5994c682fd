#pragma once

#include "platform/sarnix/camera.h"
#include "platform/sarnix/simulated/sensor.h"

#include <span>

struct SimulatedChoice {
    int value;
    const char* name;
};

// A setting of a simulated camera and the values that it can take.
struct SimulatedOption {
    CameraOptionCode option;
    OptionRange range;
    std::span<const SimulatedChoice> choices = {}; // of an option that has a list
};

// What one of the simulated cameras is, and what it looks at.
struct SimulatedModel {
    CameraDevice device;
    CameraModelInfo info;
    std::vector<SimulatedOption> options;
    std::vector<CameraArea> areas;
    bool takesRaw = false; // gives stills of what the sensor has read
    SensorSpec sensor;
    LightField (*draw)(const SceneView& view) = DrawSlide;
    double drift = 40;              // pixels of the sensor that the scene moves from its middle
    double shake = 0;               // pixels of jitter from seeing
    double stageSpeed = 0;          // sensor widths a second with which a motorised stage scans a spiral
    int focusSweep = 0;             // steps by which a motorised focus turns to both sides
    double frameSeconds = 1 / 30.0; // the shortest time between two frames
    double rowSeconds = 0;          // to read out one row; a small region comes faster

    const SimulatedOption* Find(CameraOptionCode option) const; // null when it doesn't have it
};

LightField DrawColorSky(const SceneView& view);

std::span<const SimulatedModel> SimulatedModels(); // first those of SimulatedKind
