#pragma once

#include "files/reports/report.h"
#include "platform/office/officedocument.h"

// Dates, units and single cells of the tables, for this template. The data must outlive the result.
PlaceholderValues TextPlaceholders(const ReportData& data, OfficeDocument& document);

// A cell of a template that stands for rows.
struct TablePlaceholder {
    // {{MH}}, {{MT.t.r}}, {{MT.t}}, {{MT}} or {{MTN}}. With {{MTN}} the names of several images stand above their rows,
    // each alone in its own.
    enum class Kind { Captions, Row, Table, AllTables, NoData };
    Kind kind;
    std::vector<QStringList> rows;
};
// Nothing for any other text. For a table or row that doesn't exist, and while no table has a row, one empty cell.
std::optional<TablePlaceholder> FindTablePlaceholder(const QString& text, const ReportData& data);

// A picture of a template that stands for an image.
struct PicturePlaceholder {
    OfficePicture picture;
    int index; // of its image, from 1
};
std::vector<PicturePlaceholder> CollectPicturePlaceholders(OfficeDocument& document);
void AssignReportPictures(OfficeDocument& document, const std::vector<PackedDib>& images, Progress& progress);
