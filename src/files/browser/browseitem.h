#pragma once

#include "files/browser/thumbnails.h"

#include <QSet>
#include <QString>
#include <vector>

class Profile;

// The files of a folder as the browser lists them. Nothing here knows a window, and any thread may call it.

struct TBrowseItem {
    QString path;
    QString target; // where a shortcut (a symbolic link) leads; empty for a plain file
    Thumbnails thumbnails{};
    bool isDone = false;    // the loader has tried it, with or without success
    int64_t sourceTime = 0; // when the source was last written, as the loader saw it; 0 until then
    int selectionOrder = 0; // 0 while it isn't selected

    const QString& Source() const { return target.isEmpty() ? path : target; }
    QString Name() const { return path.mid(path.lastIndexOf(u'/') + 1); }
};
using BrowseItemList = std::vector<TBrowseItem>;

using BrowseExtensions = QSet<QString>;                                    // in small letters
BrowseExtensions ListedExtensions(const Profile& profile, bool astronomy); // on the window's thread

int64_t LastWriteTime(const QString& path);   // in nanoseconds; 0 when it can't be told
QString ResolveShortcut(const QString& link); // empty unless it leads to a file

// In no order. A folder that can't be read is empty.
BrowseItemList ScanBrowseFolder(const QString& folder, const BrowseExtensions& extensions);
BrowseItemList ScanForNewFiles(const QString& folder, const BrowseExtensions& extensions, const BrowseItemList& listed);

enum class BrowseChange { None, Gone, Changed };
BrowseChange CheckBrowseItemChange(TBrowseItem& item); // a changed one loses its thumbnails and gets its new target
void DropBrowseThumbnails(TBrowseItem& item);          // the image size stays, and so its place in the order

enum class BrowseSortKey { Name, Type, Size, Width, Height };
enum class BrowseSortMode { Ascending, Descending };
bool NeedsImageSizes(BrowseSortKey key);
int GetImageTypeIndex(const TBrowseItem& item); // in the image file library's extensions; -1 for the program's own
bool SortBrowseItems(BrowseItemList& items, BrowseSortKey key, BrowseSortMode mode); // true: the order has changed
