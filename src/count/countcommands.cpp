#include "count/autodlg.h"
#include "count/manualdlg.h"
#include "count/picklayer.h"
#include "count/register.h"
#include "count/resultpane.h"
#include "measure/calibration/calibrate.h"
#include "view/commands.h"
#include "view/scopeview.h"
#include "view/shell.h"

namespace {

constexpr WindowKinds kStills{WindowKind::Image, WindowKind::Ser, WindowKind::Stitch, WindowKind::Edf};

CountLayer* CountLayerOf(const Target& target)
{
    return target.view ? target.view->FindLayer<CountLayer>() : nullptr;
}

bool CanCountManual(const Target& target)
{
    const auto* layer = target.view->FindLayer<ManualCountLayer>();
    return layer && !layer->IsAttached() && target.view->HasImage() && !CCountAutoDlg::Of(*target.view);
}

void OnCountManual(const Target& target, Counting& counting)
{
    CloseCalibrationDialogs(target.shell);
    (new CCountManualDlg(target.shell, counting, *target.view->FindLayer<ManualCountLayer>()))->ShowOver(*target.view);
}

} // namespace

void RegisterCounting(CommandTable& table, Counting& counting)
{
    table.Add(LayerRow{kStills, [&](Shell&, CScopeView& view) {
                           view.AddLayer<CountLayer>(view, counting);
                           view.AddLayer<CountPickLayer>(view);
                       }});
    table.Add(LayerRow{WindowKinds::Views(), [](Shell&, CScopeView& view) { view.AddLayer<ManualCountLayer>(view); }});

    table.Add(MenuRow{"process.count", "ids_menucount", 400, "process"});
    table.Add(Command{
        .id = {CommandOwner::View, 31672},
        .text = "ids_menucountauto",
        .menu = "process.count",
        .order = 100,
        .windows = kStills,
        .run = [](const Target& target) { OnCountAuto(target.shell, *CountLayerOf(target)); },
        .enabled = [](const Target& target) { return CountLayerOf(target) && CountLayerOf(target)->CanStartCount(); },
        .icon = "count-auto",
        .toolbar = 900,
        .hint = [](const Target& target) { return CountAutoHint(CountLayerOf(target)); }});
    table.Add(Command{.id = {CommandOwner::View, 30237},
                      .text = "ids_menucountmanual",
                      .menu = "process.count",
                      .order = 110,
                      .windows = WindowKinds::Views(),
                      .run = [&](const Target& target) { OnCountManual(target, counting); },
                      .enabled = CanCountManual,
                      .icon = "count-manual",
                      .toolbar = 910});
    table.Add(Command{
        .id = {CommandOwner::View, 31690},
        .text = "ids_menucountend",
        .menu = "process.count",
        .order = 200,
        .windows = kStills,
        .run = [](const Target& target) { CountLayerOf(target)->EndCount(); },
        .enabled = [](const Target& target) { return CountLayerOf(target) && CountLayerOf(target)->HasSession(); },
        .icon = "process-stop"});

    const auto makePane = [&counting](Shell& shell) {
        QObject::connect(
            &counting, &Counting::StateChanged, shell.Window(), [&shell] { shell.UpdateCommandUi(); },
            Qt::QueuedConnection);
        return new CCountResultPane(shell, counting);
    };
    table.Add(PaneRow{.id = CCountResultPane::kId,
                      .title = "ids_objcount",
                      .icon = "count-auto",
                      .area = Qt::BottomDockWidgetArea,
                      .shownAtFirst = false,
                      .create = makePane,
                      .windows = {WindowKind::Image, WindowKind::Ser}}); // a live session counts nothing
}
