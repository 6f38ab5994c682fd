/*
 * Lets the temperature of a simulated sensor drift towards its goal, and dims the frames when its
 * window mists up. OnChanged keeps fan and cooling consistent, Advance then moves temperature,
 * power and dew on, and BeforeFrame applies the dew gathered so far. Temperature and dew are kept
 * here between the calls.
 */
#include "platform/sarnix/simulated/simulateddevice.h"

#include <algorithm>
#include <cmath>

using enum CameraOptionCode;

namespace {

// A cooler needs its time, and goes only so far below the room: the farther, the faster its fan turns. It doesn't run
// without the fan. The window before a cold sensor mists up, unless it is heated.
class Cooler : public SimulatedDevice {
public:
    void OnChanged(CameraSettings& settings, const CameraSettings& before) override
    {
        if (!settings.Range(Fan) || settings[Fan] || !settings[Cooling]) return;
        // Cooling that was on before means that the fan has just been stopped, so cooling stops
        // too. Cooling that is new starts the fan instead.
        before[Cooling] ? settings.Put(Cooling, 0) : settings.Put(Fan, 1);
    }

    void Advance(CameraSettings& settings, double seconds) override
    {
        constexpr double kSeconds = 12, kPowerPerDegree = 0.1;
        const double reach = 35 + 5 * double(settings[Fan]);
        const double target = std::min(kRoom, double(settings[CoolingTarget]) / 10);
        // With fan 1 the reach is 40: a target of -100 gives -10 degrees, one of -300 ends at -15.
        const double goal = settings[Cooling] ? std::max(target, kRoom - reach) : kRoom;
        m_degrees = Settled(m_degrees, goal, seconds / kSeconds);
        settings.Put(SensorTemperature, std::lround(m_degrees * 10));
        const double power = (kRoom - goal) / reach + kPowerPerDegree * (m_degrees - goal);
        settings.Put(CoolingPower, settings[Cooling] ? std::lround(100 * power) : 0);
        AdvanceDew(settings, seconds);
    }

    void BeforeFrame(CameraSettings& settings) override
    {
        constexpr double kLoss = 0.6;
        settings.optics.transmission *= 1 - kLoss * m_dew;
    }

private:
    static double Settled(double from, double to, double timeConstants)
    {
        return to + (from - to) * std::exp(-timeConstants);
    }

    void AdvanceDew(const CameraSettings& settings, double seconds)
    {
        constexpr double kDewPoint = 0, kDegreesPerLevel = 8, kMistSeconds = 180, kDrySeconds = 10;
        // At -10 degrees, heat 1 gives -2 and mists, heat 2 gives 6 and dries.
        const bool mists = m_degrees + kDegreesPerLevel * double(settings[Heat]) < kDewPoint;
        m_dew = Settled(m_dew, mists, seconds / (mists ? kMistSeconds : kDrySeconds));
    }

    static constexpr double kRoom = 25;
    double m_degrees = kRoom;
    double m_dew = 0; // up to 1
};

} // namespace

std::unique_ptr<SimulatedDevice> MakeCooler(SimulatorHost&, const SimulatedModel& model)
{
    return model.Find(SensorTemperature) ? std::make_unique<Cooler>() : nullptr;
}
