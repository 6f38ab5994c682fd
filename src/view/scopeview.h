#pragma once

#include "view/childwindow.h"
#include "view/imagesource.h"
#include "view/viewlayer.h"
#include "view/zoom.h"

#include <QAbstractScrollArea>
#include <QBasicTimer>
#include <functional>
#include <memory>
#include <optional>
#include <vector>

class StillImage;

// The kind of a view, fixed by the frame that makes it.
enum class ViewKind { Still = 0, Live = 1, Playback = 2, Ser = 3, Stitch = 4, Edf = 5 };

enum class MouseMode { Pan = 0, ImageSelect = 1, Measure = 2 };

enum class GridMode { None = 0, Automatic = 1, Fine = 2, Coarse = 3 };

// Shows an image source with zoom and scroll, and hands mouse and keys to the layers on top of it. What can be done
// with the picture is done elsewhere: this class knows where things are on the screen, and nothing more.
class CScopeView : public QAbstractScrollArea {
    Q_OBJECT
public:
    // The view owns the source.
    CScopeView(ViewKind kind, std::unique_ptr<ImageSource> source, QWidget* parent = nullptr);
    ~CScopeView() override;

    ViewKind Kind() const { return m_kind; }
    ImageSource& Source() const { return *m_source; }
    StillImage* Still() const { return m_still; } // null for live views and playback
    bool HasImage() const { return !m_source->Size().isEmpty(); }
    bool CanEditImage() const; // a still, and no layer forbids it

    // Layers. AddLayer returns the layer, which the view now owns.
    template <class Layer, class... Arguments> Layer* AddLayer(Arguments&&... arguments)
    {
        auto layer = std::make_unique<Layer>(std::forward<Arguments>(arguments)...);
        Layer* added = layer.get();
        InsertLayer(std::move(layer));
        return added;
    }
    template <class Layer> Layer* FindLayer() const
    {
        for (const auto& layer : m_layers)
            if (auto* found = dynamic_cast<Layer*>(layer.get())) return found;
        return nullptr;
    }
    void RemoveLayer(ViewLayer* layer);
    ViewLayer* LayerFor(EditAction action) const; // the layer that handles it now; null: it is applied to the image
    QString PasteHint() const;                    // why nothing can be pasted; empty: it can
    bool HasMeasurements() const;
    void AddLayerInfo(ImageInfo& info, const QTransform& toPicture = {}, QSize picture = {}) const;
    QString CalibrationName() const; // as the first layer that knows it has it
    bool MayClose();                 // asks every layer
    QStringList LossesBy(ViewEnd end, const QList<CScopeView*>& ending = {}) const;
    void NotifyPictureSaved(const ImageInfo& picture, const QString& path) const;
    void NotifyPictureOpened(const ImageInfo& picture, const CScopeView& opened) const;
    void AbortActions();
    void SetActive(bool active); // its window came to the front or left it

    // Zoom and scroll. A new image is shown whole, but not enlarged; until a zoom is chosen, it follows the size of the
    // window. The fixed point, in the widget's coordinates, keeps the image point below it; the centre otherwise.
    Zoom CurrentZoom() const { return m_zoom; }
    void SetZoomRatio(Zoom zoom, std::optional<QPointF> fixed = std::nullopt);
    void ZoomToFit();
    bool IsZoomFitting() const { return m_fit != Fit::None; }
    void ZoomToRect(const QRectF& image);
    void ScrollTo(QPointF image);           // brings an image point to the centre
    void OpenAt(Zoom zoom, QPointF centre); // the same, also while the view still gets its size
    QPointF ShownCentre() const { return m_map.ToImage(Centre()); }
    const ViewMap& Map() const { return m_map; }
    QPointF ClientToImage(QPointF client) const; // for the pointer: exact on every screen, also outside the image
    QPointF PointInPixel(QPointF client) const;  // the same, but surely in the pixel that is painted there
    QRectF GetImageRect() const;                 // the displayed image in the widget's coordinates

    // The selection: a rectangle in image pixels, always inside the image.
    const std::optional<QRectF>& Selection() const { return m_selection; }
    std::optional<QRect> SelectedPixels() const; // rounded, never empty
    void SetSelection(std::optional<QRectF> selection);

    MouseMode Mode() const { return m_mode; }
    void SetMode(MouseMode mode);
    GridMode Grid() const { return m_grid; }
    void SetGrid(GridMode mode);

    // A picture of what is shown, with all that layers paint into saved pictures. The map leads into that picture.
    PackedDib BurnMeasurements(const PackedDib& picture, const ExportOptions& options = {},
                               const ViewMap& map = {}) const;

signals:
    void ViewChanged(); // zoom, scroll position or size of the widget
    void SelectionChanged();
    void ModeChanged();
    void PointerMoved(std::optional<QPointF> image); // nothing when outside the image
    void ContextMenuRequested(QPoint global);

protected:
    void paintEvent(QPaintEvent*) override;
    void resizeEvent(QResizeEvent*) override;
    void scrollContentsBy(int dx, int dy) override;
    void wheelEvent(QWheelEvent*) override;
    void mousePressEvent(QMouseEvent*) override;
    void mouseMoveEvent(QMouseEvent*) override;
    void mouseReleaseEvent(QMouseEvent*) override;
    void mouseDoubleClickEvent(QMouseEvent*) override;
    void keyPressEvent(QKeyEvent*) override;
    void keyReleaseEvent(QKeyEvent*) override;
    void timerEvent(QTimerEvent*) override;
    bool viewportEvent(QEvent*) override;
    void contextMenuEvent(QContextMenuEvent*) override;

private:
    enum class Fit { None, Whole, NotEnlarged }; // what the zoom follows when a size changes
    struct Anchor {                              // a place of the widget and the image point that is to be there
        QPointF client, image;
    };

    void InsertLayer(std::unique_ptr<ViewLayer> layer);
    ViewLayer* Dispatch(const std::function<bool(ViewLayer&)>& takes); // to the top layer first
    void NotifyLayers(const std::function<void(ViewLayer&)>& notify);
    void UpdateImageLayout(SourceChange change);
    void OnImageMoved(const QTransform& moved);

    // The layout counts in the display's own pixels.
    QSize ScreenPixels(QSize widget) const;
    QSize ShownSize() const;
    Zoom ComputeFitZoomRatio() const;
    void UpdateLayout(const std::optional<Anchor>& anchor = std::nullopt); // zoom and scroll bars, then the map
    void UpdateMap();
    QPointF Centre() const { return QRectF(viewport()->rect()).center(); }

    LayerMouse MouseOf(const QMouseEvent& event) const;
    void MovePointer(const LayerMouse& mouse);
    void NotifyPointer();
    void UpdateCursor();

    const ViewKind m_kind;
    std::unique_ptr<ImageSource> m_source;
    StillImage* m_still;
    std::vector<std::unique_ptr<ViewLayer>> m_layers; // in painting order

    Zoom m_zoom;
    Fit m_fit = Fit::NotEnlarged;
    ViewMap m_map;
    double m_screen = 1;                         // display pixels for a unit of the widget
    std::optional<Anchor> m_anchor;              // of the last zoom
    std::optional<QPointF> m_centreBeforeResize; // the image point, until it is known where that went
    std::optional<QPointF> m_opensAt;            // the centre, until the view is next painted
    bool m_layingOut = false;

    std::optional<QRectF> m_selection;
    MouseMode m_mode = MouseMode::Pan;
    GridMode m_grid = GridMode::None;

    LayerMouse m_mouse; // as last seen
    bool m_mouseInside = false;
    ViewLayer* m_capturing = nullptr; // the layer that took the last press
    std::optional<QPointF> m_grabbed; // the image point that pans with the mouse
    QBasicTimer m_autoScroll;         // runs while something is dragged beyond the edge
};
