// The script runner: a program of its own, started by LuaBridge, that ends with its input.
//
// Scripts come with files from other people, and the interpreter can neither be interrupted everywhere nor be trusted
// to survive them. So they run in child processes that the kernel limits: in CPU time, in memory, and to the system
// calls that manage memory. Whatever a script does, only that process is lost.
//
// A process costs far more than most scripts. So a child makes one run after the other, and before each of them the
// interpreter's memory is made what it was at first: no run sees anything of another.
#include "measure/custom/luaprotocol.h"

#include <algorithm>
#include <bit>
#include <cerrno>
#include <chrono>
#include <csignal>
#include <cstddef>
#include <cstdio>
#include <cstring>
#include <linux/audit.h>
#include <linux/filter.h>
#include <linux/seccomp.h>
#include <lua.hpp>
#include <span>
#include <string>
#include <string_view>
#include <sys/mman.h>
#include <sys/prctl.h>
#include <sys/resource.h>
#include <sys/syscall.h>
#include <sys/time.h>
#include <sys/wait.h>
#include <unistd.h>
#include <utility>
#include <vector>

namespace {

constexpr suseconds_t kMaxCpuMicroseconds = 100'000;  // a busy machine doesn't shorten them
constexpr std::chrono::milliseconds kTimeOfChild(50); // then another makes the next runs, with the whole limit
constexpr size_t kRunsOfChild = 1000;
constexpr rlim_t kMaxMemory = 256 << 20;
constexpr size_t kMaxHeap = 192 << 20; // of it, for the script

#if defined(__x86_64__)
constexpr uint32_t kArchitecture = AUDIT_ARCH_X86_64;
#elif defined(__aarch64__)
constexpr uint32_t kArchitecture = AUDIT_ARCH_AARCH64;
#else
#error "The system call filter needs the name of this architecture"
#endif

// ---- Limits

bool FilterSystemCalls()
{
    std::vector<sock_filter> filter{
        BPF_STMT(BPF_LD | BPF_W | BPF_ABS, offsetof(seccomp_data, arch)),
        BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, kArchitecture, 1, 0),
        BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_KILL),
        BPF_STMT(BPF_LD | BPF_W | BPF_ABS, offsetof(seccomp_data, nr)),
    };
    for (uint32_t call : {SYS_mmap, SYS_mremap, SYS_munmap, SYS_brk, SYS_exit_group}) {
        filter.push_back(BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, call, 0, 1));
        filter.push_back(BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ALLOW));
    }
    filter.push_back(BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ERRNO | EPERM));
    const sock_fprog program{uint16_t(filter.size()), filter.data()};
    return prctl(PR_SET_NO_NEW_PRIVS, 1, 0, 0, 0) == 0 && prctl(PR_SET_SECCOMP, SECCOMP_MODE_FILTER, &program) == 0;
}

// The timer's signal ends the process.
bool EnterSandbox()
{
    const rlimit memory{kMaxMemory, kMaxMemory};
    const itimerval timer{{}, {0, kMaxCpuMicroseconds}};
    sigset_t none;
    sigemptyset(&none);
    std::signal(SIGPROF, SIG_DFL);
    return sigprocmask(SIG_SETMASK, &none, nullptr) == 0 && setrlimit(RLIMIT_AS, &memory) == 0 &&
           setitimer(ITIMER_PROF, &timer, nullptr) == 0 && FilterSystemCalls();
}

// ---- The interpreter

// All its memory, in one piece: a copy of that brings it back as it was. Blocks have powers of two as sizes.
class Heap {
public:
    static Heap* Make()
    {
        void* memory =
            mmap(nullptr, kMaxHeap, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
        return memory == MAP_FAILED ? nullptr : new (memory) Heap;
    }

    std::string Copy() const { return {reinterpret_cast<const char*>(this), m_used}; }
    void Restore(const std::string& copy) { std::memcpy(static_cast<void*>(this), copy.data(), copy.size()); }

    // As lua_Alloc demands: without a new size it frees the block, and to make one smaller never fails.
    static void* Reallocate(void* heap, void* old, size_t oldSize, size_t newSize)
    {
        const size_t oldBlock = BlockSize(oldSize), newBlock = BlockSize(newSize);
        if (old && newSize > 0 && newBlock == oldBlock) return old;
        Heap& self = *static_cast<Heap*>(heap);
        void* block = newSize > 0 ? self.Take(newBlock) : nullptr;
        if (newSize > 0 && !block) return newSize < oldSize ? old : nullptr;
        if (old && block) std::memcpy(block, old, std::min(oldSize, newSize));
        if (old) self.m_free[std::countr_zero(oldBlock)] = new (old) Free{self.m_free[std::countr_zero(oldBlock)]};
        return block;
    }

private:
    struct Free {
        Free* next;
    };

    static size_t BlockSize(size_t size) { return std::bit_ceil(std::clamp(size, size_t(16), kMaxHeap)); }

    void* Take(size_t block)
    {
        Free*& free = m_free[std::countr_zero(block)];
        if (free) return std::exchange(free, free->next);
        if (block > kMaxHeap - m_used) return nullptr;
        return reinterpret_cast<char*>(this) + std::exchange(m_used, m_used + block);
    }

    alignas(16) size_t m_used = sizeof(Heap);
    Free* m_free[32] = {}; // by the power of two
};

// Numbers, texts and tables. Nothing that reads files or loads code.
void OpenLibraries(lua_State* state)
{
    for (lua_CFunction library : {luaopen_base, luaopen_math, luaopen_string, luaopen_table}) {
        lua_pushcfunction(state, library);
        lua_call(state, 0, 0);
    }
    for (const char* name : {"dofile", "loadfile", "load", "loadstring", "newproxy"}) {
        lua_pushnil(state);
        lua_setglobal(state, name);
    }
    lua_register(state, "print", [](lua_State*) { return 0; });
    // The stack unwinder sets itself up at the first error, with a system call that the sandbox doesn't allow.
    static_cast<void>(luaL_dostring(state, "error()"));
    lua_settop(state, 0);
}

template <class Value> Value Take(std::string_view& bytes)
{
    Value value;
    std::memcpy(&value, bytes.data(), sizeof value);
    bytes.remove_prefix(sizeof value);
    return value;
}

void PushText(lua_State* state, std::string_view& bytes)
{
    const auto size = Take<uint32_t>(bytes);
    lua_pushlstring(state, bytes.data(), size);
    bytes.remove_prefix(size);
}

void PushArguments(lua_State* state, std::string_view bytes)
{
    while (!bytes.empty())
        switch (Take<LuaOp>(bytes)) {
        case LuaOp::Nil:
            lua_pushnil(state);
            break;
        case LuaOp::Number:
            lua_pushnumber(state, Take<double>(bytes));
            break;
        case LuaOp::String:
            PushText(state, bytes);
            break;
        case LuaOp::Table:
            lua_newtable(state);
            break;
        case LuaOp::SetField:
            PushText(state, bytes);
            lua_insert(state, -2);
            lua_rawset(state, -3);
            break;
        case LuaOp::SetIndex:
            lua_rawseti(state, -2, Take<int32_t>(bytes));
        }
}

// From the value on top of the stack.
LuaReply TextReply(lua_State* state, LuaReply::Kind kind)
{
    LuaReply reply{kind};
    size_t size = 0;
    const char* text = lua_tolstring(state, -1, &size);
    reply.textSize = uint32_t(std::min(size, sizeof reply.text));
    std::copy_n(text, reply.textSize, reply.text);
    return reply;
}

LuaReply Run(lua_State* state, std::string_view code, bool callsMain)
{
    if (luaL_loadbufferx(state, code.data(), code.size(), "=script", "t") != 0 || lua_pcall(state, 0, 0, 0) != 0)
        return TextReply(state, LuaReply::LoadFailed);
    if (!callsMain) return {LuaReply::Nothing};

    lua_pushliteral(state, "main");
    lua_rawget(state, LUA_GLOBALSINDEX);
    lua_insert(state, 1);
    if (lua_pcall(state, lua_gettop(state) - 1, 1, 0) != 0) {
        const LuaReply error = TextReply(state, LuaReply::Text);
        return error.textSize > 0 ? error : LuaReply{LuaReply::Nothing};
    }
    if (lua_isboolean(state, -1)) return {LuaReply::Boolean, 0, double(lua_toboolean(state, -1))};
    if (lua_isnumber(state, -1)) return {LuaReply::Number, 0, lua_tonumber(state, -1)};
    return lua_isstring(state, -1) ? TextReply(state, LuaReply::Text) : LuaReply{LuaReply::Nothing};
}

// ---- Many runs

struct Interpreter {
    Heap& heap;
    lua_State* state; // no script runs in it but in a child, on a copy
    std::string fresh;
};

using Arguments = std::span<const std::string>;

struct Replies {
    size_t count;
    LuaReply each[kRunsOfChild];
};

void RunAll(const Interpreter& interpreter, std::string_view code, Arguments arguments, Replies& replies)
{
    PushArguments(interpreter.state, arguments[0]); // before the time counts
    if (!EnterSandbox()) return;
    const auto end = std::chrono::steady_clock::now() + kTimeOfChild;
    for (const std::string& each : arguments) {
        if (replies.count > 0) {
            interpreter.heap.Restore(interpreter.fresh);
            PushArguments(interpreter.state, each);
        }
        replies.each[replies.count] = Run(interpreter.state, code, !each.empty());
        if (++replies.count == kRunsOfChild || std::chrono::steady_clock::now() >= end) return;
    }
}

// Makes some of the runs, at least the first. The child leaves its replies in shared memory. What ended it tells about
// a script only if it was the child's first: others may have had less than the whole limit, and run again.
std::span<const LuaReply> RunInChild(const Interpreter& interpreter, std::string_view code, Arguments arguments,
                                     Replies& shared)
{
    shared.count = 0;
    const pid_t child = fork();
    if (child == 0) {
        RunAll(interpreter, code, arguments, shared);
        _exit(0);
    }
    int status = 0;
    const bool hasEnded = child > 0 && waitpid(child, &status, 0) == child;
    const size_t count = std::min({size_t(shared.count), arguments.size(), kRunsOfChild});
    if (hasEnded && count > 0) return {shared.each, count};
    const bool timedOut = hasEnded && WIFSIGNALED(status) && WTERMSIG(status) == SIGPROF;
    shared.each[0] = {timedOut ? LuaReply::TimedOut : LuaReply::Crashed};
    return {shared.each, 1};
}

// ---- Requests

bool Read(std::string& bytes, size_t size)
{
    bytes.resize(size);
    return std::fread(bytes.data(), 1, size, stdin) == size;
}

bool Read(const LuaRequest& request, std::string& code, std::vector<std::string>& arguments)
{
    if (!Read(code, request.codeSize)) return false;
    arguments.resize(request.runCount);
    return std::ranges::all_of(arguments, [](std::string& each) {
        uint32_t size = 0;
        return std::fread(&size, sizeof size, 1, stdin) == 1 && Read(each, size);
    });
}

bool Answer(const Interpreter& interpreter, std::string_view code, Arguments arguments, Replies& shared)
{
    while (!arguments.empty()) {
        const std::span<const LuaReply> replies = RunInChild(interpreter, code, arguments, shared);
        if (std::fwrite(replies.data(), sizeof(LuaReply), replies.size(), stdout) != replies.size()) return false;
        if (std::fflush(stdout) != 0) return false;
        arguments = arguments.subspan(replies.size());
    }
    return true;
}

} // namespace

int main()
{
    prctl(PR_SET_DUMPABLE, 0); // a script's crash is worth no core file
    std::signal(SIGCHLD, SIG_DFL);
    void* shared = mmap(nullptr, sizeof(Replies), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
    if (shared == MAP_FAILED) return 1;
    Heap* heap = Heap::Make();
    lua_State* state = heap ? lua_newstate(Heap::Reallocate, heap) : nullptr;
    if (!state) return 1;
    OpenLibraries(state);
    const Interpreter interpreter{*heap, state, heap->Copy()};

    std::string code;
    std::vector<std::string> arguments;
    for (LuaRequest request; std::fread(&request, sizeof request, 1, stdin) == 1;)
        if (!Read(request, code, arguments) || !Answer(interpreter, code, arguments, *static_cast<Replies*>(shared)))
            return 1;
    return 0;
}
