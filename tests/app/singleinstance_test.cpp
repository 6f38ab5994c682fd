#include "testprogram.h"

#include "app/singleinstance.h"

#include <QDataStream>
#include <QFile>
#include <QLocalSocket>
#include <QSignalSpy>
#include <QTemporaryDir>
#include <QTest>
#include <QTimer>
#include <thread>

using namespace Qt::StringLiterals;

namespace {
// A second start in a process of its own would block there until the first has answered; here a thread does.
std::string StartAgain(const QString& folder, const QStringList& files, int timeout = 5000)
{
    std::string result;
    std::atomic<bool> done = false;
    std::jthread second([&] {
        result = FailureKeyOf([&] {
            SingleInstance instance(folder, u"test"_s);
            if (instance.Start(files, timeout)) throw Failure("started");
        });
        done = true;
    });
    EXPECT_TRUE(QTest::qWaitFor([&] { return done.load(); }, 10000));
    return result;
}
} // namespace

TEST(SingleInstance, SecondStartHandsItsFilesToTheFirst)
{
    const QTemporaryDir folder;
    SingleInstance first(folder.path(), u"test"_s);
    ASSERT_TRUE(first.Start({}));
    QSignalSpy started(&first, &SingleInstance::StartedAgain);

    const QStringList files = {u"/tmp/ä b\nc.tif"_s, u"https://x.org/a.png"_s};
    EXPECT_EQ(StartAgain(folder.path(), files), "nothing failed");
    EXPECT_EQ(StartAgain(folder.path(), {}), "nothing failed");
    ASSERT_EQ(started.size(), 2);
    EXPECT_EQ(started[0][0].toStringList(), files);
    EXPECT_EQ(started[1][0].toStringList(), QStringList());
}

TEST(SingleInstance, AStartWhileTheFirstEndsRunsAfterIt)
{
    const QTemporaryDir folder;
    auto first = std::make_unique<SingleInstance>(folder.path(), u"test"_s);
    ASSERT_TRUE(first->Start({}));
    QSignalSpy started(first.get(), &SingleInstance::StartedAgain);
    QLocalSocket connected; // just before the end, and sends its files after it
    connected.connectToServer(folder.filePath(u"test.socket"_s));
    ASSERT_TRUE(connected.waitForConnected());
    QCoreApplication::processEvents();
    first->StopListening();
    QDataStream(&connected) << quint32(0x4E45504F) << QByteArray("/b.tif");
    QTimer::singleShot(200, [&] {
        EXPECT_TRUE(started.isEmpty());
        first.reset();
    });
    EXPECT_EQ(StartAgain(folder.path(), {u"/a.tif"_s}), "started");
}

TEST(SingleInstance, WhatACrashLeftBehindIsNoObstacle)
{
    const QTemporaryDir folder;
    {
        QLocalServer crashed;
        ASSERT_TRUE(crashed.listen(folder.filePath(u"kept"_s)));
        ASSERT_EQ(::link(qPrintable(folder.filePath(u"kept"_s)), qPrintable(folder.filePath(u"test.socket"_s))), 0);
    }
    QFile lock(folder.filePath(u"test.lock"_s)); // of a process that no longer exists
    ASSERT_TRUE(lock.open(QIODevice::WriteOnly));
    lock.write("4194305\ntest_app\n" + QSysInfo::machineHostName().toUtf8() + "\n");
    lock.close();

    SingleInstance next(folder.path(), u"test"_s);
    EXPECT_TRUE(next.Start({}, 2000));
}

TEST(SingleInstance, AProgramThatDoesNotAnswerIsReported)
{
    const QTemporaryDir folder;
    QLockFile hanging(folder.filePath(u"test.lock"_s));
    ASSERT_TRUE(hanging.lock());
    EXPECT_EQ(FailureKeyOf([&] { SingleInstance(folder.path(), u"test"_s).Start({}, 200); }), "ids_notanswering");
}
