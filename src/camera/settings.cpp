/*
 * Stores which groups the camera pane shows and what its quick save button does. Each choice falls
 * back on the edition until the profile has a value of its own.
 */
#include "camera/settings.h"

#include "camera/groups.h"

namespace {
constexpr char kSection[] = "CameraSidebar"; // has a value for each group, named by its id
} // namespace

IntSetting QuickSaveButtonSetting(const Edition& edition)
{
    // The range 0 to 2 matches the values of QuickSaveButton.
    return {kSection, "button", edition.cameraPane.quickSaveButton, 0, 2};
}

bool CanHideCameraPaneGroup(const CameraPaneGroup& group)
{
    return group.id != CameraPaneGroupId::Exposure;
}

bool IsCameraPaneGroupEnabled(const Services& services, const CameraPaneGroup& group)
{
    const bool hidden = group.key && services.edition.cameraPane.hiddenGroups.contains(QLatin1String(group.key));
    // The exposure group is enabled before the profile is even asked, so a stored 0 can't hide it.
    return !CanHideCameraPaneGroup(group) ||
           services.profile.GetProfileInt(QLatin1String(kSection), QString::number(int(group.id)), !hidden);
}

void EnableCameraPaneGroup(Profile& profile, const CameraPaneGroup& group, bool enabled)
{
    profile.WriteProfileInt(QLatin1String(kSection), QString::number(int(group.id)), enabled);
}
