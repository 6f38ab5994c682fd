#include "capture/register.h"

#include "capture/livesource.h"
#include "capture/livestatus.h"
#include "capture/videoframe.h"
#include "files/formats/naming.h"
#include "image/dib.h"
#include "platform/glossan/glossan.h"
#include "view/commands.h"

namespace {

CommandId Id(int number)
{
    return {CommandOwner::LiveFrame, number};
}

bool HasLivePicture(const Target& target)
{
    CVideoFrame* frame = FindVideoFrame(target.shell);
    return frame && frame->View()->HasImage();
}

// What the live window shows, or what is selected of it, as a new image.
void CaptureImage(Shell& shell)
{
    const CScopeView& view = *FindVideoFrame(shell)->View();
    NewImage still{.info = {.hasCapture = true}, .scale = view.Source().Scale(), .zoom = view.CurrentZoom()};
    still.image = view.Source().Copy(&still.info.capture);
    if (const auto selected = view.SelectedPixels()) still.image = DibCopyRect(still.image, *selected);
    shell.OpenImageWindow(std::move(still));
}

void ToggleFreeze(const Target& target)
{
    LiveSource& live = FindVideoFrame(target.shell)->Live();
    live.Freeze(!live.IsFrozen());
}

bool IsFrozen(const Target& target)
{
    CVideoFrame* frame = FindVideoFrame(target.shell);
    return frame && frame->Live().IsFrozen();
}

} // namespace

void RegisterCaptureCommands(CommandTable& table, LiveCamera& camera)
{
    table.Add(MenuRow{"capture", "ids_menucapture", 350});
    table.Add(Command{.id = Id(30835),
                      .text = "ids_menucaptureimage",
                      .menu = "capture",
                      .order = 100,
                      .run = [](const Target& target) { CaptureImage(target.shell); },
                      .enabled = HasLivePicture,
                      .icon = "camera-photo",
                      .keys = {QKeySequence(Qt::Key_F2)},
                      .toolbar = 600});
    table.Add(Command{.id = Id(31246),
                      .text = "ids_menufreeze",
                      .menu = "capture",
                      .order = 200,
                      .run = ToggleFreeze,
                      .enabled = HasLivePicture,
                      .checked = IsFrozen,
                      .icon = "media-playback-pause",
                      .toolbar = 620});
    table.Add(StatusField{FrameRateField, {WindowKind::Live}, "Frame rate: 100.0"});
}
