#include "capture/register.h"

#include "capture/livecamera.h"
#include "files/formats/naming.h"
#include "platform/glossan/glossan.h"
#include "view/commands.h"
#include "view/renamedlg.h"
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

void ToggleRecord(Shell& shell, LiveCamera& camera)
{
    if (camera.State() & Recording) return camera.StopRecord();
    const auto file =
        shell.GetNaming().MakeRecordFilePath([&shell](const QString& name) { return AskForName(shell, name); });
    if (file) camera.Record(file->path, file->limitTime, file->limitFrame);
}

} // namespace

void RegisterRecordCommands(CommandTable& table, LiveCamera& camera)
{
    const auto isRecording = [&camera](const Target&) { return (camera.State() & Recording) != 0; };
    table.Add(Command{.id = {CommandOwner::LiveFrame, 30823},
                      .text = "ids_menustartrecord",
                      .menu = "capture",
                      .order = 110,
                      .run = [&camera](const Target& target) { ToggleRecord(target.shell, camera); },
                      .enabled = [&camera](const Target&) { return camera.IsOpen(); },
                      .checked = isRecording,
                      .label =
                          [isRecording](const Target& target) {
                              return glossan_string(isRecording(target) ? "ids_menustoprecord" : "ids_menustartrecord");
                          },
                      .icon = "media-record",
                      .toolbar = 610});
}
