#include "count/countexport.h"

#include "base/text.h"
#include "image/convert.h"
#include "measure/results/csv.h"
#include "measure/results/sheet.h"
#include "platform/glossan/glossan.h"

#include <QPainter>

using namespace Qt::StringLiterals;

namespace {

int FirstColumn(const CountTable& table)
{
    return table.Display() == CountResultDisplay::Objects ? 1 : 0;
}

void AddCell(Sheet& sheet, const CountTable& table, int row, int column)
{
    const CountTable::Cell cell = table.At(row, column);
    if (const auto* whole = std::get_if<int>(&cell)) return sheet.AddCount(*whole);
    if (const auto* number = std::get_if<double>(&cell)) return sheet.AddNumber(*number);
    if (const auto* share = std::get_if<FixedDecimal>(&cell)) return sheet.AddNumber(share->ToDouble());
    sheet.AddText(table.Text(row, column));
}

void AddTitles(Sheet& sheet, const QStringList& titles)
{
    for (const QString& title : titles)
        sheet.AddText(title);
    sheet.NextRow();
}

QStringList ManualTitles()
{
    return {glossan_string("ids_type"), glossan_string("ids_count"), glossan_string("ids_perct")};
}

bool HasTotalRow(const CountManualClasses& classes)
{
    return classes.size() > 1 && TotalMarks(classes) > 0;
}

} // namespace

QByteArray ExportCountResultsCsv(const CountTable& table, bool withBom)
{
    const qsizetype columns = table.Titles().size();
    QByteArray csv = withBom ? kUtf8Bom : "";
    for (int row = 0; row < table.ExportedRowCount(); ++row) {
        QStringList fields;
        for (int column = FirstColumn(table); column < columns; ++column)
            fields << table.Text(row, column);
        csv += CsvLine(fields);
    }
    if (csv.endsWith("\r\n")) csv.chop(2);
    return csv;
}

QByteArray ExportCountResultsExcel(const CountTable& table, const PackedDib& picture)
{
    constexpr double kPictureScale = 2.0 / 3 * 96 / 72; // two thirds of a point for each pixel
    const QStringList titles = table.Titles();
    Sheet sheet(table.Units().decimals);
    AddTitles(sheet, titles.mid(FirstColumn(table)));
    for (int row = 0; row < table.ExportedRowCount(); ++row, sheet.NextRow())
        for (int column = FirstColumn(table); column < titles.size(); ++column)
            AddCell(sheet, table, row, column);
    if (table.Display() != CountResultDisplay::AreaShares) sheet.NextRow();
    sheet.AddPicture(ImageFromDib(picture), kPictureScale);
    return sheet.Finish();
}

QString MarkPercentText(size_t marks, size_t total)
{
    return total > 0 ? NumberToText(double(marks) * 100 / double(total), 2) + u'%' : QString();
}

QByteArray ManualCountsAsWorkbook(const CountManualClasses& classes)
{
    Sheet sheet(2);
    AddTitles(sheet, ManualTitles());
    const size_t total = TotalMarks(classes);
    const auto addRow = [&](const QString& name, size_t marks) {
        sheet.AddText(name);
        sheet.AddCount(double(marks));
        if (total > 0) sheet.AddNumber(double(marks) * 100 / double(total));
        sheet.NextRow();
    };
    for (const CountManualClass& each : classes)
        addRow(ShownName(each), each.marks.size());
    if (HasTotalRow(classes)) addRow(glossan_string("ids_total"), total);
    return sheet.Finish();
}

QString ManualCountsAsText(const CountManualClasses& classes)
{
    const size_t total = TotalMarks(classes);
    QString text = ManualTitles().join(u'\t') + u"\r\n"_s;
    for (const CountManualClass& each : classes)
        text += u"%1\t%2\t%3\r\n"_s.arg(ShownName(each), QString::number(each.marks.size()),
                                        MarkPercentText(each.marks.size(), total));
    if (HasTotalRow(classes)) text += u"%1\t%2\t100%"_s.arg(glossan_string("ids_total"), QString::number(total));
    return text;
}

PackedDib WithMarks(const PackedDib& image, const CountManualClasses& classes, const MarkStyle& style)
{
    QImage canvas = ImageFromDib(ExpandDibTo24(image));
    QPainter painter(&canvas);
    DrawMarks(painter, classes, {}, style);
    painter.end();
    return ExpandDibTo24(DibFromImage(canvas));
}
