/*
 * Waits until recordings and shots have reached the disk, at a logout or when the program ends.
 * The waits poll the recorder, the save queue and the time-lapse. AwaitDisk and FinishFiles show a
 * progress dialog meanwhile, while AwaitFiles just sleeps between two looks. A disk that stays
 * silent ends AwaitFiles, but ends FinishFiles only if the program is terminated as well.
 */
#include "capture/record/finishfiles.h"

#include "base/diskwatch.h"
#include "capture/live/liverecorder.h"
#include "capture/record/captureruns.h"
#include "platform/glossan/glossan.h"
#include "platform/glossan/shortlist.h"
#include "widgets/messages.h"
#include "widgets/progressdlg.h"

#include <QFileInfo>

using namespace Qt::StringLiterals;

namespace {

constexpr std::chrono::milliseconds kPollInterval(50);

// What is lost when the program ends now, line by line.
QStringList Unwritten(const CaptureRuns& runs, const LiveCamera& camera)
{
    QStringList lines;
    // Only recordings that still run count as a loss; others on this list add no line.
    for (const auto& recording : camera.Recorder().Unfinished())
        if (const RecordStatus status = recording->Status(); status.running)
            lines << glossan_string("ids_loserecord", {QFileInfo(status.path).fileName()});
    if (const int shots = runs.GetSaveQueueCounts(); shots > 0)
        lines << glossan_string("ids_loseshots", {QString::number(shots)});
    return lines;
}

void ShowWhatIsSaved(CProgressDlg& dialog, const CaptureRuns& runs)
{
    // The lambda works with references, so runs must live as long as the dialog.
    QObject::connect(&dialog, &CProgressDlg::Polling, [&] {
        const int shots = runs.GetSaveQueueCounts();
        dialog.SetText(shots > 0 ? glossan_string("ids_tlsaving", {QString::number(shots)})
                                 : glossan_string("ids_recordsaving"));
    });
}

} // namespace

bool IsWritten(const CaptureRuns& runs, const LiveCamera& camera)
{
    return Unwritten(runs, camera).isEmpty();
}

bool AwaitDisk(const CaptureRuns& runs, const LiveCamera& camera, QWidget* window, const std::function<bool()>& isOver)
{
    const LiveRecorder& recorder = camera.Recorder();
    const auto isDone = [&] {
        // While a capture goes on, the queue may keep filling, so its shots aren't waited for.
        const bool hasShots = runs.queue.Waiting() > 0 && !runs.IsCapturing();
        const RecordStatus status = recorder.Status();
        // A recording that still takes frames doesn't hold up the logout, but one that is in its
        // saving phase does.
        const bool goesOn = status.running && !status.saving;
        const bool isTold = !(camera.State() & Recording); // also what failed
        return !hasShots && !runs.timelapse.IsSaving() && (goesOn || isTold) && recorder.Unfinished().empty();
    };
    CProgressDlg dialog(window, {});
    ShowWhatIsSaved(dialog, runs);
    const auto isCancelled = [&] { return dialog.GetProgress().IsCancelled(); };
    dialog.WaitUntil([&] { return isDone() || isCancelled() || isOver(); });
    // Also true when isOver ended the wait with files still unwritten.
    return !isCancelled();
}

bool FinishFiles(CaptureRuns& runs, const LiveCamera& camera, const std::function<bool()>& isTerminated,
                 std::chrono::milliseconds timeout)
{
    runs.timelapse.StopTimeLapse(); // that of a played video, which no camera ends
    const auto isDone = [&] {       // and told
        return !runs.timelapse.IsBusy() && runs.queue.Waiting() == 0 && !camera.IsStopping() &&
               camera.Recorder().Unfinished().empty();
    };
    DiskWatch disk;
    const auto isOver = [&] {
        const bool isSilent = disk.IsSilent(timeout);
        // Silence alone isn't enough: as long as the program isn't terminated, the user decides by
        // cancelling.
        return isDone() || (isSilent && isTerminated());
    };
    const auto question = [&] {
        // Worked out anew at each call, since files may be finished while the user reads; the text
        // is empty once nothing is left to lose.
        QStringList losses = isOver() ? QStringList() : ShortList(Unwritten(runs, camera));
        return losses.isEmpty() ? QString() : (losses << glossan_string("ids_exitunsaved")).join("\n\n"_L1);
    };
    // Each round makes a new dialog, because whether it can be cancelled depends on isTerminated,
    // and a change of that ends the round.
    while (!isOver()) {
        CProgressDlg dialog(nullptr, {});
        const bool isAlone = isTerminated(); // nobody may be there
        if (isAlone) dialog.ForbidCancel();
        ShowWhatIsSaved(dialog, runs);
        const auto isCancelled = [&] { return dialog.GetProgress().IsCancelled(); };
        dialog.WaitUntil([&] { return isOver() || isCancelled() || isTerminated() != isAlone; });
        dialog.Finish();
        if (!isCancelled() || isTerminated() || isOver()) continue;
        // With no loss to name, it gives up without asking. When the question isn't confirmed, the
        // next round goes on waiting.
        if (question().isEmpty() || AskWhile(nullptr, question)) return false;
    }
    // False when a silent disk ended the loop before everything was written.
    return isDone();
}

bool AwaitFiles(const CaptureRuns& runs, const LiveCamera& camera, std::chrono::milliseconds timeout)
{
    DiskWatch disk;
    while (!IsWritten(runs, camera)) {
        // Tested after IsWritten, so that files finished at the last moment still count.
        if (disk.IsSilent(timeout)) return false;
        std::this_thread::sleep_for(kPollInterval);
    }
    return true;
}
