#pragma once

#include "measure/results/resultrows.h"

// Results as files for other programs: one table for all row sets, without the columns that are empty in all of them.

std::vector<ResultRowSet> BuildAllResultRows(const CMeasureDoc& doc, const DefinitionSet& definitions,
                                             const CustomValues& customValues); // a set for each layer

QByteArray MakeCsvTable(std::span<const ResultRowSet> layers, bool withBom);
QByteArray MakeHtmlTable(std::span<const ResultRowSet> layers);
QByteArray ExportRowSetsToExcel(std::span<const ResultRowSet> layers); // an ".xlsx" file
