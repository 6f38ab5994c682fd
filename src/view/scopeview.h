#pragma once

#include "view/childwindow.h"
#include "view/imagesource.h"
#include "view/viewlayer.h"
#include "view/zoom.h"

#include <QAbstractScrollArea>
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
    bool MayClose(); // asks every layer
    void AbortActions();

    // Zoom and scroll. The fixed point, in the widget's coordinates, keeps the image point below it; the centre
    // otherwise.
    Zoom CurrentZoom() const { return m_zoom; }
    void SetZoomRatio(Zoom zoom, std::optional<QPointF> fixed = std::nullopt);
    void ZoomToFit();
    void ZoomToRect(const QRectF& image);
    void ScrollTo(QPointF image); // brings an image point to the centre
    const ViewMap& Map() const { return m_map; }
    QRectF GetImageRect() const; // the displayed image in the widget's coordinates

    // The selection: a rectangle in image pixels, always inside the image.
    const std::optional<QRectF>& Selection() const { return m_selection; }
    std::optional<QRect> SelectedPixels() const; // rounded, never empty
    void SetSelection(std::optional<QRectF> selection);

    MouseMode Mode() const { return m_mode; }
    void SetMode(MouseMode mode);
    GridMode Grid() const { return m_grid; }
    void SetGrid(GridMode mode);

    // The picture with everything that layers paint into saved pictures, in its full resolution.
    PackedDib CopyWithLayers() const;

signals:
    void ViewChanged(); // zoom, scroll position or size of the widget
    void SelectionChanged();
    void ModeChanged();
    void PointerMoved(std::optional<QPointF> image); // nothing when outside the image
    void ContextMenuWanted(QPoint global);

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
    bool viewportEvent(QEvent*) override;
    void contextMenuEvent(QContextMenuEvent*) override;

private:
    void InsertLayer(std::unique_ptr<ViewLayer> layer);
    void UpdateLayout(); // map and scroll bars follow from size, zoom and widget
    void OnSourceChanged(SourceChange change);
    LayerMouse MouseOf(const QMouseEvent& event) const;

    const ViewKind m_kind;
    std::unique_ptr<ImageSource> m_source;
    StillImage* m_still;
    std::vector<std::unique_ptr<ViewLayer>> m_layers; // in painting order
    ViewLayer* m_capturing = nullptr;                 // the layer that took the last press
    Zoom m_zoom;
    ViewMap m_map;
    std::optional<QRectF> m_selection;
    MouseMode m_mode = MouseMode::Pan;
    GridMode m_grid = GridMode::None;
    std::optional<QPoint> m_panFrom;
};
