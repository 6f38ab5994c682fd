#include "capture/register.h"

#include "capture/commandids.h"
#include "capture/live/stills.h"
#include "capture/record/timelapsedlg.h"
#include "image/convert.h"
#include "platform/glossan/glossan.h"
#include "view/commands.h"
#include "view/save/saveoptions.h"
#include "view/shell.h"

namespace {

constexpr BoolSetting kTimestampFile{"Timestamp", "Txt"};

// A picture of the kind that the shots will be, to see what they need of a file format.
PackedDib SampleShot(const LiveCamera& camera)
{
    const auto frame = camera.GrabFrame();
    if (camera.GetCaptureFormat() == CaptureFormat::Rgb48 || !frame) return PackedDib(1, 1, 48);
    return SavesEightBits(camera) ? WithEightBits(frame->image) : frame->image;
}

ShotFileType FileTypeOfShots(Shell& shell, const LiveCamera& camera)
{
    const Services& services = shell.GetServices();
    const bool raw = camera.GetCaptureFormat() == CaptureFormat::Raw;
    const AutoNamingSettings& automatic = shell.GetNaming().automatic;
    const QString extension =
        raw ? automatic.rawExtension
            : LosslessExtension(automatic.imageExtension, SampleShot(camera), {}, services.Astronomy());
    return {raw, extension, AutomaticSaveOptions(services.profile, GetFileTypeCode(extension, services.Astronomy())),
            SavesEightBits(camera)};
}

std::shared_ptr<ShotSeries> MakeSeries(Shell& shell, const LiveCamera& camera, const CTimelapseDlg& dialog,
                                       const ScaleBlobWriter& writeScale)
{
    const Services& services = shell.GetServices();
    const ShotFileType type = FileTypeOfShots(shell, camera);
    return std::make_shared<ShotSeries>(ShotSeries{.naming = shell.GetNaming(),
                                                   .name = {.folder = dialog.Folder(),
                                                            .raw = type.raw,
                                                            .number = dialog.FirstNumber(),
                                                            .extension = type.extension},
                                                   .options = type.options,
                                                   .metadata = CMetadataStore(services),
                                                   .eightBits = type.eightBits,
                                                   .timestampFile = services.profile.Get(kTimestampFile),
                                                   .writeScale = writeScale});
}

void ToggleTimeLapse(Shell& shell, LiveCamera& camera, Timelapse& timelapse, const ScaleBlobWriter& writeScale)
{
    if (timelapse.IsRunning()) return timelapse.StopTimeLapse();
    CTimelapseDlg dialog(shell, camera.GetCaptureFormat() == CaptureFormat::Raw);
    dialog.SetSamplePicture(SampleShot(camera));
    if (dialog.exec() != QDialog::Accepted) return;
    if (dialog.Video())
        timelapse.Start(dialog.Settings(), *dialog.Video());
    else
        timelapse.Start(dialog.Settings(), MakeSeries(shell, camera, dialog, writeScale),
                        [&shell, &camera] { return FileTypeOfShots(shell, camera); });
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
