#pragma once

#include <QPoint>
#include <QSize>
#include <QTransform>
#include <vector>

// The flaws of the simulated sensors and their lenses, as they lie in one picture. They stay on the sensor however it
// is read, which is what corrections rely on.
class SensorFlaws {
public:
    SensorFlaws() = default;
    SensorFlaws(QSize picture, int channels, const QTransform& toSensor, QSize sensor);

    // A column or a row multiplies the root of the light by its shade, and adds its offset, in units of the read noise.
    // Columns have an entry for each sample.
    struct Lines {
        std::vector<float> shade, offset;
    };
    Lines columns, rows;

    struct HotPixel {
        QPoint place;
        double current; // full wells a second at 25 degrees
    };
    std::vector<HotPixel> hotPixels;

    double LightAt(QPoint place) const; // the part of the light that vignetting leaves there

private:
    int m_channels = 1;
};
