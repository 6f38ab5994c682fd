/*
 * Stores a simulated camera's levels, reports a real change as an event, and puts a levels step
 * into the settings of each coming frame.
 */
#include "platform/sarnix/levels.h"
#include "platform/sarnix/simulated/simulated.h"
#include "platform/sarnix/simulated/simulateddevice.h"

namespace {

class Levels : public SimulatedDevice, public Leveller {
public:
    explicit Levels(SimulatorHost& camera) : m_camera(camera) {}

    void put_Levels(const CameraLevels& levels) override
    {
        // Compared before the base class stores the new value; afterwards the two would be equal
        // and no event would be raised.
        const bool changes = levels != get_Levels();
        Leveller::put_Levels(levels);
        if (changes) m_camera.Query<SimulatorControl>()->Raise({CameraEvent::LevelsChanged});
    }

    void BeforeFrame(CameraSettings& settings) override
    {
        const bool isGray = settings.Model().info.monochrome || settings[CameraOptionCode::Gray];
        // Copies the levels and isGray, so a later put_Levels leaves this frame alone; this object
        // must outlive the stored function.
        settings.applyLevels = [this, levels = get_Levels(), isGray](CameraFrame& frame) {
            Process(frame, levels, isGray);
        };
    }

private:
    SimulatorHost& m_camera;
};

} // namespace

std::unique_ptr<SimulatedDevice> MakeLevels(SimulatorHost& camera, const SimulatedModel& model)
{
    const bool hasLevels = KindOf(model.info.type) == CameraKind::Sdk || model.info.type == CameraDeviceType::Sam;
    return hasLevels ? std::make_unique<Levels>(camera) : nullptr;
}
