#include "camera/settings.h"

#include "camera/camerapanel.h"

namespace {
constexpr char kSection[] = "CameraSidebar"; // has a value for each group, named by its id
constexpr int kExposureGroup = 1;
} // namespace

IntSetting QuickSaveButtonSetting(const Edition& edition)
{
    return {kSection, "button", edition.cameraPane.quickSaveButton, 0, 2};
}

bool CanHideCameraPaneGroup(const PanelRow& row)
{
    return row.id != kExposureGroup;
}

bool IsCameraPaneGroupEnabled(const Services& services, const PanelRow& row)
{
    const bool hidden = row.key && services.edition.cameraPane.hiddenGroups.contains(QLatin1String(row.key));
    return !CanHideCameraPaneGroup(row) ||
           services.profile.GetProfileInt(QLatin1String(kSection), QString::number(row.id), !hidden);
}

void EnableCameraPaneGroup(Profile& profile, const PanelRow& row, bool enabled)
{
    profile.WriteProfileInt(QLatin1String(kSection), QString::number(row.id), enabled);
}
