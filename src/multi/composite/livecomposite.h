#pragma once

#include "capture/live/livecamera.h"
#include "multi/composite/compositedlg.h"
#include "multi/composite/worker.h"

// The composite of channels that are captured one after the other from the camera or a played video. While a channel
// waits, the video is shown in its colour and stands in for it in the composite.
class LiveCompositeDlg : public CDialogColorComposite {
public:
    static CDialogColorComposite* OpenLive(Shell& shell, CScopeView& view, LiveCamera& camera);

private:
    LiveCompositeDlg(Shell& shell, CScopeView& view, LiveCamera& camera, QSize size);

    void OnAddChannel() override;
    void OnDye() override;
    void OnToggled() override;
    void FillItemMenu(QMenu& menu) override;
    void FillPresetItems(QMenu& menu) override;
    bool CanSavePreset() const override;
    void LoadPreset(const CompositePreset& preset) override;
    void RequestRecompose() override;
    void BestFitAll() override;
    void OnClosing() override;
    QString ChannelText(const CompositeChannel& channel) const override;
    bool ReportsExposure() const override { return m_cameraReportsExposure; }
    CompositeResult ResultOf(PackedDib image, const PixelScale& pixelScale) const override;
    void UpdateControls() override;
    bool eventFilter(QObject* watched, QEvent* event) override;

    void OnLiveFrame(CameraFrame& frame); // on the camera's thread
    void CompareGeometry();
    void OnCompositeDone();
    std::optional<size_t> NextChannel() const;
    void SelectNextCaptureChannel();
    void FollowNextChannel();
    void DragChannel(int channel);

    const QPointer<CScopeView> m_view;
    LiveCamera& m_camera;
    const bool m_cameraReportsExposure;
    const QSize m_size;
    LiveGeometry m_geometry; // of the captured channels
    PixelScale m_livePixelScale;

    static constexpr QRgb kNoChannelWaits = 0; // colours are opaque
    std::atomic<QRgb> m_captureColor = kNoChannelWaits;
    std::atomic<bool> m_geometryFits = true;
    std::atomic<bool> m_frameFits = false; // the newest one
    std::optional<CompositeWorkerThread> m_worker;
    std::shared_ptr<TapHold> m_tap; // last: it uses all of the above
};
