#pragma once

#include "base/jobs.h"

// The free room on a disk, asked for in the background: a disk of the network may take its time to answer.
class DiskRoom : public QObject {
public:
    DiskRoom(JobRunner& jobs, QObject* parent) : QObject(parent), m_jobs(jobs) {}
    int64_t Of(const QString& folder); // the last answer, in bytes; negative while there is none

private:
    JobRunner& m_jobs;
    QString m_folder;
    int64_t m_bytes = -1;
    bool m_asking = false;
};
