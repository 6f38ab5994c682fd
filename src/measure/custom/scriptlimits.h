#pragma once

#include <chrono>
#include <cstddef>
#include <cstdint>

struct lua_State;

// What one run of a script may use. Scripts come with files from other people.
class ScriptLimits {
public:
    lua_State* NewState();        // throws a Failure when there is no memory
    void Start(lua_State* state); // the time counts from here
    bool IsOver() const { return m_isOver; }

    // Raises an error in a script that calls itself too deep, or once its time is up; then again at every instruction,
    // so that it can't go on by catching it. What works long for a script in C++ calls this again and again.
    static void Check(lua_State* state);

private:
    static void* Allocate(void* limits, void* block, size_t oldSize, size_t newSize);
    bool IsTimeUp();

    size_t m_memory = size_t(64) << 20; // left
    std::chrono::steady_clock::time_point m_earliest;
    double m_latest = 0; // seconds of this thread's work, which a busy machine doesn't shorten
    uintptr_t m_stack = 0;
    bool m_isOver = false;
};
