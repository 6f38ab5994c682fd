#include "capture/register.h"

#include "capture/commandids.h"
#include "capture/record/timelapsedlg.h"
#include "capture/shotseries.h"
#include "platform/glossan/glossan.h"
#include "view/commands.h"
#include "view/shell.h"

namespace {

void ToggleTimeLapse(Shell& shell, LiveCamera& camera, Timelapse& timelapse, const ScaleBlobWriter& writeScale)
{
    if (timelapse.IsRunning()) return timelapse.StopTimeLapse();
    CTimelapseDlg dialog(shell, camera.GetCaptureFormat() == CaptureFormat::Raw);
    dialog.SetSamplePicture(SampleShot(camera));
    if (dialog.exec() != QDialog::Accepted) return;
    if (dialog.Video()) return timelapse.Start(dialog.Settings(), *dialog.Video());
    const Services& services = shell.GetServices();
    const Naming& naming = shell.GetNaming();
    timelapse.Start(dialog.Settings(),
                    MakeSeries(services, naming, camera, dialog.Folder(), dialog.FirstNumber(), writeScale),
                    [&services, &naming, &camera] { return FileTypeOfShots(services, naming, camera); });
}

const char* Label(const Target& target, bool running)
{
    if (target.shell.GetServices().Astronomy()) return running ? "ids_stopacapture" : "ids_startacapture";
    return running ? "ids_videostoptimelapse" : "ids_videostarttimelapse";
}

} // namespace

void RegisterTimelapseCommands(CommandTable& table, LiveCamera& camera, CaptureRuns& runs, ScaleBlobWriter writeScale)
{
    const auto isRunning = [&camera](const Target&) { return (camera.State() & CameraStateBits::TimeLapse) != 0; };
    table.Add(Command{
        .id = CaptureCommands::kTimeLapse,
        .text = "ids_videostarttimelapse",
        .menu = "capture",
        .order = 120,
        .run = [&, writeScale](
                   const Target& target) { ToggleTimeLapse(target.shell, camera, runs.timelapse, writeScale); },
        .enabled =
            [&, isRunning](const Target& target) {
                return isRunning(target) || (camera.IsOpen() && !runs.timelapse.IsBusy() && !runs.batch.IsRunning());
            },
        .checked = isRunning,
        .label = [isRunning](const Target& target) { return glossan_string(Label(target, isRunning(target))); },
        .icon = "chronometer"});
}
