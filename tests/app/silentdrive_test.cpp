/*
 * Checks that the window's thread isn't held up by a drive that has stopped answering. The file
 * calls defined here take the place of the C library's in the whole test program: on a path with
 * the silent name, they block any other thread until the drive answers, but just note it when the
 * main thread asks. Each test makes the drive silent, cancels the progress dialog that appears,
 * and then expects that note to be absent.
 */
#include "../view/fakeshell.h"
#include "modal.h"
#include "testprogram.h"
#include "view/commands.h"
#include "view/frames/register.h"
#include "widgets/dialogplace.h"
#include "widgets/dialogs.h"
#include "widgets/progressdlg.h"

#include <QDialogButtonBox>
#include <QPushButton>
#include <QTemporaryDir>
#include <QTest>
#include <atomic>
#include <cstring>
#include <fcntl.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

using namespace Qt::StringLiterals;

namespace {
constexpr const char* kSilent = "/silent.csv"; // a file or folder on a drive that doesn't answer
std::atomic<bool> isSilent = false;            // as long as this is so
std::atomic<bool> isFrozen = false;            // the window's thread has asked it

// On Linux the two ids are equal in the main thread alone. Other threads sleep until isSilent is
// false and they are notified, so both steps are needed, in that order. isFrozen isn't reset, so
// one freeze also fails the checks that follow.
void AskDrive(const char* path)
{
    if (!isSilent || !std::strstr(path, kSilent)) return;
    if (gettid() != getpid()) return isSilent.wait(true);
    isFrozen = true; // but goes on, or the test would never end
}
} // namespace

// A function of this name in the program itself is found before the library's, so Qt's calls come
// here too. It makes the system call directly, since calling statx by name would call itself.
extern "C" int statx(int folder, const char* path, int flags, unsigned mask, struct statx* result) noexcept
{
    AskDrive(path);
    return int(syscall(SYS_statx, folder, path, flags, mask, result));
}

extern "C" int mkdir(const char* path, mode_t mode) noexcept
{
    AskDrive(path);
    return int(syscall(SYS_mkdirat, AT_FDCWD, path, mode));
}

extern "C" int access(const char* path, int mode) noexcept
{
    AskDrive(path);
    return int(syscall(SYS_access, path, mode));
}

TEST(FileDialogs, ADriveThatFallsSilentBeforeTheChoiceFreezesNoWindow)
{
    const DialogTitleRoom room;
    const QTemporaryDir folder;
    for (const bool byKey : {true, false}) {
        SCOPED_TRACE(byKey);
        bool isCancelled = false;
        const WithDialogs<CProgressDlg> cancel([&](CProgressDlg& dialog) {
            // The first progress dialog is cancelled, and any later one is left alone.
            if (!std::exchange(isCancelled, true)) dialog.reject();
        });
        const WithDialogs<QFileDialog> choose([&](QFileDialog& dialog) {
            // If the file dialog comes back after the cancelling, it is closed without a choice,
            // which gives the empty path expected below.
            if (isCancelled) return dialog.reject();
            QLineEdit* name = NameEdit(dialog);
            name->setText(folder.path() + QLatin1String(kSilent));
            // The drive falls silent once the name is in the field, just before it is confirmed.
            isSilent = true;
            byKey ? QTest::keyClick(name, Qt::Key_Return)
                  : dialog.findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Save)->click();
        });
        EXPECT_EQ(AskSavePath(nullptr, {u"Tables"_s, u"csv"_s}, folder.path()), QString());
        EXPECT_TRUE(isCancelled);
        EXPECT_FALSE(isFrozen);
        isSilent = false;
        isSilent.notify_all();
    }
}

TEST(OutputFolders, AreOpenedOnceTheirDriveAnswers)
{
    FakeShell shell;
    CommandTable table(false);
    RegisterSaveCommands(table);
    const QString folder = shell.Folder() + QLatin1String(kSilent);
    for (const char* section : {"QuickSave", "Record"})
        shell.GetServices().profile.WriteProfileString(QLatin1String(section), u"Path"_s, folder);
    // Frees the waiting threads however the test ends, and before the shell declared above is
    // destroyed.
    const auto answer = qScopeGuard([] {
        isSilent = false;
        isSilent.notify_all();
    });
    isSilent = true;
    for (const int number : {30501, 30502}) {
        SCOPED_TRACE(number);
        bool isCancelled = false;
        const WithDialogs<CProgressDlg> cancel([&](CProgressDlg& dialog) {
            if (!std::exchange(isCancelled, true)) dialog.reject();
        });
        ::Run(*table.Find({CommandOwner::MainFrame, number}), {shell, nullptr});
        EXPECT_TRUE(isCancelled);
        EXPECT_FALSE(isFrozen);
    }
}
