#pragma once

#include <QDBusConnection>
#include <QDBusMessage>
#include <QObject>
#include <vector>

// Keeps the machine from falling asleep, and its screen on if that is wanted, as long as it lives. It asks the desktop,
// which forgets it by itself when the program ends. Where there is none, nothing happens.
class StayAwake : public QObject {
public:
    explicit StayAwake(bool screen, const QDBusConnection& desktop = QDBusConnection::sessionBus());
    ~StayAwake() override;

private:
    void Ask(const QDBusMessage& request, std::function<QDBusMessage(const QDBusMessage&)> release);
    const QDBusConnection m_desktop;
    std::vector<QDBusMessage> m_releases; // what gives back each thing that was granted
};
