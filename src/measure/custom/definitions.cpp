/*
 * Keeps a DefinitionSet consistent while the user adds, removes and looks up object types,
 * columns, rows and calculations. The Add methods append a record with a new GUID and then call
 * Normalize, which drops what is broken and rebuilds what depends on the rest: label entries
 * follow the calculations, and the layout follows the columns. Records refer to each other by GUID
 * and are found by linear search, so the pointers that the lookups return hold only until the list
 * changes.
 */
#include "measure/custom/definitions.h"

#include "base/failure.h"
#include "measure/objects/look.h"
#include "platform/glossan/glossan.h"

#include <QUuid>
#include <unordered_set>

namespace {

using M = MeasureMode;

// In the order of the enum Statistic: FindStatistic casts the index to it, and the switches in
// DefinitionSet::statistics go by the same index. A row is recognised by its GUID, so that has to
// stay the same.
constexpr StatisticRow kStatistics[] = {
    {"d03e285c-b110-44b0-b434-d05b24832546", "ids_count", {"layerdll", "StaCount"}},
    {"90b9e544-33fa-4be6-9a79-63098687fa88", "ids_mean", {"layerdll", "StaMean"}},
    {"cdf723dc-2708-47a8-8984-bbbefc1d9f22", "ids_max", {"layerdll", "StaMax"}},
    {"7b6ece56-a36c-405a-8187-4b28217d3969", "ids_min", {"layerdll", "StaMin"}},
    {"33b6c512-a57c-4175-832f-992eb2e25234", "ids_starddev", {"layerdll", "StaPopulation"}},
    {"d310811c-a204-46aa-bfa1-ad206415bd74", "ids_samstarddev", {"layerdll", "StaSample"}},
};

// CustomObject and None are not listed. IsValid handles them on their own, because they need a
// targetGuid that names an existing type or row.
constexpr MeasureMode kCalculated[] = {
    M::Point,
    M::Angle3,
    M::Angle4,
    M::Line,
    M::VerticalLine,
    M::HorizontalLine,
    M::Line3,
    M::VerticalLine3,
    M::HorizontalLine3,
    M::LineMulti,
    M::Rectangle2,
    M::Rectangle3,
    M::Ellipse2,
    M::Ellipse3,
    M::Ellipse5,
    M::Polygon,
    M::Polygon2,
    M::Parallel3,
    M::Parallel2,
    M::Parallel4,
    M::Vertical4,
    M::Vertical3,
    M::Arc,
    M::Circle1,
    M::Circle2,
    M::Circle3,
    M::Annulus,
    M::Annulus3,
    M::TwoCircles3,
    M::TwoCircles1,
    M::Curve1,
    M::Curve2,
    M::ProfileDegree,
    M::CircleHollowness,
    M::PolygonHollowness,
    M::FlatnessRatio,
    M::Ncr1,
    M::Ncr2,
};

constexpr const char* kNameKey = "name"; // of a group's own name in its label

QByteArray NewGuid()
{
    return QUuid::createUuid().toByteArray(QUuid::WithoutBraces);
}

template <class List> auto* FindByGuid(List& list, const QByteArray& guid)
{
    const auto found = std::ranges::find(list, guid, [](const auto& each) { return each.guid; });
    return found == list.end() ? nullptr : &*found;
}

// Drops what has no GUID, or that of one before it, and what isn't valid.
template <class Record, class IsValid> void RemoveInvalid(std::vector<Record>& list, IsValid isValid)
{
    std::unordered_set<std::string> known;
    std::erase_if(list, [&](const Record& each) {
        // The GUID is noted last, after the other tests have passed. So an invalid record doesn't
        // use up its GUID: of two records with the same one, the first without a name, the second
        // stays. Of two valid ones, the first stays.
        return each.guid.isEmpty() || !isValid(each) || !known.insert(each.guid.toStdString()).second;
    });
}

template <class List> bool HasName(const List& list, const QString& name)
{
    return std::ranges::any_of(list, [&](const auto& each) { return each.name == name; });
}

bool IsBuiltInCaption(const QString& name)
{
    return std::ranges::any_of(BuiltInColumns(),
                               [&](const BuiltInColumn& column) { return glossan_string(column.captionKey) == name; });
}

// Keeps the entries of what can be shown, and adds what isn't among them yet.
void Complete(std::vector<CustomLabelEntry>& label, const std::vector<QByteArray>& keys)
{
    // What remains keeps its order and its switch; new entries go to the end, switched on. With
    // the label [B off, X] and the keys [A, B], X goes and A is appended: [B off, A on].
    std::erase_if(label,
                  [&](const CustomLabelEntry& entry) { return std::ranges::find(keys, entry.key) == keys.end(); });
    for (const QByteArray& key : keys)
        if (std::ranges::find(label, key, &CustomLabelEntry::key) == label.end()) label.push_back({key});
}

} // namespace

std::span<const StatisticRow, 6> StatisticRows()
{
    return kStatistics;
}

std::optional<Statistic> FindStatistic(const QByteArray& guid)
{
    for (size_t i = 0; i < std::size(kStatistics); ++i)
        if (guid == kStatistics[i].guid) return Statistic(i);
    return std::nullopt;
}

std::span<const MeasureMode> CalculatedModes()
{
    return kCalculated;
}

// ---- What the user adds

void DefinitionSet::AddObjectType(const QString& name, const std::vector<MeasureMode>& members)
{
    // The label is left empty here; Normalize adds the entry for the name. It also removes the new
    // type at once if it has no name or no members.
    objectTypes.push_back({NewGuid(), name, members});
    Normalize();
}

void DefinitionSet::AddColumn(const QString& name)
{
    columns.push_back({NewGuid(), name});
    Normalize();
}

void DefinitionSet::AddRow(const QString& name)
{
    rows.push_back({NewGuid(), name});
    Normalize();
}

void DefinitionSet::AddCalculation(LuaCodeObject calculation)
{
    // Both checks come before the calculation is stored, so a Failure leaves the set as it was.
    // Without the second one, Normalize would drop an invalid calculation and the caller would
    // never hear of it.
    if (FindCalculation(calculation.target, calculation.targetGuid, calculation.column))
        throw Failure("ids_sameluaerr");
    calculation.guid = NewGuid();
    if (!IsValid(calculation)) throw Failure("ids_errordata");
    calculations.push_back(std::move(calculation));
    Normalize();
}

bool DefinitionSet::IsObjectTypeNameTaken(const QString& name) const
{
    return HasName(objectTypes, name) ||
           std::ranges::any_of(kCalculated, [&](MeasureMode mode) { return MeasureModeName(mode) == name; });
}

bool DefinitionSet::IsColumnNameTaken(const QString& name) const
{
    return HasName(columns, name) || IsBuiltInCaption(name);
}

bool DefinitionSet::IsRowNameTaken(const QString& name) const
{
    return HasName(rows, name) || IsBuiltInCaption(name);
}

// Works on a copy and replaces the layout at the very end, so a preset that is refused changes
// nothing. Columns that no longer exist are dropped without an error, since a preset may be older
// than the current columns; a wrong start or a duplicate throws.
void DefinitionSet::ApplyColumnPreset(const ColumnPreset& preset)
{
    MeasureListLayout next = preset.columns;
    std::erase_if(next, [this](const ListColumnSetting& each) {
        const auto& [number, guid] = each.column;
        return guid.isEmpty() ? number >= ListColumn::BuiltInCount : !FindByGuid(columns, guid);
    });
    next.resize(std::min(next.size(), kMaxListColumns));
    const auto isDuplicate = [&](const ListColumnSetting& each) {
        return std::ranges::count(next, each.column, &ListColumnSetting::column) > 1;
    };
    const bool startsRight = next.size() >= 2 && next[0].column == ListColumn{ListColumn::Index} &&
                             next[1].column == ListColumn{ListColumn::Name};
    if (!startsRight || std::ranges::any_of(next, isDuplicate)) throw Failure("ids_inputv");
    for (ListColumnSetting& each : next)
        each.width = std::clamp(each.width, ListColumnSetting::kMinWidth, ListColumnSetting::kMaxWidth);
    // Columns that the preset lacks are added hidden, so applying it shows nothing that it didn't
    // contain.
    FitLayout(next, columns, false);
    layout = std::move(next);
}

// ---- Consistency

bool DefinitionSet::IsValid(const LuaCodeObject& calculation) const
{
    // The names bind to the members of LuaCodeObject in the order of their declaration, so a
    // change there has to be repeated here.
    const auto& [kind, guid, code, column, target, targetGuid] = calculation;
    if (code.isEmpty()) return false;
    if (!column.guid.isEmpty()) {
        if (!FindByGuid(columns, column.guid)) return false;
    } else if (column.number < 0 || column.number >= ListColumn::BuiltInCount ||
               !BuiltInColumns()[size_t(column.number)].calculated) {
        return false;
    }
    if (target == MeasureMode::CustomObject) return FindByGuid(objectTypes, targetGuid) != nullptr;
    if (target == MeasureMode::None) return FindByGuid(rows, targetGuid) != nullptr;
    return std::ranges::find(kCalculated, target) != std::end(kCalculated);
}

void DefinitionSet::RemoveInvalidLuaCodeObjects()
{
    RemoveInvalid(calculations, [this](const auto& calculation) { return IsValid(calculation); });
}

// The order counts. Types, columns and rows are cleaned first, because IsValid looks calculations
// up in them; labels come after the calculations whose GUIDs they hold. So one call is enough when
// a column is deleted: its calculations go, then their label entries, then its place in the
// layout.
void DefinitionSet::Normalize()
{
    RemoveInvalid(objectTypes, [](const auto& type) { return !type.name.isEmpty() && !type.members.empty(); });
    RemoveInvalid(columns, [](const auto& column) { return !column.name.isEmpty(); });
    // A row with the GUID of a statistic would appear twice in AllRowTypes.
    RemoveInvalid(rows, [](const auto& row) { return !row.name.isEmpty() && !FindStatistic(row.guid); });
    RemoveInvalidLuaCodeObjects();
    for (ColumnPreset& preset : presets)
        std::erase_if(preset.columns, [](const ListColumnSetting& each) {
            // Checks the numbers alone. A custom column that is gone may stay in a preset;
            // ApplyColumnPreset leaves it out.
            return each.width < 0 || each.column.number < 0 || each.column.number >= int(kMaxListColumns);
        });
    // After the columns, so that a preset which has just lost its last one goes as well.
    std::erase_if(presets, [](const ColumnPreset& each) { return each.name.isEmpty() || each.columns.empty(); });
    PruneDrawDefLuaRefs();
    PruneObjectDefLuaRefs();
    FitLayout(layout, columns);
}

void DefinitionSet::PruneDrawDefLuaRefs()
{
    for (const LookTypeRow& type : LookTypeRows()) {
        if (!*type.labelList) continue;
        auto list = std::ranges::find(labelLists, QByteArray(type.labelList), &LabelDisplayList::type);
        // Inserting may move the vector's storage, so the iterator is taken anew from insert.
        if (list == labelLists.end()) list = labelLists.insert(list, {type.labelList});
        std::vector<QByteArray> keys;
        // Goes by the look and not by the mode: modes that share a look share one list, which
        // holds the calculations for all of them.
        for (const LuaCodeObject& each : calculations)
            if (FindLookType(each.target) == &type) keys.push_back(each.guid);
        Complete(list->label, keys);
    }
}

void DefinitionSet::PruneObjectDefLuaRefs()
{
    for (CustomObjectType& type : objectTypes) {
        // The name of the group is an entry like the calculations, so it can be switched off but
        // is never dropped as unknown.
        std::vector<QByteArray> keys{kNameKey};
        for (const LuaCodeObject& each : calculations)
            if (each.target == MeasureMode::CustomObject && each.targetGuid == type.guid) keys.push_back(each.guid);
        Complete(type.label, keys);
    }
}

// ---- Lookups

const CustomObjectType* DefinitionSet::FindCustomObjectType(const QByteArray& guid) const
{
    return FindByGuid(objectTypes, guid);
}

const LuaCodeObject* DefinitionSet::FindCalculation(MeasureMode target, const QByteArray& targetGuid,
                                                    const ListColumn& column) const
{
    // All three have to match. For targets other than custom objects and rows, calculations read
    // from a file have an empty targetGuid, so the caller has to pass an empty one.
    const auto found = std::ranges::find_if(calculations, [&](const LuaCodeObject& each) {
        return each.target == target && each.targetGuid == targetGuid && each.column == column;
    });
    return found == calculations.end() ? nullptr : &*found;
}

std::vector<CustomRowType> DefinitionSet::AllRowTypes() const
{
    std::vector<CustomRowType> all;
    for (size_t i = 0; i < std::size(kStatistics); ++i)
        if (statistics[i]) all.push_back({kStatistics[i].guid, glossan_string(kStatistics[i].nameKey)});
    all.insert(all.end(), rows.begin(), rows.end());
    return all;
}

QString DefinitionSet::Caption(const ListColumn& column) const
{
    // Without a GUID, the number has to be that of a built-in column, as it is used as an index
    // unchecked. A custom column that is gone gives an empty text.
    if (column.guid.isEmpty()) return glossan_string(BuiltInColumns()[size_t(column.number)].captionKey);
    const CustomColumnType* own = FindByGuid(columns, column.guid);
    return own ? own->name : QString();
}

std::vector<QByteArray> DefinitionSet::GetLabelKeys(MeasureMode mode) const
{
    std::vector<QByteArray> keys;
    const LookTypeRow* type = FindLookType(mode);
    if (!type) return keys;
    const auto list = std::ranges::find(labelLists, QByteArray(type->labelList), &LabelDisplayList::type);
    if (list == labelLists.end()) return keys;
    // The comparison covers both members of the entry, and CustomLabelEntry{guid} has enable =
    // true, so an entry that is switched off isn't found. The target is tested too, because the
    // list is shared by all modes of the look. The keys come in the order of the calculations, not
    // of the list.
    for (const LuaCodeObject& each : calculations)
        if (each.target == mode && std::ranges::find(list->label, CustomLabelEntry{each.guid}) != list->label.end())
            keys.push_back(each.guid);
    return keys;
}
