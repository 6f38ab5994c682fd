/*
 * Runs image routines as jobs and puts their results into the view, as a history step or as a
 * passing preview. EditImage waits for a single routine. A PreviewSession keeps one job at a time:
 * Preview() raises m_request and marks work as pending, StartPending() launches it, and
 * OnFinished() shows the image and starts what is still pending. Apply() makes the stored m_result
 * a history step, and m_kept is the image that Revert() goes back to.
 */
#include "process/preview.h"

#include "image/dib.h"
#include "view/scopeview.h"
#include "view/shell.h"
#include "view/stillimage.h"
#include "widgets/progressdlg.h"

#include <QApplication>

namespace {

QWidget* FrontWindow(Shell& shell)
{
    QWidget* modal = QApplication::activeModalWidget();
    return modal ? modal : shell.Window();
}

// The image with the routine's result in one rectangle only.
PackedDib ProcessPart(const PackedDib& image, const ImageRoutine& routine, const QRect& part, int margin,
                      Progress& progress)
{
    // The routine needs the neighbours of the part, as far as the image has them. A 50 x 50 part
    // at (100, 100) with margin 3 is computed as 56 x 56 at (97, 97), and the inner 50 x 50 is
    // then cut out at (3, 3).
    const QRect around = part.adjusted(-margin, -margin, margin, margin) & QRect(0, 0, image.Width(), image.Height());
    const PackedDib processed = routine(DibCopyRect(image, around), progress);
    const PackedDib inner = DibCopyRect(processed, part.translated(-around.topLeft()));
    return inner ? DibWithPatch(image, inner, part.topLeft()) : PackedDib();
}

} // namespace

ImageRoutine InPlace(std::function<bool(PackedDib&)> change)
{
    return [change = std::move(change)](const PackedDib& image, Progress&) {
        PackedDib changed = image;
        return change(changed) ? changed : PackedDib();
    };
}

bool EditImage(Shell& shell, CScopeView& view, const QString& label, const ImageRoutine& routine,
               const QTransform& moved)
{
    const KeepOpen keepOpen(view);
    const PackedDib changed = RunWithProgress(shell.GetServices().jobs, FrontWindow(shell), label,
                                              [routine, image = view.Still()->Image()](Progress& progress) {
                                                  PackedDib result = routine(image, progress);
                                                  // A routine made by InPlace doesn't look at
                                                  // progress, so a Cancel during one is noticed here.
                                                  progress.ThrowIfCancelled();
                                                  return result;
                                              });
    return view.Still()->Edit(
        label, [&](PackedDib& image) { return bool(image = changed); }, moved);
}

PreviewSession::PreviewSession(Shell& shell, CScopeView& view, AfterApply afterApply)
    : m_shell(shell), m_view(view), m_afterApply(afterApply), m_keepOpen(view), m_source(view.Still()->Image()),
      m_kept(m_source)
{
    connect(&shell.Events(), &ShellEvents::RescueBegins, this, &PreviewSession::Revert);
}

PreviewSession::~PreviewSession()
{
    Revert();
}

void PreviewSession::Preview(ImageRoutine routine, std::optional<int> margin)
{
    Cancel();
    m_routine = std::move(routine);
    m_margin = margin;
    m_pending = true;
    // Cancel() only asks the running job to stop. OnFinished() starts the new routine when that
    // job has ended, and the session counts as busy throughout.
    if (m_job) return;
    StartPending();
    emit BusyChanged(true);
}

void PreviewSession::Revert()
{
    Cancel();
    m_routine = nullptr;
    // Must follow Cancel(): if request 4 was running, m_request is now 5, and the late result of 4
    // is dropped.
    m_oldestShown = m_request;
    ShowImage(m_kept);
}

void PreviewSession::Cancel()
{
    if (m_job) m_job->Cancel();
    ++m_request;
    m_result.reset();
    m_pending = false;
}

void PreviewSession::StartPending()
{
    const std::optional<QRect> part = m_margin ? VisiblePart() : std::nullopt;
    // Taking the margin away lets the part be computed once; the next start, with the same
    // request, does the whole image.
    const int margin = std::exchange(m_margin, std::nullopt).value_or(0);
    m_pending = part.has_value(); // the whole image follows
    m_job = m_shell.GetServices().jobs.Run(
        this,
        [routine = m_routine, image = m_source, part, margin](Progress& progress) {
            return part ? ProcessPart(image, routine, *part, margin, progress) : routine(image, progress);
        },
        [this, request = m_request, whole = !part](JobResult<PackedDib> result) {
            OnFinished(std::move(result), request, whole);
        });
}

void PreviewSession::OnFinished(JobResult<PackedDib> result, int request, bool whole)
{
    m_job = nullptr;
    std::exception_ptr error;
    try {
        // A cancelled routine that came to its end is still newer than what is shown: the picture follows a drag.
        const PackedDib image = result.Take();
        // A null image means that nothing changed, so the source is shown. m_result still takes
        // it, which lets Apply() tell a routine without effect from one that hasn't finished.
        if (request >= m_oldestShown) ShowImage(image ? image : m_source);
        if (request == m_request && whole) m_result = image;
    } catch (...) {
        // Errors of an outdated request, its cancellation among them, are passed over.
        if (request == m_request) {
            error = std::current_exception();
            m_pending = false;
            ShowImage(m_kept);
        }
    }
    if (m_pending)
        StartPending();
    else
        emit BusyChanged(false);
    // Comes last, so that the throw doesn't skip the next start or BusyChanged.
    if (error) std::rethrow_exception(error);
}

// Nothing when it is so much of the image that computing it first gains little.
std::optional<QRect> PreviewSession::VisiblePart() const
{
    const QRect whole(0, 0, m_source.Width(), m_source.Height());
    const QRect part = m_view.Map().ToImage(QRectF(m_view.viewport()->rect())).toAlignedRect() & whole;
    const auto area = [](const QRect& rect) { return int64_t(rect.width()) * rect.height(); };
    // In an image of 4000 x 3000, a visible 2000 x 1500 is computed first (6 against 12 million),
    // but 3000 x 2500 is not (15 against 12 million).
    if (part.isEmpty() || 2 * area(part) > area(whole)) return std::nullopt;
    return part;
}

bool PreviewSession::WaitForResult(const QString& label)
{
    if (m_result) return true;
    m_margin.reset();
    if (!m_pending && (!m_job || m_job->IsCancelled())) Preview(m_routine); // it failed or was cancelled before
    CProgressDlg dialog(FrontWindow(m_shell), label);
    Progress& shown = dialog.GetProgress();
    connect(&dialog, &CProgressDlg::Polling, this, [&] {
        if (const double done = Fraction(); done >= 0) shown.Report(done, 1);
    });
    // OnFinished() replaces m_job within one call, so the step from the visible part to the whole
    // image doesn't end the wait.
    dialog.WaitUntil([&] { return !m_job || shown.IsCancelled(); });
    if (shown.IsCancelled()) Cancel();
    return m_result.has_value();
}

bool PreviewSession::Apply(const QString& label)
{
    if (!m_routine || !WaitForResult(label) || !*m_result) return false;
    m_view.Still()->Edit(label, [this](PackedDib& image) { return bool(image = *m_result); });
    ++m_applied;
    OnHistoryChanged();
    return true;
}

bool PreviewSession::Apply(const QString& label, ImageRoutine routine)
{
    Preview(std::move(routine));
    return Apply(label);
}

void PreviewSession::Undo()
{
    if (m_applied == 0) return;
    Revert();
    ImageHistory& history = m_view.Still()->History();
    history.DropLastHistoryStep();
    m_applied = history.CanUndo() ? m_applied - 1 : 0; // memory may have been too short to keep the earlier steps
    OnHistoryChanged();
}

void PreviewSession::OnHistoryChanged()
{
    m_kept = m_view.Still()->Image();
    if (m_afterApply == AfterApply::KeepSource) return;
    m_source = m_kept;
    // m_result was computed from the former source, so it must go; with KeepSource it stays valid
    // for another Apply().
    Cancel();
    m_oldestShown = m_request;
}

void PreviewSession::ShowImage(const PackedDib& image)
{
    // Skips the update when the view already holds these pixels.
    if (!m_view.Still()->Image().SharesWith(image)) m_view.Still()->Show(image);
}
