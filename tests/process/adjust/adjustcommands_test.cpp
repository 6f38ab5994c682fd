/*
 * Runs the image adjustment commands as a user would and compares what they leave behind with
 * direct calls of the image routines. The fixture finds a command in a table by owner and number,
 * runs it against a fake shell, and works the modal dialog from a callback while the command
 * waits. Afterwards the tests look at the still image, its history, the stored settings and the
 * messages. The last tests send mouse events straight to the curve and range controls, with no
 * command or dialog around them.
 */
#include "image/adjust.h"
#include "image/colormaps.h"
#include "image/composite.h"
#include "image/dib.h"
#include "image/quantize.h"
#include "image/resample.h"
#include "image/samples.h"
#include "modal.h"
#include "platform/sebrinox/resize.h"
#include "process/adjust/curve3ctrl.h"
#include "process/adjust/levelctrls.h"
#include "process/adjust/register.h"
#include "process/previewdlg.h"
#include "process/register.h"
#include "view/commands.h"
#include "view/fakeshell.h"
#include "view/settings.h"
#include "view/stillimage.h"
#include "waituntil.h"
#include "widgets/numedit.h"
#include "widgets/progressdlg.h"

#include <QComboBox>
#include <QDialogButtonBox>
#include <QMessageBox>
#include <QPushButton>
#include <QTest>

using namespace Qt::StringLiterals;

namespace {

// Use dereferences the result of the table lookup without a check, so a number listed here has to
// be registered before it is used.
enum {
    kQuantize = 30882,
    kCurve = 30884,
    kAutoLevel = 30885,
    kAutoContrast = 30886,
    kBrightness = 30889,
    kColor = 30890,
    kHms = 30891,
    kGamma = 30892,
    kFilterColor = 30893,
    kExtractColor = 30894,
    kInvert = 30895,
    kRotate = 30899,
    kSize = 30903,
    kRange = 30906,
    kBinary = 30908,
    kPseudoColor = 30910
};

using User = std::function<void(QDialog&)>;

// The field must exist under this name, because the result of the search is dereferenced
// unchecked.
CNumEdit& Field(QDialog& dialog, const char* name)
{
    return *dialog.findChild<CNumEdit*>(QLatin1String(name));
}

// Goes key by key, so the dialog meets the partial texts as well: 200 passes through 2 and 20.
void Type(QDialog& dialog, const char* name, const char* text)
{
    // Without the selection the keys would be added to the number already there instead of
    // replacing it.
    Field(dialog, name).selectAll();
    QTest::keyClicks(&Field(dialog, name), QLatin1String(text));
}

QPushButton& Ok(QDialog& dialog)
{
    return *dialog.findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Ok);
}

// Presses at the first of the values, moves over the others and releases.
void Drag(CPlot& plot, std::initializer_list<QPoint> values, Qt::MouseButton button = Qt::LeftButton)
{
    // Positions are plot values, and the plot itself is asked for the pixels, so the tests need
    // not know its size or margins. Sending the event directly also reaches a control that was
    // never shown.
    const auto send = [&](QEvent::Type type, QPoint value, Qt::MouseButton changed, Qt::MouseButtons held) {
        const QPointF at(plot.X(value.x()), plot.Y(value.y()));
        QMouseEvent event(type, at, at, changed, held, {});
        QApplication::sendEvent(&plot, &event);
    };
    send(QEvent::MouseButtonPress, *values.begin(), button, button);
    // With a single value there is nothing to move over, and the drag becomes a plain click.
    for (const QPoint value : std::span(values).subspan(1))
        send(QEvent::MouseMove, value, Qt::NoButton, button);
    send(QEvent::MouseButtonRelease, *std::rbegin(values), button, {});
}

// Starts every test with a noisy 24-bit image, 40 by 30, in a window of its own. Use is the way
// in: it runs a command on the current view and fills messages and previewed for the test to
// check.
class AdjustCommands : public testing::Test {
protected:
    AdjustCommands()
    {
        RegisterAdjustCommands(table);
        Open(original);
    }

    // Changes the view that Still, Steps, LastStep and Use work on, so a result needed later has
    // to be copied out first.
    void Open(const PackedDib& image) { view = shell.OpenImageWindow({.image = image}); }
    StillImage& Still() { return *view->Still(); }
    // Opening the image counts as the first step: 1 means nothing was recorded, 2 that one command
    // was.
    size_t Steps() { return Still().History().Steps().size(); }
    QString LastStep() { return Still().History().Steps().back().label; }

    // The user works the command's dialog, which is then left by OK or Cancel. Messages are noted; questions get No.
    bool Use(int number, const User& user, bool accept = true, CommandOwner owner = CommandOwner::View)
    {
        // The handler also gets the dialogs that open while another one is being left, such as a
        // question after OK. That is why it sorts out progress and message boxes before it calls
        // the user.
        const WithDialogs<QDialog> dialogs([&](QDialog& dialog) {
            if (qobject_cast<CProgressDlg*>(&dialog)) return;
            if (auto* box = qobject_cast<QMessageBox*>(&dialog)) {
                messages << box->text();
                return box->button(QMessageBox::No) ? box->button(QMessageBox::No)->click() : box->reject();
            }
            user(dialog);
            // The preview is computed in the background, so the picture is taken once the session
            // is idle and before OK or Cancel ends the preview.
            if (auto* previewing = qobject_cast<CPreviewDlg*>(&dialog)) {
                EXPECT_TRUE(WaitUntil([&] { return !previewing->Session().IsBusy(); }));
                previewed = Still().Image();
            }
            if (accept) Ok(dialog).click();
            // A dialog that refuses its input stays open after OK. Rejecting it here lets the
            // command return; otherwise the test would hang in the modal loop.
            if (dialog.isVisible()) dialog.reject();
        });
        // The result tells whether the command ran, not whether the dialog was accepted: a
        // cancelled one still gives true.
        return ::Run(*table.Find({owner, number}), {shell, shell.ActiveWindow(), view});
    }

    FakeShell shell;
    // Refers into the shell and therefore has to be declared after it.
    Profile& profile = shell.GetServices().profile;
    CommandTable table{false};
    const PackedDib original = Noise(40, 30, 24);
    CScopeView* view = nullptr;
    PackedDib previewed;
    QStringList messages;
};

} // namespace

// Each row pairs a way of working the dialog with the routine that should give the same pixels,
// and with the label expected in the history.
TEST_F(AdjustCommands, OkRecordsWhatWasShownAndCancelNothing)
{
    Progress progress;
    const auto choose = [](QDialog& dialog, int index) { dialog.findChild<QComboBox*>()->setCurrentIndex(index); };
    // Binary proposes the median as its threshold, which the row without any input relies on.
    // Dragging that marker to 300 must end at 255.
    const int median = DibMedianLuminance(original);
    // Needed by the best fit row. The other range rows pin down odd input: a high of 50 and a low
    // of 90 are put in order as 50 to 90, and two equal ends of 7 are spread to 7 and 8.
    const LevelRange fit = DibAutoRange(original);
    // clang-format off
    const struct { int number; User user; QString step; std::function<void(PackedDib&)> routine; } rows[] = {
        {kBrightness, [](QDialog& d) { Type(d, "value0", "50"); Type(d, "value1", "-80"); }, u"Brightness/Contrast"_s,
         [](PackedDib& i) { DibBrightness(i, 50); DibContrast(i, -80); }},
        {kGamma, [](QDialog& d) { Field(d, "value0").SetValue(1.7); }, u"Gamma: 1.7"_s, [](PackedDib& i) { DibGamma(i, 1.7); }},
        {kHms, [](QDialog& d) { Type(d, "value1", "30"); }, u"Highlight/Midtone/Shadow"_s, [](PackedDib& i) { DibAdjustHms(i, 0, 30, 0); }},
        {kColor, [](QDialog& d) { Type(d, "value0", "50"); PressButton(d, "hsi"); EXPECT_FALSE(Ok(d).isEnabled()); Type(d, "value1", "275"); },
         u"Color"_s, [](PackedDib& i) { DibAdjustColor(i, ColorModel::Hsi, 0, 275, 0); }},
        {kRange, [](QDialog& d) { Type(d, "low", "50"); Type(d, "high", "200"); }, u"Range: 50 200"_s, [](PackedDib& i) { DibMapRange(i, {50, 200}); }},
        {kRange, [](QDialog& d) { Type(d, "high", "50"); Type(d, "low", "90"); }, u"Range: 50 90"_s, [](PackedDib& i) { DibMapRange(i, {50, 90}); }},
        {kRange, [](QDialog& d) { Type(d, "high", "7"); Type(d, "low", "7"); }, u"Range: 7 8"_s, [](PackedDib& i) { DibMapRange(i, {7, 8}); }},
        {kRange, [](QDialog& d) { PressButton(d, "invert"); PressButton(d, "bestfit"); }, u"Range: %1 %2"_s.arg(fit.low).arg(fit.high),
         [&](PackedDib& i) { DibMapRange(i, fit); }},
        {kBinary, [](QDialog&) {}, u"Binary: %1"_s.arg(median), [&](PackedDib& i) { DibBinarize(i, median); }},
        {kBinary, [&](QDialog& d) { Drag(*d.findChild<CPlot*>(), {{median, 0}, {300, 0}}); }, u"Binary: 255"_s, [](PackedDib& i) { DibBinarize(i, 255); }},
        {kPseudoColor, [](QDialog&) {}, u"Pseudo Color"_s, [](PackedDib& i) { DibPseudoColor(i, {-1, qRgb(255, 0, 0), qRgb(255, 128, 64)}); }},
        {kPseudoColor, [&](QDialog& d) { choose(d, 3); choose(d, 19); }, u"Pseudo Color"_s, [](PackedDib& i) { DibPseudoColor(i, {19}); }},
        {kQuantize, [](QDialog& d) { PressButton(d, "choice8"); }, u"Color Quantize: 8-bit"_s, [&](PackedDib& i) { DibColorQuantize(i, 8, progress); }},
        {kExtractColor, [](QDialog&) {}, u"Extract Color: Red"_s, [](PackedDib& i) { DibExtractColor(i, ColorChannel::Red); }},
        {kFilterColor, [](QDialog& d) { PressButton(d, "choice3"); }, u"Filter Color: Blue"_s, [](PackedDib& i) { DibFilterColor(i, ColorChannel::Blue); }},
        {kRotate, [&](QDialog& d) { Type(d, "angle", "20"); EXPECT_FALSE(Ok(d).isEnabled()); PressButton(d, "ccw"); choose(d, 1); },
         u"Rotate Counterclockwise: 20.00°"_s, [&](PackedDib& i) { DibRotate(i, -20, Interpolation::Bicubic, progress); }},
        {kSize, [&](QDialog& d) { Type(d, "width", "21"); choose(d, 4); }, u"Image Size: 21 × 15"_s,
         [&](PackedDib& i) { DibResize(i, {21, 15}, ResizeMethod::Lanczos, progress); }},
    };
    // clang-format on
    for (const auto& row : rows) {
        SCOPED_TRACE(row.step.toStdString());
        Open(original);
        // Emptied so that a dialog without a preview is not compared with the picture of the row
        // before.
        previewed = {};
        ASSERT_TRUE(Use(row.number, row.user, false));
        // Asks for the same pixel storage, which is stricter than equal pixels: after Cancel the
        // original itself has to be back, not a recomputed copy.
        EXPECT_TRUE(Still().Image().SharesWith(original));
        EXPECT_EQ(Steps(), 1u);

        // The routine works on a copy, since the original is opened again for the next row. For
        // the size row, 21 of 40 columns make 15.75 of 30 rows, and 15 are expected.
        PackedDib expected = original;
        row.routine(expected);
        // Runs in the window where the same command was just cancelled, so leftovers of the
        // cancelled preview would show up in the result.
        Use(row.number, row.user);
        EXPECT_EQ(Steps(), 2u);
        EXPECT_EQ(LastStep(), row.step);
        EXPECT_TRUE(SameImage(Still().Image(), expected));
        // What the user saw before pressing OK must be exactly what was recorded.
        EXPECT_TRUE(!previewed || SameImage(previewed, expected));
    }
    // The combo box was set to 3 and then to 19; the last choice is the one stored.
    EXPECT_EQ(profile.GetProfileInt(u"PseudoColorDlg"_s, u"Enable"_s, 0), 19);
    // The colour is stored with red in the lowest byte: 255 + 128 * 256 + 64 * 65536 = 4227327,
    // the end colour 255, 128, 64 of the first pseudo colour row.
    EXPECT_EQ(profile.GetProfileInt(u"PseudoColorDlg"_s, u"EndColor"_s, 0), 4227327);
    EXPECT_EQ(profile.GetProfileInt(u"pddll/Rotate"_s, u"Quality"_s, 0), 1);
    EXPECT_EQ(profile.GetProfileInt(u"pddll/ImageScale"_s, u"Method"_s, 0), 4);
}

// Whichever way the numbers are computed: a filter, a composite or a file finds them in the pixels.
TEST_F(AdjustCommands, GreyStaysGreyAndLooksLikeTheSameSceneInColor)
{
    // The fixture registers the adjustment commands alone; this adds the image commands to the
    // same table.
    RegisterImageCommands(table);
    const struct {
        int number;
        // Left empty where no dialog is expected. If one opened after all, calling the empty
        // function would throw.
        User user;
    } rows[] = {
        {kAutoLevel, {}},
        {kAutoContrast, {}},
        {kInvert, {}},
        {kBrightness, [](QDialog& dialog) { Type(dialog, "value0", "50"); }},
        {kGamma, [](QDialog& dialog) { Field(dialog, "value0").SetValue(1.7); }},
        {kRange, [](QDialog& dialog) { Type(dialog, "low", "90"); }},
        {kCurve,
         [](QDialog& dialog) {
             Drag(*dialog.findChild<CPlot*>(), {{128, 200}});
         }},
        {kBinary, [](QDialog&) {}},
    };
    PackedDib plain = original;
    DibToGray(plain);
    for (const PackedDib& gray : {plain, Noise(40, 30, 12), Noise(40, 30, 16)})
        for (const auto& row : rows) {
            SCOPED_TRACE(std::to_string(gray.BitCount()) + " bits, " + std::to_string(row.number));
            // Brings both results to a colour form in which they can be compared; an image that is
            // already deep colour passes unchanged.
            const auto inColor = [](const PackedDib& image) {
                if (IsDeepColorDib(image)) return image;
                return image.Kind() == PixelKind::Gray16 ? DeepGrayToColor(image) : ExpandDibTo24(image);
            };
            Open(gray);
            Use(row.number, row.user);
            // Kept as a copy, because opening the colour version below replaces the view.
            const PackedDib result = Still().Image();
            EXPECT_EQ(Steps(), 2u);
            // Binary is the exception that may change the depth.
            EXPECT_TRUE(row.number == kBinary || result.BitCount() == gray.BitCount());
            // An 8-bit result has a palette, and that must still be a grey one.
            EXPECT_TRUE(result.BitCount() != 8 || IsGrayscaleDib(result));

            // The same scene goes through the same command in colour, so a routine that treats
            // grey values differently from three equal channels is noticed.
            Open(inColor(gray));
            Use(row.number, row.user);
            EXPECT_TRUE(SameImage(inColor(result), inColor(Still().Image())));
        }
}

TEST_F(AdjustCommands, RefusalsAreSaidAndRecordNothing)
{
    Open(Noise(8, 8, 12));
    // The refusal has to come before the dialog: the callback fails the test if it is reached.
    Use(kColor, [](QDialog&) { FAIL(); });
    // Checks for one message and empties the list, so the next count starts from zero.
    EXPECT_EQ(std::exchange(messages, {}).size(), 1);
    EXPECT_EQ(Steps(), 1u);
    Use(kQuantize, [](QDialog&) {}); // as the messages advise; 8 bits are proposed
    EXPECT_TRUE(IsGrayscaleDib(Still().Image()));
    // The image has 8 bits by now, so a second run is refused with one message and the history
    // stays at two steps.
    Use(kQuantize, [](QDialog&) {});
    EXPECT_EQ(messages.size(), 1);
    EXPECT_EQ(Steps(), 2u);
    EXPECT_TRUE(Use(kExtractColor, [](QDialog&) {})) << "it tints a grey palette";
    EXPECT_TRUE(DibIsColor(Still().Image()));

    Open(Noise(8, 8, 48));
    // An empty callback is enough, as these commands must return false for 48 bits without opening
    // their dialog.
    for (const int number : {kColor, kHms, kRotate})
        EXPECT_FALSE(Use(number, {})) << number;
    Use(kQuantize, [](QDialog&) {});
    // Compares with a second call of Noise, which works because equal arguments give equal pixels.
    EXPECT_TRUE(SameImage(Still().Image(), WithEightBits(Noise(8, 8, 48))));
}

// Adjusting, turning and scaling leave 12 bits, while commands that bring in colour give three
// channels of 12, that is 36.
TEST_F(AdjustCommands, DeepGrayKeepsItsBits)
{
    const struct {
        int number;
        User user;
        int bitsAfter;
    } rows[] = {
        {kHms, [](QDialog& d) { Type(d, "value1", "30"); }, 12},
        {kRotate,
         [](QDialog& d) {
             Type(d, "angle", "20");
             PressButton(d, "cw");
         },
         12},
        {kSize, [](QDialog& d) { Type(d, "width", "21"); }, 12},
        {kPseudoColor, [](QDialog&) {}, 36},
        {kExtractColor, [](QDialog&) {}, 36},
        {kFilterColor, [](QDialog&) {}, 36},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.number);
        const PackedDib deep = Noise(40, 30, 12);
        Open(deep);
        EXPECT_TRUE(Use(row.number, row.user));
        EXPECT_EQ(Steps(), 2u);
        EXPECT_EQ(Still().Image().BitCount(), row.bitsAfter);
        // Guards against a command that records a step and keeps the depth but changes nothing.
        EXPECT_FALSE(SameImage(Still().Image(), deep));
    }
    EXPECT_EQ(messages, QStringList());
}

TEST_F(AdjustCommands, CurvesStartFromTheOriginalAfterApply)
{
    CurveTables curves;
    curves.fill(IdentityCurve());
    // The button "red" in the dialog belongs to entry 1; the other tables stay identities. The
    // point 128, 200 is the one clicked below.
    curves[1] = *CurveTableFromPoints(std::vector<QPoint>{{0, 0}, {128, 200}, {255, 255}});
    PackedDib expected = original;
    DibApplyCurves(expected, curves);
    // Both ways have to end with the curve applied once. If OK started from the applied image, the
    // curve would act twice.
    for (const bool accept : {false, true}) {
        Open(original);
        const auto user = [&](QDialog& dialog) {
            PressButton(dialog, "red");
            Drag(*dialog.findChild<CPlot*>(), {{128, 200}});
            PressButton(dialog, "apply");
            // This change comes after Apply and is then cancelled, so it must not show in the
            // result.
            if (!accept) Drag(*dialog.findChild<CPlot*>(), {{60, 10}});
        };
        Use(kCurve, user, accept);
        // Apply records a step at once, hence 2 even after Cancel; OK adds another and makes 3.
        EXPECT_EQ(Steps(), accept ? 3u : 2u);
        EXPECT_TRUE(SameImage(Still().Image(), expected));
    }
}

TEST_F(AdjustCommands, ImageSizeKeepsProportionsAndTheCalibration)
{
    Still().SetCalibrationScale(1000);
    Use(kSize, [](QDialog& dialog) {
        // With proportions kept, 60 rows for 30 double the 40 columns to 80.
        Type(dialog, "height", "60");
        EXPECT_EQ(Field(dialog, "width").GetInt(), 80);
        PressButton(dialog, "reset");
        // After the reset the size is the present one again, and there is nothing to accept.
        EXPECT_FALSE(Ok(dialog).isEnabled());
        Type(dialog, "width", "65535");
    });
    // The height follows the width, to about 49151 for 65535, and it is the height that gets
    // refused.
    EXPECT_EQ(shell.failures, QStringList(u"ids_pdinvalidheight"_s));
    // 80 columns with the old 30 rows would stretch the image in one direction, which a single
    // scale cannot describe. Use answers the question with No, so no step is recorded.
    Use(kSize, [](QDialog& dialog) {
        PressButton(dialog, "constrain");
        Type(dialog, "width", "80");
    });
    EXPECT_EQ(messages.size(), 1) << "it asks before the calibration is lost";
    EXPECT_EQ(Steps(), 1u);
    Use(kSize, [](QDialog& dialog) { Type(dialog, "width", "80"); });
    EXPECT_EQ(Still().Size(), QSize(80, 60));
    // Twice the pixels across the same scene make the scale 1000 * 80 / 40 = 2000.
    EXPECT_EQ(Still().Scale(), 2000);
}

TEST_F(AdjustCommands, ClipFractionsAreRoundedAndChecked)
{
    // The first entry is taken and kept in ten-thousandths, 0.0048 as 48. The second is refused,
    // so 48 is still stored after both runs.
    for (const char* typed : {"0.0048", "0.1"})
        Use(
            30904, [&](QDialog& dialog) { Type(dialog, "high_contrast", typed); }, true, CommandOwner::MainFrame);
    EXPECT_EQ(shell.failures, QStringList(u"ids_outofrange"_s));
    EXPECT_EQ(profile.Get(ViewSettings::kHighContrast), 48);
    EXPECT_EQ(profile.Get(ViewSettings::kLowLevel), 50);
}

TEST(CurveEditor, Points)
{
    CurveSettings settings;
    CCurve3Ctrl editor(settings);
    using Points = std::vector<QPoint>;
    const Points& points = settings.points[0];
    // The first point moves to 20 with its height held at 0 instead of -9. The move to 250 would
    // bring it up against the last point, and as two points have to remain it is ignored.
    Drag(editor, {{0, 0}, {20, -9}, {250, 0}});
    Drag(editor, {{255, 255}}, Qt::RightButton);
    EXPECT_EQ(points, (Points{{20, 0}, {255, 255}})) << "two points stay";
    // A click to the left of the first point moves that point instead of adding one.
    Drag(editor, {{10, 5}});
    Drag(editor, {{100, 100}, {120, 150}});
    // Too close to the point at 120 for a new one, and too far above it to take hold of it, so
    // nothing changes.
    Drag(editor, {{123, 160}, {140, 160}});
    EXPECT_EQ(points, (Points{{10, 5}, {120, 150}, {255, 255}}));
    Drag(editor, {{200, 200}, {128, 200}, {60, 60}});
    EXPECT_EQ(points.size(), 3u) << "it went when it came near its neighbour";
    Drag(editor, {{122, 148}}, Qt::RightButton);
    EXPECT_EQ(points, (Points{{10, 5}, {255, 255}}));
}

TEST(CurveEditor, FreeHand)
{
    CurveSettings settings;
    CCurve3Ctrl editor(settings);
    Drag(editor, {{100, 50}});
    settings.mode = CurveSettings::Mode::FreeHand;
    // Fills the levels between the two positions along a line, ten down per level: 155 at 10 and
    // 65 at 19. Level 9 and the last level, 20, keep their identity values.
    Drag(editor, {{10, 155}, {20, 55}});
    const CurveTable& table = settings.Tables()[0];
    EXPECT_EQ((std::array{table[9], table[10], table[19], table[20]}), (std::array{9, 155, 65, 20}));
    // Resets the table of the current mode. The points, two ends and the one clicked at 100,
    // belong to the other mode and stay.
    settings.Reset();
    EXPECT_EQ(table, IdentityCurve());
    EXPECT_EQ(settings.points[0].size(), 3u);
}

TEST(RangeControl, MarkersSwapAndMoveTogether)
{
    CRangeCtrl control(CountLevelHistograms(Noise(8, 8, 8)));
    // The size is set before any drag, because the pixels of the values are asked from the plot.
    control.resize(2 * 255 + 88, 200);
    Drag(control, {{255, 0}, {100, 0}});
    // The lower marker is pulled past the upper one at 100. They change roles, which gives 100 to
    // 150 and never a reversed range.
    Drag(control, {{0, 0}, {90, 0}, {150, 0}});
    EXPECT_EQ(control.Range(), (LevelRange{100, 150}));
    // Pressing between the markers moves both. The shift of 160 is cut off at 255, and the width
    // of 50 is kept: 205 to 255.
    Drag(control, {{120, 0}, {280, 0}});
    EXPECT_EQ(control.Range(), (LevelRange{205, 255}));
    // A press outside the range, and away from both markers, takes hold of nothing.
    Drag(control, {{50, 0}, {80, 0}});
    EXPECT_EQ(control.Range(), (LevelRange{205, 255}));
}
