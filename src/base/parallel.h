#pragma once

#include <cstdint>
#include <functional>

// Calls work(first, last) for bands that together cover 0..count-1, on all cores. Returns when all is done. Small
// counts of cheap items stay on the calling thread: itemBytes is what the work on one item touches.
void ForEachBand(int64_t count, int64_t itemBytes, const std::function<void(int64_t first, int64_t last)>& work);
