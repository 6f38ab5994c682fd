#pragma once

#include <QDeadlineTimer>
#include <QStringList>
#include <atomic>
#include <functional>
#include <map>
#include <memory>

// The folders that may take images when the program is being ended. All are asked at once whether they do: one disk may
// be asleep, and another one gone for good.
class RescueFolders {
public:
    // timeout: for how long others are waited for when none has answered.
    RescueFolders(const QStringList& folders, std::chrono::milliseconds timeout);

    // Calls save for one of these folders after the other, the first ones first, until it succeeds. A disk for which it
    // throws Cancelled doesn't work and isn't tried again; others may only have been full. False: all have failed.
    bool Save(QStringList folders, const std::function<void(const QString& folder)>& save);

private:
    enum class Disk { Silent, Ready, Failed, Useless };
    QString TakeNext(QStringList& folders) const;

    const QDeadlineTimer m_deadline;
    std::map<QString, std::shared_ptr<std::atomic<Disk>>> m_disks;
};
