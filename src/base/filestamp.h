#pragma once

#include <QDateTime>
#include <QFileInfo>

// Identifies a version of a file: it differs once somebody has written to the file or replaced it.
struct FileStamp {
    int64_t size = -1; // no file
    int64_t modified = 0;
    bool operator==(const FileStamp&) const = default;

    static FileStamp Of(const QString& path)
    {
        const QFileInfo file(path);
        if (!file.exists()) return {};
        return {file.size(), file.lastModified().toMSecsSinceEpoch()};
    }
};
