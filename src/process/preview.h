#pragma once

#include "base/jobs.h"
#include "base/packeddib.h"
#include "view/keepopen.h"

#include <QObject>
#include <QTransform>
#include <functional>
#include <optional>

class CScopeView;
class Shell;

// The image processing of a command. It runs on a worker, so it captures its values by copy, and a slow one calls
// ThrowIfCancelled. It returns a null image when it changes nothing.
using ImageRoutine = std::function<PackedDib(const PackedDib& image, Progress& progress)>;

// For the quick routines that change an image in place and return whether they did.
ImageRoutine InPlace(std::function<bool(PackedDib&)> change);

// Runs a routine on the view's image as a job and waits for it, with progress and Cancel when it takes long. The result
// is one step of the history. False when the routine changed nothing. Throws what the routine threw, or Cancelled.
// moved: the transform of the image's points by a crop, a rotation or a resize.
bool EditImage(Shell& shell, CScopeView& view, const QString& label, const ImageRoutine& routine,
               const QTransform& moved = {});

// The life of a processing dialog: each change is computed as a job and shown in the image's window, which nobody can
// close meanwhile. When the session ends, the image is that of the current history step again.
class PreviewSession : public QObject {
    Q_OBJECT
public:
    // What routines start from after an Apply: the image that the session began with, or what was applied.
    enum class AfterApply { KeepSource, Continue };

    PreviewSession(Shell& shell, CScopeView& view, AfterApply afterApply = AfterApply::KeepSource);
    ~PreviewSession() override;

    const PackedDib& Source() const { return m_source; } // what routines get

    // Makes this the session's routine, cancels the one before and shows the result when it is there. A slow routine
    // whose pixels depend only on neighbours up to margin pixels away says so: the visible part is then shown first.
    void Preview(ImageRoutine routine, std::optional<int> margin = std::nullopt);
    void Revert();                              // drops the routine and shows the current history step
    bool IsBusy() const { return bool(m_job); } // a preview is being computed
    double Fraction() const { return m_job ? m_job->Fraction() : -1; } // its progress; negative: unknown

    // Makes the routine's result a history step; one that isn't there yet is waited for, with progress and Cancel.
    // False when there is no routine, it changed nothing, it failed (which is shown) or the user cancelled.
    bool Apply(const QString& label);
    bool Apply(const QString& label, ImageRoutine routine); // another routine than was previewed

    int AppliedSteps() const { return m_applied; } // that were not undone
    void Undo();                                   // removes the last of them from the history

signals:
    void BusyChanged(bool busy);

private:
    void Cancel();
    void StartPending();
    void OnFinished(JobResult<PackedDib> result, int request, bool whole);
    std::optional<QRect> VisiblePart() const;
    bool WaitForResult(const QString& label);
    void ShowImage(const PackedDib& image);
    void OnHistoryChanged();

    Shell& m_shell;
    CScopeView& m_view;
    const AfterApply m_afterApply;
    const KeepOpen m_keepOpen;
    PackedDib m_source;
    PackedDib m_kept; // of the current history step
    int m_applied = 0;

    ImageRoutine m_routine;
    std::optional<int> m_margin;       // while the visible part is still to be shown
    std::optional<PackedDib> m_result; // of m_routine on m_source
    bool m_pending = false;            // a job is to start when the running one has ended

    // One job at a time, so that dragging a slider doesn't pile them up.
    std::shared_ptr<Progress> m_job;
    int m_request = 0;     // counts the routines
    int m_oldestShown = 0; // results of earlier requests are dropped
};
