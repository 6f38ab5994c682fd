/*
 * Returns the last known room at once and has at most one query under way; an answer for a folder
 * that is no longer wanted is dropped.
 */
#include "capture/record/diskroom.h"

#include <QStorageInfo>

int64_t DiskRoom::Of(const QString& folder)
{
    if (std::exchange(m_folder, folder) != folder) m_bytes = -1;
    if (!std::exchange(m_asking, true))
        m_jobs.Run(
            this, [folder](Progress&) { return QStorageInfo(folder).bytesAvailable(); },
            [this, folder](JobResult<qint64> room) {
                m_asking = false;
                if (folder == m_folder) m_bytes = room.Take();
            });
    return m_bytes;
}
