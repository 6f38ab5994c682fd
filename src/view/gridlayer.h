#pragma once

#include "view/viewlayer.h"

class Profile;
class RulerUnit;

// The lines over an image that the view's GridMode asks for, in the colour and style of the preferences. The automatic
// ones follow the major ticks of the rulers; fine and coarse ones divide the image into squares whatever the zoom.
class GridLayer : public ViewLayer {
public:
    GridLayer(const CScopeView& view, const Profile& profile, const RulerUnit& unit);
    void Paint(QPainter& painter, const ViewMap& map, const ExportOptions*) override;
    bool HasSavedMarks() const override; // in captures, where the user wants it

private:
    double Distance() const; // of the lines, in image pixels
    const CScopeView& m_view;
    const Profile& m_profile;
    const RulerUnit& m_unit;
};
