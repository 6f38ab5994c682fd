#pragma once

#include "measure/custom/definitions.h"
#include "measure/objects/shownvalue.h"

// What a statistic row shows of the numbers in one column. Empty where there are too few.
ShownValue GetStatistic(Statistic statistic, std::span<const double> numbers);
