#include "capture/register.h"

#include "capture/capturepage.h"
#include "capture/commandids.h"
#include "capture/live/stills.h"
#include "capture/live/videoframe.h"
#include "capture/pages/metadatapage.h"
#include "capture/pages/stillpages.h"
#include "capture/stilllabels.h"
#include "capture/targetpage.h"
#include "view/commands.h"
#include "view/save/save.h"
#include "view/save/saverun.h"
#include "view/settings.h"

namespace {

// The live picture, or what is selected of it, as a new image. What the sensor read isn't made to be looked at: it
// becomes a file.
void CaptureImage(Shell& shell, const LiveCamera& camera)
{
    CScopeView& view = *CurrentVideoFrame(shell)->View();
    Profile& profile = shell.GetServices().profile;
    TakePicture(profile, view, [&shell, &camera, &view, &profile](const Picture& picture) {
        if (picture.info.capture.raw) {
            SavePictureAs(shell, view, picture);
            return;
        }
        // A zoom that only follows the window's size is no choice of the user's, and a separate still is much larger.
        const bool keepsZoom = !view.IsZoomFitting() && !camera.HasStillResolution();
        shell.OpenImageWindow({.image = picture.image,
                               .info = picture.info,
                               .scale = picture.scale,
                               .zoom = keepsZoom ? std::optional(view.CurrentZoom()) : std::nullopt,
                               .activate = profile.Get(ViewSettings::kFocusNew)});
    });
}

} // namespace

void RegisterCaptureCommands(CommandTable& table, LiveCamera& camera)
{
    table.Add(MenuRow{"capture", "ids_menucapture", 350});
    table.Add(Command{.id = CaptureCommands::kCaptureImage,
                      .text = "ids_menucaptureimage",
                      .menu = "capture",
                      .order = 100,
                      .run = [&camera](const Target& target) { CaptureImage(target.shell, camera); },
                      .enabled =
                          [&camera](const Target& target) {
                              CVideoFrame* frame = CurrentVideoFrame(target.shell);
                              return frame && frame->View()->HasImage() && CanCaptureImage(camera);
                          },
                      .icon = "camera-photo",
                      .keys = {QKeySequence(Qt::Key_F2)},
                      .toolbar = 600});
    table.Add(ToolWidget{630, [&camera](Shell& shell) { return new CTargetBox(shell, camera); }, Editions::Astronomy});
    table.Add(
        ToolWidget{640, [&camera](Shell& shell) { return new CImageTypeBox(shell, camera); }, Editions::Astronomy});
    table.Add(PreferenceRow{"ids_quicksave", 100, [](Shell& shell) { return new CQuickSavePage(shell); },
                            Editions::Microscope});
    table.Add(PreferenceRow{"ids_meta", 300, [](Shell& shell) { return new CMetadataPage(shell.GetServices()); }});
    table.Add(PreferenceRow{"ids_capture", 200, [](Shell& shell) { return new CCapturePage(shell); }});
    table.Add(
        PreferenceRow{"ids_target", 350, [](Shell& shell) { return new CTargetPage(shell); }, Editions::Astronomy});
}
