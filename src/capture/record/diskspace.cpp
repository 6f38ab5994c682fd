/*
 * Gives the space last heard of, or -1 after a change of folder, and asks anew in the background
 * unless a query is still out.
 */
#include "capture/record/diskspace.h"

#include <QStorageInfo>

int64_t DiskSpace::Of(const QString& folder)
{
    if (std::exchange(m_folder, folder) != folder) m_bytes = -1;
    const auto query = [folder](Progress&) { return QStorageInfo(folder).bytesAvailable(); };
    if (!std::exchange(m_querying, true))
        m_jobs.Run(this, Leavable(query), [this, folder](JobResult<qint64> space) {
            m_querying = false;
            if (folder == m_folder) m_bytes = space.Take();
        });
    return m_bytes;
}
