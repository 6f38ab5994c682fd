#pragma once

#include "base/profile.h"
#include "measure/custom/listlayout.h"
#include "measure/objects/kinds.h"

#include <QHash>

// What the user adds to the built-in measurements: object types that consist of several objects, columns and rows of
// the measurement list, and calculations, which are Lua scripts. All refer to each other by their GUIDs.

// Whether a label shows a value.
struct CustomLabelEntry {
    QByteArray key; // the GUID of a calculation, or "name"
    bool enable = true;
    bool operator==(const CustomLabelEntry&) const = default;
};

struct CustomObjectType {
    QByteArray guid;
    QString name;
    std::vector<MeasureMode> members; // in the order in which they are drawn
    std::vector<CustomLabelEntry> label{};
    bool showSubLabel = true; // its members show their own labels
    bool operator==(const CustomObjectType&) const = default;
};

// A row below the objects of the list, calculated over all of them.
struct CustomRowType {
    QByteArray guid;
    QString name;
    bool operator==(const CustomRowType&) const = default;
};

// A custom calculation: a Lua script that gives the values of one column for one kind of target.
struct LuaCodeObject {
    CustomValueKind kind = CustomValueKind::Real;
    QByteArray guid;
    QByteArray code; // UTF-8
    ListColumn column;
    MeasureMode target = MeasureMode::None; // CustomObject and None: what targetGuid names
    QByteArray targetGuid{};                // of a custom object type, or of a custom row
    bool operator==(const LuaCodeObject&) const = default;
};

// Which calculations the labels of new objects show, for one type of look.
struct LabelDisplayList {
    QByteArray type; // LookTypeRow::labelList
    std::vector<CustomLabelEntry> label{};
    bool operator==(const LabelDisplayList&) const = default;
};

// A layout of the list that the user has saved under a name.
struct ColumnPreset {
    QString name;
    MeasureListLayout columns;
    bool operator==(const ColumnPreset&) const = default;
};

// The rows that are built in. Each has its switch.
enum class Statistic { Count, Mean, Max, Min, Population, Sample };
struct StatisticRow {
    const char* guid;
    const char* nameKey;
    BoolSetting isOn;
};
std::span<const StatisticRow, 6> StatisticRows();
std::optional<Statistic> FindStatistic(const QByteArray& guid); // of a row

std::span<const MeasureMode> CalculatedModes(); // that calculations can target, in the order of their dialogs

// All of it. A plain value: dialogs work on a copy and hand it back to CustomDefinitions.
struct DefinitionSet {
    std::vector<CustomObjectType> objectTypes;
    std::vector<CustomColumnType> columns;
    std::vector<CustomRowType> rows; // without the statistics
    std::vector<LuaCodeObject> calculations;
    std::vector<LabelDisplayList> labelLists;
    std::vector<ColumnPreset> presets;
    std::array<bool, 6> statistics{}; // by Statistic
    bool showSubobj = true;           // the members of custom objects have rows of their own
    MeasureListLayout layout = DefaultLayout({});
    bool operator==(const DefinitionSet&) const = default;

    // What the user adds gets its GUID here. The editors refuse names that are taken, also by what is built in.
    void AddObjectType(const QString& name, const std::vector<MeasureMode>& members);
    void AddColumn(const QString& name);
    void AddRow(const QString& name);
    void AddCalculation(LuaCodeObject calculation); // throws a Failure when its column and target have one already
    bool IsObjectTypeNameTaken(const QString& name) const;
    bool IsColumnNameTaken(const QString& name) const;
    bool IsRowNameTaken(const QString& name) const;

    void ApplyColumnPreset(const ColumnPreset& preset); // throws a Failure for an invalid one

    // After any change: removes what is incomplete or refers to something that is gone, and completes the labels and
    // the layout.
    void Normalize();

    const CustomObjectType* FindCustomObjectType(const QByteArray& guid) const; // null: there is none
    const LuaCodeObject* FindCalculation(MeasureMode target, const QByteArray& targetGuid,
                                         const ListColumn& column) const; // likewise
    std::vector<CustomRowType> AllRowTypes() const; // the enabled statistics, then the custom rows
    QString Caption(const ListColumn& column) const;
    std::vector<QByteArray> GetLabelKeys(MeasureMode mode) const; // calculations that new objects show

private:
    bool IsValid(const LuaCodeObject& calculation) const;
    void RemoveInvalidLuaCodeObjects();
    void PruneDrawDefLuaRefs();
    void PruneObjectDefLuaRefs();
};
