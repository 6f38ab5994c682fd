/*
 * Sharpens a tile by transforming it, multiplying its spectrum by a table and transforming it
 * back, all in the tile's own memory. The table and both plans are made once by the constructor
 * and only read afterwards, so threads can share them as long as each has its own tile.
 */
#include "multi/edf/fusion/quickfft.h"

#include "base/failure.h"

#include <cmath>
#include <fftw3.h>
#include <mutex>
#include <numbers>

namespace {
std::mutex plannerMutex; // of FFTW, only the running of a plan is safe on several threads

// 1 at the highest frequencies, about 0.48 at the lowest.
float FilterAt(int x, int y)
{
    constexpr float kRadiusOffset = 0.65f, kPi = std::numbers::pi_v<float>;
    // Rows y and 512 - y hold the same frequency, so fy falls from 1 to 0 at row 256 and its
    // square rises again after it.
    const float fx = 1 - float(x) * (2.f / kQuickTile), fy = 1 - float(y) * (2.f / kQuickTile);
    const float radius = std::clamp(std::sqrt(fx * fx + fy * fy) / 1.4142135f - kRadiusOffset, 0.f, 1.f);
    return radius > 0 ? std::sin(radius * kPi / 2 - kPi) + 1 : 1;
}

// With the factors that keep the mean brightness through both transforms.
Plane<float> edf_quick_filter_table()
{
    Plane<float> table({kQuickTile / 2 + 1, kQuickTile});
    // FFTW scales neither transform, so a round trip multiplies by 512 * 512. Dividing by the
    // lowest factor as well leaves the mean unchanged and lifts the highest frequencies to about
    // 2.1.
    const float divisor = FilterAt(0, 0) * kQuickTile * kQuickTile;
    for (int y = 0; y < kQuickTile; ++y)
        for (int x = 0; x < table.Width(); ++x)
            table[y][x] = FilterAt(x, y) / divisor;
    return table;
}

// They run in place, on any tile.
auto MakePlan(bool forward)
{
    // This tile serves the planning only. Later tiles must have the same layout and alignment,
    // which NewTile() gives them.
    Plane<float> tile = EdfQuickFft::NewTile();
    auto* spectrum = reinterpret_cast<fftwf_complex*>(tile[0]);
    const std::lock_guard lock(plannerMutex);
    const fftwf_plan plan = forward ? fftwf_plan_dft_r2c_2d(kQuickTile, kQuickTile, tile[0], spectrum, FFTW_ESTIMATE)
                                    : fftwf_plan_dft_c2r_2d(kQuickTile, kQuickTile, spectrum, tile[0], FFTW_ESTIMATE);
    if (!plan) throw Failure("ids_memory");
    const auto destroy = [](fftwf_plan done) {
        const std::lock_guard destroying(plannerMutex);
        fftwf_destroy_plan(done);
    };
    return std::unique_ptr<fftwf_plan_s, void (*)(fftwf_plan)>(plan, destroy);
}
} // namespace

EdfQuickFft::EdfQuickFft() : m_filter(edf_quick_filter_table()), m_forward(MakePlan(true)), m_backward(MakePlan(false))
{
}

void EdfQuickFft::Boost(Plane<float>& tile) const
{
    auto* spectrum = reinterpret_cast<fftwf_complex*>(tile[0]);
    fftwf_execute_dft_r2c(m_forward.get(), tile[0], spectrum);
    // 257 complex numbers fill a row of 514 floats exactly, so one index runs through spectrum and
    // table alike.
    for (int i = 0; i < m_filter.Width() * kQuickTile; ++i) {
        spectrum[i][0] *= m_filter[0][i];
        spectrum[i][1] *= m_filter[0][i];
    }
    fftwf_execute_dft_c2r(m_backward.get(), spectrum, tile[0]);
}
