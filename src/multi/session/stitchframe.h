#pragma once

#include "multi/session/sessionframe.h"
#include "platform/sebrinox/livestitch.h"

// Live stitching: the growing panorama, with the camera's frame in its place, outlined by how well it matches. The
// window follows that frame.
class CStitchFrame : public SessionFrame {
    Q_OBJECT
public:
    CStitchFrame(Shell& shell, LiveCamera& camera, int number);

    const StitchStatus& Status();
    QRect FrameRect(); // on the canvas

protected:
    void showEvent(QShowEvent*) override;

private:
    void OnSourceChanged(SourceChange change);
    void FollowFrame();

    const bool m_keepCentred;
    QPoint m_anchor; // of the frame when the view last scrolled
    StitchQuality m_quality = StitchQuality::None;
    bool m_wasShown = false;
};

QColor QualityColor(StitchQuality quality); // invalid for none
