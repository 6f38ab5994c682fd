#include "base/profile.h"
#include "testprogram.h"

#include <QTemporaryDir>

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
        ASSERT_TRUE(profile.Save());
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
    EXPECT_TRUE(profile.Save());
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

TEST(Profile, SaysWhenItCannotBeWritten)
{
    Profile profile(u"/proc/nothing/here.conf"_qs, false);
    profile.Set(kFormat, 1);
    EXPECT_FALSE(profile.Save());
}
