/*
 * Drives the command that fuses several images into one, from its enabled state through the wizard
 * to the window that opens with the result. Command runs take their images from open windows or
 * from a list window, and dialogs are answered by handlers that must exist before the run, since
 * the run waits for them. Other cases call FuseImages directly to check scale, bit depth and
 * sample values, or operate the property sheet alone to see what it stores in the profile and
 * when.
 */
#include "multi/edf/edfcommand.h"

#include "image/samples.h"
#include "measure/document/blob.h"
#include "modal.h"
#include "multi/edf/edfpropertysheet.h"
#include "multi/edf/settings.h"
#include "multi/listwindow.h"
#include "platform/quandril/quandril.h"
#include "testprogram.h"
#include "view/commands.h"
#include "view/fakeshell.h"
#include "view/scopeview.h"
#include "view/stillimage.h"
#include "widgets/progressdlg.h"

#include <QComboBox>
#include <QDeadlineTimer>
#include <QListWidget>
#include <QMessageBox>
#include <QSlider>
#include <QTimer>

using namespace Qt::StringLiterals;

namespace {
class EdfOfImages : public testing::Test {
protected:
    // The table starts without this command; Row() dereferences the result of Find unchecked and
    // so depends on this line.
    EdfOfImages() { table.Add(EdfCommand()); }
    const Command& Row() const { return *table.Find({CommandOwner::App, 31078}); }
    // Looks up the active window anew on every call, so after a run it refers to the window with
    // the result.
    Target Front() { return {shell, shell.ActiveWindow(), shell.ActiveWindow()->View()}; }
    void Open(const char* title, int width, int bitCount, double scale = 0)
    {
        // The height is fixed at 20, so images differ in size by their width alone.
        shell.OpenImageWindow({.image = Noise(width, 20, bitCount), .title = QLatin1String(title), .scale = scale});
    }

    FakeShell shell;
    // Refers into shell, which therefore has to be declared first.
    Profile& profile = shell.GetServices().profile;
    CommandTable table{false};
};
} // namespace

TEST_F(EdfOfImages, FusesTheChosenImagesWithTheirScale)
{
    Open("a", 30, 24, 5e5);
    Open("deep", 30, 16);
    // One image of 24 bits and one of 16 don't make a pair, although their sizes agree.
    EXPECT_FALSE(IsEnabled(Row(), Front()));
    Open("b", 30, 24, 5e5);
    Open("wide", 31, 24, 2e5);
    Open("c", 30, 24);

    QString message;
    const WithDialogs<QMessageBox> messages([&](QMessageBox& box) {
        message = box.text();
        box.accept();
    });
    const WithDialogs<QWizard> wizard([](QWizard& sheet) {
        EXPECT_FALSE(sheet.button(QWizard::NextButton)->isEnabled());
        // The image picked by hand stays first in the selection. "addAll" then appends until it
        // meets "wide", whose 31 columns don't match 30, and the message box names that image.
        sheet.findChild<QListWidget*>(u"available"_s)->item(1)->setSelected(true);
        PressButton(sheet, "add");
        PressButton(sheet, "addAll");
        auto* selected = sheet.findChild<QListWidget*>(u"selected"_s);
        EXPECT_EQ(selected->count(), 2) << "each once, and none behind the one that differs";
        EXPECT_EQ(selected->item(0)->text(), u"b"_s);
        // nextId() is -1 on the last page, so this visits the remaining pages whatever their
        // number.
        while (sheet.nextId() >= 0)
            sheet.next();
        sheet.accept();
    });
    ASSERT_TRUE(::Run(Row(), Front()));
    EXPECT_TRUE(message.contains(u"wide"_s));
    // Five images were opened, and the result adds one window.
    ASSERT_EQ(shell.Windows().size(), 6);
    EXPECT_EQ(Front().view->Source().Size(), QSize(30, 20));
    EXPECT_EQ(Front().view->Source().Scale(), 5e5);
}

TEST_F(EdfOfImages, FilesBringTheirScale)
{
    const auto file = [&](const char* name, double scale) {
        const QString path = shell.Folder() + u'/' + QLatin1String(name);
        Quandril_Save(path, Noise(30, 20, 24), {.measurementBlob = WriteScaleBlob(scale)}, {});
        return ImageOfFile(path);
    };
    const ChosenImage first = file("a.tif", 7e6 / 3);
    Progress progress;
    // The two quotients may differ in their last bits, so scales must be compared with some
    // tolerance. Scales that really differ, as in the next check, leave the result with 0, which
    // stands for no scale.
    EXPECT_EQ(FuseImages({first, file("b.tif", 7e6 * (1 / 3.0))}, {}, progress).scale, 7e6 / 3) << "it was calculated";
    EXPECT_EQ(FuseImages({first, file("c.tif", 2e6)}, {}, progress).scale, 0);
    EXPECT_THROW(FuseImages({first, ImageOfFile(shell.Folder() + u"/none.tif"_s)}, {}, progress), Failure);
}

TEST_F(EdfOfImages, TakesTheSelectionOfAListOrElseAllOfIt)
{
    ListWindow browser(WindowKind::Browser);
    for (const int width : {30, 30, 31}) {
        const QString path = shell.Folder() + u"/%1.tif"_s.arg(browser.all.size());
        Quandril_Save(path, Noise(width, 20, 24), {.measurementBlob = WriteScaleBlob(4e6)}, {});
        browser.all.push_back(ImageOfFile(path));
        // The depth is entered by hand because a fresh ImageOfFile doesn't have it yet, and the
        // command stays disabled while it is unknown.
        browser.all.back().bitCount = 24;
    }
    const Target target{shell, &browser, nullptr};
    const WithDialogs<QWizard> wizard([](QWizard& sheet) {
        EXPECT_FALSE(sheet.findChild<QListWidget*>()) << "nobody is asked to choose again";
        sheet.accept();
    });
    // With nothing selected the command asks first. Yes takes all three files, and the third fails
    // by its width of 31.
    const WithDialogs<QMessageBox> takeAll([](QMessageBox& box) { box.button(QMessageBox::Yes)->click(); });
    ::Run(Row(), target);
    EXPECT_EQ(shell.failures, QStringList{u"ids_imagesizenotsame"_s});
    browser.selected = {browser.all[0]};
    EXPECT_FALSE(IsEnabled(Row(), target));
    browser.selected.push_back(browser.all[1]);
    ::Run(Row(), target);
    // The refused run before this one opened no window, so the count is 1.
    ASSERT_EQ(shell.Windows().size(), 1);
    EXPECT_EQ(Front().view->Source().Scale(), 4e6);

    browser.selected.push_back(ImageOfFile(browser.all[0].path));
    EXPECT_FALSE(IsEnabled(Row(), target)) << "until the depth of every file is known";
    // The file holds 24 bits throughout; changing the recorded depth alone switches the command. 8
    // goes with 24, while 16 and 1 don't.
    for (const auto& [bitCount, fits] : {std::pair(8, true), {16, false}, {1, false}}) {
        browser.selected.back().bitCount = bitCount;
        EXPECT_EQ(IsEnabled(Row(), target), fits) << bitCount;
    }
}

TEST(EdfSlices, TheResultHasTheirKindDepthAndNumbers)
{
    const auto fuse = [](const std::vector<PackedDib>& images) {
        QList<ChosenImage> slices;
        // The loader copies the image, because it is called after the loop variable is gone.
        for (const PackedDib& image : images)
            slices.push_back({.load = [=](Progress&) { return LoadedImage{image, {}}; }});
        Progress progress;
        return FuseImages(slices, {}, progress);
    };
    const std::vector<int> faint{7, 30, 100, 260, 301}, bright{0, 1000, 2000, 3000, 4000};
    const struct {
        int bitCounts[2];
        std::vector<int> samples;
        // Bits per pixel of the result, the bits its samples were stored with if they came from 16
        // bits per channel (else 0), and the error allowed per sample. Sources of 16 bits shrink
        // to fit their content: samples up to 4000 give 12 bits, samples up to 301 give 10, or 30
        // for three channels.
        int fused, storedBits, tolerance;
    } rows[] = {{{8, 8}, {0, 9, 99, 200, 255}, 8, 0, 0},
                {{8, 24}, {0, 9, 99, 200, 255}, 24, 0, 0},
                {{12, 12}, bright, 12, 0, 8},
                {{16, 16}, bright, 12, 16, 8},
                {{16, 16}, faint, 10, 16, 1},
                {{16, 48}, faint, 30, 16, 1}};
    for (const auto& row : rows) {
        SCOPED_TRACE(row.fused);
        const SourceImage fused = fuse({Row(row.bitCounts[0], row.samples), Row(row.bitCounts[1], row.samples)});
        EXPECT_EQ(std::pair(fused.image.BitCount(), fused.storedBits), std::pair(row.fused, row.storedBits));
        for (int x = 0; x < 5; ++x)
            EXPECT_NEAR(PixelAt(fused.image, x, 0).red, row.samples[x], row.tolerance);
    }
    // In column 4 the slices hold 301 and 4000. If each were stretched to its own maximum, the two
    // would count alike.
    const PackedDib both = fuse({Row(16, faint), Row(16, bright)}).image;
    EXPECT_NEAR(PixelAt(both, 4, 0).red, 4000, 40) << "they share one range";
}

TEST_F(EdfOfImages, CancelReachesTheFileThatIsBeingReadAndIsToldOf)
{
    const auto endless = [](Progress& reading) -> LoadedImage {
        // The deadline ends the wait with a different failure key, so a cancel that never arrives
        // fails the check below instead of hanging.
        for (const QDeadlineTimer deadline(60'000); !deadline.hasExpired(); std::this_thread::yield())
            reading.ThrowIfCancelled();
        throw Failure("ids_errgeneric");
    };
    ListWindow browser(WindowKind::Browser);
    browser.selected = {{.bitCount = 24, .load = endless}, {.bitCount = 24, .load = endless}};
    const WithDialogs<QWizard> wizard([](QWizard& sheet) { sheet.accept(); });
    QTimer user;
    // The progress dialog doesn't exist when the timer starts, so it keeps firing every 10 ms and
    // does nothing until it finds one.
    user.callOnTimeout([this] {
        if (auto* dialog = shell.Window()->findChild<CProgressDlg*>()) dialog->reject();
    });
    user.start(10);
    ::Run(Row(), {shell, &browser, nullptr});
    EXPECT_EQ(shell.failures, QStringList{u"ids_actioncanceld"_s});
}

TEST_F(EdfOfImages, CancelStoresOnlyThePagesThatWereLeft)
{
    CEdfPropertySheet sheet(nullptr, profile);
    sheet.show();
    sheet.findChild<QComboBox*>()->setCurrentIndex(1);
    sheet.next();
    auto* brightness = sheet.findChild<QSlider*>(u"Brightness0"_s);
    brightness->setValue(50);
    // Leaving the page by back() stores 50. The later 60 is still on the open page when the sheet
    // is rejected, so 50 remains.
    sheet.back();
    sheet.next();
    brightness->setValue(60);
    sheet.reject();
    EXPECT_EQ(profile.Get(EdfSettings::kMethod), 1);
    EXPECT_EQ(profile.Get(EdfSettings::kGains[0].Of(EdfMethod::Weighting)), 50);
}

TEST_F(EdfOfImages, SheetKeepsTheGainsOfEachMethod)
{
    // Beyond the slider's range; the sheet shows 240, its upper end.
    profile.WriteProfileInt(u"EdfPyd"_s, u"Brightness0"_s, 300);
    // One past 201, the position of the largest angle. The options must still come out with 10.
    profile.Set(EdfSettings::kMaxAnglePosition, 202);
    CEdfPropertySheet sheet(nullptr, profile);
    sheet.show();
    sheet.next();
    EXPECT_EQ(sheet.findChild<QSlider*>(u"Brightness0"_s)->value(), 240);
    sheet.back();
    sheet.findChild<QComboBox*>()->setCurrentIndex(1);
    sheet.next();
    PressButton(sheet, "defaults");
    sheet.next();
    // The angle has a meaning just for rotation, which "align2" selects.
    EXPECT_FALSE(sheet.findChild<QSlider*>(u"maxAngle"_s)->isEnabled());
    PressButton(sheet, "align2");
    sheet.accept();

    const auto& [method, alignMode, params] = sheet.Options();
    EXPECT_EQ(method, EdfMethod::Weighting);
    EXPECT_EQ(alignMode, EdfAlignMode::Rotation);
    EXPECT_EQ((std::array{params.brightness, params.foreground, params.background, params.maxAngle}),
              (std::array{110, 150, 90, 10}));
    // The digit in the key is the index of the method. Both pages were left, so both sets of gains
    // are stored, and resetting method 1 hasn't touched those of method 0.
    EXPECT_EQ(profile.GetProfileInt(u"EdfPyd"_s, u"Foreground1"_s, 0), 150);
    EXPECT_EQ(profile.GetProfileInt(u"EdfPyd"_s, u"Foreground0"_s, 0), 125);

    CEdfPropertySheet again(nullptr, profile);
    again.show();
    EXPECT_EQ(again.findChild<QComboBox*>()->currentIndex(), 1);
    again.findChild<QComboBox*>()->setCurrentIndex(2);
    again.next();
    // With the third method the sheet ends after its second page, without asking for an alignment.
    EXPECT_EQ(again.nextId(), -1);
    again.accept();
    EXPECT_TRUE(again.Options().params.autoReference);
}

TEST(EdfAngle, ComesBackFromItsPosition)
{
    // The round trip holds only if no two of the 100 angles share a position.
    for (int angle = 1; angle <= 100; ++angle)
        EXPECT_EQ(AngleOfPosition(PositionOfAngle(angle)), angle);
    EXPECT_EQ((std::array{PositionOfAngle(1), PositionOfAngle(10), PositionOfAngle(100)}), (std::array{1, 101, 201}));
}
