#pragma once

#include "capture/live/freezable.h"
#include "capture/live/livecamera.h"
#include "platform/sebrinox/livesession.h"
#include "view/frames/scopeframe.h"

// What a live session has built so far, as its window shows it.
class SessionSource : public ImageSource {
    Q_OBJECT
public:
    SessionSource(bool keepsCalibration, const LiveCamera& camera);
    double Scale() const override { return m_scale; }
    bool TakeScale(double scale); // the first one stays: the picture began with it
    const CaptureInfo& Capture() const { return m_capture; }

    virtual LiveSession& Session() = 0;
    virtual void RequestRedraw() = 0; // the session has taken a frame
    virtual PackedDib Result() = 0;   // null before the first one

private:
    const bool m_keepsCalibration;
    const CaptureInfo m_capture;
    double m_scale = 0;
};

// A window in which one picture grows from the camera's frames. When the session stops, an image window with the
// result takes its place; that happens also when the camera closes or its frames change their geometry.
class SessionFrame : public CScopeFrame, public Freezable {
    Q_OBJECT
public:
    void Stop();
    void Freeze(bool on) override;
    bool IsFrozen() const override { return m_frozen; }

    bool MayDiscard(); // offers to save the result; the session pauses meanwhile
    void PaintCamera(QPainter& painter, const QRectF& target) const; // paints the camera's current frame

protected:
    SessionFrame(WindowKind kind, Shell& shell, LiveCamera& camera, std::unique_ptr<SessionSource> source,
                 const QString& title);
    ~SessionFrame() override;
    SessionSource& Source() { return static_cast<SessionSource&>(View()->Source()); }

private:
    void TakeCalibration();
    CameraStateBits StateBit() const;
    void Start();
    bool ShouldSuspendAutoExposure() const;
    void SuspendAutoExposure();
    void OnGeometryChanged();
    void EndSession();
    void StopWhenIdle();
    void KeepResult(); // opens the result in an image window
    NewImage ResultImage();

    LiveCamera& m_camera;
    const LiveGeometry m_geometry;
    ImageInfo m_info;               // of the result
    std::shared_ptr<TapHold> m_tap; // null once the session has ended
    std::atomic<bool> m_feeding = true, m_refreshPosted = false;
    bool m_frozen = false, m_closed = false;
    bool m_offering = false; // MayDiscard is running
    bool m_aeSuspended = false;
};

// The layer of a session's window that shows the camera; it asks before the window closes.
class SessionLayer : public ViewLayer {
public:
    explicit SessionLayer(SessionFrame& frame) : ViewLayer(LayerOrder::Indicators), m_frame(frame) {}
    bool MayClose() override { return m_frame.MayDiscard(); }

protected:
    SessionFrame& m_frame;
};
