// The audit log: what a row costs the thread that captures, and a log of a million rows.
//     ninja bench_auditlog && bin/bench_auditlog
#include "base/audit.h"
#include "platform/glossan/glossan.h"
#include "sourcepath.h"
#include "users/accounts.h"
#include "users/backup.h"
#include "users/userdb.h"

#include <QCoreApplication>
#include <QTemporaryDir>
#include <benchmark/benchmark.h>

using namespace Qt::StringLiterals;

namespace {

// Each Desk makes a user database in a temporary folder, logs in and fills the log with the same
// WriteFileAuditLog that the timed loops call. The Flush calls on the accounts' queue decide what
// a time contains: the single-row benchmark leaves them out, the one with three threads ends each
// round with one. The benchmarks of the long log share one Desk and one LogPages, made in main,
// and are registered there at run time because they need both objects.
constexpr qint64 kRows = 1000000, kVisible = 40;
const QString kImage = u"/home/someone/Pictures/series/2026-05-29-14-33-25-0001.tif"_s;

struct Desk {
    // The loop starts at 1, so Desk(1) writes no file rows and Desk(kRows) writes 999,999. The
    // login needs the administrator created just before it, with the same password.
    explicit Desk(qint64 rows)
    {
        accounts.CreateAdministrator(u"x"_s, {});
        accounts.Login(u"admin"_s, u"x"_s);
        for (qint64 i = 1; i < rows; ++i)
            WriteFileAuditLog("ids_snap", kImage);
        // Waits here, so that rows still queued from the filling don't run into the first timed
        // loop.
        accounts.Queue().Flush();
    }
    // The order of the members matters: the file lies in the folder and the accounts use the file.
    // Destruction goes the other way, so the database is closed before the folder is deleted.
    QTemporaryDir folder;
    SqliteFile file{folder.filePath(u"users.db"_s)};
    Accounts accounts{file, {}};
    Progress progress;
};

void OneRowForItsCaller(benchmark::State& state)
{
    Desk desk(1);
    for (auto _ : state)
        WriteFileAuditLog("ids_snap", kImage);
}
BENCHMARK(OneRowForItsCaller)->Iterations(100000)->Unit(benchmark::kMicrosecond);

void TenThousandRowsOfThreeThreads(benchmark::State& state)
{
    Desk desk(1);
    for (auto _ : state) {
        std::vector<std::jthread> threads;
        for (int thread = 0; thread < 3; ++thread)
            threads.emplace_back([] {
                // Three threads of 3,334 rows make 10,002.
                for (int i = 0; i < 3334; ++i)
                    WriteFileAuditLog("ids_snap", kImage);
            });
        // Destroying a jthread joins it, so all rows have been handed over before Flush waits for
        // them.
        threads.clear();
        desk.accounts.Queue().Flush();
    }
}
BENCHMARK(TenThousandRowsOfThreeThreads)->Iterations(10)->Unit(benchmark::kMillisecond);

void RegisterLongLog(Desk& desk, LogPages& pages)
{
    const auto add = [](const char* name, int iterations, std::function<void()> work) {
        benchmark::RegisterBenchmark(name,
                                     [work](benchmark::State& state) {
                                         for (auto _ : state)
                                             work();
                                     })
            ->Iterations(iterations)
            ->Unit(benchmark::kMillisecond);
    };
    // Captured by value below, because this local is gone when the benchmarks run; desk and pages
    // are captured by reference and must outlive the run.
    const QString backup = desk.folder.filePath(u"users.bak"_s);
    pages.Recount();
    add("Million/Count", 5, [&] { pages.Recount(); });
    // Begins at row 999,960, so the page holds the last 40 of the million.
    add("Million/LastPage", 100, [&] { pages.Rows(kRows - kVisible, kVisible); });
    add("Million/LastPageByOffset", 5, [&] { // for comparison
        desk.accounts.Db().Execute("SELECT * FROM Log ORDER BY Id DESC LIMIT ? OFFSET ?;",
                                   {kVisible, kRows - kVisible});
    });
    add("Million/Export", 1, [&] { ExportLogCsv(desk.file, desk.folder.filePath(u"log.csv"_s), desk.progress); });
    add("Million/Backup", 1, [&, backup] { BackupUserDb(desk.file, backup, desk.progress); });
    // Reads the file that Million/Backup writes, so it has to be registered after it.
    add("Million/Restore", 1, [&, backup] { RestoreUserDb(desk.file, backup, u"admin"_s, desk.progress); });
}

} // namespace

int main(int argc, char** argv)
{
    const QCoreApplication application(argc, argv);
    glossan_init(SourcePath("lang"), u"en"_s);
    benchmark::Initialize(&argc, argv);
    Desk desk(kRows);
    LogPages pages(desk.accounts.Db());
    RegisterLongLog(desk, pages);
    benchmark::RunSpecifiedBenchmarks();
}
