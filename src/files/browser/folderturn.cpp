#include "files/browser/folderturn.h"

#include <set>

static std::mutex mutex;
static std::set<QString> asked;

static bool TakeTurn(const QString& folder)
{
    const std::lock_guard lock(mutex);
    return asked.insert(folder).second;
}

FolderTurn::FolderTurn(const QString& folder, const Progress& progress) : m_folder(folder)
{
    constexpr std::chrono::milliseconds kPollInterval(20);
    for (; !TakeTurn(folder); std::this_thread::sleep_for(kPollInterval))
        progress.ThrowIfCancelled();
}

FolderTurn::~FolderTurn()
{
    const std::lock_guard lock(mutex);
    asked.erase(m_folder);
}
