#include "files/browser/thumbnailview.h"

#include "files/browser/thumbnails.h"
#include "platform/glossan/glossan.h"
#include "view/imagelist.h"
#include "view/scopeview.h"
#include "view/shell.h"
#include "view/stillimage.h"
#include "widgets/messages.h"

#include <QApplication>
#include <QPainter>
#include <QVBoxLayout>

namespace {
constexpr int kStripBox = 128, kStripMargin = 4;

// Never enlarged.
QImage StripPicture(ImageSource& source, int box)
{
    const QSize size = source.Size();
    if (size.isEmpty()) return {};
    const int longer = std::max(size.width(), size.height());
    const ViewMap map{std::min(1.0, double(box) / longer), {}};
    QImage picture(ThumbnailSize(size, box), QImage::Format_RGB32);
    picture.fill(Qt::black);
    QPainter painter(&picture);
    source.Paint(painter, map, picture.rect());
    source.ReleaseMemory(); // or a strip of many images would fill it
    return picture;
}
} // namespace

ThumbnailModel::ThumbnailModel(Shell& shell)
{
    using enum WindowKind;
    for (const WindowKinds kinds : {WindowKinds{Live}, WindowKinds{Image, Stitch, Edf}})
        for (ChildWindow* window : shell.Windows())
            if (kinds.Has(window->Kind())) Add(window);
    connect(&shell.Events(), &ShellEvents::WindowOpened, this, [this](ChildWindow* window) {
        if (WindowKinds{Live, Playback, Image, Stitch, Edf}.Has(window->Kind())) Add(window);
    });
    connect(&shell.Events(), &ShellEvents::WindowClosed, this, &ThumbnailModel::Remove);
}

int ThumbnailModel::RowOf(const ChildWindow* window) const
{
    const auto found = std::ranges::find(m_items, window, &TThumbnail::window);
    return found == m_items.end() ? -1 : int(found - m_items.begin());
}

void ThumbnailModel::Add(ChildWindow* window)
{
    beginInsertRows({}, rowCount(), rowCount());
    m_items.push_back({window});
    endInsertRows();
    connect(&window->View()->Source(), &ImageSource::Changed, this, [this, window] { InvalidateThumbnail(window); });
    emit StateChanged();
}

void ThumbnailModel::Remove(ChildWindow* window)
{
    const int row = RowOf(window);
    if (row < 0) return;
    beginResetModel();
    m_items.erase(m_items.begin() + row);
    endResetModel();
    emit StateChanged();
}

void ThumbnailModel::InvalidateThumbnail(const ChildWindow* window)
{
    const int row = RowOf(window);
    if (row < 0) return;
    m_items[row].picture = {};
    emit dataChanged(index(row), index(row));
}

QVariant ThumbnailModel::data(const QModelIndex& index, int role) const
{
    if (!index.isValid()) return {}; // the current one of an empty view, which Copy asks for
    const TThumbnail& item = m_items[index.row()];
    if (role == CellView::kSelectionOrderRole) return item.selectionOrder;
    if (role == Qt::DisplayRole || role == Qt::ToolTipRole) return NameOf(*item.window->View());
    if (role != Qt::DecorationRole) return {};
    if (item.picture.isNull())
        Guarded([&] {
            const double ratio = qApp->devicePixelRatio(); // of the finest screen: the window may go there
            item.picture = StripPicture(item.window->View()->Source(), int(kStripBox * ratio));
            item.picture.setDevicePixelRatio(ratio);
        });
    return item.picture;
}

bool ThumbnailModel::setData(const QModelIndex& index, const QVariant& value, int role)
{
    if (role != CellView::kSelectionOrderRole) return false;
    m_items[index.row()].selectionOrder = value.toInt();
    return true;
}

CThumbnailView::CThumbnailView(Shell& shell, ThumbnailModel& model) : CellView(model)
{
    const int side = kStripBox + 2 * kStripMargin, captionHeight = fontMetrics().height() + 4;
    SetCell({{side, side + captionHeight}, kStripMargin, kStripBox});
    connect(this, &CellView::doubleClicked,
            [&shell, &model](const QModelIndex& index) { shell.Activate(model.Items()[index.row()].window); });
    connect(this, &CellView::EnterPressed, [this] {
        if (currentIndex().isValid()) emit doubleClicked(currentIndex());
    });
}

CThumbnailFrame::CThumbnailFrame(Shell& shell)
    : ChildWindow(WindowKind::Strip), m_shell(shell), m_model(shell), m_view(new CThumbnailView(shell, m_model))
{
    setWindowTitle(glossan_string("ids_thumbnail"));
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(m_view);
    setFocusProxy(m_view);

    connect(&m_model, &ThumbnailModel::StateChanged, this, &ChildWindow::StateChanged);
    connect(m_view, &CellView::SelectionChanged, this, &ChildWindow::StateChanged);
}

CThumbnailFrame::~CThumbnailFrame()
{
    delete m_view; // before its model
}

QList<ChildWindow*> CThumbnailFrame::WindowsOfCells(bool selected) const
{
    QList<ChildWindow*> windows;
    for (const TThumbnail& item : m_model.Items())
        if ((item.selectionOrder > 0) == selected) windows << item.window;
    return windows;
}

QList<ChosenImage> CThumbnailFrame::Images(bool onlySelected) const
{
    QList<ChosenImage> images;
    for (const TThumbnail& item : m_model.Items())
        if (!onlySelected || item.selectionOrder > 0)
            images.push_back(ChosenImage::OfView(*item.window->View(), item.selectionOrder));
    return images;
}

// A live picture asks about measurements that no capture has any more: so it closes after these.
static QList<ChildWindow*> CapturesFirst(QList<ChildWindow*> windows)
{
    std::ranges::stable_partition(windows, [](ChildWindow* window) { return window->View()->Still() != nullptr; });
    return windows;
}

void CThumbnailFrame::CloseWindows(bool selected)
{
    for (ChildWindow* window : CapturesFirst(WindowsOfCells(selected)))
        if (m_shell.Windows().contains(window)) m_shell.CloseWindow(window); // a camera may go during a question
    m_shell.Activate(this);                                                  // a window that asks comes to the front
}

// One question stands for all those whether to save. A window that refuses for another reason stays as it was.
void CThumbnailFrame::DiscardSelectedWindows()
{
    const QList<ChildWindow*> selected = CapturesFirst(WindowsOfCells(true));
    const auto unsavedCount = std::ranges::count_if(selected, &ChildWindow::NeedsSaving);
    const QString what = selected.size() == 1 ? NameOf(*selected.first()->View())
                                              : glossan_string("ids_stripimages", {QString::number(selected.size())});
    const QString question = unsavedCount ? glossan_string("ids_stripdiscard", {what, QString::number(unsavedCount)})
                                          : glossan_string("ids_stripclose", {what});
    if (!AskYesNo(this, question, DefaultAnswer::No)) return;
    for (ChildWindow* window : selected) {
        if (!m_shell.Windows().contains(window)) continue;
        StillImage* unsaved = window->NeedsSaving() ? window->View()->Still() : nullptr;
        if (unsaved) unsaved->MarkSaved();
        if (!m_shell.CloseWindow(window) && unsaved) unsaved->MarkUnsaved();
    }
}

bool CThumbnailFrame::TakesEdit(EditAction action)
{
    if (action == EditAction::SelectAll) return true;
    return (action == EditAction::Delete || action == EditAction::SelectNone) && !WindowsOfCells(true).isEmpty();
}

void CThumbnailFrame::Edit(EditAction action)
{
    if (action == EditAction::SelectAll) m_view->selectAll();
    if (action == EditAction::SelectNone) m_view->clearSelection();
    if (action == EditAction::Delete) DiscardSelectedWindows();
}
