#pragma once

#include "measure/custom/customvalues.h"
#include "measure/document/measuredoc.h"
#include "measure/results/cellvalue.h"
#include "measure/results/listrows.h"

ListLayout ShownColumns(const ListLayout& layout);

// The measurement list of one layer: a row for each object, then the statistics and the user's own rows. What shows or
// exports results reads them here. Whoever keeps it passes on the changes of the document, and makes a new one for
// another layer or other definitions.
class ResultRows {
public:
    ResultRows(const CMeasureDoc& doc, const CLayer& layer, const DefinitionSet& definitions, const CustomValues& own);

    const CMeasureDoc& Doc() const { return m_doc; }
    const CLayer& Layer() const { return m_layer; }
    const ListRows& Objects() const { return m_rows; } // the first rows
    int Count() const { return int(m_rows.Get().size() + m_below.size()); }

    const ListLayout& Columns() const { return m_columns; } // those that are shown, from left to right
    QString Title(int column) const;
    QString TitleWithUnit(int column) const; // where its numbers have one

    CellValue Get(int row, int column) const;
    CellValue Get(const ListRow& row, const ListColumn& column) const; // also of objects that have no row
    QString Text(int row, int column) const { return Get(row, column).Text(Units()); }

    void OnChanged(const MeasureChange& change);

private:
    const UnitTable& Units() const { return m_doc.Scene().settings.units; }
    void Build();
    void ForgetLower();                            // all cells below the objects
    std::vector<double> Numbers(int column) const; // that statistics count
    CellValue GetLowerCell(const CustomRowType& row, int column) const;
    CellValue GetOwn(MeasureMode target, const QByteArray& targetGuid, const ListColumn& column,
                     const std::vector<const Mobj*>& objects) const;

    const CMeasureDoc& m_doc;
    const CLayer& m_layer;
    const DefinitionSet& m_definitions;
    const CustomValues& m_own;
    ListLayout m_columns;
    ListRows m_rows;
    std::vector<CustomRowType> m_below;

    // What statistics count in a row, column by column. Kept until its object changes, so that they can follow a drag.
    using RowNumbers = std::vector<std::optional<double>>;
    const RowNumbers& NumbersOf(int row) const;
    mutable std::vector<RowNumbers> m_numbers; // empty: not known
    mutable std::vector<std::optional<CellValue>> m_lower;

    struct Measured {
        const Mobj* object = nullptr;
        MeasuredValues values{};
    };
    mutable Measured m_last; // cells are asked for row by row
};
