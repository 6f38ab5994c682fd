#pragma once

#include <csignal>
#include <sys/resource.h>

// While it lives, no file can grow beyond the size (RLIM_INFINITY: as big as before): writing fails as on a full disk.
// It needs no rights, but holds for all files that the test program and those that it starts write, also for temporary
// ones.
class SmallDisk {
public:
    explicit SmallDisk(rlim_t bytes)
    {
        getrlimit(RLIMIT_FSIZE, &m_before);
        const rlimit small{bytes, m_before.rlim_max};
        setrlimit(RLIMIT_FSIZE, &small);
        m_handler = std::signal(SIGXFSZ, SIG_IGN);
    }
    ~SmallDisk()
    {
        setrlimit(RLIMIT_FSIZE, &m_before);
        std::signal(SIGXFSZ, m_handler);
    }
    SmallDisk(const SmallDisk&) = delete;
    SmallDisk& operator=(const SmallDisk&) = delete;

private:
    rlimit m_before;
    void (*m_handler)(int);
};
