#include "measure/results/resultrows.h"

#include "measure/results/layerstatistics.h"

using namespace Qt::StringLiterals;

ListLayout ShownColumns(const ListLayout& layout)
{
    ListLayout shown;
    std::ranges::copy_if(layout, std::back_inserter(shown), &ListColumnSetting::visible);
    return shown;
}

ResultRows::ResultRows(const CMeasureDoc& doc, const CLayer& layer, const DefinitionSet& definitions,
                       const CustomValues& own)
    : m_doc(doc), m_layer(layer), m_definitions(definitions), m_own(own), m_columns(ShownColumns(definitions.layout))
{
    Build();
}

void ResultRows::Build()
{
    const ListRows before = std::exchange(m_rows, ListRows(m_layer, m_definitions.showsMembers));
    m_below = m_rows.Get().empty() ? std::vector<CustomRowType>() : m_definitions.ListRows();
    // New objects come last: what is known of the others stays.
    const auto firstNew = std::ranges::mismatch(before.Get(), m_rows.Get()).in1;
    m_numbers.resize(size_t(firstNew - before.Get().begin()));
    m_numbers.resize(m_rows.Get().size());
    ForgetLower();
}

void ResultRows::ForgetLower()
{
    m_lower.assign(m_below.size() * m_columns.size(), std::nullopt);
}

void ResultRows::OnChanged(const MeasureChange& change)
{
    using enum MeasureChangeKind;
    if (change.kind == Selection) return;
    m_last = {};
    const bool isEverything =
        change.kind == Loaded || change.kind == Scale || (change.kind == Values && change.objects.empty());
    if (isEverything) m_numbers.clear();
    if (change.kind != Values) Build();
    m_numbers.resize(m_rows.Get().size());
    ForgetLower();
    for (const Mobj* object : change.objects) {
        const auto [own, group] = m_rows.Find(*object);
        for (int row : {own, group})
            if (row >= 0) m_numbers[size_t(row)].clear();
    }
}

const ResultRows::RowNumbers& ResultRows::NumbersOf(int row) const
{
    RowNumbers& numbers = m_numbers[size_t(row)];
    for (int column = int(numbers.size()); column < int(m_columns.size()); ++column) {
        const CellValue cell = Get(row, column);
        numbers.push_back(cell.isCounted ? cell.value.first : std::nullopt);
    }
    return numbers;
}

std::vector<double> ResultRows::Numbers(int column) const
{
    std::vector<double> all;
    for (size_t row = 0; row < m_rows.Get().size(); ++row)
        if (const auto number = NumbersOf(int(row))[size_t(column)]) all.push_back(*number);
    return all;
}

// ---- Cells

CellValue ResultRows::Get(int row, int column) const
{
    const ListColumn& shown = m_columns[size_t(column)].column;
    if (shown == ListColumn{ListColumn::Index}) return {{double(row + 1), {}, ShownValue::Count}};
    const auto index = size_t(row), objects = m_rows.Get().size();
    if (index < objects) return Get(m_rows.Get()[index], shown);
    std::optional<CellValue>& cell = m_lower[(index - objects) * m_columns.size() + size_t(column)];
    if (!cell) cell = GetLowerCell(m_below[index - objects], column);
    return *cell;
}

CellValue ResultRows::Get(const ListRow& row, const ListColumn& column) const
{
    const bool isName = column == ListColumn{ListColumn::Name};
    if (isName) return {{}, row.object ? row.object->GetDisplayName() : row.group->GetLabel(m_doc.Scene().settings)};
    if (row.object && column.guid.isEmpty()) {
        if (m_last.object != row.object) m_last = {row.object, row.object->GetValues()};
        const CellValue cell = MeasuredCell(*row.object, m_last.values, column.number);
        if (!cell.IsEmpty()) return cell;
    }
    if (row.object) return GetOwn(row.object->GetMeasureMode(), {}, column, {row.object});
    return GetOwn(MeasureMode::CustomObject, row.group->type, column,
                  {row.group->members.begin(), row.group->members.end()});
}

// What the user's own measures put where nothing is built in.
CellValue ResultRows::GetOwn(MeasureMode target, const QByteArray& targetGuid, const ListColumn& column,
                             const std::vector<const Mobj*>& objects) const
{
    const LuaCodeObject* calculation = m_definitions.FindCalculation(target, targetGuid, column);
    if (!calculation) return {};
    const CustomValue value = m_own.Get(*calculation, objects);
    return {{value.number}, value.text, value.number.has_value()};
}

CellValue ResultRows::GetLowerCell(const CustomRowType& row, int column) const
{
    if (m_columns[size_t(column)].column == ListColumn{ListColumn::Name}) return {{}, row.name};
    const std::optional<Statistic> statistic = FindStatistic(row.guid);
    if (statistic) return {GetStatistic(*statistic, Numbers(column))};
    std::vector<const Mobj*> objects;
    for (const auto& object : m_layer.GetObjects())
        if (!IsAnnotation(object->GetShapeKind())) objects.push_back(object.get());
    return GetOwn(MeasureMode::None, row.guid, m_columns[size_t(column)].column, objects);
}

// ---- Titles

QString ResultRows::Title(int column) const
{
    return m_definitions.Caption(m_columns[size_t(column)].column);
}

QString ResultRows::TitleWithUnit(int column) const
{
    const auto& [number, guid] = m_columns[size_t(column)].column;
    const auto kind = guid.isEmpty() ? BuiltInColumns()[size_t(number)].calculated : std::nullopt;
    const bool isCalibrated = m_doc.Scene().IsCalibrated();
    const QString unit = kind == CustomValueKind::Angle                    ? Units().AppendAngleUnitSymbol({})
                         : kind == CustomValueKind::Length && isCalibrated ? Units().AppendUnitLabel({}, true)
                         : kind == CustomValueKind::Area && isCalibrated   ? Units().AppendAreaUnitLabel({}, true)
                                                                           : QString();
    return unit.isEmpty() ? Title(column) : u"%1 (%2)"_s.arg(Title(column), unit.trimmed());
}
