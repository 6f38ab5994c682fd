#pragma once

#include "count/presetrecords.h"

#include <QPushButton>

// The callbacks by which a dialog saves and loads its presets.
struct CountPresetHooks {
    std::function<QByteArray()> current; // what Save stores
    std::function<void(const QByteArray&)> apply;
    std::function<QString()> proposeName{}; // if it throws a Failure, nothing is saved
    std::function<int()> bits{};            // only presets from images of this depth are listed; empty: all
    std::function<bool()> canSave{}, canLoad{};
};

// The Preset button of every counting dialog, with its menu and its manager.
class CCountPreset : public QPushButton {
public:
    CCountPreset(const CountPresetKind& kind, Profile& profile, CountPresetHooks hooks);

private:
    void FillMenu();
    const CountPresetKind& m_kind;
    PresetStore m_store;
    CountPresetHooks m_hooks;
};

template <class Record> Record ReadPreset(const QByteArray& data)
{
    return Record::FromJson(Json::Parse(data));
}
