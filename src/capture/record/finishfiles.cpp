#include "capture/record/finishfiles.h"

#include "capture/record/captureruns.h"
#include "platform/glossan/glossan.h"
#include "widgets/progressdlg.h"

void FinishFiles(CaptureRuns& runs, const LiveCamera& camera)
{
    runs.timelapse.StopTimeLapse(); // that of a played video, which no camera ends
    CProgressDlg dialog(nullptr, {});
    dialog.ForbidCancel();
    QObject::connect(&dialog, &CProgressDlg::Polling, [&] {
        const int shots = runs.GetSaveQueueCounts();
        dialog.SetText(shots > 0 ? glossan_string("ids_tlsaving", {QString::number(shots)})
                                 : glossan_string("ids_recordsaving"));
    });
    dialog.WaitUntil([&] { return !runs.timelapse.IsBusy() && runs.queue.Waiting() == 0 && !camera.IsStopping(); });
}
