#include "process/analysis/3dsurface.h"

#include "platform/glossan/glossan.h"
#include "process/analysis/surfacecanvas.h"

#include <QLabel>
#include <QMouseEvent>
#include <QStackedLayout>

using namespace Qt::StringLiterals;

C3DSurface::C3DSurface(const PackedDib& image, QWidget* parent) : QWidget(parent), m_field(image)
{
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    setMinimumSize(240, 180);
    auto* layout = new QStackedLayout(this);
    Reset();
    if (!SurfaceCanvas::IsAvailable()) {
        ShowNoOpenGl();
        return;
    }
    m_canvas = new SurfaceCanvas(m_field);
    layout->addWidget(m_canvas);
    connect(m_canvas, &SurfaceCanvas::Failed, this, &C3DSurface::ShowNoOpenGl, Qt::QueuedConnection);
    Redraw();
}

C3DSurface::~C3DSurface()
{
    delete m_canvas; // before the field that it draws
}

void C3DSurface::ShowNoOpenGl()
{
    delete std::exchange(m_canvas, nullptr);
    auto* message = new QLabel(glossan_string("ids_3dnoopengl"));
    message->setObjectName(u"noOpenGl"_s);
    message->setAlignment(Qt::AlignCenter);
    message->setWordWrap(true);
    layout()->addWidget(message);
}

void C3DSurface::Reset()
{
    look = m_field.DefaultLook();
    camera = {};
    axisShown = false;
    Redraw();
}

void C3DSurface::Redraw()
{
    if (m_canvas) m_canvas->Show(look, camera, axisShown);
}

void C3DSurface::mousePressEvent(QMouseEvent* event)
{
    m_lastPoint = event->pos();
}

void C3DSurface::mouseMoveEvent(QMouseEvent* event)
{
    const QPoint dragged = event->pos() - std::exchange(m_lastPoint, event->pos());
    if (event->buttons() & Qt::LeftButton) {
        camera.Turn(dragged);
        emit Turned();
    } else if (event->buttons() & Qt::RightButton) {
        camera.pan += dragged;
    } else {
        return;
    }
    Redraw();
}

// By whole notches: the smaller the delta, the larger a step would be.
void C3DSurface::wheelEvent(QWheelEvent* event)
{
    constexpr int kNotch = QWheelEvent::DefaultDeltasPerStep;
    for (m_wheel += event->angleDelta().y(); std::abs(m_wheel) >= kNotch;) {
        const int notch = m_wheel > 0 ? kNotch : -kNotch;
        camera.Zoom(notch, height());
        m_wheel -= notch;
    }
    Redraw();
}
