#include "view/frames/register.h"

#include "platform/glossan/glossan.h"
#include "view/commands.h"
#include "view/frames/crosscircle.h"
#include "view/frames/historypane.h"
#include "view/frames/scopeframe.h"
#include "view/frames/serframe.h"
#include "view/frames/status.h"
#include "view/frames/zoombox.h"
#include "view/settings.h"
#include "view/stillimage.h"

namespace {

constexpr WindowKinds kViews = WindowKinds::Views(), kRuled = WindowKinds::Ruled();
constexpr int kFrameProgressField = 159;
constexpr WindowKinds kPlayers{WindowKind::Ser, WindowKind::Playback};

// In a comparison the front view stands for all: the others follow its zoom.
constexpr WindowKinds kZoomed{WindowKind::Image,  WindowKind::Ser, WindowKind::Live,   WindowKind::Playback,
                              WindowKind::Stitch, WindowKind::Edf, WindowKind::Compare};

CommandId Id(int number)
{
    return {CommandOwner::View, number};
}

bool HasImage(const Target& target)
{
    return target.view->HasImage();
}

bool HasSelection(const Target& target)
{
    return target.view->Selection().has_value();
}

// "Undo Crop": what it will take back, named by its step.
QString WithStep(const char* key, const Target& target, int step)
{
    const StillImage* still = target.view ? target.view->Still() : nullptr;
    const auto* steps = still ? &still->History().Steps() : nullptr;
    const bool isThere = steps && step > 0 && step < int(steps->size()); // the first one is the opening
    QString label = isThere ? (*steps)[size_t(step)].label : QString();
    return glossan_string(key, {label.replace(QLatin1Char('&'), QLatin1String("&&"))}).trimmed();
}

ImageHistory& HistoryOf(const Target& target)
{
    return target.view->Still()->History();
}

int CurrentStep(const Target& target)
{
    return target.view && target.view->Still() ? HistoryOf(target).Current() : -1;
}

// Why a step that is there can be neither undone nor redone.
QString LockHint(const Target& target, int step, bool (ImageHistory::*mayPass)() const)
{
    const bool isThere = step > 0 && step < int(HistoryOf(target).Steps().size());
    return isThere && !(HistoryOf(target).*mayPass)() ? glossan_string("ids_imagelocked") : QString();
}

// Commands of the Edit menu that only layers can handle.
void AddLayerCommands(CommandTable& table)
{
    const struct {
        int number;
        const char* text;
        EditAction action;
        int order;
        const char* icon;
        QKeySequence key;
    } rows[] = {{57635, "ids_menucut", EditAction::Cut, 200, "edit-cut", QKeySequence::Cut},
                {30231, "ids_menudelete", EditAction::Delete, 220, "edit-delete", QKeySequence::Delete}};
    for (const auto& row : rows)
        table.Add(Command{.id = Id(row.number),
                          .text = row.text,
                          .menu = "edit",
                          .order = row.order,
                          .run = EditCommand(row.action),
                          .enabled = EditEnabled(row.action),
                          .icon = row.icon,
                          .keys = {row.key}});
}

void AddEditCommands(CommandTable& table)
{
    for (const Command& row : {
             Command{.id = Id(57643),
            .text = "ids_undo",
            .menu = "edit",
            .order = 100,
            .windows = WindowKinds::Stills(),
            .run = [](const Target& target) { HistoryOf(target).Undo(); },
            .enabled = [](const Target& target) { return HistoryOf(target).CanUndo(); },
            .label = [](const Target& target) { return WithStep("ids_undo", target, CurrentStep(target)); },
            .icon = "edit-undo",
            .keys = {QKeySequence::Undo},
            .toolbar = 300,
            .hint = [](const Target& target) { return LockHint(target, CurrentStep(target), &ImageHistory::CanUndo); }},
             Command{.id = Id(57644),
             .text = "ids_redo",
             .menu = "edit",
             .order = 110,
             .windows = WindowKinds::Stills(),
             .run = [](const Target& target) { HistoryOf(target).Redo(); },
             .enabled = [](const Target& target) { return HistoryOf(target).CanRedo(); },
             .label = [](const Target& target) { return WithStep("ids_redo", target, CurrentStep(target) + 1); },
             .icon = "edit-redo",
             .keys = {QKeySequence::Redo, QKeySequence(Qt::CTRL | Qt::Key_Y)},
             .toolbar = 310,
             .hint =
                         [](const Target& target) {
                             return LockHint(target, CurrentStep(target) + 1, &ImageHistory::CanRedo);
                         }},
             Command{.id = Id(30778),
             .text = "ids_selectall",
             .menu = "edit",
             .order = 300,
             .run = EditCommand(EditAction::SelectAll,
                                [](const Target& target) {
                                    target.view->SetSelection(QRectF(QPointF(), target.view->Source().Size()));
                                }),
             .enabled = EditEnabled(EditAction::SelectAll, HasImage),
             .icon = "edit-select-all",
             .keys = {QKeySequence::SelectAll}},
             Command{.id = Id(30777),
             .text = "ids_selectnone",
             .menu = "edit",
             .order = 310,
             .run = EditCommand(EditAction::SelectNone,
                                [](const Target& target) { target.view->SetSelection(std::nullopt); }),
             .enabled = EditEnabled(EditAction::SelectNone, HasSelection),
             .icon = "edit-select-none",
             .keys = {QKeySequence(Qt::CTRL | Qt::Key_D)}},
             Command{.id = Id(33001),
             .text = "ids_pan",
             .menu = "edit",
             .order = 400,
             .windows = kViews,
             .run = [](const Target& target) { target.view->SetMode(MouseMode::Pan); },
             .enabled = HasImage,
             .checked = [](const Target& target) { return target.view && target.view->Mode() == MouseMode::Pan; },
             .icon = "transform-browse",
             .toolbar = 500},
             Command{
                 .id = Id(30774),
         .text = "ids_imageselect",
         .menu = "edit",
         .order = 410,
         .windows = kViews,
         .run =
                     [](const Target& target) {
                         target.view->SetMode(MouseMode::ImageSelect);
                         target.view->SetSelection(std::nullopt);
                     },
         .enabled = HasImage,
         .checked = [](const Target& target) { return target.view && target.view->Mode() == MouseMode::ImageSelect; },
         .icon = "select-rectangular",
         .toolbar = 510},
         })
        table.Add(row);
}

bool FrontHasImage(const Target& target)
{
    const CScopeView* view = target.shell.GetFrontView().Get();
    return view && view->HasImage();
}

void AddZoomCommands(CommandTable& table)
{
    const struct {
        int number;
        const char* text;
        int order;
        const char* icon;
        QList<QKeySequence> keys;
        int toolbar;
        void (*run)(CScopeView&);
    } rows[] = {
        {33010,
         "ids_zoomin",
         100,
         "zoom-in",
         {QKeySequence::ZoomIn, QKeySequence(Qt::CTRL | Qt::Key_Equal)},
         420,
         [](CScopeView& view) { view.SetZoomRatio(view.CurrentZoom().In()); }},
        {33011,
         "ids_zoomout",
         110,
         "zoom-out",
         {QKeySequence::ZoomOut},
         400,
         [](CScopeView& view) { view.SetZoomRatio(view.CurrentZoom().Out()); }},
        {33012,
         "ids_zoomfit",
         120,
         "zoom-fit-best",
         {QKeySequence(Qt::CTRL | Qt::Key_0)},
         430,
         [](CScopeView& view) { view.ZoomToFit(); }},
        {33013,
         "ids_zoomone",
         130,
         "zoom-original",
         {QKeySequence(Qt::CTRL | Qt::Key_1)},
         440,
         [](CScopeView& view) {
             view.SetZoomRatio({1, 1});
         }},
    };
    for (const auto& row : rows)
        table.Add(Command{.id = Id(row.number),
                          .text = row.text,
                          .menu = "view",
                          .order = row.order,
                          .windows = kZoomed,
                          .run = [run = row.run](const Target& target) { run(*target.shell.GetFrontView().Get()); },
                          .enabled = FrontHasImage,
                          .icon = row.icon,
                          .keys = row.keys,
                          .toolbar = row.toolbar});
    table.Add(Command{.id = Id(33014),
                      .text = "ids_zoomselection",
                      .menu = "view",
                      .order = 140,
                      .windows = kViews,
                      .run = [](const Target& target) { target.view->ZoomToRect(*target.view->Selection()); },
                      .enabled = HasSelection,
                      .icon = "zoom-select"});
    table.Add(ToolWidget{410, [](Shell& shell) { return new ZoomBox(shell); }});
}

// The choice is kept for all image windows, those to come included.
void ShowRulers(Shell& shell, bool shown)
{
    shell.GetServices().profile.Set(ViewSettings::kRulersShown, shown);
    for (ChildWindow* window : shell.Windows())
        if (auto* frame = qobject_cast<CScopeFrame*>(window)) frame->ShowRulers(shown);
}

bool RulersShown(const Target& target)
{
    return target.shell.GetServices().profile.Get(ViewSettings::kRulersShown);
}

void AddRulerCommands(CommandTable& table)
{
    table.Add(Command{.id = Id(33020),
                      .text = "ids_rulers",
                      .menu = "view",
                      .order = 200,
                      .windows = kRuled,
                      .run = [](const Target& target) { ShowRulers(target.shell, !RulersShown(target)); },
                      .checked = RulersShown,
                      .icon = "view-object-rulers"});
    table.Add(MenuRow{"view.grid", "ids_menugrid", 210, "view"});
    const struct {
        GridMode mode;
        const char* text;
    } grids[] = {{GridMode::None, "ids_gridnone"},
                 {GridMode::Automatic, "ids_gridauto"},
                 {GridMode::Fine, "ids_gridfine"},
                 {GridMode::Coarse, "ids_gridcoarse"}};
    for (const auto& [mode, text] : grids)
        table.Add(
            Command{.id = Id(33021 + int(mode)),
                    .text = text,
                    .menu = "view.grid",
                    .order = 100 + int(mode),
                    .windows = kRuled,
                    .run = [mode](const Target& target) { target.view->SetGrid(mode); },
                    .checked = [mode](const Target& target) { return target.view && target.view->Grid() == mode; }});
}

CPlayerFrame& PlayerOf(const Target& target)
{
    return *static_cast<CPlayerFrame*>(target.window);
}

// A video doesn't know how many frames it has.
template <int frames> bool CanStep(const Target& target)
{
    const auto* sequence = qobject_cast<const CSerFrame*>(target.window);
    return !sequence || (sequence->Index() + frames >= 0 && sequence->Index() + frames < sequence->FrameCount());
}

QString FrameProgressText(const Target& target)
{
    const auto& sequence = *static_cast<const CSerFrame*>(target.window);
    return QStringLiteral("%1/%2").arg(sequence.Index() + 1).arg(sequence.FrameCount());
}

void AddPlayerCommands(CommandTable& table)
{
    for (const Command& row : {
             Command{.id = Id(31448),
            .text = "ids_menupreviousframe",
            .menu = "view",
            .order = 300,
            .windows = kPlayers,
            .run = [](const Target& target) { PlayerOf(target).Step(-1); },
            .enabled = CanStep<-1>,
            .icon = "media-seek-backward",
            .keys = {QKeySequence(Qt::Key_PageUp)}},
             Command{.id = Id(31446),
             .text = "ids_menunextframe",
             .menu = "view",
             .order = 310,
             .windows = kPlayers,
             .run = [](const Target& target) { PlayerOf(target).Step(1); },
             .enabled = CanStep<1>,
             .icon = "media-seek-forward",
             .keys = {QKeySequence(Qt::Key_PageDown)}},
             Command{.id = Id(33030),
             .text = "ids_menuplay",
             .menu = "view",
             .order = 320,
             .windows = kPlayers,
             .run = [](const Target& target) { PlayerOf(target).Play(!PlayerOf(target).IsPlaying()); },
             .icon = "media-playback-start",
             .keys = {QKeySequence(Qt::Key_Space)}},
         })
        table.Add(row);
    table.Add(StatusField{kFrameProgressField, {WindowKind::Ser}, "10000/10000", FrameProgressText});
}

} // namespace

void RegisterViewCommands(CommandTable& table)
{
    AddEditCommands(table);
    AddLayerCommands(table);
    AddZoomCommands(table);
    AddRulerCommands(table);
    AddPlayerCommands(table);
    RegisterCrossCircle(table);
    RegisterStatusFields(table);
    table.Add(FileWindowRow{{QStringLiteral("ser")}, [](const QString& path) {
                                return [sequence = OpenedSequence(path)](Shell& shell) {
                                    return new CSerFrame(shell, sequence);
                                };
                            }});
    table.Add(PaneRow{CHistoryPane::kId, "ids_history", "view-history", Qt::LeftDockWidgetArea, true,
                      [](Shell& shell) { return new CHistoryPane(shell); }});
}
