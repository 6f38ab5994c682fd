/*
 * Checks against a simulated amount of memory that a request which doesn't fit is refused, for
 * images as for GrantMemory. What GrantMemory has granted is given back with ReturnMemory, and
 * BackgroundMemory marks the scope in which a thread gets a smaller share.
 */
#include "base/memory.h"
#include "base/packeddib.h"
#include "testprogram.h"

#include <future>

namespace {
constexpr int64_t kMegabyte = 1 << 20;

// A machine with two gigabytes left.
class Memory : public testing::Test {
protected:
    Memory() { SimulateAvailableMemory(2048 * kMegabyte); }
    ~Memory() override { SimulateAvailableMemory({}); }
};

TEST_F(Memory, AnImageThatDoesNotFitIsRefusedBeforeItIsFilled)
{
    // 30000 x 3 bytes x 30000 rows are 2.7 GB, more than is left; the image below needs 0.3 GB.
    EXPECT_EQ(FailureKeyOf([] { PackedDib(30000, 30000, 24); }), "ids_memory");
    EXPECT_EQ(PackedDib(10000, 10000, 24).Width(), 10000);
}

TEST_F(Memory, WhatIsNotFilledYetCounts)
{
    std::vector<PackedDib> images;
    const auto take = [&] { images.emplace_back(16000, 16000, 24); }; // 732 megabytes
    take();
    take();
    // Two images take 1465 of the 2048 megabytes, and a third would bring them to 2197.
    EXPECT_EQ(FailureKeyOf(take), "ids_memory");
    images.pop_back();
    take();
}

TEST_F(Memory, BackgroundThreadsTakeTurnsWithPartOfIt)
{
    const auto take = [](int64_t megabytes) {
        const BackgroundMemory scope;
        const bool isGranted = GrantMemory(megabytes * kMegabyte);
        if (isGranted) ReturnMemory(megabytes * kMegabyte);
        return isGranted;
    };
    EXPECT_FALSE(take(1200));
    std::future<bool> other;
    {
        const BackgroundMemory scope;
        ASSERT_TRUE(GrantMemory(300 * kMegabyte));
        other = std::async(std::launch::async, take, 300);
        // get() would hang here if 100 had to wait, as this thread returns its 300 further down.
        EXPECT_TRUE(std::async(std::launch::async, take, 100).get()) << "no need to wait with a smaller one";
        EXPECT_EQ(other.wait_for(std::chrono::milliseconds(50)), std::future_status::timeout);
        ReturnMemory(300 * kMegabyte);
    }
    EXPECT_TRUE(other.get());
}
} // namespace
