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

constexpr int kObjects = 10000, kVisible = 40;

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
        constexpr MeasureMode kModes[] = {MeasureMode::Line, MeasureMode::Rectangle2, MeasureMode::Polygon,
                                          MeasureMode::Circle1};
        auto object = MakeMobj(doc.Scene(), kModes[i % 4]);
        const QPoint at(i % 100 * 60, i / 100 % 100 * 40);
        object->Begin(at);
        object->AddPoint(at + QPoint(30, 20), {});
        if (i % 4 == 2) object->AddPoint(at + QPoint(5, 25), {});
        doc.AddObjectToCurrentLayer(std::move(object));
    }
    ResultRowSet Rows() const { return {doc, *doc.CurrentLayer(), definitions.Get(), own}; }

    CustomDefinitions definitions{services};
    CustomValues own{definitions};
    MeasureSettings settings;
    CMeasureDoc doc{settings};
};

// What a window of the list shows at its end: objects, then the statistics.
void Show(const ResultRowSet& rows)
{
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

BENCHMARK(Open)->Unit(benchmark::kMillisecond);
BENCHMARK(DragOne)->Unit(benchmark::kMillisecond);
BENCHMARK(AddOne)->Unit(benchmark::kMillisecond);
BENCHMARK(ExportAsExcel)->Unit(benchmark::kMillisecond);

} // namespace

int main(int argc, char** argv)
{
    QGuiApplication application(argc, argv);
    glossan_init(SourcePath("lang"), QStringLiteral("en"));
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
