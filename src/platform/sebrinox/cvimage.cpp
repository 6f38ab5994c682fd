/*
 * Lends the pixels of images to OpenCV as matrices and sends its loops and large allocations
 * through the program's own functions. ReadMat sets this up on its way, so code that starts from
 * an image's matrix needs no call of its own. FilterInTiles rests on the other functions: it wraps
 * source and result, lets ForEachItem hand out the tiles, and copies each filtered tile to its
 * place.
 */
#include "platform/sebrinox/cvimage.h"

#include "base/memory.h"
#include "base/parallel.h"
#include "platform/sebrinox/switches.h"

#include <numeric>
#include <opencv2/core/ocl.hpp>
#include <opencv2/core/parallel/parallel_backend.hpp>

namespace {
constexpr int64_t kHeavyItem = 1 << 20; // bytes: an item that is worth a core of its own

class OwnThreads : public cv::parallel::ParallelForAPI {
public:
    void parallel_for(int tasks, FN_parallel_for_body_cb_t body, void* data) override
    {
        ForEachBand(tasks, kHeavyItem, [=](int64_t first, int64_t last) { body(int(first), int(last), data); });
    }
    int getThreadNum() const override { return 0; }
    int getNumThreads() const override { return int(std::thread::hardware_concurrency()); }
    int setNumThreads(int) override { return getNumThreads(); }
    const char* getName() const override { return "orvalen"; }
};

// Its large buffers ask for memory as our own do.
class AskingAllocator : public cv::MatAllocator {
public:
    cv::UMatData* allocate(int dims, const int* sizes, int type, void* data, size_t* step, cv::AccessFlag flags,
                           cv::UMatUsageFlags usage) const override
    {
        // The 64-bit start value keeps the whole product in 64 bits, where int could overflow.
        // Memory that the caller brings along isn't asked for.
        if (!data) CheckMemory(std::accumulate(sizes, sizes + dims, int64_t(CV_ELEM_SIZE(type)), std::multiplies()));
        return m_standard.allocate(dims, sizes, type, data, step, flags, usage);
    }
    bool allocate(cv::UMatData* data, cv::AccessFlag flags, cv::UMatUsageFlags usage) const override
    {
        return m_standard.allocate(data, flags, usage);
    }
    void deallocate(cv::UMatData* data) const override { m_standard.deallocate(data); }

private:
    const cv::MatAllocator& m_standard = *cv::Mat::getStdAllocator();
};

int MatType(PixelKind kind)
{
    switch (kind) {
    case PixelKind::Gray16:
        return CV_16UC1;
    case PixelKind::Bgr24:
        return CV_8UC3;
    case PixelKind::Bgrx32:
        return CV_8UC4;
    case PixelKind::Bgr48:
        return CV_16UC3;
    default:
        CV_Assert(kind == PixelKind::Indexed8);
        return CV_8UC1;
    }
}
} // namespace

void ShareThreadsWithOpenCv()
{
    static std::once_flag first;
    std::call_once(first, [] {
        cv::parallel::setParallelForBackend(std::make_shared<OwnThreads>(), false);
        cv::Mat::setDefaultAllocator(new AskingAllocator); // never deleted: static images may need it at exit
    });
    // Outside call_once because each thread has its own setting, so every call repeats it.
    cv::ocl::setUseOpenCL(false); // of this thread; compiling for a graphics card takes longer than the work
    ApplyIppSwitch();
}

const cv::Mat ReadMat(const PackedDib& image)
{
    ShareThreadsWithOpenCv();
    // The matrix doesn't own the pixels: it is valid only while the image keeps this block.
    return {image.Height(), image.Width(), MatType(image.Kind()), const_cast<uint8_t*>(image.Bits()),
            size_t(image.Stride())};
}

cv::Mat EditMat(PackedDib& image)
{
    // Has to come before ReadMat, which would otherwise wrap the address of the shared block.
    image.EditBits(); // a shared block is copied now
    return ReadMat(image);
}

void ForEachItem(int count, Progress& progress, const std::function<void(int)>& work, double from, double to)
{
    // Counts finished items, since bands run side by side and indices don't finish in order. From
    // 0.5 to 1, the third of 4 reports 0.875.
    std::atomic<int> done = 0;
    ForEachBand(count, kHeavyItem, [&](int64_t first, int64_t last) {
        for (int64_t index = first; index < last; ++index) {
            progress.ThrowIfCancelled();
            work(int(index));
            progress.Report(from + (to - from) * ++done / count, 1);
        }
    });
}

PackedDib FilterInTiles(const PackedDib& image, int margin, Progress& progress,
                        const std::function<cv::Mat(const cv::Mat&)>& filter)
{
    constexpr int kTile = 256;
    PackedDib result = image.NewLike();
    const cv::Mat source = ReadMat(image), target = EditMat(result);
    const cv::Rect whole({}, source.size());
    // Rounded up: a width of 600 gives 3 columns, the last one cut to 88 pixels by the
    // intersection with the whole.
    const int columns = (whole.width + kTile - 1) / kTile, rows = (whole.height + kTile - 1) / kTile;
    ForEachItem(columns * rows, progress, [&](int index) {
        const cv::Rect tile = cv::Rect(index % columns * kTile, index / columns * kTile, kTile, kTile) & whole;
        const cv::Rect around = (tile - cv::Point(margin, margin) + cv::Size(2 * margin, 2 * margin)) & whole;
        // The clone has its rows without gaps, which filters that walk over all samples with one
        // pointer rely on. Subtracting the corner finds the tile within its surroundings. Tiles
        // don't overlap, so the threads need no lock for the target.
        filter(source(around).clone())(tile - around.tl()).copyTo(target(tile));
    });
    return result;
}
