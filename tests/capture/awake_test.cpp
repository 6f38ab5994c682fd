#include "capture/awake.h"

#include "testprogram.h"
#include "waituntil.h"

#include <QDBusPendingCallWatcher>
#include <QProcess>
#include <QSignalSpy>
#include <QTest>

using namespace Qt::StringLiterals;

namespace {

// The part of a desktop that is asked, by the name that it has there.
class ScreenSaver : public QObject {
    Q_OBJECT
    Q_CLASSINFO("D-Bus Interface", "org.freedesktop.ScreenSaver")
public:
    QStringList heard;
public slots:
    uint Inhibit(const QString& program, const QString& reason)
    {
        heard << u"on"_s;
        return program.isNull() || reason.isEmpty() ? 0 : 77;
    }
    void UnInhibit(uint cookie) { heard << u"off %1"_s.arg(cookie); }
};

} // namespace

TEST(StayAwake, AsksTheDesktopAndLetsGo)
{
    QProcess daemon;
    daemon.start(u"dbus-daemon"_s, {u"--session"_s, u"--print-address"_s, u"--nofork"_s});
    ASSERT_TRUE(daemon.waitForReadyRead()) << "is the package dbus-daemon installed?";
    const QString address = QString::fromLatin1(daemon.readLine()).trimmed();
    QDBusConnection desktop = QDBusConnection::connectToBus(address, u"desktop"_s);
    ScreenSaver saver;
    ASSERT_TRUE(desktop.registerService(u"org.freedesktop.ScreenSaver"_s));
    ASSERT_TRUE(desktop.registerObject(u"/org/freedesktop/ScreenSaver"_s, &saver, QDBusConnection::ExportAllSlots));

    const QDBusConnection program = QDBusConnection::connectToBus(address, u"program"_s);
    const auto waitFor = [&](const QStringList& heard) { return WaitUntil([&] { return saver.heard == heard; }); };
    auto awake = std::make_unique<StayAwake>(true, program);
    EXPECT_TRUE(waitFor({u"on"_s}));
    // Answers arrive in order: with that to this call, the first one is in.
    QDBusPendingCallWatcher ping(program.asyncCall(
        QDBusMessage::createMethodCall(u"org.freedesktop.ScreenSaver"_s, u"/org/freedesktop/ScreenSaver"_s,
                                       u"org.freedesktop.DBus.Peer"_s, u"Ping"_s)));
    const QSignalSpy answered(&ping, &QDBusPendingCallWatcher::finished);
    EXPECT_TRUE(WaitUntil([&] { return answered.size() == 1; }));
    awake.reset();
    EXPECT_TRUE(waitFor({u"on"_s, u"off 77"_s}));

    saver.heard.clear();
    StayAwake(true, program); // gone before the answer
    EXPECT_TRUE(waitFor({u"on"_s, u"off 77"_s}));

    daemon.terminate();
    daemon.waitForFinished();
}

#include "awake_test.moc"
