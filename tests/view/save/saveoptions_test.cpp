#include "view/save/saveoptions.h"
#include "widgets/numedit.h"

#include "image/convert.h"
#include "image/dib.h"
#include "testprogram.h"
#include "view/fakeshell.h"
#include "view/save/batchsavedlg.h"
#include "view/save/captureoptions.h"
#include "view/save/savedlg.h"

#include "view/save/rawheaderedit.h"

#include <QCheckBox>
#include <QMenu>
#include <QPushButton>
#include <QTableWidget>
#include <QTest>

TEST(SaveOptions, EachFormatKeepsItsLastChoice)
{
    FakeShell shell;
    Profile& profile = shell.GetServices().profile;
    EXPECT_EQ(LoadSaveOptions(profile, ImageFormat::Jpeg), varno_get_default(ImageFormat::Jpeg));
    StoreSaveOptions(profile, ImageFormat::Jpeg, {.quality = 61});
    StoreSaveOptions(profile, ImageFormat::WebP, {.quality = 70, .lossless = false});
    StoreSaveOptions(profile, ImageFormat::Tiff, {.tiff = TiffCompression::Deflate});
    const SaveOptions fits{.fits = FitsCompression::Rice, .zeroPadding = false};
    StoreSaveOptions(profile, kFitsFileType, fits);
    EXPECT_EQ(LoadSaveOptions(profile, kFitsFileType), fits);
    EXPECT_EQ(AutomaticSaveOptions(profile, kFitsFileType), SaveOptions{.zeroPadding = false});
    EXPECT_EQ(LoadSaveOptions(profile, ImageFormat::Jpeg).quality, 61);
    EXPECT_EQ(LoadSaveOptions(profile, ImageFormat::WebP), (SaveOptions{.quality = 70, .lossless = false}));
    EXPECT_EQ(LoadSaveOptions(profile, ImageFormat::Tiff).tiff, TiffCompression::Deflate);
}

TEST(SaveOptions, LossesAreThoseOfThePicture)
{
    FakeShell shell; // the texts
    const struct {
        const char* what;
        int format, bitCount;
        bool measured;
        int losses;
    } rows[] = {
        {"12 bits in JPEG", ImageFormat::Jpeg, 12, false, 1},
        {"8 bits in JPEG: only what the quality costs", ImageFormat::Jpeg, 24, true, 0},
        {"48 bits in PNG", ImageFormat::Png, 48, true, 0},
        {"colours in GIF", ImageFormat::Gif, 24, false, 1},
        {"a palette in GIF", ImageFormat::Gif, 8, false, 0},
        {"measurements in PNM", ImageFormat::Pnm, 24, true, 1},
        {"16 bits in FITS", kFitsFileType, 48, false, 0},
        {"everything in the complete format", kCompleteFormat, 48, true, 0},
    };
    for (const auto& row : rows) {
        const ImageInfo info{.measurementBlob = row.measured ? "marks" : ""};
        EXPECT_EQ(LossesOf(row.format, PackedDib(2, 2, row.bitCount), info).size(), row.losses) << row.what;
    }
}

TEST(SaveOptions, AutomaticNamesTakeATypeThatHoldsThePicture)
{
    for (const bool astronomy : {false, true}) {
        const auto extension = [&](const char* chosen, int bitCount) {
            return LosslessExtension(QLatin1String(chosen), PackedDib(2, 2, bitCount), {}, astronomy).toStdString();
        };
        EXPECT_EQ(extension("jpg", 24), "jpg");
        EXPECT_EQ(extension("png", 48), "png");
        EXPECT_EQ(extension("jpg", 48), astronomy ? "fit" : "tif");
    }
}

TEST(SaveOptions, TheDialogGivesWhatWasChosen)
{
    FakeShell shell;
    CSaveDlg dialog(nullptr, *GetFormatInfo(ImageFormat::WebP), ChoicesOf(ImageFormat::WebP),
                    {.quality = 80, .lossless = true}, {});
    auto* quality = dialog.findChild<CNumEdit*>();
    EXPECT_FALSE(quality->isEnabled());
    dialog.findChild<QCheckBox*>()->setChecked(false);
    ASSERT_TRUE(quality->isEnabled());
    quality->SetValue(55);
    EXPECT_EQ(dialog.Options(), (SaveOptions{.quality = 55, .lossless = false}));
}

TEST(SaveOptions, TheHeaderOfRawFilesIsLaidOut)
{
    FakeShell shell;
    CRawHeaderEdit edit(kNoRawHeader);
    edit.show();
    auto* list = edit.findChild<QTableWidget*>();
    const auto button = [&](const char* text) {
        const auto buttons = edit.findChildren<QPushButton*>();
        return *std::ranges::find(buttons, QLatin1String(text), &QPushButton::text);
    };
    EXPECT_FALSE(button("&Up")->isEnabled() || button("&Down")->isEnabled()) << "no field is selected";
    list->selectRow(0); // the width
    for (const char* text : {"&Down", "&Down", "&Up"})
        button(text)->click();

    const auto choose = [&](int row, const char* bytes) {
        const QPoint cell = list->visualItemRect(list->item(row, 1)).center();
        QTest::mouseClick(list->viewport(), Qt::LeftButton, {}, cell);
        const auto* menu = qobject_cast<QMenu*>(QApplication::activePopupWidget());
        if (!menu) return false; // the total has none
        const auto actions = menu->actions();
        QAction* action = *std::ranges::find(actions, QLatin1String(bytes), &QAction::text);
        const bool isOffered = action->isEnabled();
        action->trigger();
        QApplication::activePopupWidget()->close();
        return isOffered;
    };
    EXPECT_TRUE(choose(0, "&2 Bytes"));
    EXPECT_TRUE(choose(1, "&4 Bytes"));
    EXPECT_FALSE(choose(2, "&2 Bytes")) << "the letters of the color filters are four";
    EXPECT_TRUE(choose(3, "&1 Byte"));
    EXPECT_FALSE(choose(6, "&1 Byte"));
    EXPECT_EQ(edit.Header(), (RawHeader{{{1, 2}, {0, 4}, {2, 0}, {3, 1}, {4, 0}, {5, 0}}}));
    EXPECT_EQ(list->item(6, 1)->text(), u"7");
    button("&Reset")->click();
    EXPECT_EQ(edit.Header(), kNoRawHeader);
    EXPECT_EQ(list->item(6, 1)->text(), u"0");
}

TEST(CaptureOptions, MonochromePicturesHaveOneChannelOrThree)
{
    const struct {
        int bits, single, three;
    } rows[] = {{8, 8, 24}, {24, 8, 24}, {16, 16, 48}};
    for (const auto& [bits, single, three] : rows) {
        SCOPED_TRACE(bits);
        const PackedDib picture(4, 2, bits);
        EXPECT_EQ(CaptureOptions{.singleChannel = true}.Apply(picture, true).BitCount(), single);
        EXPECT_EQ(CaptureOptions{.singleChannel = false}.Apply(picture, true).BitCount(), three);
        EXPECT_EQ(CaptureOptions{.singleChannel = true}.Apply(picture, false).BitCount(), bits);
    }
    PackedDib negative(4, 2, 8);
    DibInvert(negative);
    EXPECT_TRUE(IsGrayscaleDib(CaptureOptions{.singleChannel = true}.Apply(negative, true)));
}
