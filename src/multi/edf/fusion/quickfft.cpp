#include "multi/edf/fusion/quickfft.h"

#include "base/failure.h"

#include <cmath>
#include <fftw3.h>
#include <mutex>
#include <numbers>
#include <thread>

namespace {
std::mutex plannerMutex; // of FFTW, only the running of a plan is safe on several threads

// FFTW's loops run on the program's threads.
void StartFftw()
{
    fftwf_init_threads();
    fftwf_plan_with_nthreads(int(std::max(1u, std::thread::hardware_concurrency())));
    fftwf_threads_set_callback(
        [](void* (*work)(char*), char* items, size_t itemSize, int count, void*) {
            ForEachBand(count, 1 << 20, [=](int64_t first, int64_t last) {
                for (int64_t index = first; index < last; ++index)
                    work(items + itemSize * index);
            });
        },
        nullptr);
}

// 1 at the highest frequencies, about 0.48 at the lowest.
float FilterAt(int x, int y, QSize size)
{
    constexpr float kRadiusOffset = 0.65f, kPi = std::numbers::pi_v<float>;
    const float fx = 1 - float(x) * (2 / float(size.width())), fy = 1 - float(y) * (2 / float(size.height()));
    const float radius = std::clamp(std::sqrt(fx * fx + fy * fy) / 1.4142135f - kRadiusOffset, 0.f, 1.f);
    return radius > 0 ? std::sin(radius * kPi / 2 - kPi) + 1 : 1;
}

// With the factors that keep the mean brightness through both transforms.
Plane<float> edf_quick_filter_table(QSize size)
{
    Plane<float> table({size.width() / 2 + 1, size.height()});
    const float divisor = FilterAt(0, 0, size) * float(size.width()) * float(size.height());
    table.ForEachRow([&](int y) {
        for (int x = 0; x < table.Width(); ++x)
            table[y][x] = FilterAt(x, y, size) / divisor;
    });
    return table;
}
} // namespace

EdfQuickFft::EdfQuickFft(QSize size)
    : m_size(size), m_filter(edf_quick_filter_table(size)), m_values({2 * m_filter.Width(), size.height()}),
      m_forward(MakePlan(true)), m_backward(MakePlan(false))
{
}

EdfQuickFft::Plan EdfQuickFft::MakePlan(bool forward)
{
    const std::lock_guard lock(plannerMutex);
    static std::once_flag started;
    std::call_once(started, StartFftw);
    float* values = m_values[0];
    auto* spectrum = reinterpret_cast<fftwf_complex*>(values);
    const fftwf_plan plan =
        forward ? fftwf_plan_dft_r2c_2d(m_size.height(), m_size.width(), values, spectrum, FFTW_ESTIMATE)
                : fftwf_plan_dft_c2r_2d(m_size.height(), m_size.width(), spectrum, values, FFTW_ESTIMATE);
    if (!plan) throw Failure("ids_memory");
    return {plan, [](fftwf_plan done) {
                const std::lock_guard destroying(plannerMutex);
                fftwf_destroy_plan(done);
            }};
}

void EdfQuickFft::Boost(const std::function<void(int, float*)>& fill,
                        const std::function<void(int, const float*)>& take)
{
    m_values.ForEachRow([&](int y) { fill(y, m_values[y]); });
    fftwf_execute(m_forward.get());
    m_values.ForEachRow([&](int y) {
        float* spectrum = m_values[y];
        const float* filter = m_filter[y];
        for (int x = 0; x < m_filter.Width(); ++x) {
            spectrum[2 * x] *= filter[x];
            spectrum[2 * x + 1] *= filter[x];
        }
    });
    fftwf_execute(m_backward.get());
    m_values.ForEachRow([&](int y) { take(y, m_values[y]); });
}
