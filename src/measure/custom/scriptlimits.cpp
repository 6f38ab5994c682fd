/*
 * Bounds a script's memory, processor time and native stack. The object is the allocator's user
 * data, so the hook finds it again through the state, and it must outlive that state. Start sets
 * the marks for time and stack; from then on the count hook compares against them and raises a Lua
 * error when one is passed.
 */
#include "measure/custom/scriptlimits.h"

#include "base/failure.h"

#include <cstdlib>
#include <ctime>
#include <lua.hpp>

namespace {

constexpr auto kLongest = std::chrono::milliseconds(100);
constexpr int kInstructions = 200;           // between two looks at the clock
constexpr uintptr_t kDeepestStack = 1 << 20; // of ours, in bytes: functions like gsub call scripts that call them

// Where the thread's stack is now.
uintptr_t PlaceOfStack()
{
    return reinterpret_cast<uintptr_t>(__builtin_frame_address(0));
}

double SecondsOfThread()
{
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return double(time.tv_sec) + double(time.tv_nsec) * 1e-9;
}

void OnCount(lua_State* state, lua_Debug*)
{
    ScriptLimits::Check(state);
}

} // namespace

void* ScriptLimits::Allocate(void* limits, void* block, size_t oldSize, size_t newSize)
{
    size_t& left = static_cast<ScriptLimits*>(limits)->m_memory;
    if (!block) oldSize = 0;
    if (newSize > oldSize && newSize - oldSize > left) return nullptr;
    void* result = nullptr;
    if (newSize == 0)
        std::free(block);
    else if (result = std::realloc(block, newSize); !result)
        return nullptr;
    // Unsigned arithmetic wraps to the right result: growing from 40 to 100 bytes takes 60 from
    // what is left, shrinking gives 60 back.
    left += oldSize - newSize;
    return result;
}

lua_State* ScriptLimits::NewState()
{
    lua_State* state = lua_newstate(Allocate, this);
    if (!state) throw Failure("ids_memory");
    luaJIT_setmode(state, 0, LUAJIT_MODE_ENGINE | LUAJIT_MODE_OFF); // compiled loops never look at the clock
    return state;
}

void ScriptLimits::Start(lua_State* state)
{
    m_stack = PlaceOfStack();
    m_earliest = std::chrono::steady_clock::now() + kLongest;
    m_latest = SecondsOfThread() + std::chrono::duration<double>(kLongest).count();
    lua_sethook(state, OnCount, LUA_MASKCOUNT, kInstructions);
}

// The thread's own clock is slow to read.
bool ScriptLimits::IsTimeUp()
{
    // A thread can't use more processor time than has passed, so its clock needn't be read before
    // m_earliest.
    return m_isOver || (std::chrono::steady_clock::now() > m_earliest && SecondsOfThread() > m_latest);
}

void ScriptLimits::Check(lua_State* state)
{
    void* limits = nullptr;
    lua_getallocf(state, &limits);
    auto& self = *static_cast<ScriptLimits*>(limits);
    // The stack grows downwards, so deeper calls have smaller addresses than m_stack.
    if (self.m_stack > PlaceOfStack() + kDeepestStack) luaL_error(state, "stack overflow");
    if (!self.IsTimeUp()) return;
    self.m_isOver = true;
    // From now on the hook fires at each instruction, so a script that catches the error with
    // pcall soon fails again.
    lua_sethook(state, OnCount, LUA_MASKCOUNT, 1);
    luaL_error(state, "too long");
}
