#pragma once

// How many frames a camera buffers while the program is behind.
struct FrameBuffers {
    int frontEnd = 4;     // as they come from the sensor
    int backEnd = 3;      // processed, in cameras that have such a stage
    bool realTime = true; // late frames are dropped in favour of the newest
};

class IFrameBuffers {
public:
    virtual void put_Buffers(const FrameBuffers& buffers) = 0; // before Start

protected:
    ~IFrameBuffers() = default;
};
