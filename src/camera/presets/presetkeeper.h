#pragma once

#include "widgets/presetmenu.h"

#include <memory>

class LiveCamera;
class ProgramPaths;

// Access to the presets of the open camera, which either the camera itself keeps or the program in a file. The
// operations throw a Failure.
class PresetKeeper {
public:
    static constexpr int kFactorySettings = -1;
    static constexpr int kMaxNameLength = 127;

    virtual ~PresetKeeper() = default;
    virtual PresetStorage Storage() = 0;
    virtual PresetFile File() = 0; // for import and export
    virtual void Save(const QString& name) = 0;
    virtual void Overwrite(int index) = 0;
    virtual void Load(int index) = 0;
};

std::unique_ptr<PresetKeeper> MakePresetKeeper(LiveCamera& camera, const ProgramPaths& paths); // null: it has none
