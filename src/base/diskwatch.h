#pragma once

#include <QElapsedTimer>
#include <chrono>
#include <functional>

// Tells a slow disk from one that no longer answers: a network drive may block for ever without an error.
class DiskWatch {
public:
    // Whether the program hasn't written anything for so long. To be asked again and again.
    bool IsSilent(std::chrono::milliseconds timeout);

    // Called by what writes files, for each part that the disk has taken, and for each file that it has made or closed:
    // many network drives send a file only then. Any thread.
    static void CountPart();

private:
    int64_t m_parts = -1; // at the last look
    QElapsedTimer m_since;
};

// As fsync, which would take minutes on a slow disk: here the disk takes the file in parts that count. size: of the
// file, in bytes. After each part, report gets the fraction that the disk has. Gives 0 or the system's error.
int SyncInParts(int file, int64_t size, const std::function<void(double fraction)>& report = {});
