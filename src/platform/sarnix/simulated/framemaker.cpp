/*
 * Turns the moving scene into one picture for each call of Take. Aim draws a field somewhat larger
 * than the sensor and keeps it while the view and orientation stay the same; the small movements
 * only shift the part that is read from it. MakeShot gathers exposure, gain and balance,
 * ReadSensor reads that part and applies the sensor's effects, and black level, tone and
 * development follow. Brightness and LampColor measure the light from the field, shot and flaws
 * that the last Take left, so they need a Take first.
 */
#include "platform/sarnix/simulated/framemaker.h"

#include "base/processor.h"
#include "image/pixels.h"
#include "platform/sarnix/referenceframe.h"
#include "platform/sarnix/simulated/blackbalance.h"
#include "platform/sarnix/simulated/effects.h"
#include "platform/sarnix/simulated/readouteffects.h"

#include <algorithm>
#include <cmath>
#include <numeric>

using enum CameraOptionCode;

namespace {

constexpr int kStageStep = 120; // the scene is drawn anew when the stage has gone so far

// From 0 up to 1 and back, again and again.
double BackAndForth(double phase)
{
    // The remainder lies between -1 and 1: a phase of 1.25 gives -0.75, so the way back has
    // reached 0.75.
    return std::abs(std::remainder(phase, 2));
}

// Outwards along a spiral whose turns overlap by a third, at an even speed, and back the same way.
QPointF StagePlace(const SimulatedModel& model, double seconds)
{
    constexpr double kPitch = 0.65 / (2 * M_PI), kLength = 20; // in sensor widths
    // The length of the spiral grows about with the square of the angle, hence the root. The 1
    // inside it keeps the speed finite at the centre, and the 1 taken off makes the angle start at
    // 0. The far end is at about 18.7, nearly three turns.
    const double angle = std::sqrt(2 * kLength * BackAndForth(seconds * model.stageSpeed / kLength) / kPitch + 1) - 1;
    const QSize sensor = model.info.resolutions.front();
    // Width and height scale separately, so the turns overlap by the same share in both
    // directions.
    return QPointF(sensor.width() * std::cos(angle), sensor.height() * std::sin(angle)) * kPitch * angle;
}

int FocusOffset(const SimulatedModel& model, double seconds)
{
    // One way lasts this long: the offset is -focusSweep at 0 seconds, +focusSweep at 6 and back
    // at 12.
    constexpr double kSweepSeconds = 6;
    return int(model.focusSweep * (2 * BackAndForth(seconds / kSweepSeconds) - 1));
}

} // namespace

// Keeps a reference to the model, which must therefore outlive the maker.
FrameMaker::FrameMaker(const SimulatedModel& model) : m_model(model), m_sensor(model.sensor) {}

QPointF FrameMaker::SceneOffset(double seconds, double exposure) const
{
    // An exposure of 0.1 seconds halves the shake. Each axis moves by at most drift plus shake,
    // which the margin in Aim allows for.
    const double shake = m_model.shake / (1 + 10 * exposure); // a long exposure takes the mean of it
    return {m_model.drift * std::sin(seconds / 7) + shake * (std::sin(seconds * 31) + std::sin(seconds * 17.3)) / 2,
            m_model.drift * std::sin(seconds / 11) + shake * (std::sin(seconds * 27) + std::sin(seconds * 13.9)) / 2};
}

// Where a part of what the camera reads, in pixels of its resolution, lies in the turned field.
QRect FrameMaker::PartOf(const QRect& region) const
{
    const auto place = [&](int start, double moved) {
        // From pixels of the resolution to those of the sensor, then to those of the field. With 2
        // sensor pixels to one, margin 40, a move of 6 and scale 4, a start of 100 gives 246 / 4,
        // cut to 61. The size is worked out without the move, so it stays the same from frame to
        // frame.
        return int((start * m_pixel + m_view.margin + moved) / m_view.scale);
    };
    return m_orientation.Turned(QRect(place(region.x(), m_offset.x()), place(region.y(), m_offset.y()),
                                      region.width() * m_pixel / m_view.scale,
                                      region.height() * m_pixel / m_view.scale),
                                m_view.FieldSize());
}

// Has to come before PartOf and MakeShot, which use the pixel size, view and offset that are set
// here.
void FrameMaker::Aim(const CameraSettings& settings, double seconds, QSize resolution)
{
    const QSize sensor = m_model.info.resolutions.front();
    m_pixel = sensor.width() / resolution.width();
    const int scale = m_pixel * settings[HardwareBin] * settings[DigitalBin];

    const QPointF stage = StagePlace(m_model, seconds);
    constexpr int kAimStep = 32; // the field is drawn anew for each
    // Rounded up to whole steps, so that a slowly turning mount doesn't change the view with each
    // frame: 70 pixels give a margin of 96.
    const int aimed = int(std::ceil(settings.optics.aim.manhattanLength() / kAimStep)) * kAimStep;
    // The field must reach beyond the sensor by all that the offset can add. The stage is rounded
    // to the nearest step, so at most half a step of it is left over.
    const int margin =
        int(m_model.drift + m_model.shake) + aimed + 2 * scale + (m_model.stageSpeed > 0 ? kStageStep / 2 : 0);
    const SceneView view{sensor,
                         margin,
                         scale,
                         int(settings[Focus]) + FocusOffset(m_model, seconds),
                         (stage / kStageStep).toPoint() * kStageStep,
                         settings.optics.zoom};
    const Orientation orientation{settings[FlipHorizontal] != 0, settings[FlipVertical] != 0, int(settings[Rotation])};
    // Drawing is skipped while nothing in the view has changed. Whatever influences the drawing
    // must therefore be part of the view or the orientation.
    if (m_turned.IsNull() || view != m_view || orientation != m_orientation) {
        m_turned = {}; // the new one takes its memory
        m_turned = m_model.draw(view);
        if (orientation != Orientation()) m_turned = Turn(m_turned, orientation);
        m_view = view;
        m_orientation = orientation;
    }
    // Only what the drawn field doesn't contain yet: a stage at 150 was drawn at 120, which leaves
    // 30.
    m_offset = SceneOffset(seconds, settings[ExposureTime] * 1e-6) + settings.optics.aim + stage - view.stage;
}

Shot FrameMaker::MakeShot(const CameraSettings& settings, CaptureFormat format) const
{
    const SimulatedOption* depths = m_model.Find(BitDepth);
    // A still of 48 bits gets the deepest reading the model has, whatever depth is set.
    const int depth = depths && format == CaptureFormat::Rgb48 ? depths->range.max : settings[BitDepth];
    return {.seconds = settings[ExposureTime] * 1e-6,
            .gain = settings.GainPercent(settings[Gain]) / 100.0,
            .balance = format == CaptureFormat::Raw ? ColorOfLight{1, 1, 1} : settings.BalanceGains(),
            .temperature = settings[SensorTemperature] / 10.0,
            .scale = m_view.scale,
            .summed = int(settings[HardwareBin]),
            .bitCount = m_model.info.monochrome                     ? depth
                        : depth > 8 && format != CaptureFormat::Raw ? 48
                                                                    : 3 * depth};
}

// Keeps one colour in each pixel, in the pattern RGGB.
template <class Sample> static PackedDib ApplyBayerFilter(const PackedDib& colors, int depth)
{
    PackedDib mosaic(colors.Width(), colors.Height(), depth);
    // A 48-bit picture for a depth of 12 loses 4 bits of each sample; a 36-bit one loses none.
    const int width = colors.Width(), down = colors.BitCount() / 3 - depth;
    const auto from = ReadRows<Sample>(colors);
    const auto to = EditRows<Sample>(mosaic);
    ForEachBand(colors.Height(), colors.Stride(), [&](int64_t first, int64_t last) {
        for (int64_t y = first; y < last; ++y) {
            // Samples lie as blue, green, red. In row 0 the pixels take the offsets 2, 1, 2, 1,
            // and in row 1 they take 1, 0, 1, 0.
            const Sample* colorsOfRow = from[y] + 1 - y % 2; // green and red, or blue and green
            Sample* row = to[y];
            for (int x = 0; x < width; ++x)
                row[x] = Sample(colorsOfRow[3 * x + 1 - x % 2] >> down);
        }
    });
    return mosaic;
}

static PackedDib SensorData(const PackedDib& read, int depth)
{
    if (read.BitCount() < 24) return read;
    return read.BitCount() == 24 ? ApplyBayerFilter<uint8_t>(read, depth) : ApplyBayerFilter<uint16_t>(read, depth);
}

template <class Sample>
WITH_AVX2_CLONE static void BalanceRow(const float (&gains)[3], float black, float white, Sample* __restrict row,
                                       int width)
{
    for (int x = 0; x < width; ++x)
        for (int c = 0; c < 3; ++c) {
            // Only what lies above black is multiplied: with black 10 and gain 2, a sample of 60
            // becomes 110, while 10 stays 10.
            const float value = (row[3 * x + c] - black) * gains[c] + black + 0.5f;
            row[3 * x + c] = Sample(int(std::min(std::max(value, 0.0f), white)));
        }
}

// The white balance of a picture that was read without it. The black level stays.
template <class Sample> static void Balance(PackedDib& image, const ColorOfLight& balance, double blackLevel)
{
    const float white = float(SampleMax(image.BitCount())), black = float(blackLevel) * white;
    const float gains[3]{float(balance[0]), float(balance[1]), float(balance[2])};
    const auto rows = EditRows<Sample>(image);
    ForEachBand(image.Height(), image.Stride(), [&](int64_t first, int64_t last) {
        for (int64_t y = first; y < last; ++y)
            BalanceRow(gains, black, white, &rows[y][0], image.Width());
    });
}

PackedDib FrameMaker::ReadSensor(const CameraSettings& settings, const QTransform& toSensor, bool isFrame)
{
    constexpr double kBlankLevel = 0.7; // of white, as whoever takes a flat field would set the lamp
    // A copy, so that covering or blanking the scene doesn't reach m_shot, by which Brightness
    // still judges the specimen.
    Shot shot = m_shot;
    if (settings.scene == CameraSettings::Scene::Covered) shot.light = 0;
    if (settings.scene == CameraSettings::Scene::Blank && shot.light > 0) {
        shot.blank = true;
        // Divides by the largest balance gain too, so that the strongest channel stays below white
        // instead of clipping. A light of 0, as behind a closed shutter, is left at 0.
        shot.light *= kBlankLevel / m_sensor.Brightest(shot) / std::ranges::max(shot.balance);
    }
    // Kept in a member because SampleLight dims its samples by the same flaws.
    m_flaws = SensorFlaws(m_part.size(), m_turned.Channels(), toSensor, m_model.info.resolutions.front());
    PackedDib image = m_sensor.Read(m_turned, m_part, shot, m_flaws);
    SensorReadout readout{toSensor, shot.balance, shot.black, shot.seconds};
    for (double& gain : readout.gains)
        gain *= shot.gain * shot.summed * shot.summed;
    if (settings[TailLight]) AddTailLightGlow(image, readout, shot.seconds);
    ApplyEffects(image, settings, EffectStage::Sensor);
    // Comes after the sensor's effects, so a device corrects the picture with their traces in it.
    if (settings.correct) settings.correct(image, readout, isFrame);
    return image;
}

PackedDib FrameMaker::Take(const CameraSettings& settings, double seconds, const StillRequest& still, PackedDib* raw)
{
    const bool isFrame = still.size < 0; // or as large as one
    const QSize resolution =
        isFrame ? m_model.info.resolutions[size_t(settings.resolution)] : m_model.info.stills[size_t(still.size)];
    Aim(settings, seconds, resolution);
    QRect read = isFrame && !settings.region.isEmpty() ? settings.region : QRect(QPoint(), resolution);
    if (settings[DigitalBin] > 1) { // gives even sizes
        // A region 1000 wide with digital binning 3 shrinks to 996, which gives 332 pixels.
        const int pair = 2 * settings[HardwareBin] * settings[DigitalBin];
        read.setSize({read.width() / pair * pair, read.height() / pair * pair});
    }
    m_part = PartOf(read);
    m_shot = MakeShot(settings, still.format);
    const ColorOfLight balance = m_shot.balance;
    // The sensor's own data must be free of the balance, so the picture is read without it and
    // balanced afterwards.
    if (raw) m_shot.balance = {1, 1, 1};
    ApplyEffects(m_shot, settings);
    PackedDib image = ReadSensor(
        settings, PictureToSensor(m_part.size(), resolution, read.topLeft(), m_view.scale / m_pixel, m_orientation),
        isFrame && still.format == CaptureFormat::Rgb24);
    // Raw stills end here, without black level or tone, and leave m_black as it was.
    if (still.format == CaptureFormat::Raw) return SensorData(image, settings[BitDepth]);
    if (raw) {
        *raw = SensorData(image, settings[BitDepth]);
        // Put back for Brightness, which multiplies by it.
        m_shot.balance = balance;
        if (image.BitCount() >= 24 && balance != ColorOfLight{1, 1, 1})
            (image.BitCount() == 24 ? Balance<uint8_t> : Balance<uint16_t>)(image, balance, m_shot.black);
    }
    const QRect dark = SeenPartOf(settings.MeasuredArea(CameraArea::BlackBalance));
    // Has to be measured before the black is subtracted, and within the picture, whose corner is
    // that of m_part.
    m_black = MeanColor(image, dark.translated(-m_part.topLeft()));
    SubtractBlack(image, settings);
    m_tone.Apply(image, settings);
    ApplyEffects(image, settings, EffectStage::Developed);
    return image;
}

// All that is seen, for an area that isn't.
QRect FrameMaker::SeenPartOf(const QRect& area) const
{
    const QRect wanted = area.isEmpty() ? QRect() : PartOf(area) & m_part;
    return wanted.isEmpty() ? m_part : wanted;
}

// The light at some places all over a part of the picture, in parts of the brightest that there is.
std::vector<ColorOfLight> FrameMaker::SampleLight(const QRect& area) const
{
    constexpr int kPlaces = 64; // in each direction
    const QRect part = SeenPartOf(area);
    std::vector<ColorOfLight> lights;
    for (int i = 0; i < kPlaces * kPlaces; ++i) {
        // The last column is at 63/64 of the width, so places stay inside the part. A part smaller
        // than the grid has some pixels counted more than once.
        const QPoint place(part.x() + part.width() * (i % kPlaces) / kPlaces,
                           part.y() + part.height() * (i / kPlaces) / kPlaces);
        const uint16_t* root = m_turned.At(place.x(), place.y());
        ColorOfLight& light = lights.emplace_back();
        for (size_t c = 0; c < 3; ++c)
            light[c] = std::pow(root[m_turned.Channels() == 3 ? c : 0] / 65535.0, 2) *
                       m_flaws.LightAt(place - m_part.topLeft());
    }
    return lights;
}

double FrameMaker::Brightness(const CameraSettings& settings) const
{
    const double brightest = m_sensor.Brightest(m_shot);
    std::vector<double> levels;
    for (const ColorOfLight& light : SampleLight(settings.MeasuredArea(CameraArea::AutoExposure))) {
        double sum = 0;
        // Clipped as the sensor would, so a place far beyond white counts no more than a white
        // one.
        for (size_t c = 0; c < 3; ++c)
            sum += std::min(1.0, light[c] * brightest * m_shot.balance[c]);
        levels.push_back(sum / 3);
    }
    if (const int percent = settings[AutoExposurePeak]) { // only these count, the brightest
        std::ranges::sort(levels, std::greater());
        // The 4096 places leave 40 even at 1 percent, so the mean below always has something to
        // divide by.
        levels.resize(levels.size() * size_t(percent) / 100);
    }
    return std::accumulate(levels.begin(), levels.end(), 0.0) / double(levels.size());
}

ColorOfLight FrameMaker::LampColor(const CameraSettings& settings) const
{
    const std::vector<ColorOfLight> lights = SampleLight(settings.MeasuredArea(CameraArea::WhiteBalance));
    const auto sum = [](const ColorOfLight& light) { return light[0] + light[1] + light[2]; };
    // Every place within 3 percent of the brightest counts, which evens out single samples. The
    // brightest itself always passes.
    const double bright = 0.97 * sum(*std::ranges::max_element(lights, {}, sum));
    ColorOfLight lamp{};
    for (const ColorOfLight& light : lights)
        for (size_t c = 0; c < 3; ++c)
            lamp[c] += sum(light) >= bright ? light[c] : 0;
    // A sum over however many places passed, so only the proportions of the colours mean
    // something. It is all 0 when the whole area is dark.
    return lamp;
}
