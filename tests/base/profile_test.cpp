/*
 * Checks the settings file: typed values with defaults and ranges, the text as QSettings writes
 * it, and what happens when another copy of the program, a lock or a full disk comes in between. A
 * Profile holds the values in memory. Changes are made there, written by Save or later by itself,
 * and merged with what others have stored meanwhile. Several tests open another Profile on the
 * same file, which shows what really was stored.
 */
#include "base/files.h"
#include "base/profile.h"
#include "smalldisk.h"
#include "testprogram.h"
#include "waituntil.h"

#include <QDir>
#include <QElapsedTimer>
#include <QSettings>
#include <QTemporaryDir>
#include <QThread>
#include <array>
#include <atomic>
#include <sys/inotify.h>
#include <unistd.h>

using namespace Qt::StringLiterals;

namespace {
// As DefaultsAndRanges shows, 4 is the default, 0 to 6 the range and the last 0 the default for
// astronomy. The two settings below end with the same pair of defaults, the one for astronomy
// last.
constexpr IntSetting kFormat{"Auto", "filenameFormat", 4, 0, 6, 0};
constexpr BoolSetting kGains{"Settings", "RGBGain", false, true};
constexpr TextSetting kExtension{"titleext", "ext", "tif", "png"};
} // namespace

TEST(Profile, ValuesComeBackAfterARestart)
{
    const QTemporaryDir folder;
    // The folders don't exist yet; Save has to make them.
    const QString file = folder.filePath(u"new/folder/a.conf"_s);
    const QByteArray binary("\0\xFF\n,", 4);
    const QString text = u" a, \"b\" \u00B5m @x\\y"_s;
    {
        Profile profile(file, false);
        profile.WriteProfileInt(u"pddll/Adjust"_s, u"Gamma"_s, -1);
        profile.WriteProfileString(u"General"_s, u"Text"_s, text);
        profile.WriteProfileBinary(u"x"_s, u"Bytes"_s, binary);
        profile.Set(kGains, true);
        profile.Save();
    }
    Profile profile(file, false);
    EXPECT_EQ(profile.GetProfileInt(u"PDDLL/adjust"_s, u"gamma"_s, 5), -1);
    EXPECT_EQ(profile.GetProfileString(u"general"_s, u"TEXT"_s), text);
    EXPECT_EQ(profile.GetProfileBinary(u"X"_s, u"bytes"_s), binary);
    EXPECT_TRUE(profile.Get(kGains));

    // Written under another case, it is still the same value.
    profile.WriteProfileInt(u"PDDLL/ADJUST"_s, u"GAMMA"_s, 7);
    EXPECT_EQ(profile.GetProfileInt(u"pddll/Adjust"_s, u"Gamma"_s, 5), 7);
    // Removing ignores case like reading does, and a name that isn't there does no harm.
    profile.Remove(u"pddll/adjust"_s, u"gamma"_s);
    profile.Remove(u"pddll/adjust"_s, u"never there"_s);
    profile.Save();
    EXPECT_EQ(Profile(file, false).GetProfileInt(u"pddll/Adjust"_s, u"Gamma"_s, 5), 5);
    EXPECT_EQ(Profile(file, false).GetProfileString(u"General"_s, u"Text"_s), text);
}

TEST(Profile, DefaultsAndRanges)
{
    const QTemporaryDir folder;
    Profile microscope(folder.filePath(u"m"_s), false), astronomy(folder.filePath(u"a"_s), true);
    EXPECT_EQ(microscope.Get(kFormat), 4);
    EXPECT_EQ(astronomy.Get(kFormat), 0);
    EXPECT_TRUE(astronomy.Get(kGains));
    EXPECT_EQ(astronomy.Get(kExtension), u"png"_s);
    // A number out of range becomes the nearest limit, 6, while text that is no number gives the
    // default, 4.
    microscope.Set(kFormat, 99);
    EXPECT_EQ(microscope.Get(kFormat), 6);
    microscope.WriteProfileString(u"Auto"_s, u"filenameFormat"_s, u"no number"_s);
    EXPECT_EQ(microscope.Get(kFormat), 4);
}

TEST(Profile, WritesWhatQSettingsWrites)
{
    const QTemporaryDir folder;
    const QString ours = folder.filePath(u"a"_s), qts = folder.filePath(u"b"_s);
    // The file already has a comment, a list, a typed value and a section that loses its only
    // entry. Both sides have to treat them alike, down to the byte.
    const QByteArray before = "; by hand\n[z]\nlist=a, b\nsize=@Size(3 4)\n\n[General]\nplain=1\n\n[gone]\nx=1\n";
    const QString texts[] = {u""_s, u" a, \"b\"\n=;\u00B5m\\x"_s, u"@x"_s, QString(20'000, u'x')};
    ReplaceFile(ours, before);
    ReplaceFile(qts, before);
    QSettings settings(qts, QSettings::IniFormat);
    Profile profile(ours, false);
    for (const QString& text : texts) {
        // The lengths 0, 14, 2 and 20000 give each text a section of its own.
        const QString section = u"\u00E9 %1/sub"_s.arg(text.size()), name = u"a b/c"_s;
        profile.WriteProfileString(section, name, text);
        profile.WriteProfileBinary(u"General"_s, section, text.toUtf8());
        profile.WriteProfileInt(u"~"_s, section, -1);
        settings.setValue(section + u'/' + name, text);
        settings.setValue(u"General/"_s + section, text.toUtf8());
        settings.setValue(u"~/"_s + section, -1);
    }
    profile.Remove(u"gone"_s, u"x"_s);
    settings.remove(u"gone/x"_s);
    profile.Save();
    settings.sync();
    EXPECT_EQ(ReadWholeFile(ours), ReadWholeFile(qts));
    EXPECT_EQ(QDir(folder.path()).entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot).size(), 2);
}

TEST(Profile, KeepsWhatAnotherCopyOfTheProgramWrites)
{
    const QTemporaryDir folder;
    const QString file = folder.filePath(u"a"_s);
    // Both start without a file. Save has to take in what the other one has stored, and not just
    // write its own values.
    Profile one(file, false), other(file, false);
    one.Set(kFormat, 1);
    one.Save();
    other.Set(kExtension, u"jpg"_s);
    other.Save();
    EXPECT_EQ(other.Get(kFormat), 1);
    one.Set(kGains, true);
    one.Save();
    EXPECT_EQ(one.Get(kExtension), u"jpg"_s);
    EXPECT_EQ(ReadWholeFile(file), "[Auto]\nfilenameFormat=1\n\n[Settings]\nRGBGain=1\n\n[titleext]\next=jpg\n");
}

TEST(Profile, WhatIsWrittenAsItWasReadLeavesTheValuesOfOthers)
{
    const QTemporaryDir folder;
    const QString file = folder.filePath(u"a"_s);
    ReplaceFile(file, "[Auto]\nfilenameFormat=3\n");
    Profile one(file, false), other(file, false);
    const int format = other.Get(kFormat);
    const QString extension = other.Get(kExtension); // the default: the file has none
    const bool gains = other.Get(kGains);
    one.Set(kFormat, 1);
    one.Set(kExtension, u"jpg"_s);
    one.Save();
    // 3 and "tif" are what this copy has read, so they count as unchanged and don't replace 1 and
    // "jpg". RGBGain is stored although it equals the default, as the file has no value for it.
    other.Set(kFormat, format); // as at exit
    other.Set(kExtension, extension);
    other.Set(kGains, gains);
    other.Save();
    EXPECT_EQ(ReadWholeFile(file), "[Auto]\nfilenameFormat=1\n\n[Settings]\nRGBGain=0\n\n[titleext]\next=jpg\n");

    one.Set(kFormat, 2);
    one.Save();
    other.Refresh();
    EXPECT_TRUE(WaitUntil([&] { return other.Get(kFormat) == 2; }));
    // This copy has read 2 by now, so 3 is a change and replaces it.
    other.Set(kFormat, format); // the user has seen the new one, and wants the old one
    other.Save();
    EXPECT_EQ(Profile(file, false).Get(kFormat), format);
}

// As one that the program left on another computer, which nobody can ask whether it still runs.
TEST(Profile, ALockedFileKeepsNobodyWaiting)
{
    const QTemporaryDir folder;
    const QString file = folder.filePath(u"a"_s), lock = file + u".lock"_s;
    ReplaceFile(file, "[Auto]\nfilenameFormat=3\n");
    ReplaceFile(lock, "4242\norvalen\nelsewhere\n\n\n");
    // The clock starts before the constructor, because loading must not wait for the lock either.
    QElapsedTimer timer;
    timer.start();
    Profile profile(file, false);
    EXPECT_EQ(profile.Get(kFormat), 3);
    profile.Set(kFormat, 2);
    EXPECT_EQ(profile.Get(kFormat), 2);
    EXPECT_LT(timer.elapsed(), 4000) << "the lock counts for 5 s";
    QFile::remove(lock);
    // Save isn't called: the change stays in memory and is written once the lock is gone.
    EXPECT_TRUE(WaitUntil([&] { return ReadWholeFile(file) == "[Auto]\nfilenameFormat=2\n"; })) << "by itself";
}

// A terminated program doesn't wait for ever, and each step may take a second on a network drive.
TEST(Profile, TakesFewStepsOnItsDrive)
{
    const QTemporaryDir folder;
    Profile profile(folder.filePath(u"a"_s), false);
    // IN_NONBLOCK lets read() fail when nothing was created, instead of hanging the test.
    const int watch = inotify_init1(IN_CLOEXEC | IN_NONBLOCK);
    ASSERT_GE(inotify_add_watch(watch, QFile::encodeName(folder.path()).constData(), IN_CREATE), 0);
    profile.Set(kFormat, 1);
    profile.Save();
    alignas(inotify_event) std::array<char, 4096> events{};
    const ssize_t size = read(watch, events.data(), events.size());
    close(watch);
    ASSERT_GT(size, 0);
    for (ssize_t at = 0; at < size;) {
        const auto* event = reinterpret_cast<const inotify_event*>(events.data() + at);
        EXPECT_FALSE(event->mask & IN_ISDIR) << event->name << ": its files are on that drive, too";
        // A record is followed by a name of len bytes, so the next one starts behind both.
        at += ssize_t(sizeof(inotify_event) + event->len);
    }
}

TEST(Profile, AFullDiskKeepsTheOldFileAndIsReportedOnce)
{
    const QTemporaryDir folder;
    const QString file = folder.filePath(u"a"_s), text(16'000, u'x');
    Profile profile(file, false);
    profile.Set(kFormat, 1);
    profile.Save();
    const QByteArray before = ReadWholeFile(file);
    std::atomic<int> reports = 0;
    // The reporter refers to a local counter, so it has to be taken away before the test ends. The
    // counter is atomic because a report may come from another thread.
    SetFailureReporter([&](const Failure& failure) { reports += QByteArray(failure.Key()) == "ids_settingsnotsaved"; });
    {
        // The old file fits into this, but not one with the 16,000 characters of the new value.
        const SmallDisk disk(rlim_t(before.size() + 1000));
        // The pause gives the profile time to try saving by itself after each change.
        for (int change = 0; change < 3; ++change) {
            profile.Set(kExtension, text + QString::number(change));
            QThread::msleep(400);
        }
        EXPECT_TRUE(WaitUntil([&] { return reports > 0; }));
        EXPECT_EQ(reports, 1);
        // An explicit Save throws to its caller, although the failure was reported before, and
        // adds nothing to the reports.
        EXPECT_EQ(FailureKeyOf([&] { profile.Save(); }), "ids_settingsnotsaved");
        EXPECT_EQ(ReadWholeFile(file), before);
    }
    // With room again, the last change, the one that ends in 2, is still in memory and gets
    // stored.
    profile.Save();
    EXPECT_EQ(Profile(file, false).Get(kExtension), text + u'2');
    EXPECT_EQ(reports, 1);
    SetFailureReporter({});
}

TEST(Profile, IsSavedWhereTheTemporaryFolderTakesNothing)
{
    const QTemporaryDir folder;
    const QString file = folder.filePath(u"a"_s);
    const auto restore = qScopeGuard([before = qgetenv("TMPDIR")] { qputenv("TMPDIR", before); });
    // No file can be made in /proc, so saving by way of the temporary folder would fail. The
    // folder above had to be made first, as QTemporaryDir goes by TMPDIR, too.
    qputenv("TMPDIR", "/proc");
    Profile profile(file, false);
    profile.Set(kFormat, 3);
    profile.Save();
    EXPECT_EQ(Profile(file, false).Get(kFormat), 3);
    EXPECT_EQ(QDir(folder.path()).entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot),
              QStringList(u"a"_s));
}

TEST(Profile, SaysWhenItCannotBeWritten)
{
    Profile profile(u"/proc/nothing/here.conf"_s, false);
    profile.Set(kFormat, 1);
    EXPECT_EQ(FailureKeyOf([&] { profile.Save(); }), "ids_settingsnotsaved");
}
