#pragma once

#include "capture/live/markers.h"
#include "capture/overlay/stamp.h"

class QDateTime;

// The unit in which a scale bar is labelled.
struct ScaleUnit {
    double factor = 0; // units in a metre; 0: there is no bar
    QString name, gap;
};

// The length of a scale bar and its label.
struct ScaleBar {
    double pixels = 0;
    QString text;
    bool operator==(const ScaleBar&) const = default;
};
ScaleBar ComputeLiveScaleBar(double pixelsPerUnit, const ScaleUnit& unit, double sizeFactor);

QString OverlayDateText(DateFormat format, const QDateTime& time);

// Rises with the sharpness of a picture: the root mean square of the differences between neighbouring pixels, in
// thousandths of white.
double ClarityFactor(const PackedDib& image);

// The text in the corner of one picture. Empty texts are left out.
struct CornerText {
    MarkerText style;
    QRect area; // of the picture
    QString date, clarity, magnification;
    ScaleBar bar;
    bool operator==(const CornerText&) const = default;
};
Stamp PaintCornerText(const CornerText& text);
