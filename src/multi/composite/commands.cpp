/*
 * Adds the menu commands for composing images, dyeing them and editing the list of dyes. Dyeing a
 * video adds a DyeTint layer, whose tap colours the frames as they come; dyeing a still image
 * edits its pixels. Composing takes either one video or a list of images, and ChosenVideo makes
 * that choice for both the enabled state and the run. The commands share one pointer to the
 * composite dialog, which keeps a second composite from opening and a video from being dyed during
 * a live one.
 */
#include "multi/composite/register.h"

#include "measure/objects/look.h"
#include "multi/composite/dyelistdlg.h"
#include "multi/composite/imagecomposite.h"
#include "multi/composite/livecomposite.h"
#include "multi/composite/selectcolordlg.h"
#include "multi/composite/videotap.h"
#include "multi/sources.h"
#include "platform/glossan/glossan.h"
#include "view/commands.h"
#include "view/shownfile.h"
#include "view/stillimage.h"
#include "view/videoview.h"

using namespace Qt::StringLiterals;

namespace {

constexpr IntSetting kDyeColor{"Settings", "DyeColor", 0x0000FF}; // red in the low byte
constexpr TextSetting kDyeName{"Settings", "DyeName"};

// Shows the video of a view in the colour of a dye, as long as it is there.
class DyeTint : public ViewLayer {
public:
    // The colour is copied into the callback, which works on each frame without reaching back to
    // this layer. The layer itself paints nothing; it ties the tap to the view.
    DyeTint(CScopeView& view, LiveCamera& camera, QRgb color)
        : ViewLayer(LayerOrder::Indicators),
          m_tap(AddVideoTap(view, camera, [color](CameraFrame& frame) { TintFrame(frame, color); }))
    {
    }
    void Paint(QPainter&, const ViewMap&, const ExportOptions*) override {}

    // Lets go of the tap first, so that it is no longer held when the taps of the view are
    // refreshed. The pointer to the layer mustn't be used after RemoveLayer.
    static bool Remove(CScopeView& view) // false: there was none
    {
        auto* tint = view.FindLayer<DyeTint>();
        if (!tint) return false;
        tint->m_tap.reset();
        view.RemoveLayer(tint);
        RefreshVideoTaps(view);
        return true;
    }

private:
    std::shared_ptr<TapHold> m_tap;
};

// Offers the dye that was chosen last.
std::optional<QRgb> AskDye(Shell& shell)
{
    Profile& profile = shell.GetServices().profile;
    const auto dye = SelectDyeColor(shell.Window(), DyeFiles::Of(shell.GetServices().paths),
                                    {FromColorRef(uint32_t(profile.Get(kDyeColor))), profile.Get(kDyeName)});
    // A cancelled dialog leaves the remembered dye as it was.
    if (!dye) return std::nullopt;
    // The setting has red in the low byte, QRgb has it in the third, so the value is converted on
    // the way in and out. The default 0x0000FF is therefore red.
    profile.Set(kDyeColor, int(ToColorRef(dye->color)));
    profile.Set(kDyeName, dye->name);
    return dye->color;
}

void OnDyeing(const Target& target, LiveCamera& camera)
{
    CScopeView* view = target.view;
    // Makes the command a switch: on a video that is tinted already, it takes the tint away and
    // asks nothing.
    if (DyeTint::Remove(*view)) return;
    const std::optional<QRgb> color = AskDye(target.shell);
    if (!color) return;
    if (IsVideo(*view)) {
        view->AddLayer<DyeTint>(*view, camera, *color);
        return;
    }
    // The numbers are filled in before the parts are joined, so a percent sign in the translated
    // text can't be taken for a placeholder. Pure red ends in ": 255, 0, 0".
    const QString step =
        glossan_string("ids_dyv") + u": %1, %2, %3"_s.arg(qRed(*color)).arg(qGreen(*color)).arg(qBlue(*color));
    view->Still()->Edit(step, [&](PackedDib& image) {
        TintImageBits(image, *color);
        return true;
    });
}

bool CanDye(const CScopeView& view, const LiveCamera& camera)
{
    if (!IsVideo(view)) return view.CanEditImage();
    // Deep grey turns into colour, and the frames of a recording must stay of one kind.
    const bool changesKind =
        view.Kind() == ViewKind::Live && camera.Get(CameraOptionCode::BitDepth) > 8 && camera.Model().monochrome;
    // A live monochrome camera at 12 bits can't be dyed while its size is locked; at 8 bits, or in
    // playback, it can.
    return !(changesKind && camera.IsSizeLocked());
}

void EditDyeList(const Target& target)
{
    CDialogDyeList(target.shell.Window(), DyeFiles::Of(target.shell.GetServices().paths)).exec();
}

// The video that a composite is to be captured from; null when it is to be made of images.
CScopeView* ChosenVideo(const Target& target)
{
    const QList<ChosenImage> chosen = target.window->SelectedImages();
    // A window without a list gives its own view. In a list, only a single selected entry can be
    // the video; with two or more, the composite is made of images. The view of an entry can be
    // null, for a file that isn't open.
    CScopeView* view = !ListsImages(target) ? target.view : chosen.size() == 1 ? chosen.front().view : nullptr;
    return view && IsVideo(*view) ? view : nullptr;
}

// A file that isn't open is judged by its bit count alone. An open view must be a still image of a
// usable format that isn't itself part of a composite.
bool CanBeChannel(const ChosenImage& image)
{
    if (!image.view) return SourceDepth(image.bitCount) > 0;
    return !IsVideo(*image.view) && !BelongsToComposite(*image.view) && ChannelFormat::Of(*image.view).depth > 0;
}

bool CanCompose(const Target& target)
{
    if (const CScopeView* video = ChosenVideo(target)) return video->HasImage();
    const QList<ChosenImage> chosen = target.window->SelectedImages();
    // No file is opened only to be left out.
    const auto isUnfitFile = [&](const ChosenImage& image) {
        return !image.view && (!CanBeChannel(image) || image.size != chosen.front().size);
    };
    // Videos are passed over, since SourceViews drops them as well. With nothing but videos, or no
    // selection, this is the end, which is tested before the entry is looked at.
    const auto first = std::ranges::find_if(chosen, [](auto& image) { return !image.view || !IsVideo(*image.view); });
    return first != chosen.end() && CanBeChannel(*first) && std::ranges::none_of(chosen, isUnfitFile);
}

// Of a window that lists images, those selected, in the order in which they were; else all of the format of the one in
// front.
QList<CScopeView*> SourceViews(const Target& target)
{
    QList<CScopeView*> views;
    if (ListsImages(target)) {
        QList<ChosenImage> chosen = target.window->SelectedImages();
        // The order of selection decides the order of the sources; entries of equal rank keep
        // their place in the list.
        std::ranges::stable_sort(chosen, {}, &ChosenImage::selectionOrder);
        for (const ChosenImage& image : chosen)
            views << OpenChosenImage(target.shell, image);
    } else {
        views = target.shell.OpenViewList();
        // The view in front sets the format and passes its own comparison.
        views.removeIf([&](CScopeView* view) { return ChannelFormat::Of(*view) != ChannelFormat::Of(*target.view); });
    }
    // Applies to both ways above: a selection and the open views can each contain videos.
    views.removeIf([](CScopeView* view) { return IsVideo(*view); });
    return views;
}

CDialogColorComposite* OnColorComposite(const Target& target, LiveCamera& camera)
{
    CScopeView* video = ChosenVideo(target);
    // A tint left in place would colour the frames that the composite is to work with. While a
    // live composite is open, the dyeing command is disabled for videos, so none can be added
    // meanwhile.
    if (video) DyeTint::Remove(*video);
    CDialogColorComposite* dialog = video ? LiveCompositeDlg::OpenLive(target.shell, *video, camera)
                                          : ImageCompositeDlg::OpenImages(target.shell, SourceViews(target));
    if (!dialog) throw Failure("ids_compnosource");
    dialog->show();
    return dialog;
}

} // namespace

// The lambdas keep a reference to the camera, so it must outlive the table. The dialog pointer is
// shared by copies of a shared_ptr and lives as long as one of these does.
void RegisterCompositeCommands(CommandTable& table, LiveCamera& camera)
{
    // The one composite of the program. A closed dialog stays until the next one.
    const auto dialog = std::make_shared<QPointer<CDialogColorComposite>>();
    // QPointer turns null when the dialog is deleted from elsewhere, so the first test covers that
    // as well as the time before the first composite.
    const auto isOpen = [dialog] { return *dialog && (*dialog)->IsOpen(); };
    const auto isLiveOpen = [=] { return isOpen() && dynamic_cast<LiveCompositeDlg*>(dialog->data()); };
    using enum WindowKind;

    table.Add(Command{.id = {CommandOwner::View, 31409},
                      .text = "ids_menucomposite",
                      .menu = "process",
                      .order = 200,
                      .windows = {Image, Ser, Live, Playback, Browser, Strip},
                      .run =
                          [dialog, &camera](const Target& target) {
                              // Removes the closed dialog of the last composite; deleting null
                              // does nothing. If OnColorComposite then throws, the pointer is null
                              // already and the command can be run again.
                              delete dialog->data();
                              *dialog = OnColorComposite(target, camera);
                              target.shell.UpdateCommandUi();
                          },
                      .enabled = [isOpen](const Target& target) { return !isOpen() && CanCompose(target); },
                      .icon = "color-management",
                      .editions = Editions::Microscope,
                      .alsoIn = {{"browser", 520}, {"strip", 520}},
                      .hint =
                          [isOpen](const Target& target) {
                              // Tested before the sources, so an open composite is named as the
                              // reason even if the selection is unfit.
                              if (isOpen()) return glossan_string("ids_compisopen");
                              // The window is tested first, because CanCompose uses it without
                              // asking; a hint can be wanted without one.
                              return target.window && CanCompose(target) ? QString()
                                                                         : glossan_string("ids_compnosource");
                          }});
    table.Add(Command{.id = {CommandOwner::View, 31663},
                      .text = "ids_menudyeing",
                      .menu = "process",
                      .order = 210,
                      .windows = {Image, Live, Playback},
                      .run = [&camera](const Target& target) { OnDyeing(target, camera); },
                      .enabled =
                          [isLiveOpen, &camera](const Target& target) {
                              // Still images can be dyed during a live composite; only videos are
                              // held back.
                              return CanDye(*target.view, camera) && !(IsVideo(*target.view) && isLiveOpen());
                          },
                      .checked = [](const Target& target) { return target.view && target.view->FindLayer<DyeTint>(); },
                      .icon = "fill-color",
                      .editions = Editions::Microscope});
    table.Add(Command{.id = {CommandOwner::MainFrame, 31408},
                      .text = "ids_menudyelist",
                      .menu = "options",
                      .order = 190,
                      .run = EditDyeList,
                      .editions = Editions::Microscope});
}
