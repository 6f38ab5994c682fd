/*
 * Unpacks a zip archive held in memory into named byte arrays and packs such a list again, with
 * libzip and without touching the disk. Both ways wrap the bytes in a libzip source and open an
 * archive on it. Reading copies the entries out one by one against a shrinking budget of bytes.
 * Writing first registers the entries; libzip packs them at zip_close, and the result is then read
 * back from the source.
 */
#include "platform/office/zipfile.h"

#include "base/failure.h"

#include <zip.h>

using namespace Qt::StringLiterals;

namespace {

using ZipSource = std::unique_ptr<zip_source_t, decltype(&zip_source_free)>;
using ZipArchive = std::unique_ptr<zip_t, decltype(&zip_discard)>;

// Null when it is no archive. The source outlives it.
ZipArchive OpenArchive(const ZipSource& source, int flags)
{
    ZipArchive archive(source ? zip_open_from_source(source.get(), flags, nullptr) : nullptr, zip_discard);
    // On success the archive takes over one reference to the source. The extra one keeps the
    // caller's pointer valid after the archive is gone.
    if (archive) zip_source_keep(source.get());
    return archive;
}

ZipSource MemorySource(const QByteArray& bytes)
{
    // The zero leaves the bytes with the caller: they must outlive the source, and for writing
    // last until zip_close.
    return {zip_source_buffer_create(bytes.constData(), zip_uint64_t(bytes.size()), 0, nullptr), zip_source_free};
}

QByteArray Unpack(zip_t* archive, const zip_stat_t& entry)
{
    const std::unique_ptr<zip_file_t, decltype(&zip_fclose)> file(zip_fopen_index(archive, entry.index, 0), zip_fclose);
    QByteArray bytes(qsizetype(entry.size), Qt::Uninitialized);
    char beyond = 0; // the checksum is tested when the end is reached
    // At the end the extra read returns 0. An entry longer than declared gives 1, a wrong checksum
    // -1, and both are refused.
    if (!file || zip_fread(file.get(), bytes.data(), entry.size) != bytes.size() || zip_fread(file.get(), &beyond, 1))
        throw Failure("ids_officedamaged");
    return bytes;
}

bool AddToArchive(zip_t* archive, const ZipEntry& entry)
{
    ZipSource content = MemorySource(entry.bytes);
    const zip_int64_t index = zip_file_add(archive, entry.name.toUtf8().constData(), content.get(), ZIP_FL_ENC_UTF_8);
    if (index < 0) return false;
    std::ignore = content.release(); // the archive has it now
    constexpr int kUsualLevel = 6;
    const bool isPacked = entry.name.endsWith(u".png"_s);
    return zip_set_file_compression(archive, zip_uint64_t(index), isPacked ? ZIP_CM_STORE : ZIP_CM_DEFLATE,
                                    isPacked ? 0 : kUsualLevel) == 0;
}

} // namespace

std::vector<ZipEntry> ReadZip(const QByteArray& archive, int64_t maxBytes)
{
    const ZipSource source = MemorySource(archive);
    const ZipArchive opened = OpenArchive(source, ZIP_RDONLY);
    if (!opened) throw Failure("ids_officedamaged");
    std::vector<ZipEntry> entries;
    for (zip_int64_t i = 0, count = zip_get_num_entries(opened.get(), 0); i < count; ++i) {
        zip_stat_t entry;
        if (zip_stat_index(opened.get(), zip_uint64_t(i), 0, &entry) != 0) throw Failure("ids_officedamaged");
        // Tested before anything is allocated. The budget is shared by the entries: after one of
        // 200 MiB, 56 of the default 256 MiB are left.
        if (entry.size > zip_uint64_t(maxBytes)) throw Failure("ids_officetoolarge");
        maxBytes -= int64_t(entry.size);
        const QString name = QString::fromUtf8(entry.name);
        if (!name.endsWith(u'/')) entries.push_back({name, Unpack(opened.get(), entry)});
    }
    return entries;
}

QByteArray WriteZip(const std::vector<ZipEntry>& entries)
{
    const auto check = [](bool succeeded) {
        if (!succeeded) throw Failure("ids_officewrite");
    };
    const ZipSource target(zip_source_buffer_create(nullptr, 0, 0, nullptr), zip_source_free);
    ZipArchive archive = OpenArchive(target, ZIP_TRUNCATE);
    check(bool(archive));
    for (const ZipEntry& entry : entries)
        check(AddToArchive(archive.get(), entry));
    check(zip_close(archive.get()) == 0);
    // A successful zip_close has freed the archive, so zip_discard must not run on it too. After a
    // failure the pointer still owns it.
    std::ignore = archive.release();

    zip_stat_t written;
    check(zip_source_stat(target.get(), &written) == 0 && zip_source_open(target.get()) == 0);
    QByteArray bytes(qsizetype(written.size), Qt::Uninitialized);
    check(zip_source_read(target.get(), bytes.data(), written.size) == bytes.size());
    return bytes;
}
