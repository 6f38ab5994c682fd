#pragma once

#include "base/profile.h"
#include "platform/sarnix/camera.h"

// Devices bring names of their own, and a slash in one would lead into another section.
QString ToSettingName(QString deviceName);

// What a USB camera can't keep itself: the size of its pictures, and what the program does to them.
void KeepDeviceSettings(Profile& profile, const QString& id, const ISarnixCamera& camera);
QString KeptDeviceSettings(const Profile& profile, const QString& id);
void PutDeviceSettings(ISarnixCamera& camera, const QString& kept); // before its start; on any thread
