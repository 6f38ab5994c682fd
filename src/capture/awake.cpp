#include "capture/awake.h"

#include <QApplication>
#include <QDBusObjectPath>
#include <QDBusPendingCallWatcher>
#include <QPointer>

using namespace Qt::StringLiterals;

// Each desktop offers some of these interfaces; calling all is harmless. No call blocks.
StayAwake::StayAwake(bool screen, const QDBusConnection& desktop) : m_desktop(desktop)
{
    const QString reason = u"Live picture of a camera"_s;
    const QString portal = u"org.freedesktop.portal.Desktop"_s;
    constexpr uint kSuspend = 4, kIdle = 8;
    QDBusMessage inhibit = QDBusMessage::createMethodCall(portal, u"/org/freedesktop/portal/desktop"_s,
                                                          u"org.freedesktop.portal.Inhibit"_s, u"Inhibit"_s);
    inhibit << QString() << (screen ? kSuspend | kIdle : kSuspend) << QVariantMap{{u"reason"_s, reason}};
    Inhibit(inhibit, [portal](const QDBusMessage& answer) {
        const QString request = answer.arguments().value(0).value<QDBusObjectPath>().path();
        return QDBusMessage::createMethodCall(portal, request, u"org.freedesktop.portal.Request"_s, u"Close"_s);
    });

    const auto ask = [this, reason](const QString& service, const QString& path, const QString& interface) {
        const auto call = [=](const QString& method) {
            return QDBusMessage::createMethodCall(service, path, interface, method);
        };
        QDBusMessage request = call(u"Inhibit"_s);
        request << QApplication::applicationDisplayName() << reason;
        Inhibit(request, [call](const QDBusMessage& answer) {
            QDBusMessage release = call(u"UnInhibit"_s);
            release << answer.arguments().value(0).toUInt();
            return release;
        });
    };
    const QString power = u"org.freedesktop.PowerManagement"_s, saver = u"org.freedesktop.ScreenSaver"_s;
    // On Xfce, this is the only one, and holds for the screen, too.
    ask(power, u"/org/freedesktop/PowerManagement/Inhibit"_s, power + u".Inhibit"_s);
    if (screen) ask(saver, u"/org/freedesktop/ScreenSaver"_s, saver);
}

StayAwake::~StayAwake()
{
    for (const QDBusMessage& release : m_releases)
        m_desktop.send(release);
}

void StayAwake::Inhibit(const QDBusMessage& request, std::function<QDBusMessage(const QDBusMessage&)> release)
{
    // Without a parent: what is granted only after this object has gone must be given back, too.
    auto* watcher = new QDBusPendingCallWatcher(m_desktop.asyncCall(request), qApp);
    connect(watcher, &QDBusPendingCallWatcher::finished, watcher,
            [self = QPointer(this), desktop = m_desktop, watcher, release = std::move(release)] {
                watcher->deleteLater();
                const QDBusMessage answer = watcher->reply();
                if (answer.type() != QDBusMessage::ReplyMessage) return;
                if (self)
                    self->m_releases.push_back(release(answer));
                else
                    desktop.send(release(answer));
            });
}
