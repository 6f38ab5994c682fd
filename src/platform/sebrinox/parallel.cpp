/*
 * Splits a count of items into consecutive bands and runs them on OpenCV's threads, or in one call
 * on the caller's thread when there is too little work.
 */
#include "platform/sebrinox/parallel.h"

#include <algorithm>
#include <exception>
#include <mutex>
#include <opencv2/core/utility.hpp>

void ForEachBand(int64_t count, int64_t itemBytes, const std::function<void(int64_t first, int64_t last)>& work)
{
    constexpr int64_t kWorthIt = 256 << 10; // bytes for which waking other cores pays
    const int64_t bands = std::min<int64_t>({count, count * itemBytes / kWorthIt, 4 * int64_t(cv::getNumThreads())});
    if (bands < 2) {
        if (count > 0) work(0, count);
        return;
    }
    std::exception_ptr error; // must not cross the library
    std::mutex mutex;
    cv::parallel_for_(cv::Range(0, int(bands)), [&](const cv::Range& range) {
        try {
            // Multiplied before it is divided, so neighbouring bands meet exactly: 10 items in 3
            // bands give 0-3, 3-6 and 6-10.
            work(count * range.start / bands, count * range.end / bands);
        } catch (...) {
            std::lock_guard lock(mutex);
            error = std::current_exception();
        }
    });
    if (error) std::rethrow_exception(error);
}
