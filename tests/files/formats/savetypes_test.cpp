/*
 * Checks which file types each edition offers for saving, which numbers they have and which ones
 * are shown for opening. The lists depend on the edition and on the profile, so the tests change a
 * setting and compare again. Types offered by ImageSaveFormats must also be accepted by
 * IsValidSaveExtension, which ties the two together.
 */
#include "files/formats/savetypes.h"

#include "platform/quandril/quandril.h"
#include "testprogram.h"

#include <QTemporaryDir>

using namespace Qt::StringLiterals;

TEST(SaveTypes, WhatCapturesCanBeSavedAs)
{
    const QTemporaryDir folder;
    Profile profile(folder.filePath(u"p.conf"_s), false);
    const QStringList microscope = ImageSaveFormats(profile, false);
    EXPECT_TRUE(microscope.contains(u"jpg (JPEG)"_s));
    EXPECT_FALSE(microscope.contains(u"bmp (BMP)"_s));
    EXPECT_TRUE(ImageSaveFormats(profile, true).contains(u"bmp (BMP)"_s));
    EXPECT_EQ(ImageSaveFormats(profile, true).last(), u"fit (FITS)"_s);
    // This setting brings BMP back to the edition that doesn't offer it by itself. It goes to the
    // end, so the order of the others stays.
    profile.WriteProfileInt(u"Auto"_s, u"BMP"_s, 1);
    EXPECT_EQ(ImageSaveFormats(profile, false), microscope + QStringList(u"bmp (BMP)"_s));
    for (const bool astronomy : {false, true})
        for (const QString& entry : ImageSaveFormats(profile, astronomy))
            EXPECT_TRUE(IsValidSaveExtension(StripFormatDescription(entry), astronomy)) << entry.toStdString();
    EXPECT_EQ(RawSaveFormats(false), QStringList({u"dng (DNG)"_s, u"raw (RAW)"_s}));
    EXPECT_FALSE(IsValidSaveExtension(u"raw"_s, false)) << "not of other images";
    EXPECT_FALSE(IsValidSaveExtension(u"nef"_s, false));
    EXPECT_FALSE(IsValidSaveExtension(u"fits"_s, false));
    EXPECT_FALSE(IsValidSaveExtension({}, false));
}

TEST(SaveTypes, NumbersOfTypes)
{
    // A leading dot and capital letters don't matter, but a blank does. Two types have a number in
    // one edition only: raw in the first and fits in the second. Whatever isn't known gives 0.
    const struct {
        const char* text;
        int microscope, astronomy;
    } rows[] = {
        {"jpg (JPEG)", ImageFormat::Jpeg, ImageFormat::Jpeg},
        {".TIFF", ImageFormat::Tiff, ImageFormat::Tiff},
        {"raw", kRawFileType, 0},
        {"fits", 0, kFitsFileType},
        {"exe", 0, 0},
        {"", 0, 0},
        {" jpg", 0, 0},
    };
    for (const auto& row : rows) {
        EXPECT_EQ(GetFileTypeCode(QString::fromUtf8(row.text), false), row.microscope) << row.text;
        EXPECT_EQ(GetFileTypeCode(QString::fromUtf8(row.text), true), row.astronomy) << row.text;
    }
}

TEST(SaveTypes, TheUserChoosesWhatIsOpened)
{
    const QTemporaryDir folder;
    Profile profile(folder.filePath(u"p.conf"_s), false);
    // Only png is switched off, and the lookup ignores case. A known type without a setting counts
    // as switched on, as "Tif" does below.
    profile.WriteProfileInt(u"filefmt"_s, u"png"_s, 0);
    EXPECT_FALSE(GetExtensionFlag(profile, u"PNG"_s, false));
    EXPECT_TRUE(GetExtensionFlag(profile, u"Tif"_s, false));
    // Recordings of this type belong to the astronomy edition, so the same profile gives different
    // answers.
    EXPECT_TRUE(GetExtensionFlag(profile, u"ser"_s, true));
    EXPECT_FALSE(GetExtensionFlag(profile, u"ser"_s, false));
    EXPECT_TRUE(GetExtensionFlag(profile, u"raw"_s, false)) << "raw captures would be missing in the browser";
    EXPECT_FALSE(GetExtensionFlag(profile, u"exe"_s, false));
}
