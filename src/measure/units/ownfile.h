#pragma once

#include "base/files.h"
#include "base/paths.h"

// One of the files in which the program keeps what the user has set up: read at the start, written as a whole. What is
// damaged is kept under another name and reported, so that the next write doesn't destroy it.
class OwnFile {
public:
    OwnFile(const ProgramPaths& paths, const QString& extension) : m_paths(paths), m_extension(extension) {}

    // The value stays as it is when there is no file.
    template <class Value> void Read(Value& value, Value (*read)(const QByteArray&))
    {
        ReadWith([&](const QByteArray& bytes) { value = read(bytes); });
    }

    // No bytes: no file. Throws a Failure, also when the file that is there could neither be read nor put aside.
    void Write(const QByteArray& bytes) const;

private:
    void ReadWith(const std::function<void(const QByteArray&)>& read);
    const ProgramPaths& m_paths;
    QString m_extension;
    bool m_mayWrite = true;
};
