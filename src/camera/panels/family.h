#pragma once

#include "capture/live/livecamera.h"

// The families of cameras whose panels go by the same rules.
enum class Family { Sdk, Network, Uvc, Library };
Family FamilyOf(CameraDeviceType type);

// Gives an option its default and switches the automatic behind it. USB cameras take a value only while they don't
// set it by themselves.
void PutDefaultAndAutomatic(LiveCamera& camera, CameraOptionCode option, CameraOptionCode automatic, bool on);
