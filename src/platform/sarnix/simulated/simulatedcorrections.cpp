#include "platform/sarnix/corrector.h"
#include "platform/sarnix/simulated/simulated.h"
#include "platform/sarnix/simulated/simulateddevice.h"

namespace {

// Nobody can cover a simulated lens or take the slide away, so that happens by itself while reference frames are taken.
class Corrections : public SimulatedDevice, public Corrector {
public:
    explicit Corrections(SimulatorHost& camera) : Corrector(camera.Model()), m_camera(camera) {}

    void BeforeFrame(CameraSettings& settings) override
    {
        const ForCapture capture = Capturing();
        if (capture) {
            using enum CameraSettings::Scene;
            settings.scene = capture->correction == Correction::FlatField ? Blank : Covered;
            settings.Put(CameraOptionCode::AutoExposure, 0); // such frames aren't metered
        }
        settings.correct = [this, capture](PackedDib& picture, const SensorReadout& readout, bool isFrame) {
            if (!isFrame) return Correct(picture, readout);
            if (const auto changed = ProcessFrame(picture, readout, capture))
                m_camera.Query<SimulatorControl>()->Raise(
                    {.kind = CameraEvent::CorrectionChanged, .value = OptionValue(*changed)});
        };
    }

private:
    SimulatorHost& m_camera;
};

} // namespace

std::unique_ptr<SimulatedDevice> MakeCorrections(SimulatorHost& camera, const SimulatedModel&)
{
    return std::make_unique<Corrections>(camera);
}
