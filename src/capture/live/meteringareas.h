#pragma once

#include "platform/sarnix/camera.h"

#include <QObject>
#include <QRectF>

class LiveCamera;

inline constexpr CameraArea kCameraAreas[] = {CameraArea::AutoExposure, CameraArea::WhiteBalance,
                                              CameraArea::BlackBalance, CameraArea::Focus};

// The rectangles of the picture in which the live camera meters exposure, colours and focus, in pixels of the live
// picture. The camera keeps them. One that lies outside the region of interest is reset to the middle of that region.
class MeteringAreas : public QObject {
    Q_OBJECT
public:
    explicit MeteringAreas(LiveCamera& camera);

    bool HasArea(CameraArea area) const;
    QRectF GetLiveOverlayRect(CameraArea area) const;
    void SetArea(CameraArea area, const QRectF& shown);

    // An area is drawn over the live picture while the panel that it belongs to is open.
    void ShowArea(CameraArea area, bool on);
    bool IsAreaShown(CameraArea area) const;

signals:
    void Changed(); // an area, or which of them are shown

private:
    void UpdateCameraRoiOverlays();

    LiveCamera& m_camera;
    uint32_t m_shown = 0; // a bit for each CameraArea
};
