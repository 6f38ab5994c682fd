#include "files/browser/browsemodel.h"

#include "base/answer.h"
#include "files/browser/cellview.h"
#include "files/browser/folderturn.h"
#include "files/browser/settings.h"
#include "image/convert.h"

#include <QFileInfo>
#include <QRandomGenerator>

static ThumbBoxes BoxesFor(double pixelRatio)
{
    return {int(kLargeThumbBox * pixelRatio), int(kSmallThumbBox * pixelRatio)};
}

BrowseModel::BrowseModel(Services& services)
    : m_services(services), m_pixelRatio(qApp->devicePixelRatio()), // of the finest screen: the window may go there
      m_cache(ThumbnailCache::Of(services)),
      m_loader([cache = m_cache, boxes = BoxesFor(m_pixelRatio)](TBrowseItem item, Progress& progress) {
          const auto load = [=](Progress& reading) { return WithThumbnails(item, cache, boxes, reading); };
          try {
              return ValueOrLeave(load, progress);
          } catch (const Cancelled&) {
              return item; // nobody wants it any more
          }
      })
{
    // Thumbnails are fetched in batches: thousands a second come from the cache.
    m_thumbnailTimer.setInterval(std::chrono::milliseconds(25));
    m_thumbnailTimer.callOnTimeout(this, [this] { Guarded([this] { TakeThumbnails(); }); });
    m_changeTimer.callOnTimeout(this, [this] { Guarded([this] { CheckForChanges(); }); });
    m_sweepTimer.callOnTimeout(this, [this] {
        const auto sweep = [cache = m_cache](Progress&) {
            cache.SweepThumbnailCache(QRandomGenerator::global()->bounded(ThumbnailCache::kFolders));
            return true;
        };
        m_services.jobs.Run(this, sweep, [](auto) {});
    });
    m_sweepTimer.start(std::chrono::minutes(5));
}

BrowseModel::~BrowseModel()
{
    StopLooking();
}

void BrowseModel::StopLooking()
{
    ++m_listVersion;
    if (const auto look = std::exchange(m_look, nullptr)) look->Cancel();
}

// Reads the folder in a job, one at a time: a network drive may be slow, or not answer at all.
template <class Work, class Then> void BrowseModel::Look(Work work, Then then)
{
    StopLooking();
    const auto ask = AskFolder(m_folder, std::move(work));
    m_look = m_services.jobs.Run(this, ask, [=, this, version = m_listVersion](auto result) {
        if (version != m_listVersion) return;
        m_look = nullptr;
        then(result.Take());
    });
}

void BrowseModel::SetFolder(const QString& folder)
{
    m_folder = folder;
    m_isReading = !folder.isEmpty();
    SetItems({});
    if (m_isReading) Refresh();
}

void BrowseModel::Refresh()
{
    Look([folder = m_folder, extensions = ListedExtensions(m_services.profile, m_services.Astronomy())](
             Progress&) { return ScanBrowseFolder(folder, extensions); },
         [this](BrowseItemList items) {
             m_isReading = false;
             QHash<QString, int> orders;
             for (const TBrowseItem* item : Selected())
                 orders.insert(item->path, item->selectionOrder);
             for (TBrowseItem& item : items)
                 item.selectionOrder = orders.value(item.path);
             SortBrowseItems(items, SortKey(), SortMode()); // by name, as long as no size is known
             SetItems(std::move(items));
         });
}

void BrowseModel::SetItems(BrowseItemList items)
{
    beginResetModel();
    m_items = std::move(items);
    ++m_changeCount;
    endResetModel();
    OnListChanged();
}

void BrowseModel::OnListChanged()
{
    StopLooking();
    m_loader.ResumeThumbnailLoader(m_items);
    m_isComplete = std::ranges::all_of(m_items, &TBrowseItem::isDone);
    if (!m_isComplete) m_thumbnailTimer.start();
    m_changeTimer.start(std::chrono::seconds(std::min<size_t>(m_items.size() / 1000 + 2, 4)));
    emit StateChanged();
}

void BrowseModel::Replace(int row, TBrowseItem item)
{
    item.selectionOrder = m_items[row].selectionOrder;
    m_items[row] = std::move(item);
    ++m_changeCount;
    emit dataChanged(index(row), index(row), {Qt::DecorationRole});
}

void BrowseModel::TakeThumbnails()
{
    ThumbnailLoader::Results results = m_loader.TakeResults();
    bool isOfSelected = false;
    for (auto& [row, item] : results.items) {
        Replace(row, std::move(item));
        isOfSelected |= m_items[row].selectionOrder > 0;
    }
    m_isComplete = results.isComplete;
    if (m_isComplete) m_thumbnailTimer.stop();
    if (m_isComplete && NeedsImageSizes(SortKey())) Sort();
    // Commands and the status bar want to know all of the selected ones.
    const auto isAwaited = [](const TBrowseItem& item) { return item.selectionOrder > 0 && !item.isDone; };
    if (m_isComplete || (isOfSelected && std::ranges::none_of(m_items, isAwaited))) emit StateChanged();
}

BrowseModel::FolderChanges BrowseModel::FindChanges(const QString& folder, const BrowseExtensions& extensions,
                                                    BrowseItemList items, const ThumbnailCache& cache)
{
    FolderChanges changes{.added = ScanForNewFiles(folder, extensions, items)};
    for (int row = 0; row < std::ssize(items); ++row) {
        const BrowseChange change = CheckBrowseItemChange(items[row]);
        if (change == BrowseChange::Gone) changes.gone << items[row].path;
        if (change != BrowseChange::Changed) continue;
        cache.Forget(items[row].Source()); // the file may get its old time back
        changes.changed[row] = items[row];
    }
    return changes;
}

void BrowseModel::CheckForChanges()
{
    if (!m_isComplete || m_folder.isEmpty() || m_look) return;
    Look([folder = m_folder, extensions = ListedExtensions(m_services.profile, m_services.Astronomy()), items = m_items,
          cache = m_cache](Progress&) { return FindChanges(folder, extensions, items, cache); },
         [this](FolderChanges changes) { Apply(std::move(changes)); });
}

// New files stay at the end until the next sorting, so that nothing moves under the mouse.
void BrowseModel::Apply(FolderChanges changes)
{
    for (auto& [row, item] : changes.changed)
        Replace(row, std::move(item));
    if (!changes.added.empty()) {
        beginInsertRows({}, rowCount(), rowCount() + int(changes.added.size()) - 1);
        m_items.insert(m_items.end(), changes.added.begin(), changes.added.end());
        ++m_changeCount;
        endInsertRows();
    }
    if (!changes.gone.isEmpty()) {
        BrowseItemList kept = m_items;
        std::erase_if(kept, [&](const TBrowseItem& item) { return changes.gone.contains(item.path); });
        SetItems(std::move(kept));
    } else if (!changes.changed.empty() || !changes.added.empty()) {
        OnListChanged();
    }
}

void BrowseModel::RemoveDeletedItems()
{
    QSet<QString> paths;
    for (const TBrowseItem* item : Selected())
        paths << item->path;
    const auto findGone = [paths] {
        QSet<QString> gone = paths;
        gone.removeIf([](const QString& path) { return QFileInfo::exists(path); });
        return gone;
    };
    Apply({.changed = {}, .gone = AnswerOr(QSet<QString>(), findGone), .added = {}});
}

std::vector<const TBrowseItem*> BrowseModel::Selected() const
{
    std::vector<const TBrowseItem*> selected;
    for (const TBrowseItem& item : m_items)
        if (item.selectionOrder > 0) selected.push_back(&item);
    return selected;
}

BrowseSortKey BrowseModel::SortKey() const
{
    return BrowseSortKey(m_services.profile.Get(BrowseSettings::kSortBy));
}

BrowseSortMode BrowseModel::SortMode() const
{
    return BrowseSortMode(m_services.profile.Get(BrowseSettings::kSortMode));
}

void BrowseModel::Sort()
{
    if (BrowseItemList items = m_items; SortBrowseItems(items, SortKey(), SortMode())) SetItems(std::move(items));
}

Qt::ItemFlags BrowseModel::flags(const QModelIndex& index) const
{
    return QAbstractListModel::flags(index) | Qt::ItemIsDragEnabled;
}

QVariant BrowseModel::data(const QModelIndex& index, int role) const
{
    if (!index.isValid()) return {}; // the current one while there is none, which Copy asks for
    const TBrowseItem& item = m_items[index.row()];
    if (role == Qt::DisplayRole || role == Qt::ToolTipRole) return item.Name();
    if (role == CellView::kSelectionOrderRole) return item.selectionOrder;
    const PackedDib& thumbnail = m_large ? item.thumbnails.large : item.thumbnails.small;
    if (role != Qt::DecorationRole || !thumbnail) return {};
    QImage picture = ImageFromDib(thumbnail);
    picture.setDevicePixelRatio(m_pixelRatio);
    return picture;
}

bool BrowseModel::setData(const QModelIndex& index, const QVariant& value, int role)
{
    if (role != CellView::kSelectionOrderRole) return false;
    m_items[index.row()].selectionOrder = value.toInt();
    ++m_changeCount;
    return true;
}
