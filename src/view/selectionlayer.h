#pragma once

#include "view/viewlayer.h"

// Shows the selection of a view. In its mouse mode, Image Select, the rectangle is drawn, moved and resized by its
// edges and corners; it always ends on whole pixels.
class SelectionLayer : public ViewLayer {
public:
    explicit SelectionLayer(CScopeView& view) : ViewLayer(LayerOrder::Selection), m_view(view) {}

    void Paint(QPainter& painter, const ViewMap& map, bool forSaving) override;
    bool MousePress(const LayerMouse& mouse) override;
    bool MouseMove(const LayerMouse& mouse) override;
    bool MouseRelease(const LayerMouse& mouse) override;
    bool KeyPress(QKeyEvent* event) override;
    std::optional<QCursor> Cursor(const LayerMouse& mouse) override;
    void Abort() override;

private:
    bool IsOn() const;
    int GripAt(QPointF client) const;
    QRectF Dragged(QPointF to, bool square) const;

    CScopeView& m_view;
    int m_grip = 0; // the edges that follow the mouse; 0: nothing is dragged
    bool m_drawing = false;
    QPointF m_pressed;              // in image pixels
    QRectF m_start;                 // the rectangle when the drag began
    std::optional<QRectF> m_before; // what Escape brings back
};
