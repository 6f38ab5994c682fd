#include "modal.h"
#include "silentdrive.h"
#include "view/commands.h"
#include "view/fakeshell.h"
#include "view/frames/register.h"
#include "widgets/progressdlg.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

TEST(OutputFolders, AreOpenedOnceTheirDriveAnswers)
{
    FakeShell shell;
    CommandTable table(false);
    RegisterSaveCommands(table);
    const QString folder = shell.Folder() + u"/images"_s;
    for (const char* section : {"QuickSave", "Record"})
        shell.GetServices().profile.WriteProfileString(QLatin1String(section), u"Path"_s, folder);
    const SilentDrive silent(folder);
    for (const int number : {30501, 30502}) {
        SCOPED_TRACE(number);
        bool isCancelled = false;
        const WithDialogs<CProgressDlg> cancel([&](CProgressDlg& dialog) {
            if (!std::exchange(isCancelled, true)) dialog.reject();
        });
        ::Run(*table.Find({CommandOwner::MainFrame, number}), {shell, nullptr});
        EXPECT_TRUE(isCancelled);
        EXPECT_FALSE(silent.HasFrozenWindow());
    }
}
