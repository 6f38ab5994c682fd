#pragma once

#include "base/services.h"
#include "files/browser/thumbnailloader.h"

#include <QAbstractListModel>
#include <QTimer>

// The images of one folder for a CellView. Keeps them sorted, gets them their thumbnails, and notices what happens to
// the files.
class BrowseModel : public QAbstractListModel {
    Q_OBJECT
public:
    explicit BrowseModel(Services& services);
    ~BrowseModel() override;

    const QString& Folder() const { return m_folder; }
    void SetFolder(const QString& folder); // empty: none
    void Refresh();                        // asynchronous
    void CheckForChanges();                // asynchronous; a timer calls it too
    void RemoveDeletedItems();             // the selected ones whose files are gone

    const BrowseItemList& Items() const { return m_items; }
    int ChangeCount() const { return m_changeCount; } // of the items, for who keeps what was made of them
    bool IsReading() const { return m_isReading; }    // what the folder holds isn't known yet
    std::vector<const TBrowseItem*> Selected() const; // in the order of the list
    bool ThumbnailsComplete() const { return m_isComplete && !m_isReading; }
    void SetFirstVisibleIndex(int index) { m_loader.SetFirstVisibleIndex(index); }

    void Sort(); // as the settings say
    void ShowLargeThumbnails(bool large) { m_large = large; }

    int rowCount(const QModelIndex& parent = {}) const override { return parent.isValid() ? 0 : int(m_items.size()); }
    Qt::ItemFlags flags(const QModelIndex& index) const override;
    QVariant data(const QModelIndex& index, int role) const override;
    bool setData(const QModelIndex& index, const QVariant& value, int role) override;

signals:
    void StateChanged(); // what is known of the selected items, or whether all are done

private:
    struct FolderChanges {
        std::map<int, TBrowseItem> changed; // by index
        QSet<QString> gone;
        BrowseItemList added;
    };
    static FolderChanges FindChanges(const QString& folder, const BrowseExtensions& extensions, BrowseItemList items,
                                     const ThumbnailCache& cache);
    template <class Work, class Then> void Look(Work work, Then then);
    void StopLooking();
    void Apply(FolderChanges changes);
    void Replace(int row, TBrowseItem item);
    void SetItems(BrowseItemList items);
    BrowseSortKey SortKey() const;
    BrowseSortMode SortMode() const;
    void OnListChanged();
    void TakeThumbnails();

    Services& m_services;
    const double m_pixelRatio; // of the thumbnails
    const ThumbnailCache m_cache;
    ThumbnailLoader m_loader;
    QString m_folder;
    BrowseItemList m_items;
    int m_changeCount = 0;
    std::shared_ptr<Progress> m_look; // the running scan of the folder
    int m_listVersion = 0;            // a scan's result for an earlier list is dropped
    bool m_isReading = false, m_isComplete = true, m_large = true;
    QTimer m_thumbnailTimer, m_changeTimer, m_sweepTimer;
};
