#include "capture/awake.h"

#include <QApplication>
#include <QDBusObjectPath>
#include <QDBusPendingCallWatcher>
#include <QPointer>

using namespace Qt::StringLiterals;

// Each desktop listens to some of these interfaces; calling all is harmless. No call blocks.
StayAwake::StayAwake(bool screen, const QDBusConnection& desktop) : m_desktop(desktop)
{
    constexpr uint kSuspend = 4, kIdle = 8;
    const uint what = screen ? kSuspend | kIdle : kSuspend;
    const QString program = QApplication::applicationDisplayName(), reason = u"Live picture of a camera"_s;
    const QString portal = u"org.freedesktop.portal.Desktop"_s;
    QDBusMessage inhibit = QDBusMessage::createMethodCall(portal, u"/org/freedesktop/portal/desktop"_s,
                                                          u"org.freedesktop.portal.Inhibit"_s, u"Inhibit"_s);
    inhibit << QString() << what << QVariantMap{{u"reason"_s, reason}};
    Inhibit(inhibit, [portal](const QDBusMessage& answer) {
        const QString request = answer.arguments().value(0).value<QDBusObjectPath>().path();
        return QDBusMessage::createMethodCall(portal, request, u"org.freedesktop.portal.Request"_s, u"Close"_s);
    });

    const struct {
        QString service, path, interface, release;
        QVariantList arguments;
    } rows[] = {
        // Xfce's only one, which holds for its screen, too
        {u"org.freedesktop.PowerManagement"_s,
         u"/org/freedesktop/PowerManagement/Inhibit"_s,
         u"org.freedesktop.PowerManagement.Inhibit"_s,
         u"UnInhibit"_s,
         {program, reason}},
        // That of MATE and Cinnamon
        {u"org.gnome.SessionManager"_s,
         u"/org/gnome/SessionManager"_s,
         u"org.gnome.SessionManager"_s,
         u"Uninhibit"_s,
         {program, 0U, reason, what}},
        {u"org.freedesktop.ScreenSaver"_s,
         u"/org/freedesktop/ScreenSaver"_s,
         u"org.freedesktop.ScreenSaver"_s,
         u"UnInhibit"_s,
         {program, reason}},
    };
    for (const auto& row : std::span(rows).first(screen ? 3 : 2)) {
        inhibit = QDBusMessage::createMethodCall(row.service, row.path, row.interface, u"Inhibit"_s);
        inhibit.setArguments(row.arguments);
        Inhibit(inhibit, [row](const QDBusMessage& answer) {
            QDBusMessage release = QDBusMessage::createMethodCall(row.service, row.path, row.interface, row.release);
            release << answer.arguments().value(0).toUInt();
            return release;
        });
    }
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
