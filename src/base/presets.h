#pragma once

#include <QByteArray>
#include <QList>
#include <QString>
#include <functional>

// One entry of a named list that the user saves and loads again. What the bytes mean is known to its kind.
struct Preset {
    QString name;
    QByteArray data;
    bool operator==(const Preset&) const = default;
};

// Where a kind of presets is kept: a setting, a file, a camera's memory. load and save throw a Failure.
struct PresetPlace {
    std::function<QList<Preset>()> load;
    std::function<void(const QList<Preset>&)> save;
};

// A list of named presets. Every change is stored before it counts, so what is shown is what is kept.
class PresetStore {
public:
    PresetStore(PresetPlace place, int most = 32, int longestName = 64);

    const QList<Preset>& All() const { return m_presets; }
    const Preset* Find(const QString& name) const; // names are compared without regard to case

    void Save(const QString& name, const QByteArray& data); // replaces the preset of that name
    void Rename(int index, const QString& name);            // throws when another preset has the name
    void Remove(int index);
    void Move(int from, int to);
    void Import(const QList<Preset>& presets); // a name already taken gets a number
    int Most() const { return m_most; }
    int LongestName() const { return m_longestName; }

private:
    QString CheckedName(const QString& name) const;
    void Store(QList<Preset> presets);
    PresetPlace m_place;
    QList<Preset> m_presets;
    int m_most;
    int m_longestName;
};
