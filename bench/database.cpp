// The image database on both servers: a page of 100,000 records, and a file of 100 MB there and back.
//     tools/db-servers start && ninja bench_database && bin/bench_database; tools/db-servers stop
#include "database/core/query.h"
#include "database/testdb.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QRandomGenerator>
#include <benchmark/benchmark.h>

using namespace Qt::StringLiterals;

namespace {

// A table is created and filled on the first use of each server and kept for the whole run, so
// later benchmarks don't pay for it. QueryAndPage searches and reads the last page in each
// iteration, while TurnPage searches once before its loop; the difference between them is the cost
// of the search. StoreAndRead100MB replaces a record of the shared table and is therefore
// registered last.
constexpr int kRecords = 100000, kRowsPerPage = 40;

// The benchmark's first argument is the server's family. The label is set before the early return,
// because each benchmark has a state of its own and needs it even when the table exists.
CDb& FilledDb(benchmark::State& state)
{
    static std::map<DbmsFamily, std::shared_ptr<CDb>> databases;
    const auto family = DbmsFamily(state.range(0));
    state.SetLabel(family == FamilyMySql ? "MariaDB" : "PostgreSQL");
    // A reference into the map: the first use of a family inserts a null pointer here, and the
    // assignment below fills that same entry.
    std::shared_ptr<CDb>& db = databases[family];
    if (db) return *db;
    db = CreateDb(TestDb(family).Settings(), ColumnsOfEveryKind());
    // Both sources give a column named seq with 1 to 100,000, so one SELECT serves both servers.
    const QString numbers = family == FamilyMySql ? u"seq_1_to_%1"_s : u"generate_series(1, %1) AS seq"_s;
    // One statement makes all rows on the server, without sending them. It names no columns, so
    // the values must stay in the order of the table's columns. seq % 1000 gives each of its
    // values to 100 rows.
    db->Connection().Execute({u"INSERT INTO TBMAINZY SELECT seq, NOW(), MD5(CONCAT(seq)), CONCAT('Cell ', "
                              "MD5(CONCAT(seq))), seq % 1000, seq, seq, SIN(seq), seq, '', NOW(), NOW(), TRUE FROM "_s +
                              numbers.arg(kRecords)});
    return *db;
}

// Pages count from 0: 100,000 records at 40 a page are 2,500 pages, and the last is 2,499. The
// counter i goes through the values in step with the columns, so both must have the same order.
void ShowLastPage(CDb& db, const DbResult& result)
{
    const ColumnList columns = db.Columns();
    for (const DbRecord& record : DbReadRecords(db, result.PageIds(result.PageCount(kRowsPerPage) - 1, kRowsPerPage)))
        for (int i = 0; const ColumnConfig& column : columns)
            benchmark::DoNotOptimize(GetDbCellText(column, record.values[i++], {}));
}

// The range of dates is wide enough to take in the rows stamped with NOW(), and an empty find text
// is the default.
DbQuery QueryOfAll(const char* orderBy = "", const char* find = "")
{
    return {QDate(2000, 1, 1).startOfDay(), QDate(2200, 1, 1).startOfDay(), u"Note"_s, QLatin1String(find), false,
            QLatin1String(orderBy)};
}

void QueryAndPage(benchmark::State& state, const DbQuery& query)
{
    CDb& db = FilledDb(state);
    for (auto _ : state) {
        const DbResult result = DbFindRecords(db, query);
        ShowLastPage(db, result);
        state.counters["found"] = result.FoundCount();
    }
}

void TurnPage(benchmark::State& state)
{
    CDb& db = FilledDb(state);
    const DbResult result = DbFindRecords(db, QueryOfAll());
    for (auto _ : state)
        ShowLastPage(db, result);
}

void StoreAndRead100MB(benchmark::State& state)
{
    CDb& db = FilledDb(state);
    QByteArray bytes(100 << 20, 0);
    // The fixed seed gives the same bytes in each run. 100 << 20 is 104,857,600 bytes, which
    // divides by 4 without a rest, so the numbers fill the whole array.
    QRandomGenerator(1).fillRange(reinterpret_cast<quint32*>(bytes.data()), bytes.size() / 4);
    // The filling gave its numbers itself, which doesn't advance PostgreSQL's sequence; without
    // this the insert would collide with record 1.
    db.Connection().Execute({u"DELETE FROM TBMAINZY WHERE CID = 1"_s}); // the number that PostgreSQL gives next
    for (auto _ : state) {
        QElapsedTimer timer;
        timer.start();
        const QString id =
            DbInsertRecord(db, db.Columns(), std::vector<DbCellValue>(std::size(kColumnKinds)), {{bytes}}).front();
        // restart() returns the milliseconds so far and begins again at zero, so the reading is
        // timed apart from the storing.
        state.counters["store_ms"] = timer.restart();
        if (DbReadBlob(db, id).data != bytes) state.SkipWithError("other bytes came back");
        state.counters["read_ms"] = timer.elapsed();
    }
}

void OnBothServers(benchmark::internal::Benchmark* benchmark)
{
    // Real time, because the servers work in processes of their own, whose processor time isn't
    // counted here.
    benchmark->Arg(FamilyPostgreSql)->Arg(FamilyMySql)->UseRealTime()->Unit(benchmark::kMillisecond);
}

BENCHMARK_CAPTURE(QueryAndPage, all, QueryOfAll())->Apply(OnBothServers);
BENCHMARK_CAPTURE(QueryAndPage, byNumber, QueryOfAll("Weight"))->Apply(OnBothServers);
BENCHMARK_CAPTURE(QueryAndPage, byText, QueryOfAll("Note"))->Apply(OnBothServers);
BENCHMARK_CAPTURE(QueryAndPage, findText, QueryOfAll("", "*ab*"))->Apply(OnBothServers);
BENCHMARK(TurnPage)->Apply(OnBothServers);
// One iteration: only record 1 was freed, and PostgreSQL would give the next insert the number 2,
// which is taken.
BENCHMARK(StoreAndRead100MB)->Apply(OnBothServers)->Iterations(1);

} // namespace

int main(int argc, char** argv)
{
    QCoreApplication application(argc, argv);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
