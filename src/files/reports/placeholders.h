#pragma once

#include "files/reports/report.h"
#include "platform/office/officedocument.h"

// Dates, units and single cells of the tables. The data must outlive the result.
PlaceholderValues TextPlaceholders(const ReportData& data);

// A cell of a template that stands for rows.
struct TablePlaceholder {
    enum class Kind { Captions, Row, Table, AllTables }; // {{MH}}, {{MT.t.r}}, {{MT.t}}, {{MT}}
    Kind kind;
    std::vector<QStringList> rows;
};
// Nothing for any other text, for a table or row that doesn't exist, and while no table has a row.
std::optional<TablePlaceholder> FindTablePlaceholder(const QString& text, const ReportData& data);

// A picture of a template that stands for an image.
struct PicturePlaceholder {
    OfficePicture picture;
    int index; // of its image, from 1
};
std::vector<PicturePlaceholder> CollectPicturePlaceholders(OfficeDocument& document);
void AssignReportPictures(OfficeDocument& document, const std::vector<PackedDib>& images, Progress& progress);
