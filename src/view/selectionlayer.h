#pragma once

#include "view/rectgrip.h"
#include "view/viewlayer.h"

// Shows the selection of a view. In its mouse mode, Image Select, the rectangle is drawn, moved and resized by its
// edges and corners; it always ends on whole pixels.
class SelectionLayer : public ViewLayer {
public:
    explicit SelectionLayer(CScopeView& view) : ViewLayer(LayerOrder::Selection), m_view(view) {}

    void Paint(QPainter& painter, const ViewMap& map, const ExportOptions* saved) override;
    bool MousePress(const LayerMouse& mouse) override;
    bool MouseMove(const LayerMouse& mouse) override;
    bool MouseRelease(const LayerMouse& mouse) override;
    bool KeyPress(QKeyEvent* event) override;
    std::optional<QCursor> Cursor(const LayerMouse& mouse) override;
    void Abort() override;

private:
    bool IsOn() const;
    int GripAt(QPointF client) const;

    CScopeView& m_view;
    RectDrag m_drag; // without a grip, nothing is dragged
    bool m_drawing = false;
    std::optional<QRectF> m_before; // what Escape brings back
};
