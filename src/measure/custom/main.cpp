// The script runner: a program of its own, started by LuaBridge, that ends with its input.
//
// Scripts come with files from other people, and the interpreter can neither be interrupted everywhere nor be trusted
// to survive them. So each run is a child process that the kernel limits: in CPU time, in memory, and to the system
// calls that manage memory. Whatever a script does, only that process is lost.
#include "measure/custom/luaprotocol.h"

#include <algorithm>
#include <cerrno>
#include <csignal>
#include <cstddef>
#include <cstdio>
#include <cstring>
#include <linux/audit.h>
#include <linux/filter.h>
#include <linux/seccomp.h>
#include <lua.hpp>
#include <string>
#include <string_view>
#include <sys/mman.h>
#include <sys/prctl.h>
#include <sys/resource.h>
#include <sys/syscall.h>
#include <sys/time.h>
#include <sys/wait.h>
#include <unistd.h>
#include <vector>

namespace {

constexpr suseconds_t kMaxCpuMicroseconds = 100'000; // a busy machine doesn't shorten them
constexpr rlim_t kMaxMemory = 256 << 20;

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

// ---- One run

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

LuaReply Run(lua_State* state, std::string_view code, std::string_view arguments)
{
    PushArguments(state, arguments); // before the time counts
    if (!EnterSandbox()) return {LuaReply::Crashed};
    if (luaL_loadbufferx(state, code.data(), code.size(), "=script", "t") != 0 || lua_pcall(state, 0, 0, 0) != 0)
        return TextReply(state, LuaReply::LoadFailed);
    if (arguments.empty()) return {LuaReply::Nothing};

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

// The child works on its own copy of the state, and leaves its reply in shared memory.
LuaReply RunInChild(lua_State* state, std::string_view code, std::string_view arguments, LuaReply& shared)
{
    shared = {};
    const pid_t child = fork();
    if (child == 0) {
        shared = Run(state, code, arguments);
        _exit(0);
    }
    int status = 0;
    if (child < 0 || waitpid(child, &status, 0) != child) return {LuaReply::Crashed};
    if (WIFSIGNALED(status) && WTERMSIG(status) == SIGPROF) return {LuaReply::TimedOut};
    return status == 0 ? shared : LuaReply{LuaReply::Crashed};
}

} // namespace

int main()
{
    prctl(PR_SET_DUMPABLE, 0); // a script's crash is worth no core file
    std::signal(SIGCHLD, SIG_DFL);
    void* shared = mmap(nullptr, sizeof(LuaReply), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
    lua_State* state = luaL_newstate();
    if (shared == MAP_FAILED || !state) return 1;
    OpenLibraries(state);

    for (LuaRequest request; std::fread(&request, sizeof request, 1, stdin) == 1;) {
        std::string bytes(size_t(request.codeSize) + request.argumentsSize, 0);
        if (std::fread(bytes.data(), 1, bytes.size(), stdin) != bytes.size()) return 1;
        const std::string_view all = bytes;
        const LuaReply reply = RunInChild(state, all.substr(0, request.codeSize), all.substr(request.codeSize),
                                          *static_cast<LuaReply*>(shared));
        if (std::fwrite(&reply, sizeof reply, 1, stdout) != 1 || std::fflush(stdout) != 0) return 1;
    }
    return 0;
}
