#include "image/quantize.h"

#include "base/processor.h"
#include "image/convert.h"
#include "image/dib.h"
#include "image/pixels.h"

#include <numeric>

namespace {

using Color = Bgr<uint8_t>;

// The constants of the published algorithm, for a sample factor of 10.
constexpr int kSampleFactor = 10;
constexpr int kCycles = 100;
constexpr int kColorShift = 4;  // colours are learnt with that many more bits
constexpr int kUnity = 1 << 16; // of frequencies and biases
constexpr int kBetaShift = 10, kGammaShift = 10;
constexpr int kInitialAlpha = 1024, kAlphaDecay = 30 + (kSampleFactor - 1) / 3;
constexpr int kRadiusShift = 6, kRadiusDecay = 30;
constexpr int kRadiusUnity = 256;

// A prime that doesn't divide the count, so that the samples spread over the whole image.
int SamplingStep(int64_t pixels)
{
    for (const int prime : {499, 491, 487})
        if (pixels % prime != 0) return prime;
    return 503;
}

// A self-organising map in one dimension, whose neurons become the palette. Their fields lie in arrays of their own, so
// that the contest is vectorised.
class QuantNetwork {
public:
    explicit QuantNetwork(int size) : m_size(size)
    {
        for (int i = 0; i < size; ++i) {
            m_blue[i] = m_green[i] = m_red[i] = (i << (8 + kColorShift)) / size;
            m_frequency[i] = kUnity / size;
        }
    }

    void Learn(const PackedDib& image, Progress& progress);
    void BuildIndex(std::span<RgbQuad> palette); // which it fills
    uint8_t FindColor(Color color) const;

private:
    int Contest(int blue, int green, int red);
    void Train(Color color, int alpha, int reach);

    struct Entry {
        int blue, green, red, index;
    };
    const int m_size;
    std::array<int, 256> m_blue{}, m_green{}, m_red{}, m_frequency{}, m_bias{};
    std::vector<Entry> m_byGreen;
    std::array<int, 256> m_greenIndex{}; // where in m_byGreen the search for a green begins
};

// The nearest neuron, with a bias for those that seldom win. Distance and index share one number, the first wins ties.
WITH_AVX2_CLONE int QuantNetwork::Contest(int blue, int green, int red)
{
    int nearest = INT_MAX, biased = INT_MAX;
    for (int i = 0, size = m_size; i < size; ++i) {
        const int distance = std::abs(m_blue[i] - blue) + std::abs(m_green[i] - green) + std::abs(m_red[i] - red);
        nearest = std::min(nearest, distance * 256 + i);
        biased = std::min(biased, (distance - (m_bias[i] >> (16 - kColorShift))) * 256 + i);
        const int decay = m_frequency[i] >> kBetaShift;
        m_frequency[i] -= decay;
        m_bias[i] += decay << kGammaShift;
    }
    m_frequency[nearest & 255] += kUnity >> kBetaShift;
    m_bias[nearest & 255] -= kUnity;
    return biased & 255;
}

// Moves the winner towards the colour, and its neighbours within the reach less and less.
void QuantNetwork::Train(Color color, int alpha, int reach)
{
    const int blue = color.blue << kColorShift, green = color.green << kColorShift, red = color.red << kColorShift;
    const int winner = Contest(blue, green, red);
    const auto move = [&](int i, int share) {
        constexpr int kWhole = kInitialAlpha * kRadiusUnity;
        m_blue[i] -= (m_blue[i] - blue) * share / kWhole;
        m_green[i] -= (m_green[i] - green) * share / kWhole;
        m_red[i] -= (m_red[i] - red) * share / kWhole;
    };
    move(winner, alpha * kRadiusUnity);
    for (int ring = 1; ring < reach; ++ring) {
        const int share = alpha * ((reach * reach - ring * ring) * kRadiusUnity / (reach * reach));
        if (winner + ring < m_size) move(winner + ring, share);
        if (winner - ring >= 0) move(winner - ring, share);
    }
}

void QuantNetwork::Learn(const PackedDib& image, Progress& progress)
{
    const auto rows = ReadRows<Color>(image);
    const int width = image.Width(), bottom = image.Height() - 1;
    const int64_t pixels = int64_t(width) * image.Height(), samples = pixels / kSampleFactor;
    const int64_t cycle = std::max<int64_t>(samples / kCycles, 1), step = SamplingStep(pixels);
    int alpha = kInitialAlpha, radius = m_size / 8 << kRadiusShift;
    for (int64_t done = 0, position = 0; done < samples; position = (position + step) % pixels) {
        Train(rows[bottom - position / width][position % width], alpha, radius >> kRadiusShift);
        if (++done % cycle != 0) continue;
        alpha -= alpha / kAlphaDecay;
        radius -= radius / kRadiusDecay;
        progress.ThrowIfCancelled();
        progress.Report(double(done), double(samples));
    }
}

void QuantNetwork::BuildIndex(std::span<RgbQuad> palette)
{
    const auto unbias = [](int value) { return uint8_t(std::min((value + 8) >> kColorShift, 255)); };
    for (int i = 0; i < m_size; ++i) {
        palette[i] = {unbias(m_blue[i]), unbias(m_green[i]), unbias(m_red[i])};
        m_byGreen.push_back({palette[i].blue, palette[i].green, palette[i].red, i});
    }
    // A selection sort: the order of equal greens decides between colours that are equally near.
    int previous = 0, start = 0;
    for (int i = 0; i < m_size; ++i) {
        std::swap(m_byGreen[i], *std::ranges::min_element(m_byGreen.begin() + i, m_byGreen.end(), {}, &Entry::green));
        const int green = m_byGreen[i].green;
        if (green == previous) continue;
        m_greenIndex[previous] = (start + i) / 2;
        std::fill(m_greenIndex.begin() + previous + 1, m_greenIndex.begin() + green, i);
        previous = green;
        start = i;
    }
    m_greenIndex[previous] = (start + m_size - 1) / 2;
    std::fill(m_greenIndex.begin() + previous + 1, m_greenIndex.end(), m_size - 1);
}

// Outwards from the entries of this green, until the difference in green alone is too large.
uint8_t QuantNetwork::FindColor(Color color) const
{
    int best = 1000, result = 0;
    const auto visit = [&](const Entry& entry, int greenDistance) {
        if (greenDistance >= best) return false;
        const int distance =
            std::abs(greenDistance) + std::abs(entry.blue - color.blue) + std::abs(entry.red - color.red);
        if (distance < best) std::tie(best, result) = std::pair(distance, entry.index);
        return true;
    };
    for (int up = m_greenIndex[color.green], down = up - 1; up < m_size || down >= 0;) {
        if (up < m_size) up = visit(m_byGreen[up], m_byGreen[up].green - color.green) ? up + 1 : m_size;
        if (down >= 0) down = visit(m_byGreen[down], color.green - m_byGreen[down].green) ? down - 1 : -1;
    }
    return uint8_t(result);
}

} // namespace

bool DibColorQuantize(PackedDib& image, int bits, Progress& progress)
{
    if (!IsPaletteOr24(image) || bits == image.BitCount() || (bits != 24 && PaletteEntries(bits) == 0)) return false;
    PackedDib colors = ExpandDibTo24(image);
    if (bits == 24 || (bits == 8 && HasOnlyGray(colors) && DibToGray(colors))) { // grey needs no other palette
        image = colors;
        return true;
    }
    PackedDib result = colors.NewLike(colors.Width(), colors.Height(), bits);
    QuantNetwork network(1 << bits);
    network.Learn(colors, progress);
    network.BuildIndex(result.EditPalette());
    WithPixelType(bits, [&]<class Pixel>(Pixel) {
        if constexpr (std::is_empty_v<Pixel> || sizeof(Pixel) == 1)
            ConvertPixels(colors.Width(), colors.Height(), ReadRows<Color>(colors), EditRows<Pixel>(result),
                          [&network](Color color) { return network.FindColor(color); });
    });
    image = std::move(result);
    return true;
}
