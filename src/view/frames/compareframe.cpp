/*
 * Shows two or four open views side by side in equal panes, and asks in a dialog which ones to
 * take. Each pane is a new CScopeView over a MirrorSource, which lets the original source do the
 * painting unless a still has to be widened to the range that all panes share. Signals keep it
 * together: a zoom or scroll in one pane is copied to the others, its pointer appears there as a
 * cross, and changes of an original update the title and range or close the window. The
 * constructor doesn't check its views, so CanCompare has to have accepted them before.
 */
#include "view/frames/compareframe.h"

#include "files/formats/storeddepth.h"
#include "platform/glossan/glossan.h"
#include "view/imagelist.h"
#include "view/scopeview.h"
#include "view/stillimage.h"
#include "view/videoview.h"
#include "view/viewlayer.h"
#include "widgets/dialogs.h"

#include <QDialogButtonBox>
#include <QGridLayout>
#include <QLabel>
#include <QPainter>
#include <QPointer>
#include <QScrollBar>

namespace {

// Shows what another view shows, as long as that lives.
class MirrorSource : public ImageSource {
public:
    explicit MirrorSource(ImageSource& source) : m_source(&source)
    {
        // Passed on as the mirror's own signal, so the pane hears of changes in the original.
        connect(&source, &ImageSource::Changed, this, &ImageSource::Changed);
    }
    // The window can outlive an original for a moment, because its Close is queued; until then the
    // mirror answers as an empty picture.
    QSize Size() const override { return m_source ? m_source->Size() : QSize(); }
    double Scale() const override { return m_source ? m_source->Scale() : 0; }
    void Paint(QPainter& painter, const ViewMap& map, const QRectF& clip) override
    {
        if (!m_source) return;
        const StillImage* still = Still();
        // The original paints itself unless it is a still with fewer sample bits than the shared
        // range, from a file that stores at least that many. With m_bits 16, a still of 12 bits is
        // widened if its file stores 16, but left alone if that stores 12.
        if (!still || SampleBits(still->Image()) >= m_bits || still->Info().storedBits < m_bits)
            return m_source->Paint(painter, map, clip);
        // Converting is done once for each image, not at each paint; m_original tells which image
        // the converted copy belongs to.
        if (!m_original.SharesWith(still->Image())) {
            m_original = still->Image();
            m_inRange.SetImage(WithSampleBits(m_original, m_bits));
        }
        PaintImage(painter, map, clip, m_inRange, Size());
    }
    void ReleaseMemory() override
    {
        m_original = {};
        m_inRange.Clear();
        if (m_source) m_source->ReleaseMemory();
    }
    PackedDib Copy(CaptureInfo* info) const override { return m_source ? m_source->Copy(info) : PackedDib(); }

    // A video or a vanished source counts as 0, so it never raises the common maximum.
    int StillBits() const { return Still() ? SampleBits(Still()->Image()) : 0; }

    // Shows a still over the range of so many bits, when its file has as many and only fewer were in use.
    void SetRange(int bits)
    {
        // An unchanged range stops here without a repaint. Otherwise m_original has to be emptied,
        // or Paint would take the copy made for the old range as current. The frame listens to the
        // originals and not to the mirrors, so this signal doesn't lead back to ShareRange.
        if (std::exchange(m_bits, bits) == bits) return;
        m_original = {};
        emit Changed(SourceChange::Pixels);
    }

private:
    const StillImage* Still() const { return qobject_cast<const StillImage*>(m_source.get()); }

    QPointer<ImageSource> m_source;
    int m_bits = 0;
    PackedDib m_original; // that m_inRange shows
    DisplayImage m_inRange;
};

// Its cells are equal to the pixel: a zoom at which a picture fits one pane then fits them all.
class EqualGrid : public QGridLayout {
public:
    explicit EqualGrid(QWidget* parent) : QGridLayout(parent)
    {
        setContentsMargins({});
        setSpacing(6);
    }
    void setGeometry(const QRect& rect) override
    {
        // Columns have one gap fewer than their number, so one spacing is added before dividing.
        // For two columns in 1001 pixels, (1001 + 6) % 2 leaves 1 to spare, and 1000 pixels give
        // two cells of 497 and the gap of 6.
        const int spareWidth = (rect.width() + spacing()) % columnCount();
        const int spareHeight = (rect.height() + spacing()) % rowCount();
        QGridLayout::setGeometry(rect.adjusted(0, 0, -spareWidth, -spareHeight));
    }
};

} // namespace

// A small cross where the pointer stands in another pane.
class PointerMark : public ViewLayer {
public:
    PointerMark() : ViewLayer(LayerOrder::Pipette) {}
    void Show(std::optional<QPointF> image)
    {
        if (image == m_image) return;
        m_image = image;
        emit Repaint();
    }
    void Paint(QPainter& painter, const ViewMap& map, const ExportOptions* saved) override
    {
        // Nothing is drawn into a saved picture: the cross belongs to the screen only.
        if (!m_image || saved) return;
        const QPointF at = map.ToClient(*m_image);
        const QPointF across(9, 0), down(0, 9);
        // The wide black line goes first and the thin white one over it, so the cross stands out
        // on bright and dark pictures alike.
        for (const auto& [color, width] : {std::pair(Qt::black, 3), std::pair(Qt::white, 1)}) {
            painter.setPen(QPen(color, width));
            painter.drawLine(at - across, at + across);
            painter.drawLine(at - down, at + down);
        }
    }

private:
    std::optional<QPointF> m_image;
};

CCompareFrame::CCompareFrame(Shell& shell, const QList<CScopeView*>& views, QWidget* parent)
    : ChildWindow(WindowKind::Compare, parent), m_shell(shell)
{
    setWindowTitle(glossan_string("ids_compare"));
    auto* grid = new EqualGrid(this);
    for (int i = 0; i < views.size(); ++i) {
        // Fills row by row: two views share one row, and the third of four starts the second row.
        grid->addWidget(AddPane(*views[i]), i / 2, i % 2);
        grid->setColumnStretch(i % 2, 1);
        grid->setRowStretch(i / 2, 1);
    }
    setFocusProxy(m_panes.first().view);
    // Only now, since the range is the maximum over all the panes.
    ShareRange();
}

// The first pane stands for all: the zoom box works on it, the others follow.
void CCompareFrame::OnActivated(bool active)
{
    m_shell.GetFrontView().Set(active ? m_panes.first().view : nullptr);
    // MirrorSource passes this on to the original as well, and a widened copy is made again at the
    // next paint.
    for (const Pane& pane : m_panes)
        if (!active) pane.view->Source().ReleaseMemory();
}

bool CCompareFrame::ShowsVideo() const
{
    return std::ranges::any_of(m_panes, [](const Pane& pane) { return IsVideo(*pane.view); });
}

QWidget* CCompareFrame::AddPane(const CScopeView& shown)
{
    ImageSource& source = shown.Source();
    auto* view = new CScopeView(shown.Kind(), std::make_unique<MirrorSource>(source));
    m_panes.append({view, view->AddLayer<PointerMark>()});
    // The lambdas hand over their own pane, so that SyncViews and ShowPointer can treat it
    // differently from the others.
    connect(view, &CScopeView::ViewChanged, this, [=, this] { SyncViews(*view); });
    connect(view, &CScopeView::PointerMoved, this, [=, this](auto image) { ShowPointer(*view, image); });

    auto* title = new QLabel;
    title->setAlignment(Qt::AlignCenter);
    // The width of the text is ignored, or a long name would widen its column and the panes would
    // no longer be equal.
    title->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
    const auto showTitle = [=, &shown] { title->setText(NameOf(shown)); };
    showTitle();
    // New pixels may have another depth, so the range is worked out again. Another size ends the
    // comparison, because one scroll position fits only pictures of equal size.
    connect(&source, &ImageSource::Changed, this, [=, this](SourceChange change) {
        if (change == SourceChange::State) showTitle();
        if (change == SourceChange::Pixels) ShareRange();
        if (change == SourceChange::Size) Close();
    });
    connect(&source, &ImageSource::Closed, this, &CCompareFrame::Close);

    auto* pane = new QWidget;
    auto* rows = new QVBoxLayout(pane);
    rows->setContentsMargins({});
    rows->addWidget(title);
    rows->addWidget(view, 1);
    return pane;
}

// Each picture of a series may use another part of its 16 bits. Side by side, equal numbers have to look equal.
void CCompareFrame::ShareRange()
{
    const auto sourceOf = [](const Pane& pane) -> auto&
    {
        // The cast holds because AddPane gives every pane a MirrorSource.
        return static_cast<MirrorSource&>(pane.view->Source());
    };
    // Stills of 12 and 16 bits give 16 for all. Without any still it stays 0, and each original
    // paints itself.
    int bits = 0;
    for (const Pane& pane : m_panes)
        bits = std::max(bits, sourceOf(pane).StillBits());
    for (const Pane& pane : m_panes)
        sourceOf(pane).SetRange(bits);
}

// All panes are of one size, so one scroll position fits them all.
void CCompareFrame::SyncViews(const CScopeView& moved)
{
    // Zooming or scrolling the other panes can make them report a change in turn, which would come
    // back here.
    if (m_syncing) return;
    m_syncing = true;
    for (const Pane& pane : m_panes) {
        if (pane.view == &moved) continue;
        // Only when it differs: the pane that fits its image to the window goes on doing so.
        if (!(pane.view->CurrentZoom() == moved.CurrentZoom())) pane.view->SetZoomRatio(moved.CurrentZoom());
        // After the zoom, since a scroll bar cuts its value to its range, and that depends on the
        // zoom.
        pane.view->horizontalScrollBar()->setValue(moved.horizontalScrollBar()->value());
        pane.view->verticalScrollBar()->setValue(moved.verticalScrollBar()->value());
    }
    m_syncing = false;
}

void CCompareFrame::ShowPointer(const CScopeView& at, std::optional<QPointF> image)
{
    if (m_syncing) return;
    // The pane under the pointer hides its mark. When the pointer has no image position, all marks
    // go.
    for (const Pane& pane : m_panes)
        pane.mark->Show(pane.view == &at ? std::nullopt : image);
}

// Later, since a view or its image is just changing.
void CCompareFrame::Close()
{
    // With this as the context, the call is dropped if the window is destroyed first.
    QMetaObject::invokeMethod(
        this,
        [this] {
            if (m_shell.Windows().contains(this)) m_shell.CloseWindow(this); // it may have closed with its images
        },
        Qt::QueuedConnection);
}

bool CanCompare(const QList<CScopeView*>& views)
{
    // The count is tested first, as an empty list has no first view. An empty size means that
    // there is no picture to compare.
    if (views.size() != 2 && views.size() != 4) return false;
    const QSize size = views.first()->Source().Size();
    return !size.isEmpty() &&
           std::ranges::all_of(views, [&](const CScopeView* view) { return view->Source().Size() == size; });
}

bool IsVideoCompared(Shell& shell)
{
    return std::ranges::any_of(shell.Windows(), [](const ChildWindow* window) {
        // The kind is tested before the cast, which is valid only for a comparison.
        return window->Kind() == WindowKind::Compare && static_cast<const CCompareFrame*>(window)->ShowsVideo();
    });
}

QList<CScopeView*> ComparableViews(Shell& shell, const CScopeView& view)
{
    // While a comparison shows a video, a video gets no partners at all and a still isn't offered
    // the video windows.
    const bool videoTaken = IsVideoCompared(shell);
    if (videoTaken && IsVideo(view)) return {};
    QList<CScopeView*> views = shell.OpenViewList();
    for (ChildWindow* window : shell.Windows())
        if (!videoTaken && window->View() && IsVideo(*window->View())) views << window->View();
    views.removeIf(
        [&](const CScopeView* other) { return other == &view || other->Source().Size() != view.Source().Size(); });
    return views;
}

void CompareImages(Shell& shell, CScopeView& view)
{
    QDialog dialog(shell.Window());
    dialog.setWindowTitle(glossan_string("ids_compare"));
    auto* rows = new QVBoxLayout(&dialog);
    auto* question = new QLabel(glossan_string("ids_comparewith", {NameOf(view)}));
    question->setWordWrap(true); // names may be long
    rows->addWidget(question);
    auto* list = new ImageList(ComparableViews(shell, view));
    rows->addWidget(list);
    QDialogButtonBox* buttons = MakeOkCancel(&dialog);
    rows->addWidget(buttons);

    // The view that was asked for comes first, so it becomes the pane that the zoom box works on.
    const auto chosen = [&] { return QList<CScopeView*>{&view} + list->Checked(); };
    const auto enable = [&] { buttons->button(QDialogButtonBox::Ok)->setEnabled(CanCompare(chosen())); };
    QObject::connect(list, &QListWidget::itemChanged, &dialog, enable);
    if (list->count() == 1) list->Check(0);
    // Sets the button's first state: with nothing ticked there is only one view, which CanCompare
    // refuses; one or three ticks are accepted.
    enable();
    if (dialog.exec() == QDialog::Accepted) shell.CreateChildFrame(new CCompareFrame(shell, chosen()));
}
