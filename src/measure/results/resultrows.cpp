/*
 * Supplies the cells of the measurement list for one layer: first a row for each listed object or
 * custom object, then the statistics and custom rows. A cell takes the measured value and falls
 * back on a custom calculation; summary cells collect the numbers of their column from the rows
 * above. Three caches save work: the values of the last object asked for, the countable numbers of
 * each row, and the finished summary cells. OnDocChanged has to hear of changes, since it is what
 * drops outdated entries.
 */
#include "measure/results/resultrows.h"

#include "measure/results/layerstatistics.h"

MeasureListLayout VisibleColumns(const MeasureListLayout& layout)
{
    MeasureListLayout visible;
    std::ranges::copy_if(layout, std::back_inserter(visible), &ListColumnSetting::visible);
    return visible;
}

ResultRowSet::ResultRowSet(const CMeasureDoc& doc, const CLayer& layer, const DefinitionSet& definitions,
                           const CustomValues& customValues, Purpose purpose)
    : m_doc(doc), m_layer(layer), m_definitions(definitions), m_customValues(customValues), m_purpose(purpose)
{
    // A copy, so that showing the first column for an export leaves the user's layout as it is.
    // The layout must not be empty.
    MeasureListLayout layout = definitions.layout;
    if (purpose == Purpose::Export) layout.front().visible = true;
    m_columns = VisibleColumns(layout);
    BuildResultRows();
}

void ResultRowSet::BuildResultRows()
{
    const Unfinished unfinished = m_purpose == Purpose::List ? Unfinished::Listed : Unfinished::LeftOut;
    // The old rows are kept for the comparison below, which decides how many cached rows are still
    // valid.
    const ListRowItems before = std::exchange(m_rows, BuildListRowItems(m_layer, m_definitions.showSubobj, unfinished));
    m_summaryRows = m_rows.items.empty() ? std::vector<CustomRowType>() : m_definitions.AllRowTypes();
    // New objects come last: the cached values of the others stay.
    const auto firstNew = std::ranges::mismatch(before.items, m_rows.items).in1;
    // Shrinks before it grows, so that rows from the first difference on start empty. If A, B, C
    // become A, B, D, the size goes to 2 and then to 3: A and B keep their numbers, and D doesn't
    // inherit those of C.
    m_rowValues.resize(size_t(firstNew - before.items.begin()));
    m_rowValues.resize(m_rows.items.size());
    InvalidateSummary();
}

void ResultRowSet::InvalidateSummary()
{
    // One flat table, row after row. It is sized by the summary rows, so it has to be made again
    // after these change.
    m_summaryCells.assign(m_summaryRows.size() * m_columns.size(), std::nullopt);
}

void ResultRowSet::OnDocChanged(const MeasureChange& change)
{
    using enum MeasureChangeKind;
    if (change.kind == Selection) return;
    // The object may be the same while its values have changed, and the cache compares just the
    // pointer.
    m_last = {};
    const bool isEverything =
        change.kind == Loaded || change.kind == Scale || (change.kind == Values && change.objects.empty());
    if (isEverything) m_rowValues.clear();
    if (change.kind != Values) BuildResultRows();
    // Brings back the empty rows where the cache was cleared without new rows being built, as when
    // all values change.
    m_rowValues.resize(m_rows.items.size());
    InvalidateSummary();
    for (const Mobj* object : change.objects) {
        // Looked up after the rebuild, so these are the new row numbers. A change in a member also
        // affects its group's row, and an object without rows gives -1 twice.
        const auto [own, group] = m_rows.RowsOf(*object);
        for (int row : {own, group})
            if (row >= 0) m_rowValues[size_t(row)].clear();
    }
}

const ListRowItem* ResultRowSet::GetListRowItem(int row) const
{
    return row >= 0 && row < GetListRowCount() ? &m_rows.items[size_t(row)] : nullptr;
}

// ---- Cells

CellValue ResultRowSet::Get(int row, int column) const
{
    const ListColumn& id = m_columns[size_t(column)].column;
    // The numbering goes on through the summary rows: below three items, the first of them shows
    // 4.
    if (id == ListColumn{ListColumn::Index}) return {{double(row + 1), {}, ShownValue::Count}};
    if (const ListRowItem* item = GetListRowItem(row)) return Get(*item, id);
    const auto summary = size_t(row - GetListRowCount());
    std::optional<CellValue>& cell = m_summaryCells[summary * m_columns.size() + size_t(column)];
    if (cell) return *cell;
    const CellValue value = GetSummaryCell(m_summaryRows[summary], column);
    // A pending value isn't kept, so the next call asks for it again.
    return value.isPending ? value : cell.emplace(value);
}

CellValue ResultRowSet::Get(const ListRowItem& item, const ListColumn& column) const
{
    if (column == ListColumn{ListColumn::Name})
        return {{}, item.object ? item.object->GetDisplayName() : item.group->GetLabel(m_doc.Scene().settings)};
    const CellValue measured = GetMeasuredCell(item, column);
    return measured.IsEmpty() ? FormatCustomCell(item, column) : measured;
}

CellValue ResultRowSet::GetMeasuredCell(const ListRowItem& item, const ListColumn& column) const
{
    if (!item.object || !column.guid.isEmpty()) return {};
    // Cells are often asked for column by column, so the values of an object are fetched once for
    // a run of its cells.
    if (m_last.object != item.object) m_last = {item.object, item.object->GetValues()};
    return MeasuredCell(*item.object, m_last.values, column.number);
}

CellValue ResultRowSet::FormatCustomCell(const ListRowItem& item, const ListColumn& column) const
{
    if (item.object)
        return Calculate(m_definitions.FindCalculation(item.object->GetMeasureMode(), {}, column), {item.object});
    return Calculate(m_definitions.FindCalculation(MeasureMode::CustomObject, item.group->type, column),
                     {item.group->members.begin(), item.group->members.end()});
}

CellValue ResultRowSet::Calculate(const LuaCodeObject* calculation, const std::vector<const Mobj*>& objects) const
{
    if (!calculation || objects.empty()) return {};
    const CustomValue value = m_customValues.GetCustomValue(*calculation, objects);
    // A result without a number, such as a text, is shown but doesn't count.
    return {{value.number}, value.text, value.number.has_value(), value.isPending};
}

// ---- Statistics and custom rows

CellValue ResultRowSet::GetSummaryCell(const CustomRowType& row, int column) const
{
    const ListColumn& id = m_columns[size_t(column)].column;
    if (id == ListColumn{ListColumn::Name}) return {{}, row.name};
    const std::optional<Statistic> statistic = FindStatistic(row.guid);
    if (!statistic) return ComputeCustomStatistic(row, id);
    // Null means that some number is still being calculated: a statistic of the others would be
    // wrong, so the cell shows the placeholder.
    const auto values = CollectColumnValues(column);
    if (!values) return {{}, CustomValues::Placeholder().text, false, true};
    return {GetStatistic(*statistic, *values)};
}

CellValue ResultRowSet::ComputeCustomStatistic(const CustomRowType& row, const ListColumn& column) const
{
    const LuaCodeObject* calculation = m_definitions.FindCalculation(MeasureMode::None, row.guid, column);
    if (!calculation) return {};
    std::vector<const Mobj*> objects;
    // The calculation gets the members of custom objects one by one too, whether or not the list
    // shows them.
    for (const auto& object : m_layer.GetObjects())
        if (m_layer.IsFinished(*object) && !IsAnnotation(object->GetShapeKind())) objects.push_back(object.get());
    return Calculate(calculation, objects);
}

CellValue ResultRowSet::GetCountedCell(const ListRowItem& item, const ListColumn& column) const
{
    if (item.object && !m_layer.IsFinished(*item.object)) return {};
    const CellValue measured = GetMeasuredCell(item, column);
    // What counts can differ from what is shown. An ellipse shows its two diameters, but
    // statistics take the result of a custom calculation, if there is one. For the length of a
    // Parallel nothing counts, as CountsCustomValue rules that out.
    if (measured.isCounted && measured.value.first) return measured;
    if (item.object && column.guid.isEmpty() && !CountsCustomValue(*item.object, column.number)) return {};
    return FormatCustomCell(item, column);
}

void ResultRowSet::CacheValuesOf(int row) const
{
    RowValues& values = m_rowValues[size_t(row)];
    values.resize(m_columns.size());
    for (size_t column = 0; column < values.size(); ++column) {
        if (values[column]) continue;
        const CellValue cell = GetCountedCell(m_rows.items[size_t(row)], m_columns[column].column);
        // An entry has three states: unset while it isn't known, set but empty when nothing
        // counts, or a number. Without the second, cells that have nothing to count would be
        // worked out each time.
        if (!cell.isPending) values[column] = cell.value.first;
    }
}

std::optional<std::vector<double>> ResultRowSet::CollectColumnValues(int column) const
{
    std::vector<double> values;
    bool isPending = false;
    for (int row = 0; row < GetListRowCount(); ++row) {
        const RowValues& cached = m_rowValues[size_t(row)];
        // Fills the other columns of the row as well, so their statistics find the numbers ready.
        // The reference stays valid, because the row is resized in place.
        if (cached.empty() || !cached[size_t(column)]) CacheValuesOf(row);
        const auto& value = cached[size_t(column)];
        isPending |= !value;
        // After one pending value the result is null in any case. Going on just lets further
        // calculations be asked for, as long as DefersMore() agrees.
        if (isPending && !m_customValues.DefersMore()) break;
        if (value && *value) values.push_back(**value);
    }
    return isPending ? std::nullopt : std::optional(values);
}

// ---- Titles

QString ResultRowSet::Title(int column) const
{
    return m_definitions.Caption(m_columns[size_t(column)].column);
}

QString ResultRowSet::Unit(int column) const
{
    const auto& [number, guid] = m_columns[size_t(column)].column;
    if (!guid.isEmpty()) return {};
    const auto& kind = BuiltInColumns()[size_t(number)].calculated;
    // Angles come before the test for calibration because they don't depend on the scale; lengths
    // and areas have no unit without one.
    if (kind == CustomValueKind::Angle) return Units().AppendAngleUnitSymbol({});
    if (!m_doc.Scene().IsCalibrated()) return {};
    if (kind == CustomValueKind::Length) return Units().AppendUnitLabel({}, true);
    return kind == CustomValueKind::Area ? Units().AppendAreaUnitLabel({}, true) : QString();
}
