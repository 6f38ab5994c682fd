#pragma once

#include "multi/edf/fusion/edfjob.h"

#include <QPoint>
#include <QSize>
#include <future>

// The slices of a job, checked against the first one. While one is worked on, the next is read.
class Slices {
public:
    Slices(const EdfJob& job, Progress& progress);

    int Count() const { return int(m_job.names.size()); }
    QSize Size() const { return m_size; }
    QPoint Resolution() const { return m_resolution; } // of the first, in pixels per metre
    PackedDib Take(int index);                         // throws a Failure, or Cancelled

private:
    PackedDib Load(int index) const;

    const EdfJob& m_job;
    Progress& m_progress;
    QSize m_size;
    QPoint m_resolution;
    int m_aheadIndex = 0;
    std::future<PackedDib> m_ahead;
};
