#include "files/formats/savetypes.h"

#include "platform/quandril/quandril.h"
#include "testprogram.h"

#include <QTemporaryDir>

TEST(SaveTypes, WhatCapturesCanBeSavedAs)
{
    const QTemporaryDir folder;
    Profile profile(folder.filePath(u"p.conf"_qs), false);
    const QStringList microscope = ImageSaveFormats(profile, false);
    EXPECT_TRUE(microscope.contains(u"jpg (JPEG)"_qs));
    EXPECT_FALSE(microscope.contains(u"bmp (BMP)"_qs));
    EXPECT_TRUE(ImageSaveFormats(profile, true).contains(u"bmp (BMP)"_qs));
    EXPECT_EQ(ImageSaveFormats(profile, true).last(), u"fit (FITS)"_qs);
    profile.WriteProfileInt(u"Auto"_qs, u"BMP"_qs, 1);
    EXPECT_EQ(ImageSaveFormats(profile, false), microscope + QStringList(u"bmp (BMP)"_qs));
    for (const bool astronomy : {false, true})
        for (const QString& entry : ImageSaveFormats(profile, astronomy))
            EXPECT_TRUE(IsValidSaveExtension(StripFormatDescription(entry), astronomy)) << entry.toStdString();
    EXPECT_EQ(RawSaveFormats(false), QStringList({u"dng (DNG)"_qs, u"raw (RAW)"_qs}));
    EXPECT_FALSE(IsValidSaveExtension(u"raw"_qs, false)) << "not of other images";
    EXPECT_FALSE(IsValidSaveExtension(u"nef"_qs, false));
    EXPECT_FALSE(IsValidSaveExtension(u"fits"_qs, false));
    EXPECT_FALSE(IsValidSaveExtension({}, false));
}

TEST(SaveTypes, NumbersOfTypes)
{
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
    Profile profile(folder.filePath(u"p.conf"_qs), false);
    profile.WriteProfileInt(u"filefmt"_qs, u"png"_qs, 0);
    EXPECT_FALSE(GetExtensionFlag(profile, u"PNG"_qs, false));
    EXPECT_TRUE(GetExtensionFlag(profile, u"Tif"_qs, false));
    EXPECT_TRUE(GetExtensionFlag(profile, u"ser"_qs, true));
    EXPECT_FALSE(GetExtensionFlag(profile, u"ser"_qs, false));
    EXPECT_TRUE(GetExtensionFlag(profile, u"raw"_qs, false)) << "raw captures would be missing in the browser";
    EXPECT_FALSE(GetExtensionFlag(profile, u"exe"_qs, false));
}
