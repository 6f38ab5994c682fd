/*
 * Simulates what is wired to a camera: trigger inputs and lamps, a sequence of exposures, a serial
 * port and the guide port of a mount. For the lines, Advance turns pulses into due times,
 * TakeTriggers hands out the frames once they are due, and BeforeFrame adds the light of the
 * lamps. The sequencer picks its step in BeforeFrame and moves on in OnTriggeredFrame. Lines and
 * serial port guard their state with a mutex of their own, while sequencer and guide port use the
 * camera's lock through Edit.
 */
#include "base/failure.h"
#include "platform/sarnix/iolines.h"
#include "platform/sarnix/simulated/simulateddevice.h"

#include <cerrno>
#include <cmath>
#include <deque>
#include <mutex>

using enum CameraOptionCode;

namespace {

constexpr int kExternalTrigger = 2; // of TriggerMode

// Line 0 is an isolated input, line 1 an isolated output, the others can be either. A pulse generator feeds all inputs,
// and a lamp hangs on each output.
class IoLines : public SimulatedDevice, public IIoLines {
public:
    explicit IoLines(const CameraModelInfo& model)
        : m_count(model.ioLines), m_height(model.resolutions.front().height())
    {
        // Capabilities are bits: 1 for input, 2 for output, 3 for both.
        for (int line = 0; line < m_count; ++line)
            m_values[{line, IoSetting::Capabilities}] = line == 0 ? 1 : line == 1 ? 2 : 3;
        m_values[{1, IoSetting::Direction}] = 1;
        for (const IoSetting setting :
             {IoSetting::FramesPerTrigger, IoSetting::CounterValue, IoSetting::StrobeDelayMode})
            m_values[{0, setting}] = 1;
    }

    std::optional<int> get_Io(int line, IoSetting setting) override
    {
        const std::lock_guard lock(m_mutex);
        // A setting that was never written reads as 0; a line that doesn't exist gives nothing.
        return line >= 0 && line < m_count ? std::optional(Value(setting, line)) : std::nullopt;
    }
    void put_Io(int line, IoSetting setting, int value) override
    {
        const bool isFixed = setting == IoSetting::Capabilities || (setting == IoSetting::Direction && line < 2);
        if (line < 0 || line >= m_count || value < 0 || isFixed) throw SystemFailure(EINVAL);
        const std::lock_guard lock(m_mutex);
        m_values[KeyOf(setting, line)] = value;
    }
    void ResetCounter() override
    {
        const std::lock_guard lock(m_mutex);
        m_counted = 0;
    }

    void Advance(CameraSettings& settings, double seconds) override
    {
        const std::lock_guard lock(m_mutex);
        m_time += seconds;
        if (settings[TriggerMode] != kExternalTrigger) {
            // Triggers still waiting are dropped when the mode is left, and the first pulse comes
            // a full period after it is entered again.
            m_due.clear();
            m_nextPulse = m_time + kPulsePeriod;
            return;
        }
        const bool hasPulse = m_time >= m_nextPulse;
        // At most one pulse for each call. After a long gap the missed ones aren't made up: with
        // the next due at 1 and the time at 3, the following is due at 3, not at 1.5.
        if (hasPulse) m_nextPulse = std::max(m_nextPulse + kPulsePeriod, m_time);
        if (const auto line = TriggerLine()) Sense(*line, hasPulse);
    }
    int TakeTriggers() override
    {
        const std::lock_guard lock(m_mutex);
        // Triggers leave in the order they came in, one for each call. A later one with a shorter
        // delay waits for those before it.
        if (m_due.empty() || m_due.front() > m_time) return 0;
        m_due.pop_front();
        // The upper bound keeps a large count from being taken for kEndless.
        return std::clamp(Value(IoSetting::FramesPerTrigger), 1, ISarnixCamera::kEndless - 1);
    }
    void BeforeFrame(CameraSettings& settings) override
    {
        const std::lock_guard lock(m_mutex);
        const auto input = settings[TriggerMode] == kExternalTrigger ? TriggerLine() : std::nullopt;
        // With PWM the signal sets the exposure. This has to come before the loop, which measures
        // the flashes against the exposure.
        if (input && Value(IoSetting::TriggerSource) == kPwm) settings.Put(ExposureTime, ActiveTime(*input));
        for (int line = 0; line < m_count; ++line) {
            if (Value(IoSetting::Direction, line) == 0) continue;
            const double share = HighShare(line, double(settings[ExposureTime]), input.has_value());
            // Each lamp can add as much light as the scene has: one that burns throughout doubles
            // it, two make it four times as bright.
            settings.optics.transmission *= 1 + (Value(IoSetting::Inverter, line) ? 1 - share : share);
        }
    }

private:
    static constexpr double kPulsePeriod = 0.5; // seconds
    static constexpr int kPulseWidth = 10'000;  // microseconds
    static constexpr int kCounter = 3, kPwm = 4;
    enum { RisingEdge, FallingEdge, HighLevel, LowLevel };
    enum { TriggerWait, ExposureActive, Strobe, UserOutput, CounterOutput, TimerOutput };

    static std::pair<int, IoSetting> KeyOf(IoSetting setting, int line)
    {
        return {setting < IoSetting::TriggerSource ? line : 0, setting};
    }
    int Value(IoSetting setting, int line = 0) const
    {
        const auto found = m_values.find(KeyOf(setting, line));
        return found == m_values.end() ? 0 : found->second;
    }

    // None when the source is the software, or a line that is set to be an output.
    std::optional<int> TriggerLine() const
    {
        const int source = Value(IoSetting::TriggerSource);
        // The counter and PWM each name their own input; the smaller sources are an input
        // themselves.
        const int input = source == kCounter ? Value(IoSetting::CounterSource)
                          : source == kPwm   ? Value(IoSetting::PwmSource)
                                             : source;
        const int line = input == 0 ? 0 : input + 1;
        return line < m_count && Value(IoSetting::Direction, line) == 0 ? std::optional(line) : std::nullopt;
    }

    // The pulse itself, or the pause after it. Microseconds.
    int ActiveTime(int line) const
    {
        const int activation = Value(IoSetting::Activation, line);
        // 10,000 for the pulse, 490,000 for the pause.
        return activation == RisingEdge || activation == HighLevel ? kPulseWidth
                                                                   : int(kPulsePeriod * 1e6) - kPulseWidth;
    }

    // A level triggers for as long as it lasts, and the pulses are low nearly all the time. The counter and PWM go by
    // the edges alone.
    void Sense(int line, bool hasPulse)
    {
        const int source = Value(IoSetting::TriggerSource), activation = Value(IoSetting::Activation, line);
        const bool isHeld = activation == LowLevel && source < kCounter;
        // A signal shorter than the debouncer time is ignored. At 20,000 this swallows the pulses
        // of 10,000, but not the pauses of 490,000. A held low level passes here on every call,
        // with or without a pulse.
        if (!(hasPulse || isHeld) || Value(IoSetting::DebouncerTime, line) > ActiveTime(line)) return;
        // With a CounterValue of 3, two pulses are only counted, and the third triggers and starts
        // the count again.
        if (source == kCounter && ++m_counted < Value(IoSetting::CounterValue)) return;
        m_counted = 0;
        // The falling edge comes at the end of the pulse, hence a pulse width later.
        const int delay = Value(IoSetting::TriggerDelay, line) + (activation == FallingEdge ? kPulseWidth : 0);
        m_due.push_back(m_time + delay * 1e-6);
    }

    // The part of the exposure during which an output is high, and its lamp burns.
    double HighShare(int line, double exposure, bool isExternal) const
    {
        switch (Value(IoSetting::OutputMode, line)) {
        case ExposureActive:
            return ExposureActiveShare();
        case Strobe:
        case TimerOutput:
            return FlashShare(exposure);
        case UserOutput:
            return Value(IoSetting::UserValue) >> (line - 1) & 1; // a bit for each line that can be one
        case CounterOutput:
            return isExternal && Value(IoSetting::TriggerSource) == kCounter;
        default:
            return 0; // who exposes doesn't wait for a trigger
        }
    }

    // While the chosen lines of the sensor are exposed; without a choice, all of them.
    double ExposureActiveShare() const
    {
        const int lines = Value(IoSetting::ExposureEndLine) - Value(IoSetting::ExposureStartLine);
        return Value(IoSetting::ExposureActiveMode) == 0 && lines > 0 ? std::min(1.0, double(lines) / m_height) : 1;
    }

    // Without a duration, the flash is as long as the exposure.
    double FlashShare(double exposure) const
    {
        const double start = Value(IoSetting::StrobeDelay) * (Value(IoSetting::StrobeDelayMode) ? 1.0 : -1.0);
        const double duration = Value(IoSetting::StrobeDuration) ? Value(IoSetting::StrobeDuration) : exposure;
        // Only the part of the flash within the exposure counts. With an exposure of 10,000, a
        // delay of 4,000 and a duration of 8,000, the flash runs from 4,000 to 12,000 and gives
        // 0.6. In delay mode 0 it starts 4,000 early and gives 0.4. The exposure must not be 0.
        return (std::clamp(start + duration, 0.0, exposure) - std::clamp(start, 0.0, exposure)) / exposure;
    }

    const int m_count;
    const int m_height; // of the sensor
    // The hooks take this after the camera's lock. Nothing that holds it may call the camera, or
    // the two could deadlock.
    std::mutex m_mutex;
    std::map<std::pair<int, IoSetting>, int> m_values;
    double m_time = 0, m_nextPulse = kPulsePeriod;
    std::deque<double> m_due; // triggers that wait for their delay
    int m_counted = 0;
};

// Gives triggered frames the exposure and gain of a list of steps, one step for each frame, over
// and over.
class Sequencer : public SimulatedDevice, public ISequencer {
public:
    explicit Sequencer(SimulatorHost& camera) : m_camera(camera) {}

    void put_Sequence(const std::vector<SequencerStep>& steps) override
    {
        m_camera.Edit([&](CameraSettings&) {
            m_steps = steps;
            m_next = 0;
        });
    }
    void OnChanged(CameraSettings& settings, const CameraSettings& before) override
    {
        // Each change of the trigger mode starts the sequence from its first step.
        if (settings[TriggerMode] != before[TriggerMode]) m_next = 0;
    }
    void BeforeFrame(CameraSettings& settings) override
    {
        if (m_steps.empty() || !settings[TriggerMode]) return;
        // The count keeps growing and is wrapped here: with 3 steps, the fourth frame gets the
        // first step again.
        const SequencerStep& step = m_steps[m_next % m_steps.size()];
        // A zero in a step leaves the camera's own value in place.
        if (step.exposureTime) settings.Put(ExposureTime, step.exposureTime);
        if (step.gain) settings.Put(Gain, step.gain);
    }
    // Not counted in BeforeFrame, which also runs for stills and for triggers that are lost; those
    // must not use up a step.
    void OnTriggeredFrame() override { ++m_next; }

private:
    SimulatorHost& m_camera;
    std::vector<SequencerStep> m_steps;
    size_t m_next = 0;
};

// With a loop-back plug: what is sent comes back.
class Uart : public SimulatedDevice, public IUart {
public:
    void Configure(const UartSettings& settings) override
    {
        const std::lock_guard lock(m_mutex);
        m_enabled = settings.enabled;
        if (!m_enabled) m_received.clear();
    }
    void write_UART(const QByteArray& bytes) override
    {
        constexpr qsizetype kBufferSize = 256;
        const std::lock_guard lock(m_mutex);
        if (!m_enabled) throw SystemFailure(EIO);
        // A full buffer keeps the oldest bytes: with 250 waiting and 10 more sent, the last 4 are
        // lost.
        m_received = (m_received + bytes).left(kBufferSize);
    }
    QByteArray read_UART(int maxBytes) override
    {
        const std::lock_guard lock(m_mutex);
        // Gives fewer bytes than asked for, or none, when no more are waiting; it doesn't block.
        const QByteArray bytes = m_received.left(maxBytes);
        m_received.remove(0, bytes.size());
        return bytes;
    }

private:
    std::mutex m_mutex;
    bool m_enabled = false;
    QByteArray m_received;
};

// The mount turns for as long as a pulse lasts, and the stars move the other way.
class GuidePort : public SimulatedDevice, public IGuidePort {
public:
    explicit GuidePort(SimulatorHost& camera) : m_camera(camera) {}

    void Pulse(GuideDirection direction, int milliseconds) override
    {
        // In the order of GuideDirection, with Stop last.
        constexpr QPointF kWays[] = {{0, -1}, {0, 1}, {1, 0}, {-1, 0}, {0, 0}};
        m_camera.Edit([&](CameraSettings&) {
            m_way = kWays[size_t(direction)];
            // Returns at once, and a new pulse replaces one that is still running. A negative
            // duration counts as 0.
            m_left = direction == GuideDirection::Stop ? 0 : std::max(0, milliseconds) / 1000.0;
        });
    }
    bool IsIdle() override
    {
        bool isIdle = false;
        // The comparison with 0 is exact, as Advance ends a pulse by subtracting all that is left
        // of it.
        m_camera.Edit([&](CameraSettings&) { isIdle = m_left == 0; });
        return isIdle;
    }

    void Advance(CameraSettings&, double seconds) override
    {
        constexpr double kSpeed = 10, kReach = 200; // pixels a second, and pixels
        // The last step is cut to the rest of the pulse: 250 milliseconds in steps of 0.1 seconds
        // turn for 0.1, 0.1 and 0.05, which makes 2.5 pixels.
        const double turned = std::min(seconds, m_left);
        m_left -= turned;
        m_aim += m_way * kSpeed * turned;
        // The aim adds up over the pulses, and stays within 200 pixels of the middle on both axes.
        m_aim = {std::clamp(m_aim.x(), -kReach, kReach), std::clamp(m_aim.y(), -kReach, kReach)};
    }
    void BeforeFrame(CameraSettings& settings) override { settings.optics.aim = m_aim; }

private:
    SimulatorHost& m_camera;
    QPointF m_way, m_aim;
    double m_left = 0; // seconds of the pulse
};

} // namespace

std::unique_ptr<SimulatedDevice> MakeIoLines(SimulatorHost&, const SimulatedModel& model)
{
    return model.info.ioLines ? std::make_unique<IoLines>(model.info) : nullptr;
}

std::unique_ptr<SimulatedDevice> MakeSequencer(SimulatorHost& camera, const SimulatedModel& model)
{
    return model.info.ioLines ? std::make_unique<Sequencer>(camera) : nullptr;
}

std::unique_ptr<SimulatedDevice> MakeUart(SimulatorHost&, const SimulatedModel& model)
{
    return model.info.ioLines ? std::make_unique<Uart>() : nullptr;
}

std::unique_ptr<SimulatedDevice> MakeGuidePort(SimulatorHost& camera, const SimulatedModel& model)
{
    // Whatever doesn't show a slide counts as a view of the sky.
    return model.draw != DrawSlide ? std::make_unique<GuidePort>(camera) : nullptr;
}
