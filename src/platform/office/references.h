#pragma once

#include <QString>
#include <algorithm>
#include <map>

// A cell reference, such as "B5" or "$B$5". Both numbers count from 1. The ends of "B:D" have the row 0, those of "5:7"
// the column 0.
struct CellName {
    static constexpr int kMaxColumn = 16384, kMaxRow = 1048576;
    int column = 0, row = 0;
    bool fixedColumn = false, fixedRow = false;

    static CellName Parse(QStringView text); // both 0 for anything else
    QString Text() const;
};

struct CellRange {
    CellName first, last;

    static CellRange Parse(const QString& text); // "B5:D7", or "B5"
    QString Text() const;
};

// Rows that are inserted above a row of one sheet.
struct RowInsertion {
    QString sheet;
    int row, count;

    int Moved(int oldRow) const { return oldRow < row ? oldRow : std::min(oldRow + count, CellName::kMaxRow); }

    // A formula or a list of ranges after the insertion. isOnSheet: references without a sheet's name mean that sheet.
    QString Moved(const QString& formula, bool isOnSheet) const;
};

// The formula with its relative references adjusted, as when it is copied so many cells to the right and down.
QString CopiedFormula(const QString& formula, int columns, int rows);

// The formula with the new names of a table's columns: Sales[Old], Sales[[#Totals],[Old]]. Names are in brackets.
QString RenameTableColumns(const QString& formula, const QString& table, const std::map<QString, QString>& names);
