#pragma once

#include "platform/sebrinox/livesession.h"

#include <memory>

// Live focus stacking: keeps the sharpest pixels that any frame has shown of each place. All frames are aligned to the
// first one, since a scene moves a little while the focus turns.
class LiveEdfSession : public LiveSession {
public:
    using LiveSession::LiveSession;
    virtual PackedDib sebrinox_edf_readdata() const = 0; // any thread; null before the first frame
};

// method: 0 takes the greatest contrast, 1 averages what is nearly as sharp, 2 decides by wider surroundings.
std::unique_ptr<LiveEdfSession> sebrinox_edf_new(int method, QSize frameSize);
