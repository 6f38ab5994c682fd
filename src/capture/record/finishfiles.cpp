#include "capture/record/finishfiles.h"

#include "capture/record/timelapse.h"
#include "platform/glossan/glossan.h"
#include "widgets/progressdlg.h"

void FinishFiles(const Timelapse& timelapse, const LiveCamera& camera)
{
    CProgressDlg dialog(nullptr, {});
    dialog.ForbidCancel();
    QObject::connect(&dialog, &CProgressDlg::Polling, [&] {
        const int shots = timelapse.Waiting();
        dialog.SetText(shots > 0 ? glossan_string("ids_tlsaving", {QString::number(shots)})
                                 : glossan_string("ids_recordsaving"));
    });
    dialog.WaitUntil([&] { return !timelapse.IsBusy() && !camera.IsStopping(); });
}
