#pragma once

#include "platform/sebrinox/livesession.h"

#include <memory>

// Live focus stacking: keeps the sharpest pixels that any frame has shown of each place. All frames are aligned to the
// first one, since a scene moves a little while the focus turns.
class LiveEdfSession : public LiveSession {
public:
    using LiveSession::LiveSession;

    // Both from any thread.
    virtual PackedDib sebrinox_edf_readdata() const = 0; // null before the first frame
    virtual bool LeavesOut() const = 0; // the last frame didn't fit: it showed another place, or was overexposed
};

// method: 0 takes the greatest contrast, 1 averages what is nearly as sharp, 2 decides by wider surroundings.
std::unique_ptr<LiveEdfSession> sebrinox_edf_new(int method, QSize frameSize);
