/*
 * Follows the pointer over the image and draws a readout of the pixel beside it, on screen only
 * and never into a saved picture.
 */
#include "count/picklayer.h"

#include "view/frames/pixellabel.h"

CountPickLayer::CountPickLayer(const CScopeView& view) : ViewLayer(LayerOrder::Pipette), m_view(view)
{
    connect(&view, &CScopeView::PointerMoved, this, [this](std::optional<QPointF> image) {
        // The position is kept in the other modes too, so that the readout can appear as soon as
        // picking starts.
        m_pointer = image;
        if (m_mode == Mode::Picking) emit Repaint();
    });
}

void CountPickLayer::SetMode(Mode mode)
{
    m_mode = mode;
    emit Repaint();
}

void CountPickLayer::Paint(QPainter& painter, const ViewMap&, const ExportOptions* saved)
{
    if (!saved && m_mode == Mode::Picking && m_pointer) DrawPixelReadoutLabel(painter, m_view, *m_pointer);
}
