/*
 * Runs CFITSIO's command line tools as child processes: imcopy to unpack a FITS file, fpack to
 * compress one. Both directions start the program, let Succeeds wait until it has ended, and then
 * take the output that the process object has collected. Cancelling and failures leave as
 * exceptions, and the child is killed on the way out.
 */
#include "files/formats/fitspack.h"

#include "platform/quandril/codec.h"

#include <QFileInfo>
#include <QProcess>
#include <QScopeGuard>
#include <sys/resource.h>

namespace {
// Starts a program that reads its standard input and writes to its standard output.
void Start(QProcess& process, const char* program, const char* arguments, const char* failure)
{
    process.start(QLatin1String(program), QString::fromLatin1(arguments).split(u' '));
    if (!process.waitForStarted()) throw Failure(failure, {}, process.errorString());
}

// True when the program exited by itself with code 0. The waiting also moves data through the
// pipes: what PackFits has merely queued as input is sent in this loop.
bool Succeeds(QProcess& process, const Progress* progress, int64_t maxOutput = INT64_MAX)
{
    constexpr int kPollInterval = 50;
    const auto stop = qScopeGuard([&process] {
        process.kill();
        process.waitForFinished();
    });
    while (process.state() != QProcess::NotRunning) {
        process.waitForReadyRead(kPollInterval);
        if (progress) progress->ThrowIfCancelled();
        if (process.bytesAvailable() > maxOutput) throw Failure("ids_imagetoobig");
    }
    return process.exitStatus() == QProcess::NormalExit && process.exitCode() == 0;
}

QString ErrorOutput(QProcess& process)
{
    return QString::fromLocal8Bit(process.readAllStandardError()).trimmed();
}
} // namespace

QByteArray UnpackFits(const QString& path, const Progress* progress)
{
    // A file of 10 MiB gets 1 GiB + 640 MiB = 1664 MiB of address space, and its output may take
    // half of that, 832 MiB.
    const rlim_t maxMemory = (rlim_t(1) << 30) + 64 * rlim_t(QFileInfo(path).size());
    const rlimit memory{maxMemory, maxMemory}, seconds{60, 60}, noCoreFile{0, 0};
    QProcess unpacker;
    unpacker.setChildProcessModifier([=] {
        setrlimit(RLIMIT_AS, &memory);
        setrlimit(RLIMIT_CPU, &seconds);
        setrlimit(RLIMIT_CORE, &noCoreFile);
    });
    unpacker.setStandardInputFile(path);
    // Not funpack: that fails on headers which have BZERO before the compression's keywords.
    Start(unpacker, "imcopy", "- -", "ids_unsupportformat");
    if (!Succeeds(unpacker, progress, int64_t(maxMemory / 2))) ThrowDamaged(ErrorOutput(unpacker));
    return unpacker.readAllStandardOutput();
}

QByteArray PackFits(const QByteArray& file, FitsCompression compression, const Progress* progress)
{
    // The number of the compression is the index, so the order here must match FitsCompression.
    constexpr const char* kArguments[] = {"", "-g -C -S -", "-r -C -S -", "-h -C -S -"};
    if (compression == FitsCompression::None) return file;
    QProcess packer;
    Start(packer, "fpack", kArguments[int(compression)], "ids_savefilefail2");
    packer.write(file);
    packer.closeWriteChannel();
    if (Succeeds(packer, progress)) return packer.readAllStandardOutput();
    throw Failure("ids_savefilefail2", {}, ErrorOutput(packer));
}
