#include "widgets/desktop.h"

#include "base/failure.h"

#include <QDeadlineTimer>
#include <QDesktopServices>
#include <QFileInfo>
#include <QGuiApplication>
#include <QProcess>
#include <QStandardPaths>
#include <QUrl>
#include <unistd.h>

using namespace Qt::StringLiterals;

void OpenWithDesktop(const QString& path, const char* failureKey)
{
    // Qt would start xdg-open too, but calls it a success when that finds no program.
    const QString platform = QGuiApplication::platformName();
    const bool hasDesktop = platform == "xcb"_L1 || platform.startsWith("wayland"_L1);
    if (const QString opener = QStandardPaths::findExecutable(u"xdg-open"_s); hasDesktop && !opener.isEmpty())
        return RunOpener(opener, path, failureKey);
    if (!QDesktopServices::openUrl(QUrl::fromLocalFile(path))) throw Failure(failureKey, {path});
}

void RunOpener(const QString& opener, const QString& path, const char* failureKey, std::chrono::milliseconds soon)
{
    // Without a parent, and in a session of its own: the document stays open when this program ends.
    auto* process = new QProcess;
    process->setChildProcessModifier([] { setsid(); });
    process->setStandardInputFile(QProcess::nullDevice());
    process->setProcessChannelMode(QProcess::ForwardedChannels);
    const auto finish = [process, failure = Failure(failureKey, {path})](bool succeeded) {
        process->deleteLater();
        if (!succeeded) ReportFailure(failure);
    };
    QObject::connect(process, &QProcess::finished, [finish, search = QDeadlineTimer(soon)](int exitCode) {
        finish(exitCode == 0 || search.hasExpired());
    });
    QObject::connect(process, &QProcess::errorOccurred, [finish](QProcess::ProcessError error) {
        if (error == QProcess::FailedToStart) finish(false);
    });
    process->start(opener, {QFileInfo(path).absoluteFilePath()});
}
