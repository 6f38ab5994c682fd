#pragma once

#include "platform/sarnix/camera.h"

#include <map>

// All settings that affect a camera's picture, except motors and triggers.
using OptionValues = std::map<CameraOptionCode, OptionValue>;
OptionValues ReadOptionValues(const ISarnixCamera& camera);
void ApplyOptionValues(ISarnixCamera& camera, const OptionValues& values);

// These values as a file: JSON for the extension ".json", else INI. It names the model and has a digest, so that one of
// another model, or a damaged one, is refused. Both throw a Failure.
void ExportCameraSettings(const ISarnixCamera& camera, const QString& path);
void ImportCameraSettings(ISarnixCamera& camera, const QString& path);
