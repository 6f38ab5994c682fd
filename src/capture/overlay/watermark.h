#pragma once

#include "capture/overlay/drawing.h"

#include <QImage>
#include <memory>

// What a watermark shows: a picture or a drawing.
struct WatermarkSource {
    QString path;
    QImage picture; // ARGB32_Premultiplied
    Drawing drawing;
};

bool IsDrawingPath(const QString& path);

// transparency: percent, for bitmaps of 24 bits; with 0 the colour of the top left pixel is transparent. Both throw a
// Failure for what can't be used.
WatermarkSource ReadWatermark(const QString& path, int transparency);
QImage PrepareWatermarkBitmap(const QByteArray& file, int transparency);

// A watermark as it lies over the video.
struct Watermark {
    std::shared_ptr<const WatermarkSource> source; // null: there is none
    QSize liveSize; // when it was set: a picture has its own size in that, and grows with other resolutions
    QPoint offset;  // from the centre, in pixels of that size
    int angle = 0;  // thousandths of a degree, clockwise

    bool operator==(const Watermark&) const = default;
};

// Paints the watermark over a picture of that size. With a scale, in pixels per metre, a drawing has its true size;
// without one it is fitted into the picture.
void PaintWatermark(QPainter& painter, const Watermark& watermark, QSize size, double scale);
