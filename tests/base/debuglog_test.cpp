#include "base/debuglog.h"

#include "base/files.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

TEST(DebugLog, TheLevelDecidesHowManyEventsAreWritten)
{
    const QTemporaryDir folder;
    const struct {
        int level, lines;
    } rows[] = {{0, 0}, {1, 2 + 1}, {2, 250 + 1}};
    for (const auto& row : rows) {
        const QString path = folder.filePath(QString::number(row.level));
        OpenDebugLog(path, row.level);
        for (unsigned count = 1; count <= 250; ++count)
            DebugPrint(EventLogLevel(count), "total = %u\n", count);
        qWarning("a warning");
        OpenDebugLog({}, 0);
        const QByteArray log = QFile::exists(path) ? ReadWholeFile(path) : QByteArray();
        EXPECT_EQ(log.count('\n'), row.lines);
        EXPECT_EQ(log.contains(" total = 200\n"), row.level > 0);
    }
}
