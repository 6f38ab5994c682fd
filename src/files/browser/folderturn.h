#pragma once

#include "base/jobs.h"

#include <QString>

// While this lives, no other thread asks about the folder: on a drive that doesn't answer, each would be blocked, and
// the user asks again and again. Waits for its turn, and throws Cancelled after a Cancel.
class FolderTurn {
public:
    FolderTurn(const QString& folder, const Progress& progress);
    ~FolderTurn();
    FolderTurn(const FolderTurn&) = delete;

private:
    const QString m_folder;
};

// A job that reads something about a folder, which may lie on a network drive.
template <class Work> auto AskFolder(const QString& folder, Work work)
{
    return Leavable([folder, work = std::move(work)](Progress& progress) {
        const FolderTurn turn(folder, progress);
        return work(progress);
    });
}
