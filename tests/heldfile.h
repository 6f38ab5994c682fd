#pragma once

#include <QFile>
#include <csignal>
#include <fcntl.h>
#include <gtest/gtest.h>
#include <unistd.h>

// A file that can be looked at, but doesn't open as long as this lives: like one on a drive that has stopped answering.
// The system gives whoever leases a file time to finish with it before others may open it.
class HeldFile {
public:
    explicit HeldFile(const QString& path) : m_file(open(QFile::encodeName(path).constData(), O_RDWR | O_CLOEXEC))
    {
        m_handler = std::signal(SIGIO, SIG_IGN); // by which it is asked to hurry
        EXPECT_EQ(fcntl(m_file, F_SETLEASE, F_WRLCK), 0);
    }
    ~HeldFile()
    {
        fcntl(m_file, F_SETLEASE, F_UNLCK);
        close(m_file);
        std::signal(SIGIO, m_handler);
    }
    HeldFile(const HeldFile&) = delete;

    bool IsAwaited() const { return fcntl(m_file, F_GETLEASE) != F_WRLCK; } // whether somebody is opening it

private:
    const int m_file;
    void (*m_handler)(int);
};
