#include "files/reports/report.h"

#include "base/files.h"
#include "base/jobs.h"
#include "files/reports/placeholders.h"
#include "platform/office/worddocument.h"
#include "platform/office/workbook.h"

#include <ranges>

using namespace Qt::StringLiterals;

// Both kinds of report look for the table placeholders before anything is written, and write the tables last: so no
// value is ever taken for a placeholder. Tables are filled from the bottom up, where new rows move nothing that waits.
namespace {

// An image's name above its rows, not one of them.
bool IsName(const QStringList& texts, const TablePlaceholder& placeholder, int columns)
{
    return placeholder.kind == TablePlaceholder::Kind::AllTables && texts.size() < columns;
}

struct WordPlace {
    WordRow row;
    int cell;
    TablePlaceholder placeholder;
};

std::vector<WordPlace> FindWordPlaces(WordDocument& document, const ReportData& data)
{
    std::vector<WordPlace> places;
    for (const WordRow& row : document.TableRows()) {
        const QStringList texts = row.Texts();
        for (int cell = 0; cell < texts.size(); ++cell)
            if (auto placeholder = FindTablePlaceholder(texts[cell], data)) {
                places.push_back({row, cell, std::move(*placeholder)});
                if (places.back().placeholder.kind != TablePlaceholder::Kind::NoData) break;
            }
    }
    return places;
}

void FillWordMeasurementTables(std::vector<WordPlace>& places, int columns, Progress& progress)
{
    for (auto& [row, cell, placeholder] : places | std::views::reverse) {
        row.SplitColumn(cell, columns);
        for (const QStringList& texts : placeholder.rows) {
            progress.ThrowIfCancelled();
            WordRow next = &texts == &placeholder.rows.back() ? row : row.InsertRowBefore();
            if (IsName(texts, placeholder, columns)) next.MergeFrom(cell);
            next.Write(cell, texts);
        }
    }
}

QByteArray FillWordReport(const QByteArray& file, const ReportData& data, Progress& progress)
{
    WordDocument document(file);
    std::vector<WordPlace> places = FindWordPlaces(document, data);
    document.ReplaceAll(TextPlaceholders(data, document));
    AssignReportPictures(document, data.images, progress);
    FillWordMeasurementTables(places, int(data.captions.size()), progress);
    return document.Save();
}

struct ExcelPlace {
    CellName cell;
    TablePlaceholder placeholder;
};

std::vector<ExcelPlace> FindExcelPlaces(Workbook& workbook, const ReportData& data)
{
    using enum TablePlaceholder::Kind;
    constexpr int kScannedRows = 128, kScannedColumns = 26;
    std::vector<ExcelPlace> places;
    for (int row = kScannedRows; row >= 1; --row)
        for (int column = 1; column <= kScannedColumns; ++column) {
            const auto found = FindTablePlaceholder(workbook.CellText({column, row}), data);
            if (!found) continue;
            places.push_back({{column, row}, *found});
            if (found->kind == NoData) continue;
            // Captions, or all tables in a single row, may have another placeholder behind their last column.
            if (found->kind == Row || found->kind == Table || found->rows.size() > 1) break;
            column += std::max(int(data.captions.size()) - 1, 0);
        }
    return places;
}

QByteArray FillExcelReport(const QByteArray& file, const ReportData& data, Progress& progress)
{
    Workbook workbook(file);
    const std::vector<ExcelPlace> places = FindExcelPlaces(workbook, data);
    workbook.ReplaceAll(TextPlaceholders(data, workbook));
    AssignReportPictures(workbook, data.images, progress);
    for (const auto& [cell, placeholder] : places) {
        workbook.ExcelExpandRows(cell.row, int(placeholder.rows.size()));
        for (int row = cell.row; const QStringList& texts : placeholder.rows) {
            progress.ThrowIfCancelled();
            const CellName first{cell.column, row++};
            workbook.ExcelWriteRow(first, texts);
            if (IsName(texts, placeholder, int(data.captions.size()))) workbook.ExcelSpreadText(first);
        }
    }
    workbook.SelectFirstCell();
    return workbook.Save();
}

} // namespace

bool IsExcelTemplate(const QString& name)
{
    return name.endsWith(u".xlsx"_s, Qt::CaseInsensitive);
}

QByteArray FillReport(const QString& templatePath, const ReportData& data, Progress& progress)
{
    const auto fill = IsExcelTemplate(templatePath) ? FillExcelReport : FillWordReport;
    return ForFile(templatePath, [&] { return fill(ReadWholeFile(templatePath), data, progress); });
}

int CountReportImages(const QString& templatePath)
{
    const auto count = [](OfficeDocument&& document) {
        int highest = 0;
        for (const PicturePlaceholder& placeholder : CollectPicturePlaceholders(document))
            highest = std::max(highest, placeholder.index);
        return highest;
    };
    return ForFile(templatePath, [&] {
        const QByteArray file = ReadWholeFile(templatePath);
        return IsExcelTemplate(templatePath) ? count(Workbook(file)) : count(WordDocument(file));
    });
}
