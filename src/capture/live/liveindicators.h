#pragma once

#include "view/viewlayer.h"

class LiveCamera;
class LiveSource;

// The indicators in the corner of the live picture: recording with its elapsed time, frozen, and that no frames come.
class LiveIndicators : public ViewLayer {
public:
    LiveIndicators(const LiveCamera& camera, const LiveSource& source)
        : ViewLayer(LayerOrder::Indicators), m_camera(camera), m_source(source)
    {
    }
    void Paint(QPainter& painter, const ViewMap& map, const ExportOptions* saved) override;

private:
    const LiveCamera& m_camera;
    const LiveSource& m_source;
};
