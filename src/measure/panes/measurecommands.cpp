#include "base/files.h"
#include "measure/document/blob.h"
#include "measure/objects/scalebar.h"
#include "measure/panes/exportcommands.h"
#include "measure/panes/layercommands.h"
#include "measure/panes/layerdlgs.h"
#include "measure/panes/layerpane.h"
#include "measure/panes/measurelayer.h"
#include "measure/panes/measurementcopies.h"
#include "measure/panes/objectdialogs.h"
#include "measure/panes/register.h"
#include "measure/panes/toolprompt.h"
#include "platform/glossan/glossan.h"
#include "view/commands.h"
#include "view/scopeview.h"
#include "view/shell.h"
#include "widgets/chosenfile.h"
#include "widgets/filedialogs.h"
#include "widgets/messages.h"

#include <QMenu>

using namespace Qt::StringLiterals;

namespace {

constexpr WindowKinds kMeasured{WindowKind::Image, WindowKind::Ser, WindowKind::Live, WindowKind::Playback};

CommandId Id(int number)
{
    return {CommandOwner::View, number};
}

MeasureLayer* LayerOf(const Target& target)
{
    return target.view ? target.view->FindLayer<MeasureLayer>() : nullptr;
}

CMeasureDoc& DocOf(const Target& target)
{
    return LayerOf(target)->Document();
}

bool HasImage(const Target& target)
{
    return target.view->HasImage() && LayerOf(target);
}

bool HasLayers(const Target& target)
{
    return HasImage(target) && !DocOf(target).Layers().empty();
}

bool HasObjects(const Target& target)
{
    return HasImage(target) && DocOf(target).GetObjectCount() > 0;
}

// ---- What the mouse does

using M = MeasureMode;

constexpr int kCustomObjectCommand = 32000, kScaleBarCommand = 31439;

constexpr struct ToolRow {
    M mode;
    int number;
    const char* menu;
    int order;
    const char* text;
    const char* icon;
} kTools[] = {
    {M::Select, 30864, "measure", 100, "ids_menuobjectselect", "edit-select"},
    {M::Point, 30852, "measure", 200, "ids_menupoint", "measure-point"},
    {M::Angle3, 30851, "measure.angle", 100, "ids_menu3points", "measure-angle3"},
    {M::Angle4, 30850, "measure.angle", 110, "ids_menu4points", "measure-angle4"},
    {M::Line, 31017, "measure.line", 100, "ids_menuarbitrary", "measure-line"},
    {M::HorizontalLine, 31019, "measure.line", 110, "ids_menuhorizontal", "measure-hline"},
    {M::VerticalLine, 31020, "measure.line", 120, "ids_menuvertical", "measure-vline"},
    {M::LineMulti, 30887, "measure.line", 130, "ids_menumultipoint", "measure-linemulti"},
    {M::Line3, 31475, "measure.line3", 100, "ids_menuarbitrary", "measure-line3"},
    {M::HorizontalLine3, 31514, "measure.line3", 110, "ids_menuhorizontal", "measure-hline3"},
    {M::VerticalLine3, 31515, "measure.line3", 120, "ids_menuvertical", "measure-vline3"},
    {M::Rectangle2, 31624, "measure.rectangle", 100, "ids_menu2points", "measure-rect2"},
    {M::Rectangle3, 31623, "measure.rectangle", 110, "ids_menu3points", "measure-rect3"},
    {M::Ellipse2, 31621, "measure.ellipse", 100, "ids_menu2points", "measure-ellipse2"},
    {M::Ellipse3, 31626, "measure.ellipse", 110, "ids_menu3points", "measure-ellipse3"},
    {M::Ellipse5, 31622, "measure.ellipse", 120, "ids_menu5points", "measure-ellipse5"},
    {M::Circle1, 30928, "measure.circle", 100, "ids_menucenterradius", "measure-circle1"},
    {M::Circle2, 30930, "measure.circle", 110, "ids_menu2points", "measure-circle2"},
    {M::Circle3, 30931, "measure.circle", 120, "ids_menu3points", "measure-circle3"},
    {M::Arc, 30932, "measure", 235, "ids_menuarc", "measure-arc"},
    {M::Annulus, 31589, "measure.annulus", 100, "ids_menucenterradius", "measure-annulus"},
    {M::Annulus3, 31590, "measure.annulus", 110, "ids_menu3points", "measure-annulus3"},
    {M::TwoCircles1, 31434, "measure.twocircles", 100, "ids_menucenterradius", "measure-twocircles1"},
    {M::TwoCircles3, 31433, "measure.twocircles", 110, "ids_menu3points", "measure-twocircles3"},
    {M::Polygon, 31191, "measure.polygon", 100, "ids_menumultipoint", "measure-polygon"},
    {M::Polygon2, 31192, "measure.polygon", 110, "ids_menurandom", "measure-polygon2"},
    {M::Curve2, 31443, "measure.curve", 100, "ids_menumultipoint", "measure-curve2"},
    {M::Curve1, 31442, "measure.curve", 110, "ids_menurandom", "measure-curve1"},
    {M::Parallel3, 31642, "measure.parallel", 100, "ids_menu3points", "measure-parallel3"},
    {M::Parallel2, 30925, "measure.parallel", 110, "ids_menu4points", "measure-parallel4"},
    {M::Parallel4, 30936, "measure.parallel", 120, "ids_menu8points", "measure-parallel8"},
    {M::ParallelAny, 31660, "measure.parallel", 130, "ids_menuarbitrary", "measure-parallelany"},
    {M::Vertical3, 30934, "measure.vertical", 100, "ids_menu3points", "measure-vertical3"},
    {M::Vertical4, 30924, "measure.vertical", 110, "ids_menu4points", "measure-vertical4"},
    {M::VerticalAny, 31669, "measure.vertical", 120, "ids_menuarbitrary", "measure-verticalany"},
    {M::ProfileDegree, 31573, "measure.extras", 100, "ids_menupdegree", "measure-profiledegree"},
    {M::CircleHollowness, 31571, "measure.hollowness", 100, "ids_menuchollowness", "measure-circlehollowness"},
    {M::PolygonHollowness, 31572, "measure.hollowness", 110, "ids_menuphollowness", "measure-polygonhollowness"},
    {M::FlatnessRatio, 31574, "measure.extras", 120, "ids_menufratio", "measure-flatness"},
    {M::Ncr1, 31568, "measure.ncr", 100, "ids_menumultipoint", "measure-ncr1"},
    {M::Ncr2, 31581, "measure.ncr", 110, "ids_menurandom", "measure-ncr2"},
    {M::Arrow, 31474, "measure", 300, "ids_menuarrow", "measure-arrow"},
    {M::Text, 30858, "measure", 310, "ids_menutext", "draw-text"},
};

void AddMenus(CommandTable& table)
{
    for (const MenuRow& row : {
             MenuRow{"measure", "ids_menumeasure", 450},
             MenuRow{"measure.angle", "ids_menuangle", 205, "measure"},
             MenuRow{"measure.line", "ids_menuline", 210, "measure"},
             MenuRow{"measure.line3", "ids_menuline3", 215, "measure"},
             MenuRow{"measure.rectangle", "ids_menurectangle", 220, "measure"},
             MenuRow{"measure.ellipse", "ids_menuellipse", 225, "measure"},
             MenuRow{"measure.circle", "ids_menucircle", 230, "measure"},
             MenuRow{"measure.annulus", "ids_menuannulus", 240, "measure"},
             MenuRow{"measure.twocircles", "ids_menutwocircles", 245, "measure"},
             MenuRow{"measure.polygon", "ids_menupolygon", 250, "measure"},
             MenuRow{"measure.curve", "ids_menucurve", 255, "measure"},
             MenuRow{"measure.parallel", "ids_menuparallel", 260, "measure"},
             MenuRow{"measure.vertical", "ids_menuperpendicular", 265, "measure"},
             MenuRow{"measure.extras", "ids_menuextras", 270, "measure"},
             MenuRow{"measure.hollowness", "ids_menuhollowness", 110, "measure.extras"},
             MenuRow{"measure.ncr", "ids_menuncr", 130, "measure.extras"},
             MenuRow{"measure.order", "ids_menuorder", 400, "measure"},
             MenuRow{"measure.layer", "ids_menulayer", 500, "measure"},
         })
        table.Add(row);
}

bool IsInUse(const Target& target, Measuring& measuring, MeasureMode mode)
{
    return target.view && target.view->Mode() == MouseMode::Measure && measuring.Tool().GetMeasureMode() == mode;
}

void AddTools(CommandTable& table, Measuring& measuring)
{
    for (const auto& row : kTools)
        table.Add(Command{
            .id = Id(row.number),
            .text = row.text,
            .menu = row.menu,
            .order = row.order,
            .windows = kMeasured,
            .run = [mode = row.mode](const Target& target) { LayerOf(target)->Measure(mode); },
            .enabled = row.mode == M::Select ? HasLayers : HasImage,
            .checked = [mode = row.mode, &measuring](const Target& target) { return IsInUse(target, measuring, mode); },
            .icon = row.icon});
}

// The custom object types.
void AddOwnTools(CommandTable& table, Measuring& measuring)
{
    const auto types = [&measuring]() -> const auto&
    {
        return measuring.Definitions().Get().objectTypes;
    };
    table.Add(Command{.id = Id(kCustomObjectCommand),
                      .text = "ids_menucustom",
                      .menu = "measure",
                      .order = 280,
                      .windows = kMeasured,
                      .enabled = [=](const Target& target) { return HasImage(target) && !types().empty(); },
                      .checked = [&](const Target& target) { return IsInUse(target, measuring, M::CustomObject); },
                      .icon = "measure-custom",
                      .fill =
                          [=, &measuring](QMenu& menu, const Target& target) {
                              for (const CustomObjectType& type : types()) {
                                  QAction* action = menu.addAction(QString(type.name).replace(u'&', u"&&"_s));
                                  action->setCheckable(true);
                                  action->setChecked(measuring.Tool().GetMeasureMode() == M::CustomObject &&
                                                     measuring.Tool().CustomType() == type.guid);
                                  QObject::connect(
                                      action, &QAction::triggered, &menu,
                                      [guid = type.guid, layer = LayerOf(target)] { layer->MeasureCustom(guid); });
                              }
                          }});
}

void AddToolBar(CommandTable& table, Measuring& measuring)
{
    const auto tool = [](MeasureMode mode) { return Id(std::ranges::find(kTools, mode, &ToolRow::mode)->number); };
    table.Add(ToolBarRow{"ids_measuretoolbar",
                         {{100, tool(M::Select)},   {200, tool(M::Point)},           {210, "measure.line"},
                          {220, "measure.line3"},   {230, "measure.parallel"},       {240, "measure.vertical"},
                          {250, "measure.angle"},   {260, "measure.curve"},          {300, "measure.rectangle"},
                          {310, "measure.polygon"}, {320, "measure.ellipse"},        {330, "measure.circle"},
                          {340, tool(M::Arc)},      {350, "measure.annulus"},        {360, "measure.twocircles"},
                          {400, "measure.extras"},  {410, Id(kCustomObjectCommand)}, {500, tool(M::Arrow)},
                          {510, tool(M::Text)},     {520, Id(kScaleBarCommand)}}});
    table.Add(StatusField{.id = kToolPromptField,
                          .windows = kMeasured,
                          .sampleText = "ids_promptselect",
                          .text =
                              [&measuring](const Target& target) {
                                  const bool isOn = HasImage(target) && target.view->Mode() == MouseMode::Measure;
                                  return isOn ? ToolPrompt(measuring, DocOf(target)) : QString();
                              },
                          .isPrompt = true});
}

// ---- What happens to objects

// In the middle of what is visible.
void InsertScaleBar(const Target& target, const MeasureSettings& settings)
{
    MeasureLayer& layer = *LayerOf(target);
    CMeasureDoc& doc = layer.Document();
    auto object = MakeMobj(doc.Scene(), M::ScaleBar);
    auto& bar = static_cast<Scalebar&>(*object);
    bar.lengthPixels = doc.Scene().IsCalibrated() ? -1 : 100;
    if (!AskLength(target.shell.Window(), settings.units, bar.lengthPixels, bar.lengthMetres)) return;
    bar.Begin(target.view->Map().ToImage(QRectF(target.view->viewport()->rect()).center()).toPoint());
    Mobj& added = doc.AddObjectToCurrentLayer(std::move(object));
    layer.Measure(M::Select); // it is to be dragged to its place
    doc.Selection().Select(&added);
}

void AddObjectCommands(CommandTable& table, const Measuring& measuring)
{
    table.Add(Command{.id = Id(kScaleBarCommand),
                      .text = "ids_menuscalebar",
                      .menu = "measure",
                      .order = 320,
                      .windows = kMeasured,
                      .run = [&](const Target& target) { InsertScaleBar(target, measuring.Settings()); },
                      .enabled = HasImage,
                      .icon = "measure-scalebar"});
    const struct {
        int number;
        const char* text;
        CMeasureDoc::Move move;
        const char* icon;
    } moves[] = {{30950, "ids_menutop", CMeasureDoc::Move::BringSelectedToTop, "object-order-front"},
                 {30951, "ids_menubottom", CMeasureDoc::Move::SendSelectedToBottom, "object-order-back"},
                 {30952, "ids_menumoveup", CMeasureDoc::Move::MoveSelectedUp, "object-order-raise"},
                 {30953, "ids_menumovedown", CMeasureDoc::Move::MoveSelectedDown, "object-order-lower"}};
    for (const auto& row : moves)
        table.Add(Command{
            .id = Id(row.number),
            .text = row.text,
            .menu = "measure.order",
            .order = 100,
            .windows = kMeasured,
            .run = [move = row.move](const Target& target) { DocOf(target).ReorderSelection(move); },
            .enabled = [](const Target& target) { return HasImage(target) && DocOf(target).CanReorderSelection(); },
            .icon = row.icon});
    table.Add(Command{.id = Id(31579),
                      .text = "ids_menucombine",
                      .menu = "measure",
                      .order = 410,
                      .windows = kMeasured,
                      .run = [](const Target& target) { DocOf(target).CombineSelection(true); },
                      .enabled = [](const Target& target) { return HasImage(target) && DocOf(target).CanCombine(); },
                      .icon = "object-group"});
    table.Add(Command{
        .id = Id(31580),
        .text = "ids_menuuncombine",
        .menu = "measure",
        .order = 420,
        .windows = kMeasured,
        .run = [](const Target& target) { DocOf(target).CombineSelection(false); },
        .enabled = [](const Target& target) { return HasImage(target) && DocOf(target).CanUncombineSelection(); },
        .icon = "object-ungroup"});
}

// ---- Layers

void OnLayerNew(const Target& target)
{
    PromptNewLayer(target.shell.Window(), DocOf(target));
}

void OnLayerCurrent(const Target& target)
{
    CLayerCurrentDlg dialog(target.shell.Window(), DocOf(target));
    if (dialog.exec() == QDialog::Accepted) DocOf(target).SetCurrentLayer(dialog.Layer());
}

void OnLayerShowHide(const Target& target)
{
    CLayerManageDlg(target.shell.Window(), DocOf(target)).exec();
}

void OnLayerRemove(const Target& target)
{
    CLayerDeleteDlg dialog(target.shell.Window(), DocOf(target));
    if (dialog.exec() == QDialog::Accepted) PromptRemoveLayer(target.shell.Window(), DocOf(target), dialog.Layer());
}

void AddLayerCommands(CommandTable& table)
{
    constexpr struct {
        int number;
        const char* text;
        void (*run)(const Target&);
        bool (*enabled)(const Target&);
    } kCommands[] = {{30505, "ids_menunewlayer", OnLayerNew, HasImage},
                     {31106, "ids_menucurrentlayer", OnLayerCurrent, HasLayers},
                     {31104, "ids_menushowlayer", OnLayerShowHide, HasLayers},
                     {31105, "ids_menuremovelayer", OnLayerRemove, HasLayers}};
    for (int order = 100; const auto& row : kCommands)
        table.Add(Command{.id = Id(row.number),
                          .text = row.text,
                          .menu = "measure.layer",
                          .order = order++,
                          .windows = kMeasured,
                          .run = row.run,
                          .enabled = row.enabled});
}

// ---- Files

FileType MsmFile()
{
    return {glossan_string("ids_measurementfile"), u"msm"_s};
}

void Import(const Target& target)
{
    QWidget* parent = target.shell.Window();
    if (HasObjects(target) && !AskYesNo(parent, glossan_string("ids_importmeasurements"))) return;
    const QString path = AskOpenPath(parent, MsmFile(), ImageFolder(target.shell));
    if (path.isEmpty()) return;
    const QByteArray bytes = ReadChosenFile(parent, path);
    ForFile(path, [&] { LayerOf(target)->Import(bytes); });
}

void ExportMsmFile(const Target& target)
{
    const QString path = AskExportPath(target.shell, MsmFile());
    if (path.isEmpty()) return;
    SaveChosenFile(target.shell.Window(), path, WriteBlob(DocOf(target)));
    DocOf(target).MarkExported();
}

void AddFileCommands(CommandTable& table)
{
    table.Add(Command{.id = Id(31587),
                      .text = "ids_menuimport",
                      .menu = "measure",
                      .order = 600,
                      .windows = kMeasured,
                      .run = Import,
                      .enabled = HasImage,
                      .icon = "document-import"});
    table.Add(Command{.id = Id(31588),
                      .text = "ids_menuexport",
                      .menu = "measure",
                      .order = 610,
                      .windows = kMeasured,
                      .run = ExportMsmFile,
                      .enabled = HasObjects,
                      .icon = "document-export"});
}

} // namespace

void RegisterMeasurePanes(CommandTable& table, Measuring& measuring)
{
    AddMenus(table);
    AddTools(table, measuring);
    AddOwnTools(table, measuring);
    AddToolBar(table, measuring);
    AddObjectCommands(table, measuring);
    AddLayerCommands(table);
    AddFileCommands(table);
    table.Add(PaneRow{CLayerPane::kId, "ids_layer", "dialog-layers", Qt::LeftDockWidgetArea, true,
                      [](Shell& shell) { return new CLayerPane(shell); }});
    table.Add(LayerRow{kMeasured, [&measuring](Shell& shell, CScopeView& view) {
                           CMeasureDoc& doc = view.AddLayer<MeasureLayer>(shell, view, measuring)->Document();
                           view.AddLayer<MeasurementCopies>(shell, view, doc, measuring.Log());
                       }});
}
