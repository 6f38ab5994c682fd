#include "files/browser/thumbnailloader.h"

#include "base/parallel.h"

#include <sys/resource.h>
#include <unistd.h>

TBrowseItem WithThumbnails(TBrowseItem item, const ThumbnailCache& cache, ThumbBoxes boxes, Progress& progress)
{
    item.isDone = true;
    item.sourceTime = LastWriteTime(item.Source());
    try {
        const auto cached = cache.ReadThumbnailCache(item.Source(), item.sourceTime, boxes);
        item.thumbnails = cached ? *cached : LoadThumbnails(item.Source(), boxes, &progress);
        // If the file was written meanwhile, nobody knows which version was read.
        if (!cached && LastWriteTime(item.Source()) == item.sourceTime)
            cache.WriteThumbnailCache(item.Source(), item.sourceTime, item.thumbnails);
    } catch (...) {
        item.thumbnails = {}; // opening the file tells what is wrong with it
    }
    return item;
}

ThumbnailLoader::ThumbnailLoader(Load load, int threads) : m_load(std::move(load))
{
    // Threads inherit their priority: those that all pixel work shares must not be started from ours.
    ForEachBand(1024, 1 << 20, [](int64_t, int64_t) {});
    // Most of the time of a JPEG goes into its Huffman codes, however small the result: only more cores help there.
    if (threads == 0) threads = std::clamp(int(std::thread::hardware_concurrency()) / 2, 2, 4);
    for (int i = 0; i < threads; ++i)
        m_threads.emplace_back(std::bind_front(&ThumbnailLoader::ThumbnailLoaderThread, this));
}

ThumbnailLoader::~ThumbnailLoader()
{
    ResumeThumbnailLoader({});
}

void ThumbnailLoader::ResumeThumbnailLoader(const BrowseItemList& items)
{
    const std::lock_guard lock(m_mutex);
    for (const auto& progress : std::exchange(m_inHand, {}))
        progress->Cancel();
    m_done.clear();
    m_waiting.clear();
    for (int index = 0; index < std::ssize(items); ++index)
        if (!items[index].isDone) m_waiting.emplace_hint(m_waiting.end(), index, items[index]);
    m_wake.notify_all();
}

void ThumbnailLoader::SetFirstVisibleIndex(int index)
{
    const std::lock_guard lock(m_mutex);
    m_firstVisibleIndex = index;
}

ThumbnailLoader::Results ThumbnailLoader::TakeResults()
{
    const std::lock_guard lock(m_mutex);
    return {std::exchange(m_done, {}), m_waiting.empty() && m_inHand.empty()};
}

void ThumbnailLoader::ThumbnailLoaderThread(std::stop_token stop)
{
    constexpr int kNice = 10; // a live camera goes first
    setpriority(PRIO_PROCESS, id_t(gettid()), kNice);
    std::unique_lock lock(m_mutex);
    while (m_wake.wait(lock, stop, [this] { return !m_waiting.empty(); })) {
        const auto visible = m_waiting.lower_bound(m_firstVisibleIndex);
        auto next = m_waiting.extract(visible == m_waiting.end() ? m_waiting.begin() : visible);
        const auto progress = m_inHand.emplace_back(std::make_shared<Progress>());
        lock.unlock();
        next.mapped() = m_load(std::move(next.mapped()), *progress);
        lock.lock();
        std::erase(m_inHand, progress);
        if (!progress->IsCancelled()) m_done.insert(std::move(next));
    }
}
