#include "files/formats/fitspack.h"

#include "platform/quandril/codec.h"

#include <QFileInfo>
#include <QProcess>
#include <sys/resource.h>

namespace {
// Starts a program that reads its standard input and writes to its standard output.
void Start(QProcess& process, const char* program, QStringList options, const char* failure)
{
    process.start(QLatin1String(program),
                  options << QStringLiteral("-C") << QStringLiteral("-S") << QStringLiteral("-"));
    if (!process.waitForStarted()) throw Failure(failure, {}, process.errorString());
}

bool Succeeds(QProcess& process, const Progress* progress = nullptr)
{
    while (process.state() != QProcess::NotRunning) {
        process.waitForFinished(100);
        if (progress) progress->ThrowIfCancelled(); // which ends the program too
    }
    return process.exitStatus() == QProcess::NormalExit && process.exitCode() == 0;
}

QString Complaint(QProcess& process)
{
    return QString::fromLocal8Bit(process.readAllStandardError()).trimmed();
}
} // namespace

QByteArray UnpackFits(const QString& path)
{
    const rlim_t largest = (rlim_t(1) << 30) + 64 * rlim_t(QFileInfo(path).size());
    const rlimit memory{largest, largest}, seconds{60, 60};
    QProcess unpacker;
    unpacker.setChildProcessModifier([=] {
        setrlimit(RLIMIT_AS, &memory);
        setrlimit(RLIMIT_CPU, &seconds);
    });
    unpacker.setStandardInputFile(path);
    Start(unpacker, "funpack", {}, "ids_unsupportformat");
    if (!Succeeds(unpacker)) ThrowDamaged(Complaint(unpacker));
    return unpacker.readAllStandardOutput();
}

QByteArray PackFits(const QByteArray& file, FitsCompression compression, const Progress* progress)
{
    constexpr const char* kOptions[] = {"", "-g", "-r"};
    if (compression == FitsCompression::None) return file;
    QProcess packer;
    Start(packer, "fpack", {QLatin1String(kOptions[int(compression)])}, "ids_savefilefail2");
    packer.write(file);
    packer.closeWriteChannel();
    if (Succeeds(packer, progress)) return packer.readAllStandardOutput();
    throw Failure("ids_savefilefail2", {}, Complaint(packer));
}
