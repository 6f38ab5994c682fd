#pragma once

#include "capture/live/livecamera.h"
#include "view/rectgrip.h"
#include "view/viewlayer.h"

// Draws the camera's metering areas over the live picture. The mouse drags them, and the camera follows at once.
class AreaLayer : public ViewLayer {
public:
    AreaLayer(const CScopeView& view, LiveCamera& camera);

    void Paint(QPainter& painter, const ViewMap& map, const ExportOptions* saved) override;
    bool MousePress(const LayerMouse& mouse) override;
    bool MouseMove(const LayerMouse& mouse) override;
    bool MouseRelease(const LayerMouse& mouse) override;
    std::optional<QCursor> Cursor(const LayerMouse& mouse) override;
    void Abort() override;

private:
    struct Grab {
        CameraArea area;
        RectDrag drag;
    };
    bool IsShown(CameraArea area) const;
    QRectF GetLiveOverlayRectInView(CameraArea area) const;
    std::optional<Grab> GrabAt(const LayerMouse& mouse) const;

    const CScopeView& m_view;
    LiveCamera& m_camera;
    std::optional<Grab> m_grab;
};
