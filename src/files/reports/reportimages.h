#pragma once

#include "files/reports/report.h"
#include "view/chosenimage.h"

class CMeasureDoc;
class Measuring;
class Shell;

QStringList ReportCaptions(Measuring& measuring);
MeasureTable CollectLayerTables(const CMeasureDoc& doc, Measuring& measuring);

// Collects the data of a report on these images: a table for each, and pictures of the first imageCount with their
// measurements drawn in. Asks for the size of the labels, and reads the images that aren't open. Throws a Failure, or
// Cancelled.
ReportData CollectReportData(Shell& shell, Measuring& measuring, const QList<ChosenImage>& images, int imageCount);
