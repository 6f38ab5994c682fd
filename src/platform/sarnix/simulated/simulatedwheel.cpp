/*
 * Simulates a filter wheel that takes time to turn and dims the picture meanwhile. Calls from
 * outside only set a goal, within an edit of the camera; Advance moves the position towards it,
 * and BeforeFrame turns the position into a transmission. Position and goal run on past a full
 * turn and may be negative, so Nearest() brings them back to a slot.
 */
#include "base/failure.h"
#include "platform/sarnix/filterwheel.h"
#include "platform/sarnix/simulated/simulateddevice.h"

#include <cerrno>
#include <cmath>

namespace {

// Clear, red, green, blue, three narrow bands, and a cover.
constexpr double kTransmissions[] = {1, 0.4, 0.33, 0.27, 0.1, 0.07, 0.04, 0};

// A wheel beside the camera. Between two filters its rim is in the light.
class FilterWheel : public SimulatedDevice, public IFilterWheel {
public:
    explicit FilterWheel(SimulatorHost& camera) : m_camera(camera) {}

    bool IsBuiltIn() override { return false; }
    bool IsLost() override { return false; }
    bool KnowsSlotCount() override { return false; }
    int SlotCount() override
    {
        int count = 0;
        Locked([&] { count = m_count; });
        return count;
    }
    void SetSlotCount(int count) override
    {
        if (count < 1 || count > int(std::size(kTransmissions))) throw SystemFailure(EINVAL);
        Locked([&] {
            // Another count gives the same position another slot, so the wheel has to find its
            // first one again.
            if (std::exchange(m_count, count) != count) TurnHome();
        });
    }
    std::optional<int> Slot() override
    {
        std::optional<int> slot;
        // The exact comparison works because Advance ends by assigning the goal itself.
        Locked([&] { slot = m_position == m_goal ? std::optional(Nearest()) : std::nullopt; });
        return slot;
    }
    void MoveTo(int slot, bool unidirectional) override
    {
        Locked([&] {
            if (slot < 0 || slot >= m_count) throw SystemFailure(EINVAL);
            // The shorter way round, at most half a turn. With 7 slots, going from 0 to 6 gives -1
            // and the goal -1; unidirectional adds a turn, so the goal is 6.
            const double shortest = std::remainder(slot - m_position, m_count);
            m_goal = std::round(m_position + shortest) + (unidirectional && shortest < 0 ? m_count : 0);
        });
    }
    void Calibrate() override
    {
        Locked([&] { TurnHome(); });
    }

    void Advance(CameraSettings&, double seconds) override
    {
        constexpr double kSpeed = 3; // slots a second
        const double way = m_goal - m_position;
        m_position = std::abs(way) <= kSpeed * seconds ? m_goal : m_position + std::copysign(kSpeed * seconds, way);
    }
    void BeforeFrame(CameraSettings& settings) override
    {
        // 1 on a filter, 0.5 a quarter of a slot beside it, and 0 halfway to the next.
        const double open = 1 - 2 * std::abs(m_position - std::round(m_position));
        settings.optics.transmission *= open * kTransmissions[Nearest()];
    }

private:
    void Locked(const std::function<void()>& use)
    {
        m_camera.Edit([&](CameraSettings&) { use(); });
    }
    // The remainder of a negative number is negative in C++, hence the added count: -1 of 7 is
    // slot 6.
    int Nearest() const { return int((std::lround(m_position) % m_count + m_count) % m_count); }
    // At 3 of 7 the goal is 7. From 7 it is 14, a full turn, even though the wheel is already
    // home.
    void TurnHome() { m_goal = (std::floor(m_position / m_count) + 1) * m_count; } // forwards, to the first slot

    SimulatorHost& m_camera;
    int m_count = 7;
    double m_position = 0, m_goal = 0; // in slots; they count on with every turn
};

} // namespace

std::unique_ptr<SimulatedDevice> MakeFilterWheel(SimulatorHost& camera, const SimulatedModel& model)
{
    return model.info.Has(CameraFlag::FilterWheel) ? std::make_unique<FilterWheel>(camera) : nullptr;
}
