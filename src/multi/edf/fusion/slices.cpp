/*
 * Loads one slice ahead: a Take starts reading the following index on another thread, so going
 * through them in order waits least.
 */
#include "multi/edf/fusion/slices.h"

Slices::Slices(const EdfJob& job, Progress& progress) : m_job(job), m_progress(progress)
{
    PackedDib first = Load(0);
    m_size = {first.Width(), first.Height()};
    m_resolution = {first.Header().biXPelsPerMeter, first.Header().biYPelsPerMeter};
    // The first slice is handed over as if read ahead, so Take(0) doesn't load it again. m_size
    // was still invalid while it loaded, which skipped the comparison of sizes.
    std::promise<PackedDib> loaded;
    loaded.set_value(std::move(first));
    m_ahead = loaded.get_future();
}

PackedDib Slices::Load(int index) const
{
    PackedDib slice = m_job.load(index);
    if (slice.BitCount() != 24) throw Failure("ids_watermarkdlg24bit", {}, m_job.names[index]);
    if (m_size.isValid() && QSize(slice.Width(), slice.Height()) != m_size)
        throw Failure("ids_imagesizenotsame", {m_job.names[index]});
    return slice;
}

PackedDib Slices::Take(int index)
{
    m_progress.ThrowIfCancelled();
    PackedDib slice = m_ahead.valid() ? m_ahead.get() : PackedDib();
    if (!slice || index != m_aheadIndex) slice = Load(index);
    m_progress.ThrowIfCancelled();
    m_aheadIndex = index + 1;
    if (m_aheadIndex < Count()) m_ahead = std::async(std::launch::async, &Slices::Load, this, m_aheadIndex);
    return slice;
}
