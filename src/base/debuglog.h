#pragma once

#include <QString>
#include <cstdint>

// Qt's messages go to the standard error output. In many sessions that is a file in the home folder, which may be on a
// drive that no longer answers. Once it has been silent for a second, nobody writes there any more.
void WatchErrorOutput();

// The debug log, for service people: off at level 0, statistics of every 100th event at level 1, every event at level
// 2. While it is on, Qt's warnings go into it too. Any thread may write.
void OpenDebugLog(const QString& path, int level); // appends; level 0 closes it

[[gnu::format(printf, 2, 3)]] void DebugPrint(int level, const char* format, ...);

// The level for the line about the nth of many equal events.
inline int EventLogLevel(uint64_t count)
{
    return count % 100 == 0 ? 1 : 2;
}
