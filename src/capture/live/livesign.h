#pragma once

#include "view/viewlayer.h"

class LiveCamera;
class LiveSource;

// What a look at the live picture must tell, in its corner: that it is being recorded, and for how long; that it is
// frozen.
class LiveSign : public ViewLayer {
public:
    LiveSign(const LiveCamera& camera, const LiveSource& source)
        : ViewLayer(LayerOrder::Signs), m_camera(camera), m_source(source)
    {
    }
    void Paint(QPainter& painter, const ViewMap& map, bool forSaving) override;

private:
    const LiveCamera& m_camera;
    const LiveSource& m_source;
};
