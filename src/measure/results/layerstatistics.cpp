/*
 * Reduces the numbers of one column to a single statistic. GetStatistic picks a function from a
 * table by the statistic's number and is the one place that handles an empty column; the functions
 * behind it divide by the count or take an extreme without a test of their own.
 */
#include "measure/results/layerstatistics.h"

#include <numeric>

namespace {

using ColumnValues = std::span<const double>; // at least one

double SumColumnValues(ColumnValues values)
{
    // The start value is 0.0 because an integer 0 would make the sum an integer and cut off
    // fractions.
    return std::accumulate(values.begin(), values.end(), 0.0);
}

ShownValue CountColumnValues(ColumnValues values)
{
    return {double(values.size()), {}, ShownValue::Count};
}

ShownValue FormatColumnMean(ColumnValues values)
{
    return {SumColumnValues(values) / double(values.size())};
}

ShownValue FormatColumnMax(ColumnValues values)
{
    return {std::ranges::max(values)};
}

ShownValue FormatColumnMin(ColumnValues values)
{
    return {std::ranges::min(values)};
}

template <bool population> ShownValue FormatColumnStdDev(ColumnValues values)
{
    // For 2 and 4 the mean is 3 and the squares add up to 2: the population gives sqrt(2 / 2) = 1,
    // the sample sqrt(2 / 1) = 1.41. A single number gives 0 for the population but an empty cell
    // for the sample, which would divide by zero.
    const size_t degreesOfFreedom = population ? values.size() : values.size() - 1;
    if (degreesOfFreedom == 0) return {};
    const double mean = SumColumnValues(values) / double(values.size());
    double sum = 0;
    for (double each : values)
        sum += (each - mean) * (each - mean);
    return {std::sqrt(sum / double(degreesOfFreedom))};
}

// By Statistic.
constexpr ShownValue (*kStatisticCells[])(ColumnValues) = {CountColumnValues,        FormatColumnMean,
                                                           FormatColumnMax,          FormatColumnMin,
                                                           FormatColumnStdDev<true>, FormatColumnStdDev<false>};

} // namespace

ShownValue GetStatistic(Statistic statistic, std::span<const double> numbers)
{
    return numbers.empty() ? ShownValue() : kStatisticCells[size_t(statistic)](numbers);
}
