/*
 * Runs file work on another thread while the caller waits, and hands back its result or its
 * exception. Reading and writing both go through WorkOnFile.
 */
#include "widgets/chosenfile.h"

#include "base/files.h"
#include "platform/glossan/glossan.h"
#include "widgets/progressdlg.h"

#include <future>

void WorkOnFile(QWidget* parent, const QString& path, std::function<void()> work)
{
    constexpr std::chrono::milliseconds kMoment(50);
    CProgressDlg dialog(parent, glossan_string("ids_diskwaits", {path}));
    // Stands after the dialog: if the waiting throws, the future is destroyed first, and that
    // blocks until the thread, which uses the dialog's progress, has ended.
    std::future<void> end = std::async(std::launch::async, [&progress = dialog.GetProgress(), &work] {
        RunOrLeave([work = std::move(work)](Progress&) { work(); }, progress);
    });
    const auto isDone = [&end](auto timeout) { return end.wait_for(timeout) == std::future_status::ready; };
    if (!isDone(kMoment)) dialog.WaitUntil([&] { return isDone(std::chrono::seconds(0)); });
    // Throws here, on the caller's thread, what the work has thrown.
    end.get();
}

void SaveChosenFile(QWidget* parent, const QString& path, const QByteArray& bytes)
{
    WorkOnFile(parent, path, [path, bytes] { ReplaceFile(path, bytes); });
}

QByteArray ReadChosenFile(QWidget* parent, const QString& path, int64_t maxBytes)
{
    // Shared, so that the work owns its buffer even when an exception has ended this function.
    const auto bytes = std::make_shared<QByteArray>();
    WorkOnFile(parent, path, [=] { *bytes = ReadWholeFile(path, maxBytes); });
    return *bytes;
}
