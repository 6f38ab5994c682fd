#include "measure/custom/customdefinitions.h"

#include "measure/custom/definitionfiles.h"

#include <cstring>

using namespace Qt::StringLiterals;

namespace {

constexpr auto kSection = "layerdll"_L1;
constexpr BoolSetting kShowsMembers{"layerdll", "ShowSubobj"};

constexpr struct {
    QLatin1String name;
    StoredLayout::Numbers StoredLayout::*numbers;
} kLayoutValues[] = {
    {"MeasureListOrder"_L1, &StoredLayout::order},
    {"MeasureListVisible"_L1, &StoredLayout::visible},
    {"MeasureListWidth"_L1, &StoredLayout::width},
};

// What new users see. The places of ends are long texts.
ListLayout FirstLayout(const std::vector<CustomColumnType>& columns)
{
    constexpr size_t kFirstEnd = 7, kSecondEnd = 8;
    ListLayout layout = StandardLayout(columns);
    layout[kFirstEnd].visible = layout[kSecondEnd].visible = false;
    return layout;
}

ListLayout LoadLayout(const Profile& profile, const std::vector<CustomColumnType>& columns)
{
    StoredLayout stored;
    for (const auto& [name, numbers] : kLayoutValues) {
        const QByteArray bytes = profile.GetProfileBinary(kSection, name);
        if (bytes.isEmpty()) return FirstLayout(columns);
        auto& target = stored.*numbers;
        std::memcpy(target.data(), bytes.constData(), std::min(size_t(bytes.size()), sizeof target));
    }
    return ReadLayout(stored, columns).value_or(FirstLayout(columns));
}

void StoreLayout(Profile& profile, const DefinitionSet& set)
{
    const StoredLayout stored = WriteLayout(set.layout, set.columns);
    for (const auto& [name, numbers] : kLayoutValues) {
        const auto& source = stored.*numbers;
        profile.WriteProfileBinary(kSection, name,
                                   QByteArray(reinterpret_cast<const char*>(source.data()), sizeof source));
    }
}

template <class Set, class Action> void ForEachList(Set& set, Action action)
{
    action(set.labelLists);
    action(set.objectTypes);
    action(set.columns);
    action(set.rows);
    action(set.calculations);
    action(set.presets);
}

} // namespace

CustomDefinitions::CustomDefinitions(Services& services) : m_services(services)
{
    m_set.Tidy();
}

template <class Record> CustomDefinitions::ListFile& CustomDefinitions::FileOf(const std::vector<Record>&)
{
    const char* extension = DefinitionExtension<Record>();
    return m_files.try_emplace(extension, ListFile{UserDataFile(m_services.paths, QLatin1String(extension))})
        .first->second;
}

void CustomDefinitions::Load()
{
    const Profile& profile = m_services.profile;
    ForEachList(m_set, [this](auto& list) { FileOf(list).file.Read(list, ReadDefinitions); });
    for (size_t i = 0; i < StatisticRows().size(); ++i)
        m_set.statistics[i] = profile.Get(StatisticRows()[i].isOn);
    m_set.showsMembers = profile.Get(kShowsMembers);
    m_set.Tidy();
    m_set.layout = LoadLayout(profile, m_set.columns);
    // What was dropped stays in its file until the user changes that list: the file that it refers to may come back.
    ForEachList(m_set, [this](const auto& list) { FileOf(list).bytes = WriteDefinitions(list); });
}

void CustomDefinitions::Set(DefinitionSet set)
{
    set.Tidy();
    if (set == m_set) return;
    ForEachList(set, [this](const auto& list) {
        ListFile& stored = FileOf(list);
        const QByteArray bytes = WriteDefinitions(list);
        if (bytes == stored.bytes) return;
        stored.file.Write(bytes);
        stored.bytes = bytes;
    });
    for (size_t i = 0; i < StatisticRows().size(); ++i)
        m_services.profile.Set(StatisticRows()[i].isOn, set.statistics[i]);
    m_services.profile.Set(kShowsMembers, set.showsMembers);
    StoreLayout(m_services.profile, set);
    m_set = std::move(set);
    emit Changed();
}

void CustomDefinitions::KeepColumnWidths(std::span<const int> widths)
{
    for (size_t i = 0; i < std::min(widths.size(), m_set.layout.size()); ++i)
        m_set.layout[i].width = std::clamp(widths[i], ListColumnSetting::Narrowest, ListColumnSetting::Widest);
    StoreLayout(m_services.profile, m_set);
}
