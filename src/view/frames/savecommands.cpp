#include "view/frames/register.h"

#include "files/formats/naming.h"
#include "platform/glossan/glossan.h"
#include "view/clipboard.h"
#include "view/commands.h"
#include "view/frames/compareframe.h"
#include "view/save/save.h"
#include "view/scopeview.h"
#include "view/settings.h"
#include "view/shell.h"
#include "view/shownfile.h"
#include "view/stillimage.h"
#include "view/videoview.h"

namespace {

constexpr auto kOwner = CommandOwner::View;
constexpr WindowKinds kSavingViews = WindowKinds::Views();
constexpr WindowKinds kComparing{WindowKind::Image,    WindowKind::Ser,   WindowKind::Live,
                                 WindowKind::Playback, WindowKind::Strip, WindowKind::Browser};
constexpr WindowKinds kViewsAndStrip{WindowKind::Image, WindowKind::Ser, WindowKind::Live, WindowKind::Playback,
                                     WindowKind::Strip};

bool IsStrip(const Target& target)
{
    return target.window && target.window->Kind() == WindowKind::Strip;
}

// The view in front, or those that are selected in the strip.
QList<CScopeView*> SelectedViews(const Target& target)
{
    QList<CScopeView*> views;
    for (const ChosenImage& image : target.window->SelectedImages())
        if (image.view) views << image.view;
    return views;
}

bool ShowsImage(const Target& target)
{
    return target.view->HasImage();
}

// A live panorama is no image before it is finished.
bool CanCopy(const Target& target)
{
    return ShowsImage(target) && target.view->Kind() != ViewKind::Stitch;
}

bool CanSaveNow(const Target& target)
{
    return CanSave(*target.view);
}

// The images that are selected in the strip, or else all that have something to save.
QList<CScopeView*> BatchViews(const Target& target)
{
    const bool areChosen = IsStrip(target);
    QList<CScopeView*> views = areChosen ? SelectedViews(target) : target.shell.OpenViewList();
    views.removeIf([=](const CScopeView* view) { return !view->Still() || (!areChosen && !CanSave(*view)); });
    return views;
}

bool CanBatchSave(const Target& target)
{
    return std::ranges::any_of(BatchViews(target), [](const CScopeView* view) { return CanSave(*view); });
}

void QuickSaveSelected(const Target& target)
{
    for (CScopeView* view : SelectedViews(target))
        if (target.shell.WindowOf(view)) QuickSave(target.shell, *view); // a camera may go while a name is asked for
}

bool CanOpenExternally(const Target& target)
{
    if (!IsStrip(target)) return ShowsImage(target);
    const QList<CScopeView*> views = SelectedViews(target);
    return views.size() == 1 && views.first()->Still() &&
           !target.shell.GetServices().profile.Get(ViewSettings::kExternalProgram).isEmpty();
}

bool IsBrowser(const Target& target)
{
    return target.window && target.window->Kind() == WindowKind::Browser;
}

// Of the browser's files, those that aren't open get windows of their own.
void Compare(const Target& target)
{
    if (target.view) return CompareImages(target.shell, *target.view);
    QList<CScopeView*> views;
    for (const ChosenImage& image : target.window->SelectedImages())
        views << OpenChosenImage(target.shell, image);
    if (CanCompare(views)) target.shell.CreateChildFrame(new CCompareFrame(target.shell, views));
}

bool HasComparable(const Target& target)
{
    if (IsBrowser(target)) {
        const QList<ChosenImage> files = target.window->SelectedImages();
        return (files.size() == 2 || files.size() == 4) && !files.front().size.isEmpty() &&
               std::ranges::count(files, files.front().size, &ChosenImage::size) == std::ssize(files);
    }
    if (!IsStrip(target)) return ShowsImage(target) && !ComparableViews(target.shell, *target.view).isEmpty();
    const QList<CScopeView*> views = SelectedViews(target);
    const bool hasVideo = std::ranges::any_of(views, [](const CScopeView* view) { return IsVideo(*view); });
    return CanCompare(views) && !(hasVideo && IsVideoCompared(target.shell));
}

QString CompareHint(const Target& target)
{
    const bool canCompare = target.window && kComparing.Has(target.window->Kind()) && HasComparable(target);
    return canCompare ? QString() : glossan_string("ids_compareneeds");
}

QString PasteHint(const Target& target)
{
    return target.view ? target.view->PasteHint() : QString();
}

} // namespace

void RegisterSaveCommands(CommandTable& table)
{
    table.Add(Command{.id = {kOwner, 57603},
                      .text = "ids_menusave",
                      .menu = "file",
                      .order = 200,
                      .windows = kSavingViews,
                      .run = [](const Target& target) { Save(target.shell, *target.view); },
                      .enabled = CanSaveNow,
                      .icon = "document-save",
                      .keys = {QKeySequence::Save},
                      .toolbar = 110});
    table.Add(Command{.id = {kOwner, 57604},
                      .text = "ids_menusaveas",
                      .menu = "file",
                      .order = 210,
                      .windows = kSavingViews,
                      .run = [](const Target& target) { SaveAs(target.shell, *target.view); },
                      .enabled = ShowsImage,
                      .icon = "document-save-as",
                      .keys = {QKeySequence(Qt::CTRL | Qt::SHIFT | Qt::Key_S)}});
    table.Add(Command{
        .id = kQuickSaveCommand,
        .text = "ids_menuquicksave",
        .menu = "file",
        .order = 220,
        .windows = kViewsAndStrip,
        .run = QuickSaveSelected,
        .enabled = [](const Target& target) { return IsStrip(target) ? CanBatchSave(target) : CanSaveNow(target); },
        .icon = "quickopen-file",
        .toolbar = 120,
        .alsoIn = {{"strip", 100}}});
    table.Add(Command{.id = {CommandOwner::MainFrame, 31405},
                      .text = "ids_menubatchsave",
                      .menu = "file",
                      .order = 230,
                      .run = [](const Target& target) { BatchSaveImages(target.shell, BatchViews(target)); },
                      .enabled = CanBatchSave,
                      .icon = "document-save-all",
                      .alsoIn = {{"strip", 110}, {"strip.astronomy", 110}},
                      .hint =
                          [](const Target& target) {
                              return CanBatchSave(target) ? QString() : glossan_string("ids_batchsaveneeds");
                          }});
    table.Add(
        Command{.id = {kOwner, 31478},
                .text = "ids_menuexternal",
                .menu = "file",
                .order = 300,
                .windows = kViewsAndStrip,
                .run = [](const Target& target) { OpenInExternalApp(target.shell, *SelectedViews(target).first()); },
                .enabled = CanOpenExternally,
                .icon = "document-share"});
    table.Add(Command{.id = {CommandOwner::MainFrame, 30501},
                      .text = "ids_menuimagefolder",
                      .menu = "file",
                      .order = 310,
                      .run =
                          [](const Target& target) {
                              OpenOutputFolder(target.shell, target.shell.GetNaming().GetImageFolder(false));
                          },
                      .icon = "folder-open"});
    table.Add(Command{.id = {CommandOwner::MainFrame, 30502},
                      .text = "ids_menurecordfolder",
                      .menu = "file",
                      .order = 320,
                      .run =
                          [](const Target& target) {
                              OpenOutputFolder(target.shell, target.shell.GetNaming().GetRecordFolder(false));
                          },
                      .icon = "folder-videos"});
    table.Add(Command{.id = {kOwner, 57634},
                      .text = "ids_menucopy",
                      .menu = "edit",
                      .order = 205,
                      .run = EditCommand(EditAction::Copy, [](const Target& target) { Copy(*target.view); }),
                      .enabled = EditEnabled(EditAction::Copy, CanCopy),
                      .icon = "edit-copy",
                      .keys = {QKeySequence::Copy},
                      .toolbar = 210});
    table.Add(Command{.id = {kOwner, 57637},
                      .text = "ids_menupaste",
                      .menu = "edit",
                      .order = 210,
                      .run = EditCommand(EditAction::Paste, [](const Target& target) { Paste(target.shell); }),
                      .enabled = [](const Target& target) { return PasteHint(target).isEmpty(); },
                      .icon = "edit-paste",
                      .keys = {QKeySequence::Paste},
                      .toolbar = 220,
                      .hint = PasteHint});
    table.Add(Command{.id = {kOwner, 31625},
                      .text = "ids_menucompare",
                      .menu = "view",
                      .order = 700,
                      .windows = kComparing,
                      .run = Compare,
                      .enabled = HasComparable,
                      .icon = "view-split-left-right",
                      .alsoIn = {{"strip", 400}, {"browser", 540}},
                      .hint = CompareHint});
}
