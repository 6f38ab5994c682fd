#pragma once

#include "measure/custom/definitions.h"

// A ".jmt" file: everything that the user has defined, and the layout of the measurement list, to take to another
// machine. The labels of built-in objects aren't part of it.
void ExportMeasureTable(const DefinitionSet& set, const QString& path);

// The current definitions, changed by a bundle. Throws a Failure for a file of which any part is damaged.
DefinitionSet ImportMeasureTable(const DefinitionSet& current, const QString& path);
