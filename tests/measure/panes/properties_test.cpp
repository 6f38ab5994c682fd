/*
 * Edits objects, their defaults and the units through property grids, option pages and dialogs,
 * with real clicks and keys. The helpers find a row by the names on its path, click its value and
 * type into the editor that gets the focus. Changes in the pane reach the selected object
 * directly. Option pages keep theirs until Apply or OK, so those tests compare with what Stored()
 * reads back from the profile. Grids may be filled again after a change, which is why rows are
 * searched anew instead of being kept.
 */
#include "measure/objects/text.h"
#include "measure/panes/measureoptions.h"
#include "measure/panes/measuretest.h"
#include "measure/panes/objectdialogs.h"
#include "measure/panes/propertygrid.h"
#include "measure/panes/propertypane.h"
#include "modal.h"
#include "platform/glossan/glossan.h"
#include "waituntil.h"
#include "widgets/dialogs.h"
#include "widgets/numedit.h"

#include <QCheckBox>
#include <QDialogButtonBox>
#include <QFontDialog>
#include <QListWidget>
#include <QMenu>

using namespace Qt::StringLiterals;

namespace {

// Paths for Row(): the group first, then the name of the row.
const QStringList kWidth{u"Appearance"_s, u"Line width"_s}, kLengthRow{u"Geometry"_s, u"Length"_s};

// A property grid as a user sees it: rows are found by their groups and names.
class Properties : public MeasureTest {
protected:
    // Adds the option pages and the unit menu to the command table, from which ShowOptions()
    // fetches them.
    Properties() { RegisterMeasureProperties(table, measuring, calibration); }

    // Goes down one level for each name. A missing name gives null and the loop then carries it to
    // the end, so callers can ask whether a row exists.
    static QTreeWidgetItem* Row(const QWidget& widget, const QStringList& path)
    {
        QTreeWidgetItem* item = widget.findChild<CPropertyGrid*>()->invisibleRootItem();
        for (const QString& name : path) {
            QTreeWidgetItem* found = nullptr;
            for (int i = 0; item && i < item->childCount(); ++i)
                if (item->child(i)->text(0) == name) found = item->child(i);
            item = found;
        }
        return item;
    }
    static bool Shows(const QWidget& widget, const QStringList& path, const QString& text)
    {
        // Searches again on each attempt, as the row may not exist yet or may have been replaced
        // in the meantime.
        return WaitUntil([&] { return Row(widget, path) && Row(widget, path)->text(1) == text; });
    }

    // Clicks on a value and gives the editor that opens there.
    static QWidget* ClickValue(QWidget& widget, const QStringList& path)
    {
        auto* grid = widget.findChild<CPropertyGrid*>();
        QTreeWidgetItem* row = Row(widget, path);
        // Without an active window there is no focus widget to return.
        widget.window()->activateWindow();
        EXPECT_TRUE(QTest::qWaitForWindowActive(widget.window()));
        grid->scrollToItem(row);
        // The x lies just inside the value column and the y in the middle of the row, which is
        // scrolled into view first. Both are relative to the viewport.
        const QPoint value(grid->columnViewportPosition(1) + 10, grid->visualItemRect(row).center().y());
        QTest::mouseClick(grid->viewport(), Qt::LeftButton, {}, value);
        return QApplication::focusWidget();
    }
    // Replaces the text but doesn't finish the edit. The keys arrive one by one, so an editor sees
    // 9 and 90 on the way to 900.
    static void Type(QWidget* field, const char* keys)
    {
        QTest::keyClick(field, Qt::Key_A, Qt::ControlModifier);
        QTest::keyClick(field, Qt::Key_Delete);
        QTest::keyClicks(field, QLatin1String(keys));
    }
    static QPushButton& Button(const QWidget& dialog, QDialogButtonBox::StandardButton button)
    {
        return *dialog.findChild<QDialogButtonBox*>()->button(button);
    }

    Mobj& Draw(CMeasureDoc& doc, MeasureMode mode, QPoint from, QPoint to)
    {
        auto object = MakeMobj(doc.Scene(), mode);
        object->Begin(from);
        object->AddPoint(to, {});
        return doc.AddObjectToCurrentLayer(std::move(object));
    }

    // The pane beside an image of 800 x 600 with a selected line of 100 pixels.
    CMeasureDoc& OpenWithLine()
    {
        CScopeView& view = Open({.image = PackedDib(800, 600, 8)});
        shell.GetFrontView().Set(nullptr); // it came to the front before it had its layers
        shell.GetFrontView().Set(&view);
        CMeasureDoc& doc = DocOf(view);
        doc.Selection().Select(&Draw(doc, MeasureMode::Line, {10, 10}, {110, 10}));
        pane.show();
        EXPECT_TRUE(Shows(pane, kLengthRow, u"100.00"_s));
        return doc;
    }

    void ShowOptions(int command, const std::function<void(QDialog&)>& work)
    {
        // The sheet is modal, so the work is done from inside its loop. The final reject() closes
        // it if the test hasn't pressed OK.
        const WithDialogs<QDialog> sheet([&](QDialog& dialog) {
            work(dialog);
            dialog.reject();
        });
        EXPECT_TRUE(::Run(*table.Find({CommandOwner::App, command}), {shell}));
    }
    // Reads the profile anew on each call, so it shows what was really stored and not what a page
    // holds.
    MeasureDefaults Stored()
    {
        MeasureDefaults defaults;
        defaults.LoadMeasureSettings(shell.GetServices().profile);
        return defaults;
    }

    CPropertyPane pane{shell, measuring};
};

constexpr int kMeasurementOptions = 30862, kUnitMenu = 30232, kCustomizeUnits = 31175;

// A picture that changes by itself, as the live one does.
struct Frames : ImageSource {
    void Show(uint16_t brightness)
    {
        frame = PackedDib(200, 100, 16);
        // A row has 200 pixels of 2 bytes. These 400 bytes are a multiple of four, so the rows of
        // the bitmap need no padding and one fill covers them.
        std::fill_n(reinterpret_cast<uint16_t*>(frame.EditBits()), 200 * 100, brightness);
        emit Changed(SourceChange::Pixels);
    }
    PackedDib frame;
    QSize Size() const override { return {200, 100}; }
    // Draws nothing: the test reads values of the pixels, which come from Copy().
    void Paint(QPainter&, const ViewMap&, const QRectF&) override {}
    PackedDib Copy(CaptureInfo*) const override { return frame; }
};

} // namespace

TEST_F(Properties, TypedNumbersCountHoweverTheEditEndsAndAreClamped)
{
    CMeasureDoc& doc = OpenWithLine();
    Mobj& line = *doc.Selected().front();

    Type(ClickValue(pane, kWidth), "20");
    // The click ends the edit of the width, which is cut from 20 to 8. The new 900 is only typed
    // so far, so the point must still be at 110.
    Type(ClickValue(pane, {u"Coordinates"_s, u"Second point.X"_s}), "900");
    EXPECT_EQ(line.look.pen.width, 8) << "by a click elsewhere";
    EXPECT_TRUE(Shows(pane, kWidth, u"8"_s));
    EXPECT_EQ(line.Points()[1], QPoint(110, 10)) << "9 and 90 weren't meant";
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return);
    // Return finishes the edit. The x is limited to the image width of 800, and 800 - 10 leaves a
    // length of 790.
    EXPECT_TRUE(Shows(pane, kLengthRow, u"790.00"_s));

    QWidget* box = ClickValue(pane, kWidth);
    // Steps down from 8, and each one reaches the object without Return.
    for (int width : {7, 6, 5}) {
        QTest::keyClick(box, Qt::Key_Down);
        EXPECT_EQ(line.look.pen.width, width) << "a step counts at once";
        EXPECT_TRUE(Shows(pane, kWidth, QString::number(width)));
    }
    Type(box, "1");
    // Escape gives up the typed 1, so the width stays at the 5 of the last step.
    QTest::keyClick(box, Qt::Key_Escape);
    EXPECT_EQ(line.look.pen.width, 5);

    Type(ClickValue(pane, kWidth), "3");
    // The open edit has to be finished for the old object before the pane loses it; after that the
    // rows disappear.
    shell.GetFrontView().Set(nullptr);
    EXPECT_EQ(line.look.pen.width, 3) << "by another window coming to the front";
    EXPECT_TRUE(WaitUntil([&] { return !Row(pane, kWidth); }));
}

// An edit is left open while its object is deleted and another is selected. The click that would
// finish it must not write the 5 to the new selection.
TEST_F(Properties, AnEditNeverReachesAnotherObject)
{
    CMeasureDoc& doc = OpenWithLine();
    Mobj& other = Draw(doc, MeasureMode::Line, {10, 50}, {60, 50});
    Type(ClickValue(pane, kWidth), "5");
    doc.DeleteObjects({doc.Selected().front()});
    doc.Selection().Select(&other);
    // Waits until the pane shows the other line, from x = 10 to 60, before the click follows.
    EXPECT_TRUE(Shows(pane, kLengthRow, u"50.00"_s));
    ClickValue(pane, kLengthRow);
    EXPECT_EQ(other.look.pen.width, 0);
}

TEST_F(Properties, NameAndLabelAreEditedAndAPairShowsOnlyItsRelation)
{
    CMeasureDoc& doc = OpenWithLine();
    Mobj& line = *doc.Selected().front();
    Row(pane, {u"Appearance"_s, u"Label"_s, u"Name"_s})->setCheckState(1, Qt::Checked);
    // The length was in the label before, and checking the name adds to it.
    EXPECT_EQ(line.look.labelItems, Bit(LabelItem::Name) | Bit(LabelItem::Length));
    EXPECT_TRUE(Shows(pane, {u"Appearance"_s, u"Label"_s}, u"Name; Length"_s));
    {
        // The value of the name opens a dialog instead of an editor, so the guard has to be set
        // before the click.
        const WithDialogs<QDialog> rename([](QDialog& dialog) {
            Type(dialog.findChild<QLineEdit*>(), "Axon1");
            dialog.accept();
        });
        ClickValue(pane, {u"Appearance"_s, u"Name"_s});
    }
    EXPECT_EQ(line.name, u"Axon1");
    EXPECT_TRUE(Shows(pane, {u"Appearance"_s, u"Name"_s}, u"Axon1"_s));

    // The second argument adds the line to the selection instead of replacing it.
    doc.Selection().Select(&Draw(doc, MeasureMode::Line, {10, 10}, {10, 90}), true);
    // The group stays but is empty: two objects have no common name or look to edit here, just the
    // geometry between them.
    EXPECT_TRUE(WaitUntil([&] { return Row(pane, {u"Appearance"_s})->childCount() == 0; }));
    EXPECT_GT(Row(pane, {u"Geometry"_s})->childCount(), 0);
}

TEST_F(Properties, TheFontDialogOffersOnlyWhatTextsCanHave)
{
    CMeasureDoc& doc = OpenWithLine();
    auto& text = dynamic_cast<Text&>(Draw(doc, MeasureMode::Text, {10, 50}, {110, 90}));
    doc.Selection().Select(&text);
    const QStringList font{u"Appearance"_s, u"Font"_s};
    EXPECT_TRUE(WaitUntil([&] { return Row(pane, font); }));
    const WithDialogs<QFontDialog> user([](QFontDialog& dialog) {
        // The boxes are effects such as underline, which must be visible but disabled.
        for (const auto* effect : dialog.findChildren<QCheckBox*>())
            EXPECT_FALSE(effect->isEnabled()) << effect->text().toStdString();
        dialog.setCurrentFont(QFont(QFont().family(), 30));
        dialog.accept();
    });
    ClickValue(pane, font);
    EXPECT_EQ(text.textLook.size, 30);
}

TEST_F(Properties, IntensityFollowsTheLivePicture)
{
    auto source = std::make_unique<Frames>();
    // The view takes over the source; this reference stays valid as long as the view lives.
    Frames& frames = *source;
    frames.Show(500);
    CScopeView view(ViewKind::Live, std::move(source));
    Attach(view);
    shell.GetFrontView().Set(&view);
    CMeasureDoc& doc = DocOf(view);
    Mobj& box = Draw(doc, MeasureMode::Rectangle2, {10, 10}, {50, 50});
    doc.Selection().Select(&box);
    pane.show();
    const QStringList maximum{u"Intensity"_s, u"Maximum"_s};
    EXPECT_TRUE(Shows(pane, maximum, u"500"_s));

    const LuaCodeObject ratio{.code = "function main(o) return o[1].width / o[1].height end",
                              .column = {5},
                              .target = MeasureMode::Rectangle2};
    DefinitionSet definitions;
    definitions.AddCalculation(ratio);
    measuring.Definitions().Set(definitions);
    // Asks for the ratio of the box. The first call computes it, so FindMissing() can tell later
    // whether a new frame has made the value invalid.
    const auto readRatio = [&] { measuring.GetCustomValues().GetCustomValueText(ratio, {&box}); };
    readRatio();
    for (int brightness : {1000, 2000}) {
        frames.Show(uint16_t(brightness));
        EXPECT_TRUE(Shows(pane, maximum, QString::number(brightness)));
        EXPECT_TRUE(measuring.GetCustomValues().FindMissing(readRatio).empty()) << "no script runs for each frame";
    }
    // The view is a local object and not a window of the shell, so it must leave the front before
    // it is destroyed.
    shell.GetFrontView().Set(nullptr);
}

// Apply checks the page as a whole: one refused name keeps the valid changes beside it from being
// stored too. The limits and the trimming show in the values that are stored in the end.
TEST_F(Properties, OfNewObjectsAreCheckedAndStoredWhenTheyAreApplied)
{
    ShowOptions(kMeasurementOptions, [&](QDialog& sheet) {
        auto* pages = sheet.findChild<QListWidget*>(u"pages"_s);
        pages->setCurrentItem(pages->findItems(u"Object"_s, Qt::MatchExactly).at(0));
        const QStringList prefix{u"Line"_s, u"Name prefix"_s};
        // A click on this value switches it over, without an editor.
        ClickValue(sheet, {u"Scale Bar"_s, glossan_string("ids_mf")});
        Type(ClickValue(sheet, {u"Line"_s, u"Line width"_s}), "12");
        // Only spaces count as an empty name, and nine characters are too long. Each Apply
        // therefore reports one failure.
        for (const char* refused : {"  ", "123456789"}) {
            Type(ClickValue(sheet, prefix), refused);
            Button(sheet, QDialogButtonBox::Apply).click();
        }
        EXPECT_EQ(shell.failures, QStringList({u"ids_errnullname"_s, u"ids_nametolong"_s}));
        EXPECT_EQ(Stored().Of(LookType::Line), MeasureDefaults().Of(LookType::Line)) << "Cancel would keep it";
        EXPECT_FALSE(Stored().scaleBar.showsCalibration);

        Type(ClickValue(sheet, prefix), " Ln ");
        Button(sheet, QDialogButtonBox::Apply).click();
        EXPECT_TRUE(Stored().scaleBar.showsCalibration);
        // The 12 was cut to the largest width, as in the pane.
        EXPECT_EQ(Stored().Of(LookType::Line).pen.width, 8);
        EXPECT_EQ(Stored().GetObjectNamePrefix(3), u"Ln");
        // The default is -1, so a 0 shows that the style was written.
        EXPECT_EQ(shell.GetServices().profile.Get(IntSetting{"layerdll", "SCALEBAR_logpen.lopnStyle", -1}), 0);

        sheet.findChild<QPushButton*>(u"defaults"_s)->click();
        // The defaults fill the sheet only; the stored prefix changes with OK.
        EXPECT_EQ(Stored().GetObjectNamePrefix(3), u"Ln");
        Button(sheet, QDialogButtonBox::Ok).click();
    });
    EXPECT_EQ(Stored().Of(LookType::Line), MeasureDefaults().Of(LookType::Line));
    EXPECT_EQ(Stored().GetObjectNamePrefix(3), u"L");
    EXPECT_EQ(Stored().Of(LookType::Ellipse).labelItems, Bit(LabelItem::Area));
}

TEST_F(Properties, ValuesStayInViewWhenThePaneGetsNarrower)
{
    pane.resize(640, 400);
    OpenWithLine();
    pane.resize(280, 400);
    const auto* grid = pane.findChild<CPropertyGrid*>();
    // The value column has to move left with the width, or it would lie outside a pane of 280
    // pixels.
    EXPECT_TRUE(WaitUntil([&] { return grid->columnViewportPosition(1) < 180; }));
}

// Two entries are named "A" and get one box, so there are two children for three entries. Space on
// it has to call both functions.
TEST_F(Properties, LabelEntriesOfOneNameShareABoxThatSpaceToggles)
{
    bool first = true, second = true;
    CPropertyGrid grid;
    grid.SetRows({MakeLabelRow({{u"A"_s, first, [&](bool checked) { first = checked; }},
                                {u"B"_s, true, [](bool) {}},
                                {u"A"_s, second, [&](bool checked) { second = checked; }}})});
    const QTreeWidgetItem* label = grid.topLevelItem(0);
    EXPECT_EQ(label->text(1), u"A; B");
    EXPECT_EQ(label->childCount(), 2);
    grid.setCurrentItem(label->child(0), 0);
    QTest::keyClick(&grid, Qt::Key_Space);
    EXPECT_FALSE(first || second);
}

TEST_F(Properties, GeneralOptionsRefuseNumbersOutOfRange)
{
    ShowOptions(kMeasurementOptions, [&](QDialog& sheet) {
        sheet.findChild<QCheckBox*>(u"hideMoving"_s)->click();
        auto* size = sheet.findChild<CNumEdit*>(u"labelSize"_s);
        // Out of range, so OK reports a failure, leaves the sheet open and stores nothing, not
        // even the valid switch above.
        Type(size, "200");
        Button(sheet, QDialogButtonBox::Ok).click();
        EXPECT_EQ(shell.failures, QStringList(u"ids_intminmax"_s));
        EXPECT_TRUE(sheet.isVisible());
        EXPECT_FALSE(Stored().hideMoving);
        Type(size, "20");
        Button(sheet, QDialogButtonBox::Ok).click();
    });
    EXPECT_EQ(Stored().labelSize, 20);
    EXPECT_TRUE(Stored().hideMoving);
}

TEST_F(Properties, AScaleBarOfTooManyPixelsIsRefused)
{
    CScalebarpxdlg dialog(nullptr, 100);
    // 20000, 9 and the empty field are refused, which makes three failures. 10000 is just allowed
    // and closes the dialog.
    for (const char* typed : {"20000", "9", "", "10000"}) {
        Type(dialog.findChild<CNumEdit*>(), typed);
        Button(dialog, QDialogButtonBox::Ok).click();
    }
    EXPECT_EQ(shell.failures, QStringList(3, u"ids_intminmax"_s));
    EXPECT_EQ(dialog.result(), QDialog::Accepted);
    EXPECT_EQ(dialog.Pixels(), 10000);
}

TEST_F(Properties, TheUnitMenuChoosesAUnitAndLeadsToTheirPage)
{
    QMenu menu;
    table.Find({CommandOwner::App, kUnitMenu})->fill(menu, {shell});
    EXPECT_TRUE(menu.actions().first()->isChecked());
    // Choosing an item takes effect at once, without a dialog.
    menu.actions().at(3)->trigger();
    EXPECT_EQ(calibration.Units().Current().abbreviation, u"mm");

    ShowOptions(kCustomizeUnits, [&](QDialog& sheet) {
        const WithDialogs<QDialog> add([&](QDialog& dialog) {
            // This guard is meant for any dialog and would also get the sheet itself, which is
            // already handled by ShowOptions().
            if (&dialog == &sheet) return;
            Type(dialog.findChild<QLineEdit*>(u"name"_s), "Foot");
            Type(dialog.findChild<QLineEdit*>(u"symbol"_s), "ft");
            // A factor has to be a number other than 0; OK is disabled for the first three.
            for (const auto& [factor, isValid] : {std::pair{"0", false}, {"3x", false}, {"", false}, {"3.28", true}}) {
                Type(dialog.findChild<CNumEdit*>(), factor);
                EXPECT_EQ(Button(dialog, QDialogButtonBox::Ok).isEnabled(), isValid) << factor;
            }
            dialog.accept();
        });
        auto* button = sheet.findChild<QPushButton*>(u"add"_s);
        // Visible only if the sheet has opened at the page of the units.
        EXPECT_TRUE(button->isVisible());
        button->click();
        Button(sheet, QDialogButtonBox::Ok).click();
    });
    EXPECT_EQ(calibration.Units().units.back(), LengthUnit({false, 3.28, u"Foot"_s, u"ft"_s}));
}

TEST_F(Properties, LabelsOfNewObjectsShowOwnMeasures)
{
    DefinitionSet definitions = measuring.Definitions().Get();
    definitions.AddColumn(u"Half"_s);
    // The guid ties the calculation to the new column, and the target gives the labels of lines an
    // entry for it.
    definitions.AddCalculation(
        {.code = "return 1", .column = {0, definitions.columns[0].guid}, .target = MeasureMode::Line});
    measuring.Definitions().Set(definitions);
    const std::unique_ptr<CPreferencePage> page(MakePropPage(measuring));
    page->show();
    const QStringList half{u"Line"_s, u"Label"_s, u"Half"_s};
    ASSERT_TRUE(Row(*page, half));
    EXPECT_EQ(Row(*page, half)->checkState(1), Qt::Checked);
    Row(*page, half)->setCheckState(1, Qt::Unchecked);

    definitions = measuring.Definitions().Get(); // meanwhile the next page is applied
    definitions.AddColumn(u"Other"_s);
    // The page gets new definitions while it has an unapplied change, which has to survive.
    measuring.Definitions().Set(definitions);
    EXPECT_EQ(Row(*page, half)->checkState(1), Qt::Unchecked);
    page->Apply();
    EXPECT_TRUE(measuring.Definitions().Get().GetLabelKeys(MeasureMode::Line).empty());
    // Applying must change the label alone and keep the column that was added meanwhile, instead
    // of writing back an older state.
    EXPECT_EQ(measuring.Definitions().Get().columns.size(), 2u);
}

TEST_F(Properties, ReturnEditsARowAndLeavesTheDialogOpen)
{
    QDialog dialog;
    auto* page = MakePropPage(measuring);
    (new QVBoxLayout(&dialog))->addWidget(page);
    // The OK button matters here: a Return that the grid didn't use would reach the dialog and
    // accept it.
    page->layout()->addWidget(MakeOkCancel(&dialog));
    dialog.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&dialog));
    auto* grid = page->findChild<CPropertyGrid*>();
    grid->setCurrentItem(Row(*page, {u"Line"_s, u"Line width"_s}));
    grid->setFocus();
    QTest::keyClick(grid, Qt::Key_Return);
    EXPECT_TRUE(dialog.isVisible());
    EXPECT_TRUE(qobject_cast<CNumEdit*>(QApplication::focusWidget()));

    // Goes to the row before, the label position, whose editor is a list in a popup.
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_Backtab); // opens a list
    ASSERT_TRUE(WaitUntil([] { return QApplication::activePopupWidget(); }));
    // The popup has its own focus widget, which has to get the key. Afterwards the focus must
    // return to the grid, with that row as the current one.
    QTest::keyClick(QApplication::activePopupWidget()->focusWidget(), Qt::Key_Escape);
    EXPECT_TRUE(WaitUntil([&] { return grid->hasFocus(); }));
    EXPECT_EQ(grid->currentItem(), Row(*page, {u"Line"_s, u"Label position"_s}));
}

TEST_F(Properties, UnitsAreEditedAsACopy)
{
    UnitTable units = calibration.Units();
    units.units.push_back({false, 5, u"Stride"_s, u"st"_s});
    units.units.push_back({false, 7, u"Foot"_s, u"ft"_s});
    // "Foot" is last and current, with "Stride" just before it. Deleting "Stride" moves it down by
    // one, so an index that isn't adjusted would miss it.
    units.currentUnit = int(units.units.size()) - 1;
    calibration.SetUnits(units);

    const std::unique_ptr<CPreferencePage> page(MakeUnitPage(calibration));
    page->show();
    auto* list = page->findChild<QTreeWidget*>();
    auto* remove = page->findChild<QPushButton*>(u"delete"_s);
    list->setCurrentItem(list->topLevelItem(1));
    EXPECT_FALSE(remove->isEnabled()) << "built in";
    list->setCurrentItem(list->topLevelItem(units.currentUnit - 1));
    remove->click();
    // The page works on its copy, so nothing has changed until Apply().
    EXPECT_EQ(calibration.Units().units.size(), units.units.size());
    page->Apply();
    EXPECT_EQ(calibration.Units().units.size(), units.units.size() - 1);
    EXPECT_EQ(calibration.Units().Current().name, u"Foot") << "as before";
}
