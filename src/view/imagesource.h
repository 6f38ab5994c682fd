#pragma once

#include "base/imageinfo.h"
#include "base/packeddib.h"
#include "view/zoom.h"

#include <QObject>
#include <functional>

class DisplayImage;
class QPaintDevice;
class QPainter;

// The kinds of change that a source signals to its views.
enum class SourceChange {
    Pixels,      // the same size, other pixels
    Size,        // an image of another size: layout, rulers and marks follow
    Calibration, // the scale
    State,       // title, modified mark, whether it can be saved
};

// What a view shows: a still, an SER sequence, the live camera, the live panorama or the live depth of field.
class ImageSource : public QObject {
    Q_OBJECT
public:
    using QObject::QObject;

    virtual QSize Size() const = 0;            // empty: nothing to show yet
    virtual double Scale() const { return 0; } // pixels per metre, 0 when not calibrated

    // Paints the part of the image inside the clip, which is in the painter's coordinates.
    virtual void Paint(QPainter& painter, const ViewMap& map, const QRectF& clip) = 0;

    // Frees caches, since the source won't be painted for a while: they can be as large as the picture.
    virtual void ReleaseMemory() {}

    // A copy of the current picture.
    virtual PackedDib Copy(CaptureInfo* info = nullptr) const = 0;

    // Sensor pixels at the camera's full resolution across one pixel of that picture; 1 when unknown. Calibrations hold
    // for the full resolution.
    double SensorRatio() const;

    // For sources whose saved picture isn't the one on show, such as a camera with separate stills: takes that picture,
    // and calls back when it is there, with the map from the current picture's points to the new one's. False: Copy is
    // the picture to save.
    using StillCallback = std::function<void(const PackedDib& image, const CaptureInfo& capture, const ViewMap& map)>;
    virtual bool TakeStill(const StillCallback&) { return false; }

signals:
    void Changed(SourceChange change);
    // Emitted after Changed(SourceChange::Size):
    void Restarted();                    // another camera or resolution: measurements no longer apply
    void Moved(const QTransform& moved); // cropped, binned, turned, in another resolution: where its points are now
    // Emitted by a played video after Changed: this is another frame, not the same one with other marks.
    void FrameShown();
    void Closed(); // its window has closed. Again when the view is deleted, which an open dialog may delay
};

// Paints an image that a source holds: scaled for exactly the pixels of the screen inside the clip.
void PaintImage(QPainter& painter, const ViewMap& map, const QRectF& clip, DisplayImage& image, QSize size);

// Where that begins to show what lies from a coordinate on: a whole pixel of the screen, as a coordinate.
double PaintedFrom(double coordinate, const QPaintDevice& device);
