#include "capture/live/correctionstore.h"

#include "base/files.h"
#include "base/paths.h"
#include "capture/livefixture.h"
#include "image/pixels.h"
#include "platform/sarnix/corrector.h"
#include "smalldisk.h"
#include "waituntil.h"

#include <QDir>

using enum Correction;
using namespace Qt::StringLiterals;

namespace {

struct CorrectedCamera : PluggedCamera, CameraPart, Corrector {
    CorrectedCamera() : Corrector(model) {}
    std::vector<CameraPart*> Parts() override { return {this}; }
    void Measure(Correction correction, int level)
    {
        PackedDib frame(64, 64, 16);
        std::fill_n(reinterpret_cast<uint16_t*>(frame.EditBits()), 64 * 64, uint16_t(level));
        Capture(correction, 1);
        Collect(Capturing(), frame, {PictureToSensor({64, 64}, {64, 64}, {}, 1, {})});
        Enable(correction, true);
    }
    int Level(Correction correction) // 0: there is none
    {
        const Reference reference = Export(correction);
        return reference ? ReadRows<uint16_t>(reference->samples)[0][0] : 0;
    }
};

struct CorrectionStoreTest : testing::Test {
    QFileInfoList Files() const
    {
        return QDir(paths.GetUserDataFilePath() + u"/corrections"_s).entryInfoList(QDir::Files, QDir::Name);
    }

    FakeShell shell;
    const ProgramPaths& paths = shell.GetServices().paths;
};

} // namespace

TEST_F(CorrectionStoreTest, BringsTheDataBackButSwitchesOldOneOff)
{
    const auto store = std::make_unique<CorrectionStore>(paths);
    CorrectedCamera camera;
    EXPECT_FALSE(store->Note(u"a"_s, camera));
    camera.Measure(DarkField, 100);
    camera.Measure(FlatField, 200);
    EXPECT_TRUE(store->Note(u"a"_s, camera));
    camera.Measure(DarkField, 300);
    camera.Enable(FlatField, false);
    store->Note(u"a"_s, camera);
    store->Write();
    EXPECT_FALSE(store->Note(u"a"_s, camera)) << "nothing is new";

    const auto reopened = [&](CorrectionStore& from, const QString& id) {
        CorrectedCamera next;
        from.Restore(id, next);
        const auto on = [&](Correction correction) { return next.State(correction).enabled; };
        return std::tuple(next.Level(DarkField), on(DarkField), next.Level(FlatField), on(FlatField));
    };
    CorrectionStore afterStart(paths);
    EXPECT_EQ(reopened(*store, u"a"_s), std::tuple(300, true, ReferenceFrame::kUnitGain, false));
    EXPECT_EQ(reopened(afterStart, u"a"_s), std::tuple(300, false, ReferenceFrame::kUnitGain, false));
    EXPECT_EQ(reopened(afterStart, u"b"_s), std::tuple(0, false, 0, false)) << "of another camera";

    for (const QFileInfo& file : Files())
        ReplaceFile(file.filePath(), "damaged");
    EXPECT_EQ(std::get<0>(reopened(afterStart, u"a"_s)), 0);
    EXPECT_EQ(shell.failures, QStringList(2, u"ids_errordata"_s));
    EXPECT_TRUE(Files().isEmpty()) << "each start would tell of them";
}

TEST_F(CorrectionStoreTest, TheOldestGoWhenTheyTakeTooMuchRoom)
{
    constexpr int64_t kRoomForTwo = 20'000; // of 8 KB each
    CorrectionStore store(paths, kRoomForTwo);
    CorrectedCamera camera;
    QStringList names;
    for (const QString& id : {u"a"_s, u"b"_s, u"c"_s}) {
        camera.Measure(DarkField, 100);
        store.Note(id, camera);
        store.Write();
        for (const QFileInfo& file : Files()) {
            if (names.contains(file.fileName())) continue;
            names << file.fileName();
            QFile written(file.filePath());
            ASSERT_TRUE(written.open(QIODevice::ReadWrite));
            written.setFileTime(QDateTime::currentDateTime().addDays(names.size() - 10), QFile::FileModificationTime);
        }
    }
    EXPECT_EQ(names.size(), 3);
    EXPECT_EQ(Files().size(), 2);
    EXPECT_FALSE(QFile::exists(Files().front().dir().filePath(names.front())));
}

TEST_F(CorrectionStoreTest, AFullDiskIsToldOnceAndTriedAgain)
{
    QStringList told;
    SetFailureReporter([&](const Failure& failure) {
        EXPECT_FALSE(failure.Detail().isEmpty());
        told << glossan_string(failure.Key(), failure.Arguments());
    });
    CorrectionStore store(paths);
    std::optional<CorrectedCamera> camera(std::in_place);
    camera->Measure(DarkField, 100);
    store.Note(u"a"_s, *camera);
    store.Write();
    camera->Measure(DarkField, 200);
    store.Note(u"a"_s, *camera);
    camera.reset();
    {
        const SmallDisk full(0);
        store.Write();
        store.Write();
    }
    ASSERT_EQ(told.size(), 1);
    for (const QString& part :
         {u"Dark Field Correction"_s, u"Plugged"_s, paths.GetUserDataFilePath() + u"/corrections"_s})
        EXPECT_TRUE(told[0].contains(part)) << qPrintable(told[0]);
    EXPECT_TRUE(Files().isEmpty()) << "the old data would come back";

    store.Write();
    CorrectedCamera next;
    CorrectionStore(paths).Restore(u"a"_s, next);
    EXPECT_EQ(next.Level(DarkField), 200);
}

// Where the folder is to be stands a file, until the row's event comes.
TEST(CorrectionsOfTheLiveCamera, AreWrittenLaterWhenTheyCouldNotBeAtOnce)
{
    const auto measure = [](LiveFixture& program, Correction correction) {
        auto& camera = static_cast<CorrectedCamera&>(*program.cameras[u"a"_s]);
        camera.Measure(correction, 100);
        camera.Send(CameraEvent{CameraEvent::CorrectionChanged});
    };
    const struct {
        const char* what;
        std::function<void(LiveFixture&)> event;
        int files;
    } rows[] = {
        {"other data", [&](LiveFixture& program) { measure(program, FlatField); }, 2},
        {"the camera is closed", [](LiveFixture& program) { program.live->Close(); }, 1},
        {"the program ends", [](LiveFixture& program) { program.live.reset(); }, 1},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.what);
        LiveFixture program;
        program.cameras[u"a"_s] = std::make_shared<CorrectedCamera>();
        program.Open();
        const QString folder = program.shell.GetServices().paths.GetUserDataFilePath() + u"/corrections"_s;
        ASSERT_TRUE(ReserveFile(folder));
        std::atomic<bool> isTold = false;
        SetFailureReporter([&](const Failure&) { isTold = true; });
        measure(program, DarkField);
        EXPECT_TRUE(WaitUntil([&] { return isTold.load(); }));
        QFile::remove(folder);
        row.event(program);
        const auto count = [&] { return QDir(folder).entryList(QDir::Files).size(); };
        EXPECT_TRUE(WaitUntil([&] { return count() == row.files; })) << count();
    }
}
