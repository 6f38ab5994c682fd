#pragma once

#include "process/imagemenu.h"
#include "process/previewdlg.h"

#include <span>

// The values in the dialog of a filter that denoises or enhances.
struct EnhanceSettings {
    QList<double> sliders;
    int choice = 0; // among its radio buttons

    int operator[](int slider) const { return int(sliders[slider]); }
    bool operator==(const EnhanceSettings&) const = default;
};

// One such filter: its command, its dialog and its routine.
struct EnhanceFilter {
    const char* name; // for benchmarks and tests
    int command;
    const char* text;
    int order;
    const char* dialog;
    const char* title;
    const char* stepKey; // of its step in the history; null: the title
    AcceptedImages accepted;
    QList<NumberField> sliders;
    QStringList choices;
    bool hasDefaultsButton = false;
    PackedDib (*run)(const PackedDib&, const EnhanceSettings&, Progress&);
    int (*margin)(const EnhanceSettings&) = nullptr; // the neighbourhood's radius; null: unlimited

    EnhanceSettings Defaults() const;
};

std::span<const EnhanceFilter> EnhanceFilters();
const EnhanceFilter* FindEnhanceFilter(std::string_view name);
