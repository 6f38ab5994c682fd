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

namespace {
constexpr IntSetting kFormat{"Auto", "filenameFormat", 4, 0, 6, 0};
constexpr BoolSetting kGains{"Settings", "RGBGain", false, true};
constexpr TextSetting kExtension{"titleext", "ext", "tif", "png"};
} // namespace

TEST(Profile, ValuesComeBackAfterARestart)
{
    const QTemporaryDir folder;
    const QString file = folder.filePath(u"new/folder/a.conf"_qs);
    const QByteArray binary("\0\xFF\n,", 4);
    const QString text = u" a, \"b\" \u00B5m @x\\y"_qs;
    {
        Profile profile(file, false);
        profile.WriteProfileInt(u"pddll/Adjust"_qs, u"Gamma"_qs, -1);
        profile.WriteProfileString(u"General"_qs, u"Text"_qs, text);
        profile.WriteProfileBinary(u"x"_qs, u"Bytes"_qs, binary);
        profile.Set(kGains, true);
        profile.Save();
    }
    Profile profile(file, false);
    EXPECT_EQ(profile.GetProfileInt(u"PDDLL/adjust"_qs, u"gamma"_qs, 5), -1);
    EXPECT_EQ(profile.GetProfileString(u"general"_qs, u"TEXT"_qs), text);
    EXPECT_EQ(profile.GetProfileBinary(u"X"_qs, u"bytes"_qs), binary);
    EXPECT_TRUE(profile.Get(kGains));

    // Written under another case, it is still the same value.
    profile.WriteProfileInt(u"PDDLL/ADJUST"_qs, u"GAMMA"_qs, 7);
    EXPECT_EQ(profile.GetProfileInt(u"pddll/Adjust"_qs, u"Gamma"_qs, 5), 7);
    profile.Remove(u"pddll/adjust"_qs, u"gamma"_qs);
    profile.Remove(u"pddll/adjust"_qs, u"never there"_qs);
    profile.Save();
    EXPECT_EQ(Profile(file, false).GetProfileInt(u"pddll/Adjust"_qs, u"Gamma"_qs, 5), 5);
    EXPECT_EQ(Profile(file, false).GetProfileString(u"General"_qs, u"Text"_qs), text);
}

TEST(Profile, DefaultsAndRanges)
{
    const QTemporaryDir folder;
    Profile microscope(folder.filePath(u"m"_qs), false), astronomy(folder.filePath(u"a"_qs), true);
    EXPECT_EQ(microscope.Get(kFormat), 4);
    EXPECT_EQ(astronomy.Get(kFormat), 0);
    EXPECT_TRUE(astronomy.Get(kGains));
    EXPECT_EQ(astronomy.Get(kExtension), u"png"_qs);
    microscope.Set(kFormat, 99);
    EXPECT_EQ(microscope.Get(kFormat), 6);
    microscope.WriteProfileString(u"Auto"_qs, u"filenameFormat"_qs, u"no number"_qs);
    EXPECT_EQ(microscope.Get(kFormat), 4);
}

TEST(Profile, WritesWhatQSettingsWrites)
{
    const QTemporaryDir folder;
    const QString ours = folder.filePath(u"a"_qs), qts = folder.filePath(u"b"_qs);
    const QByteArray before = "; by hand\n[z]\nlist=a, b\nsize=@Size(3 4)\n\n[General]\nplain=1\n\n[gone]\nx=1\n";
    const QString texts[] = {u""_qs, u" a, \"b\"\n=;\u00B5m\\x"_qs, u"@x"_qs, QString(20'000, u'x')};
    ReplaceFile(ours, before);
    ReplaceFile(qts, before);
    QSettings settings(qts, QSettings::IniFormat);
    Profile profile(ours, false);
    for (const QString& text : texts) {
        const QString section = u"\u00E9 %1/sub"_qs.arg(text.size()), name = u"a b/c"_qs;
        profile.WriteProfileString(section, name, text);
        profile.WriteProfileBinary(u"General"_qs, section, text.toUtf8());
        profile.WriteProfileInt(u"~"_qs, section, -1);
        settings.setValue(section + u'/' + name, text);
        settings.setValue(u"General/"_qs + section, text.toUtf8());
        settings.setValue(u"~/"_qs + section, -1);
    }
    profile.Remove(u"gone"_qs, u"x"_qs);
    settings.remove(u"gone/x"_qs);
    profile.Save();
    settings.sync();
    EXPECT_EQ(ReadWholeFile(ours), ReadWholeFile(qts));
    EXPECT_EQ(QDir(folder.path()).entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot).size(), 2);
}

TEST(Profile, KeepsWhatAnotherCopyOfTheProgramWrites)
{
    const QTemporaryDir folder;
    const QString file = folder.filePath(u"a"_qs);
    Profile one(file, false), other(file, false);
    one.Set(kFormat, 1);
    one.Save();
    other.Set(kExtension, u"jpg"_qs);
    other.Save();
    EXPECT_EQ(other.Get(kFormat), 1);
    one.Set(kGains, true);
    one.Save();
    EXPECT_EQ(one.Get(kExtension), u"jpg"_qs);
    EXPECT_EQ(ReadWholeFile(file), "[Auto]\nfilenameFormat=1\n\n[Settings]\nRGBGain=1\n\n[titleext]\next=jpg\n");
}

TEST(Profile, WhatIsWrittenAsItWasReadLeavesTheValuesOfOthers)
{
    const QTemporaryDir folder;
    const QString file = folder.filePath(u"a"_qs);
    ReplaceFile(file, "[Auto]\nfilenameFormat=3\n");
    Profile one(file, false), other(file, false);
    const int format = other.Get(kFormat);
    const QString extension = other.Get(kExtension); // the default: the file has none
    const bool gains = other.Get(kGains);
    one.Set(kFormat, 1);
    one.Set(kExtension, u"jpg"_qs);
    one.Save();
    other.Set(kFormat, format); // as at exit
    other.Set(kExtension, extension);
    other.Set(kGains, gains);
    other.Save();
    EXPECT_EQ(ReadWholeFile(file), "[Auto]\nfilenameFormat=1\n\n[Settings]\nRGBGain=0\n\n[titleext]\next=jpg\n");

    one.Set(kFormat, 2);
    one.Save();
    other.Refresh();
    EXPECT_TRUE(WaitUntil([&] { return other.Get(kFormat) == 2; }));
    other.Set(kFormat, format); // the user has seen the new one, and wants the old one
    other.Save();
    EXPECT_EQ(Profile(file, false).Get(kFormat), format);
}

// As one that the program left on another computer, which nobody can ask whether it still runs.
TEST(Profile, ALockedFileKeepsNobodyWaiting)
{
    const QTemporaryDir folder;
    const QString file = folder.filePath(u"a"_qs), lock = file + u".lock"_qs;
    ReplaceFile(file, "[Auto]\nfilenameFormat=3\n");
    ReplaceFile(lock, "4242\norvalen\nelsewhere\n\n\n");
    QElapsedTimer timer;
    timer.start();
    Profile profile(file, false);
    EXPECT_EQ(profile.Get(kFormat), 3);
    profile.Set(kFormat, 2);
    EXPECT_EQ(profile.Get(kFormat), 2);
    EXPECT_LT(timer.elapsed(), 4000) << "the lock counts for 5 s";
    QFile::remove(lock);
    EXPECT_TRUE(WaitUntil([&] { return ReadWholeFile(file) == "[Auto]\nfilenameFormat=2\n"; })) << "by itself";
}

// A terminated program doesn't wait for ever, and each step may take a second on a network drive.
TEST(Profile, TakesFewStepsOnItsDrive)
{
    const QTemporaryDir folder;
    Profile profile(folder.filePath(u"a"_qs), false);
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
        at += ssize_t(sizeof(inotify_event) + event->len);
    }
}

TEST(Profile, AFullDiskKeepsTheOldFileAndIsReportedOnce)
{
    const QTemporaryDir folder;
    const QString file = folder.filePath(u"a"_qs), text(16'000, u'x');
    Profile profile(file, false);
    profile.Set(kFormat, 1);
    profile.Save();
    const QByteArray before = ReadWholeFile(file);
    std::atomic<int> reports = 0;
    SetFailureReporter([&](const Failure& failure) { reports += QByteArray(failure.Key()) == "ids_settingsnotsaved"; });
    {
        const SmallDisk disk(rlim_t(before.size() + 1000));
        for (int change = 0; change < 3; ++change) {
            profile.Set(kExtension, text + QString::number(change));
            QThread::msleep(400);
        }
        EXPECT_TRUE(WaitUntil([&] { return reports > 0; }));
        EXPECT_EQ(reports, 1);
        EXPECT_EQ(FailureKeyOf([&] { profile.Save(); }), "ids_settingsnotsaved");
        EXPECT_EQ(ReadWholeFile(file), before);
    }
    profile.Save();
    EXPECT_EQ(Profile(file, false).Get(kExtension), text + u'2');
    EXPECT_EQ(reports, 1);
    SetFailureReporter({});
}

TEST(Profile, IsSavedWhereTheTemporaryFolderTakesNothing)
{
    const QTemporaryDir folder;
    const QString file = folder.filePath(u"a"_qs);
    const auto restore = qScopeGuard([before = qgetenv("TMPDIR")] { qputenv("TMPDIR", before); });
    qputenv("TMPDIR", "/proc");
    Profile profile(file, false);
    profile.Set(kFormat, 3);
    profile.Save();
    EXPECT_EQ(Profile(file, false).Get(kFormat), 3);
    EXPECT_EQ(QDir(folder.path()).entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot),
              QStringList(u"a"_qs));
}

TEST(Profile, SaysWhenItCannotBeWritten)
{
    Profile profile(u"/proc/nothing/here.conf"_qs, false);
    profile.Set(kFormat, 1);
    EXPECT_EQ(FailureKeyOf([&] { profile.Save(); }), "ids_settingsnotsaved");
}
