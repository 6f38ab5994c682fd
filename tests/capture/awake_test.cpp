#include "capture/awake.h"

#include "testprogram.h"
#include "waituntil.h"

#include <QDBusPendingCallWatcher>
#include <QDBusVirtualObject>
#include <QProcess>
#include <QSignalSpy>
#include <QTest>

using namespace Qt::StringLiterals;

namespace {

// What a desktop is asked for.
class Desktop : public QDBusVirtualObject {
public:
    QStringList heard;
    QString introspect(const QString&) const override { return {}; }
    bool handleMessage(const QDBusMessage& message, const QDBusConnection& connection) override
    {
        const bool isGiven = message.member() == u"Inhibit"_s;
        const QString what = isGiven ? u" on"_s : u" off "_s + message.arguments().value(0).toString();
        heard << message.interface().section(u'.', 2) + what;
        heard.sort();
        connection.send(message.createReply(isGiven ? QVariantList{77U} : QVariantList()));
        return true;
    }
};

} // namespace

TEST(StayAwake, AsksTheDesktopAndLetsGo)
{
    QProcess daemon;
    daemon.start(u"dbus-daemon"_s, {u"--session"_s, u"--print-address"_s, u"--nofork"_s});
    ASSERT_TRUE(daemon.waitForReadyRead()) << "is the package dbus-daemon installed?";
    const QString address = QString::fromLatin1(daemon.readLine()).trimmed();
    QDBusConnection desktop = QDBusConnection::connectToBus(address, u"desktop"_s);
    Desktop asked;
    for (const char* service :
         {"org.freedesktop.PowerManagement", "org.freedesktop.ScreenSaver", "org.gnome.SessionManager"})
        ASSERT_TRUE(desktop.registerService(QLatin1String(service)));
    ASSERT_TRUE(desktop.registerVirtualObject(u"/org"_s, &asked, QDBusConnection::SubPath));

    const QDBusConnection program = QDBusConnection::connectToBus(address, u"program"_s);
    const QStringList on{u"PowerManagement.Inhibit on"_s, u"ScreenSaver on"_s, u"SessionManager on"_s};
    const QStringList all{u"PowerManagement.Inhibit off 77"_s, on[0], u"ScreenSaver off 77"_s, on[1],
                          u"SessionManager off 77"_s,          on[2]};
    const auto hears = [&](const QStringList& calls) { return WaitUntil([&] { return asked.heard == calls; }); };
    auto awake = std::make_unique<StayAwake>(true, program);
    EXPECT_TRUE(hears(on));
    // Answers arrive in order: with that to this call, the first ones are in.
    QDBusPendingCallWatcher ping(program.asyncCall(
        QDBusMessage::createMethodCall(u"org.freedesktop.ScreenSaver"_s, u"/org/freedesktop/ScreenSaver"_s,
                                       u"org.freedesktop.DBus.Peer"_s, u"Ping"_s)));
    const QSignalSpy answered(&ping, &QDBusPendingCallWatcher::finished);
    EXPECT_TRUE(WaitUntil([&] { return answered.size() == 1; }));
    awake.reset();
    EXPECT_TRUE(hears(all));

    asked.heard.clear();
    StayAwake(true, program); // gone before the answer
    EXPECT_TRUE(hears(all));

    asked.heard.clear();
    StayAwake(false, program); // the screen may go dark
    EXPECT_TRUE(hears(all.filter(u"Manage"_s)));

    daemon.terminate();
    daemon.waitForFinished();
}
