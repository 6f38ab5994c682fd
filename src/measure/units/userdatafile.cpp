#include "measure/units/userdatafile.h"

#include <QFileInfo>

using namespace Qt::StringLiterals;

namespace {
// Gives the file another name, under which the user can still find it. Empty when that fails.
QString PutAside(const QString& path)
{
    QString other = path + u".damaged"_s;
    for (int number = 2; QFileInfo::exists(other); ++number)
        other = u"%1.damaged%2"_s.arg(path).arg(number);
    return QFile::rename(path, other) ? other : QString();
}
} // namespace

void UserDataFile::ReadWith(const std::function<void(const QByteArray&)>& read)
{
    constexpr int64_t kLargest = 1 << 24;
    const QString path = m_paths.GetUserDataFilePath(m_extension);
    if (!QFileInfo::exists(path)) return;
    try {
        read(ReadWholeFile(path, kLargest));
    } catch (const Failure& failure) {
        const QString other = PutAside(path);
        m_mayWrite = !other.isEmpty();
        ReportFailure(m_mayWrite ? Failure("ids_ownfiledamaged", {path, other}, failure.Detail())
                                 : Failure("ids_ownfileunread", {path}, failure.Detail()));
    }
}

void UserDataFile::Write(const QByteArray& bytes) const
{
    const QString path = m_paths.GetUserDataFilePath(m_extension);
    if (!m_mayWrite) throw Failure("ids_ownfileunread", {path});
    if (bytes.isEmpty()) {
        if (QFile file(path); file.exists() && !file.remove())
            throw Failure("ids_savefilefail2", {path}, file.errorString());
        return;
    }
    ReplaceFile(path, bytes);
}
