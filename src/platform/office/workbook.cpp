/*
 * Opens a spreadsheet file, finds or creates cells in it, and writes texts to them as numbers or
 * inline strings. The constructor first gives rows and cells their missing numbers, because later
 * lookups go by the "r" attribute; it then indexes the rows of the first worksheet in m_rows.
 * Texts are written through SetCell, which records each cell in m_written. Save consults that set:
 * only if it has entries does it align table columns with their headers and drop the stored
 * results of formulas.
 */
#include "platform/office/workbook.h"

#include "base/failure.h"
#include "base/text.h"

using namespace Qt::StringLiterals;

namespace {

CellName NameOfCell(XmlNode cell)
{
    return CellName::Parse(AttributeOf(cell, "r"));
}

// Without the reading aids of East Asian texts.
std::vector<XmlNode> RunsOf(XmlNode string)
{
    // Searching all descendants covers a plain string with a single text as well as one split into
    // formatted runs. A null string gives no runs, hence an empty text.
    std::vector<XmlNode> runs = DescendantsNamed(string, "t");
    std::erase_if(runs, [](XmlNode text) { return HasName(text.parent(), "rPh"); });
    return runs;
}

std::vector<XmlNode> CellsOf(XmlNode sheetData)
{
    std::vector<XmlNode> cells;
    for (XmlNode row : ChildrenNamed(sheetData, "row"))
        std::ranges::copy(ChildrenNamed(row, "c"), std::back_inserter(cells));
    return cells;
}

// Null when the row is null or has no such cell, so callers can pass on the result of a failed
// lookup. The element name is tested first because a row may hold other elements than cells.
XmlNode FindCell(XmlNode row, int column)
{
    return row.find_child([column](XmlNode cell) { return HasName(cell, "c") && NameOfCell(cell).column == column; });
}

// Rows and cells may go without their numbers, and then follow the one before.
void NumberCells(XmlNode sheetData)
{
    // After row 5 a row without a number becomes 6, and after cell C6 a cell without a name
    // becomes D6. Numbers that are there are kept, and the count goes on from them.
    int number = 0;
    for (XmlNode row : ChildrenNamed(sheetData, "row")) {
        number = row.attribute("r").as_int(number + 1);
        // Row numbers become keys of m_rows and parts of cell names, so one out of range ends the
        // loading here.
        if (number < 1 || number > CellName::kMaxRow) throw Failure("ids_officedamaged");
        SetAttribute(row, "r", number);
        int column = 0;
        for (XmlNode cell : ChildrenNamed(row, "c")) {
            if (!cell.attribute("r")) SetAttribute(cell, "r", CellName{column + 1, number}.Text());
            column = NameOfCell(cell).column;
        }
    }
}

// Empties a cell but for its format, and gives the element for a text of its own.
XmlNode MakeInlineString(XmlNode cell)
{
    // This removes a formula and its value too. The format survives because it is an attribute of
    // the cell, not a child.
    cell.remove_children();
    SetAttribute(cell, "t", u"inlineStr"_s);
    return AddChild(cell, "is");
}

std::optional<double> NumberIn(const QString& text)
{
    double number = 0;
    return TextToNumber(text, &number) ? std::optional(number) : std::nullopt;
}

// As it stands between the brackets of a formula.
QString ColumnReference(QString name)
{
    // The apostrophe is the escape character and has to come first, or those added for the
    // brackets would be doubled. "A[1]" becomes "[A'[1']]", and "It's" becomes "[It''s]".
    for (QChar special : u"'[]#"_s)
        name.replace(special, u"'"_s + special);
    return u'[' + name + u']';
}

} // namespace

Workbook::Workbook(const QByteArray& file) : OfficeDocument(file, "workbook")
{
    const XmlNode book = m_package.Xml(m_mainPart);
    const QStringList worksheets = m_package.Related(m_mainPart, "worksheet");
    const int activeTab = ChildNamed(ChildNamed(book, "bookViews"), "workbookView").attribute("activeTab").as_int();
    int tab = 0;
    for (XmlNode sheet : ChildrenNamed(ChildNamed(book, "sheets"), "sheet")) {
        const QString part = m_package.Target(m_mainPart, RelationAttribute(sheet, "id").value());
        // activeTab counts chart sheets as well, so the tab is counted before they are skipped.
        // With a chart in front, m_active stays empty and ReplaceAll does nothing.
        const bool isActive = tab++ == activeTab;
        if (!worksheets.contains(part)) continue;
        m_sheets.push_back({AttributeOf(sheet, "name"), part});
        if (isActive) m_active = part;
        // Sheets other than the first need numbers too: UnshareFormulas and NameTableColumns look
        // up cells on all of them.
        NumberCells(SheetData(part));
    }
    if (m_sheets.empty()) throw Failure("ids_officedamaged");
    m_first = m_sheets.front().part;
    for (const QString& part : m_package.Related(m_mainPart, "sharedStrings"))
        m_strings = ChildrenNamed(m_package.Xml(part), "si");
    // Needs m_first, and the row numbers that NumberCells has filled in.
    IndexRows();
}

XmlNode Workbook::SheetData(const QString& part)
{
    const XmlNode data = ChildNamed(m_package.Xml(part), "sheetData");
    if (!data) throw Failure("ids_officedamaged", {}, part);
    return data;
}

// The keys are copies of the row numbers, so this has to run again once existing rows are
// renumbered. If two rows have the same number, the later one counts.
void Workbook::IndexRows()
{
    m_rows.clear();
    for (XmlNode row : ChildrenNamed(SheetData(m_first), "row"))
        m_rows[row.attribute("r").as_int()] = row;
}

// ---- Cells

XmlNode Workbook::StringOf(XmlNode cell) const
{
    // With type "s" the value is an index into the shared strings, otherwise only an inline string
    // counts. A missing index becomes UINT_MAX and fails the range check, which gives null just
    // like an index past the end.
    if (AttributeOf(cell, "t") != u"s") return ChildNamed(cell, "is");
    const size_t index = ChildNamed(cell, "v").text().as_uint(UINT_MAX);
    return index < m_strings.size() ? m_strings[index] : XmlNode();
}

QString Workbook::CellText(CellName cell)
{
    const auto row = m_rows.find(cell.row);
    return row == m_rows.end() ? QString() : JoinedText(RunsOf(StringOf(FindCell(row->second, cell.column))));
}

// Children and type go first, so no old formula, shared index or type can contradict the new
// content. An empty text leaves a cell with nothing but its format, which still counts as written.
void Workbook::SetCell(XmlNode cell, const QString& text)
{
    m_written.insert(cell);
    cell.remove_children();
    cell.remove_attribute("t");
    if (const auto number = NumberIn(text))
        SetText(AddChild(cell, "v"), QString::number(*number, 'g', QLocale::FloatingPointShortest));
    else if (!text.isEmpty())
        SetRunText(AddChild(MakeInlineString(cell), "t"), text);
}

void Workbook::ReplaceAll(const PlaceholderValues& values)
{
    if (m_active.isEmpty()) return;
    for (XmlNode cell : CellsOf(SheetData(m_active))) {
        if (!JoinedText(RunsOf(StringOf(cell))).contains(u"{{"_s)) continue;
        pugi::xml_document scratch; // a shared string may stand on other sheets too
        const XmlNode string = scratch.append_copy(StringOf(cell));
        // The runs belong to the scratch copy. When no placeholder has a value, the cell is left
        // as it was and isn't marked as written.
        if (!ReplaceInRuns(RunsOf(string), values)) continue;
        const QString text = JoinedText(RunsOf(string));
        SetCell(cell, text);
        // SetCell has stored the text as one piece. That is enough for a number or a string
        // without runs; otherwise the piece gives way to the replaced runs, each with its own
        // format.
        if (NumberIn(text) || !ChildNamed(string, "r")) continue;
        XmlNode own = MakeInlineString(cell);
        for (XmlNode run : ChildrenNamed(string, "r"))
            own.append_copy(run);
    }
}

// Rows must stand in ascending order in the file. With rows 1, 2 and 5, asking for 4 inserts it
// before 5, and asking for 8 appends it. The new row enters the index at once, so no call of
// IndexRows is needed.
XmlNode Workbook::EnsureRow(int row)
{
    const auto next = m_rows.lower_bound(row);
    if (next != m_rows.end() && next->first == row) return next->second;
    const XmlNode added = AddChild(SheetData(m_first), "row", next == m_rows.end() ? XmlNode() : next->second);
    SetAttribute(added, "r", row);
    return m_rows[row] = added;
}

XmlNode Workbook::EnsureCell(XmlNode row, CellName name)
{
    // The first cell at or after the wanted column is either the cell itself or the place to
    // insert before. Between A and F a new D goes before F. An extension list has to stay behind
    // the cells, so it ends the search too.
    const XmlNode next =
        row.find_child([&](XmlNode cell) { return NameOfCell(cell).column >= name.column || HasName(cell, "extLst"); });
    if (NameOfCell(next).column == name.column) return next;
    XmlNode cell = AddChild(row, "c", next);
    SetAttribute(cell, "r", name.Text());
    // The spans are an optional hint about which columns the row uses, and the new cell may lie
    // outside them.
    row.remove_attribute("spans");

    // Until now it had the format of its row, or else of its column.
    pugi::xml_attribute style = row.attribute("customFormat").as_bool() ? row.attribute("s") : pugi::xml_attribute();
    // A column element covers all columns from min to max, both included. It is consulted only
    // while the row has given no format.
    for (XmlNode columns : ChildNamed(m_package.Xml(m_first), "cols"))
        if (!style && columns.attribute("min").as_int() <= name.column &&
            name.column <= columns.attribute("max").as_int())
            style = columns.attribute("style");
    if (style) cell.append_attribute("s") = style.value();
    return cell;
}

void Workbook::ExcelWriteRow(CellName first, const QStringList& texts)
{
    if (first.row > CellName::kMaxRow) throw Failure("ids_officerows");
    // Must come before the first SetCell, which may wipe out the cell that holds the formula for a
    // whole group.
    UnshareFormulas();
    const XmlNode row = EnsureRow(first.row);
    CellName name = first;
    for (const QString& text : texts) {
        SetCell(EnsureCell(row, name), text);
        ++name.column;
    }
    // Only the lower right corner grows. Four texts written from A7 on turn A1:C5 into A1:D7: the
    // name has moved on to column 5 by then, hence the 1 taken off.
    if (const XmlNode dimension = ChildNamed(m_package.Xml(m_first), "dimension")) {
        CellRange used = CellRange::Parse(AttributeOf(dimension, "ref"));
        used.last = {std::max(used.last.column, name.column - 1), std::max(used.last.row, name.row)};
        SetAttribute(dimension, "ref", used.Text());
    }
}

void Workbook::ExcelSpreadText(CellName cell)
{
    XmlNode spread = EnsureCell(EnsureRow(cell.row), cell);
    for (const QString& part : m_package.Related(m_mainPart, "styles")) {
        XmlNode formats = ChildNamed(m_package.Xml(part), "cellXfs");
        const std::vector<XmlNode> known = ChildrenNamed(formats, "xf");
        // A cell without a format uses number 0. An index past the end of the list leaves the cell
        // unchanged.
        const size_t own = spread.attribute("s").as_uint();
        if (own >= known.size()) return;
        // Other cells may share the format, so a copy is changed instead. With 12 formats,
        // numbered 0 to 11, the copy becomes number 12 and the count 13; known was filled before
        // the copy was added.
        XmlNode format = formats.append_copy(known[own]);
        XmlNode alignment = ChildNamed(format, "alignment");
        // The alignment has to precede the protection within a format, so it is inserted in front.
        if (!alignment) alignment = AddChild(format, "alignment", format.first_child());
        // Shrinking or wrapping would keep the text within its own cell.
        alignment.remove_attribute("shrinkToFit");
        alignment.remove_attribute("wrapText");
        SetAttribute(alignment, "horizontal", u"left"_s);
        SetAttribute(format, "applyAlignment", 1);
        SetAttribute(formats, "count", std::ssize(known) + 1);
        SetAttribute(spread, "s", std::ssize(known));
    }
}

// A formula that is filled down is stored once, in its first cell. That cell may be overwritten, and inserted rows move
// the references of each cell in their own way.
void Workbook::UnshareFormulas()
{
    // Runs once per workbook, however many rows are written or expanded.
    if (std::exchange(m_isUnshared, true)) return;
    for (const Worksheet& sheet : m_sheets) {
        // Group numbers are counted per sheet, hence a new map for each.
        std::map<QString, std::pair<CellName, QString>> originals;
        for (XmlNode formula : DescendantsNamed(SheetData(sheet.part), "f")) {
            if (AttributeOf(formula, "t") != u"shared") continue;
            const CellName cell = NameOfCell(formula.parent());
            // The first cell of a group enters the map with the formula's text. For the later ones
            // try_emplace changes nothing and returns that first entry. If B2 holds the text, B5
            // gets it moved by 0 columns and 3 rows.
            const auto& [origin, text] =
                originals.try_emplace(AttributeOf(formula, "si"), cell, TextOf(formula)).first->second;
            // A formula on another sheet that names no sheet refers to its own cells, which
            // neither inserted rows nor written rows on the first sheet touch. It can stay shared.
            if (sheet.part != m_first && !text.contains(u'!')) continue;
            SetText(formula, CopiedFormula(text, cell.column - origin.column, cell.row - origin.row));
            for (const char* attribute : {"t", "si", "ref"})
                formula.remove_attribute(attribute);
        }
    }
}

void Workbook::SelectFirstCell()
{
    // A sheet split into panes has a selection for each. The parent is the view, which without its
    // topLeftCell starts at the top again.
    for (XmlNode selection : DescendantsNamed(ChildNamed(m_package.Xml(m_first), "sheetViews"), "selection")) {
        SetAttribute(selection, "activeCell", u"A1"_s);
        SetAttribute(selection, "sqref", u"A1"_s);
        // This is an index into the selected ranges, of which one is left.
        selection.remove_attribute("activeCellId");
        selection.parent().remove_attribute("topLeftCell");
    }
}

// ---- Pictures

std::vector<OfficePicture> Workbook::Pictures()
{
    std::vector<OfficePicture> pictures;
    for (const QString& part : m_package.Related(m_first, "drawing"))
        for (XmlNode frame : m_package.Xml(part)) {
            const XmlNode element = ChildNamed(frame, "pic");
            const XmlNode names = ChildNamed(ChildNamed(element, "nvPicPr"), "cNvPr");
            // A frame tied to one cell states its size itself. One stretched between two cells has
            // none, so the size comes from the picture's own properties.
            XmlNode extent = ChildNamed(frame, "ext");
            if (!extent) extent = ChildNamed(ChildNamed(ChildNamed(element, "spPr"), "xfrm"), "ext");
            if (auto picture = PictureIn(part, frame, names, extent)) pictures.push_back(std::move(*picture));
        }
    return pictures;
}

void Workbook::ResizeFrame(XmlNode frame, QSize size)
{
    if (XmlNode corner = ChildNamed(frame, "to")) { // stretched between two cells: it keeps the first
        RenameElement(frame, "oneCellAnchor");
        frame.remove_attribute("editAs");
        // Reusing the second corner puts the size right behind the first corner, where this kind
        // of frame needs it. SetExtent then fills in the numbers.
        RenameElement(corner, "ext");
        corner.remove_children();
    }
    SetExtent(ChildNamed(frame, "ext"), size);
}

// ---- Saving

// Excel calls a file damaged unless the columns of a table have the distinct texts of its header cells as their names.
void Workbook::NameTableColumns(const QString& sheet)
{
    for (const QString& part : m_package.Related(sheet, "table")) {
        const XmlNode table = m_package.Xml(part);
        // A missing count means one header row. With 0 there are no header cells to agree with.
        if (table.attribute("headerRowCount").as_int(1) == 0) continue;
        const CellName corner = CellRange::Parse(AttributeOf(table, "ref")).first;
        const XmlNode row = SheetData(sheet).find_child_by_attribute("r", QByteArray::number(corner.row).constData());
        const std::vector<XmlNode> columns = DescendantsNamed(table, "tableColumn");
        const auto headerOf = [&](size_t i) { return FindCell(row, corner.column + int(i)); };

        // Names of columns whose headers weren't written are reserved first, so it is the written
        // headers that give way in a clash.
        QStringList taken;
        for (size_t i = 0; i < columns.size(); ++i)
            if (!m_written.contains(headerOf(i))) taken << AttributeOf(columns[i], "name");
        std::map<QString, QString> renamed;
        for (size_t i = 0; i < columns.size(); ++i) {
            const XmlNode cell = headerOf(i);
            if (!m_written.contains(cell)) continue;
            // A written cell holds either an inline string or a number, so one of the two parts is
            // empty. Its value can't be an index, as SetCell doesn't write shared strings.
            const QString text = JoinedText(RunsOf(StringOf(cell))) + TextOf(ChildNamed(cell, "v"));
            QString name = text;
            // If "Sum" is taken, the name becomes "Sum2", then "Sum3" and so on. An empty header
            // starts with "2". Case is ignored in the comparison.
            for (int number = 2; name.isEmpty() || taken.contains(name, Qt::CaseInsensitive); ++number)
                name = text + QString::number(number);
            taken << name;
            // The old name has to be read before the next line overwrites it.
            renamed[ColumnReference(AttributeOf(columns[i], "name"))] = ColumnReference(name);
            SetAttribute(columns[i], "name", name);
            // The header cell gets the final name, and as text even where SetCell had stored a
            // number.
            SetRunText(AddChild(MakeInlineString(cell), "t"), name);
        }
        if (renamed.empty()) continue;
        // Formulas anywhere in the workbook may name a column of this table, so all parts are
        // searched, not just this sheet.
        for (const QString& other : PartsWithFormulas())
            for (XmlNode formula : FormulasIn(other))
                SetText(formula, RenameTableColumns(TextOf(formula), AttributeOf(table, "displayName"), renamed));
    }
}

void Workbook::DropCalculatedValues()
{
    // The chain lists the cells with formulas, and some of those may have been overwritten. Excel
    // builds a new one.
    m_package.RemoveRelated(m_mainPart, "calcChain");
    for (const Worksheet& sheet : m_sheets)
        for (XmlNode cell : CellsOf(SheetData(sheet.part)))
            if (ChildNamed(cell, "f")) RemoveChildren(cell, "v");
    if (const XmlNode options = ChildNamed(m_package.Xml(m_mainPart), "calcPr"))
        SetAttribute(options, "fullCalcOnLoad", 1);
}

QByteArray Workbook::Save()
{
    if (!m_written.empty()) {
        // All sheets are visited because ReplaceAll writes on the one in front, which needn't be
        // the first.
        for (const Worksheet& sheet : m_sheets)
            NameTableColumns(sheet.part);
        DropCalculatedValues();
    }
    return OfficeDocument::Save();
}
