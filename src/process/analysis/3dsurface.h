#pragma once

#include "process/analysis/surfacescene.h"

#include <QWidget>
#include <optional>

class SurfaceCanvas;

// The surface plot of an image of 24 bits. The left button turns it, the right one moves it, the wheel zooms. Where
// there is no OpenGL, it says so in its place.
class C3DSurface : public QWidget {
    Q_OBJECT
public:
    explicit C3DSurface(const PackedDib& image, QWidget* parent = nullptr);
    ~C3DSurface() override;

    const HeightField& Field() const { return m_field; }
    void Reset();
    void Redraw(); // after a change of what follows
    QSize sizeHint() const override { return {720, 520}; }

    SurfaceLook look;
    SurfaceCamera camera;
    bool axisShown = false;

signals:
    void Turned(); // with the mouse

protected:
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;

private:
    void ShowNoOpenGl();

    const HeightField m_field;
    SurfaceCanvas* m_canvas = nullptr;
    QPoint m_lastPoint;
    int m_wheel = 0; // what is left of the last turns, below a notch
};
