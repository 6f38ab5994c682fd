/*
 * Runs the stitching and HDR commands in a fake shell, with callbacks that play the user in their
 * dialogs, and then calls the workers behind them directly. The pictures are mostly tiles cut from
 * one scene, so the right mosaic is known beforehand. A callback serves only while its WithDialogs
 * object lives, which is why these objects are made before Run is called. Images come from open
 * windows, from the selection of a list or from load functions.
 */
#include "multi/stitch/commands.h"

#include "files/formats/storeddepth.h"
#include "image/convert.h"
#include "image/dib.h"
#include "modal.h"
#include "multi/listwindow.h"
#include "multi/stitch/stitchpropertysheet.h"
#include "multi/stitch/workers.h"
#include "platform/glossan/glossan.h"
#include "platform/sebrinox/scene.h"
#include "testprogram.h"
#include "view/fakeshell.h"
#include "view/stillimage.h"

#include <QComboBox>
#include <QDialogButtonBox>
#include <QListWidget>
#include <QMessageBox>
#include <QPushButton>
#include <QSlider>

using namespace Qt::StringLiterals;

namespace {
// Cuts 160 columns out of a scene 260 wide, so left may be 100 at most. Tiles at 0 and 100 share
// columns 100 to 159 and join to the whole scene; tiles of different seeds have nothing in common.
PackedDib Tile(int left, int bitCount = 24, int seed = 1)
{
    return DibOfScene(Blotches({260, 120}, seed).colRange(left, left + 160), bitCount, SampleMax(bitCount));
}

// The reader notes and accepts message boxes, so that none can block a command. It is declared
// after messages because its callback writes there, and is therefore destroyed first.
struct StitchCommands : testing::Test {
    FakeShell shell;
    QStringList messages;
    WithDialogs<QMessageBox> reader{[this](QMessageBox& box) {
        messages << box.text();
        box.accept();
    }};

    void Open(const QString& title, PackedDib image, double scale = 0)
    {
        NewImage opened{.image = std::move(image), .title = title, .scale = scale};
        // Fitting may change both the pixels and the info, so it has to happen before the image is
        // moved into the window.
        FitDisplayDepth(opened.image, opened.info);
        shell.OpenImageWindow(std::move(opened));
    }
    // Is built anew for each use, because a command that opens its result changes the active
    // window.
    Target Front() { return {shell, shell.ActiveWindow(), shell.ActiveWindow()->View()}; }
    void StitchAll()
    {
        const WithDialogs<QWizard> user([](QWizard& wizard) {
            // Nothing is chosen yet, so there is no way on until addAll has filled the list.
            EXPECT_FALSE(wizard.button(QWizard::NextButton)->isEnabled());
            PressButton(wizard, "addAll");
            wizard.next();
            EXPECT_TRUE(wizard.button(QWizard::FinishButton)->isVisible());
            wizard.accept();
        });
        ::Run(StitchCommand(), Front());
    }
    // Gives the titles that the wizard lists and then cancels it, so no window is opened and the
    // next call finds the same state. The result stays empty if no wizard appears.
    QStringList Offered()
    {
        QStringList titles;
        const WithDialogs<QWizard> user([&](QWizard& wizard) {
            const auto* list = wizard.findChild<QListWidget*>(u"available"_s);
            for (int row = 0; row < list->count(); ++row)
                titles << list->item(row)->text();
            wizard.reject();
        });
        ::Run(StitchCommand(), Front());
        return titles;
    }
};

TEST_F(StitchCommands, TheImageInFrontDecidesWhichOnesAreOffered)
{
    // The brightest sample, 900, needs 10 bits, as 511 < 900 <= 1023. The image is still grouped
    // by the 16 bits it is stored with, next to the deep grey one.
    const PackedDib dark = DibOfScene(Blotches({60, 60}, 1), 48, 900); // is shown with 10 bits
    for (const auto& [title, image] : {std::pair(u"1 bit"_s, PackedDib(60, 60, 1)),
                                       {u"deep grey"_s, Tile(0, 16)},
                                       {u"12 bits"_s, Tile(0, 36)},
                                       {u"grey"_s, Tile(0, 8)},
                                       {u"dark"_s, dark},
                                       {u"colour"_s, Tile(0)}})
        Open(title, image);
    // Grey and colour of one sample depth go together. The image of 36 bits is the only one with
    // 12 bits a sample, so it has no partner and the commands are disabled with a hint.
    const QStringList eight{u"grey"_s, u"colour"_s}, sixteen{u"deep grey"_s, u"dark"_s};
    for (const auto& [inFront, offered] :
         {std::pair(0, sixteen), {1, sixteen}, {2, {}}, {3, eight}, {4, sixteen}, {5, eight}}) {
        shell.Activate(shell.Windows()[inFront]);
        SCOPED_TRACE(inFront);
        for (const Command& command : {StitchCommand(), HdrCommand()}) {
            EXPECT_EQ(IsEnabled(command, Front()), !offered.isEmpty());
            EXPECT_EQ(command.hint(Front()), offered.isEmpty() ? glossan_string("ids_needsmatch") : QString());
        }
        EXPECT_EQ(Offered(), offered);
    }
}

TEST_F(StitchCommands, OpensTheCalibratedMosaicAndNamesWhatWasLeftOut)
{
    // Seed 2 shares nothing with the other tiles, so this image is left out. Its scale of 777 must
    // not reach the mosaic either.
    Open(u"stranger"_s, Tile(0, 24, 2), 777);
    Open(u"right"_s, Tile(100), 5000);
    Open(u"left"_s, Tile(0), 5000);
    StitchAll();
    ASSERT_EQ(shell.Windows().size(), 4);
    // The right tile starts at column 100 and is 160 wide, which gives 100 + 160 = 260.
    EXPECT_EQ(Front().view->Source().Size(), QSize(260, 120));
    EXPECT_EQ(Front().view->Source().Scale(), 5000);
    ASSERT_EQ(messages.size(), 1);
    EXPECT_TRUE(messages[0].endsWith(u":\nstranger")) << qPrintable(messages[0]);
}

TEST_F(StitchCommands, ReportsImagesThatDoNotJoin)
{
    Open(u"a"_s, Tile(0, 24, 2));
    Open(u"b"_s, Tile(0));
    StitchAll();
    EXPECT_EQ(shell.Windows().size(), 2);
    EXPECT_EQ(shell.failures, QStringList{u"ids_stitchfail"_s});
}

TEST_F(StitchCommands, WizardStoresAPageWhenItIsLeftButNotOnCancel)
{
    CStitchPropertySheet sheet(nullptr, shell.GetServices().profile);
    sheet.show();
    sheet.findChild<QComboBox*>(u"Wraptype"_s)->setCurrentIndex(3);
    sheet.next();
    EXPECT_EQ(sheet.Options().projection, StitchProjection::Fisheye);
    auto* blend = sheet.findChild<QSlider*>(u"blendstrength"_s);
    blend->setValue(40);
    // Going back stores the page too, not only going on.
    sheet.back();
    EXPECT_EQ(sheet.Options().blendStrength, 40);
    sheet.next();
    PressButton(*sheet.currentPage(), "defaults");
    EXPECT_EQ(blend->value(), 5);
    // The defaults had only reached the slider. Cancelling drops them, so the stored strength is
    // still 40 and not 5.
    sheet.reject();
    EXPECT_EQ(sheet.Options().blendStrength, 40);

    // A rejected QWizard starts again at its first page, the one with the projection. There the
    // defaults replace Fisheye, and accept stores the page.
    sheet.show();
    PressButton(*sheet.currentPage(), "defaults");
    sheet.accept();
    EXPECT_EQ(sheet.Options().projection, StitchProjection::Cylindrical);
}

TEST_F(StitchCommands, HdrTakesImagesOfOneSizeAndTheScaleOfTheFirst)
{
    Open(u"a"_s, Tile(0), 5000);
    Open(u"b"_s, Tile(0), 777);
    const WithDialogs<QDialog> user([](QDialog& dialog) {
        // The callback sees every kind of QDialog, so those without an image list are passed over.
        if (!dialog.findChild<QListWidget*>()) return;
        QPushButton* ok = dialog.findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Ok);
        EXPECT_FALSE(ok->isEnabled());
        PressButton(dialog, "addAll");
        ok->click();
    });
    ::Run(HdrCommand(), Front());
    ASSERT_EQ(shell.Windows().size(), 3);
    // The scale is that of the first image, not the 777 of the one opened last.
    EXPECT_EQ(Front().view->Source().Scale(), 5000);
}

// The load function holds its own copy of the image, so it can be called after the argument is
// gone. All such images share one title, which is what leftOut reports.
ChosenImage Listed(const PackedDib& image, int binning = 0)
{
    return {.title = u"listed"_s, .load = [=](Progress&) {
                return LoadedImage{image, {.capture = {.binning = binning}}};
            }};
}

TEST_F(StitchCommands, TakeTheSelectionOfAListAndKeepItsBinningForLaterCalibrations)
{
    ListWindow strip(WindowKind::Strip);
    strip.selected = {Listed(Tile(0), 2), Listed(Tile(100), 2)};
    // The selection is already in the wizard, so it can be accepted at once.
    const WithDialogs<QWizard> user([](QWizard& wizard) { wizard.accept(); });
    // Stitching places the tiles side by side to 260 columns, while HDR lays them over each other
    // and keeps their 160.
    for (const auto& [command, width] : {std::pair(StitchCommand(), 260), {HdrCommand(), 160}}) {
        ASSERT_TRUE(::Run(command, {shell, &strip, nullptr}));
        EXPECT_EQ(Front().view->Source().Size(), QSize(width, 120));
        EXPECT_EQ(Front().view->Still()->Info().capture.sensorRatio, 2);
    }
}

TEST(UnselectedImages, AreAllTakenOnlyWhenTheUserAgrees)
{
    FakeShell shell;
    ListWindow browser(WindowKind::Browser);
    browser.all = {Listed(Tile(0)), Listed(Tile(0)), Listed(Tile(0))};
    for (const auto& [answer, windows] : {std::pair(QMessageBox::No, 0), {QMessageBox::Yes, 1}}) {
        QStringList questions;
        // The answer is copied into the callback under its own name, as not every compiler lets a
        // lambda capture a structured binding by reference.
        const WithDialogs<QMessageBox> user([&, answer = answer](QMessageBox& box) {
            questions << box.text();
            box.button(answer)->click();
        });
        // Saying no is no failure: the command ends without an exception and opens nothing, so the
        // shell still has 0 windows when the second round starts.
        EXPECT_NO_THROW(::Run(HdrCommand(), {shell, &browser, nullptr}));
        EXPECT_EQ(questions, QStringList{glossan_string("ids_combineall", {u"3"_s})});
        EXPECT_EQ(shell.Windows().size(), windows);
    }
}

TEST_F(StitchCommands, HdrOfTheStripHasTheScaleOfTheLast)
{
    ListWindow strip(WindowKind::Strip);
    strip.selected = {Listed(Tile(0)), Listed(Tile(0))};
    strip.selected[0].scale = 5000;
    strip.selected[1].scale = 777;
    // The strip takes 777 from its last image, whereas the dialog above takes the scale of the
    // first.
    ASSERT_TRUE(::Run(HdrCommand(), {shell, &strip, nullptr}));
    EXPECT_EQ(Front().view->Source().Scale(), 777);
}

TEST(StitchWorkers, GreyStaysGreyAndJoinsColourOfItsDepth)
{
    Progress progress;
    // Bits of the left tile, of the right tile and of the result. One colour image makes the
    // result colour with the same bits a sample: 16 and 48 give 48, 36 and 12 give 36.
    for (const auto& [left, right, joined] :
         {std::array{8, 8, 8}, {8, 24, 24}, {12, 12, 12}, {16, 16, 16}, {16, 48, 48}, {36, 12, 36}}) {
        SCOPED_TRACE(left + 100 * right);
        const PackedDib truth = DibOfScene(Blotches({260, 120}, 1), joined, SampleMax(joined));
        const auto stitched = StitchImageWorker({Listed(Tile(0, left)), Listed(Tile(100, right))}, {}, progress);
        // The shared columns are equal in both tiles, so blending them must leave no trace and the
        // mosaic has to equal the uncut scene.
        EXPECT_TRUE(SameImage(stitched.image, truth));
        const auto merged = HdrWorker({Listed(Tile(0, left)), Listed(Tile(0, right))}, progress);
        EXPECT_TRUE(SameImage(merged.image, Tile(0, joined)));
    }
}

TEST(StitchWorkers, GreyFilesWithAPaletteAreGrey)
{
    Progress progress;
    QList<ChosenImage> files;
    for (const int left : {0, 100}) {
        PackedDib negative = Tile(left, 8);
        DibInvert(negative); // in its palette
        files.push_back(Listed(negative));
    }
    EXPECT_TRUE(IsGrayscaleDib(StitchImageWorker(files, {}, progress).image));
    EXPECT_TRUE(IsGrayscaleDib(HdrWorker({files[0], files[0]}, progress).image));
}

TEST(StitchWorkers, ADarkSeriesLooksAsItDoesInItsFiles)
{
    Progress progress;
    const auto faint = [](int left, int white) {
        return Listed(DibOfScene(Blotches({260, 120}, 1).colRange(left, left + 160), 16, white));
    };
    const JoinedImages joined = StitchImageWorker({faint(0, 3000), faint(100, 3000)}, {}, progress);
    // The image is shown with 12 bits, as 2047 < 3000 <= 4095, while the files' 16 bits are
    // remembered for storing.
    EXPECT_EQ(std::pair(joined.image.BitCount(), joined.storedBits), std::pair(12, 16));
}

TEST(StitchWorkers, AFolderIsNotReadOnlyToBeRefused)
{
    Progress progress;
    const ChosenImage left = Listed(Tile(0)), small = Listed(PackedDib(9, 9, 24));
    EXPECT_EQ(FailureKeyOf([&] { BatchHdrWorker({left, Listed(Tile(0, 16)), left}, progress); }), "ids_hdrfail");
    // The second image already has the wrong size, so the series must be refused before the third
    // is loaded. The returned image only gives the lambda its type.
    const ChosenImage unread{.load = [](Progress&) {
        ADD_FAILURE() << "read after the series was refused";
        return LoadedImage();
    }};
    EXPECT_EQ(FailureKeyOf([&] { BatchHdrWorker({left, small, unread}, progress); }), "ids_imagesizemismatch");
}

TEST(StitchWorkers, TellWhichFilesAreOfNoUse)
{
    Progress progress;
    const ChosenImage missing = ImageOfFile(u"/nowhere/missing.png"_s), left = Listed(Tile(0));
    const JoinedImages mosaic =
        StitchImageWorker({missing, left, Listed(Tile(0, 16)), Listed(Tile(100))}, {}, progress);
    // The second name belongs to the tile of 16 bits, which can't join the two of 24 bits.
    EXPECT_EQ(mosaic.leftOut, (QStringList{u"missing.png"_s, u"listed"_s}));
    // Corners are counted by the images passed in, not by those used: index 3 is the right tile
    // although two before it were left out.
    EXPECT_NEAR(mosaic.corners[3].value().x(), 100, 0.1);
    EXPECT_EQ(HdrWorker({left, missing, left}, progress).leftOut, QStringList{u"missing.png"_s});
    // HDR skips a file that can't be read, but fails on a readable image of another depth or size.
    EXPECT_EQ(FailureKeyOf([&] { HdrWorker({left, Listed(Tile(0, 16))}, progress); }), "ids_hdrfail");
    EXPECT_EQ(FailureKeyOf([&] { HdrWorker({left, Listed(PackedDib(9, 9, 24))}, progress); }), "ids_imagesizemismatch");
    EXPECT_EQ(FailureKeyOf([&] { StitchImageWorker({missing, missing}, {}, progress); }), "ids_stitchfail");
    // Comes last because all calls of this test share the one Progress.
    progress.Cancel();
    EXPECT_THROW(StitchImageWorker({left, left}, {}, progress), Cancelled);
}
} // namespace
