/*
 * Runs file work behind a progress dialog, once with work that blocks until the test releases it
 * and once with real files in a temporary folder.
 */
#include "widgets/chosenfile.h"

#include "base/failure.h"
#include "modal.h"
#include "testprogram.h"
#include "waituntil.h"
#include "widgets/progressdlg.h"

#include <QTemporaryDir>
#include <QTimer>
#include <future>

using namespace Qt::StringLiterals;

TEST(ChosenFile, ADriveThatDoesNotAnswerFreezesNoWindow)
{
    std::promise<void> drive;
    int painted = 0;
    QTimer video;
    video.callOnTimeout([&] { ++painted; });
    video.start(10);
    const WithDialogs<CProgressDlg> user([&](CProgressDlg& dialog) {
        if (painted > 10) dialog.reject(); // a frozen window would never get there
    });
    // The work holds its own share of the future, since it is still waiting after WorkOnFile has
    // thrown.
    const auto work = [answer = drive.get_future().share()] { answer.wait(); };
    EXPECT_THROW(WorkOnFile(nullptr, u"drive/a.csv"_s, work), Cancelled);
    drive.set_value();
    EXPECT_TRUE(WaitUntil([] { return !IsWorkLeft(); }));
}

TEST(ChosenFile, IsWrittenAndReadOrTheReasonIsSaid)
{
    const QTemporaryDir folder;
    // The folder "none" is not created, so writing and reading there both fail, each with its own
    // key.
    const QString path = folder.filePath(u"a.csv"_s), lost = folder.filePath(u"none/a.csv"_s);
    SaveChosenFile(nullptr, path, "1;2");
    EXPECT_EQ(ReadChosenFile(nullptr, path), "1;2");
    EXPECT_EQ(FailureKeyOf([&] { SaveChosenFile(nullptr, lost, "1;2"); }), "ids_savefilefail2");
    EXPECT_EQ(FailureKeyOf([&] { ReadChosenFile(nullptr, lost); }), "ids_erropenfile");
}
