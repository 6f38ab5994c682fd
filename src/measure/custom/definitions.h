#pragma once

#include "base/profile.h"
#include "measure/custom/listlayout.h"
#include "measure/objects/kinds.h"

#include <QHash>

// What the user adds to the built-in measurements: kinds of objects that consist of several, columns and rows of the
// measurement list, and own measures, which are calculated by scripts. All refer to each other by their GUIDs.

// Whether a label shows a value.
struct CustomLabelEntry {
    QByteArray key; // the GUID of an own measure, or "name"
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

// An own measure: a Lua script that gives the values of one column for one kind of target.
struct LuaCodeObject {
    CustomValueKind kind = CustomValueKind::Real;
    QByteArray guid;
    QByteArray code; // UTF-8
    ListColumn column;
    MeasureMode target = MeasureMode::None; // CustomObject and None: what targetGuid names
    QByteArray targetGuid{};                // of an own kind of object, or of a row
    bool operator==(const LuaCodeObject&) const = default;
};

// Which own measures the labels of new objects show, for one group of kinds.
struct LabelDisplayList {
    QByteArray type; // see LabelGroupOf
    std::vector<CustomLabelEntry> label{};
    bool operator==(const LabelDisplayList&) const = default;
};
const char* LabelGroupOf(MeasureMode mode); // null: its labels show none

// A layout of the list that the user has saved under a name.
struct ColumnPreset {
    QString name;
    ListLayout columns;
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

std::span<const MeasureMode> CalculatedModes(); // for which there can be own measures, in the order of menus

// All of it. A plain value: dialogs work on a copy and hand it back to CustomDefinitions.
struct DefinitionSet {
    std::vector<CustomObjectType> objectTypes;
    std::vector<CustomColumnType> columns;
    std::vector<CustomRowType> rows; // the user's own
    std::vector<LuaCodeObject> calculations;
    std::vector<LabelDisplayList> labelLists;
    std::vector<ColumnPreset> presets;
    std::array<bool, 6> statistics{}; // by Statistic
    bool showsMembers = false;        // of own kinds of objects, as rows of the list
    ListLayout layout = StandardLayout({});
    bool operator==(const DefinitionSet&) const = default;

    // What the user adds. Throws a Failure when the name is taken, or when there is such a measure already.
    void AddObjectType(const QString& name, const std::vector<MeasureMode>& members);
    void AddColumn(const QString& name);
    void AddRow(const QString& name);
    void AddCalculation(LuaCodeObject calculation); // gets its GUID here
    void AddPreset(const QString& name);            // of the layout
    void ApplyPreset(const ColumnPreset& preset);   // throws a Failure when it can't be shown

    // After any change: removes what is incomplete or refers to something that is gone, and completes the labels and
    // the layout.
    void Tidy();

    const CustomObjectType* FindCustomObjectType(const QByteArray& guid) const; // null: there is none
    const LuaCodeObject* FindCalculation(MeasureMode target, const QByteArray& targetGuid,
                                         const ListColumn& column) const; // likewise
    std::vector<CustomRowType> ListRows() const;                          // statistics that are on, then the user's
    QString Caption(const ListColumn& column) const;
    std::vector<QByteArray> LabelKeysOf(MeasureMode mode) const; // own measures that new objects show

private:
    bool IsValid(const LuaCodeObject& calculation) const;
    void TidyLabels();
};
