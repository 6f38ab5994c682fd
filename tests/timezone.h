#pragma once

#include <QByteArray>
#include <ctime>

// The time zone of this machine, as long as this lives. In UTC, which test machines have, local times hide faults.
class TimeZone {
public:
    explicit TimeZone(const QByteArray& name) : m_before(qgetenv("TZ")) { Set(name); }
    ~TimeZone() { Set(m_before); }
    TimeZone(const TimeZone&) = delete;

private:
    static void Set(const QByteArray& name)
    {
        name.isEmpty() ? qunsetenv("TZ") : qputenv("TZ", name);
        tzset();
    }
    const QByteArray m_before;
};
