/*
 * Holds the present frame of a video twice: as decoded, and as the taps of this window have made
 * it. Show stores a frame with its details and calls Refresh, which runs the taps on the decoded
 * picture each time, so that their effects don't pile up. Painting uses m_display, while Copy
 * returns m_image.
 */
#pragma once

#include "base/capturetime.h"
#include "capture/live/capturecontext.h"
#include "image/display.h"
#include "platform/trelm/taps.h"
#include "platform/trelm/videofile.h"
#include "view/imagesource.h"

// The present frame of a video.
class PlaybackSource : public ImageSource {
    Q_OBJECT
public:
    explicit PlaybackSource(const Services& services) : m_services(services) {}

    QSize Size() const override { return {m_image.Width(), m_image.Height()}; }
    double Scale() const override { return m_calibration.ScaleOf(Geometry()); }
    void SetCalibration(const LiveCalibration& calibration)
    {
        m_calibration = calibration;
        // Sent after the new value is stored, so that who then asks for Scale gets the new one.
        emit Changed(SourceChange::Calibration);
    }
    void Paint(QPainter& painter, const ViewMap& map, const QRectF& clip) override
    {
        PaintImage(painter, map, clip, m_display, Size());
    }
    void ReleaseMemory() override { m_display.ReleaseMemory(); }
    PackedDib Copy(CaptureInfo* info) const override
    {
        if (info) {
            CaptureContext context = MakeCaptureContext(m_services);
            // Replaces what the context holds, with an empty text where the video tells no time.
            context.originalTime = m_taken.isValid() ? CaptureTimeOf(m_taken) : QString();
            *info = context.Describe({}, Geometry());
        }
        return m_image;
    }

    void Show(const VideoFrame& frame)
    {
        m_decoded = frame.image;
        m_sensorRatio = frame.sensorRatio;
        m_hasText = frame.hasText;
        m_taken = frame.taken;
        Refresh();
        // Comes after Refresh, so that receivers find the new picture in place.
        emit FrameShown();
    }

    // Taps of this video alone. They run on the window's thread when a frame is shown, and again with Refresh.
    TapList& Taps() { return *m_taps; }
    void Refresh()
    {
        // Taken before the taps run, as they may change the size; the comparison below then
        // reports Size instead of Pixels.
        const QSize before = Size();
        CameraFrame frame{.image = m_decoded};
        m_taps->Run(frame, TapPicture::Playback);
        m_image = std::move(frame.image);
        m_display.SetImage(m_image);
        emit Changed(Size() == before ? SourceChange::Pixels : SourceChange::Size);
    }
    DisplayImage& Display() { return m_display; }
    bool HasText() const { return m_hasText; } // as in VideoFrame

private:
    // Videos whose file doesn't tell the sensor ratio count as the full resolution.
    LiveGeometry Geometry() const { return {.sensor = Size() * m_sensorRatio, .video = Size()}; }

    const Services& m_services;
    LiveCalibration m_calibration;
    // Sensor pixels for each video pixel along a side: with 2, a video of 960 x 540 counts as 1920
    // x 1080.
    double m_sensorRatio = 1;
    bool m_hasText = false;
    QDateTime m_taken; // as in VideoFrame
    const std::shared_ptr<TapList> m_taps = std::make_shared<TapList>();
    PackedDib m_decoded;
    PackedDib m_image;
    DisplayImage m_display;
};
