#pragma once

#include "base/imageinfo.h"
#include "capture/live/stills.h"
#include "image/display.h"
#include "view/imagesource.h"

// The live picture as a view shows it: always the newest frame. Frames that come faster than the screen is painted are
// never converted.
class LiveSource : public ImageSource {
    Q_OBJECT
public:
    explicit LiveSource(LiveCamera& camera);

    QSize Size() const override { return {m_shown.image.Width(), m_shown.image.Height()}; }
    double Scale() const override;
    void Paint(QPainter& painter, const ViewMap& map, const QRectF& clip) override;
    PackedDib Copy(CaptureInfo* info = nullptr) const override;
    bool TakeStill(const StillCallback& handOver) override;

    // Where a part of the shown picture lies in the next one: elsewhere after a change of the region or the like.
    QRect InNextPicture(const QRect& shown) const;

    // Holds the shown picture, while the camera and a recording go on. A change of the geometry ends that.
    void Freeze(bool on);
    bool IsFrozen() const { return m_frozen; }
    DisplayImage& Display() { return m_display; }

private:
    void OnFrameReady();
    void UpdateMetadata();
    void NotifyNewGeometry(const LiveGeometry& before, bool otherCamera);

    LiveCamera& m_camera;
    LiveImage m_shown;   // with the geometry that this frame was taken with
    CameraFrame m_frame; // the shown frame as captures get it
    DisplayImage m_display;
    unsigned m_shownFrames = 0;
    bool m_frozen = false;
    bool m_otherCamera = false; // another camera was opened since the shown frame
};
