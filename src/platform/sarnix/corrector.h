#pragma once

#include "platform/sarnix/camera.h"
#include "platform/sarnix/referenceframe.h"

#include <mutex>

// Takes reference frames and corrects pictures with them, inside a simulated camera or in the library for the others.
// The reference stays valid when the picture is flipped, turned, binned or cropped, and serves stills too.
class Corrector : public ICorrections {
public:
    explicit Corrector(const CameraModelInfo& model) : m_type(model.type) {}

    bool Has(Correction correction) override;
    CorrectionState State(Correction correction) override;
    void Enable(Correction correction, bool on) override;
    void Capture(Correction correction, int frames) override;
    std::optional<Correction> CaptureAnew(bool darkFieldToo) override;
    void Import(Correction correction, Reference reference) override;
    Reference Export(Correction correction) override;

    struct RunningCapture {
        Correction correction;
        int wanted;
        int captured = 0;
    };
    using ForCapture = std::shared_ptr<const RunningCapture>;
    ForCapture Capturing(); // what the next frame is exposed for; null while no capture runs

    // These three on the camera's thread only. Correct is for stills. ProcessFrame corrects a frame of the stream, too,
    // and first takes it for the capture for which it was exposed. It returns a correction whose state has changed.
    std::optional<Correction> ProcessFrame(PackedDib& frame, const SensorReadout& readout, const ForCapture& capture);
    void Collect(const ForCapture& capture, PackedDib frame, const SensorReadout& readout); // unless another one runs
    void Correct(PackedDib& picture, const SensorReadout& readout);

private:
    struct Data {
        Reference reference;
        bool enabled = false;
        std::optional<CorrectionFit> fit; // nothing until the next frame
    };
    struct Fitted {
        std::weak_ptr<const ReferenceFrame> reference;
        QTransform toSensor;
        PackedDib samples;
    };

    std::optional<Correction> CheckFit(const PackedDib& frame, const SensorReadout& readout);
    Reference InForce(Correction correction, const PackedDib& picture, const SensorReadout& readout);
    void Apply(PackedDib& picture, const SensorReadout& readout, const Reference& flat);
    PackedDib Fit(const Reference& reference, const PackedDib& picture, const SensorReadout& readout);

    const CameraDeviceType m_type;

    std::mutex m_mutex; // guards these two, and what the capture holds
    std::array<Data, 3> m_data;
    std::shared_ptr<RunningCapture> m_capture;

    FrameSum m_sum;
    std::vector<Fitted> m_fitted; // the last used first
};
