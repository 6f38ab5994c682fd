/*
 * Draws a part of an image and puts the filtered pixels over it once a job has delivered them.
 * Show takes an image and a filter and starts the job; ScrollTo moves the part and starts another
 * job only when the part leaves the rectangle already asked for. Shown merges what is known with
 * the plain pixels. m_request ties a result to the newest job, and m_filteredPart says which
 * rectangle of the image m_filtered covers.
 */
#include "process/filter/filtersample.h"

#include "image/convert.h"
#include "image/dib.h"

#include <QMouseEvent>
#include <QPainter>

namespace {

constexpr QSize kSampleSize(280, 340);
constexpr int kReach = 100; // the farthest that any filter looks: ten passes of opening with the largest circle
constexpr int kSpare = 100; // computed around the sample, for a drag to show at once

} // namespace

CFilterSample::CFilterSample(JobRunner& jobs) : m_jobs(jobs)
{
    setFixedSize(kSampleSize);
    setCursor(Qt::OpenHandCursor);
}

CFilterSample::~CFilterSample()
{
    Cancel();
}

void CFilterSample::Show(const PackedDib& image, ChosenFilter filter)
{
    // While just the filter's values change, the old result stays on show until the new one
    // arrives.
    if (!image.SharesWith(m_image) || !filter.run) m_filtered = {};
    m_image = image;
    m_filter = std::move(filter);
    Compute();
    update();
}

void CFilterSample::ScrollTo(QPoint offset)
{
    m_offset = {std::clamp(offset.x(), 0, std::max(0, m_image.Width() - width())),
                std::clamp(offset.y(), 0, std::max(0, m_image.Height() - height()))};
    // An empty m_requested means that no job was started, so dragging an unfiltered image computes
    // nothing.
    if (!m_requested.isEmpty() && !m_requested.contains(Part())) Compute();
    update();
}

QRect CFilterSample::Part() const
{
    return {m_offset, size().boundedTo({m_image.Width(), m_image.Height()})};
}

PackedDib CFilterSample::Shown() const
{
    const QRect part = Part(), known = m_filtered ? part & m_filteredPart : QRect();
    const PackedDib plain = DibCopyRect(m_image, part);
    if (known.isEmpty()) return plain;
    // Both rectangles are in image coordinates. With m_filteredPart starting at (50, 50) and the
    // part at (100, 100), the patch is cut from (50, 50) of the result and placed at (0, 0).
    return DibWithPatch(plain, DibCopyRect(m_filtered, known.translated(-m_filteredPart.topLeft())),
                        known.topLeft() - part.topLeft());
}

void CFilterSample::Cancel()
{
    if (m_job) m_job->Cancel();
    // A job that finishes in spite of the cancelling finds another number than it captured, and
    // its result is dropped.
    ++m_request;
    m_requested = {};
}

void CFilterSample::Compute()
{
    Cancel();
    if (!m_filter.run) return;
    const QRect whole(0, 0, m_image.Width(), m_image.Height());
    m_requested = m_filter.wholeImage ? whole : (Part() + (QMargins() + kSpare)) & whole;
    // Pixels at the rim of the wanted rectangle need their real neighbours. For a part from 300 to
    // 579 across a 1000-pixel image, wanted is 200 to 679 and read 100 to 779; the job cuts the
    // extra off again.
    const QRect read = (m_requested + (QMargins() + kReach)) & whole;
    m_job = m_jobs.Run(
        this,
        [image = m_image, run = m_filter.run, wanted = m_requested, read, whole](Progress& progress) {
            PackedDib result = read == whole ? image : DibCopyRect(image, read);
            run(result, progress);
            return wanted == read ? result : DibCopyRect(result, wanted.translated(-read.topLeft()));
        },
        [this, request = m_request](JobResult<PackedDib> result) {
            if (request != m_request) return;
            m_filtered = result.Take();
            m_filteredPart = m_requested;
            update();
        });
}

void CFilterSample::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    painter.fillRect(rect(), palette().mid());
    if (m_image) Guarded([&] { painter.drawImage(0, 0, ImageFromDib(Shown())); });
}

void CFilterSample::mousePressEvent(QMouseEvent* event)
{
    // The sum stays fixed during a drag: offset 40 with the mouse at 10 gives 50, and moving the
    // mouse to 5 scrolls to 45.
    m_grabbed = m_offset + event->pos();
}

void CFilterSample::mouseMoveEvent(QMouseEvent* event)
{
    if (event->buttons() & Qt::LeftButton) ScrollTo(m_grabbed - event->pos());
}

// Frees the sample when its page is left; it is made again when the page comes back.
void CFilterSample::hideEvent(QHideEvent* event)
{
    // Spontaneous events come from the window system, as when the window is minimised; the page
    // hasn't been left then.
    if (event->spontaneous()) return;
    Cancel();
    m_image = m_filtered = {};
    m_offset = {};
}
