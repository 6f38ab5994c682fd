#pragma once

#include "files/browser/thumbnails.h"

#include <functional>
#include <optional>

struct Services;

bool IsOnFixedDrive(const QString& path); // not on the network, in memory, or on what can be pulled out

// Thumbnails on disk, one small file for each image, so that a folder comes up again without decoding. Any thread may
// use it. Nothing here fails: what can't be written or read is simply missing.
class ThumbnailCache {
public:
    static constexpr int kFolders = 256;

    explicit ThumbnailCache(const QString& root, std::function<bool(const QString&)> isKept = IsOnFixedDrive)
        : m_root(root), m_isKept(std::move(isKept))
    {
    }
    static ThumbnailCache Of(const Services& services); // the user's; throws a Failure

    QString GetThumbnailCachePath(const QString& source) const; // empty for a file that gets none
    void WriteThumbnailCache(const QString& source, int64_t sourceTime, const Thumbnails& thumbnails) const;
    // A file that is stale, foreign, damaged or made for other boxes is deleted.
    std::optional<Thumbnails> ReadThumbnailCache(const QString& source, int64_t sourceTime, ThumbBoxes boxes) const;
    void Forget(const QString& source) const;

    void SweepThumbnailCache(int folder) const; // deletes there what belongs to no image any more
    void ClearThumbnailCache(Progress& progress) const;

private:
    QStringList FilesOf(int folder) const;
    QString m_root;
    std::function<bool(const QString&)> m_isKept;
};

QString MakeThumbnailCacheName(const QString& source); // "ab/cdef...", from the digest of the path
