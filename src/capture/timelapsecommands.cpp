#include "capture/register.h"

#include "capture/timelapsedlg.h"
#include "platform/glossan/glossan.h"
#include "view/commands.h"
#include "view/saveoptions.h"
#include "view/shell.h"

namespace {

constexpr BoolSetting kTimestampFile{"Timestamp", "Txt"};

// The one of the main window, made when it is first needed.
Timelapse& TimelapseOf(Shell& shell, LiveCamera& camera)
{
    auto* timelapse = shell.Window()->findChild<Timelapse*>(QString(), Qt::FindDirectChildrenOnly);
    return timelapse ? *timelapse : *new Timelapse(shell, camera);
}

std::shared_ptr<ShotSeries> MakeSeries(Shell& shell, const CTimelapseDlg& dialog)
{
    const Services& services = shell.GetServices();
    const Naming& naming = shell.GetNaming();
    const int format = GetFileTypeCode(naming.automatic.imageExtension, services.Astronomy());
    return std::make_shared<ShotSeries>(ShotSeries{.naming = naming,
                                                   .name = {.folder = dialog.Folder(), .number = dialog.FirstNumber()},
                                                   .options = LoadSaveOptions(services.profile, format),
                                                   .metadata = CMetadataStore(services),
                                                   .timestampFile = services.profile.Get(kTimestampFile)});
}

void ToggleTimeLapse(Shell& shell, LiveCamera& camera)
{
    Timelapse& timelapse = TimelapseOf(shell, camera);
    if (timelapse.IsRunning()) return timelapse.Stop();
    CTimelapseDlg dialog(shell);
    if (dialog.exec() == QDialog::Accepted) timelapse.Start(dialog.Settings(), MakeSeries(shell, dialog));
}

} // namespace

void RegisterTimelapseCommands(CommandTable& table, LiveCamera& camera)
{
    const auto isRunning = [&camera](const Target&) { return (camera.State() & CameraState::TimeLapse) != 0; };
    table.Add(Command{.id = {CommandOwner::LiveFrame, 30844},
                      .text = "ids_videostarttimelapse",
                      .menu = "capture",
                      .order = 120,
                      .run = [&camera](const Target& target) { ToggleTimeLapse(target.shell, camera); },
                      .enabled = [&camera](const Target&) { return camera.IsOpen(); },
                      .checked = isRunning,
                      .label =
                          [isRunning](const Target& target) {
                              return glossan_string(isRunning(target) ? "ids_videostoptimelapse"
                                                                      : "ids_videostarttimelapse");
                          },
                      .icon = "chronometer"});
}
