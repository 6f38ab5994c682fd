#pragma once

#include "base/profile.h"

#include <QSpinBox>

// A box to type a number of the settings into, with its range and its value.
inline QSpinBox* MakeSettingBox(const Profile& profile, const IntSetting& setting, const QString& unit = {})
{
    auto* box = new QSpinBox;
    box->setRange(setting.min, setting.max);
    box->setValue(profile.Get(setting));
    box->setSuffix(unit);
    return box;
}
