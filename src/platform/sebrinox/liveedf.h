#pragma once

#include "platform/sebrinox/livesession.h"

#include <memory>

// Keeps of every place the sharpest that any frame has shown of it. The first frame gives the result its place; a
// scene that moves a little while the focus turns is brought back there.
class LiveEdfSession : public LiveSession {
public:
    using LiveSession::LiveSession;
    virtual PackedDib sebrinox_edf_readdata() const = 0; // any thread; null before the first frame
};

// method: 0 takes the greatest contrast, 1 averages what is nearly as sharp, 2 decides by wider surroundings.
std::unique_ptr<LiveEdfSession> sebrinox_edf_new(int method, QSize frameSize);
