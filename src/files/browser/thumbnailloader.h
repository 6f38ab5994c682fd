#pragma once

#include "files/browser/browseitem.h"
#include "files/browser/thumbnailcache.h"

#include <map>

// Loads an item's thumbnails from the cache, or decodes the file and puts them there. If the file can't be read, the
// item is done without thumbnails.
TBrowseItem WithThumbnails(TBrowseItem item, const ThumbnailCache& cache, ThumbBoxes boxes, Progress& progress);

// Gives the items of a list their thumbnails, on threads of low priority: from the first visible item to the end, then
// those before it. It works on copies, so its owner never waits for a decoding.
class ThumbnailLoader {
public:
    using Load = std::function<TBrowseItem(TBrowseItem, Progress&)>; // on the loader's threads
    struct Results {
        std::map<int, TBrowseItem> items; // by their index in the list
        bool isComplete = false;          // nothing more is to come
    };

    explicit ThumbnailLoader(Load load, int threads = 0); // 0: as many as suit the machine
    ~ThumbnailLoader();

    // Loads the items of this list that aren't done. Drops the unfinished ones of the previous list.
    void ResumeThumbnailLoader(const BrowseItemList& items);
    void SetFirstVisibleIndex(int index);
    Results TakeResults();

private:
    void ThumbnailLoaderThread(std::stop_token stop);

    const Load m_load;
    std::mutex m_mutex;
    std::condition_variable_any m_wake;
    std::map<int, TBrowseItem> m_waiting, m_done;
    int m_firstVisibleIndex = 0;
    std::vector<std::shared_ptr<Progress>> m_inHand; // of the items that are being loaded
    std::vector<std::jthread> m_threads;
};
