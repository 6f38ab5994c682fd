#include "platform/sarnix/simulated/sensorflaws.h"

#include <QRect>
#include <cmath>
#include <random>

namespace {

constexpr double kVignetting = 0.06; // of the light, lost from the middle to an edge
constexpr double kBrightestColumn = 12;
constexpr int kHotPixels = 250;
constexpr double kHottest = 8;

// From 0 to 1, and the same in every run.
std::vector<double> RandomNumbers(size_t count, unsigned seed)
{
    std::mt19937 random(seed);
    std::vector<double> numbers(count);
    for (double& number : numbers)
        number = double(random()) / (double(std::mt19937::max()) + 1);
    return numbers;
}

// Few columns stand out. The mean of those that are read as one.
double ColumnOffset(double from, double to)
{
    static const std::vector<double> offsets = [] {
        std::vector<double> numbers = RandomNumbers(4096, 11);
        for (double& number : numbers)
            number = kBrightestColumn * std::pow(number, 12);
        return numbers;
    }();
    const long first = std::lround(std::min(from, to)), last = std::max(first + 1, std::lround(std::max(from, to)));
    double sum = 0;
    for (long column = first; column < last; ++column)
        sum += offsets[size_t(column) % offsets.size()];
    return sum / double(last - first);
}

// Along one axis of the picture. start and step are in parts of the sensor; sensorColumns is 0 along its rows.
SensorFlaws::Lines LinesOf(int count, int repeat, double start, double step, int sensorColumns)
{
    SensorFlaws::Lines lines;
    for (int i = 0; i < count; ++i) {
        const double from = start + i * step, to = from + step, distance = from + to - 1; // 1 at the edges
        const double light = 1 + kVignetting * (1 / 3.0 - distance * distance);           // 1 on the whole
        const double offset = sensorColumns ? ColumnOffset(from * sensorColumns, to * sensorColumns) : 0;
        lines.shade.insert(lines.shade.end(), size_t(repeat), float(std::sqrt(light)));
        lines.offset.insert(lines.offset.end(), size_t(repeat), float(offset));
    }
    return lines;
}

} // namespace

SensorFlaws::SensorFlaws(QSize picture, int channels, const QTransform& t, QSize sensor) : m_channels(channels)
{
    const bool isTurned = std::abs(t.m12()) > std::abs(t.m11());
    columns = isTurned ? LinesOf(picture.width(), channels, t.dy(), t.m12(), 0)
                       : LinesOf(picture.width(), channels, t.dx(), t.m11(), sensor.width());
    rows = isTurned ? LinesOf(picture.height(), 1, t.dx(), t.m21(), sensor.width())
                    : LinesOf(picture.height(), 1, t.dy(), t.m22(), 0);

    static const std::vector<double> numbers = RandomNumbers(3 * kHotPixels, 12);
    const QTransform toPicture = t.inverted();
    const double binned = std::abs(t.determinant()) * sensor.width() * sensor.height(); // pixels that are read as one
    const auto middle = [](double number, int pixels) { return (std::floor(number * pixels) + 0.5) / pixels; };
    for (size_t i = 0; i < numbers.size(); i += 3) {
        const QPointF at =
            toPicture.map(QPointF(middle(numbers[i], sensor.width()), middle(numbers[i + 1], sensor.height())));
        const QPoint place(int(std::floor(at.x())), int(std::floor(at.y())));
        if (QRect(QPoint(), picture).contains(place))
            hotPixels.push_back({place, kHottest * std::pow(numbers[i + 2], 3) / binned});
    }
}

double SensorFlaws::LightAt(QPoint place) const
{
    return std::pow(columns.shade[size_t(place.x() * m_channels)] * rows.shade[size_t(place.y())], 2);
}
