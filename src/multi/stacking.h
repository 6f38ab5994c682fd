#pragma once

#include "base/jobs.h"
#include "base/packeddib.h"
#include "image/pixels.h"
#include "multi/sources.h"

#include <QTransform>
#include <vector>

// Averages the frames of a video into one picture with less noise.

// The sums of frames that were aligned to the first one. Near the rim each pixel is the mean of those that cover it.
class FrameStack {
public:
    FrameStack();
    ~FrameStack();

    void Add(const PackedDib& frame); // of any size and format; one that doesn't match the first is left out
    int Count() const { return m_count; }
    PackedDib CreateResultImage() const; // after the first frame: 24 bits, or 16 bits a sample for deeper frames

private:
    struct Sum {
        uint32_t blue = 0, green = 0, red = 0, frames = 0;
    };
    template <class Sample> static Bgr<Sample> Mean(const Sum& sum, int white);
    void AddCovered(const PackedDib& aligned, const QTransform& found);

    std::unique_ptr<class FrameMatcher> m_matcher;
    std::vector<Sum> m_sums; // for each pixel
    int m_count = 0;
};

// On a worker. Throws a Failure when the video can't be played, or has fewer than two frames that match.
SourceImage StackVideo(const QString& path, Progress& progress);
