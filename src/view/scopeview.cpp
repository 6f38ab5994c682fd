#include "view/scopeview.h"

#include "base/failure.h"
#include "image/convert.h"
#include "view/keypointer.h"
#include "view/stillimage.h"

#include <QAccessibleWidget>
#include <QPaintEvent>
#include <QPainter>
#include <QScrollBar>
#include <algorithm>
#include <cmath>
#include <ranges>

// Layers, layout and painting. Mouse and keys are in scopeviewinput.cpp.

namespace {
// Qt takes the view for a part of the layout, and screen readers say nothing when such a part gets the focus.
QAccessibleInterface* SpokenView(const QString& type, QObject* object)
{
    if (type != QLatin1String(CScopeView::staticMetaObject.className())) return nullptr;
    return new QAccessibleWidget(static_cast<CScopeView*>(object), QAccessible::Graphic);
}
} // namespace

CScopeView::CScopeView(ViewKind kind, std::unique_ptr<ImageSource> source, QWidget* parent)
    : QAbstractScrollArea(parent), m_kind(kind), m_source(std::move(source)),
      m_still(qobject_cast<StillImage*>(m_source.get()))
{
    setFrameShape(QFrame::NoFrame);
    setFocusPolicy(Qt::StrongFocus);
    viewport()->setMouseTracking(true);
    viewport()->setAttribute(Qt::WA_OpaquePaintEvent);
    new KeyPointer(*this);
    QAccessible::installFactory(SpokenView);
    connect(m_source.get(), &ImageSource::Changed, this, &CScopeView::UpdateImageLayout);
    connect(m_source.get(), &ImageSource::Moved, this, &CScopeView::OnImageMoved);
    if (m_still) m_still->History().SetLock([this] { return !CanEditImage(); });
}

// A layer that ends may still tell of changes, and who hears of them looks through the layers.
CScopeView::~CScopeView()
{
    emit m_source->Closed(); // for those that came to it after its window had closed
    const auto ending = std::exchange(m_layers, {});
}

bool CScopeView::CanEditImage() const
{
    return m_still && m_kind != ViewKind::Ser && HasImage() &&
           std::ranges::all_of(m_layers, [](const auto& layer) { return layer->MayEdit(); });
}

void CScopeView::InsertLayer(std::unique_ptr<ViewLayer> layer)
{
    connect(layer.get(), &ViewLayer::Repaint, viewport(), qOverload<>(&QWidget::update));
    const auto place = std::ranges::upper_bound(m_layers, layer->Order(), {}, [](const auto& l) { return l->Order(); });
    m_layers.insert(place, std::move(layer));
    viewport()->update();
}

void CScopeView::RemoveLayer(ViewLayer* layer)
{
    if (m_capturing == layer) m_capturing = nullptr;
    std::erase_if(m_layers, [layer](const auto& l) { return l.get() == layer; });
    viewport()->update();
}

void CScopeView::NotifyLayers(const std::function<void(ViewLayer&)>& notify)
{
    for (const auto& layer : m_layers)
        Guarded([&] { notify(*layer); });
}

ViewLayer* CScopeView::Dispatch(const std::function<bool(ViewLayer&)>& takes)
{
    for (const auto& layer : m_layers | std::views::reverse) {
        bool taken = false;
        if (!Guarded([&] { taken = takes(*layer); }) || taken) return layer.get();
    }
    return nullptr;
}

ViewLayer* CScopeView::LayerFor(EditAction action) const
{
    for (const auto& layer : m_layers | std::views::reverse)
        if (layer->TakesEdit(action)) return layer.get();
    return nullptr;
}

QString CScopeView::PasteHint() const
{
    for (const auto& layer : m_layers)
        if (QString hint = layer->PasteHint(); !hint.isEmpty()) return hint;
    return {};
}

bool CScopeView::HasMeasurements() const
{
    return std::ranges::any_of(m_layers, &ViewLayer::HasMeasurements);
}

void CScopeView::AddLayerInfo(ImageInfo& info, const QTransform& toPicture, QSize picture) const
{
    for (const auto& layer : m_layers)
        layer->AddInfo(info, toPicture, picture);
}

QString CScopeView::CalibrationName() const
{
    for (const auto& layer : m_layers)
        if (QString name = layer->CalibrationName(); !name.isEmpty()) return name;
    return {};
}

bool CScopeView::MayClose()
{
    return std::ranges::all_of(m_layers, [](const auto& layer) { return layer->MayClose(); });
}

QStringList CScopeView::LossesBy(ViewEnd end, const QList<CScopeView*>& ending) const
{
    QStringList losses;
    for (const auto& layer : m_layers)
        if (const QString loss = layer->LossBy(end, ending); !loss.isEmpty()) losses << loss;
    return losses;
}

void CScopeView::NotifyPictureSaved(const ImageInfo& picture, const QString& path) const
{
    for (const auto& layer : m_layers)
        layer->OnPictureSaved(picture, path);
}

void CScopeView::NotifyPictureOpened(const ImageInfo& picture, const CScopeView& opened) const
{
    for (const auto& layer : m_layers)
        layer->OnPictureOpened(picture, opened);
}

void CScopeView::AbortActions()
{
    NotifyLayers([](ViewLayer& layer) { layer.Abort(); });
    m_capturing = nullptr;
    m_grabbed.reset();
    UpdateCursor();
}

void CScopeView::SetActive(bool active)
{
    if (!active) AbortActions();
    if (!active) m_source->ReleaseMemory();
    NotifyLayers([active](ViewLayer& layer) { layer.OnActivated(active); });
    if (!active) m_mouseInside = false;
    const auto findPointer = [this] { // which may rest where the view comes to the front
        if (!isVisible()) return;
        if (!m_mouseInside) {
            const QPointF place = PointerIn(*viewport());
            m_mouse = MouseOf({QEvent::MouseMove, place, viewport()->mapToGlobal(place), {}, {}, {}});
        }
        m_mouseInside = viewport()->rect().contains(m_mouse.client.toPoint());
        NotifyPointer();
    };
    if (active) QMetaObject::invokeMethod(this, findPointer, Qt::QueuedConnection); // once it has its place
}

void CScopeView::UpdateImageLayout(SourceChange change)
{
    if (change == SourceChange::Size) {
        m_centreBeforeResize = ShownCentre();
        SetSelection(std::nullopt);
        UpdateLayout();
    }
    if (change == SourceChange::Pixels) {
        m_centreBeforeResize.reset();
        viewport()->update();
        if (m_mouseInside) NotifyPointer(); // another value below it; else another view may be telling of its own
    }
    NotifyLayers([change](ViewLayer& layer) { layer.OnSourceChanged(change); });
}

// After a crop or a turn, and after undoing one, the view shows the same part of the specimen.
void CScopeView::OnImageMoved(const QTransform& moved)
{
    if (const auto centre = std::exchange(m_centreBeforeResize, std::nullopt)) ScrollTo(moved.map(*centre));
    NotifyLayers([&](ViewLayer& layer) { layer.OnImageMoved(moved); });
}

QSize CScopeView::ScreenPixels(QSize widget) const
{
    return {int(widget.width() * m_screen), int(widget.height() * m_screen)};
}

QSize CScopeView::ShownSize() const
{
    const QSize image = m_source->Size();
    return {ShownLength(image.width(), m_zoom.Ratio()), ShownLength(image.height(), m_zoom.Ratio())};
}

// The pointer stands on a whole pixel of the display, and the image begins on one. On a scaled screen, the widget's
// units only nearly tell which.
QPointF CScopeView::ClientToImage(QPointF client) const
{
    const QPoint shown = (client * m_screen).toPoint() - (m_map.origin * m_screen).toPoint();
    return QPointF(shown) * m_zoom.den / m_zoom.num;
}

// An image is painted from the middle of each pixel of the display, at whose edge may still be the one before.
QPointF CScopeView::PointInPixel(QPointF client) const
{
    const auto inPixel = [this](double place, int side) {
        const double covered = std::min(1 / m_zoom.Ratio(), double(side)); // a single row is shown at every zoom
        return std::max(place, PixelBelow(place + covered / 2));
    };
    const QPointF place = ClientToImage(client);
    const QSize size = m_source->Size();
    return {inPixel(place.x(), size.width()), inPixel(place.y(), size.height())};
}

QRectF CScopeView::GetImageRect() const
{
    return HasImage() ? QRectF(m_map.origin, QSizeF(ShownSize()) / m_screen) : QRectF();
}

Zoom CScopeView::ComputeFitZoomRatio() const
{
    return Zoom::Fit(m_source->Size(), ScreenPixels(maximumViewportSize()));
}

void CScopeView::UpdateLayout(const std::optional<Anchor>& anchor)
{
    m_screen = devicePixelRatioF();
    if (m_fit != Fit::None) {
        const Zoom largest = m_fit == Fit::Whole ? Zoom{16, 1} : Zoom{1, 1};
        m_zoom = ComputeFitZoomRatio();
        if (m_zoom.Ratio() > largest.Ratio()) m_zoom = largest;
    }

    const QSize shown = ShownSize(), room = ScreenPixels(viewport()->size());
    const QSize maxRoom = ScreenPixels(maximumViewportSize());
    const bool fits = shown.width() <= maxRoom.width() && shown.height() <= maxRoom.height();
    const auto setUp = [&](QScrollBar* bar, int shownLength, int roomLength, double anchorValue) {
        bar->setRange(0, fits ? 0 : std::max(0, shownLength - roomLength));
        bar->setPageStep(roomLength);
        bar->setSingleStep(std::max(1, roomLength / 20));
        if (anchor) bar->setValue(int(std::lround(anchorValue)));
    };
    const QPointF value = anchor ? anchor->image * m_zoom.Ratio() - anchor->client * m_screen : QPointF();
    m_layingOut = true;
    setUp(horizontalScrollBar(), shown.width(), room.width(), value.x());
    setUp(verticalScrollBar(), shown.height(), room.height(), value.y());
    m_layingOut = false;
    UpdateMap();
}

// The image begins on a whole pixel of the display, so that 1/1 stays sharp.
void CScopeView::UpdateMap()
{
    const QSize shown = ShownSize(), room = ScreenPixels(viewport()->size());
    const auto origin = [](int shownLength, int roomLength, const QScrollBar* bar) {
        return shownLength > roomLength ? -bar->value() : (roomLength - shownLength) / 2;
    };
    m_map.scale = m_zoom.Ratio() / m_screen;
    m_map.origin = QPointF(origin(shown.width(), room.width(), horizontalScrollBar()),
                           origin(shown.height(), room.height(), verticalScrollBar())) /
                   m_screen;
    viewport()->update();
    NotifyLayers([](ViewLayer& layer) { layer.OnViewChanged(); });
    emit ViewChanged();
    NotifyPointer();
}

void CScopeView::SetZoomRatio(Zoom zoom, std::optional<QPointF> fixed)
{
    const QPointF client = fixed.value_or(Centre());
    QPointF image = m_map.ToImage(client);
    // Each step rounds to whole pixels. Zooming on at one place keeps the point it began with, so nothing drifts.
    if (m_anchor && m_anchor->client == client &&
        (m_map.ToClient(m_anchor->image) - client).manhattanLength() * m_screen < 1.01)
        image = m_anchor->image;
    m_anchor = Anchor{client, image};

    m_fit = Fit::None;
    m_zoom = Zoom::Clamped(zoom);
    const Zoom whole = ComputeFitZoomRatio();
    if (zoom.Ratio() < m_zoom.Ratio() && whole.Ratio() < m_zoom.Ratio()) // a huge image can still be seen whole
        m_zoom = zoom.Ratio() > whole.Ratio() ? zoom : whole;
    UpdateLayout(m_anchor);
}

void CScopeView::ZoomToFit()
{
    m_fit = Fit::Whole;
    UpdateLayout();
}

void CScopeView::ZoomToRect(const QRectF& image)
{
    // Between the scroll bars, which come up only after this. A pixel more, since the place is rounded to whole ones.
    const QSize taken(verticalScrollBar()->sizeHint().width() + 1, horizontalScrollBar()->sizeHint().height() + 1);
    OpenAt(Zoom::Fit(image.toAlignedRect().size(), ScreenPixels(maximumViewportSize() - taken)), image.center());
}

void CScopeView::ScrollTo(QPointF image)
{
    UpdateLayout(Anchor{Centre(), image});
}

void CScopeView::OpenAt(Zoom zoom, QPointF centre)
{
    m_opensAt = centre;
    SetZoomRatio(zoom);
    ScrollTo(centre);
}

std::optional<QRect> CScopeView::SelectedPixels() const
{
    if (!m_selection) return std::nullopt;
    const QSize image = m_source->Size();
    const int left = std::min(int(std::lround(m_selection->left())), image.width() - 1);
    const int top = std::min(int(std::lround(m_selection->top())), image.height() - 1);
    const int right = std::max(int(std::lround(m_selection->right())), left + 1);
    const int bottom = std::max(int(std::lround(m_selection->bottom())), top + 1);
    return QRect(left, top, right - left, bottom - top);
}

void CScopeView::SetSelection(std::optional<QRectF> selection)
{
    if (selection) selection = selection->normalized() & QRectF(QPointF(), m_source->Size());
    if (selection && selection->isEmpty()) selection.reset();
    if (selection == m_selection) return;
    m_selection = selection;
    viewport()->update();
    NotifyLayers([](ViewLayer& layer) { layer.OnSelectionChanged(); });
    emit SelectionChanged();
}

void CScopeView::SetMode(MouseMode mode)
{
    if (mode == m_mode) return;
    AbortActions();
    m_mode = mode;
    UpdateCursor();
    viewport()->update();
    emit ModeChanged();
}

void CScopeView::SetGrid(GridMode mode)
{
    m_grid = mode;
    viewport()->update();
}

PackedDib CScopeView::BurnMeasurements(const PackedDib& picture, const ExportOptions& options, const ViewMap& map) const
{
    const auto isBurnt = [&options](const auto& layer) {
        return options.layers.empty() ? layer->HasSavedMarks() : std::ranges::count(options.layers, layer->Order()) > 0;
    };
    if (picture.IsNull() || std::ranges::none_of(m_layers, isBurnt)) return picture;
    const bool deep = picture.Kind() == PixelKind::Gray16 || picture.Kind() == PixelKind::Bgr48;
    QImage canvas =
        deep ? ImageFromDib(picture).convertToFormat(QImage::Format_RGBX64) : ImageFromDib(ExpandDibTo24(picture));
    QPainter painter(&canvas);
    for (const auto& layer : m_layers | std::views::filter(isBurnt)) {
        painter.save();
        layer->Paint(painter, map, &options);
        painter.restore();
    }
    painter.end();
    PackedDib result = DibFromImage(canvas);
    result.SetResolution(picture.Header().biXPelsPerMeter, picture.Header().biYPelsPerMeter);
    return result;
}

void CScopeView::paintEvent(QPaintEvent* event)
{
    if (m_screen != devicePixelRatioF()) UpdateLayout(); // the window went to another screen
    m_opensAt.reset();
    Guarded([&] {
        // A neutral grey around the image: a tinted one would change how its colours look.
        const int windows = qGray(palette().color(QPalette::Window).rgb());
        const int level = windows > 127 ? windows * 4 / 5 : windows * 3 / 4;
        QPainter painter(viewport());
        for (const QRect& rect : event->region()) {
            if (!GetImageRect().contains(rect)) painter.fillRect(rect, QColor(level, level, level));
            m_source->Paint(painter, m_map, rect);
        }
        for (const auto& layer : m_layers) {
            painter.save();
            layer->Paint(painter, m_map, nullptr);
            painter.restore();
        }
    });
}

void CScopeView::resizeEvent(QResizeEvent*)
{
    UpdateLayout(m_opensAt ? std::optional(Anchor{Centre(), *m_opensAt}) : std::nullopt);
}

void CScopeView::scrollContentsBy(int, int)
{
    if (!m_layingOut) UpdateMap();
}
