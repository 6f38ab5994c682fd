#pragma once

#include "base/files.h"
#include "base/paths.h"

// A per-user data file: read at start-up, written as a whole. A damaged one is renamed and
// reported, so that the next write doesn't destroy it.
class UserDataFile {
public:
    UserDataFile(const ProgramPaths& paths, const QString& extension) : m_paths(paths), m_extension(extension) {}

    // The value stays as it is when there is no file.
    template <class Value> void Read(Value& value, Value (*read)(const QByteArray&))
    {
        ReadWith([&](const QByteArray& bytes) { value = read(bytes); });
    }

    // No bytes: no file. Throws a Failure, also when the file that is there could neither be read nor renamed.
    void Write(const QByteArray& bytes) const;

private:
    void ReadWith(const std::function<void(const QByteArray&)>& read);
    const ProgramPaths& m_paths;
    QString m_extension;
    bool m_mayWrite = true;
};
