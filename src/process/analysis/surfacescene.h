#pragma once

#include "image/surface.h"

#include <QMatrix4x4>
#include <QString>

// How the surface plot is seen, and its axes. No OpenGL is needed for this.

struct SurfaceCamera {
    static constexpr int kMinRotationX = -90, kMaxRotationX = -10, kMaxRotationZ = 90;

    int rotationX = -44; // degrees; at -90 the image is seen from above
    int rotationZ = 10;  // about the vertical axis
    float scale = 0.1f;  // at 1 the image is 4096 pixels of the screen wide
    int wheelLevel = 0;
    QPoint pan; // pixels of the screen

    void Turn(QPoint dragged);
    void Zoom(int wheelDelta, int plotHeight);

    // From the points of the field to OpenGL's cube, for a plot of that size.
    QMatrix4x4 Matrix(const HeightField& field, QSize plot) const;
    QPointF ToScreen(const HeightField& field, QSize plot, QVector3D point) const;
};

// Grey bands with ticks along the near and the right edge, and one upwards in the near left corner.
struct SurfaceAxes {
    struct Label {
        QString text;
        QVector3D foot;    // on the band's inner edge
        QVector3D outward; // a step from there to the side on which the text stands
    };
    SurfaceMesh bands;
    SurfaceMesh ticks{.lines = true};
    std::vector<Label> labels;
};
SurfaceAxes BuildAxes(const HeightField& field, const SurfaceCamera& camera);
