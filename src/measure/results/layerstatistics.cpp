#include "measure/results/layerstatistics.h"

#include <numeric>

static double Deviation(std::span<const double> numbers, double divisor)
{
    const double mean = std::accumulate(numbers.begin(), numbers.end(), 0.0) / double(numbers.size());
    double sum = 0;
    for (double each : numbers)
        sum += (each - mean) * (each - mean);
    return std::sqrt(sum / divisor);
}

ShownValue GetStatistic(Statistic statistic, std::span<const double> numbers)
{
    const auto count = double(numbers.size());
    if (numbers.empty()) return {};
    switch (statistic) {
    case Statistic::Count:
        return {count, {}, ShownValue::Count};
    case Statistic::Mean:
        return {std::accumulate(numbers.begin(), numbers.end(), 0.0) / count};
    case Statistic::Max:
        return {*std::ranges::max_element(numbers)};
    case Statistic::Min:
        return {*std::ranges::min_element(numbers)};
    case Statistic::Population:
        return {Deviation(numbers, count)};
    case Statistic::Sample:
        return count > 1 ? ShownValue{Deviation(numbers, count - 1)} : ShownValue();
    }
    return {};
}
