#pragma once

#include <QDBusConnection>
#include <QDBusMessage>
#include <QObject>
#include <vector>

// Inhibits suspend, and optionally the screen saver, for its lifetime. It calls the desktop over D-Bus, which releases
// the inhibition when the program ends. Without a desktop it does nothing.
class StayAwake : public QObject {
public:
    explicit StayAwake(bool screen, const QDBusConnection& desktop = QDBusConnection::sessionBus());
    ~StayAwake() override;

private:
    void Inhibit(const QDBusMessage& request, std::function<QDBusMessage(const QDBusMessage&)> release);
    const QDBusConnection m_desktop;
    std::vector<QDBusMessage> m_releases; // the call that releases each inhibition
};
