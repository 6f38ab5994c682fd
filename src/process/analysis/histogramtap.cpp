#include "process/analysis/histogramtap.h"

namespace {
constexpr std::chrono::milliseconds kPause(50); // nobody reads more histograms than that allows
}

HistogramTap::HistogramTap(TapList& taps, bool asGray, Callback callback)
    : m_worker(
          [this, asGray, callback = std::move(callback)](const PackedDib& frame) {
              CountSamples(frame, m_counts, {.asGray = asGray, .oneCore = true});
              callback(m_counts);
          },
          kPause),
      m_tap(taps.Add(TapOrder::Analysis, TapPicture::Live, [this](CameraFrame& frame) { m_worker.Offer(frame.image); }))
{
}
