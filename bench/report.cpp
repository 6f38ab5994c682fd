// Fills a report template with images and five measured objects for each, and says how long that took. The tables have
// four columns: number, name, area and length.
//     ninja bench_report && QT_QPA_PLATFORM=offscreen bin/bench_report TEMPLATE OUT IMAGE...
#include "base/files.h"
#include "files/formats/imagefile.h"
#include "files/reports/reportimages.h"
#include "measure/panes/measurelayer.h"
#include "view/fakeshell.h"
#include "view/scopeview.h"
#include "widgets/messages.h"

#include <QApplication>
#include <QElapsedTimer>
#include <cstdio>

namespace {

// Opens the given images in windows of a fake shell, measures five objects in each and times the
// making of the report. main sets up the shell, the units and the measuring. WriteReport loads and
// measures first and starts the clock after that, so the time covers collecting the data, filling
// the template and writing the file.
void MeasureFiveObjects(CMeasureDoc& doc, QSize size)
{
    using enum MeasureMode;
    const int step = size.width() / 6;
    for (int i = 0; MeasureMode mode : {Line, Rectangle2, Circle1, Line, Rectangle2}) {
        auto object = MakeMobj(doc.Scene(), mode);
        // Positions spread over the image and widths that grow with i: for an image 6000 wide,
        // step is 1000, x runs from 500 to 4500 and the width from 500 to 750, so the objects stay
        // inside.
        const QPoint at(step / 2 + i * step, size.height() * (i + 1) / 7);
        object->Begin(at);
        object->AddPoint(at + QPoint(step / 2 + i * step / 16, size.height() / 12), {});
        doc.AddObjectToCurrentLayer(std::move(object));
        ++i;
    }
}

void ShowFourColumns(Measuring& measuring)
{
    constexpr int kArea = 4, kLength = 5;
    DefinitionSet definitions = measuring.Definitions().Get();
    for (ListColumnSetting& each : definitions.layout)
        each.visible =
            each.column.number <= ListColumn::Name || each.column.number == kArea || each.column.number == kLength;
    measuring.Definitions().Set(definitions);
}

void WriteReport(FakeShell& shell, Measuring& measuring, const QStringList& arguments)
{
    // Makes a pixel 0.5 micrometres wide, so 500 pixels measure 250 micrometres.
    constexpr double kPixelsPerMetre = 2e6;
    ShowFourColumns(measuring);
    QList<ChosenImage> images;
    // Skips the program name, the template and the output file; without further arguments the list
    // of images stays empty.
    for (const QString& path : arguments.mid(3)) {
        CScopeView& view = *shell.OpenImageWindow({.image = OpenImageForDisplay(path).image, .scale = kPixelsPerMetre});
        MeasureFiveObjects(view.AddLayer<MeasureLayer>(shell, view, measuring)->Document(), view.Source().Size());
        images.push_back(ChosenImage::OfView(view));
    }
    QElapsedTimer timer;
    timer.start();
    Progress progress;
    const ReportData data = CollectReportData(shell, measuring, images, CountReportImages(arguments[1]));
    ReplaceFile(arguments[2], FillReport(arguments[1], data, progress));
    std::printf("%s: %lld ms\n", qPrintable(arguments[2]), timer.elapsed());
}

} // namespace

int main(int argc, char** argv)
{
    const QApplication application(argc, argv);
    // Qt has already taken out its own options, such as -platform, so these are the program name,
    // the template and the output at least.
    if (QApplication::arguments().size() < 3) {
        std::fputs("usage: bench_report TEMPLATE OUT IMAGE...\n", stderr);
        return 2;
    }
    FakeShell shell;
    SetFailureReporter([](const Failure& failure) { std::fprintf(stderr, "%s\n", qPrintable(FailureText(failure))); });
    shell.GetServices().profile.Set(CExportOptionsDlg::kShowDlg, false);
    Calibration calibration(shell.GetServices());
    UnitTable units;
    const auto micrometre = std::ranges::find(units.units, 1e6, &LengthUnit::factor);
    // The current unit is an index into the table, which has to hold a unit with a factor of
    // exactly 1e6.
    units.currentUnit = int(micrometre - units.units.begin());
    calibration.SetUnits(units);
    Measuring measuring(shell.GetServices(), calibration);
    const bool written = Guarded([&] { WriteReport(shell, measuring, QApplication::arguments()); });
    // Layers in the windows were created with measuring, which is destroyed before shell because
    // locals go in reverse order. The windows have to go while it still lives.
    shell.DeleteWindows();
    return written ? 0 : 1;
}
