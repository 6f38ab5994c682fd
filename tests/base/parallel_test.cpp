/*
 * Checks that ForEachBand splits a range into bands [first, last) that cover it without gaps or
 * overlaps, and has done the work when it returns. Bands may run on several threads at once, so
 * the counters are atomic.
 */
#include "base/parallel.h"

#include "testprogram.h"

#include <atomic>
#include <thread>
#include <vector>

TEST(ForEachBand, CoversEverythingOnce)
{
    for (const int64_t count : {0, 1, 7, 1000, 100003})
        for (const int64_t itemBytes : {1, 1 << 20}) {
            // The extra place at the end has to stay 0; a band that runs past the range would make
            // the count one too high.
            std::vector<std::atomic<int>> visits(size_t(count) + 1);
            ForEachBand(count, itemBytes, [&](int64_t first, int64_t last) {
                for (int64_t i = first; i < last; ++i)
                    ++visits[size_t(i)];
            });
            const auto once = std::ranges::count_if(visits, [](const auto& visit) { return visit == 1; });
            EXPECT_EQ(once, count) << itemBytes;
        }
}

// Several threads may ask at once, and work may be divided again.
TEST(ForEachBand, ManyCallers)
{
    std::atomic<int64_t> sum = 0;
    std::vector<std::jthread> callers;
    for (int i = 0; i < 4; ++i)
        callers.emplace_back([&] {
            ForEachBand(50, 1 << 20, [&](int64_t first, int64_t last) {
                // However the 50 are divided, the inner lengths add up to 500 for each caller.
                ForEachBand((last - first) * 10, 1 << 20, [&](int64_t from, int64_t to) { sum += to - from; });
            });
        });
    callers.clear(); // waits
    EXPECT_EQ(sum, 4 * 50 * 10);
}

TEST(ForEachBand, AFailureReachesTheCaller)
{
    EXPECT_EQ(FailureKeyOf([] {
                  ForEachBand(1000, 1 << 20, [](int64_t, int64_t last) {
                      // Only the band that ends at 1000 fails, and there is one however the range
                      // is divided.
                      if (last == 1000) throw Failure("ids_memory");
                  });
              }),
              "ids_memory");
}
