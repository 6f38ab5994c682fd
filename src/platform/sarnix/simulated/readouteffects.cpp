/*
 * Puts the traces of the readout into a picture, or takes them out: uneven exposure of the rows,
 * spilling light, line noise, offsets, defects, glow and the blocks of a starved codec.
 * WithSamples hides the sample depth from the effects, and MapRows serves those that change a
 * whole row by one line. Each effect edits the picture in place and returns early when its setting
 * leaves nothing to do. The order among them is the caller's.
 */
#include "platform/sarnix/simulated/readouteffects.h"

#include "base/parallel.h"
#include "image/pixels.h"
#include "platform/sarnix/referenceframe.h"

#include <random>

using enum CameraOptionCode;

namespace {

// The samples of a picture, whatever its depth.
template <class Sample> struct Samples {
    PixelRows<Sample, uint8_t> rows;
    int height, channels, count, white; // count: in a row
};

template <class Use> void WithSamples(PackedDib& image, Use use)
{
    const int channels = image.BitCount() >= 24 ? 3 : 1, white = SampleMax(image.BitCount());
    const int height = image.Height(), count = image.Width() * channels;
    // A 12-bit picture has white at 4095 and so takes the wide samples. The callback is compiled
    // for both types and must work with either.
    if (white > 255)
        use(Samples<uint16_t>{EditRows<uint16_t>(image), height, channels, count, white});
    else
        use(Samples<uint8_t>{EditRows<uint8_t>(image), height, channels, count, white});
}

// Each sample from the threshold on becomes gain times as high, plus the offset. Both are parts of white.
struct Line {
    // The defaults leave a picture as it is. In 8 bits, gain 1.5 and offset 0.1 turn 100 into 176.
    double gain = 1, offset = 0, threshold = 0;
};

// lineAt is given the row's place, from 0 at the top to 1.
void MapRows(PackedDib& image, const std::function<Line(double)>& lineAt)
{
    WithSamples(image, [&](const auto samples) {
        const float white = float(samples.white);
        // The rows go from top to bottom on one thread, so a callback may keep state, as the noise
        // of ApplyCds does.
        for (int y = 0; y < samples.height; ++y) {
            const Line line = lineAt(double(y) / samples.height);
            const float gain = float(line.gain), offset = float(line.offset) * white + 0.5f;
            const float threshold = float(line.threshold) * white;
            for (auto& sample : std::span(samples.rows[y], size_t(samples.count))) {
                const float value = sample >= threshold ? sample * gain + offset : sample;
                sample = int(std::min(std::max(value, 0.0f), white));
            }
        }
    });
}

// A sample is hot when even its brightest neighbour is below that part of it, and dead when it is itself below that
// part of the darkest.
template <class Sample>
void CorrectRow(const Sample* above, const Sample* row, const Sample* below, Sample* __restrict out, int step,
                int count, int deadPercent, int hotPercent)
{
    // The first and last pixel have no neighbour on one side, so they are left as they are in the
    // output.
    for (int i = step; i < count - step; ++i) {
        const int low = std::min(std::min(above[i], below[i]), std::min(row[i - step], row[i + step]));
        const int high = std::max(std::max(above[i], below[i]), std::max(row[i - step], row[i + step]));
        const int value = row[i];
        // With both limits at 50, a 200 whose brightest neighbour is 90 becomes 90, and a 10 whose
        // darkest is 40 becomes 40. A limit of 0 never applies, as no sample is below 0.
        out[i] = Sample(high * 100 < value * hotPercent ? high : value * 100 < low * deadPercent ? low : value);
    }
}

// The bit rate that a codec needs for a picture without blocks, against the others. 0: it doesn't compress.
double RateNeeded(const CameraSettings& settings, OptionValue codec)
{
    constexpr std::pair<std::string_view, double> kRates[] = {{"H265", 0.5}, {"H264", 1}, {"MJPG", 3}};
    const SimulatedOption* codecs = settings.Model().Find(VideoCodec);
    if (!codecs) return 1;
    for (const auto& [name, rate] : kRates)
        if (name == codecs->choices[size_t(codec)].name) return rate;
    // A codec that isn't in the table counts as uncompressed. A model without the option got 1
    // above, so it counts as compressing.
    return 0;
}

} // namespace

void ApplyShutterMode(PackedDib& image, const CameraSettings& settings)
{
    constexpr double kReadMicroseconds = 2000;
    // Lower rows are exposed longer, by up to the time of the readout: at 10000 microseconds the
    // bottom comes out nearly 1.2 times as bright.
    const double longer = kReadMicroseconds / double(settings[ExposureTime]);
    if (settings[ShutterMode]) MapRows(image, [=](double place) { return Line{1 + longer * place}; });
}

void ApplyShutterEffect(PackedDib& image, const CameraSettings& settings)
{
    constexpr double kTravelMicroseconds = 1000, kVisible = 0.1;
    // The middle row loses nothing and the edges most: a quarter at 4000 microseconds. From 10000
    // on the loss is no more than kVisible, and the picture is left alone.
    const double lost = std::min(0.5, kTravelMicroseconds / double(settings[ExposureTime]));
    if (settings[AntiShutterEffect] || lost <= kVisible) return;
    MapRows(image, [=](double place) { return Line{1 - lost * std::abs(2 * place - 1)}; });
}

void ApplyBlooming(PackedDib& image, const CameraSettings& settings)
{
    // The highest setting stops the spilling altogether. The counters are bytes, so the range may
    // not span more than 255 rows.
    const auto reach = uint8_t(settings.Range(AntiBlooming)->max - settings[AntiBlooming]); // in rows
    if (reach == 0) return;
    WithSamples(image, [=](const auto samples) {
        std::vector<uint8_t> spills(size_t(samples.count)); // for each column, the rows that are still to fill
        uint8_t* __restrict spill = spills.data();
        for (int y = 0; y < samples.height; ++y) {
            auto* __restrict row = samples.rows[y];
            for (int i = 0; i < samples.count; ++i) {
                // Fullness is taken before the row is filled, so a filled sample doesn't start a
                // spill of its own. With a reach of 3, a full sample in row 10 whitens rows 11 to
                // 13.
                const bool isFull = row[i] == samples.white, fills = spill[i] > 0;
                row[i] = fills ? samples.white : row[i];
                spill[i] = isFull ? reach : spill[i] - fills;
            }
        }
    });
}

void ApplyHdrMerge(PackedDib& image, const CameraSettings& settings)
{
    // The default of HdrK stands for a gain of 1; with HdrB at 0 nothing changes then.
    const Line line{double(settings[HdrK]) / double(settings.Range(HdrK)->defaultValue), double(settings[HdrB]) / 65535,
                    double(settings[HdrThreshold]) / 4095};
    if (line.gain != 1 || line.offset != 0) MapRows(image, [=](double) { return line; });
}

void ApplyCds(PackedDib& image, const CameraSettings& settings)
{
    constexpr double kResetNoise = 0.03; // of white
    // The default setting or a higher one removes the noise entirely; at 0 the full 3 percent
    // remain.
    const double left = 1 - double(settings[Cds]) / double(settings.Range(Cds)->defaultValue);
    if (left <= 0) return;
    // Carries on from one picture to the next, so the stripes change. Being per thread, it needs
    // no lock.
    thread_local std::minstd_rand random;
    std::normal_distribution<double> noise(0, kResetNoise * left);
    MapRows(image, [&](double) { return Line{1, noise(random)}; });
}

void ApplyAdOffset(PackedDib& image, const CameraSettings& settings)
{
    const double offset = double(settings[AdOffset]) / 1023;
    if (offset != 0) MapRows(image, [=](double) { return Line{1, offset}; });
}

void AddDeadPixels(PackedDib& image, const CameraSettings& settings)
{
    constexpr int kDead = 40;
    if (settings[HardwareDefectCorrection]) return;
    WithSamples(image, [width = image.Width()](const auto samples) {
        // The fixed seed makes the same places come up in each picture, as defects of a sensor do.
        // They are thousandths of the sides, and so scale with its size.
        std::minstd_rand places(77);
        for (int i = 0; i < kDead; ++i) {
            auto* row = samples.rows[int(places() % 1000) * samples.height / 1000];
            // Divides before it multiplies by the channels, so that the offset falls on the start
            // of a pixel.
            std::fill_n(row + int(places() % 1000) * width / 1000 * samples.channels, samples.channels, 0);
        }
    });
}

void CorrectDefects(PackedDib& image, const CameraSettings& settings)
{
    const int dead = int(settings[DeadPixelThreshold]), hot = int(settings[HotPixelThreshold]);
    if (dead == 0 && hot == 0) return;
    // Neighbours are read from this copy, so that one corrected sample doesn't influence the next,
    // nor one band another.
    const PackedDib read = image;
    WithSamples(image, [&]<class Sample>(const Samples<Sample> samples) {
        const auto rows = ReadRows<Sample>(read);
        ForEachBand(samples.height - 2, samples.count, [&](int64_t first, int64_t last) {
            // The first and last row lack a neighbour and are left out, hence two rows fewer and
            // the shift by one.
            for (int64_t y = first + 1; y <= last; ++y)
                CorrectRow(rows[y - 1], rows[y], rows[y + 1], samples.rows[y], samples.channels, samples.count, dead,
                           hot);
        });
    });
}

void AddTailLightGlow(PackedDib& image, const SensorReadout& readout, double seconds)
{
    constexpr double kReach = 0.06, kWhitePerSecond = 0.004; // of the sensor's sides; in the corner itself
    // Empty when the picture doesn't reach the lit corner, and then the loops below don't run.
    const QRect lit = readout.toSensor.inverted().mapRect(QRectF(0, 0, kReach, kReach)).toAlignedRect() &
                      QRect(0, 0, image.Width(), image.Height());
    WithSamples(image, [&](const auto samples) {
        const double brightest = kWhitePerSecond * seconds * samples.white;
        // Less than one level even after the gains: in 8 bits at gain 1, that is any exposure
        // shorter than about a second.
        if (brightest * std::ranges::max(readout.gains) < 1) return;
        for (int y = lit.top(); y <= lit.bottom(); ++y)
            for (int x = lit.left(); x <= lit.right(); ++x) {
                const QPointF place = readout.toSensor.map(QPointF(x + 0.5, y + 0.5));
                // Falls off evenly with the distance from the corner. After 10 seconds in 8 bits
                // it is 10.2 levels there, and half of that at half the reach.
                const double glow = brightest * std::max(0.0, 1 - std::hypot(place.x(), place.y()) / kReach);
                for (int c = 0; c < samples.channels; ++c) {
                    auto& sample = samples.rows[y][x * samples.channels + c];
                    sample = int(std::min<double>(samples.white, sample + glow * readout.gains[size_t(c)] + 0.5));
                }
            }
    });
}

bool IsUncompressed(const CameraSettings& settings)
{
    return RateNeeded(settings, settings[VideoCodec]) == 0;
}

// The default rate is just enough for the camera's first codec.
void ApplyBitRate(PackedDib& image, const CameraSettings& settings)
{
    const double needed = double(settings.Range(BitRate)->defaultValue) * RateNeeded(settings, settings[VideoCodec]) /
                          RateNeeded(settings, 0);
    const double starved = needed / double(settings[BitRate]);
    // A quarter of the needed rate gives blocks of 2 by 2, as each then stands for four pixels. An
    // uncompressed codec needs 0, so it gets no blocks.
    const int block = int(std::ceil(std::sqrt(starved)));
    if (block <= 1) return;
    WithSamples(image, [=, width = image.Width()](const auto samples) {
        const int channels = samples.channels;
        for (int y = 0; y < samples.height; ++y) {
            auto* row = samples.rows[y];
            // Copies the row above, which is finished by now; in a block's first row each pixel
            // copies its left neighbour. Going down and to the right, this spreads the block's top
            // left pixel over all of it.
            if (y % block)
                std::copy_n(samples.rows[y - 1], samples.count, row);
            else
                for (int x = 0; x < width; ++x)
                    if (x % block) std::copy_n(row + (x - 1) * channels, channels, row + x * channels);
        }
    });
}
