#pragma once

#include "view/rectgrip.h"
#include "view/viewlayer.h"

class LiveCamera;

// The rectangle on the live picture that is to become the camera's region of interest. Each change of the geometry
// resets it to the whole picture.
class RoiLayer : public ViewLayer {
    Q_OBJECT
public:
    RoiLayer(const CScopeView& view, const LiveCamera& camera);

    void Show(bool on);
    QRect Rect() const; // in pixels of the live picture; place and size are even, as sensors want them
    void SetRect(const QRectF& rect);

    void Paint(QPainter& painter, const ViewMap& map, const ExportOptions* saved) override;
    bool MousePress(const LayerMouse& mouse) override;
    bool MouseMove(const LayerMouse& mouse) override;
    bool MouseRelease(const LayerMouse& mouse) override;
    std::optional<QCursor> Cursor(const LayerMouse& mouse) override;
    void Abort() override;

signals:
    void Changed();

private:
    QRectF Whole() const;
    void Reset();
    bool IsShown() const;
    int GripOf(const LayerMouse& mouse) const;

    const CScopeView& m_view;
    const LiveCamera& m_camera;
    QRectF m_rect;
    std::optional<RectDrag> m_drag;
    bool m_shown = false;
};
