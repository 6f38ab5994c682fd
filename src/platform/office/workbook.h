#pragma once

#include "platform/office/officedocument.h"
#include "platform/office/references.h"

#include <set>

// An ".xlsx" file. Texts are replaced on the sheet that is in front; all else works on the first worksheet. What is
// written becomes a number where the text is one, and never a formula.
class Workbook : public OfficeDocument {
public:
    explicit Workbook(const QByteArray& file);

    void ReplaceAll(const PlaceholderValues& values) override;
    std::vector<OfficePicture> Pictures() override;
    QByteArray Save() override; // formulas are calculated anew when a changed workbook is opened

    QString CellText(CellName cell); // empty for a number
    void ExcelWriteRow(CellName first, const QStringList& texts);
    void ExcelSpreadText(CellName cell); // lets its text overflow into empty cells on the right

    // Makes count rows of one: inserts rows above it that are formatted like it, and moves all that refers to cells.
    void ExcelExpandRows(int row, int count);
    void SelectFirstCell();

private:
    struct Worksheet {
        QString name, part;
    };
    void ResizeFrame(XmlNode frame, QSize size) override;

    XmlNode SheetData(const QString& part);
    XmlNode StringOf(XmlNode cell) const; // the element that holds its text or runs; null for other values
    XmlNode EnsureRow(int row);
    XmlNode EnsureCell(XmlNode row, CellName name);
    void SetCell(XmlNode cell, const QString& text);
    void IndexRows();
    void UnshareFormulas();
    void NameTableColumns(const QString& sheet);
    void DropCalculatedValues();

    // In workbookrows.cpp.
    std::vector<XmlNode> FormulasIn(const QString& part);
    QStringList PartsWithFormulas();
    void MoveFormulas(const RowInsertion& insertion);
    void MoveAttachedParts(const RowInsertion& insertion);

    std::vector<Worksheet> m_sheets;
    QString m_first, m_active;      // parts; the one in front is empty when it is a chart
    std::vector<XmlNode> m_strings; // shared by the cells of all sheets
    std::map<int, XmlNode> m_rows;  // of the first sheet
    std::set<XmlNode> m_written;    // cells
    bool m_isUnshared = false;
};
