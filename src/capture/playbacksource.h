#pragma once

#include "image/display.h"
#include "platform/trelm/taps.h"
#include "view/imagesource.h"

// The present frame of a video.
class PlaybackSource : public ImageSource {
    Q_OBJECT
public:
    QSize Size() const override { return {m_image.Width(), m_image.Height()}; }
    void Paint(QPainter& painter, const ViewMap& map, const QRectF& clip) override
    {
        PaintImage(painter, map, clip, m_display, Size());
    }
    PackedDib Copy(CaptureInfo*) const override { return m_image; }

    void Show(const PackedDib& image)
    {
        m_decoded = image;
        Refresh();
    }

    // Taps of this video alone. They run on the window's thread when a frame is shown, and again with Refresh.
    TapList& Taps() { return *m_taps; }
    void Refresh()
    {
        const QSize before = Size();
        CameraFrame frame{.image = m_decoded};
        m_taps->Run(frame, TapPicture::Playback);
        m_image = std::move(frame.image);
        m_display.SetImage(m_image);
        emit Changed(Size() == before ? SourceChange::Pixels : SourceChange::Size);
    }
    DisplayImage& Display() { return m_display; }

private:
    const std::shared_ptr<TapList> m_taps = std::make_shared<TapList>();
    PackedDib m_decoded;
    PackedDib m_image;
    DisplayImage m_display;
};
