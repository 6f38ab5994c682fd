#include "files/browser/thumbnailcache.h"

#include "base/bytes.h"
#include "base/md5.h"
#include "base/services.h"
#include "files/browser/browseitem.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <linux/magic.h>
#include <sys/stat.h>
#include <sys/sysmacros.h>
#include <sys/vfs.h>

using namespace Qt::StringLiterals;

// A cache file is the path of its source and when that was written, then the large and the small thumbnail as bitmaps.
// Their headers tell of the source in the fields that a thumbnail has no use for.
namespace {
constexpr size_t kPathUnits = 260;
constexpr qint64 kMaxCacheFileBytes = 4 << 20;
constexpr uint16_t kGrayPlanes = 2;

void AppendBitmap(ByteWriter& writer, const PackedDib& bitmap, const Thumbnails& thumbnails)
{
    const BitmapInfoHeader header{.biWidth = bitmap.Width(),
                                  .biHeight = bitmap.Height(),
                                  .biPlanes = uint16_t(1 | (thumbnails.isGray ? kGrayPlanes : 0)),
                                  .biBitCount = 24,
                                  .biXPelsPerMeter = thumbnails.imageSize.width(),
                                  .biYPelsPerMeter = thumbnails.imageSize.height(),
                                  .biClrUsed = uint32_t(thumbnails.bitCount)};
    writer.Append({reinterpret_cast<const uint8_t*>(&header), sizeof(header)});
    writer.Append({bitmap.Bits(), size_t(bitmap.Stride() * bitmap.Height())});
}

PackedDib TakeBitmap(ByteReader& reader, int box, Thumbnails& thumbnails)
{
    BitmapInfoHeader header;
    std::memcpy(&header, reader.Take(sizeof(header)).data(), sizeof(header));
    thumbnails.imageSize = {header.biXPelsPerMeter, header.biYPelsPerMeter};
    thumbnails.bitCount = int(header.biClrUsed);
    thumbnails.isGray = header.biPlanes & kGrayPlanes;
    if (thumbnails.imageSize.isEmpty() ||
        QSize(header.biWidth, header.biHeight) != ThumbnailSize(thumbnails.imageSize, box))
        throw Failure("ids_errordata");
    PackedDib bitmap(header.biWidth, header.biHeight, 24);
    std::ranges::copy(reader.Take(size_t(bitmap.Stride() * bitmap.Height())), bitmap.EditBits());
    return bitmap;
}

std::optional<Thumbnails> ParseCacheFile(const QByteArray& bytes, const QString& source, int64_t sourceTime,
                                         ThumbBoxes boxes)
{
    try {
        ByteReader reader(bytes);
        if (reader.TakeText16(kPathUnits) != source || reader.Read<int64_t>() != sourceTime) return std::nullopt;
        Thumbnails thumbnails;
        thumbnails.large = TakeBitmap(reader, boxes.large, thumbnails);
        thumbnails.small = TakeBitmap(reader, boxes.small, thumbnails);
        return thumbnails;
    } catch (const Failure&) {
        return std::nullopt;
    }
}

void CheckCacheFileSource(const QString& path)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly)) return;
    const QByteArray start = file.read(2 * kPathUnits);
    if (start.size() < qsizetype(2 * kPathUnits) || !QFileInfo::exists(ByteReader(start).TakeText16(kPathUnits)))
        file.remove();
}

bool IsRemovableDevice(dev_t device)
{
    const QString folder = QFileInfo(u"/sys/dev/block/%1:%2"_s.arg(major(device)).arg(minor(device))).symLinkTarget();
    if (folder.isEmpty()) return false;
    // A partition has its disk above it.
    return std::ranges::any_of(std::array{u"/removable"_s, u"/../removable"_s}, [&](const QString& name) {
        QFile flag(folder + name);
        return flag.open(QIODevice::ReadOnly) && flag.read(1) == "1";
    });
}
} // namespace

bool IsOnFixedDrive(const QString& path)
{
    constexpr uint32_t kElsewhere[] = {NFS_SUPER_MAGIC,  SMB2_SUPER_MAGIC, CIFS_SUPER_MAGIC,
                                       FUSE_SUPER_MAGIC, TMPFS_MAGIC,      RAMFS_MAGIC};
    const QByteArray name = QFile::encodeName(path);
    struct stat file;
    struct statfs system;
    if (stat(name, &file) != 0 || statfs(name, &system) != 0) return false;
    if (major(file.st_dev) != 0) return !IsRemovableDevice(file.st_dev);
    return std::ranges::count(kElsewhere, uint32_t(system.f_type)) == 0;
}

QString MakeThumbnailCacheName(const QString& source)
{
    Md5Context context;
    md5_init(context);
    md5_update(context, source.utf16(), size_t(source.size()) * 2);
    const Md5Digest digest = md5_final(context);
    return QString::fromLatin1(QByteArrayView(digest).toByteArray().toHex()).insert(2, u'/');
}

ThumbnailCache ThumbnailCache::Of(const Services& services)
{
    QString company = services.paths.GetUserDataFilePath(); // its products share the cache
    company.chop(services.edition.branding.app.size());
    return ThumbnailCache(QDir(company).filePath(u"cache"_s));
}

QString ThumbnailCache::GetThumbnailCachePath(const QString& source) const
{
    if (size_t(source.size()) >= kPathUnits || !m_isKept(source)) return {};
    return m_root + u'/' + MakeThumbnailCacheName(source);
}

// Written in place: a file that was cut short is found out when it is read, and waiting for the disk would cost more
// than the decoding.
void ThumbnailCache::WriteThumbnailCache(const QString& source, int64_t sourceTime, const Thumbnails& thumbnails) const
{
    const QString path = GetThumbnailCachePath(source);
    if (path.isEmpty()) return;
    ByteWriter writer;
    writer.AppendText16(source, kPathUnits);
    writer.Write(sourceTime);
    AppendBitmap(writer, thumbnails.large, thumbnails);
    AppendBitmap(writer, thumbnails.small, thumbnails);
    QDir().mkpath(QFileInfo(path).path());
    if (QFile file(path); file.open(QIODevice::WriteOnly)) file.write(writer.Bytes());
}

std::optional<Thumbnails> ThumbnailCache::ReadThumbnailCache(const QString& source, int64_t sourceTime,
                                                             ThumbBoxes boxes) const
{
    QFile file(GetThumbnailCachePath(source));
    if (file.fileName().isEmpty() || !file.open(QIODevice::ReadOnly)) return std::nullopt;
    if (file.size() <= kMaxCacheFileBytes)
        if (auto thumbnails = ParseCacheFile(file.readAll(), source, sourceTime, boxes)) return thumbnails;
    file.remove();
    return std::nullopt;
}

void ThumbnailCache::Forget(const QString& source) const
{
    if (const QString path = GetThumbnailCachePath(source); !path.isEmpty()) QFile::remove(path);
}

QStringList ThumbnailCache::FilesOf(int folder) const
{
    const QDir dir(m_root + u"/%1"_s.arg(folder, 2, 16, QChar(u'0')));
    QStringList paths;
    for (const QString& name : dir.entryList(QDir::Files, QDir::Unsorted))
        paths << dir.filePath(name);
    return paths;
}

void ThumbnailCache::SweepThumbnailCache(int folder) const
{
    for (const QString& path : FilesOf(folder))
        CheckCacheFileSource(path);
}

void ThumbnailCache::ClearThumbnailCache(Progress& progress) const
{
    for (int folder = 0; folder < kFolders; ++folder) {
        progress.ThrowIfCancelled();
        for (const QString& path : FilesOf(folder))
            QFile::remove(path);
        progress.Report(folder + 1, kFolders);
    }
}
