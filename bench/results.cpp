// The list of ten thousand measured objects with all its statistics: how long it needs for what it shows.
//     ninja bench_results && bin/bench_results
#include "measure/results/resultrows.h"
#include "measure/results/tableexport.h"
#include "platform/glossan/glossan.h"
#include "sourcepath.h"
#include "testservices.h"

#include <QGuiApplication>
#include <benchmark/benchmark.h>

namespace {

// Times the result list of ten thousand objects: building it, following a change of one object,
// exporting it and calculating a scripted column. The benchmarks build a Desk, which holds the
// filled document and the definitions, outside the timed loop. Rows makes a row set from it and
// Show reads the texts of the last rows. After a change, the benchmark itself has to tell the row
// set through OnDocChanged before it reads again.
constexpr int kObjects = 10000, kVisible = 40;
constexpr MeasureMode kModes[] = {MeasureMode::Line, MeasureMode::Rectangle2, MeasureMode::Polygon,
                                  MeasureMode::Circle1};

// The members at the end are initialised in the order written, before the constructor body runs:
// own needs definitions, and doc needs settings. Keep that order.
struct Desk : TestServices {
    Desk()
    {
        DefinitionSet set = definitions.Get();
        set.statistics.fill(true);
        definitions.Set(set);
        doc.SetImageRect({0, 0, 6000, 4000});
        for (int i = 0; i < kObjects; ++i)
            Draw(i);
    }
    void Draw(int i)
    {
        auto object = MakeMobj(doc.Scene(), kModes[i % 4]);
        // A grid of 100 x 100 cells of 60 x 40 fills the image rectangle: object 1234 starts at x
        // = 34 * 60 = 2040 and y = 12 * 40 = 480. The points added below stay inside the cell.
        const QPoint at(i % 100 * 60, i / 100 % 100 * 40);
        object->Begin(at);
        object->AddPoint(at + QPoint(30, 20), {});
        // Index 2 in kModes is the polygon, which gets a third point.
        if (i % 4 == 2) object->AddPoint(at + QPoint(5, 25), {});
        doc.AddObjectToCurrentLayer(std::move(object));
    }
    ResultRowSet Rows() const { return {doc, *doc.CurrentLayer(), definitions.Get(), own}; }

    CustomDefinitions definitions{services};
    CustomValues own{definitions, jobs};
    MeasureSettings settings;
    CMeasureDoc doc{settings};
};

// What a window of the list shows at its end: objects, then the statistics.
void Show(const ResultRowSet& rows)
{
    // The list needs at least kVisible rows, or the first row number would be negative; the
    // objects of a Desk see to that.
    for (int row = rows.Count() - kVisible; row < rows.Count(); ++row)
        for (int column = 0; column < int(rows.Columns().size()); ++column)
            benchmark::DoNotOptimize(rows.Text(row, column));
}

void Open(benchmark::State& state)
{
    const Desk desk;
    for (auto _ : state)
        Show(desk.Rows());
}

void DragOne(benchmark::State& state)
{
    Desk desk;
    ResultRowSet rows = desk.Rows();
    Mobj& object = *desk.doc.CurrentLayer()->GetObjects().front();
    for (int step = 0; auto _ : state) {
        // Goes forth and back by one, so the object stays near its place however many iterations
        // run.
        object.MoveBy({++step % 2 ? 1 : -1, 0});
        rows.OnDocChanged({MeasureChangeKind::Values, 0, {&object}});
        Show(rows);
    }
}

void AddOne(benchmark::State& state)
{
    Desk desk;
    ResultRowSet rows = desk.Rows();
    for (auto _ : state) {
        // The document keeps growing: the first iteration shows 10001 objects, the next 10002. The
        // new one is the last of the layer, where back() finds it.
        desk.Draw(0);
        rows.OnDocChanged({MeasureChangeKind::Added, 0, {desk.doc.CurrentLayer()->GetObjects().back().get()}});
        Show(rows);
    }
}

void ExportAsExcel(benchmark::State& state)
{
    const Desk desk;
    for (auto _ : state)
        ExportRowSetsToExcel(BuildAllResultRows(desk.doc, desk.definitions.Get(), desk.own));
}

// One more column, with a script of one line: less than a second on an idle machine.
void Calculate(benchmark::State& state)
{
    constexpr int kColumn = 17; // measured of none of these kinds
    Desk desk;
    DefinitionSet set = desk.definitions.Get();
    for (MeasureMode mode : kModes)
        set.AddCalculation({CustomValueKind::Real, {}, "function main(o) return o[1].length * 2 end", {kColumn}, mode});
    set.layout = {{{ListColumn::Index}}, {{ListColumn::Name}}, {{kColumn}}};
    desk.definitions.Set(set);
    for (auto _ : state) {
        const CustomValues values(desk.definitions, desk.jobs); // knows none yet
        Progress progress;
        const auto read = [&] { MakeCsvTable(BuildAllResultRows(desk.doc, desk.definitions.Get(), values), false); };
        // The table is read twice: this pass finds the values that are missing, RunScripts
        // calculates them, and the second pass reads with the results kept.
        const ScriptRuns missing = values.FindMissing(read);
        // Expects one script run per object; with another number, the time would be that of a
        // different amount of work.
        if (missing.size() != kObjects) return state.SkipWithError("not every object has a value to calculate");
        values.Keep(RunScripts(missing, progress));
        read();
    }
}

BENCHMARK(Open)->Unit(benchmark::kMillisecond);
BENCHMARK(DragOne)->Unit(benchmark::kMillisecond);
BENCHMARK(AddOne)->Unit(benchmark::kMillisecond);
BENCHMARK(ExportAsExcel)->Unit(benchmark::kMillisecond);
BENCHMARK(Calculate)->Unit(benchmark::kMillisecond)->UseRealTime();

} // namespace

int main(int argc, char** argv)
{
    QGuiApplication application(argc, argv);
    glossan_init(SourcePath("lang"), QStringLiteral("en"));
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
