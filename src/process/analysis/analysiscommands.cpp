#include "process/analysis/register.h"

#include "image/convert.h"
#include "image/dib.h"
#include "process/analysis/3ddlg.h"
#include "process/analysis/hisdlg.h"
#include "process/analysis/histogrampane.h"
#include "process/analysis/profiledlg.h"
#include "process/imagemenu.h"
#include "view/scopeview.h"
#include "view/shell.h"

namespace {

bool HasImage(const Target& target)
{
    return target.view->HasImage();
}

void OnHistogram(const Target& target)
{
    RunHistogramDialog(target.view->Source().Copy(), target.shell.Window());
}

void OnSurfacePlot(const Target& target)
{
    const PackedDib image = target.view->Source().Copy();
    if (image.BitCount() != 24 && DibIsColor(image)) throw Failure("ids_3ddepth");
    C3DDlg(ExpandDibTo24(image), target.shell.GetServices().profile, target.shell.Window()).exec();
}

} // namespace

void RegisterAnalysis(CommandTable& table, LiveCamera& camera)
{
    constexpr const char* kMenu = "image.analyze";
    AddImageCommands(table,
                     {{30954, "ids_imagehistogram", kMenu, 100, OnHistogram, "office-chart-area", nullptr, HasImage},
                      {30915, "ids_surfaceplot", kMenu, 120, OnSurfacePlot, "draw-cuboid", nullptr, HasImage}});
    table.Add(Command{.id = {CommandOwner::View, 30916},
                      .text = "ids_lineprofile",
                      .menu = kMenu,
                      .order = 110,
                      .windows = WindowKinds::Views(),
                      .run = [](const Target& target) { ShowProfileDialog(target.shell, target.view); },
                      .icon = "office-chart-line",
                      .editions = Editions::Microscope}); // its line is a measurement
    table.Add(PaneRow{.id = CHistogramPane::kId,
                      .title = "ids_histogram",
                      .icon = "view-object-histogram-linear",
                      .area = Qt::BottomDockWidgetArea,
                      .shownAtFirst = false,
                      .create = [&camera](Shell& shell) { return new CHistogramPane(shell, camera); },
                      .windows = {WindowKind::Image, WindowKind::Ser, WindowKind::Live, WindowKind::Playback,
                                  WindowKind::Edf, WindowKind::Compare}});
}
