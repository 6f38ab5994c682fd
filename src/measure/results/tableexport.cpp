/*
 * Turns the row sets of the layers into one CSV, HTML or Excel table. Each of the three first asks
 * HideEmptyColumns which columns have content in at least one row of one layer, then writes the
 * titles of the first set and the rows of all sets one after the other. The column indices and
 * titles come from the first set and are applied to the others, so all sets have to share one
 * column layout. CSV and HTML take the cells as text, while Excel gets real numbers where a cell
 * has one.
 */
#include "measure/results/tableexport.h"

#include "measure/results/csv.h"
#include "measure/results/sheet.h"
#include "platform/glossan/glossan.h"

#include <numeric>

using namespace Qt::StringLiterals;

namespace {

// The indices of the columns that remain.
std::vector<int> HideEmptyColumns(std::span<const ResultRowSet> layers)
{
    // A column moves from empty to filled at its first cell with content and isn't looked at
    // again, so cells are computed only for columns still in doubt. With columns 0, 1 and 2, where
    // row 0 fills 2 and row 1 fills 0, column 1 is left over and dropped.
    std::vector<int> empty(layers.empty() ? 0 : layers.front().Columns().size()), filled;
    std::iota(empty.begin(), empty.end(), 0);
    for (const ResultRowSet& rows : layers)
        for (int row = 0; row < rows.Count() && !empty.empty(); ++row)
            std::erase_if(empty, [&](int column) {
                const bool isFilled = !rows.Get(row, column).IsEmpty();
                if (isFilled) filled.push_back(column);
                return isFilled;
            });
    // They were found in the order of the rows, here 2 before 0. Sorting brings back the order
    // from left to right.
    std::ranges::sort(filled);
    return filled;
}

QStringList TextsOf(const ResultRowSet& rows, int row, const std::vector<int>& columns)
{
    QStringList texts;
    for (int column : columns)
        texts << rows.Text(row, column);
    return texts;
}

QStringList TitlesOf(const ResultRowSet& rows, const std::vector<int>& columns)
{
    QStringList titles;
    for (int column : columns)
        titles << rows.Title(column);
    return titles;
}

const UnitTable& UnitsOf(const ResultRowSet& rows)
{
    return rows.Doc().Scene().settings.units;
}

// The lengths of the single segments, for the shapes listed here. Statistics and custom rows have
// no item and give an empty list.
std::vector<double> SegmentsOf(const ResultRowSet& rows, int row)
{
    const ListRowItem* item = rows.GetListRowItem(row);
    const Mobj* object = item ? item->object : nullptr;
    const bool has =
        object && IsOneOf(object->GetShapeKind(), {ShapeKind::Polygon, ShapeKind::Curve2, ShapeKind::LineMulti});
    return has ? object->GetValues().segments : std::vector<double>();
}

QString ExcelTitle(const ResultRowSet& rows, int column)
{
    const QString unit = rows.Unit(column);
    // Both texts go into one call of arg, so a "%1" or "%2" inside a title isn't replaced in its
    // turn.
    return unit.isEmpty() ? rows.Title(column) : u"%1(%2)"_s.arg(rows.Title(column), unit);
}

// Only closes the row: the caller has opened it and, in the first row of a layer, put the layer's
// name in front.
QString HtmlRow(const QStringList& cells)
{
    QString row;
    for (const QString& cell : cells)
        row += u"<td>"_s + (cell.isEmpty() ? u"&nbsp;"_s : cell.toHtmlEscaped()) + u"</td>"_s;
    return row + u"</tr>\r\n"_s;
}

QString HtmlFooter(const ResultRowSet& rows, qsizetype columns)
{
    constexpr const char* kAngleUnits[] = {"ids_angle0", "ids_angle1", "ids_angle2"};
    const UnitTable& units = UnitsOf(rows);
    // Without a calibration, lengths are named in the first unit of the table, whichever one is
    // current.
    const QString length = (rows.Doc().Scene().IsCalibrated() ? units.Current() : units.units[0]).name;
    return u"<tr><td align=\"right\" colspan=%1><font size=-2>%2:%3, %4:%5</font></td></tr>\r\n"_s.arg(
        QString::number(columns), glossan_string("ids_lengthunit"), length.toHtmlEscaped(),
        glossan_string("ids_angleunit"), glossan_string(kAngleUnits[int(units.angleUnit)]));
}

} // namespace

std::vector<ResultRowSet> BuildAllResultRows(const CMeasureDoc& doc, const DefinitionSet& definitions,
                                             const CustomValues& customValues)
{
    std::vector<ResultRowSet> layers;
    for (const auto& layer : doc.Layers())
        layers.emplace_back(doc, *layer, definitions, customValues, ResultRowSet::Purpose::Export);
    return layers;
}

QByteArray MakeCsvTable(std::span<const ResultRowSet> layers, bool withBom)
{
    QByteArray file = withBom ? kUtf8Bom : "";
    const std::vector<int> columns = HideEmptyColumns(layers);
    if (!layers.empty()) file += CsvLine(TitlesOf(layers.front(), columns));
    for (const ResultRowSet& rows : layers)
        for (int row = 0; row < rows.Count(); ++row)
            file += CsvLine(TextsOf(rows, row, columns));
    return file;
}

QByteArray MakeHtmlTable(std::span<const ResultRowSet> layers)
{
    const std::vector<int> columns = HideEmptyColumns(layers);
    QString page = u"<html><head>\r\n"
                   "<meta http-equiv=\"Content-Type\" content=\"text/html; charset=utf-8\">\r\n"
                   "</head><body><br>\r\n"
                   "<table border=\"1\" align=\"center\" width=\"100%\">\r\n"_s;
    const QString rowStart = u"<tr align=\"center\">"_s;
    page += rowStart + u"<th>"_s + glossan_string("ids_layername") + u"</th>"_s;
    for (const QString& title : layers.empty() ? QStringList() : TitlesOf(layers.front(), columns))
        page += u"<th>"_s + title.toHtmlEscaped() + u"</th>"_s;
    page += u"</tr>\r\n"_s;
    for (const ResultRowSet& rows : layers)
        for (int row = 0; row < rows.Count(); ++row) {
            page += rowStart;
            // The name stands once and spans all rows of its layer. A layer without rows doesn't
            // appear at all.
            if (row == 0)
                page += u"<th rowspan=%1>%2</th>"_s.arg(QString::number(rows.Count()),
                                                        rows.Layer().GetDisplayName().toHtmlEscaped());
            page += HtmlRow(TextsOf(rows, row, columns));
        }
    // One more than the columns, for the layer names on the left.
    if (!layers.empty()) page += HtmlFooter(layers.front(), qsizetype(columns.size()) + 1);
    return (page + u"</table></body></html>"_s).toUtf8();
}

QByteArray ExportRowSetsToExcel(std::span<const ResultRowSet> layers)
{
    std::vector<int> columns = HideEmptyColumns(layers);
    // There are no titles or rows to write, but the caller still gets a valid workbook, with an
    // empty sheet.
    if (layers.empty() || columns.empty()) return Sheet().Finish();
    const auto& layout = layers.front().Columns();
    // Only the Excel table goes without this column. It is removed after the check above, so a
    // table that has nothing else still gets its rows and segments.
    std::erase_if(columns, [&](int each) { return layout[size_t(each)].column == ListColumn{ListColumn::Index}; });

    // The number format has the decimals of the first layer's units and holds for the whole sheet.
    Sheet sheet(UnitsOf(layers.front()).decimals);
    for (int column : columns)
        sheet.AddText(ExcelTitle(layers.front(), column));
    for (const ResultRowSet& rows : layers)
        for (int row = 0; row < rows.Count(); ++row) {
            sheet.NextRow();
            for (int column : columns) {
                // Numbers are passed on unrounded, since the format only changes how they look.
                // Counts have a format without decimals, and everything else becomes text in the
                // units of its own document.
                const CellValue cell = rows.Get(row, column);
                if (!cell.IsNumber())
                    sheet.AddText(cell.Text(UnitsOf(rows)));
                else if (cell.value.form == ShownValue::Count)
                    sheet.AddCount(*cell.value.first);
                else
                    sheet.AddNumber(*cell.value.first);
            }
            // The segments follow to the right of the last column, without titles, and their
            // number differs from row to row.
            for (double segment : SegmentsOf(rows, row))
                sheet.AddNumber(segment);
        }
    return sheet.Finish();
}
