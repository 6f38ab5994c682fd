#pragma once

#include <QByteArray>
#include <QList>
#include <QString>
#include <functional>

// One entry of a named list that the user saves and loads again. The format of the data depends on the kind of presets.
struct Preset {
    QString name;
    QByteArray data;
    bool operator==(const Preset&) const = default;
};

// Where a kind of presets is stored: a setting, a file, a camera's memory. load and save throw a Failure.
struct PresetStorage {
    std::function<QList<Preset>()> load;
    std::function<void(const QList<Preset>&)> save;
};

bool HasPreset(const QList<Preset>& presets, const QString& name); // names are case-sensitive

// A list of named presets. Every change is stored before it counts, so what is shown is what is stored.
class PresetStore {
public:
    explicit PresetStore(PresetStorage storage, int maxCount = 32, int maxNameLength = 63);

    const QList<Preset>& All() const { return m_presets; }
    bool IsFull() const { return m_presets.size() >= m_maxCount; }
    int MaxNameLength() const { return m_maxNameLength; }

    void Reload();                                         // another dialog may share the storage
    void Add(const QString& name, const QByteArray& data); // throws a Failure for a taken name or a full list
    void Replace(QList<Preset> presets);                   // whole: an imported list may exceed the maximum

private:
    PresetStorage m_storage;
    QList<Preset> m_presets;
    int m_maxCount;
    int m_maxNameLength;
};
