#pragma once

#include "measure/custom/listlayout.h"
#include "measure/objects/shownvalue.h"

// What stands in one cell of the measurement list, for whoever shows, counts or exports it.
struct CellValue {
    ShownValue value;
    QString text{};         // in place of a number
    bool isCounted = false; // statistics use its first number
    bool isPending = false; // see CustomValue

    bool IsEmpty() const { return !value.first && text.isEmpty(); }
    bool IsNumber() const { return value.first && !value.second && text.isEmpty(); }
    QString Text(const UnitTable& units) const { return text.isEmpty() ? value.Text(units) : text; }
};

// What is measured of an object for one of the built-in columns behind the name. values: those of the object.
CellValue MeasuredCell(const Mobj& object, const MeasuredValues& values, int column);

// Whether statistics fall back on an object's custom calculation where the column has no measured value that counts.
bool CountsCustomValue(const Mobj& object, int column);
