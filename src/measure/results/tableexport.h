#pragma once

#include "measure/results/resultrows.h"

// Results as files for other programs: one table for all layers, without the columns that are empty in all of them.

std::vector<ResultRows> ResultsOf(const CMeasureDoc& doc, const DefinitionSet& definitions,
                                  const CustomValues& own); // of each layer

QByteArray MakeCsvTable(std::span<const ResultRows> layers, bool marked); // marked: says itself that it is UTF-8
QByteArray MakeHtmlTable(std::span<const ResultRows> layers);
QByteArray MakeExcelTable(std::span<const ResultRows> layers); // an ".xlsx" file
