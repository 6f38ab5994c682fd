#pragma once

#include "measure/custom/definitions.h"

// The files of the definitions, one for each kind: CustomObjectType, CustomColumnType, CustomRowType, LuaCodeObject,
// LabelDisplayList and ColumnPreset. Bundles hold the same bytes.

template <class Record> const char* DefinitionExtension();

template <class Record> QByteArray WriteDefinitions(const std::vector<Record>& list);

// Throws a Failure for what is damaged. What is intact may still refer to something that isn't there: see
// DefinitionSet::Normalize.
template <class Record> std::vector<Record> ReadDefinitions(const QByteArray& file);
