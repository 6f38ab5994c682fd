#pragma once

#include "platform/sarnix/camera.h"

#include <map>

// All settings that affect a camera's picture, except motors and triggers.
using OptionValues = std::map<CameraOptionCode, OptionValue>;
OptionValues ReadOptionValues(const ISarnixCamera& camera);
void ApplyOptionValues(ISarnixCamera& camera, const OptionValues& values);

// These values to and from the content of a file: JSON for the extension ".json", else INI. It names the model and has
// a digest, so that one of another model, or a damaged one, is refused with a Failure.
QByteArray ExportCameraSettings(const ISarnixCamera& camera, const QString& path);
OptionValues ImportCameraSettings(const ISarnixCamera& camera, const QString& path, const QByteArray& text);
