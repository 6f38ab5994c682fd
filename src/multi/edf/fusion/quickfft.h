#pragma once

#include "multi/edf/fusion/plane.h"

#include <functional>

struct fftwf_plan_s;

// Strengthens the high frequencies of a channel: up to twice, at the highest. Made once for a size.
class EdfQuickFft {
public:
    explicit EdfQuickFft(QSize size);

    // fill(y, values) gives a row; take(y, values) gets it back, not rounded or held. Both run on all cores.
    void Boost(const std::function<void(int, float*)>& fill, const std::function<void(int, const float*)>& take);

private:
    using Plan = std::unique_ptr<fftwf_plan_s, void (*)(fftwf_plan_s*)>;
    Plan MakePlan(bool forward);

    // The filter is symmetric and the pictures are real, so half of the spectrum does, in the place of the picture.
    QSize m_size;
    Plane<float> m_filter, m_values;
    Plan m_forward, m_backward;
};
