/*
 * Moves a simulated focus motor over time and tells the renderer, through the settings of each
 * frame, how far the picture is from sharp. The classes build on each other: a plain motor follows
 * the option Focus, one with autofocus sets that option itself while it searches, and two kinds of
 * lens add zoom or an aperture. Advance does the moving and BeforeFrame translates the position
 * for the frame. The state is shared with the calls of ILens, which therefore go through Edit to
 * get the camera's lock.
 */
#include "platform/sarnix/lens.h"
#include "platform/sarnix/simulated/simulateddevice.h"

#include <algorithm>
#include <cmath>

using enum CameraOptionCode;

namespace {

constexpr int kSharp = 500;                              // the focus at which the scenes are drawn sharp
constexpr int kDepthOfField = 15;                        // in steps of the focus
constexpr double kMotorSpeed = 1000, kSearchSpeed = 400; // steps a second

double Approach(double from, double to, double distance)
{
    // Stops exactly at the goal instead of overshooting. The distance must not be negative, as the
    // bounds of the clamp would then be swapped.
    return from + std::clamp(to - from, -distance, distance);
}

// The option Focus says where the motor is to go. Frames show where it is.
class FocusMotor : public SimulatedDevice {
public:
    void Advance(CameraSettings& settings, double seconds) override
    {
        m_position = Approach(m_position, double(settings[Focus]), kMotorSpeed * seconds);
    }
    // The scene is drawn sharp at 500, so the shift is taken off: with a shift of 60, a motor at
    // 560 gives 500.
    void BeforeFrame(CameraSettings& settings) override { settings.Put(Focus, std::lround(m_position) - Shift()); }

protected:
    virtual int Shift() const { return 0; } // of the position at which the picture is sharp
    double m_position = kSharp;
};

// A motor that finds the focus by itself. To calibrate, it runs to its end stop and back to its default.
class AutoFocusMotor : public FocusMotor {
public:
    void Advance(CameraSettings& settings, double seconds) override
    {
        // The search goes first, as it writes its position to Focus. The motor then finds its goal
        // where it already is, and doesn't pull back to an older value.
        if (m_mode != LensAfMode::Manual) Search(settings, seconds);
        FocusMotor::Advance(settings, seconds);
        settings.Put(FocusValue, Status(settings));
    }

protected:
    enum class Sharpness { Focused, Focusing, Defocused, TooClose, TooFar };

    virtual int Reachable(int position) const { return position; }
    virtual int StatusCode(Sharpness sharpness) const
    {
        // In the order of Sharpness.
        constexpr int kCodes[] = {1, 2, 3, 5, 4};
        return kCodes[int(sharpness)];
    }
    void SetMode(LensAfMode mode)
    {
        m_mode = mode;
        // A calibration has to begin with the run to the end stop, even if an earlier one got
        // there.
        m_foundEndStop = false;
    }
    LensAfMode m_mode = LensAfMode::Manual;

private:
    // The specimen is thick: each cell of the grid has most of its detail in another depth.
    int Best(const CameraSettings& settings) const
    {
        const auto cells = settings.Range(FocusCell);
        // Three cells past the default one, the best focus is 15 steps farther.
        return kSharp + Shift() + (cells ? 5 * int(settings[FocusCell] - cells->defaultValue) : 0);
    }

    void Search(CameraSettings& settings, double seconds)
    {
        const OptionRange range = *settings.Range(Focus);
        const bool calibrates = m_mode == LensAfMode::Calibrate;
        // A calibration has two legs, first to the minimum and then to the default. The other
        // modes go to the best position that the lens may reach.
        const double goal = !calibrates ? Reachable(Best(settings)) : m_foundEndStop ? range.defaultValue : range.min;
        m_position = Approach(m_position, goal, (calibrates ? kMotorSpeed : kSearchSpeed) * seconds);
        settings.Put(Focus, std::lround(m_position));
        // Auto never ends by itself, so that it follows when the best position moves.
        if (std::abs(m_position - goal) >= 0.5 || m_mode == LensAfMode::Auto) return;
        // Once ends on arrival. A calibration arrives twice: the first time the exchange gives
        // false and the mode stays, the second time it gives true.
        if (!calibrates || std::exchange(m_foundEndStop, true)) m_mode = LensAfMode::Manual;
    }

    int Status(const CameraSettings& settings) const
    {
        const int best = Best(settings), position = int(std::lround(m_position));
        if (std::abs(position - best) <= kDepthOfField) return StatusCode(Sharpness::Focused);
        // The motor is as near as it may go, yet not in focus: the limits of Reachable are in the
        // way.
        if (position == Reachable(best)) return StatusCode(best < position ? Sharpness::TooClose : Sharpness::TooFar);
        return StatusCode(m_mode == LensAfMode::Manual ? Sharpness::Defocused : Sharpness::Focusing);
    }

    bool m_foundEndStop = false;
};

// Is set through the option FocusMode. With a zoom, the focus moves as it magnifies, and the lens goes after it.
class AutoFocusLens : public AutoFocusMotor {
public:
    void OnChanged(CameraSettings& settings, const CameraSettings& before) override
    {
        // FocusMode is an index into kModes and must be from 0 to 3.
        if (const LensAfMode mode = kModes[settings[FocusMode]]; mode != m_mode) {
            SetMode(mode);
            if (const auto zoom = settings.Range(ZoomFactor); zoom && mode == LensAfMode::Calibrate)
                settings.Put(ZoomFactor, zoom->defaultValue);
        } else if (settings[ZoomFactor] != before[ZoomFactor]) {
            // The zoom shifts the best focus, so a lens in manual mode starts to search as well.
            SetMode(LensAfMode::Auto);
        }
        ShowMode(settings);
        if (const auto distance = settings.Range(FocusDistance))
            settings.Put(FocusDistance, distance->min + (distance->max - distance->min) * settings[Focus] /
                                                            settings.Range(Focus)->max);
    }
    void Advance(CameraSettings& settings, double seconds) override
    {
        constexpr double kZoomSpeed = 20; // tenths a second
        // Before the search, so that it already aims at the focus shifted by this step of the
        // zoom.
        if (settings.Range(ZoomFactor)) m_zoom = Approach(m_zoom, double(settings[ZoomFactor]), kZoomSpeed * seconds);
        AutoFocusMotor::Advance(settings, seconds);
        ShowMode(settings);
    }
    void BeforeFrame(CameraSettings& settings) override
    {
        AutoFocusMotor::BeforeFrame(settings);
        settings.optics.zoom = m_zoom / 10;
    }

private:
    static constexpr LensAfMode kModes[] = {LensAfMode::Manual, LensAfMode::Auto, LensAfMode::Once,
                                            LensAfMode::Calibrate};
    void ShowMode(CameraSettings& settings) const
    {
        // The mode also changes without the option, as when a search ends. Were FocusMode left at
        // the old value, the next OnChanged would take it for a new request and search again.
        settings.Put(FocusMode, std::ranges::find(kModes, m_mode) - kModes);
    }
    // The zoom is in tenths: at 20, twice the size, the focus lies 60 steps farther.
    int Shift() const override { return int(6 * (m_zoom - 10)); }
    double m_zoom = 10;
};

// A photographic lens with an aperture. Its focus reaches from 10 to 90 centimetres.
class ReportingLens : public AutoFocusMotor, public ILens {
public:
    explicit ReportingLens(SimulatorHost& camera) : m_camera(camera) {}

    LensStatus get_LensStatus() override
    {
        LensStatus status{.name = QStringLiteral("Simulated 50mm f/2"),
                          .focalLength = 50,
                          .fNumbers = FNumbersBetween(kWidest, kNarrowest)};
        m_camera.Edit([&](CameraSettings& settings) {
            status.focusMax = int(settings.Range(Focus)->max);
            // Where the motor is, not where the option Focus sends it.
            status.focus = int(std::lround(m_position));
            status.fNumber = m_fNumber;
        });
        return status;
    }
    LensAfMode get_LensAfMode() override
    {
        LensAfMode mode{};
        m_camera.Edit([&](CameraSettings&) { mode = m_mode; });
        return mode;
    }
    void put_LensAfMode(LensAfMode mode, const WorkingDistance& distance) override
    {
        m_camera.Edit([&](CameraSettings&) {
            // Also restarts a calibration that is under way, as the mode is set even when it is
            // the same.
            SetMode(mode);
            m_distance = distance;
        });
    }
    // Takes effect in manual mode; in the others, the search overwrites Focus before the motor
    // reads it.
    void put_LensFocus(int position) override { m_camera.put_Option(Focus, position); }
    void put_LensFNumber(int index) override
    {
        m_camera.Edit([&](CameraSettings&) { m_fNumber = std::clamp(index, 0, kNarrowest - kWidest - 1); });
    }

    void Advance(CameraSettings& settings, double seconds) override
    {
        constexpr double kIrisSpeed = 30; // thirds of a stop in a second
        // The iris lags behind the chosen index, so the brightness changes gradually, by up to 3
        // thirds in a tenth of a second.
        m_iris = Approach(m_iris, m_fNumber, kIrisSpeed * seconds);
        AutoFocusMotor::Advance(settings, seconds);
    }
    void BeforeFrame(CameraSettings& settings) override
    {
        // Three indices are one stop: index 6 leaves the light as it is, 9 halves it and 0 gives
        // four times as much.
        const double light = std::exp2((kUsual - m_iris) / 3);
        settings.optics.transmission *= light;
        // Blur grows with the diameter of the aperture, the root of its light. At index 12 that is
        // a half, so a motor at 600 is drawn as if at 550. This replaces what the base class would
        // put.
        settings.Put(Focus, kSharp + std::lround((m_position - kSharp) * std::sqrt(light))); // and the depth of field
    }

private:
    static constexpr int kWidest = 4, kNarrowest = 25, kUsual = 6;

    int Reachable(int position) const override
    {
        // 10 centimetres are position 0, 50 are 500 and 90 are 1000.
        const auto at = [](int centimetres) { return std::clamp(centimetres - 10, 0, 80) * 25 / 2; };
        // With a near limit of 60 centimetres, the best position 500 becomes 625, and Status then
        // reports TooClose.
        return m_distance.limited ? std::max(at(m_distance.near), std::min(position, at(m_distance.far))) : position;
    }
    int StatusCode(Sharpness sharpness) const override
    {
        constexpr int kCodes[] = {1, 5, 2, 3, 4};
        const bool isNetwork = KindOf(m_camera.Model().type) == CameraKind::Network;
        return isNetwork ? AutoFocusMotor::StatusCode(sharpness) : kCodes[int(sharpness)];
    }

    SimulatorHost& m_camera;
    WorkingDistance m_distance;
    int m_fNumber = kUsual;
    double m_iris = kUsual;
};

} // namespace

std::unique_ptr<SimulatedDevice> MakeFocusDrive(SimulatorHost& camera, const SimulatedModel& model)
{
    // The order matters: a model with a reporting lens gets that one even if it has FocusMode too.
    if (model.info.Has(CameraFlag::ReportingLens)) return std::make_unique<ReportingLens>(camera);
    if (model.Find(FocusMode)) return std::make_unique<AutoFocusLens>();
    return model.info.Has(CameraFlag::FocusMotor) ? std::make_unique<FocusMotor>() : nullptr;
}
