#include "capture/register.h"

#include "capture/commandids.h"
#include "capture/pages/autosheet.h"
#include "capture/pages/schedulerows.h"
#include "capture/pages/stillpages.h"
#include "capture/shotseries.h"
#include "platform/glossan/glossan.h"
#include "view/commands.h"
#include "view/save/outputnames.h"
#include "view/save/sequenceoption.h"
#include "view/shell.h"

namespace {

void ToggleTimeLapse(Shell& shell, LiveCamera& camera, Timelapse& timelapse, const ScaleBlobWriter& writeScale)
{
    if (timelapse.IsRunning()) return timelapse.StopTimeLapse();
    const Services& services = shell.GetServices();
    const Naming& naming = shell.GetNaming();
    const auto startImages = [&](const QString& folder, std::optional<unsigned> firstNumber) {
        timelapse.Start(ReadTimeLapseSettings(services),
                        MakeSeries(services, naming, camera, folder, firstNumber, writeScale),
                        [&services, &naming, &camera] { return FileTypeOfShots(services, naming, camera); });
    };
    if (services.Astronomy()) // it has a page of the preferences in place of the wizard
        return startImages(MakeOutputFolder(shell, shell.GetNaming().GetSaveFolder(QStringLiteral("Autoastro"), false)),
                           {});

    CAutoSheet wizard(shell, camera.GetCaptureFormat() == CaptureFormat::Raw);
    wizard.Names().SetSamplePicture(SampleShot(camera));
    if (wizard.exec() != QDialog::Accepted) return;
    if (wizard.Video())
        timelapse.Start(ReadTimeLapseSettings(services), *wizard.Video());
    else
        startImages(wizard.Names().Folder(), wizard.Names().FirstNumber());
}

CAutoastroPage* MakeAutoastroPage(Shell& shell, const LiveCamera& camera)
{
    auto* page = new CAutoastroPage(shell, camera.GetCaptureFormat() == CaptureFormat::Raw);
    if (camera.IsOpen()) page->Names().SetSamplePicture(SampleShot(camera));
    return page;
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
                const bool isBusy = (camera.State() & TakingStill) || runs.timelapse.IsBusy() || runs.batch.IsRunning();
                return isRunning(target) || (camera.IsOpen() && !isBusy);
            },
        .checked = isRunning,
        .label = [isRunning](const Target& target) { return glossan_string(Label(target, isRunning(target))); },
        .icon = "chronometer"});
    table.Add(PreferenceRow{"ids_autocapture", 120,
                            [&camera](Shell& shell) { return MakeAutoastroPage(shell, camera); }, Editions::Astronomy});
}
