#include "files/browser/browseview.h"

#include "files/browser/fileoperations.h"
#include "files/browser/settings.h"
#include "platform/glossan/glossan.h"
#include "platform/glossan/sizetext.h"
#include "view/imageoffile.h"
#include "view/shell.h"

#include <QApplication>
#include <QClipboard>
#include <QDrag>
#include <QDropEvent>
#include <QFileInfo>
#include <QMimeData>
#include <QPainter>
#include <QScrollBar>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace {
constexpr int kLargeMargin = 8, kLargeCaptionHeight = 24;
constexpr int kSmallMargin = 6, kSmallCaptionWidth = 144, kSmallGap = 8;
constexpr CellView::Cell kLargeCell{
    {kLargeThumbBox + 2 * kLargeMargin, kLargeThumbBox + 2 * kLargeMargin + kLargeCaptionHeight},
    kLargeMargin,
    kLargeThumbBox};
constexpr CellView::Cell kSmallCell{
    {kSmallCaptionWidth + 2 * kSmallMargin + kSmallGap, kSmallThumbBox + 2 * kSmallMargin},
    kSmallMargin,
    kSmallThumbBox,
    true};

ChosenImage ImageOfItem(const TBrowseItem& item)
{
    const Thumbnails& known = item.thumbnails;
    ChosenImage image = ImageOfFile(item.Source());
    image.size = known.imageSize;
    image.bitCount = known.bitCount == 8 && !known.isGray ? 24 : known.bitCount; // a palette counts as colour
    image.selectionOrder = item.selectionOrder;
    return image;
}

const QMimeData* ClipboardData()
{
    return QApplication::clipboard()->mimeData();
}

QStringList CopiedFiles()
{
    const QStringList files = FilesOfMime(ClipboardData());
    if (files.isEmpty()) throw Failure("ids_browsenofiles");
    return files;
}
} // namespace

CBrowseView::CBrowseView(BrowseModel& model) : CellView(model), m_model(model)
{
    setAcceptDrops(true);
    viewport()->setAcceptDrops(true);
}

void CBrowseView::ShowLargeIcons(bool large)
{
    m_model.ShowLargeThumbnails(large);
    SetCell(large ? kLargeCell : kSmallCell);
}

QStringList CBrowseView::SelectedPaths() const
{
    QStringList paths;
    for (const TBrowseItem* item : m_model.Selected())
        paths << item->path;
    return paths;
}

// Whatever has moved the cells, those that are painted get their thumbnails first.
void CBrowseView::paintEvent(QPaintEvent* event)
{
    m_model.SetFirstVisibleIndex(FirstVisibleIndex());
    CellView::paintEvent(event);
    if (!m_model.Items().empty()) return;
    QPainter painter(viewport());
    painter.setPen(palette().color(QPalette::PlaceholderText));
    painter.drawText(viewport()->rect(), Qt::AlignCenter | Qt::TextWordWrap,
                     glossan_string(m_model.IsReading() ? "ids_browsewaiting" : "ids_browseempty"));
}

void CBrowseView::startDrag(Qt::DropActions)
{
    auto* drag = new QDrag(this);
    drag->setMimeData(MimeOfFiles(SelectedPaths()));
    if (currentIndex().isValid())
        drag->setPixmap(QPixmap::fromImage(currentIndex().data(Qt::DecorationRole).value<QImage>()));
    drag->exec(Qt::CopyAction | Qt::MoveAction | Qt::LinkAction, Qt::CopyAction);
}

Qt::DropAction CBrowseView::DropActionFor(Qt::KeyboardModifiers keys, bool isFromSelf)
{
    const bool control = keys & Qt::ControlModifier, alt = keys & Qt::AltModifier;
    if (control && keys & Qt::ShiftModifier) return Qt::LinkAction;
    if (isFromSelf) return alt ? Qt::LinkAction : Qt::IgnoreAction;
    return control ? Qt::CopyAction : alt ? Qt::LinkAction : Qt::MoveAction;
}

Qt::DropAction CBrowseView::ActionOf(const QDropEvent& event) const
{
    const Qt::DropAction action = DropActionFor(event.modifiers(), event.source() == this);
    return action == Qt::MoveAction && !(event.possibleActions() & action) ? Qt::CopyAction : action;
}

// Also what is refused for now: a key may be pressed yet, and the main window would take it and open it.
void CBrowseView::dragEnterEvent(QDragEnterEvent* event)
{
    event->setAccepted(!m_model.Folder().isEmpty() && !FilesOfMime(event->mimeData()).isEmpty());
}

void CBrowseView::dragMoveEvent(QDragMoveEvent* event)
{
    const Qt::DropAction action = ActionOf(*event);
    // Told of a move, the other program would delete what we haven't moved yet. On X11 it learns of it here.
    event->setDropAction(action == Qt::MoveAction ? Qt::CopyAction : action);
    event->setAccepted(action != Qt::IgnoreAction);
}

void CBrowseView::dropEvent(QDropEvent* event)
{
    const Qt::DropAction action = ActionOf(*event);
    event->setDropAction(Qt::CopyAction);
    event->accept();
    if (action == Qt::IgnoreAction) return;
    // Later: the other program waits for its answer.
    QMetaObject::invokeMethod(
        this, [=, this, paths = FilesOfMime(event->mimeData())] { emit FilesDropped(paths, action); },
        Qt::QueuedConnection);
}

CBrowseFrame::CBrowseFrame(Shell& shell)
    : ChildWindow(WindowKind::Browser), m_shell(shell), m_model(shell.GetServices()), m_view(new CBrowseView(m_model))
{
    setWindowTitle(glossan_string("ids_browse"));
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(m_view);
    setFocusProxy(m_view);
    m_view->ShowLargeIcons(shell.GetServices().profile.Get(BrowseSettings::kLargeIcons));

    connect(&m_model, &BrowseModel::StateChanged, this, &ChildWindow::StateChanged);
    connect(m_view, &CellView::SelectionChanged, this, &ChildWindow::StateChanged);
    connect(m_view, &CellView::DeletePressed, this, [this] { Guarded([this] { DeleteSelectedFiles(); }); });
    connect(m_view, &CellView::EnterPressed, this, [this] { Guarded([this] { OpenSelection(); }); });
    connect(m_view, &CellView::doubleClicked, this, [this] {
        if (m_model.Selected().size() == 1) Guarded([this] { OpenSelection(); });
    });
    connect(m_view, &CBrowseView::FilesDropped, this,
            [this](const QStringList& paths, Qt::DropAction action) { Guarded([&] { PasteHere(paths, action); }); });
}

CBrowseFrame::~CBrowseFrame()
{
    delete m_view; // before its model
}

void CBrowseFrame::ShowFolder(const QString& folder)
{
    m_model.SetFirstVisibleIndex(0);
    m_model.SetFolder(folder);
    m_view->scrollToTop();
}

const QList<ChosenImage>& CBrowseFrame::Images(bool onlySelected)
{
    KnownImages& known = m_images[onlySelected];
    if (std::exchange(known.changeCount, m_model.ChangeCount()) == m_model.ChangeCount()) return known.images;
    known.images.clear();
    for (const TBrowseItem& item : m_model.Items())
        if (!onlySelected || item.selectionOrder > 0) known.images.push_back(ImageOfItem(item));
    return known.images;
}

bool CBrowseFrame::TakesEdit(EditAction action)
{
    if (action == EditAction::Paste) return !m_model.Folder().isEmpty(); // what there is to paste turns out then
    return action == EditAction::SelectAll || m_view->selectionModel()->hasSelection();
}

void CBrowseFrame::Edit(EditAction action)
{
    switch (action) {
    case EditAction::Cut:
    case EditAction::Copy:
        return QApplication::clipboard()->setMimeData(MimeOfFiles(m_view->SelectedPaths(), action == EditAction::Cut));
    case EditAction::Paste:
        return PasteFromClipboard();
    case EditAction::Delete:
        return DeleteSelectedFiles();
    case EditAction::SelectAll:
        return m_view->selectAll();
    case EditAction::SelectNone:
        return m_view->clearSelection();
    }
}

void CBrowseFrame::OpenSelection()
{
    for (const ChosenImage& image : SelectedImages())
        m_shell.OpenPath(image.path);
}

void CBrowseFrame::DeleteSelectedFiles()
{
    const QStringList paths = m_view->SelectedPaths();
    if (paths.isEmpty()) return;
    const bool forGood = QApplication::keyboardModifiers() & Qt::ShiftModifier;
    const auto update = qScopeGuard([this] { m_model.RemoveDeletedItems(); }); // also those before a failure
    DeleteFiles(m_shell, paths, forGood ? Deletion::ForGood : Deletion::ToTrash);
}

void CBrowseFrame::PasteHere(const QStringList& paths, Qt::DropAction action)
{
    PasteFiles(m_shell, paths, m_model.Folder(), action);
    m_model.CheckForChanges();
}

void CBrowseFrame::PasteFromClipboard()
{
    const QStringList files = CopiedFiles();
    const bool moves = AreCutFiles(*ClipboardData());
    PasteHere(files, moves ? Qt::MoveAction : Qt::CopyAction);
    if (moves) QApplication::clipboard()->clear();
}

bool CBrowseFrame::CanPasteShortcut() const
{
    return !m_model.Folder().isEmpty() && !AreOwnCutFiles(ClipboardData());
}

void CBrowseFrame::PasteShortcutFromClipboard()
{
    const QStringList files = CopiedFiles();
    if (AreCutFiles(*ClipboardData())) throw Failure("ids_browsenofiles"); // they will be elsewhere
    PasteHere(files, Qt::LinkAction);
}

QString CBrowseFrame::GetBrowseSelectionText() const
{
    const auto selected = m_model.Selected();
    if (selected.size() != 1) return {};
    const TBrowseItem& item = *selected.front();
    if (item.target.isEmpty()) return item.Name();
    const QFileInfo target(item.target);
    const bool isBeside = target.path() == QFileInfo(m_model.Folder()).canonicalFilePath();
    return item.Name() + u" --> "_s + (isBeside ? target.fileName() : item.target);
}

QString CBrowseFrame::BrowseCountText() const
{
    const auto selected = m_model.Selected();
    const BrowseItemList& items = m_model.Items();
    if (selected.size() == 1) return u"%1/%2"_s.arg(selected.front() - items.data() + 1).arg(items.size());
    return u"%1, %2"_s.arg(selected.size()).arg(items.size());
}

QString CBrowseFrame::BrowseSizeText() const
{
    const auto selected = m_model.Selected();
    if (selected.empty()) return {};
    if (!std::ranges::all_of(selected, &TBrowseItem::isDone)) return glossan_string("ids_browsewaiting");
    const QSize size = selected.front()->thumbnails.imageSize;
    if (std::ranges::any_of(selected, [&](auto* item) { return item->thumbnails.imageSize != size; })) return {};
    return SizeText(size);
}
