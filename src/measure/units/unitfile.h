#pragma once

#include "measure/units/units.h"

#include <QByteArray>

// The ".unit" file: the user's own units, the current one and the angle unit. Reading gives a table with the default
// decimals and labels, which are settings. Damaged data throws a Failure.
UnitTable LoadUnitFile(const QByteArray& file);
QByteArray SaveUnitFile(const UnitTable& table);
