#pragma once

#include "base/json.h"
#include "base/presets.h"
#include "count/category.h"

// What the dialogs of the automatic count keep in their presets, and where. The data of such a preset is its record as
// JSON text. Reading a record throws a Failure when something is missing or of the wrong type.

struct CountAutoSave {
    int bits; // per pixel, of the image that it was saved from
    std::vector<CountCategory> categories;
    Json ToJson() const;
    static CountAutoSave FromJson(const Json& json);
};

struct CountColorCubeSave { // all of the category but its method
    int bits;
    CountCategory category;
    Json ToJson() const;
    static CountColorCubeSave FromJson(const Json& json);
};

struct CountHistogramSave { // likewise
    int bits;
    CountCategory category;
    Json ToJson() const;
    static CountHistogramSave FromJson(const Json& json);
};

struct CountOtsuSave { // name, colour and filter
    CountCategory category;
    Json ToJson() const;
    static CountOtsuSave FromJson(const Json& json);
};

struct CountOptionsSave { // colour and filter
    CountCategory category;
    Json ToJson() const;
    static CountOptionsSave FromJson(const Json& json);
};

// A list of presets is one blob: in a setting, and in a file behind the file's extension in UTF-16.
struct CountPresetKind {
    const char* extension;
    const char *section, *name;
    QByteArray (*serialize)(const QList<Preset>& presets);
    QList<Preset> (*parse)(const QByteArray& blob); // throws a Failure

    PresetStorage Storage(Profile& profile) const; // a damaged setting reads as an empty list
    QByteArray ToFile(const QList<Preset>& presets) const;
    QList<Preset> FromFile(const QByteArray& file) const; // empty: damaged, or of another kind
};
extern const CountPresetKind kAutoPresets, kColorCubePresets, kOtsuPresets, kRgbPresets, kHsvPresets, kOptionPresets;
