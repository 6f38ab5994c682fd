#pragma once

#include "base/packeddib.h"
#include "measure/units/units.h"

#include <QDateTime>
#include <QStringList>

class Progress;

// The rows of all layers of one image, with the columns that the measurement list shows.
struct MeasureTable {
    std::vector<QStringList> rows;
    bool calibrated = false;
    QString name{}; // of the image
};

// All that goes into a report. A plain value: it is filled in on a worker.
struct ReportData {
    std::vector<PackedDib> images;
    std::vector<MeasureTable> tables; // the first belongs to the first image
    QStringList captions;             // of their columns
    UnitTable units;
    QDateTime time;
};

bool IsExcelTemplate(const QString& name); // all others are Word's

// These throw a Failure that names the template. Placeholders for which the data have nothing leave empty cells.
QByteArray FillReport(const QString& templatePath, const ReportData& data, Progress& progress); // gives the file
int CountReportImages(const QString& templatePath); // it has no place for images after so many
