#pragma once

#include <QPointF>
#include <QRectF>
#include <QSize>
#include <algorithm>
#include <cstdint>

// A zoom as the fraction of screen pixels to image pixels. Screen pixels are the display's own, so that 1/1 is sharp
// on every screen.
struct Zoom {
    int num = 1;
    int den = 1;

    double Ratio() const { return double(num) / den; }
    int Percent() const { return int(100.0 * num / den + 0.5); }
    bool operator==(const Zoom& other) const { return int64_t(num) * other.den == int64_t(other.num) * den; }

    static Zoom Clamped(Zoom zoom);           // 1/20 .. 16/1
    static Zoom Of(double ratio);             // the fraction next to a ratio
    static Zoom Fit(QSize image, QSize room); // the largest that shows the whole image; 1/1 when there is no room
    Zoom In() const;                          // the next step of the usual row: ... 50, 66, 100, 200 %...
    Zoom Out() const;
};

// How many screen pixels a length of image pixels takes: whole ones, and one at least.
inline int ShownLength(int imagePixels, double ratio)
{
    return std::max(1, int(imagePixels * ratio + 1e-6));
}

// Where an image stands in a widget: between image pixels and the widget's coordinates.
struct ViewMap {
    double scale = 1; // widget units for an image pixel
    QPointF origin;   // where image point (0, 0) stands in the widget

    QPointF ToClient(QPointF image) const { return image * scale + origin; }
    QPointF ToImage(QPointF client) const { return (client - origin) / scale; }
    QRectF ToClient(const QRectF& image) const { return {ToClient(image.topLeft()), image.size() * scale}; }
    QRectF ToImage(const QRectF& client) const { return {ToImage(client.topLeft()), client.size() / scale}; }
};
