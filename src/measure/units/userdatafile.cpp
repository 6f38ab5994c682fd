#include "measure/units/userdatafile.h"

#include "base/ownfile.h"

#include <QFile>

void UserDataFile::ReadWith(const std::function<void(const QByteArray&)>& read)
{
    m_mayWrite = ReadOwnFile(m_paths.GetUserDataFilePath(m_extension), read);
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
