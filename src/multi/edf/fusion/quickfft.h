#pragma once

#include "multi/edf/fusion/plane.h"

struct fftwf_plan_s;

inline constexpr int kQuickTile = 512; // pixels a side

// Strengthens the high frequencies of a channel: up to twice, at the highest. It does so tile by tile: one transform of
// a large picture would spend most of its time waiting for memory.
class EdfQuickFft {
public:
    EdfQuickFft();

    // The values of a tile. Its rows have room for two more, which the spectrum needs.
    static Plane<float> NewTile() { return Plane<float>({kQuickTile + 2, kQuickTile}); }

    void Boost(Plane<float>& tile) const; // neither rounds nor clips; safe on several threads at once

private:
    using Plan = std::unique_ptr<fftwf_plan_s, void (*)(fftwf_plan_s*)>;

    // The filter is symmetric and the pictures are real, so half of the spectrum is enough, computed in place.
    Plane<float> m_filter;
    Plan m_forward, m_backward;
};
