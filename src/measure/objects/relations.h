#pragma once

#include "measure/objects/objectsheet.h"

// What relates two selected objects: distances, angles, their areas and lengths compared. Most pairs add no rows.
void AddRelationRows(ObjectValues& sheet, const Mobj& first, const Mobj& second);
