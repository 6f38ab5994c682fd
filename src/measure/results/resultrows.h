#pragma once

#include "measure/custom/customvalues.h"
#include "measure/document/measuredoc.h"
#include "measure/results/cellvalue.h"
#include "measure/results/listrows.h"

MeasureListLayout VisibleColumns(const MeasureListLayout& layout);

// The results of one layer: a row for each object or custom object, then the statistics and the custom rows. The list
// and the exports read them here. Cells are computed on demand. Whoever keeps a set passes on the changes of the
// document, and makes a new one for another layer or other definitions.
class ResultRowSet {
public:
    enum class Purpose { List, Export }; // an export always has the row numbers, and nothing that is being drawn
    ResultRowSet(const CMeasureDoc& doc, const CLayer& layer, const DefinitionSet& definitions,
                 const CustomValues& customValues, Purpose purpose = Purpose::List);

    const CMeasureDoc& Doc() const { return m_doc; }
    const CLayer& Layer() const { return m_layer; }

    int Count() const { return GetListRowCount() + int(m_summaryRows.size()); }
    int GetListRowCount() const { return int(m_rows.items.size()); } // the first rows, which stand for objects
    const ListRowItem* GetListRowItem(int row) const;                // null for a statistic or a custom row
    int GetListRowOfObject(const Mobj& object) const { return m_rows.GetListRowOfObject(object); }

    const MeasureListLayout& Columns() const { return m_columns; } // the visible ones, from left to right
    QString Title(int column) const;
    QString Unit(int column) const; // of its numbers; empty: none, or the user wants none shown

    CellValue Get(int row, int column) const;
    CellValue Get(const ListRowItem& item, const ListColumn& column) const; // also of objects that have no row
    QString Text(int row, int column) const { return Get(row, column).Text(Units()); }

    void OnDocChanged(const MeasureChange& change);

private:
    const UnitTable& Units() const { return m_doc.Scene().settings.units; }
    void BuildResultRows();
    void InvalidateSummary();
    CellValue GetMeasuredCell(const ListRowItem& item, const ListColumn& column) const;
    CellValue FormatCustomCell(const ListRowItem& item, const ListColumn& column) const;
    CellValue Calculate(const LuaCodeObject* calculation, const std::vector<const Mobj*>& objects) const;

    CellValue GetSummaryCell(const CustomRowType& row, int column) const;
    CellValue ComputeCustomStatistic(const CustomRowType& row, const ListColumn& column) const;
    CellValue GetCountedCell(const ListRowItem& item, const ListColumn& column) const; // for statistics
    std::optional<std::vector<double>> CollectColumnValues(int column) const;          // nullopt: one is pending

    const CMeasureDoc& m_doc;
    const CLayer& m_layer;
    const DefinitionSet& m_definitions;
    const CustomValues& m_customValues;
    Purpose m_purpose;
    MeasureListLayout m_columns;
    ListRowItems m_rows;
    std::vector<CustomRowType> m_summaryRows; // statistics and custom rows

    // The column values of each row, cached until its object changes, so that statistics can follow a drag. Outer
    // nullopt: not known yet, as while a script runs; inner nullopt: no number.
    using RowValues = std::vector<std::optional<std::optional<double>>>;
    void CacheValuesOf(int row) const;
    mutable std::vector<RowValues> m_rowValues; // empty: not computed
    mutable std::vector<std::optional<CellValue>> m_summaryCells;

    struct Measured {
        const Mobj* object = nullptr;
        MeasuredValues values{};
    };
    mutable Measured m_last; // the last object's values, since cells are requested row by row
};
