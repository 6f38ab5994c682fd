#include "capture/register.h"

#include "capture/capturedview.h"
#include "capture/commandids.h"
#include "capture/pages/autosheet.h"
#include "capture/pages/schedulerows.h"
#include "capture/pages/stillpages.h"
#include "capture/shotseries.h"
#include "platform/glossan/glossan.h"
#include "view/commands.h"
#include "view/save/outputnames.h"
#include "view/save/sequenceoption.h"
#include "view/scopeview.h"
#include "view/shell.h"

namespace {

// Null where the shots are the camera's.
const ImageSource* PlayedVideo(const Target& target)
{
    CScopeView* view = CapturedView(target);
    return view && view->Kind() == ViewKind::Playback ? &view->Source() : nullptr;
}

void ToggleTimeLapse(const Target& target, LiveCamera& camera, Timelapse& timelapse, const ScaleBlobWriter& writeScale)
{
    if (timelapse.IsRunning()) return timelapse.StopTimeLapse();
    Shell& shell = target.shell;
    const ImageSource* played = PlayedVideo(target);
    const Services& services = shell.GetServices();
    const Naming& naming = shell.GetNaming();
    const auto fileType = [&services, &naming, &camera, played] {
        return played ? FileTypeOfShots(services, naming, played->Copy()) : FileTypeOfShots(services, naming, camera);
    };
    const auto startImages = [&](const QString& folder, std::optional<unsigned> firstNumber) {
        timelapse.Start(ReadTimeLapseSettings(services), MakeSeries(services, naming, folder, firstNumber, writeScale),
                        fileType, played);
    };
    if (services.Astronomy()) // it has a page of the preferences in place of the wizard
        return startImages(MakeOutputFolder(shell, shell.GetNaming().GetSaveFolder(QStringLiteral("Autoastro"), false)),
                           {});

    CAutoSheet wizard(shell, !played && camera.GetCaptureFormat() == CaptureFormat::Raw);
    wizard.Names().AddSamplePicture(played ? played->Copy() : SampleShot(camera));
    if (wizard.exec() != QDialog::Accepted) return;
    if (wizard.Video())
        timelapse.Start(ReadTimeLapseSettings(services), *wizard.Video(), played);
    else
        startImages(wizard.Names().Folder(), wizard.Names().FirstNumber());
}

CAutoastroPage* MakeAutoastroPage(Shell& shell, const LiveCamera& camera)
{
    auto* page = new CAutoastroPage(shell, camera.GetCaptureFormat() == CaptureFormat::Raw);
    if (camera.IsOpen()) page->Names().AddSamplePicture(SampleShot(camera));
    return page;
}

// Closing the window of the camera, or of the video that is played, ends it.
void AddLoss(CommandTable& table, const Timelapse& timelapse)
{
    table.Add(LayerRow{{WindowKind::Live, WindowKind::Playback}, [&timelapse](Shell& shell, CScopeView& view) {
                           const ImageSource* played = view.Kind() == ViewKind::Playback ? &view.Source() : nullptr;
                           const char* loss =
                               shell.GetServices().Astronomy() ? "ids_endsacapture" : "ids_endstimelapse";
                           view.AddLayer<WorkLayer>([&timelapse, played, loss] {
                               const bool ends = timelapse.IsRunning() && timelapse.Played() == played;
                               return ends ? glossan_string(loss) : QString();
                           });
                       }});
}

const char* Label(const Target& target, bool running)
{
    if (target.shell.GetServices().Astronomy()) return running ? "ids_stopacapture" : "ids_startacapture";
    return running ? "ids_videostoptimelapse" : "ids_videostarttimelapse";
}

} // namespace

void RegisterTimelapseCommands(CommandTable& table, LiveCamera& camera, CaptureRuns& runs, ScaleBlobWriter writeScale)
{
    const auto isRunning = [&runs](const Target&) { return runs.timelapse.IsRunning(); };
    table.Add(Command{
        .id = CaptureCommands::kTimeLapse,
        .text = "ids_videostarttimelapse",
        .menu = "capture",
        .order = 120,
        .run = [&, writeScale](const Target& target) { ToggleTimeLapse(target, camera, runs.timelapse, writeScale); },
        .enabled =
            [&, isRunning](const Target& target) {
                const bool isBusy = (camera.State() & TakingStill) || runs.batch.IsRunning();
                return isRunning(target) || ((camera.IsOpen() || PlayedVideo(target)) && !isBusy);
            },
        .checked = isRunning,
        .label = [isRunning](const Target& target) { return glossan_string(Label(target, isRunning(target))); },
        .icon = "chronometer"});
    AddLoss(table, runs.timelapse);
    table.Add(PreferenceRow{"ids_autocapture", 120,
                            [&camera](Shell& shell) { return MakeAutoastroPage(shell, camera); }, Editions::Astronomy});
}
