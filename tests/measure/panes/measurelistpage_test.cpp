/*
 * Drives the preference page of the measurement list with its buttons and the dialogs behind them,
 * and compares the page with the stored definitions. There are two kinds of changes. Order,
 * visibility and statistics wait on the page until Apply(), while columns, rows, object types and
 * calculations are stored as soon as their editor is left with OK. Dialogs nest, so a helper sets
 * the guard for the inner dialog before it opens the outer one.
 */
#include "measure/panes/measurelistpage.h"

#include "base/files.h"
#include "measure/panes/customtypedlgs.h"
#include "measure/panes/luamandlg.h"
#include "measure/panes/measuretest.h"
#include "modal.h"
#include "platform/glossan/glossan.h"
#include "widgets/dialogs.h"
#include "widgets/listctrlcy.h"

#include <QComboBox>
#include <QDialogButtonBox>
#include <QListWidget>
#include <QMessageBox>

using namespace Qt::StringLiterals;
using M = MeasureMode;

namespace {

class MeasureListPage : public MeasureTest {
protected:
    // Refers to the live definitions, so a test that compares before and after has to take a copy.
    const DefinitionSet& Stored() { return measuring.Definitions().Get(); }
    static bool CanConfirm(const QDialog& dialog)
    {
        return dialog.findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Ok)->isEnabled();
    }
    static QComboBox& Box(const QDialog& dialog, const char* name)
    {
        return *dialog.findChild<QComboBox*>(QLatin1String(name));
    }
    static void DeleteRow(QDialog& dialog, int row)
    {
        dialog.findChild<CListCtrlCy*>()->SelectRow(row);
        PressButton(dialog, "delete");
    }
    // Opens an editor with its button, works in it and leaves it with OK.
    void Edit(const char* button, const std::function<void(QDialog&)>& work, bool confirms = true)
    {
        // The button opens the editor modally; the guard has to be there before the press, or the
        // call wouldn't return.
        const WithDialogs<CDefinitionsDlg> user([&](QDialog& dialog) {
            work(dialog);
            confirms ? dialog.accept() : dialog.reject();
        });
        PressButton(page, button);
    }
    // Types one name after the other; all but the last are refused.
    void AddNamed(const char* button, const QStringList& names)
    {
        const WithDialogs<CNameDlg> user([&](QDialog& dialog) {
            for (const QString& name : names) {
                dialog.findChild<QLineEdit*>()->setText(name);
                dialog.accept();
                // A dialog that is still visible after accept() has refused the name. The last
                // name is recognised by its text, so it mustn't also occur earlier in the list.
                EXPECT_EQ(dialog.isVisible(), name != names.last()) << qPrintable(name);
            }
        });
        Edit(button, [](QDialog& dialog) { PressButton(dialog, "add"); });
    }
    void AddCalculation(const std::function<void(QDialog&)>& work)
    {
        const WithDialogs<CLuaDlg> user(work);
        Edit("calculations", [](QDialog& dialog) { PressButton(dialog, "add"); });
    }
    void AddCalculation(const QString& column, const QString& target)
    {
        AddCalculation([&](QDialog& dialog) {
            Box(dialog, "column").setCurrentText(column);
            Box(dialog, "target").setCurrentText(target);
            dialog.findChild<CPathEdit*>()->SetPath(Script("function main() return 1 end"));
            dialog.accept();
            // Closes the dialog if accept() was refused, as for a second calculation with the same
            // column and target; otherwise the test would hang in it.
            dialog.reject();
        });
    }
    // Writes to the same file on each call, so a path from an earlier call then leads to the new
    // code.
    QString Script(const QByteArray& code) const
    {
        ReplaceFile(folder.filePath(u"a.lua"_s), code);
        return folder.filePath(u"a.lua"_s);
    }

    QTemporaryDir folder;
    CMeasureListPage page{measuring.Definitions(), u"Test"_s};
    QListWidget& columns = *page.findChild<QListWidget*>();
    QStringList informations; // the first lines of their texts
    // Answers message boxes with Yes during the whole test and notes the information ones. It
    // stands behind informations, which it fills, and so is destroyed before it.
    const WithDialogs<QMessageBox> agree{[this](QMessageBox& box) {
        if (box.icon() == QMessageBox::Information) informations << box.text().section(u'\n', 0, 0);
        box.done(QMessageBox::Yes);
    }};
};

} // namespace

TEST_F(MeasureListPage, ChangesColumnsAndStatisticsOnceItIsApplied)
{
    const DefinitionSet before = Stored();
    columns.setCurrentRow(2);
    EXPECT_FALSE(page.findChild<QPushButton*>(u"up"_s)->isEnabled()) << "number and name stay first";
    // Row 2 is unchecked and then moved down, so it has to be found at index 3 of the stored
    // layout, hidden, after Apply().
    columns.item(2)->setCheckState(Qt::Unchecked);
    PressButton(page, "down");
    PressButton(page, "StaPopulation");
    EXPECT_EQ(Stored(), before);
    page.Apply();
    EXPECT_EQ(Stored().layout[3], (ListColumnSetting{{ListColumn::Center}, 96, false}));
    EXPECT_EQ(Stored().AllRowTypes().at(0).guid, "33b6c512-a57c-4175-832f-992eb2e25234");
    // Resets the page alone; the stored layout follows with the next Apply().
    PressButton(page, "default");
    page.Apply();
    EXPECT_EQ(Stored().layout, before.layout);
}

TEST_F(MeasureListPage, ListsANewColumnThatTheListTakesOverWhenItIsApplied)
{
    columns.item(2)->setCheckState(Qt::Unchecked);
    // "Area" is refused because there is a column of that name already. " Ratio " is taken and
    // loses its spaces.
    AddNamed("columns", {u"Area"_s, u" Ratio "_s});
    // "Ratio" is refused now as it exists since the line above. The 200 characters are accepted
    // but cut to 127.
    AddNamed("columns", {u"Ratio"_s, QString(200, u'x')});
    EXPECT_EQ(Stored().columns.at(1).name.size(), 127);
    EXPECT_EQ(columns.item(ListColumn::BuiltInCount)->text(), u"Ratio");
    // The new column is stored but stays hidden until the page is applied.
    EXPECT_FALSE(Stored().layout[ListColumn::BuiltInCount].visible);
    page.Apply();
    EXPECT_TRUE(Stored().layout[ListColumn::BuiltInCount].visible);
    EXPECT_FALSE(Stored().layout[2].visible) << "what wasn't applied yet has stayed";
}

TEST_F(MeasureListPage, DefinesAnObjectTypeOfAtLeastTwoMembers)
{
    const WithDialogs<CLuaobjDlg> chooser([](QDialog& dialog) { dialog.accept(); });
    const WithDialogs<CAddMeatypeDlg> user([](QDialog& dialog) {
        dialog.findChild<QLineEdit*>()->setText(u"Line"_s);
        // One member isn't enough for OK, two and three are. Deleting a row afterwards leaves the
        // two that are expected at the end.
        for (int members = 1; members <= 3; ++members) {
            PressButton(dialog, "add");
            EXPECT_EQ(CanConfirm(dialog), members >= 2);
        }
        DeleteRow(dialog, 0);
        dialog.accept();
        EXPECT_TRUE(dialog.isVisible()) << "the name of a built-in kind";
        dialog.findChild<QLineEdit*>()->setText(u"Pair"_s);
        dialog.accept();
    });
    // The first pass leaves the editor with Cancel, which must drop the type that was defined in
    // it.
    for (const bool confirms : {false, true}) {
        Edit(
            "objects", [](QDialog& dialog) { PressButton(dialog, "add"); }, confirms);
        ASSERT_EQ(Stored().objectTypes.size(), size_t(confirms));
    }
    EXPECT_EQ(Stored().objectTypes[0].members, std::vector(2, M::Line));
}

// Tries one bad file after the other in a single dialog and then a good one. The collected
// messages show the reason for each refusal in order.
TEST_F(MeasureListPage, TakesACalculationFromAFileThatItHasChecked)
{
    AddCalculation([&](QDialog& dialog) {
        auto& file = *dialog.findChild<CPathEdit*>();
        file.SetPath(folder.filePath(u"missing.lua"_s));
        EXPECT_FALSE(CanConfirm(dialog)) << "no column yet";
        Box(dialog, "column").setCurrentText(u"Area"_s);
        dialog.accept();
        // The check at the start of a pass belongs to the file before: the dialog must still be
        // open after the missing file, the empty one and the two faulty scripts. The last script
        // is accepted.
        for (const char* code : {"", "function main(", "error('at once')", "function main() return 1 end"}) {
            EXPECT_TRUE(dialog.isVisible()) << code;
            file.SetPath(Script(code));
            dialog.accept();
        }
    });
    // Refused, since the dialog above has already defined a calculation for this column and
    // target. The same column with another target is fine, which makes two in all.
    AddCalculation(u"Area"_s, u"Line"_s);
    AddCalculation(u"Area"_s, u"Point"_s);
    QStringList expected;
    for (const char* key :
         {"ids_erropenfile", "ids_errfileformat", "ids_scripterror", "ids_scripterror", "ids_sameluaerr"})
        expected << glossan_string(key).section(u'\n', 0, 0);
    EXPECT_EQ(informations, expected);
    ASSERT_EQ(Stored().calculations.size(), 2u);
    const LuaCodeObject& first = Stored().calculations[0];
    // The guid is generated, so it is taken from the result itself.
    EXPECT_EQ(first, (LuaCodeObject{CustomValueKind::Area, first.guid, "function main() return 1 end", {4}, M::Line}));
}

TEST_F(MeasureListPage, ACalculationGoesWithItsColumnOrRowButNotTheOtherWayRound)
{
    AddNamed("columns", {u"Ratio"_s});
    AddNamed("rows", {u"Total"_s});
    const struct {
        const char* editor;
        // Numbers of columns and rows that remain after the first entry of that editor is deleted.
        // The calculation is gone in each step, but deleting it leaves its column and row alone.
        size_t columns, rows;
    } steps[] = {{"calculations", 1, 1}, {"rows", 1, 0}, {"columns", 0, 0}};
    for (const auto& step : steps) {
        SCOPED_TRACE(step.editor);
        // Uses the row "Total" as the target as long as it exists. The last step comes after its
        // deletion and falls back to lines.
        AddCalculation(u"Ratio"_s, Stored().rows.empty() ? u"Line"_s : u"Total"_s);
        ASSERT_EQ(Stored().calculations.size(), 1u);
        Edit(step.editor, [](QDialog& dialog) { DeleteRow(dialog, 0); });
        EXPECT_TRUE(Stored().calculations.empty());
        EXPECT_EQ(Stored().columns.size(), step.columns);
        EXPECT_EQ(Stored().rows.size(), step.rows);
        EXPECT_EQ(size_t(columns.count()), ListColumn::BuiltInCount + step.columns);
    }
}

TEST_F(MeasureListPage, ExportsWhatItShowsAndImportsAtOnce)
{
    AddNamed("rows", {u"Total"_s});
    // Not applied, so the file can have it only from what the page shows.
    columns.item(2)->setCheckState(Qt::Unchecked);
    const auto user = ChooseFile(folder.filePath(u"sheet.jmt"_s));
    PressButton(page, "export");
    // Undoes both changes, so that the checks below can succeed only through the import, which
    // needs no Apply().
    PressButton(page, "default");
    Edit("rows", [](QDialog& dialog) { DeleteRow(dialog, 0); });
    PressButton(page, "import");
    EXPECT_EQ(Stored().rows.size(), 1u);
    EXPECT_FALSE(Stored().layout[2].visible);
    EXPECT_EQ(columns.item(2)->checkState(), Qt::Unchecked);
}
