#pragma once

#include "base/jobs.h"

// Free disk space, queried in the background: a network drive may be slow to answer.
class DiskSpace : public QObject {
public:
    DiskSpace(JobRunner& jobs, QObject* parent) : QObject(parent), m_jobs(jobs) {}
    int64_t Of(const QString& folder); // the last answer, in bytes; negative while there is none

private:
    JobRunner& m_jobs;
    QString m_folder;
    int64_t m_bytes = -1;
    bool m_querying = false;
};
