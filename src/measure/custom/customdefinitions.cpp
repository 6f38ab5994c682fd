#include "measure/custom/customdefinitions.h"

#include "measure/custom/definitionfiles.h"

#include <cstring>

using namespace Qt::StringLiterals;

namespace {

constexpr auto kSection = "layerdll"_L1;
constexpr BoolSetting kShowSubobj{"layerdll", "ShowSubobj", true};

constexpr struct {
    QLatin1String name;
    StoredLayout::Numbers StoredLayout::*numbers;
} kLayoutValues[] = {
    {"MeasureListOrder"_L1, &StoredLayout::order},
    {"MeasureListVisible"_L1, &StoredLayout::visible},
    {"MeasureListWidth"_L1, &StoredLayout::width},
};

// What stands in for a value that is missing or shorter. The columns of the two end points are hidden.
StoredLayout StoredLayoutDefaults()
{
    constexpr size_t kFirstEnd = 7, kSecondEnd = 8;
    StoredLayout stored = ToStoredLayout(DefaultLayout({}), {});
    stored.visible[kFirstEnd] = stored.visible[kSecondEnd] = 0;
    return stored;
}

MeasureListLayout LoadMeasureListLayout(const Profile& profile, const std::vector<CustomColumnType>& columns)
{
    constexpr qsizetype kSizes[] = {52, 80, 96, 100, 104, 108, 512}; // older versions wrote fewer columns
    StoredLayout stored = StoredLayoutDefaults();
    for (const auto& [name, numbers] : kLayoutValues) {
        const QByteArray bytes = profile.GetProfileBinary(kSection, name);
        if (std::ranges::find(kSizes, bytes.size()) != std::end(kSizes))
            std::memcpy((stored.*numbers).data(), bytes.constData(), size_t(bytes.size()));
        if (numbers == &StoredLayout::order && bytes.size() != sizeof stored.order) stored.CompleteOrder();
    }
    return ApplyMeasureListLayout(stored, columns).value_or(DefaultLayout(columns));
}

void SaveMeasureListLayout(Profile& profile, const DefinitionSet& set)
{
    const StoredLayout stored = ToStoredLayout(set.layout, set.columns);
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

// What tells whether two entries of a list are the same thing.
template <class Record> const auto& KeyOf(const Record& record)
{
    if constexpr (requires { record.guid; })
        return record.guid;
    else if constexpr (requires { record.type; })
        return record.type;
    else
        return record.name;
}

} // namespace

CustomDefinitions::CustomDefinitions(Services& services) : m_services(services)
{
    m_set.Normalize();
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
    // Without the folder of the files, the statistics and the layout are still there, and the next change keeps them.
    Guarded([this] {
        ForEachList(m_set, [this]<class Record>(std::vector<Record>& list) {
            FileOf(list).file.Read(list, ReadDefinitions<Record>, WriteDefinitions<Record>);
        });
    });
    for (size_t i = 0; i < StatisticRows().size(); ++i)
        m_set.statistics[i] = profile.Get(StatisticRows()[i].isOn);
    m_set.showSubobj = profile.Get(kShowSubobj);
    m_set.Normalize();
    m_set.layout = LoadMeasureListLayout(profile, m_set.columns);
    // What was dropped stays in its file until the user changes that list: the file that it refers to may come back.
    ForEachList(m_set, [this](const auto& list) { FileOf(list).bytes = WriteDefinitions(list); });
    emit Changed();
}

void CustomDefinitions::Store(const DefinitionSet& set)
{
    ForEachList(set, [this](const auto& list) {
        ListFile& stored = FileOf(list);
        const QByteArray bytes = WriteDefinitions(list);
        if (bytes == stored.bytes && !stored.file.HasNews()) return;
        stored.file.Write(bytes);
        stored.bytes = bytes;
    });
}

void CustomDefinitions::Set(DefinitionSet set)
{
    DefinitionSet before = m_set;
    for (DefinitionSet* each : {&before, &set}) {
        ForEachList(*each, [this]<class Record>(std::vector<Record>& list) {
            FileOf(list).file.TakeNews(list, ReadDefinitions<Record>, KeyOf<Record>);
        });
        each->Normalize();
    }
    if (set == m_set) return;
    try {
        Store(set);
    } catch (const Failure&) {
        // The lists refer to each other: with some new and some old, the next start would drop what doesn't fit.
        Guarded([&] { Store(before); });
        throw;
    }
    for (size_t i = 0; i < StatisticRows().size(); ++i)
        m_services.profile.Set(StatisticRows()[i].isOn, set.statistics[i]);
    m_services.profile.Set(kShowSubobj, set.showSubobj);
    SaveMeasureListLayout(m_services.profile, set);
    m_set = std::move(set);
    emit Changed();
}

void CustomDefinitions::SaveColumnWidth(const ListColumn& column, int width)
{
    const auto setting = std::ranges::find(m_set.layout, column, &ListColumnSetting::column);
    if (setting == m_set.layout.end()) return;
    setting->width = std::clamp(width, ListColumnSetting::kMinWidth, ListColumnSetting::kMaxWidth);
    SaveMeasureListLayout(m_services.profile, m_set);
}
