#include "capture/register.h"

#include "capture/capturedview.h"
#include "capture/capturepage.h"
#include "capture/commandids.h"
#include "capture/live/livestatus.h"
#include "capture/live/stills.h"
#include "capture/live/videoframe.h"
#include "capture/pages/metadatapage.h"
#include "capture/pages/stillpages.h"
#include "capture/stilllabels.h"
#include "capture/targetpage.h"
#include "platform/glossan/glossan.h"
#include "platform/glossan/sizetext.h"
#include "view/commands.h"
#include "view/save/save.h"
#include "view/save/saverun.h"
#include "view/scopeview.h"
#include "view/settings.h"
#include "widgets/opendialogs.h"

namespace {

// What the sensor read isn't made to be looked at: it becomes a file. All else opens as a new image.
void SnapFromPreview(Shell& shell, CScopeView& view, const ImageToSave& picture, bool isSeparateStill)
{
    if (picture.info.capture.raw) {
        SavePictureAs(shell, view, picture);
        return;
    }
    // A zoom that only follows the window's size is no choice of the user's, and a separate still is much larger.
    const bool keepsZoom = !view.IsZoomFitting() && !isSeparateStill;
    // A late still must not come between a dialog and the image that it works on.
    const bool comesToFront = shell.GetServices().profile.Get(ViewSettings::kFocusNew) && !IsDialogOpen();
    const CScopeView* opened =
        shell.OpenImageWindow({.image = picture.image,
                               .info = picture.info,
                               .scale = picture.scale,
                               .zoom = keepsZoom ? std::optional(view.CurrentZoom()) : std::nullopt,
                               .centre = view.Selection() ? std::nullopt : std::optional(view.ShownCentre()),
                               .activate = comesToFront});
    view.NotifyPictureOpened(picture.info, *opened);
}

// Of the whole video picture, or of what is selected in it.
void CaptureImage(const Target& target, const LiveCamera& camera)
{
    Shell& shell = target.shell;
    CScopeView& view = *CapturedView(target);
    const bool isSeparateStill = view.Kind() == ViewKind::Live && camera.HasStillResolution();
    TakePicture(shell, view, [&shell, &view, isSeparateStill](const ImageToSave& picture) {
        SnapFromPreview(shell, view, picture, isSeparateStill);
    });
}

// Of the picture that the camera sends; the last one of a lost camera has none.
QString LiveSizeText(const CScopeView& view, const LiveCamera& camera)
{
    if (!camera.IsOpen()) return {};
    return SizeText(view.HasImage() ? view.Source().Size() : camera.Geometry().GetLiveImageSize());
}

} // namespace

CScopeView* CapturedView(const Target& target)
{
    const auto isPlayed = [](const ChildWindow* window) { return window && window->Kind() == WindowKind::Playback; };
    if (isPlayed(target.window)) return target.view;
    if (CVideoFrame* live = CurrentVideoFrame(target.shell)) return live->View();
    const QList<ChildWindow*> windows = target.shell.Windows();
    const auto last = std::find_if(windows.rbegin(), windows.rend(), isPlayed);
    return last == windows.rend() ? nullptr : (*last)->View();
}

void RegisterCaptureCommands(CommandTable& table, LiveCamera& camera)
{
    table.Add(MenuRow{"capture", "ids_menucapture", 350});
    table.Add(Command{.id = CaptureCommands::kCaptureImage,
                      .text = "ids_menucaptureimage",
                      .menu = "capture",
                      .order = 100,
                      .run = [&camera](const Target& target) { CaptureImage(target, camera); },
                      .enabled =
                          [&camera](const Target& target) {
                              const CScopeView* view = CapturedView(target);
                              return view && view->HasImage() &&
                                     (view->Kind() == ViewKind::Playback || CanCaptureImage(camera));
                          },
                      .icon = "camera-photo",
                      .keys = {QKeySequence(Qt::Key_F2)},
                      .toolbar = 600});
    table.Add(LayerRow{{WindowKind::Live}, [&camera](Shell&, CScopeView& view) { // an exposure can take minutes
                           view.AddLayer<WorkLayer>(
                               [&camera] { // a time-lapse speaks for its own
                                   const bool isAlone = (camera.State() & (TakingStill | TimeLapse)) == TakingStill;
                                   return isAlone ? glossan_string("ids_endsstill") : QString();
                               },
                               WorkLayer::Keeps::Nothing);
                       }});
    table.Add(StatusField{kLiveSizeField, {WindowKind::Live}, "10000 x 10000", [&camera](const Target& target) {
                              return LiveSizeText(*target.view, camera);
                          }});
    table.Add(ToolWidget{630, [&camera](Shell& shell) { return new CTargetBox(shell, camera); }, Editions::Astronomy});
    table.Add(
        ToolWidget{640, [&camera](Shell& shell) { return new CImageTypeBox(shell, camera); }, Editions::Astronomy});
    table.Add(PreferenceRow{"ids_quicksave", 100, [](Shell& shell) { return new CQuickSavePage(shell); },
                            Editions::Microscope});
    table.Add(PreferenceRow{"ids_meta", 300, [&camera](Shell& shell) {
                                auto* page = new CMetadataPage(shell.GetServices());
                                QObject::connect(page, &CPreferencePage::Modified, &camera,
                                                 &LiveCamera::MetadataChanged);
                                return page;
                            }});
    table.Add(PreferenceRow{"ids_capture", 200, [](Shell& shell) { return new CCapturePage(shell); }});
    table.Add(
        PreferenceRow{"ids_target", 350, [](Shell& shell) { return new CTargetPage(shell); }, Editions::Astronomy});
}
