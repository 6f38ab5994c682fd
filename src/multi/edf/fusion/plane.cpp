/*
 * Supplies the raw memory of planes: from 4 MiB up it is aligned to 2 MiB for huge pages, below
 * that to a cache line.
 */
#include "multi/edf/fusion/plane.h"

#include "base/memory.h"

#include <sys/mman.h>

std::shared_ptr<void> AllocatePlane(size_t bytes)
{
    constexpr size_t kHugePage = 2 << 20, kCacheLine = 64;
    CheckMemory(int64_t(bytes));
    const bool isLarge = bytes >= 2 * kHugePage;
    const std::align_val_t alignment{isLarge ? kHugePage : kCacheLine};
    void* memory = ::operator new(bytes, alignment);
    if (isLarge) madvise(memory, bytes, MADV_HUGEPAGE);
    // The deleter must pass the alignment that the block was allocated with.
    return {memory, [alignment](void* block) { ::operator delete(block, alignment); }};
}
