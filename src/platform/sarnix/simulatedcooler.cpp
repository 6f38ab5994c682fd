/*
 * Simulates a sensor that cools or warms gradually: each Advance moves the temperature towards a
 * goal taken from the settings and writes it back in tenths of a degree.
 */
#include "platform/sarnix/simulateddevice.h"

#include <algorithm>
#include <cmath>

using enum CameraOptionCode;

namespace {

// A cooler needs its time, and goes only so far below the room.
class Cooler : public SimulatedDevice {
public:
    void Advance(CameraSettings& settings, double seconds) override
    {
        constexpr double kReach = 40, kSeconds = 12;
        const double target = double(settings[CoolingTarget]) / 10;
        // The lowest goal is 25 - 40 = -15 degrees: a target of -400, which is -40 degrees, still
        // ends there.
        const double goal = settings[Cooling] ? std::max(target, kRoom - kReach) : kRoom;
        // After 12 seconds 63% of the way is done. Thanks to the exponential, many short steps
        // lead to the same temperature as one long step.
        m_degrees += (goal - m_degrees) * (1 - std::exp(-seconds / kSeconds));
        settings.Put(SensorTemperature, std::lround(m_degrees * 10));
    }

private:
    static constexpr double kRoom = 25;
    double m_degrees = kRoom;
};

} // namespace

std::unique_ptr<SimulatedDevice> MakeCooler(SimulatorHost&, const SimulatedModel& model)
{
    return model.Find(SensorTemperature) ? std::make_unique<Cooler>() : nullptr;
}
