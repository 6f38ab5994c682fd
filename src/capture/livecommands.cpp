/*
 * Registers the commands and status fields that act on the live picture: freezing, the region that
 * the camera reads, the details of the camera and the position. Each command holds functions that
 * look up the window when they are called, so nothing here remembers a window. Freezing goes by
 * what is in front: a window that can freeze itself, then a player, then the live window, wherever
 * that is.
 */
#include "capture/register.h"

#include "capture/commandids.h"
#include "capture/live/freezable.h"
#include "capture/live/livesource.h"
#include "capture/live/livestatus.h"
#include "capture/live/videoframe.h"
#include "capture/overlay/videooverlay.h"
#include "capture/playbackframe.h"
#include "view/commands.h"
#include "view/frames/playerframe.h"
#include "view/save/save.h"

// What changes what the live window shows.

namespace {

// A video that plays in front is held in place of the live picture.
CPlayerFrame* PlayerInFront(const Target& target)
{
    // Null when the window in front is something else, or when there is none.
    return qobject_cast<CPlayerFrame*>(target.window);
}

bool CanFreeze(const Target& target)
{
    CVideoFrame* frame = CurrentVideoFrame(target.shell);
    return PlayerInFront(target) || (frame && frame->View()->HasImage());
}

bool IsFrozen(const Target& target)
{
    // The order is the same as in OnFreeze; if the two differed, the check mark would tell of one
    // window and the command would act on another.
    if (const auto* window = dynamic_cast<Freezable*>(target.window)) return window->IsFrozen();
    if (const CPlayerFrame* player = PlayerInFront(target)) return !player->IsPlaying();
    CVideoFrame* frame = CurrentVideoFrame(target.shell);
    return frame && frame->Live().IsFrozen();
}

void OnFreeze(const Target& target)
{
    // The command toggles, so the state is read once before anything changes. A player has the
    // opposite sense: to freeze it is to stop playing.
    const bool freeze = !IsFrozen(target);
    if (auto* window = dynamic_cast<Freezable*>(target.window))
        window->Freeze(freeze);
    else if (CPlayerFrame* player = PlayerInFront(target))
        player->Play(!freeze);
    else
        CurrentVideoFrame(target.shell)->Live().Freeze(freeze);
}

// The camera reads out what is selected in its live picture, and nothing else: less comes faster.
void AddRegionCommands(CommandTable& table, LiveCamera& camera)
{
    // Both commands need a camera that supports regions and a size that no running work depends
    // on.
    const auto canChange = [&camera] { return camera.Model().roiSupported && !camera.IsSizeLocked(); };
    table.Add(
        Command{.id = CaptureCommands::kSetRoi,
                .text = "ids_roiselection",
                .menu = "capture",
                .order = 300,
                .windows = {WindowKind::Live},
                .run =
                    [&camera](const Target& target) {
                        const auto& source = static_cast<const LiveSource&>(target.view->Source());
                        // The selection may be dereferenced because the command is enabled just
                        // while there is one. It is converted by the source before the camera gets
                        // it.
                        camera.ApplyLiveRoi(source.InNextPicture(*target.view->SelectedPixels()));
                    },
                .enabled = [canChange](const Target& target) { return canChange() && target.view->SelectedPixels(); }});
    table.Add(
        Command{.id = CaptureCommands::kClearRoi,
                .text = "ids_roiwhole",
                .menu = "capture",
                .order = 310,
                .windows = {WindowKind::Live},
                .run = [&camera](const Target&) { camera.ApplyLiveRoi({}); },
                .enabled = [&camera, canChange](const Target&) { return canChange() && camera.Geometry().RoiOn(); }});
}

// The dialog that tells most about the open camera, where it has one.
void ShowCameraDetails(const CommandTable& table, Shell& shell, const LiveCamera& camera)
{
    constexpr CommandId kDiagnose{CommandOwner::MainFrame, 31055}, kProperties{CommandOwner::LiveFrame, 30801};
    CVideoFrame* frame = CurrentVideoFrame(shell);
    const CameraKind kind = KindOf(camera.Model().type);
    // A network camera has no such dialog, and without a live window there is no target to run the
    // command on.
    if (!frame || kind == CameraKind::Network) return;
    // An SDK camera gets the first command and the remaining kinds the second. If the table lacks
    // it, nothing happens.
    if (const Command* command = table.Find(kind == CameraKind::Sdk ? kDiagnose : kProperties))
        Run(*command, {shell, frame, frame->View()});
}

QString PositionText(const Target& target, const LiveCamera& camera)
{
    // A playback window tells its own position, whether or not a camera is open. Otherwise the
    // text comes from the overlay of the view and stays empty once the camera is closed.
    if (const auto* played = qobject_cast<CPlaybackFrame*>(target.window)) return played->PositionText();
    const VideoOverlay* overlay = target.view ? target.view->FindLayer<VideoOverlay>() : nullptr;
    return overlay && camera.IsOpen() ? overlay->PositionText() : QString();
}

} // namespace

void RegisterLiveCommands(CommandTable& table, LiveCamera& camera)
{
    table.Add(Command{.id = CaptureCommands::kFreeze,
                      .text = "ids_menufreeze",
                      .menu = "capture",
                      .order = 200,
                      .run = OnFreeze,
                      .enabled = CanFreeze,
                      .checked = IsFrozen,
                      .icon = "media-playback-pause",
                      .toolbar = 620});
    AddRegionCommands(table, camera);
    table.Add(Command{.id = kNoticeCommand,
                      .text = "ids_menucameradetails",
                      .run = [&](const Target& target) { ShowCameraDetails(table, target.shell, camera); },
                      .enabled = [&camera](const Target&) { return camera.IsOpen(); }});
    table.Add(StatusField{.id = kPositionField,
                          .windows = {WindowKind::Live, WindowKind::Playback},
                          .sampleText = "ids_videomarker",
                          .text = [&camera](const Target& target) { return PositionText(target, camera); }});
    // This field has no text function here; its text has to be set from elsewhere.
    table.Add(StatusField{kExposureField, {WindowKind::Live}, ""});
}
