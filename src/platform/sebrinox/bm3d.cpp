// Block matching and 3D filtering. Blocks that look alike are stacked; in the stack's spectrum their common content is
// a few large coefficients and the noise many small ones. The first step drops the small ones. The second matches again
// on that estimate and takes it as the pilot of a Wiener filter.
#include "base/processor.h"
#include "platform/sebrinox/cvimage.h"
#include "platform/sebrinox/filters.h"

#include <bit>
#include <cstring>
#include <numbers>

namespace {

using Plane = cv::Mat_<float>;

constexpr int kLanes = 8; // places that are compared at once; planes have that many spare columns on their right
constexpr float kHardThreshold = 2.7f; // in sigmas

struct Step {
    size_t maxBlocks;
    float maxDistance; // mean squared difference of blocks that count as alike
};
constexpr Step kThresholding{16, 2500}, kWiener{32, 400};

struct Match {
    float distance;
    cv::Point at;
    bool operator<(const Match& other) const { return distance < other.distance; }
};

// The sums of squared differences between a block and those at kLanes places side by side, for some rows of places.
WITH_AVX2_CLONE void Distances(const float* block, const float* first, size_t stride, int size, int rows, float* sums)
{
    using Lanes = float __attribute__((vector_size(kLanes * sizeof(float))));
    for (int row = 0; row < rows; ++row, first += stride, sums += kLanes) {
        Lanes even{}, odd{}, other;
        for (size_t y = 0; y < size_t(size); ++y)
            for (size_t at = y * stride, end = at + size_t(size); at < end; at += 2) {
                std::memcpy(&other, first + at, sizeof other);
                even += (other - block[at]) * (other - block[at]);
                std::memcpy(&other, first + at + 1, sizeof other);
                odd += (other - block[at + 1]) * (other - block[at + 1]);
            }
        even += odd;
        std::memcpy(sums, &even, sizeof even);
    }
}

// product = left * right, for matrices of the size.
template <int size> WITH_AVX2_CLONE void Multiply(const float* left, const float* right, float* __restrict product)
{
    typedef float Row __attribute__((vector_size(size * sizeof(float)))); // GCC drops the attribute from an alias here
    for (int y = 0; y < size; ++y) {
        Row sum{}, row;
        for (int k = 0; k < size; ++k) {
            std::memcpy(&row, right + k * size, sizeof row);
            sum += left[y * size + k] * row;
        }
        std::memcpy(product + y * size, &sum, sizeof sum);
    }
}

// The orthonormal Walsh-Hadamard transform through a stack of blocks. It is its own inverse.
WITH_AVX2_CLONE void Hadamard(float* stack, size_t area, size_t blocks)
{
    for (size_t half = area; half < blocks * area; half *= 2)
        for (size_t begin = 0; begin < blocks * area; begin += 2 * half)
            for (size_t i = begin; i < begin + half; ++i) {
                const float a = stack[i], b = stack[i + half];
                stack[i] = (a + b) * float(std::numbers::sqrt2 / 2);
                stack[i + half] = (a - b) * float(std::numbers::sqrt2 / 2);
            }
}

// Both shrink a spectrum, and tell how much of the noise is left in it.
WITH_AVX2_CLONE float Threshold(float* spectrum, size_t count, float sigma)
{
    int kept = 0;
    for (size_t i = 0; i < count; ++i) {
        const bool keep = std::abs(spectrum[i]) > kHardThreshold * sigma;
        spectrum[i] = keep ? spectrum[i] : 0;
        kept += keep;
    }
    return float(kept);
}

WITH_AVX2_CLONE float ShrinkByPilot(float* spectrum, float* __restrict pilot, size_t count, float sigma)
{
    for (size_t i = 0; i < count; ++i) {
        pilot[i] = pilot[i] * pilot[i] / (pilot[i] * pilot[i] + sigma * sigma);
        spectrum[i] *= pilot[i];
    }
    const cv::Mat gains(1, int(count), CV_32F, pilot);
    return float(gains.dot(gains));
}

// One tile with blocks of the size.
template <int size> class Denoiser {
public:
    Denoiser(const cv::Mat& tile, float sigma, int searchWindow)
        : m_places(std::max(1, tile.cols - size + 1), std::max(1, tile.rows - size + 1)), m_sigma(sigma),
          m_reach(searchWindow / 2)
    {
        cv::Mat padded;
        cv::copyMakeBorder(tile, padded, 0, std::max(0, size - tile.rows), 0, std::max(0, size - tile.cols) + kLanes,
                           cv::BORDER_REFLECT);
        padded.convertTo(m_noisy, CV_32F, 1, -kMiddle);
        static const auto kaiser = [] { // once: the Bessel function isn't safe on several threads
            std::array<double, size> weights{};
            for (int i = 0; i < size; ++i)
                weights[size_t(i)] = std::cyl_bessel_i(0, 2 * std::sqrt(1 - std::pow(2.0 * i / (size - 1) - 1, 2)));
            return weights;
        }();
        for (int k = 0; k < size; ++k)
            for (int i = 0; i < size; ++i) {
                m_dct[k * size + i] = m_dctTransposed[i * size + k] =
                    float(std::sqrt((k == 0 ? 1.0 : 2.0) / size) * std::cos(std::numbers::pi * (i + 0.5) * k / size));
                m_window[k * size + i] = float(kaiser[size_t(k)] * kaiser[size_t(i)]);
            }
    }

    cv::Mat Run()
    {
        const Plane pilot = Estimate(kThresholding, m_noisy, [&](float* spectrum) {
            return Threshold(spectrum, m_matches.size() * kArea, m_sigma);
        });
        std::vector<float> pilotSpectrum(kWiener.maxBlocks * kArea);
        cv::Mat result;
        Estimate(kWiener, pilot, [&](float* spectrum) {
            Transform(pilot, pilotSpectrum.data());
            return ShrinkByPilot(spectrum, pilotSpectrum.data(), m_matches.size() * kArea, m_sigma);
        }).convertTo(result, CV_8U, 1, kMiddle);
        return result;
    }

private:
    static constexpr size_t kArea = size * size;
    static constexpr int kStride = std::max(1, size * 3 / 8); // between the blocks for which others are looked for
    static constexpr double kMiddle = 128;
    using Block = std::array<float, kArea>;

    template <class Shrink> Plane Estimate(const Step& step, const Plane& matched, Shrink shrink)
    {
        Plane sums(m_noisy.size(), 0.f), weights(m_noisy.size(), 0.f);
        std::vector<float> spectrum(step.maxBlocks * kArea);
        const cv::Point last = cv::Point(m_places) - cv::Point(1, 1);
        for (int y = 0; y < last.y + kStride; y += kStride)
            for (int x = 0; x < last.x + kStride; x += kStride) {
                FindMatches(step, matched, {std::min(x, last.x), std::min(y, last.y)});
                Transform(m_noisy, spectrum.data());
                const float mean = spectrum[0]; // never shrunk, or flat areas would drift to the middle grey
                const float noise = shrink(spectrum.data());
                spectrum[0] = mean;
                Aggregate(spectrum.data(), 1 / std::max(1.f, noise), sums, weights);
            }
        return sums / cv::max(weights, 1e-20);
    }

    // The block itself and those most like it, a power of two in all.
    void FindMatches(const Step& step, const Plane& plane, cv::Point block)
    {
        const cv::Rect area =
            cv::Rect(block.x - m_reach, block.y - m_reach, 2 * m_reach + 1, 2 * m_reach + 1) & cv::Rect({}, m_places);
        m_matches.assign(1, {-1, block});
        m_distances.resize(size_t(area.height) * kLanes);
        float limit = step.maxDistance * kArea;
        for (int x = area.x; x < area.br().x; x += kLanes) {
            Distances(&plane(block), &plane(area.y, x), plane.step1(), size, area.height, m_distances.data());
            for (int i = 0; i < area.height * kLanes; ++i) {
                if (m_distances[size_t(i)] >= limit) continue;
                const Match match{m_distances[size_t(i)], {x + i % kLanes, area.y + i / kLanes}};
                if (match.at.x >= area.br().x || match.at == block) continue;
                if (m_matches.size() == step.maxBlocks) m_matches.pop_back();
                m_matches.push_back(match);
                for (auto at = m_matches.end() - 1; *at < at[-1]; --at)
                    std::swap(*at, at[-1]);
                if (m_matches.size() == step.maxBlocks) limit = m_matches.back().distance;
            }
        }
        m_matches.resize(std::bit_floor(m_matches.size()));
    }

    void Transform(const Plane& plane, float* spectrum) const
    {
        Block block, half;
        for (size_t i = 0; i < m_matches.size(); ++i) {
            for (int y = 0; y < size; ++y)
                std::copy_n(&plane(m_matches[i].at + cv::Point(0, y)), size, &block[size_t(y) * size]);
            Multiply<size>(m_dct.data(), block.data(), half.data());
            Multiply<size>(half.data(), m_dctTransposed.data(), spectrum + i * kArea);
        }
        Hadamard(spectrum, kArea, m_matches.size());
    }

    void Aggregate(float* spectrum, float weight, Plane& sums, Plane& weights) const
    {
        Hadamard(spectrum, kArea, m_matches.size());
        Block block, half;
        for (size_t i = 0; i < m_matches.size(); ++i) {
            Multiply<size>(m_dctTransposed.data(), spectrum + i * kArea, half.data());
            Multiply<size>(half.data(), m_dct.data(), block.data());
            for (int y = 0; y < size; ++y) {
                float* __restrict sum = &sums(m_matches[i].at + cv::Point(0, y));
                float* __restrict total = &weights(m_matches[i].at + cv::Point(0, y));
                for (size_t x = 0, at = size_t(y) * size; x < size; ++x, ++at) {
                    sum[x] += weight * m_window[at] * block[at];
                    total[x] += weight * m_window[at];
                }
            }
        }
    }

    const cv::Size m_places; // at which a block can begin
    const float m_sigma;
    const int m_reach;
    Plane m_noisy;
    Block m_dct, m_dctTransposed, m_window;
    std::vector<Match> m_matches;
    std::vector<float> m_distances;
};

template <int size = 2> cv::Mat Denoise(const cv::Mat& tile, int block, float sigma, int searchWindow)
{
    if constexpr (size < 32)
        if (block > size) return Denoise<2 * size>(tile, block, sigma, searchWindow);
    return Denoiser<size>(tile, sigma, searchWindow).Run();
}

} // namespace

PackedDib dulex_bm3d(const PackedDib& image, float strength, int block, int searchWindow, Progress& progress)
{
    const float sigma = strength < 2.5f ? 8 : strength < 3.5f ? 15 : 25;
    return FilterInTiles(image, block + searchWindow / 2, progress,
                         [=](const cv::Mat& tile) { return Denoise(tile, block, sigma, searchWindow); });
}
