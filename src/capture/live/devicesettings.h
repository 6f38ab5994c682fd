#pragma once

#include "base/profile.h"
#include "platform/sarnix/camera.h"

// The name of a device as a key of the settings, where a slash would begin another section.
QString ToSettingName(QString deviceName);

// The settings that a USB camera doesn't store itself: its resolution, and those of the program's own processing.
void KeepDeviceSettings(Profile& profile, const QString& id, const ISarnixCamera& camera);
QString KeptDeviceSettings(const Profile& profile, const QString& id);
void PutDeviceSettings(ISarnixCamera& camera, const QString& kept); // before its start; on any thread
