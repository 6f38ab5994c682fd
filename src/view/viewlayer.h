#pragma once

#include "view/childwindow.h"
#include "view/imagesource.h"

#include <QCursor>
#include <QFont>
#include <QObject>
#include <QTransform>
#include <functional>
#include <optional>

class CScopeView;
class QKeyEvent;
class QPainter;
class StillImage;

// The order in which layers paint; the mouse asks them from the last to the first.
enum class LayerOrder { Grid, Measurements, CountMarks, CameraRectangles, Calibration, Selection, Pipette, Indicators };

// How layers are burnt into a picture that is saved or exported.
struct ExportOptions {
    std::vector<LayerOrder> layers;           // empty: those that have saved marks now
    std::optional<int> labelSize;             // in points; none: by the picture's height and the user's settings
    std::optional<QFont::Weight> labelWeight; // none: by the user's settings
    bool isForPage = false;                   // of a document: no line is too thin to be seen there
    bool asSeen = false;                      // without what the user has hidden
};

// Ways in which what a view shows comes to its end.
enum class ViewEnd {
    Closed,
    ClosedByLogout,
    Resized,   // a live picture that goes on in another size
    Restarted, // likewise, with another camera
};

struct LayerMouse {
    QPointF image;                         // in image pixels, may lie outside
    QPointF client;                        // in the view's coordinates
    Qt::MouseButton button = Qt::NoButton; // that was pressed or released
    Qt::MouseButtons buttons;
    Qt::KeyboardModifiers modifiers;
};

// Something that works on top of an image: it paints, may take the mouse and the keys first, and keeps its feature's
// state for that view. The view owns its layers and never asks their kind.
class ViewLayer : public QObject {
    Q_OBJECT
public:
    explicit ViewLayer(LayerOrder order) : m_order(order) {}
    LayerOrder Order() const { return m_order; }

    // Paints on the screen or, with options, into a picture that is being saved: then the map is that picture's, and
    // what is only a handle or a rubber band is left out.
    virtual void Paint(QPainter& painter, const ViewMap& map, const ExportOptions* saved) = 0;
    virtual bool HasSavedMarks() const { return false; }   // whether it belongs into a saved picture now
    virtual bool HasMeasurements() const { return false; } // on show, also if the user keeps them out of captures

    // Adds what is known here to a picture of the view that is taken or saved. toPicture: where the points of the image
    // lie in that picture. picture: its size; empty: it is the whole image.
    virtual void AddInfo(ImageInfo&, const QTransform& /*toPicture*/, QSize /*picture*/) const {}

    virtual QString CalibrationName() const { return {}; } // of the calibration that gave the image its scale

    // True takes the event: nobody else gets it. A press that was taken brings the moves up to its release too.
    virtual bool MousePress(const LayerMouse&) { return false; }
    virtual bool MouseMove(const LayerMouse&) { return false; }
    virtual bool MouseRelease(const LayerMouse&) { return false; }
    virtual bool MouseDoubleClick(const LayerMouse&) { return false; }
    virtual bool KeyPress(QKeyEvent*) { return false; }
    virtual void KeyRelease(QKeyEvent*) {} // every layer hears of it
    virtual std::optional<QCursor> Cursor(const LayerMouse&) { return std::nullopt; }

    // Commands of the Edit menu. Those that no layer takes are for the image.
    virtual bool TakesEdit(EditAction) const { return false; }
    virtual QString PasteHint() const { return {}; } // why it can't paste what was copied for it
    virtual void Edit(EditAction) {}

    virtual void OnSourceChanged(SourceChange) {}
    virtual void OnImageMoved(const QTransform&) {} // cropped or turned: where the points of the image are now
    virtual void OnSelectionChanged() {}
    virtual void OnViewChanged() {} // zoom or scroll position
    virtual void OnActivated(bool) {}
    virtual void Abort() {} // ends what the mouse has begun

    virtual bool MayEdit() const { return true; }
    virtual bool MayClose() { return true; } // may ask the user

    // Says what the user would lose, for the one question whether to do it all the same; empty: nothing. ending: all
    // views that end with this one, and what they show with them.
    virtual QString LossBy(ViewEnd, const QList<CScopeView*>& /*ending*/) const { return {}; }

    // A picture of the view, with all that the layers gave it, has a file now. Without a path, that is in a database,
    // which keeps all of it.
    virtual void OnPictureSaved(const ImageInfo&, const QString& /*path*/) {}
    // It has only a window: the user may still throw it away.
    virtual void OnPictureOpened(const ImageInfo&, const CScopeView& /*opened*/) {}

signals:
    void Repaint(); // something of this layer looks different now

private:
    LayerOrder m_order;
};

// Stands for work that ends with the view, such as a recording. At a logout, what keeps its files ends unasked.
class WorkLayer : public ViewLayer {
public:
    enum class Keeps { Files, Nothing };

    // loss: as LossBy; empty while nothing runs.
    explicit WorkLayer(std::function<QString()> loss, Keeps keeps = Keeps::Files)
        : ViewLayer(LayerOrder::Grid), m_loss(std::move(loss)), m_keeps(keeps)
    {
    }
    void Paint(QPainter&, const ViewMap&, const ExportOptions*) override {}
    QString LossBy(ViewEnd end, const QList<CScopeView*>&) const override
    {
        return end == ViewEnd::ClosedByLogout && m_keeps == Keeps::Files ? QString() : m_loss();
    }

private:
    const std::function<QString()> m_loss;
    const Keeps m_keeps;
};
