#pragma once

#include "base/profile.h"
#include "widgets/numedit.h"

// The field for a numeric setting, with its range, its value and its name. It refuses what is out of range.
inline CNumEdit* MakeSettingBox(const Profile& profile, const IntSetting& setting, const QString& unit = {})
{
    auto* box = new CNumEdit(setting.min, setting.max, CNumEdit::Policy::Refuse);
    box->setObjectName(QLatin1String(setting.name));
    box->SetValue(profile.Get(setting));
    if (!unit.isEmpty()) box->SetSuffix(unit);
    return box;
}
