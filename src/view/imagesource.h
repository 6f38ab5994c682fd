#pragma once

#include "base/imageinfo.h"
#include "base/packeddib.h"
#include "view/zoom.h"

#include <QObject>
#include <functional>

class DisplayImage;
class QPainter;

// What a source tells its views when it changed.
enum class SourceChange {
    Pixels,      // the same size, other pixels
    Size,        // an image of another size: layout, rulers and marks follow
    Calibration, // the scale
    State,       // title, modified mark, whether it can be saved
};

// What a view shows: a still, an SER sequence, later the live camera, the live panorama and the depth of field.
class ImageSource : public QObject {
    Q_OBJECT
public:
    using QObject::QObject;

    virtual QSize Size() const = 0;            // empty: nothing to show yet
    virtual double Scale() const { return 0; } // pixels per metre, 0 when not calibrated

    // Paints what the clip, in the painter's coordinates, shows of the image.
    virtual void Paint(QPainter& painter, const ViewMap& map, const QRectF& clip) = 0;

    // It won't be painted for a while: what is kept to paint it again quickly can be as large as the picture.
    virtual void ReleaseMemory() {}

    // The picture as it is now.
    virtual PackedDib Copy(CaptureInfo* info = nullptr) const = 0;

    // How many pixels of the camera's full resolution lie across one pixel of that picture; 1 when that isn't known.
    // Calibrations hold for the full resolution.
    double SensorRatio() const;

    // Takes another picture than the present one, where that is what the user keeps of this source. It is handed over
    // when it comes, with the map of the present picture's points into it. False: there is no other.
    using StillCallback = std::function<void(const PackedDib& image, const CaptureInfo& capture, const ViewMap& map)>;
    virtual bool TakeStill(const StillCallback&) { return false; }

signals:
    void Changed(SourceChange change);
    // After its change of size.
    void Restarted();                    // another camera or resolution: what was measured on it no longer applies
    void Moved(const QTransform& moved); // cropped, binned, turned, in another resolution: where its points are now
    // Of a played video, after its change: this is another frame, not the same one with other marks.
    void FrameShown();
};

// How sources paint an image that they hold: scaled for exactly the pixels of the screen that the clip shows.
void PaintImage(QPainter& painter, const ViewMap& map, const QRectF& clip, DisplayImage& image, QSize size);
