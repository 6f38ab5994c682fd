#pragma once

#include <cstdint>
#include <mutex>
#include <optional>

// The memory that is still to be had, in bytes: that of the machine, or less where a container or a session is limited.
// Any thread.
int64_t AvailableMemory();

// Linux grants any block, and ends the program while the block is being filled. So whoever takes a large one asks
// first: this throws a Failure when it wouldn't fit.
void CheckMemory(int64_t bytes);

// The same for blocks that are filled later: until then they count as if they were. False: there is no room.
bool GrantMemory(int64_t bytes);
void ReturnMemory(int64_t bytes);

// While it lives, what this thread does is less urgent than the rest: it gets only a part of the free memory, and very
// large blocks only when no other such thread has any.
class BackgroundMemory {
public:
    BackgroundMemory();
    ~BackgroundMemory();
    BackgroundMemory(const BackgroundMemory&) = delete;

private:
    friend bool GrantMemory(int64_t);
    std::unique_lock<std::mutex> m_turn;
};

// Tests play a machine with this much left; with nothing, it is the real one again.
void PlayAvailableMemory(std::optional<int64_t> bytes);
