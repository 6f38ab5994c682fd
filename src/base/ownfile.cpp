/*
 * Hands a file's bytes to a callback and treats two failures apart: a file that can't be loaded
 * stays where it is, one whose content the callback rejects is moved out of the way.
 */
#include "base/ownfile.h"

#include "base/files.h"

#include <QFileInfo>

using namespace Qt::StringLiterals;

// Gives the file another name, under which the user can still find it. Empty when that fails.
static QString PutAside(const QString& path)
{
    QString other = path + u".damaged"_s;
    // Earlier copies are kept: after x.damaged come x.damaged2, x.damaged3 and so on.
    for (int number = 2; QFileInfo::exists(other); ++number)
        other = path + u".damaged%1"_s.arg(number);
    return QFile::rename(path, other) ? other : QString();
}

bool ReadOwnFile(const QString& path, const std::function<void(const QByteArray&)>& read)
{
    constexpr int64_t kLargest = 1 << 24;
    QByteArray file;
    try {
        // A missing file counts as success, and read isn't called.
        if (!QFileInfo::exists(path)) return true;
        file = ReadWholeFile(path, kLargest);
    } catch (const Failure& failure) {
        ReportFailure(Failure("ids_ownfileunread", {path}, failure.Detail()));
        return false;
    }
    try {
        read(file);
        return true;
    } catch (const Failure& failure) {
        const QString other = PutAside(path);
        ReportFailure(other.isEmpty() ? Failure("ids_ownfileunread", {path}, failure.Detail())
                                      : Failure("ids_ownfiledamaged", {path, other}, failure.Detail()));
        return !other.isEmpty();
    }
}
