#include "view/save/rescuefolders.h"

#include "base/answer.h"

#include <QFileInfo>
#include <thread>

// One that is missing is made when it is needed.
static bool MayTakeFiles(const QString& folder)
{
    const QFileInfo info(folder);
    return info.isDir() ? info.isWritable() : !info.exists();
}

RescueFolders::RescueFolders(const QStringList& folders, std::chrono::milliseconds timeout) : m_deadline(timeout)
{
    std::vector<std::jthread> questions; // nobody waits for one longer than AnswerOr does, but late answers count
    for (const QString& folder : folders) {
        auto& disk = m_disks[folder];
        if (disk) continue;
        disk = std::make_shared<std::atomic<Disk>>(Disk::Silent);
        const auto ask = [folder, disk] { return (*disk = MayTakeFiles(folder) ? Disk::Ready : Disk::Useless); };
        questions.emplace_back([ask] { AnswerOr(Disk::Silent, ask); });
    }
}

// Empty: none is left.
QString RescueFolders::TakeNext(QStringList& folders) const
{
    constexpr std::chrono::milliseconds kPollInterval(20);
    const auto take = [&](Disk state) {
        const auto found =
            std::ranges::find(folders, state, [&](const QString& one) { return m_disks.at(one)->load(); });
        return found == folders.end() ? QString() : folders.takeAt(found - folders.begin());
    };
    const auto isAnyAwaited = [&] {
        return !m_deadline.hasExpired() &&
               std::ranges::any_of(folders, [&](const QString& one) { return *m_disks.at(one) == Disk::Silent; });
    };
    for (;;) {
        const bool isLast = !isAnyAwaited(); // asked first: an answer may come in between
        if (const QString folder = take(Disk::Ready); !folder.isEmpty()) return folder;
        if (isLast) return take(Disk::Failed);
        std::this_thread::sleep_for(kPollInterval);
    }
}

bool RescueFolders::Save(QStringList folders, const std::function<void(const QString& folder)>& save)
{
    for (;;) {
        const QString folder = TakeNext(folders);
        if (folder.isEmpty()) return false;
        std::atomic<Disk>& disk = *m_disks.at(folder);
        disk = Disk::Failed;
        const bool isSaved = Guarded([&] {
            try {
                save(folder);
            } catch (const Cancelled&) {
                disk = Disk::Useless;
                throw;
            }
        });
        if (!isSaved) continue;
        disk = Disk::Ready;
        return true;
    }
}
