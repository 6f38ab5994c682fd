#pragma once

#include "count/counting.h"
#include "view/scopeview.h"

// Takes the mouse before the image's tools while a category is being defined, and signals the pixels that are pointed
// at and clicked.
class CountPickLayer : public ViewLayer {
    Q_OBJECT
public:
    enum class Mode { Off, Blocking, Picking };

    explicit CountPickLayer(const CScopeView& view);
    void SetMode(Mode mode);

    void Paint(QPainter& painter, const ViewMap& map, const ExportOptions* saved) override;
    bool MousePress(const LayerMouse& mouse) override
    {
        if (m_mode == Mode::Off || mouse.button != Qt::LeftButton) return false;
        emit Clicked(PixelOf(m_view.PointInPixel(mouse.client)));
        return true;
    }
    bool MouseDoubleClick(const LayerMouse& mouse) override { return MousePress(mouse); }
    std::optional<QCursor> Cursor(const LayerMouse&) override
    {
        if (m_mode == Mode::Off) return std::nullopt;
        return m_mode == Mode::Picking ? Qt::CrossCursor : Qt::ArrowCursor;
    }

signals:
    void Clicked(QPoint pixel); // may lie outside

private:
    const CScopeView& m_view;
    std::optional<QPointF> m_pointer;
    Mode m_mode = Mode::Off;
};
