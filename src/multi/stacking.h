#pragma once

#include "base/jobs.h"
#include "base/packeddib.h"

#include <vector>

// Averages the frames of a video into one picture with less noise.

// The sums of frames that were aligned to the first one.
class FrameStack {
public:
    FrameStack();
    ~FrameStack();

    void Add(const PackedDib& frame); // of any size and format; one that doesn't match the first is left out
    int Count() const { return m_count; }
    PackedDib CreateResultImage() const; // 24 bits; after the first frame

private:
    std::unique_ptr<class FrameMatcher> m_matcher;
    std::vector<uint32_t> m_sums; // for each byte of a frame
    int m_count = 0;
};

// On a worker. Throws a Failure when the video can't be played, or has fewer than two frames that match.
PackedDib StackVideo(const QString& path, Progress& progress);
