/*
 * Corrects the pictures of a camera that offers no ICorrections itself. Process works out how the
 * picture lies on the sensor and how long it was exposed, and Corrector does the rest, in one way
 * for live frames and in another for stills.
 */
#include "platform/sarnix/corrector.h"
#include "platform/trelm/librarypart.h"

namespace {

// For cameras that have none of their own.
class LibraryCorrections : public LibraryPart, public Corrector {
public:
    explicit LibraryCorrections(ISarnixCamera& camera) : Corrector(camera.Model()), m_camera(camera) {}

    void Process(CameraFrame& frame, TapPicture kind, const Notify& notify) override
    {
        // Asks the bare camera, so only its own flips count; those of PictureSwitches come after
        // this part and aren't in the picture yet.
        const auto isOn = [this](CameraOptionCode option) {
            return m_camera.HasOption(option) && m_camera.get_Option(option);
        };
        const QSize size(frame.image.Width(), frame.image.Height()); // every resolution shows the whole sensor
        const Orientation flips{isOn(CameraOptionCode::FlipHorizontal), isOn(CameraOptionCode::FlipVertical)};
        // Microseconds become seconds: 20000 gives 0.02.
        const SensorReadout readout{.toSensor = PictureToSensor(size, size, {}, 1, flips),
                                    .seconds = double(frame.exposureTime) * 1e-6};
        if (kind != TapPicture::Live) return Correct(frame.image, readout);
        const auto changed = ProcessFrame(frame.image, readout, Capturing());
        if (changed && notify) notify({.kind = CameraEvent::CorrectionChanged, .value = OptionValue(*changed)});
    }

private:
    ISarnixCamera& m_camera;
};

} // namespace

std::unique_ptr<LibraryPart> MakeLibraryCorrections(ISarnixCamera& camera)
{
    const bool needsThem = KindOf(camera.Model().type) != CameraKind::Sdk && !camera.Query<ICorrections>();
    return needsThem ? std::make_unique<LibraryCorrections>(camera) : nullptr;
}
