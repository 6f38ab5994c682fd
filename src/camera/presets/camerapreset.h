#pragma once

#include "base/presets.h"

class LiveCamera;
class ProgramPaths;

// The presets that the program keeps for cameras without a memory of their own. The data of one is a 32-bit number for
// each setting.

QByteArray CaptureCameraPreset(const LiveCamera& camera);
void ApplyCameraPreset(LiveCamera& camera, const QByteArray& data);
void ApplyCameraFactoryDefaults(LiveCamera& camera);

// The bytes of a model's ".hpst" file, and of the ".pgt" files of these cameras. Parsing throws a Failure.
QByteArray SerializeCameraPresets(const QList<Preset>& presets);
QList<Preset> ParseCameraPresets(const QByteArray& file);

QString CameraPresetPath(const ProgramPaths& paths, const QString& model); // in the user's folder
PresetStorage CameraPresetFile(const QString& path);
