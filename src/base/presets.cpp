/*
 * Keeps a list in memory in step with its storage: Add checks a new entry against the freshly
 * loaded list and passes the extended one to Replace.
 */
#include "base/presets.h"

#include "base/failure.h"

bool HasPreset(const QList<Preset>& presets, const QString& name)
{
    return std::ranges::find(presets, name, &Preset::name) != presets.end();
}

PresetStore::PresetStore(PresetStorage storage, int maxCount, int maxNameLength)
    : m_storage(std::move(storage)), m_presets(m_storage.load()), m_maxCount(maxCount), m_maxNameLength(maxNameLength)
{
}

void PresetStore::Reload()
{
    m_presets = m_storage.load();
}

void PresetStore::Add(const QString& name, const QByteArray& data)
{
    Reload();
    // Trimmed and cut before the checks, so names that differ only after the limit count as the
    // same.
    const Preset preset{name.trimmed().left(m_maxNameLength), data};
    if (preset.name.isEmpty()) throw Failure("ids_errnullname");
    if (HasPreset(m_presets, preset.name)) throw Failure("ids_errsamename");
    if (IsFull()) throw Failure("ids_presetfull", {QString::number(m_maxCount)});
    Replace(m_presets + QList{preset});
}

void PresetStore::Replace(QList<Preset> presets)
{
    // If this throws, m_presets stays as it was.
    m_storage.save(presets);
    m_presets = std::move(presets);
}
