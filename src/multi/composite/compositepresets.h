#pragma once

#include "base/presets.h"
#include "multi/composite/composition.h"

class Profile;

// How a set of channels is coloured and adjusted, to be applied to the next specimen.
struct CompositePreset {
    CompositeAdjustment global{};
    std::vector<CompositePresetChannel> channels{};

    // To and from the data of a Preset.
    QByteArray ToBytes() const;
    static CompositePreset FromBytes(const QByteArray& data);
    bool operator==(const CompositePreset&) const = default;
};

// The list as the profile and ".ccp" files hold it: a tag of the version, an MD5 digest of the rest, the presets. What
// has another tag or digest, or counts more than it can hold, gives no presets.
QByteArray SerializeCompositePresets(const QList<Preset>& presets);
QList<Preset> ParseCompositePresets(const QByteArray& blob);

PresetStorage CompositePresetStorage(Profile& profile);
