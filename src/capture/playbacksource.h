#pragma once

#include "image/display.h"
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
        const QSize before = Size();
        m_image = image;
        m_display.SetImage(image);
        emit Changed(Size() == before ? SourceChange::Pixels : SourceChange::Size);
    }
    DisplayImage& Display() { return m_display; }

private:
    PackedDib m_image;
    DisplayImage m_display;
};
