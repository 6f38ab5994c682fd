/*
 * Checks how many events each debug level lets into the log, and that warnings don't hold up the
 * program when nobody reads its error output. The second test puts a pipe in place of stderr,
 * fills it and then goes on warning.
 */
#include "base/debuglog.h"

#include "base/files.h"
#include "base/jobs.h"

#include <QScopeGuard>
#include <QTemporaryDir>
#include <fcntl.h>
#include <gtest/gtest.h>
#include <unistd.h>

TEST(DebugLog, TheLevelDecidesHowManyEventsAreWritten)
{
    const QTemporaryDir folder;
    const struct {
        // Of 250 events level 1 writes two, number 200 among them, and level 2 writes all; the + 1
        // is the warning. Level 0 writes nothing, perhaps not even a file.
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

TEST(ErrorOutput, HoldsNobodyWhenItIsSilent)
{
    int pipe[2];
    ASSERT_EQ(pipe2(pipe, O_NONBLOCK), 0);
    const int before = dup(STDERR_FILENO);
    // Runs on each way out, so later tests get the real stderr back.
    const auto restore = qScopeGuard([&] {
        qInstallMessageHandler(nullptr);
        dup2(before, STDERR_FILENO);
        for (const int file : {before, pipe[0], pipe[1]})
            close(file);
    });
    dup2(pipe[1], STDERR_FILENO);
    WatchErrorOutput();
    qWarning("a warning");
    char text[4096] = {};
    EXPECT_GT(read(pipe[0], text, sizeof text), 0);
    EXPECT_STREQ(text, "a warning\n");

    while (write(pipe[1], text, sizeof text) > 0)
        ; // until nothing more goes in
    // The writing end blocks again from here, and stderr shares this setting with it. A warning
    // written by the caller itself would now hang. The reading end stays non-blocking, so the loop
    // below can't get stuck in read.
    fcntl(pipe[1], F_SETFL, 0);
    for (int i = 0; i < 100; ++i)
        qWarning("nobody takes this");
    while (IsWorkLeft()) // or the one that waits would write into whatever comes next
        read(pipe[0], text, sizeof text);
}
