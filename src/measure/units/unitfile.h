#pragma once

#include "measure/units/units.h"

#include <QByteArray>

// The ".unit" file: the user's own units, the current one and the angle unit. Reading gives a table with the standard
// decimals and labels, which are settings. Damaged data throws a Failure.
UnitTable ReadUnitFile(const QByteArray& file);
QByteArray WriteUnitFile(const UnitTable& table);
