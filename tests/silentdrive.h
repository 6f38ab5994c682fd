#pragma once

#include <QFile>
#include <atomic>
#include <cstring>
#include <fcntl.h>
#include <list>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

// A drive that doesn't answer as long as this lives: whoever looks at its files waits. Only one file of a test program
// may include this.
class SilentDrive {
public:
    explicit SilentDrive(const QString& folder) // or a file
    {
        static auto& folders = *new std::list<QByteArray>; // stays: those who waited may still look at them
        s_folder = folders.emplace_back(QFile::encodeName(folder)).constData();
        s_hasFrozenWindow = false;
    }
    ~SilentDrive() { Answer(); }
    SilentDrive(const SilentDrive&) = delete;

    bool HasFrozenWindow() const { return s_hasFrozenWindow; } // whether the window's thread has asked it

    static void Ask(const char* path)
    {
        const char* folder = s_folder;
        if (!folder || !std::strstr(path, folder)) return; // Qt may put another slash before it
        if (gettid() != getpid()) return s_folder.wait(folder);
        s_hasFrozenWindow = true;
        Answer(); // or the test would never end
    }

private:
    static void Answer()
    {
        s_folder = nullptr;
        s_folder.notify_all();
    }

    static inline std::atomic<const char*> s_folder = nullptr;
    static inline std::atomic<bool> s_hasFrozenWindow = false;
};

extern "C" int statx(int folder, const char* path, int flags, unsigned mask, struct statx* result) noexcept
{
    SilentDrive::Ask(path);
    return int(syscall(SYS_statx, folder, path, flags, mask, result));
}

extern "C" int access(const char* path, int mode) noexcept
{
    SilentDrive::Ask(path);
    return int(syscall(SYS_access, path, mode));
}

extern "C" int mkdir(const char* path, mode_t mode) noexcept
{
    SilentDrive::Ask(path);
    return int(syscall(SYS_mkdirat, AT_FDCWD, path, mode));
}
