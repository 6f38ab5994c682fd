#pragma once

#include "base/profile.h"
#include "view/rectgrip.h"
#include "view/viewlayer.h"

// What the label shows besides the mean.
enum GrayLabel { GraySum = 1, GrayDeviation = 2 };
inline constexpr IntSetting kGrayLabelSetting{"Settings", "GreyCalibration", 0, 0, GraySum | GrayDeviation};

// Grey calibration: a rectangle on the image, which the mouse drags, and the grey values in it.
class GrayLayer : public ViewLayer {
public:
    GrayLayer(const CScopeView& view, const Profile& profile);

    void Paint(QPainter& painter, const ViewMap& map, const ExportOptions* saved) override;
    bool MousePress(const LayerMouse& mouse) override;
    bool MouseMove(const LayerMouse& mouse) override;
    bool MouseRelease(const LayerMouse& mouse) override;
    std::optional<QCursor> Cursor(const LayerMouse& mouse) override;
    void OnSourceChanged(SourceChange change) override;
    void Abort() override;

private:
    int GripOf(const LayerMouse& mouse) const;
    void PlaceRect(); // the middle third
    QString FormatGreyCalibrationLabel() const;

    const CScopeView& m_view;
    const Profile& m_profile;
    QRectF m_rect; // in image pixels
    RectDrag m_drag;
};
