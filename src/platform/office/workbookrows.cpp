// Inserting rows: everything in a workbook that names a cell has to follow it.
#include "platform/office/workbook.h"

#include "base/failure.h"

using namespace Qt::StringLiterals;

namespace {

// The column of each cell is kept and only its row changes: C5 with number 7 becomes C7. The index
// in m_rows isn't updated.
void SetRowNumber(XmlNode row, int number)
{
    SetAttribute(row, "r", number);
    for (XmlNode cell : ChildrenNamed(row, "c"))
        SetAttribute(cell, "r", CellName{CellName::Parse(AttributeOf(cell, "r")).column, number}.Text());
}

// The new row goes directly above the model and takes over its attributes, such as height and
// style. Of the cells only those with a format are copied, without values or formulas.
void InsertFormattedRow(XmlNode model, int number)
{
    XmlNode row = AddChild(model.parent(), "row", model);
    for (pugi::xml_attribute attribute : model.attributes())
        row.append_copy(attribute);
    for (XmlNode original : ChildrenNamed(model, "c")) {
        if (!original.attribute("s")) continue;
        XmlNode cell = AddChild(row, "c");
        cell.append_copy(original.attribute("r"));
        cell.append_copy(original.attribute("s"));
    }
    // Replaces the numbers that were copied from the model, in the row as well as in its cells.
    SetRowNumber(row, number);
}

// Merged cells, filters, validations, links, tables, comments and the like.
void MoveRanges(XmlNode root, const RowInsertion& insertion)
{
    std::vector<XmlNode> elements = AllElements(root);
    // AllElements leaves out the root itself, but a table's root has a range, and so does the
    // source of a pivot table.
    elements.push_back(root);
    for (XmlNode element : elements) {
        for (const char* name : {"ref", "sqref"})
            if (element.attribute(name)) SetAttribute(element, name, insertion.Moved(AttributeOf(element, name), true));
        // Extensions of a sheet keep their ranges as the text of an element instead of an
        // attribute.
        if (HasName(element, "sqref")) SetText(element, insertion.Moved(TextOf(element), true));
    }
}

void MovePageBreaks(XmlNode sheet, const RowInsertion& insertion)
{
    // A break is stored with the number of the row above it. The number is capped first, so that
    // an oversized one doesn't overflow when the count is added.
    for (XmlNode pageBreak : ChildrenNamed(ChildNamed(sheet, "rowBreaks"), "brk"))
        SetAttribute(pageBreak, "id", insertion.Moved(std::min(pageBreak.attribute("id").as_int(), CellName::kMaxRow)));
}

// Drawings count their rows from 0.
bool IsAtOrBelow(XmlNode row, const RowInsertion& insertion)
{
    // Inserting at sheet row 5 affects drawing rows from 4 on. A missing row counts as above.
    return row && row.text().as_int() >= insertion.row - 1;
}

void MoveDown(XmlNode row, const RowInsertion& insertion)
{
    // Added without a sign, so that a huge number in the file can't overflow an int.
    if (row) row.text() = row.text().as_uint() + unsigned(insertion.count);
}

// Pictures, charts, shapes and controls move and stretch with their cells, unless they are set not to.
void MoveAnchors(XmlNode root, const RowInsertion& insertion)
{
    for (XmlNode from : DescendantsNamed(root, "from")) {
        const QString behaviour = AttributeOf(from.parent(), "editAs");
        if (behaviour == u"absolute") continue;
        const XmlNode top = ChildNamed(from, "row"), bottom = ChildNamed(ChildNamed(from.parent(), "to"), "row");
        // Decided before anything moves. A frame that starts at or below the insertion moves as a
        // whole; one that starts above and ends at or below it stretches, unless it is set to
        // "oneCell". Two rows inserted at row 5 turn a frame from 1 to 6 into one from 1 to 8.
        const bool moves = IsAtOrBelow(top, insertion);
        if (moves) MoveDown(top, insertion);
        if (moves || (behaviour != u"oneCell" && IsAtOrBelow(bottom, insertion))) MoveDown(bottom, insertion);
    }
}

// The boxes of comments, which are tied to their cell by its row.
void MoveLegacyShapes(XmlNode root, const RowInsertion& insertion)
{
    // An anchor lists columns, rows and offsets, with the top row in third place and the bottom
    // row in seventh, both counted from 0. For two rows inserted at row 5, "1,15,4,2,3,15,8,4"
    // becomes "1,15,6,2,3,15,10,4".
    constexpr int kTopRow = 2, kBottomRow = 6, kNumbers = 8;
    for (XmlNode shape : DescendantsNamed(root, "ClientData")) {
        const XmlNode row = ChildNamed(shape, "Row"), anchor = ChildNamed(shape, "Anchor");
        QStringList numbers = TextOf(anchor).split(u',');
        if (numbers.size() != kNumbers) continue;
        // The row of the commented cell decides where there is one, since the box may start above
        // its cell. Other shapes go by their top edge.
        if (row ? !IsAtOrBelow(row, insertion) : numbers[kTopRow].toInt() < insertion.row - 1) continue;
        MoveDown(row, insertion);
        for (int i : {kTopRow, kBottomRow})
            numbers[i] = QString::number(int64_t(numbers[i].toInt()) + insertion.count);
        SetText(anchor, numbers.join(u','));
    }
}

// Cells that are merged within the row count as its format.
void CopyMerges(XmlNode sheet, const RowInsertion& insertion)
{
    const XmlNode merges = ChildNamed(sheet, "mergeCells");
    // By now MoveRanges has moved the model's merges down. With two rows inserted at 5 the model
    // is row 7, and its merge B7:D7 is copied as B5:D5 and B6:D6.
    const int model = insertion.row + insertion.count;
    for (XmlNode merge : ChildrenNamed(merges, "mergeCell")) {
        CellRange range = CellRange::Parse(AttributeOf(merge, "ref"));
        // Merges that span several rows aren't repeated, as their copies would overlap.
        if (range.first.row != model || range.last.row != model) continue;
        for (int row = insertion.row; row < model; ++row) {
            range.first.row = range.last.row = row;
            SetAttribute(AddChild(merges, "mergeCell"), "ref", range.Text());
        }
    }
    if (merges.attribute("count")) SetAttribute(merges, "count", std::ssize(ChildrenNamed(merges, "mergeCell")));
}

// So do conditional formats that begin in the row. Their formulas are written for their topmost cell.
void ExtendConditionalFormats(XmlNode sheet, const RowInsertion& insertion)
{
    const int model = insertion.row + insertion.count;
    for (XmlNode format : ChildrenNamed(sheet, "conditionalFormatting")) {
        QStringList ranges = AttributeOf(format, "sqref").split(u' ');
        int top = CellName::kMaxRow;
        for (QString& text : ranges) {
            CellRange range = CellRange::Parse(text);
            // Taken before the range is extended, so it tells whether the format as a whole began
            // in the model's row.
            top = std::min(top, range.first.row);
            if (range.first.row != model) continue;
            range.first.row = insertion.row;
            text = range.Text();
        }
        SetAttribute(format, "sqref", ranges.join(u' '));
        // With two rows inserted at 5, a format for A7:A20 now starts at A5, so its formula has to
        // move up by 2 as well. If another of its ranges begins higher, the topmost cell hasn't
        // changed and the formulas stay.
        if (top != model) continue;
        for (XmlNode formula : DescendantsNamed(format, "formula"))
            SetText(formula, CopiedFormula(TextOf(formula), 0, -insertion.count));
    }
}

} // namespace

std::vector<XmlNode> Workbook::FormulasIn(const QString& part)
{
    constexpr std::string_view kNames[] = {
        "f", "formula", "formula1", "formula2", "definedName", "totalsRowFormula", "calculatedColumnFormula"};
    // Names are compared without their prefix, which finds the formulas of charts too. Elements
    // without text are dropped, among them the cells that merely point to a shared formula.
    std::vector<XmlNode> formulas = AllElements(m_package.Xml(part));
    std::erase_if(formulas, [&](XmlNode node) {
        return !*node.text().get() || std::ranges::none_of(kNames, [node](auto name) { return HasName(node, name); });
    });
    return formulas;
}

QStringList Workbook::PartsWithFormulas()
{
    QStringList parts = m_package.PartsOfType(u"application/vnd.openxmlformats-officedocument.drawingml.chart+xml"_s);
    parts << m_mainPart;
    for (const Worksheet& sheet : m_sheets)
        parts << sheet.part << m_package.Related(sheet.part, "table");
    // A part listed twice would have its formulas moved twice.
    parts.removeDuplicates();
    return parts;
}

void Workbook::MoveFormulas(const RowInsertion& insertion)
{
    // In these parts a reference without a sheet name means the first sheet. Elsewhere it means
    // another sheet, so the flag passed to Moved differs.
    const QStringList onSheet = m_package.Related(m_first, "table") << m_first;
    for (const QString& part : PartsWithFormulas())
        for (XmlNode formula : FormulasIn(part))
            SetText(formula, insertion.Moved(TextOf(formula), onSheet.contains(part)));
    for (const QString& part : m_package.Related(m_mainPart, "pivotCacheDefinition"))
        for (XmlNode source : DescendantsNamed(m_package.Xml(part), "worksheetSource"))
            if (AttributeOf(source, "sheet") == insertion.sheet) MoveRanges(source, insertion);
}

void Workbook::MoveAttachedParts(const RowInsertion& insertion)
{
    for (const char* type : {"table", "comments", "threadedComment", "pivotTable"})
        for (const QString& part : m_package.Related(m_first, type))
            MoveRanges(m_package.Xml(part), insertion);
    for (const QString& part : m_package.Related(m_first, "drawing"))
        MoveAnchors(m_package.Xml(part), insertion);
    for (const QString& part : m_package.Related(m_first, "vmlDrawing")) {
        try {
            MoveLegacyShapes(m_package.Xml(part), insertion);
        } catch (const Failure&) {
            // Excel writes these with unclosed <br> at times. Their shapes then stay where they are.
        }
    }
}

void Workbook::ExcelExpandRows(int row, int count)
{
    if (count < 2) return;
    // The given row counts as one of the wanted rows. For row 5 and count 3, two rows are inserted
    // as 5 and 6, and the model ends up as 7.
    const RowInsertion insertion{m_sheets.front().name, row, count - 1};
    // EnsureRow also guarantees that the index has a last row for the check below.
    const XmlNode sheet = m_package.Xml(m_first), model = EnsureRow(row);
    // Checked before any reference is moved. The last row must not be pushed past the limit.
    if (insertion.count > CellName::kMaxRow - m_rows.rbegin()->first) throw Failure("ids_officerows");

    // Has to come before MoveFormulas, which can move only formulas that are written out in their
    // cells.
    UnshareFormulas();
    MoveFormulas(insertion);
    MoveRanges(sheet, insertion);
    MoveAnchors(sheet, insertion);
    MovePageBreaks(sheet, insertion);
    MoveAttachedParts(insertion);
    // The loop includes the model. Its keys remain the old numbers until IndexRows runs at the
    // end.
    for (auto below = m_rows.find(row); below != m_rows.end(); ++below)
        SetRowNumber(below->second, insertion.Moved(below->first));

    // Each row is inserted directly above the model, so ascending numbers give the right order.
    for (int i = 0; i < insertion.count; ++i)
        InsertFormattedRow(model, row + i);
    // This and the next step look for the model at its new place, so they need MoveRanges to have
    // run.
    CopyMerges(sheet, insertion);
    ExtendConditionalFormats(sheet, insertion);
    IndexRows();
}
