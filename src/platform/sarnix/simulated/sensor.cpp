/*
 * Turns a field of light into the samples a sensor would give, with its noise, dark current and
 * flaws. What holds for a whole shot is put into tables once, each row is then read with these in
 * blocks, and hot pixels are added last, to the finished samples. The random state moves on with
 * every row, so one sensor can't be read by two threads at once.
 */
#include "platform/sarnix/simulated/sensor.h"

#include "base/processor.h"
#include "image/pixels.h"

#include <algorithm>
#include <cmath>
#include <random>

namespace {

constexpr size_t kNoise = 1 << 16;
// As a multiple of 3, it makes entry i of a table belong to the same colour in every block, so the
// tables need no other index.
constexpr int kSensorBlock = 96; // values handled at once: whole pixels and whole registers

// Lookup tables for the values of a row, with one entry for each value of a block.
struct ResponseTables {
    float light[kSensorBlock]; // for the root of the light
    float shotNoise[kSensorBlock];
    float readNoise[kSensorBlock];
    float dark[kSensorBlock];
    float pattern[kSensorBlock];
    float white;
};

// The flaws along one row.
struct RowFlaws {
    const float *shades, *offsets;
    float shade, offset;
};

// The dark current doubles every six degrees.
double DarkCurrentFactor(const Shot& shot)
{
    return std::exp2((shot.temperature - 25) / 6);
}

// The noise of light is the same everywhere on its root, so a single number serves for every brightness.
template <class Sample>
WITH_AVX2_CLONE void ReadRow(const ResponseTables& __restrict tables, const uint16_t* __restrict light,
                             const float* __restrict shotNoise, const float* __restrict readNoise, const RowFlaws flaws,
                             Sample* __restrict out, int count)
{
    const float* __restrict shades = flaws.shades, * __restrict offsets = flaws.offsets;
    for (int done = 0; done < count; done += kSensorBlock) {
        const int block = std::min(kSensorBlock, count - done);
        for (int i = 0; i < block; ++i) {
            const float shaded = float(light[done + i]) * shades[done + i] * flaws.shade;
            // Squaring the sum of a root a and noise of deviation s gives a deviation of about
            // 2as. For 10000 electrons and a gain of 0.01, a is 10 and s is 0.05: that gives 1,
            // which is 0.01 times the root of 10000.
            const float root = tables.light[i] * shaded + tables.shotNoise[i] * shotNoise[done + i];
            const float dark = tables.dark[i] + tables.pattern[i] * (offsets[done + i] + flaws.offset);
            const float value = root * root + dark + tables.readNoise[i] * readNoise[done + i];
            // The clamp has to come first, as converting a float beyond the range of int is
            // undefined.
            out[done + i] = Sample(int(std::min(std::max(value, 0.0f), tables.white)));
        }
    }
}

} // namespace

Sensor::Sensor(const SensorSpec& kind) : m_kind(kind), m_noise(kNoise)
{
    std::mt19937 random(7);
    std::normal_distribution<float> normal;
    std::ranges::generate(m_noise, [&] { return normal(random); });
}

double Sensor::Gain(const Shot& shot) const
{
    return shot.gain * shot.summed * shot.summed / m_kind.fullWell;
}

PackedDib Sensor::Read(const LightField& field, const QRect& part, const Shot& shot, const SensorFlaws& flaws)
{
    PackedDib image(part.width(), part.height(), shot.bitCount);
    ResponseTables tables;
    tables.white = float(SampleMax(shot.bitCount));
    const double darkElectrons = shot.seconds * m_kind.darkCurrent * DarkCurrentFactor(shot);
    const double readNoise = m_kind.readNoise * shot.noisiness;
    for (int i = 0; i < kSensorBlock; ++i) {
        const double balance = field.Channels() == 3 ? shot.balance[size_t(i % 3)] : 1;
        const double gain = Gain(shot) * balance * tables.white;
        // ReadRow squares this, so the light's samples count as roots: half of 65535 gives a
        // quarter of the brightest.
        tables.light[i] = float(std::sqrt(gain * m_kind.brightest * shot.light * shot.seconds) / 65535);
        // Halved because squaring doubles it. Scale by scale pixels are merged, which divides the
        // noise by scale relative to the signal.
        tables.shotNoise[i] = float(std::sqrt(gain) / 2 / shot.scale);
        // Variances add up, and that of the dark electrons equals their mean number.
        tables.readNoise[i] = float(gain * std::sqrt(readNoise * readNoise + darkElectrons) / shot.scale);
        // The added half makes the truncation in ReadRow round.
        tables.dark[i] = float(gain * (darkElectrons + m_kind.offset) + shot.black * tables.white) + 0.5f;
        tables.pattern[i] = float(gain * m_kind.readNoise);
    }

    const int count = part.width() * field.Channels();
    const auto somewhere = [&] {
        // The low bits of such a generator have short periods, so they are dropped. The remainder
        // keeps the row inside the noise, and needs count to be less than kNoise.
        m_random = m_random * 1664525u + 1013904223u;
        return m_noise.data() + (m_random >> 8) % (kNoise - size_t(count));
    };
    const std::vector<uint16_t> blank(shot.blank ? size_t(count) : 0, 65535);
    uint8_t* bits = image.EditBits();
    for (int y = 0; y < part.height(); ++y) {
        const uint16_t* light = shot.blank ? blank.data() : field.At(part.x(), part.y() + y);
        const RowFlaws rowFlaws{flaws.columns.shade.data(), flaws.columns.offset.data(), flaws.rows.shade[size_t(y)],
                                flaws.rows.offset[size_t(y)]};
        // The rows are stored bottom up: y = 0 is the last one in memory.
        uint8_t* row = bits + (part.height() - 1 - y) * image.Stride();
        const float *noise = somewhere(), *noise2 = somewhere();
        if (image.Kind() == PixelKind::Gray16 || image.Kind() == PixelKind::Bgr48)
            ReadRow(tables, light, noise, noise2, rowFlaws, reinterpret_cast<uint16_t*>(row), count);
        else
            ReadRow(tables, light, noise, noise2, rowFlaws, row, count);
    }
    AddHotPixels(image, shot, flaws);
    return image;
}

void Sensor::AddHotPixels(PackedDib& image, const Shot& shot, const SensorFlaws& flaws) const
{
    const int white = SampleMax(image.BitCount()), channels = image.BitCount() >= 24 ? 3 : 1;
    // The full well cancels out against the one in Gain. At gain 1, 25 degrees, one second and a
    // white of 255, a current of 0.01 adds 2.55.
    const double scale = Gain(shot) * m_kind.fullWell * shot.seconds * DarkCurrentFactor(shot) * white;
    const auto add = [&](auto rows) {
        for (const auto& [place, current] : flaws.hotPixels)
            for (int c = 0; c < channels; ++c) {
                auto& sample = rows[place.y()][place.x() * channels + c];
                sample = int(std::min<double>(white, sample + scale * current * shot.balance[size_t(c)] + 0.5));
            }
    };
    white > 255 ? add(EditRows<uint16_t>(image)) : add(EditRows<uint8_t>(image));
}
