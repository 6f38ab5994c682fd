#include "base/presets.h"

#include "base/failure.h"

namespace {
auto Named(const QList<Preset>& presets, const QString& name)
{
    return std::ranges::find_if(
        presets, [&](const Preset& preset) { return preset.name.compare(name, Qt::CaseInsensitive) == 0; });
}
} // namespace

PresetStore::PresetStore(PresetPlace place, int most, int longestName)
    : m_place(std::move(place)), m_presets(m_place.load()), m_most(most), m_longestName(longestName)
{
}

const Preset* PresetStore::Find(const QString& name) const
{
    const auto found = Named(m_presets, name);
    return found == m_presets.end() ? nullptr : &*found;
}

void PresetStore::Save(const QString& name, const QByteArray& data)
{
    QList<Preset> presets = m_presets;
    const Preset preset{CheckedName(name), data};
    const qsizetype index = Named(presets, preset.name) - presets.cbegin();
    if (index < presets.size())
        presets[index] = preset;
    else
        presets.append(preset);
    Store(std::move(presets));
}

void PresetStore::Rename(int index, const QString& name)
{
    QList<Preset> presets = m_presets;
    Preset renamed = presets.takeAt(index);
    renamed.name = CheckedName(name);
    if (Named(presets, renamed.name) != presets.end()) throw Failure("ids_errsamename", {renamed.name});
    presets.insert(index, renamed);
    Store(std::move(presets));
}

void PresetStore::Remove(int index)
{
    QList<Preset> presets = m_presets;
    presets.removeAt(index);
    Store(std::move(presets));
}

void PresetStore::Move(int from, int to)
{
    QList<Preset> presets = m_presets;
    presets.move(from, to);
    Store(std::move(presets));
}

void PresetStore::Import(const QList<Preset>& imported)
{
    QList<Preset> presets = m_presets;
    for (const Preset& preset : imported) {
        const QString name = CheckedName(preset.name);
        QString free = name;
        for (int number = 1; Named(presets, free) != presets.end(); ++number) {
            const QString suffix = QStringLiteral(" (%1)").arg(number);
            free = name.left(m_longestName - suffix.size()) + suffix;
        }
        presets.append({free, preset.data});
    }
    Store(std::move(presets));
}

QString PresetStore::CheckedName(const QString& name) const
{
    const QString trimmed = name.trimmed().left(m_longestName);
    if (trimmed.isEmpty()) throw Failure("ids_errnullname");
    return trimmed;
}

void PresetStore::Store(QList<Preset> presets)
{
    if (presets.size() > std::max<qsizetype>(m_most, m_presets.size()))
        throw Failure("ids_presetfull", {QString::number(m_most)});
    m_place.save(presets);
    m_presets = std::move(presets);
}
