#pragma once

#include <QByteArray>
#include <QString>
#include <vector>

// Laid out by the camera; it begins with the preset's name in UTF-16.
using SarnixPresetRecord = QByteArray;
inline constexpr int kPresetRecordSize = 528;

// The presets that a camera keeps itself. Any thread; what fails throws a Failure.
class ISarnixPresets {
public:
    static constexpr int kFactorySettings = -1;

    virtual ~ISarnixPresets() = default;
    virtual QString ModelName() = 0;
    virtual std::vector<SarnixPresetRecord> Records() = 0;
    virtual void Replace(const std::vector<SarnixPresetRecord>& records) = 0;
    virtual void Save(const QString& name) = 0; // the present settings, as a new preset
    virtual void Overwrite(int index) = 0;
    virtual void Apply(int index) = 0;
};
