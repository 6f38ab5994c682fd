#pragma once

#include "measure/objects/propertyvalues.h"

// What two selected objects have to do with each other: distances, angles, their areas and lengths compared. Nothing
// for most pairs.
std::vector<ValueLine> RelationLines(const Mobj& first, const Mobj& second);
