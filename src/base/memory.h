#pragma once

#include <cstdint>
#include <mutex>
#include <optional>

// The available memory in bytes: that of the machine, or less where a container or a session has a limit. Any thread.
int64_t AvailableMemory();

// Linux overcommits: it grants any block, and kills the program while the block is being filled. So call this before a
// large allocation: it throws a Failure when there isn't enough memory.
void CheckMemory(int64_t bytes);

// Reserves memory for a block that will be filled later, until ReturnMemory. False: there isn't enough.
bool GrantMemory(int64_t bytes);
void ReturnMemory(int64_t bytes);

// While it exists, this thread's allocations have low priority: it gets only a part of the free memory, and waits with
// very large blocks until no other such thread has any.
class BackgroundMemory {
public:
    BackgroundMemory();
    ~BackgroundMemory();
    BackgroundMemory(const BackgroundMemory&) = delete;

private:
    friend bool GrantMemory(int64_t);
    std::unique_lock<std::mutex> m_turn;
};

// For tests: pretends that so much memory is available; nullopt ends that.
void SimulateAvailableMemory(std::optional<int64_t> bytes);
