#include "base/debuglog.h"

#include "base/answer.h"

#include <QDateTime>
#include <QFile>
#include <atomic>
#include <cstdarg>
#include <fcntl.h>
#include <mutex>
#include <unistd.h>

namespace {
constexpr qint64 kMaxBytes = 64 << 20; // then the log begins anew, and the full one is kept as ".old"

std::atomic<int> logLevel = 0;
std::recursive_mutex logMutex; // writing may warn
QtMessageHandler formerHandler = nullptr;

QFile& LogFile()
{
    static QFile* const file = new QFile; // other threads may log while the program exits
    return *file;
}

bool OpenFile(const QString& path)
{
    LogFile().setFileName(path);
    return LogFile().open(QIODevice::Append | QIODevice::Unbuffered);
}

void WriteLine(const QString& text)
{
    const std::lock_guard lock(logMutex);
    QFile& file = LogFile();
    if (!file.isOpen()) return;
    file.write((QDateTime::currentDateTime().toString(Qt::ISODateWithMs) + u' ' + text.trimmed() + u'\n').toUtf8());
    if (file.pos() < kMaxBytes) return;
    const QString path = file.fileName(), old = path + QStringLiteral(".old");
    file.close();
    QFile::remove(old);
    if (QFile::rename(path, old)) OpenFile(path);
}

void LogQtMessage(QtMsgType type, const QMessageLogContext& context, const QString& text)
{
    WriteLine(text);
    if (formerHandler) formerHandler(type, context, text);
}
} // namespace

void WatchErrorOutput()
{
    qInstallMessageHandler([](QtMsgType type, const QMessageLogContext& context, const QString& text) {
        const QByteArray line = qFormatLogMessage(type, context, text).toLocal8Bit() + '\n';
        // Not by stdio: while one thread waits there, all others would.
        const auto write = [line] { return ::write(STDERR_FILENO, line.constData(), size_t(line.size())) != 0; };
        // From now on there is none: other libraries write there, too. Closing the old one may wait as well.
        const auto leave = [] { return dup2(open("/dev/null", O_WRONLY | O_CLOEXEC), STDERR_FILENO) >= 0; };
        if (!AnswerOr(false, write)) AnswerOr(false, leave);
    });
}

void OpenDebugLog(const QString& path, int level)
{
    const std::lock_guard lock(logMutex);
    if (logLevel.exchange(0) > 0) qInstallMessageHandler(formerHandler);
    LogFile().close();
    if (level <= 0) return;
    if (!OpenFile(path)) return qWarning("Can't write %s: %s", qPrintable(path), qPrintable(LogFile().errorString()));
    formerHandler = qInstallMessageHandler(LogQtMessage);
    logLevel = level;
}

void DebugPrint(int level, const char* format, ...)
{
    if (level > logLevel) return;
    va_list arguments;
    va_start(arguments, format);
    const QString text = QString::vasprintf(format, arguments);
    va_end(arguments);
    WriteLine(text);
}
