#pragma once

#include "image/pixels.h"

#include <QTransform>
#include <cmath>
#include <random>

// Scenes that are computed for any point, so that a test can move them by any amount without interpolating.
using Scene = std::function<double(double x, double y)>;

// Round spots on a ground. A larger blur shows the same spots out of focus.
inline Scene Spots(unsigned seed, int count, QSizeF area, double ground, double minHeight, double maxHeight,
                   double maxSigma, double blur = 0)
{
    constexpr int kMargin = 40; // of the scene around the area
    constexpr double kCell = 16;
    struct Spot {
        double x, y, height, variance;
    };
    std::mt19937 random(seed);
    const auto between = [&](double low, double high) { return low + (high - low) * double(random()) / random.max(); };
    const int columns = int((area.width() + 2 * kMargin) / kCell) + 1;
    const int rows = int((area.height() + 2 * kMargin) / kCell) + 1;
    const auto cellOf = [](double place, int cells) {
        return std::clamp(int((place + kMargin) / kCell), 0, cells - 1);
    };
    auto cells = std::make_shared<std::vector<std::vector<Spot>>>(columns * rows);
    for (int i = 0; i < count; ++i) {
        const double sigma = between(1.2, maxSigma), variance = sigma * sigma + blur * blur;
        const Spot spot{between(-kMargin, area.width() + kMargin), between(-kMargin, area.height() + kMargin),
                        between(minHeight, maxHeight) * sigma * sigma / variance, variance};
        const double reach = 3.5 * std::sqrt(variance);
        for (int row = cellOf(spot.y - reach, rows); row <= cellOf(spot.y + reach, rows); ++row)
            for (int column = cellOf(spot.x - reach, columns); column <= cellOf(spot.x + reach, columns); ++column)
                (*cells)[row * columns + column].push_back(spot);
    }
    return [=](double x, double y) {
        double value = ground;
        for (const Spot& s : (*cells)[cellOf(y, rows) * columns + cellOf(x, columns)])
            value += s.height * std::exp(-((x - s.x) * (x - s.x) + (y - s.y) * (y - s.y)) / (2 * s.variance));
        return value;
    };
}

inline Scene Specimen(unsigned seed, QSize size, double blur = 0)
{
    return Spots(seed, (size.width() + 80) * (size.height() + 80) / 150, size, 120, -60, 60, 4, blur);
}

// Grey in 24 bits. moved: where the points of the scene lie in the picture.
inline PackedDib Picture(const Scene& scene, QSize size, const QTransform& moved = {}, double noise = 0,
                         unsigned seed = 1)
{
    PackedDib image(size.width(), size.height(), 24);
    const auto rows = EditRows<Bgr<uint8_t>>(image);
    const QTransform back = moved.inverted();
    std::mt19937 random(seed);
    std::normal_distribution<double> normal;
    for (int y = 0; y < size.height(); ++y)
        for (int x = 0; x < size.width(); ++x) {
            const QPointF point = back.map(QPointF(x, y));
            const double value = scene(point.x(), point.y()) + (noise > 0 ? noise * normal(random) : 0);
            const auto gray = uint8_t(std::clamp(value + 0.5, 0.0, 255.0));
            rows[y][x] = {gray, gray, gray};
        }
    return image;
}

// Turned and scaled about the centre, then shifted.
inline QTransform Moved(QSize size, double dx, double dy, double degrees = 0, double scale = 1)
{
    const double x = size.width() / 2.0, y = size.height() / 2.0;
    return QTransform().translate(x + dx, y + dy).rotate(degrees).scale(scale, scale).translate(-x, -y);
}

// The root of the mean squared difference of two pictures of 24 bits, without a rim.
inline double Distance(const PackedDib& a, const PackedDib& b, int rim = 0)
{
    double sum = 0, count = 0;
    for (int y = rim; y < a.Height() - rim; ++y) {
        const uint8_t *first = a.Row(y), *second = b.Row(y);
        for (int i = 3 * rim; i < 3 * (a.Width() - rim); ++i, ++count)
            sum += (first[i] - second[i]) * (first[i] - second[i]);
    }
    return std::sqrt(sum / count);
}
