/*
 * Edits a Word document's XML in place: fills placeholders, lists and replaces pictures, and
 * changes table rows. A WordRow wraps a live node of the main part's tree, so the document must
 * outlive it, and Save writes what it changed. Its methods look the cells up afresh and number
 * them from 0, so they see earlier merges and splits. New rows and cells copy the format of a
 * model but not its text. Drawings are left to the base class, while older VML shapes are handled
 * here.
 */
#include "platform/office/worddocument.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace {

// Content controls, links and tracked changes may stand between an element and its owner; nested owners have their own.
std::vector<XmlNode> OwnedBy(XmlNode owner, std::string_view name)
{
    std::vector<XmlNode> found = DescendantsNamed(owner, name);
    // For a w:tr, a cell of a nested table has the inner row as its nearest ancestor of that name
    // and drops out.
    std::erase_if(found, [owner](XmlNode node) { return AncestorNamed(node, owner.name()) != owner; });
    return found;
}

void AppendIfAny(XmlNode parent, XmlNode original)
{
    if (original) parent.append_copy(original);
}

// Appends a paragraph to a cell, with the format of the first paragraph and the first text of another.
XmlNode AppendParagraphLike(XmlNode cell, XmlNode model, const QString& text)
{
    const XmlNode first = model.find_node([](XmlNode node) { return HasName(node, "w:p"); });
    const XmlNode firstText = first.find_node([](XmlNode node) { return HasName(node, "w:t"); });
    XmlNode paragraph = cell.append_child("w:p");
    AppendIfAny(paragraph, first.child("w:pPr"));
    XmlNode run = paragraph.append_child("w:r");
    // A paragraph without text has no run to copy from; the format of its paragraph mark, inside
    // w:pPr, serves instead.
    AppendIfAny(run, (firstText ? firstText.parent() : first.child("w:pPr")).child("w:rPr"));
    SetRunText(run.append_child("w:t"), text);
    return paragraph;
}

void WordTableSetCellText(XmlNode cell, const QString& text)
{
    // The new paragraph is made first because it takes its format from the old content, which is
    // removed next. w:tcPr stays, as it holds the cell's own format.
    const XmlNode paragraph = AppendParagraphLike(cell, cell, text);
    while (paragraph.previous_sibling() && !HasName(paragraph.previous_sibling(), "w:tcPr"))
        cell.remove_child(paragraph.previous_sibling());
}

// Even without text the cell gets a paragraph, since Word takes a cell without one for damaged.
// Cells go to the end of the row, so the order of calls is the order of columns.
XmlNode AppendCellLike(XmlNode row, XmlNode model)
{
    XmlNode cell = row.append_child("w:tc");
    AppendIfAny(cell, model.child("w:tcPr"));
    AppendParagraphLike(cell, model, {});
    return cell;
}

void DivideWidth(XmlNode node, int count)
{
    if (pugi::xml_attribute width = node.attribute("w:w")) width = width.as_int() / count;
}

// A document that began as a ".doc" keeps its pictures as VML shapes, whose size is part of a style: "width:72pt".
constexpr double kEmuPerPoint = 12700;

QRegularExpression StyleLength(const QString& name)
{
    // Group 1 is the number, group 2 its unit. The lookbehind passes over longer names with the
    // same end, such as "max-width".
    return QRegularExpression(uR"((?<![\w-])%1:\s*([\d.]+)(\w*))"_s.arg(name));
}

int LegacyLength(XmlNode shape, const QString& name)
{
    static const QHash<QString, double> kPoints{
        {u"pt"_s, 1}, {u"in"_s, 72}, {u"cm"_s, 72 / 2.54}, {u"mm"_s, 72 / 25.4}};
    const QRegularExpressionMatch match = StyleLength(name).match(AttributeOf(shape, "style"));
    // 72pt and 1in both give 914400. A missing length or an unknown unit gives 0, and so does a
    // length too large for an int.
    const double length = match.captured(1).toDouble() * kPoints.value(match.captured(2)) * kEmuPerPoint;
    return length < INT_MAX ? int(length) : 0;
}

std::optional<OfficePicture> LegacyPictureIn(const QString& part, XmlNode shape)
{
    // A shape in a group has the group as its parent, not w:pict, and is passed over.
    if (!HasName(shape.parent(), "w:pict") || !shape.child("v:imagedata").attribute("r:id")) return std::nullopt;
    const QSize size(LegacyLength(shape, u"width"_s), LegacyLength(shape, u"height"_s));
    return OfficePicture{AttributeOf(shape, "alt"), size, part, shape};
}

bool IsPictureFrame(XmlNode node)
{
    return HasName(node, "inline") || HasName(node, "anchor") || HasName(node, "v:shape");
}

bool IsWithinText(const OfficePicture& picture)
{
    return !HasName(picture.frame, "anchor") && !AttributeOf(picture.frame, "style").contains(u"position:absolute"_s);
}

} // namespace

QStringList WordRow::Texts() const
{
    QStringList texts;
    for (XmlNode cell : OwnedBy(m_row, "w:tc")) {
        QStringList lines;
        for (XmlNode paragraph : DescendantsNamed(cell, "w:p"))
            lines << JoinedText(OwnedBy(paragraph, "w:t"));
        // The paragraphs "A", "", "B" and "" give three lines: the empty one between stays, the
        // last is dropped.
        while (!lines.isEmpty() && lines.last().isEmpty())
            lines.removeLast();
        const bool holdsTable = !DescendantsNamed(cell, "w:tbl").empty();
        // The empty text holds the cell's place, so positions in the list match the cell numbers
        // that Write takes.
        texts << (holdsTable ? QString() : lines.join(u'\n'));
    }
    return texts;
}

void WordRow::Write(int firstCell, const QStringList& texts)
{
    const std::vector<XmlNode> cells = OwnedBy(m_row, "w:tc");
    // Texts beyond the last cell are ignored; cells beyond the last text keep theirs.
    for (int i = 0; i < texts.size() && size_t(firstCell + i) < cells.size(); ++i)
        WordTableSetCellText(cells[size_t(firstCell + i)], texts[i]);
}

// Merges a cell with those to its right; their texts are lost. The number must be that of an
// existing cell. Spans of 1 and 2 with widths of 1000 and 2000 give a span of 3 and a width of
// 3000.
void WordRow::MergeFrom(int cell)
{
    const std::vector<XmlNode> cells = OwnedBy(m_row, "w:tc");
    int columns = 0, width = 0;
    for (size_t i = size_t(cell); i < cells.size(); ++i) {
        const XmlNode format = cells[i].child("w:tcPr");
        columns += format.child("w:gridSpan").attribute("w:val").as_int(1);
        width += format.child("w:tcW").attribute("w:w").as_int();
        // The parent may be a content control rather than the row itself.
        if (i > size_t(cell)) cells[i].parent().remove_child(cells[i]);
    }
    XmlNode format = cells[size_t(cell)].child("w:tcPr"), widthNode = format.child("w:tcW");
    if (columns < 2 || !widthNode) return;
    SetAttribute(widthNode, "w:w", width);
    format.remove_child("w:gridSpan");
    SetAttribute(format.insert_child_after("w:gridSpan", widthNode), "w:val", columns); // the order is prescribed
}

// Gives the new row, with empty cells; this object still stands for the old one. The properties
// are copied before the cells because the file format wants them first.
WordRow WordRow::InsertRowBefore()
{
    XmlNode row = m_row.parent().insert_child_before("w:tr", m_row);
    AppendIfAny(row, m_row.child("w:tblPrEx"));
    AppendIfAny(row, m_row.child("w:trPr"));
    for (XmlNode model : OwnedBy(m_row, "w:tc")) {
        // A merge that comes from above passes through the new row; one that begins here stays below it.
        XmlNode format = AppendCellLike(row, model).child("w:tcPr");
        if (AttributeOf(format.child("w:vMerge"), "w:val") == u"restart") format.remove_child("w:vMerge");
    }
    return WordRow(row);
}

// Splits the last column in the whole table, not just in this row. The cell number must be that of
// the last cell in the longest row, or nothing happens.
void WordRow::SplitColumn(int cell, int count)
{
    const XmlNode table = AncestorNamed(m_row, "w:tbl");
    std::vector<std::vector<XmlNode>> rows;
    size_t columns = 0;
    for (XmlNode row : OwnedBy(table, "w:tr")) {
        rows.push_back(OwnedBy(row, "w:tc"));
        columns = std::max(columns, rows.back().size());
    }
    if (count < 2 || size_t(cell) + 1 != columns) return;

    XmlNode grid = table.child("w:tblGrid");
    if (const std::vector<XmlNode> widths = ChildrenNamed(grid, "w:gridCol"); !widths.empty()) {
        // Divided before it is copied, so the copies have the new width too: 3000 with a count of
        // 3 gives three columns of 1000.
        DivideWidth(widths.back(), count);
        for (int i = 1; i < count; ++i)
            grid.insert_copy_after(widths.back(), widths.back());
    }
    for (const std::vector<XmlNode>& cells : rows) {
        if (cells.empty()) continue;
        const XmlNode last = cells.back(), format = last.child("w:tcPr");
        pugi::xml_attribute span = format.child("w:gridSpan").attribute("w:val");
        if (span && cells.size() < columns) { // merged across the column, and stays so
            // The grid has gained count - 1 columns, so with a count of 3 a span of 2 becomes 4.
            span = span.as_uint() + unsigned(count - 1);
            continue;
        }
        DivideWidth(format.child("w:tcW"), count);
        for (int i = 1; i < count; ++i)
            AppendCellLike(AncestorNamed(last, "w:tr"), last).child("w:tcPr").remove_child("w:gridSpan");
    }
}

void WordDocument::ReplaceAll(const PlaceholderValues& values)
{
    QStringList parts{m_mainPart};
    for (const char* type : {"header", "footer", "footnotes", "endnotes"})
        parts += m_package.Related(m_mainPart, type);
    // A part that several relations name would otherwise be processed twice, the second time with
    // values already filled in.
    parts.removeDuplicates();
    for (const QString& part : parts)
        for (XmlNode paragraph : DescendantsNamed(m_package.Xml(part), "w:p"))
            ReplaceInRuns(OwnedBy(paragraph, "w:t"), values);
}

// Searches the main part only, so pictures in headers and footers aren't listed.
std::vector<OfficePicture> WordDocument::Pictures()
{
    std::vector<OfficePicture> pictures;
    const auto isContent = [](XmlNode node) { return IsPictureFrame(node) || HasName(node, "w:tr"); };
    for (XmlNode frame : AllElements(m_package.Xml(m_mainPart))) {
        // A fallback is a second copy, for older programs; a frame with more in it is a text box or a group.
        if (!IsPictureFrame(frame) || AncestorNamed(frame, "Fallback") || frame.find_node(isContent)) continue;
        const auto picture = HasName(frame, "v:shape") ? LegacyPictureIn(m_mainPart, frame)
                                                       : PictureIn(m_mainPart, frame, ChildNamed(frame, "docPr"),
                                                                   ChildNamed(frame, "extent"));
        if (picture) pictures.push_back(*picture);
    }
    // Pictures in the line of text come first, floating ones after, and both groups keep their
    // order.
    std::ranges::stable_partition(pictures, IsWithinText);
    return pictures;
}

void WordDocument::ReplacePicture(const OfficePicture& picture, const QByteArray& png, QSize size)
{
    XmlNode shape = picture.frame;
    if (!HasName(shape, "v:shape")) return OfficeDocument::ReplacePicture(picture, png, size);
    XmlNode data = shape.child("v:imagedata");
    // Cropping and colour effects are attributes of v:imagedata, so they go together with the old
    // relation.
    data.remove_attributes();
    SetAttribute(data, "r:id", m_package.AddPng(picture.part, png));
    QString style = AttributeOf(shape, "style");
    // 914400 EMU give "width:72pt". Only a length that the style already has is replaced.
    style.replace(StyleLength(u"width"_s), u"width:%1pt"_s.arg(size.width() / kEmuPerPoint));
    style.replace(StyleLength(u"height"_s), u"height:%1pt"_s.arg(size.height() / kEmuPerPoint));
    SetAttribute(shape, "style", style);
    shape.remove_attribute("alt");
    shape.remove_attribute("o:gfxdata"); // Word would prefer this copy of the old shape
}

// Rows of nested tables are in the list too, as rows of their own.
std::vector<WordRow> WordDocument::TableRows()
{
    const std::vector<XmlNode> rows = DescendantsNamed(m_package.Xml(m_mainPart), "w:tr");
    return std::vector<WordRow>(rows.begin(), rows.end());
}

void WordDocument::ResizeFrame(XmlNode frame, QSize size)
{
    SetExtent(ChildNamed(frame, "extent"), size);
    RemoveChildren(frame, "sizeRelH"); // a size in percent of the page would win
    RemoveChildren(frame, "sizeRelV");
}
