#pragma once

#include "platform/sebrinox/livecanvas.h"
#include "platform/sebrinox/livesession.h"

#include <memory>

enum class StitchQuality {
    None,
    Good,
    Weak,    // placed, but the match is near the threshold
    Lost,    // the frame matches nothing: the user has to return to what is there
    Blurred, // placed, but not painted: the stage moves too fast, or the focus is off
};

// Places count in pixels from the corner of the first frame, y from the top, and stay when the canvas grows.
struct StitchStatus {
    QRect canvas;
    QPoint frame; // the corner of the last frame that was placed
    StitchQuality quality = StitchQuality::None;
    double percentage = -1; // how well that frame matched
    int version = 0;        // rises whenever the content changes
    bool expanding = false; // the canvas has just grown
};

struct LiveStitchOptions {
    StitchBackground background = StitchBackground::Chequer;
    int precision = 2; // 0..4: the size at which frames are matched
    int threshold = 2; // 0..4: how well they must match
};

// Joins the frames of a moving stage. Any thread may read it while frames come.
class LiveStitchSession : public LiveSession {
public:
    using LiveSession::LiveSession;
    virtual StitchStatus Status() const = 0;
    virtual PackedDib sebrinox_stitch_readdata(const QRect& region, QSize size) const = 0;

    // The whole canvas or, cropped, the rectangle around what was painted. Null before the first frame. Chequers, which
    // only tell on the screen what is still missing, become black.
    virtual PackedDib Panorama(bool autoCrop) = 0;
};

std::unique_ptr<LiveStitchSession> sebrinox_stitch_newV3(QSize frameSize, const LiveStitchOptions& options);
