/*
 * Checks that one program runs per folder and display: a second start hands its files to the
 * first, and may run itself once the first has ended or crashed. Each test has a temporary folder
 * and uses the names test.socket and test.lock in it directly, to play a late client or a crash.
 * The first instance answers from its event loop, so it hears a second start just while the test's
 * thread runs events.
 */
#include "testprogram.h"

#include "app/singleinstance.h"
#include "waituntil.h"

#include <QApplication>
#include <QDataStream>
#include <QFile>
#include <QLocalSocket>
#include <QSignalSpy>
#include <QTemporaryDir>
#include <QTest>
#include <QTimer>
#include <sys/wait.h>
#include <thread>

using namespace Qt::StringLiterals;

namespace {
void Wait()
{
    QThread::msleep(5);
}

// A second start in a process of its own would block there until the first has answered; here a thread does.
std::string StartAgain(const QString& folder, const QStringList& files, const char* display = ":0",
                       int timeout = 100'000)
{
    std::string result;
    std::atomic<bool> done = false;
    std::jthread second([&] {
        // Three endings have to be told apart: a Start that returns false gives "nothing failed",
        // one that throws gives its key, and one that returns true is turned into the key
        // "started".
        result = FailureKeyOf([&] {
            SingleInstance instance(folder, u"test"_s, QLatin1String(display));
            if (instance.Start(files, Wait, timeout)) throw Failure("started");
        });
        done = true;
    });
    EXPECT_TRUE(WaitUntil([&] { return done.load(); }));
    return result;
}
} // namespace

TEST(SingleInstance, SecondStartHandsItsFilesToTheFirst)
{
    const QTemporaryDir folder;
    SingleInstance first(folder.path(), u"test"_s, u":0"_s);
    ASSERT_TRUE(first.Start({}, Wait));
    QSignalSpy started(&first, &SingleInstance::StartedAgain);

    // A space, a line break and a letter outside ASCII have to arrive unchanged, so the names
    // can't be split at such characters.
    const QStringList files = {u"/tmp/ä b\nc.tif"_s, u"https://x.org/a.png"_s};
    EXPECT_EQ(StartAgain(folder.path(), files), "nothing failed");
    EXPECT_EQ(StartAgain(folder.path(), {}), "nothing failed");
    EXPECT_EQ(StartAgain(folder.path(), files, ":1"), "ids_runselsewhere") << "nobody would see them";
    ASSERT_EQ(started.size(), 2);
    EXPECT_EQ(started[0][0].toStringList(), files);
    EXPECT_EQ(started[1][0].toStringList(), QStringList());
}

// What is still to be saved then runs the event loop, for longer than any timeout.
TEST(SingleInstance, AStartWhileTheFirstEndsRunsAfterIt)
{
    const QTemporaryDir folder;
    auto first = std::make_unique<SingleInstance>(folder.path(), u"test"_s, u":0"_s);
    ASSERT_TRUE(first->Start({}, Wait));
    QSignalSpy started(first.get(), &SingleInstance::StartedAgain);
    QLocalSocket connected; // just before the end, and sends its files after it
    connected.connectToServer(folder.filePath(u"test.socket"_s));
    ASSERT_TRUE(connected.waitForConnected());
    QCoreApplication::processEvents();

    const QObject saving;
    QObject::connect(qApp, &QCoreApplication::aboutToQuit, &saving, [&] {
        QDataStream(&connected) << quint32(0x4E45504F) << QByteArray(":0") << QByteArray("/b.tif");
        // 500 ms is longer than the 100 ms that StartAgain allows below, so that start succeeds
        // only if it outlasts its own timeout while the first is still ending.
        QTimer::singleShot(500, [&] {
            EXPECT_TRUE(started.isEmpty());
            first.reset();
        });
        EXPECT_EQ(StartAgain(folder.path(), {u"/a.tif"_s}, ":0", 100), "started");
    });
    // A quit before exec runs would have no effect, so it is queued for the loop.
    QTimer::singleShot(0, qApp, &QCoreApplication::quit);
    QApplication::exec();
}

TEST(SingleInstance, WhatACrashLeftBehindIsNoObstacle)
{
    const pid_t killed = fork();
    if (killed == 0) std::_Exit(0);
    siginfo_t end;
    ASSERT_EQ(waitid(P_PID, id_t(killed), &end, WEXITED | WNOWAIT), 0); // so it still has its number
    for (const pid_t process : {4194305, killed}) {
        const QTemporaryDir folder;
        {
            // The server removes "kept" when it is destroyed. The second hard link stays behind as
            // a socket file on which nobody listens.
            QLocalServer crashed;
            ASSERT_TRUE(crashed.listen(folder.filePath(u"kept"_s)));
            ASSERT_EQ(::link(qPrintable(folder.filePath(u"kept"_s)), qPrintable(folder.filePath(u"test.socket"_s))), 0);
        }
        QFile lock(folder.filePath(u"test.lock"_s)); // of a process that no longer exists, or only for the system
        ASSERT_TRUE(lock.open(QIODevice::WriteOnly));
        lock.write(QByteArray::number(process) + "\ntest_app\n" + QSysInfo::machineHostName().toUtf8() + "\n");
        lock.close();

        SingleInstance next(folder.path(), u"test"_s, {});
        EXPECT_TRUE(next.Start({}, Wait));
    }
    waitpid(killed, nullptr, 0);
}

TEST(SingleInstance, AProgramThatDoesNotAnswerIsReported)
{
    const QTemporaryDir folder;
    // This thread is soon busy inside the second Start, whose Wait sleeps without running events,
    // so the first can't answer within the 200 ms.
    SingleInstance hanging(folder.path(), u"test"_s, {});
    ASSERT_TRUE(hanging.Start({}, Wait));
    EXPECT_EQ(FailureKeyOf([&] { SingleInstance(folder.path(), u"test"_s, {}).Start({}, Wait, 200); }),
              "ids_notanswering");
}
