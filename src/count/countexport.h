#pragma once

#include "count/counttable.h"
#include "count/manualclass.h"

// Counts as files and texts for other programs.

// The rows in the order shown, without the ids. The CSV has no header; the workbook has the picture below the table.
QByteArray ExportCountResultsCsv(const CountTable& table, bool withBom);
QByteArray ExportCountResultsExcel(const CountTable& table, const PackedDib& picture);

// "33.33%" of all marks; empty while there are none.
QString MarkPercentText(size_t marks, size_t total);

QByteArray ManualCountsAsWorkbook(const CountManualClasses& classes);
QString ManualCountsAsText(const CountManualClasses& classes);                                          // with tabs
PackedDib WithMarks(const PackedDib& image, const CountManualClasses& classes, const MarkStyle& style); // of 24 bits
