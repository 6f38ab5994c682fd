// Ten thousand objects on one image: how long the window needs for what happens while the mouse moves.
//     ninja bench_measurements && bin/bench_measurements
#include "measure/document/blob.h"
#include "measure/document/tool.h"
#include "measure/objects/labels.h"
#include "measure/objects/shapepainter.h"
#include "platform/glossan/glossan.h"
#include "sourcepath.h"

#include <QGuiApplication>
#include <benchmark/benchmark.h>

namespace {

// Each benchmark builds its own Desk, a document with a grid of small objects of four kinds, and
// repeats one action of the window on it: drawing, hovering, dragging, selecting, pasting or
// saving. The tools get a Host that shows nothing, so the times contain only the work of the
// document and its tools. Selections and groups are made before the timed loops where they aren't
// the thing measured.
constexpr int kObjects = 10000, kInRow = 100;
constexpr QSize kImage(6000, 4000);

// Answers the tools without a window: questions get a yes at once, so no dialog can stop a loop,
// and repaints cost nothing.
struct Host : MeasureHost {
    void Repaint() override {}
    void Beep() override {}
    bool Ask(const char*) override { return true; }
    QCursor DrawingCursor() override { return {}; }
    void Edit(Mobj&) override {}
};

struct Desk {
    Desk()
    {
        doc.SetImageRect({{}, kImage});
        doc.SetView(1, LabelFont(settings, 96 / 72.0));
        // Taken in turn, so there are 2,500 objects of each kind.
        constexpr MeasureMode kModes[] = {MeasureMode::Line, MeasureMode::Rectangle2, MeasureMode::Polygon,
                                          MeasureMode::Ellipse2};
        for (int i = 0; i < kObjects; ++i) {
            auto object = MakeMobj(doc.Scene(), kModes[i % 4]);
            // Columns are 60 pixels apart and rows 40: object 250 is in column 50 of row 2, at
            // (3000, 80). The last begins at (5940, 3960), so all fit in the image.
            const QPoint at(i % kInRow * 60, i / kInRow * 40);
            object->Begin(at);
            object->AddPoint(at + QPoint(30, 20), {});
            // Index 2 is the polygon, which gets a third point to become a triangle; the others
            // are complete with two.
            if (i % 4 == 2) object->AddPoint(at + QPoint(5, 25), {});
            doc.AddObjectToCurrentLayer(std::move(object));
        }
    }
    // Declared before the document, which is constructed with it.
    MeasureSettings settings;
    CMeasureDoc doc{settings};
    Host host;
};

// Percent of the true size, in a large window: the lower, the more objects it shows.
void Draw(benchmark::State& state)
{
    Desk desk;
    const double zoom = double(state.range(0)) / 100;
    desk.doc.SetView(zoom, desk.doc.LabelFont());
    if (state.range(1)) desk.doc.Selection().SelectAll();
    QImage canvas(1920, 1080, QImage::Format_RGB32);
    QPainter painter(&canvas);
    painter.setFont(desk.doc.LabelFont());
    for (auto _ : state) {
        ShapePainter shapes(painter, zoom, {}, false);
        // The visible part in image pixels: 6400 x 3600 at 30 percent, but only 480 x 270 at 400
        // percent, which holds parts of 8 columns and 7 rows.
        desk.doc.Draw(shapes, QRectF({}, QSizeF(canvas.size()) / zoom));
    }
}

void Hover(benchmark::State& state)
{
    Desk desk;
    if (state.range(0)) desk.doc.Selection().SelectAll();
    const auto tool = MakeTool(MeasureMode::Select, desk.doc, desk.host);
    // At y = 55 the pointer runs along row 1, which covers 40 to 60, and crosses objects and gaps
    // in turn, so both hits and misses are measured.
    for (int step = 0; auto _ : state)
        benchmark::DoNotOptimize(tool->Cursor(ToolMouse{{++step % 5000 * 1.0, 55}, {}}));
}

void Drag(benchmark::State& state)
{
    Desk desk;
    const auto tool = MakeTool(MeasureMode::Select, desk.doc, desk.host);
    if (state.range(0)) desk.doc.Selection().SelectAll();
    // (15, 10) is the middle of the first object, a line from (0, 0) to (30, 20), so the press
    // lands on it.
    tool->OnLButtonDown(ToolMouse{{15.0, 10}, {}});
    for (int step = 0; auto _ : state)
        tool->OnMouseMove(ToolMouse{{15.0 + ++step % 50, 10}, {}}, true);
    // The button goes up only after the loop, so the whole benchmark is one long drag.
    tool->OnLButtonUp(ToolMouse{{15.0, 10}, {}});
}

void SelectInBand(benchmark::State& state)
{
    Desk desk;
    // Joins neighbours in pairs to 5,000 groups. With the argument 0 the condition is false at
    // once, and the objects stay single.
    for (int i = 0; state.range(0) && i + 1 < kObjects; i += 2) {
        const auto& objects = desk.doc.CurrentLayer()->GetObjects();
        desk.doc.Selection().Select(objects[size_t(i)].get());
        desk.doc.Selection().Select(objects[size_t(i) + 1].get(), true);
        desk.doc.CombineSelection(true);
    }
    for (auto _ : state) {
        // Each pass begins with nothing selected; otherwise later ones would select what is
        // selected already.
        desk.doc.Selection().Clear();
        desk.doc.Selection().SelectInRect(QRectF({}, kImage), CMeasureSelection::Scope::Group);
    }
}

// Every second one goes and comes back.
void DeleteAndPaste(benchmark::State& state)
{
    Desk desk;
    for (auto _ : state) {
        // Rows 0 to 49 lie in this rectangle, the last of them ending at y = 1985.
        desk.doc.Selection().SelectInRect({0, 0, 6000, 2000}, CMeasureSelection::Scope::Group);
        const QByteArray copy = CopyToClipboard(desk.doc);
        // The list is a copy of its own, so deleting can't change it while it is being gone
        // through.
        desk.doc.DeleteObjects(std::vector(desk.doc.Selected()));
        // Puts back what was deleted, so the next pass again begins with ten thousand objects.
        PasteFromClipboard(desk.doc, copy);
    }
}

void SaveAndLoad(benchmark::State& state)
{
    Desk desk;
    for (auto _ : state)
        ParseBlob(desk.doc, WriteBlob(desk.doc));
}

BENCHMARK(Draw)
    ->ArgNames({"percent", "selected"})
    ->ArgsProduct({{30, 100, 400}, {0, 1}})
    ->Unit(benchmark::kMillisecond);
BENCHMARK(Hover)->ArgName("selected")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);
BENCHMARK(Drag)->ArgName("selected")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);
BENCHMARK(SelectInBand)->ArgName("groups")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);
BENCHMARK(DeleteAndPaste)->Unit(benchmark::kMillisecond);
BENCHMARK(SaveAndLoad)->Unit(benchmark::kMillisecond);

} // namespace

int main(int argc, char** argv)
{
    // Must exist before a Desk is made, since fonts and cursors need it.
    QGuiApplication application(argc, argv);
    glossan_init(SourcePath("lang"), QStringLiteral("en"));
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
