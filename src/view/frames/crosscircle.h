#pragma once

#include "view/viewlayer.h"

class CommandTable;
class Profile;

// A reticle over the live picture of a telescope, to centre a star and to collimate: a cross, circles, or both. The
// mouse drags its centre, which is kept for the next time; a double click there brings it back to the middle.
class CrossCircleLayer : public ViewLayer {
public:
    enum Mode { None = 0, Cross = 1, Circle = 2, Both = Cross | Circle };

    CrossCircleLayer(CScopeView& view, Profile& profile);
    Mode GetMode() const { return m_mode; }
    void SetMode(Mode mode);
    QPointF Centre() const; // in image pixels

    void Paint(QPainter& painter, const ViewMap& map, const ExportOptions* saved) override;
    bool MousePress(const LayerMouse& mouse) override;
    bool MouseMove(const LayerMouse& mouse) override;
    bool MouseRelease(const LayerMouse& mouse) override;
    bool MouseDoubleClick(const LayerMouse& mouse) override;
    std::optional<QCursor> Cursor(const LayerMouse& mouse) override;
    void Abort() override;

private:
    bool IsAtCentre(const LayerMouse& mouse) const;
    QPoint ClampOverlayToImage(QPointF point) const;
    void StoreCentre(QPoint pixel);

    CScopeView& m_view;
    Profile& m_profile;
    Mode m_mode = None;
    QPoint m_stored;                 // a pixel; outside the picture it means the middle
    std::optional<QPoint> m_dragged; // while the mouse holds it
};

void RegisterCrossCircle(CommandTable& table); // for the astronomy edition
