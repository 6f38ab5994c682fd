#pragma once

#include "base/frameworker.h"
#include "image/samplecounts.h"
#include "platform/trelm/taps.h"

// Counts the live frames for as long as it lives, on a thread of its own, so the picture is as fast as without.
class HistogramTap {
public:
    using Callback = std::function<void(const SampleCounts&)>; // on the counting thread

    HistogramTap(TapList& taps, bool asGray, Callback callback);

private:
    SampleCounts m_counts;
    FrameWorker m_worker;
    std::shared_ptr<TapHold> m_tap; // goes first
};
