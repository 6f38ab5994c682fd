#include "capture/register.h"

#include "capture/commandids.h"
#include "capture/live/liverecorder.h"
#include "capture/live/livestatus.h"
#include "capture/pages/batchrecorddlg.h"
#include "capture/pages/pagedialog.h"
#include "capture/pages/quickrecordpage.h"
#include "capture/pages/recordpage.h"
#include "capture/record/batchrecord.h"
#include "files/formats/naming.h"
#include "platform/glossan/glossan.h"
#include "view/save/outputnames.h"
#include "view/save/renamedlg.h"
#include "view/scopeview.h"
#include "view/shell.h"

namespace {

// The name of a recording as the user wants it, where he wants to be asked; nothing for Cancel.
std::optional<QString> AskForName(Shell& shell, const QString& name)
{
    CRecordRenameDlg dialog(name, shell.Window());
    if (dialog.exec() != QDialog::Accepted) return std::nullopt;
    shell.GetNaming().renameRecord = dialog.AskAgain();
    return dialog.Name();
}

// Asks where the recording goes and how long it may be. Nothing for Cancel.
std::optional<Naming::RecordPath> AskForRecording(Shell& shell)
{
    PageDialog wizard(shell.Window(), glossan_string("ids_record"),
                      new CRecordPage(shell, CRecordPage::BeforeRecording));
    if (wizard.exec() != QDialog::Accepted) return std::nullopt;
    return shell.GetNaming().MakeRecordFilePath({});
}

void MakeRecordFolder(Shell& shell)
{
    MakeFolderInJob(shell, shell.GetNaming().GetRecordFolder(false));
}

std::optional<Naming::RecordPath> NextRecording(Shell& shell, bool quick)
{
    const Services& services = shell.GetServices();
    if (!quick && !services.Astronomy() && !services.profile.Get(kQuickRecord)) return AskForRecording(shell);
    MakeRecordFolder(shell);
    return shell.GetNaming().MakeRecordFilePath([&shell](const QString& name) { return AskForName(shell, name); });
}

bool CanStartRecord(const LiveCamera& camera)
{
    return camera.IsOpen() && !(camera.State() & (Recording | TakingStill | TimeLapse));
}

// Whether the frames of a camera on this machine are free for a run that takes them all.
bool CanBroadcast(const LiveCamera& camera)
{
    const CameraModelInfo& model = camera.Model();
    return CanStartRecord(camera) && !camera.Recorder().IsBatch() && !model.Has(CameraFlag::Video) &&
           KindOf(model.type) != CameraKind::Network;
}

bool CanStartBatchRecord(const LiveCamera& camera)
{
    return CanBroadcast(camera) && KindOf(camera.Model().type) == CameraKind::Sdk;
}

void ToggleRecord(Shell& shell, LiveCamera& camera, BatchRecord& batch, bool quick)
{
    if (camera.State() & Recording) return camera.Recorder().Stop();
    if (batch.IsRunning()) return batch.SkipPause();
    const auto file = NextRecording(shell, quick);
    if (file) camera.Recorder().Start(file->path, {file->limitTime, file->limitFrame});
}

void ToggleBatchRecord(Shell& shell, BatchRecord& batch)
{
    if (batch.IsRunning()) return batch.Stop();
    Profile& profile = shell.GetServices().profile;
    if (!shell.GetServices().Astronomy()) { // its preferences have no pages for this and for the limits
        PageDialog dialog(shell.Window(), glossan_string("ids_batchrecord"),
                          new CBatchRecordDlg(profile, &shell.GetNaming()));
        if (dialog.exec() != QDialog::Accepted) return;
    }
    MakeRecordFolder(shell);
    batch.Start(profile.Get(kBatchNumber), profile.Get(kBatchPause));
}

// One that was stopped, and only writes its last frames, loses nothing.
QString RecordingLoss(const LiveCamera& camera, const BatchRecord& batch)
{
    if (batch.IsRunning()) return glossan_string("ids_endsbatchrecord");
    const bool isRecording = (camera.State() & Recording) && !camera.Recorder().Status().saving;
    return isRecording ? glossan_string("ids_endsrecording") : QString();
}

void RegisterRecordPages(CommandTable& table)
{
    table.Add(
        PreferenceRow{"ids_record", 100, [](Shell& shell) { return new CRecordPage(shell); }, Editions::Astronomy});
    table.Add(PreferenceRow{"ids_batchrecord", 110,
                            [](Shell& shell) { return new CBatchRecordDlg(shell.GetServices().profile); },
                            Editions::Astronomy});
    table.Add(PreferenceRow{"ids_quickrecord", 110, [](Shell& shell) { return new CQuickRecordPage(shell); },
                            Editions::Microscope});
}

} // namespace

void RegisterRecordCommands(CommandTable& table, LiveCamera& camera, BatchRecord& batch)
{
    const auto isRecording = [&camera](const Target&) { return (camera.State() & Recording) != 0; };
    const auto canToggle = [=, &camera](const Target& target) { return isRecording(target) || CanStartRecord(camera); };
    const auto isBatch = [&batch](const Target&) { return batch.IsRunning(); };
    table.Add(Command{.id = CaptureCommands::kRecord,
                      .text = "ids_menustartrecord",
                      .menu = "capture",
                      .order = 110,
                      .run = [&](const Target& target) { ToggleRecord(target.shell, camera, batch, false); },
                      .enabled = canToggle,
                      .checked = isRecording,
                      .label =
                          [isRecording](const Target& target) {
                              return glossan_string(isRecording(target) ? "ids_menustoprecord" : "ids_menustartrecord");
                          },
                      .icon = "media-record",
                      .toolbar = 610});
    table.Add(Command{.id = CaptureCommands::kRecordAtOnce,
                      .text = "ids_menustartrecord",
                      .run = [&](const Target& target) { ToggleRecord(target.shell, camera, batch, true); },
                      .enabled = canToggle});
    table.Add(Command{
        .id = CaptureCommands::kBatchRecord,
        .text = "ids_menustartbatchrecord",
        .menu = "capture",
        .order = 115,
        .run = [&](const Target& target) { ToggleBatchRecord(target.shell, batch); },
        .enabled = [=, &camera](const Target& target) { return isBatch(target) || CanStartBatchRecord(camera); },
        .checked = isBatch,
        .label =
            [isBatch](const Target& target) {
                if (isBatch(target)) return glossan_string("ids_menustopbatchrecord");
                const bool asks = !target.shell.GetServices().Astronomy();
                return glossan_string(asks ? "ids_menustartbatchrecord" : "ids_menubatchrecordatonce");
            },
        .icon = "media-playlist-repeat"});
    table.Add(LayerRow{{WindowKind::Live}, [&](Shell&, CScopeView& view) {
                           view.AddLayer<WorkLayer>([&] { return RecordingLoss(camera, batch); });
                       }});
    table.Add(StatusField{kFrameRateField, {WindowKind::Live}, "Frame rate: 100.0; Frame: 100000"});
    table.Add(StatusField{kTemperatureField, {WindowKind::Live}, "10.0°C"});
    RegisterRecordPages(table);
}
