/*
 * Keeps a data file in step with m_known, the content last read or written, against which HasNews
 * finds what another instance has stored. While m_mayWrite is false, Stored reads nothing and
 * Write leaves the file alone.
 */
#include "measure/units/userdatafile.h"

#include "base/ownfile.h"

#include <QFileInfo>

void UserDataFile::ReadWith(const std::function<void(const QByteArray&)>& read)
{
    m_mayWrite = ReadOwnFile(m_paths.GetUserDataFilePath(m_extension), [&](const QByteArray& bytes) {
        read(bytes);
        m_known = bytes;
    });
}

QByteArray UserDataFile::Stored() const
{
    const QString path = m_paths.GetUserDataFilePath(m_extension);
    return m_mayWrite && QFileInfo(path).isFile() ? ReadWholeFile(path) : QByteArray();
}

bool UserDataFile::HasNews() const
{
    const QByteArray stored = Stored();
    return !stored.isEmpty() && stored != m_known;
}

void UserDataFile::Write(const QByteArray& bytes)
{
    const QString path = m_paths.GetUserDataFilePath(m_extension);
    if (!m_mayWrite) {
        if (std::exchange(m_known, bytes) == bytes) return; // nothing is lost, or the user knows it
        throw Failure("ids_ownfilenotkept", {path});
    }
    if (bytes.isEmpty()) {
        if (QFile file(path); file.exists() && !file.remove())
            throw Failure("ids_savefilefail2", {path}, file.errorString());
    } else if (bytes != Stored()) {
        ReplaceFile(path, bytes);
    }
    // Comes last, so that a write that throws leaves the old content as the known one.
    m_known = bytes;
}
