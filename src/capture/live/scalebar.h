#pragma once

#include "view/ruler.h"
#include "view/viewlayer.h"

class Profile;
class RulerUnit;

// The length of a scale bar and its label.
struct ScaleBar {
    double pixels = 0;
    QString text;
};
ScaleBar ComputeLiveScaleBar(double pixelsPerUnit, const RulerUnit& unit, double sizeFactor);

// The scale bar of the live picture, where that has a calibration and the user wants one. Captures get it too.
class ScaleBarLayer : public ViewLayer {
public:
    ScaleBarLayer(const CScopeView& view, const Profile& profile, const RulerUnit& unit);
    void Paint(QPainter& painter, const ViewMap& map, const ExportOptions* saved) override;
    bool HasSavedMarks() const override;

private:
    const CScopeView& m_view;
    const Profile& m_profile;
    const RulerUnit& m_unit;
};
