#include "measure/results/tableexport.h"

#include "measure/results/csv.h"
#include "measure/results/sheet.h"
#include "platform/glossan/glossan.h"

#include <numeric>

using namespace Qt::StringLiterals;

namespace {

// The places of the columns that say something.
std::vector<int> FilledColumns(std::span<const ResultRows> layers)
{
    std::vector<int> empty(layers.empty() ? 0 : layers.front().Columns().size()), filled;
    std::iota(empty.begin(), empty.end(), 0);
    for (const ResultRows& rows : layers)
        for (int row = 0; row < rows.Count() && !empty.empty(); ++row)
            std::erase_if(empty, [&](int column) {
                const bool isFilled = !rows.Get(row, column).IsEmpty();
                if (isFilled) filled.push_back(column);
                return isFilled;
            });
    std::ranges::sort(filled);
    return filled;
}

QStringList TextsOf(const ResultRows& rows, int row, const std::vector<int>& columns)
{
    QStringList texts;
    for (int column : columns)
        texts << rows.Text(row, column);
    return texts;
}

QStringList TitlesOf(const ResultRows& rows, const std::vector<int>& columns)
{
    QStringList titles;
    for (int column : columns)
        titles << rows.Title(column);
    return titles;
}

const UnitTable& UnitsOf(const ResultRows& rows)
{
    return rows.Doc().Scene().settings.units;
}

// The sides of what has many.
std::vector<double> SegmentsOf(const ResultRows& rows, int row)
{
    constexpr int kWithSegments[] = {6, 17, 19};
    const auto& objects = rows.Objects().Get();
    const Mobj* object = row < int(objects.size()) ? objects[size_t(row)].object : nullptr;
    const bool has = object && std::ranges::find(kWithSegments, object->GetShapeKind()) != std::end(kWithSegments);
    return has ? object->GetValues().segments : std::vector<double>();
}

QString HtmlRow(const QStringList& cells)
{
    QString row;
    for (const QString& cell : cells)
        row += u"<td>"_s + (cell.isEmpty() ? u"&nbsp;"_s : cell.toHtmlEscaped()) + u"</td>"_s;
    return row + u"</tr>\r\n"_s;
}

QString HtmlFooter(const ResultRows& rows, qsizetype columns)
{
    constexpr const char* kAngleUnits[] = {"ids_angle0", "ids_angle1", "ids_angle2"};
    const UnitTable& units = UnitsOf(rows);
    const QString length = (rows.Doc().Scene().IsCalibrated() ? units.Current() : units.units[0]).name;
    return u"<tr><td align=\"right\" colspan=%1><font size=-2>%2:%3, %4:%5</font></td></tr>\r\n"_s.arg(
        QString::number(columns), glossan_string("ids_lengthunit"), length.toHtmlEscaped(),
        glossan_string("ids_angleunit"), glossan_string(kAngleUnits[int(units.angleUnit)]));
}

} // namespace

std::vector<ResultRows> ResultsOf(const CMeasureDoc& doc, const DefinitionSet& definitions, const CustomValues& own)
{
    std::vector<ResultRows> layers;
    for (const auto& layer : doc.Layers())
        layers.emplace_back(doc, *layer, definitions, own);
    return layers;
}

QByteArray MakeCsvTable(std::span<const ResultRows> layers, bool marked)
{
    QByteArray file = marked ? kUtf8Mark : "";
    const std::vector<int> columns = FilledColumns(layers);
    if (!layers.empty()) file += CsvLine(TitlesOf(layers.front(), columns));
    for (const ResultRows& rows : layers)
        for (int row = 0; row < rows.Count(); ++row)
            file += CsvLine(TextsOf(rows, row, columns));
    return file;
}

QByteArray MakeHtmlTable(std::span<const ResultRows> layers)
{
    const std::vector<int> columns = FilledColumns(layers);
    QString page = u"<html><head>\r\n"
                   "<meta http-equiv=\"Content-Type\" content=\"text/html; charset=utf-8\">\r\n"
                   "</head><body><br>\r\n"
                   "<table border=\"1\" align=\"center\" width=\"100%\">\r\n"_s;
    const QString rowStart = u"<tr align=\"center\">"_s;
    page += rowStart + u"<th>"_s + glossan_string("ids_layername") + u"</th>"_s;
    for (const QString& title : layers.empty() ? QStringList() : TitlesOf(layers.front(), columns))
        page += u"<th>"_s + title.toHtmlEscaped() + u"</th>"_s;
    page += u"</tr>\r\n"_s;
    for (const ResultRows& rows : layers)
        for (int row = 0; row < rows.Count(); ++row) {
            page += rowStart;
            if (row == 0)
                page += u"<th rowspan=%1>%2</th>"_s.arg(QString::number(rows.Count()),
                                                        rows.Layer().GetDisplayName().toHtmlEscaped());
            page += HtmlRow(TextsOf(rows, row, columns));
        }
    if (!layers.empty()) page += HtmlFooter(layers.front(), qsizetype(columns.size()) + 1);
    return (page + u"</table></body></html>"_s).toUtf8();
}

QByteArray MakeExcelTable(std::span<const ResultRows> layers)
{
    std::vector<int> columns = FilledColumns(layers);
    if (layers.empty() || columns.empty()) return Sheet().Finish();
    const auto& layout = layers.front().Columns();
    std::erase_if(columns, [&](int each) { return layout[size_t(each)].column == ListColumn{ListColumn::Index}; });

    Sheet sheet(UnitsOf(layers.front()).decimals);
    for (int column : columns)
        sheet.AddText(layers.front().TitleWithUnit(column));
    for (const ResultRows& rows : layers)
        for (int row = 0; row < rows.Count(); ++row) {
            sheet.NextRow();
            for (int column : columns) {
                const CellValue cell = rows.Get(row, column);
                if (!cell.IsNumber())
                    sheet.AddText(cell.Text(UnitsOf(rows)));
                else if (cell.value.form == ShownValue::Count)
                    sheet.AddCount(*cell.value.first);
                else
                    sheet.AddNumber(*cell.value.first);
            }
            for (double segment : SegmentsOf(rows, row))
                sheet.AddNumber(segment);
        }
    return sheet.Finish();
}
