#pragma once

#include "files/browser/browseitem.h"
#include "files/browser/thumbnailcache.h"

#include <map>

// From the cache, or else decoded and put there. A file that can't be read is done without thumbnails.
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

    // Goes on with the items of this list that aren't done. What was under way for the one before is dropped.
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
    std::vector<std::shared_ptr<Progress>> m_inHand; // of the list's items that are being loaded
    std::vector<std::jthread> m_threads;
};
