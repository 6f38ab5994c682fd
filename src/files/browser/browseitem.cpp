#include "files/browser/browseitem.h"

#include "files/formats/savetypes.h"

#include <QFile>
#include <QFileInfo>
#include <filesystem>
#include <sys/stat.h>

namespace {
QString SmallExtensionOf(const QString& path)
{
    const qsizetype dot = path.lastIndexOf(u'.');
    return dot > path.lastIndexOf(u'/') ? path.mid(dot + 1).toLower() : QString();
}

// The kind of an entry comes with its name, so a plain file costs no further access to the disk.
std::optional<TBrowseItem> ClassifyBrowseFile(const std::filesystem::directory_entry& entry,
                                              const BrowseExtensions& extensions)
{
    std::error_code error;
    TBrowseItem item{QFile::decodeName(entry.path().c_str()), {}};
    if (entry.path().native() != QFile::encodeName(item.path).constData()) return std::nullopt; // Qt can't open it
    if (entry.is_symlink(error)) item.target = ResolveShortcut(item.path);
    if (!extensions.contains(SmallExtensionOf(item.Source())) || !entry.is_regular_file(error)) return std::nullopt;
    return item;
}

// A drive that is away for a moment doesn't empty the list.
bool IsGoneFromItsFolder(const QString& path)
{
    struct stat status;
    return stat(QFile::encodeName(path), &status) != 0 && errno == ENOENT && QFileInfo::exists(QFileInfo(path).path());
}

std::pair<int64_t, int> SortValueOf(const TBrowseItem& item, BrowseSortKey key)
{
    const int width = item.thumbnails.imageSize.width(), height = item.thumbnails.imageSize.height();
    switch (key) {
    case BrowseSortKey::Type:
        return {GetImageTypeIndex(item), 0};
    case BrowseSortKey::Size:
        return {int64_t(width) * height, width};
    case BrowseSortKey::Width:
        return {width, height};
    case BrowseSortKey::Height:
        return {height, width};
    default:
        return {};
    }
}
} // namespace

BrowseExtensions ListedExtensions(const Profile& profile, bool astronomy)
{
    BrowseExtensions listed;
    for (const QString& extension : OpenableExtensions(astronomy))
        if (GetExtensionFlag(profile, extension, astronomy)) listed << extension;
    for (const QString& extension : VideoExtensions())
        listed.remove(extension);
    return listed;
}

int64_t LastWriteTime(const QString& path)
{
    struct stat status;
    if (stat(QFile::encodeName(path), &status) != 0) return 0;
    return int64_t(uint64_t(status.st_mtim.tv_sec) * 1'000'000'000 + uint64_t(status.st_mtim.tv_nsec));
}

QString ResolveShortcut(const QString& link)
{
    const QFileInfo file(link);
    return file.isFile() ? file.canonicalFilePath() : QString();
}

BrowseItemList ScanBrowseFolder(const QString& folder, const BrowseExtensions& extensions)
{
    BrowseItemList items;
    std::error_code error;
    for (std::filesystem::directory_iterator entry(QFile::encodeName(folder).constData(), error), end;
         !error && entry != end; entry.increment(error))
        if (auto item = ClassifyBrowseFile(*entry, extensions)) items.push_back(std::move(*item));
    return items;
}

BrowseItemList ScanForNewFiles(const QString& folder, const BrowseExtensions& extensions, const BrowseItemList& listed)
{
    QSet<QString> known;
    for (const TBrowseItem& item : listed)
        known << item.path;
    BrowseItemList items = ScanBrowseFolder(folder, extensions);
    std::erase_if(items, [&](const TBrowseItem& item) { return known.contains(item.path); });
    SortBrowseItems(items, BrowseSortKey::Name, BrowseSortMode::Ascending);
    return items;
}

BrowseChange CheckBrowseItemChange(TBrowseItem& item)
{
    if (!item.isDone) return BrowseChange::None;
    const int64_t time = LastWriteTime(item.path);
    if (time == 0) return IsGoneFromItsFolder(item.path) ? BrowseChange::Gone : BrowseChange::None;
    const QString target = item.target.isEmpty() ? QString() : ResolveShortcut(item.path);
    if (target.isEmpty() != item.target.isEmpty()) return BrowseChange::Gone;
    if (time == item.sourceTime && target == item.target) return BrowseChange::None;
    item.target = target;
    DropBrowseThumbnails(item);
    return BrowseChange::Changed;
}

void DropBrowseThumbnails(TBrowseItem& item)
{
    item.thumbnails = {.imageSize = item.thumbnails.imageSize};
    item.isDone = false;
}

bool NeedsImageSizes(BrowseSortKey key)
{
    return key >= BrowseSortKey::Size && key <= BrowseSortKey::Height;
}

int GetImageTypeIndex(const TBrowseItem& item)
{
    const QString extension = SmallExtensionOf(item.Source());
    const auto rows = Quandril_ExtFmt();
    const auto found = std::ranges::find_if(rows, [&](auto& row) { return extension == QLatin1String(row.extension); });
    return found == rows.end() ? -1 : int(found - rows.begin());
}

bool SortBrowseItems(BrowseItemList& items, BrowseSortKey key, BrowseSortMode mode)
{
    std::vector<std::tuple<std::pair<int64_t, int>, QStringView, TBrowseItem*>> order;
    for (TBrowseItem& item : items)
        order.emplace_back(SortValueOf(item, key), item.path, &item);
    std::sort(order.begin(), order.end());
    if (mode == BrowseSortMode::Descending) std::ranges::reverse(order);

    bool changed = false;
    BrowseItemList sorted;
    sorted.reserve(items.size());
    for (const auto& [value, path, item] : order) {
        changed |= item != &items[sorted.size()];
        sorted.push_back(std::move(*item));
    }
    items = std::move(sorted);
    return changed;
}
