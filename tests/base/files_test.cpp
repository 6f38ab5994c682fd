/*
 * Checks that files are replaced whole or not at all, that reading gives the full content or a
 * reason, and where the program's own files lie. The fsync and sync_file_range below take the
 * place of the library's, so the code under test calls them; they fail, stall or report as the
 * variables above them say, and otherwise pass the call to the kernel. The tests share these
 * variables, so one that sets them has to set them back. SmallDisk limits the size of files while
 * it lives.
 */
#include "base/files.h"
#include "base/jobs.h"
#include "base/paths.h"
#include "smalldisk.h"
#include "testprogram.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QTemporaryDir>
#include <cerrno>
#include <fcntl.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

using namespace Qt::StringLiterals;

namespace {
int syncError = 0;                       // what the disk says when it has to keep what it took
// A test sets it to true; the first fsync takes it back to false and waits, so false also tells
// the test that someone has arrived. Setting it to true again with a notify lets that one go on.
// Others that come meanwhile find false and pass.
std::atomic<bool> isDiskStalled = false; // the first who has something kept there waits
int writeError = 0;                      // what it says of a part, once
std::function<void()> onPart;
} // namespace

extern "C" int fsync(int file)
{
    if (isDiskStalled.exchange(false)) isDiskStalled.wait(false);
    // The system call is made directly, since calling fsync here would only come back to this
    // function.
    if (syncError == 0) return int(syscall(SYS_fsync, file));
    errno = syncError;
    return -1;
}

extern "C" int sync_file_range(int file, off64_t from, off64_t count, unsigned flags)
{
    // Called on the thread that writes, before the part is handed to the disk.
    if (onPart) onPart();
    if (writeError == 0) return int(syscall(SYS_sync_file_range, file, from, count, flags));
    // The error is reported once and then forgotten, so the fsync that follows succeeds. The save
    // still has to fail.
    errno = std::exchange(writeError, 0);
    return -1;
}

TEST(Files, ReplacingKeepsTheOldFileUntilTheNewIsWhole)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath(u"a.bin"_s), link = folder.filePath(u"link"_s);
    ReplaceFile(path, "old");
    {
        const SmallDisk disk(1000);
        EXPECT_EQ(FailureKeyOf([&] { ReplaceFile(path, QByteArray(100000, 'n')); }), "ids_savefilefail2");
    }
    syncError = ENOSPC;
    EXPECT_EQ(FailureKeyOf([&] { ReplaceFile(path, "new"); }), "ids_savefilefail2");
    syncError = 0;
    writeError = ENOSPC;
    EXPECT_EQ(FailureKeyOf([&] { ReplaceFile(path, "new"); }), "ids_savefilefail2");
    syncError = EINVAL; // a disk that knows no such thing
    ReplaceFile(path, "old");
    syncError = 0;
    EXPECT_EQ(ReadWholeFile(path), "old");
    QFile::link(path, link);
    ReplaceFile(link, "new");
    EXPECT_EQ(ReadWholeFile(path), "new") << "a link stays a link";
    // Just the file and the link. Hidden files are counted too, so a temporary one with a leading
    // dot would show.
    EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files | QDir::Hidden).size(), 2) << "nothing is left behind";
}

// While it is replaced, a file has a longer name.
TEST(Files, TheReasonIsToldWhenANameIsTooLongToReplaceItsFile)
{
    const QTemporaryDir folder;
    // A name may have 255 bytes on the usual Linux file systems. 252 fit, but the longer temporary
    // name doesn't.
    const QString path = folder.filePath(QString(252, u'm'));
    ASSERT_TRUE(QFile(path).open(QIODevice::WriteOnly));
    try {
        ReplaceFile(path, "new");
        FAIL();
    } catch (const Failure& failure) {
        EXPECT_EQ(failure.Detail(), qt_error_string(ENAMETOOLONG));
    }
}

TEST(Files, AReplacedFileStaysItsGroups)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath(u"shared"_s);
    ReplaceFile(path, "old");
    constexpr gid_t kNobody = 65534; // whom root may take
    // Someone other than root can give a file only to a group of their own, so the list is filled
    // with those. Root keeps the one entry or more that are preset to kNobody.
    std::vector<gid_t> groups(size_t(std::max(1, getgroups(0, nullptr))), kNobody);
    if (geteuid() != 0) std::ignore = getgroups(int(groups.size()), groups.data());
    // An owner of -1 leaves the owner as it is.
    ASSERT_EQ(chown(QFile::encodeName(path).constData(), uid_t(-1), groups.back()), 0);
    ReplaceFile(path, "new");
    EXPECT_EQ(QFileInfo(path).groupId(), groups.back());
}

TEST(Files, ACancelledSaveReplacesNothingLater)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath(u"a.bin"_s);
    isDiskStalled = true;
    Progress cancelled;
    cancelled.Cancel();
    // The work is cancelled from the start, so RunOrLeave throws while the save still goes on
    // elsewhere. The path is captured by value because the work may outlive this call.
    EXPECT_THROW(RunOrLeave([path](Progress&) { ReplaceFile(path, "cancelled"); }, cancelled), Cancelled);
    while (isDiskStalled) // until that one waits there
        std::this_thread::yield();
    // The flag is false by now, so this newer save passes fsync while the older one still waits
    // there.
    ReplaceFile(path, "newer");
    isDiskStalled = true;
    isDiskStalled.notify_all();
    // The older save now has its fsync behind it and must notice the cancelling before it puts its
    // file in place, or "cancelled" would replace "newer".
    while (IsWorkLeft())
        std::this_thread::yield();
    // The one that waited leaves the flag at true, and the next fsync would stall on it.
    isDiskStalled = false;
    EXPECT_EQ(ReadWholeFile(path), "newer");
}

TEST(Files, AProgressTellsWhatTheDiskHas)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath(u"a.bin"_s);
    // 5 MiB and one byte, enough to reach the disk in more than one part.
    QByteArray bytes((5 << 20) + 1, Qt::Uninitialized);
    // The product spreads the index over the byte, so a block that is missing or in the wrong
    // place changes the content.
    for (qsizetype i = 0; i < bytes.size(); ++i)
        bytes[i] = char(i * 2654435761u >> 24);
    Progress progress;
    std::vector<double> parts;
    onPart = [&] { parts.push_back(progress.Fraction()); };
    ReplaceFile(path, bytes, &progress);
    EXPECT_TRUE(ReadWholeFile(path) == bytes);
    ASSERT_GE(parts.size(), 2u);
    // Writing makes up the first half of the progress and bringing it to the disk the second; it
    // reaches 1 only when the save is done.
    EXPECT_EQ(parts.front(), 0.5) << "written, but not on the disk";
    EXPECT_TRUE(std::ranges::is_sorted(parts));
    EXPECT_GT(parts.back(), 0.5);
    EXPECT_LT(parts.back(), 1);
    EXPECT_EQ(progress.Fraction(), 1);

    // Cancelling this late, while parts already go to the disk, still has to keep the old file.
    onPart = [&] { progress.Cancel(); };
    EXPECT_THROW(ReplaceFile(path, "new", &progress), Cancelled);
    // The function refers to the local progress, so it must not outlast this test.
    onPart = {};
    EXPECT_TRUE(ReadWholeFile(path) == bytes);
}

// What is written passes a buffer of 16 KiB.
TEST(Files, ADiskThatLacksOneByteIsFull)
{
    constexpr int kBuffer = 1 << 14;
    const QTemporaryDir folder;
    const QString path = folder.filePath(u"a.bin"_s);
    ReplaceFile(path, "old");
    // 81 sizes from 16344 to 16424, each on a disk that is one byte too small. The missing byte is
    // noticed sometimes when a full buffer is written and sometimes only when the rest is, and
    // neither may be missed.
    for (int size = kBuffer - 40; size <= kBuffer + 40; ++size) {
        const SmallDisk disk(size - 1);
        try {
            ReplaceFile(path, QByteArray(size, 'n'));
            FAIL() << size;
        } catch (const Failure& failure) {
            ASSERT_EQ(failure.Detail(), QLatin1String(std::strerror(EFBIG))) << size; // as this disk calls it
        }
        ASSERT_EQ(ReadWholeFile(path), "old") << size;
    }
    // With exactly enough room the save must succeed, for a part of a buffer as well as for one or
    // several full ones.
    for (const int size : {1, kBuffer - 1, kBuffer, kBuffer + 1, 3 * kBuffer}) {
        const SmallDisk disk(size);
        const QByteArray bytes(size, 'n');
        ReplaceFile(path, bytes);
        EXPECT_EQ(ReadWholeFile(path), bytes);
    }
}

TEST(Files, LargeFilesAreWholeWhereverTheyLie)
{
    const QTemporaryDir folder;
    QByteArray bytes((20 << 20) + 7, Qt::Uninitialized);
    for (qsizetype i = 0; i < bytes.size(); ++i)
        bytes[i] = char(i * 2654435761u >> 24);
    QFile file(folder.filePath(u"large.bin"_s));
    ReplaceFile(file.fileName(), bytes);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    // Each pair is the start and length of what is dropped from the cache: nothing, a stretch in
    // the middle, or more than the file's 20971527 bytes. So the file is read from memory, from
    // both, and from the disk.
    for (const auto& [forgotten, count] : {std::pair(0, 0), {3'000'000, 10'000'000}, {0, 30'000'000}}) {
        SCOPED_TRACE(count);
        // This drops just pages that are already on the disk, which ReplaceFile has seen to.
        if (count > 0) posix_fadvise(file.handle(), forgotten, count, POSIX_FADV_DONTNEED); // out of the cache
        EXPECT_TRUE(ReadWholeFile(file.fileName()) == bytes);
    }
}

TEST(Files, WhatCannotBeReadSaysSo)
{
    const QTemporaryDir folder;
    const QString missing = folder.filePath(u"missing"_s), pipe = folder.filePath(u"pipe"_s);
    const QString big = folder.filePath(u"big"_s);
    ASSERT_EQ(mkfifo(qPrintable(pipe), 0600), 0);
    ReplaceFile(big, "12345");
    EXPECT_EQ(FailureKeyOf([&] { ReadWholeFile(missing); }), "ids_erropenfile");
    EXPECT_EQ(FailureKeyOf([&] { ReadWholeFile(folder.path()); }), "ids_erropenfile");
    // Opening a pipe without a writer in the ordinary way would wait for one, so it has to be
    // refused without hanging.
    EXPECT_EQ(FailureKeyOf([&] { ReadWholeFile(pipe); }), "ids_erropenfile");
    // The limit is 4 bytes and the file has 5.
    EXPECT_EQ(FailureKeyOf([&] { ReadWholeFile(big, 4); }), "ids_filetoobig");
}

TEST(Files, AFolderThatCannotBeMadeSaysWhy)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath(u"a/b"_s);
    MakeFolder(path);
    // A folder that is already there is no failure.
    MakeFolder(path);
    ReplaceFile(path + u"/file"_s, "");
    QString why;
    try {
        MakeFolder(path + u"/file/below"_s);
    } catch (const Failure& failure) {
        why = failure.Detail();
    }
    EXPECT_EQ(why, QString::fromLocal8Bit(strerror(ENOTDIR)));
}

TEST(Files, SameFileSeesThroughPaths)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath(u"a"_s), other = folder.filePath(u"A"_s), link = folder.filePath(u"l"_s);
    ReplaceFile(path, "1");
    ReplaceFile(other, "1");
    QFile::link(path, link);
    EXPECT_TRUE(SameFile(path, link));
    EXPECT_TRUE(SameFile(path, folder.path() + u"/./a"_s));
    EXPECT_FALSE(SameFile(path, other)) << "names differ by case";
    EXPECT_FALSE(SameFile(path, folder.filePath(u"missing"_s)));
    // Neither of them exists, so here the cleaned paths decide.
    EXPECT_TRUE(SameFile(u"/missing/x"_s, u"/missing/./x"_s));
}

TEST(Paths, FilesOfTheUserAndOfTheProgram)
{
    const QTemporaryDir folder;
    const QString program = folder.filePath(u"app/bin/orvalen"_s);
    QDir().mkpath(folder.filePath(u"app/bin"_s));
    const ProgramPaths paths(program, {.app = u"Product"_s, .company = u"Company"_s}, folder.filePath(u"data"_s));

    EXPECT_EQ(paths.GetUserDataFilePath(u".unit"_s), folder.filePath(u"data/Company/Product/orvalen.unit"_s));
    for (const char* name : {"b.docx", "A.DOCX", "c.xlsx", ".hidden.docx"})
        ReplaceFile(paths.GetUserDataFilePath() + u'/' + QString::fromUtf8(name), "");
    // The pattern ignores case, hidden files are left out and the names come sorted.
    EXPECT_EQ(paths.FindUserDataFiles(u"*.docx"_s), QStringList({u"A.DOCX"_s, u"b.docx"_s}));

    EXPECT_EQ(FindModuleDataFile(program, u".dye"_s), QString());
    ReplaceFile(folder.filePath(u"app/bin/orvalen.dye"_s), "");
    EXPECT_EQ(FindModuleDataFile(program, u".dye"_s), folder.filePath(u"app/bin/orvalen.dye"_s));
    ReplaceFile(folder.filePath(u"app/orvalen.dye"_s), "");
    // The file one folder above the program now wins over the one beside it, which still exists.
    EXPECT_EQ(FindModuleDataFile(program, u".dye"_s), folder.filePath(u"app/orvalen.dye"_s));
}

TEST(Paths, TemporaryFilesAreTheUsersOwn)
{
    const ProgramPaths paths(u"/x/orvalen"_s, {.app = u"Product"_s, .company = u"Company"_s});
    const QString name = paths.CreateTempFileName();
    // The names differ although no file has been made yet under the first.
    EXPECT_NE(name, paths.CreateTempFileName());
    EXPECT_EQ(QFileInfo(name).path(), paths.TemporaryFolder());
    // 0x0077 covers the rights of the group and of others; none of them may be set.
    EXPECT_EQ(QFile::permissions(paths.TemporaryFolder()) & QFile::Permissions(0x0077), QFile::Permissions())
        << "nobody else's";
    // The folder has to go even when it isn't empty.
    ReplaceFile(name, "left over");
    paths.DeleteTemporaryFolder();
    EXPECT_FALSE(QFileInfo::exists(QFileInfo(name).path()));
}
