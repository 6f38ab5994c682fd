#pragma once

#include "base/presets.h"
#include "widgets/filedialogs.h"

// The one menu and the one manager of all named presets. Each kind brings its store and says what differs.

// The file that the manager exports the list to and imports it from.
struct PresetFile {
    FileType type;
    std::function<QByteArray(const QList<Preset>&)> serialize;
    std::function<QList<Preset>(const QByteArray&)> parse; // throws a Failure; no presets count as a wrong format
    int maxCount = INT_MAX;                                // a longer list is cut, and the user is told
    bool importsEmpty = false;                             // no presets are a list like any other
    bool exportsEmpty = false;
    bool holdsOne = false; // Export writes the selected preset alone, and Import appends up to maxCount
};

// A column of the manager's list behind the name.
struct PresetColumn {
    const char* title; // "ids_" key
    std::function<QString(const Preset&)> text{};
    // In place of the text: a check box that at most one preset has set, such as for the default one.
    std::function<bool(const Preset&)> isChecked{};
    std::function<void(Preset&, bool)> setChecked{};
};

struct PresetManager {
    const char* dialog;                  // "IDD_" name under which it is translated
    std::optional<PresetFile> file{};    // none: no Import and Export
    std::vector<PresetColumn> columns{}; // none: the rows are numbered instead
    bool canReorder = false;             // has Up and Down
};

// Renames, removes, imports and exports on a copy, which OK stores. False: cancelled.
bool ManagePresets(QWidget* parent, PresetStore& store, const PresetManager& manager);

// Asks for a name that isn't taken and appends a preset. current is called once the name is confirmed. The proposed
// name is accepted even when it is taken.
void SavePreset(QWidget* parent, PresetStore& store, const std::function<QByteArray()>& current,
                const QString& proposed = {});

struct PresetMenu {
    PresetStore& store; // outlives the menu
    PresetManager manager;
    std::function<QByteArray()> current;            // what Save stores; empty function: nothing can be saved now
    std::function<void(const QByteArray&)> apply;   // loads a preset
    std::function<bool(const Preset&)> isListed{};  // empty function: all are
    std::function<bool(const Preset&)> isEnabled{}; // likewise
    std::function<QString()> proposeName{};         // comes first in Save: a Failure of it saves nothing
};
// Appends Save, Management and the presets to load. Call it each time that the menu opens.
void FillPresetMenu(QMenu& menu, QWidget* parent, const PresetMenu& presets);
