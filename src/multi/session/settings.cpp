#include "multi/session/settings.h"

int LiveEdfSettings::InsetSize(const Profile& profile)
{
    const int index = profile.Get(kInsetSize);
    return size_t(index) < std::size(kInsetPercents) ? index : kInsetSize.defaultValue;
}

int LiveEdfSettings::Corner(const Profile& profile)
{
    return std::clamp(unsigned(profile.Get(kCorner)), 1u, 4u);
}
