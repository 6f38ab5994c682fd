#pragma once

#include "measure/objects/labelitems.h"
#include "measure/objects/mobj.h"

// A value as labels, lists, statistics and exports show it: one number, or two beside each other. In the current units.
struct ShownValue {
    enum Form { Number, Count, Place };

    std::optional<double> first{}, second{};
    Form form = Number;

    QString Text(const UnitTable& units) const; // without its unit; empty where there is no value
};

ShownValue GetShownValue(const Mobj& object, const MeasuredValues& values, LabelItem item);
ShownValue ShownPlace(const std::optional<QPointF>& place);
