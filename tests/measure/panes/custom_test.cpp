/*
 * Drives the dialogs for own measures the way a user would, with buttons, typed text and clicks on
 * names. Since a button may open a modal dialog that holds up the test, the answer is set up as a
 * WithDialogs object before the button is pressed. What the user sees is checked in labels and
 * lists, and what is stored is checked in measuring.Definitions(), which the dialog changes when
 * it is accepted.
 */
#include "measure/panes/customdlg.h"
#include "measure/panes/customobjecttype.h"
#include "measure/panes/customscript.h"
#include "measure/panes/customscriptedit.h"
#include "measure/panes/listcolumns.h"
#include "measure/panes/measuretest.h"
#include "modal.h"
#include "widgets/listctrlcy.h"

#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QMessageBox>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QTabWidget>

using namespace Qt::StringLiterals;

namespace {

// Helpers that stand in for the user. They look up widgets by type and visible text, so a new
// caption or another widget of the same type can break them.
class OwnMeasuresDialog : public MeasureTest {
protected:
    // Draws with two points, which is enough for the boxes and lines used here. The document takes
    // over the object, and the reference returned is to the object in the document.
    static Mobj& Draw(CMeasureDoc& doc, MeasureMode mode, QPoint from, QPoint to)
    {
        auto object = MakeMobj(doc.Scene(), mode);
        object->Begin(from);
        object->AddPoint(to, {});
        return doc.AddObjectToCurrentLayer(std::move(object));
    }
    static void Press(QWidget& parent, const QString& text)
    {
        // Hidden buttons are passed over because the tabs can hold buttons with the same text. The
        // text must contain the & of the shortcut. The call comes back only when a modal dialog
        // opened by the click has been closed.
        for (QPushButton* button : parent.findChildren<QPushButton*>())
            if (button->isVisible() && button->text() == text) return button->click();
        ADD_FAILURE() << "no button " << text.toStdString();
    }
    static bool Shows(const QWidget& parent, const QString& text)
    {
        return std::ranges::any_of(parent.findChildren<QLabel*>(),
                                   [&](const QLabel* label) { return label->text() == text; });
    }
    static void ClickName(const QWidget& dialog, const QString& object, const QString& name)
    {
        // Sends the signal of a click instead of a mouse event. A name that isn't found goes
        // unnoticed here and shows later as a wrong result.
        auto* names = dialog.findChild<CScriptEdit*>()->findChild<QTreeWidget*>();
        for (QTreeWidgetItem* top : names->findItems(object, Qt::MatchExactly))
            for (int i = 0; i < top->childCount(); ++i)
                if (top->child(i)->text(0) == name) emit names->itemClicked(top->child(i), 0);
    }
    static void Type(const QWidget& dialog, const QString& text)
    {
        QTest::keyClicks(dialog.findChild<QPlainTextEdit*>(), text);
    }
    // Answers the small dialog that asks for a name.
    static WithDialogs<QDialog> AnswerName(const QString& name)
    {
        // The name is captured by value because the function runs later, when the dialog opens.
        // The caller has to keep the returned object alive until then.
        return WithDialogs<QDialog>([name](QDialog& dialog) {
            dialog.findChild<QLineEdit*>()->setText(name);
            dialog.accept();
        });
    }
};

} // namespace

// Whatever an own measure can be for, there is something to try it on, with names that give values.
TEST_F(OwnMeasuresDialog, EveryKindOfObjectHasNamesForScripts)
{
    for (MeasureMode mode : CalculatedModes()) {
        if (mode == MeasureMode::Rectangle3 || mode == MeasureMode::Polygon2) continue; // scripts see nothing of them
        SCOPED_TRACE(MeasureModeName(mode).toStdString());
        // No document is given, so examples have to take the place of selected objects.
        const ScriptObjects objects(measuring, {}, {.target = mode}, nullptr);
        EXPECT_TRUE(objects.AreExamples());
        const std::vector<ScriptName> names = NamesIn(u"objects[1]"_s, objects.Get());
        ASSERT_GE(names.size(), 4u);
        for (const auto& [name, value] : names)
            EXPECT_FALSE(value.isEmpty() && name != u"name") << name.toStdString();
    }
}

// The road of a first own measure: the ratio of two areas, from nothing.
TEST_F(OwnMeasuresDialog, ANewcomerDefinesTheRatioOfTwoAreas)
{
    // The boxes measure 40 by 40 and 20 by 40, so the ratio of their areas is 1600 / 800 = 2.00.
    CMeasureDoc& doc = DocOf(Open({.image = PackedDib(200, 200, 8)}));
    Draw(doc, MeasureMode::Rectangle2, {10, 10}, {50, 50});
    Draw(doc, MeasureMode::Rectangle2, {60, 10}, {80, 50});
    doc.SelectAll();

    CLuamanDlg dialog(shell.Window(), measuring, &doc);
    dialog.show();
    {
        // Each answer lives in a block of its own, so it is gone before the next dialog needs
        // another name.
        const auto name = AnswerName(u"Ratio"_s);
        Press(dialog, u"&Add..."_s);
    }
    {
        const auto name = AnswerName(u"Two Rectangles"_s); // of the two that are selected
        Press(dialog, u"&New Kind..."_s);
    }
    ClickName(dialog, u"objects[1]"_s, u"area"_s);
    Type(dialog, u" / "_s);
    ClickName(dialog, u"objects[2]"_s, u"area"_s);
    // Lets events run for half a second, so that the dialog can work out the script before its
    // result is looked at.
    QTest::qWait(500);
    EXPECT_TRUE(Shows(dialog, u"Result: 2.00"_s));
    EXPECT_TRUE(measuring.Definitions().Get().calculations.empty()) << "only OK stores it";

    dialog.accept();
    const DefinitionSet& set = measuring.Definitions().Get();
    ASSERT_EQ(set.calculations.size(), 1u);
    // The measure refers to the new kind by its guid, and the kind has taken its two members from
    // the selection.
    EXPECT_EQ(set.calculations[0].targetGuid, set.objectTypes.at(0).guid);
    EXPECT_EQ(set.objectTypes[0].members, std::vector(2, MeasureMode::Rectangle2));
    EXPECT_EQ(set.Caption(set.calculations[0].column), u"Ratio");
}

// A row counts over everything on the image, and begins with a script that does so.
TEST_F(OwnMeasuresDialog, ARowSumsUpAllObjects)
{
    CMeasureDoc& doc = DocOf(Open({.image = PackedDib(200, 200, 8)}));
    Draw(doc, MeasureMode::Rectangle2, {10, 10}, {50, 50});
    Draw(doc, MeasureMode::Rectangle2, {60, 10}, {80, 50});
    Draw(doc, MeasureMode::Line, {0, 0}, {80, 50});
    // The row has to be stored before the dialog is made, so that it can be chosen there as a
    // target.
    DefinitionSet set;
    set.AddRow(u"Total"_s);
    measuring.Definitions().Set(set);

    CLuamanDlg dialog(shell.Window(), measuring, &doc);
    dialog.show();
    {
        const auto name = AnswerName(u"Area"_s); // a built-in column
        Press(dialog, u"&Add..."_s);
    }
    // The target is the second combo box of the dialog, so adding one before it would break this
    // test.
    QComboBox* target = dialog.findChildren<QComboBox*>().at(1);
    target->setCurrentText(u"Total (row)"_s);
    // Setting the text from code doesn't send activated, which Qt keeps for choices of the user,
    // so it is sent by hand.
    emit target->activated(target->currentIndex());
    // The two boxes add up to 1600 + 800 = 2400, and the line has no area to add.
    EXPECT_TRUE(Shows(dialog, u"Result: 2400.00px²"_s));
    dialog.accept();
    // Area exists already as a column, so no column of one's own is made for it.
    EXPECT_TRUE(measuring.Definitions().Get().columns.empty());
}

TEST_F(OwnMeasuresDialog, LeavesWhatIsNotAppliedYet)
{
    const std::unique_ptr<CPreferencePage> page(MakeMeasureListPage(shell, measuring));
    page->show();
    auto* columns = page->findChild<QListWidget*>();
    // This change is still pending on the page while the other dialog stores its own changes.
    columns->item(2)->setCheckState(Qt::Unchecked);
    {
        // The outer answer works the dialog while the button press below is waiting, and within it
        // another answer gives the name.
        const WithDialogs<CLuamanDlg> work([](CLuamanDlg& dialog) {
            const auto name = AnswerName(u"Own"_s);
            Press(dialog, u"&Add..."_s);
            dialog.accept();
        });
        Press(*page, u"&Own Measures..."_s);
    }
    EXPECT_EQ(columns->item(columns->count() - 1)->text(), u"Own");
    // The list has gained the new column at its end and must not have lost the pending change in
    // doing so.
    EXPECT_EQ(columns->item(2)->checkState(), Qt::Unchecked);
    page->Apply();
    EXPECT_FALSE(measuring.Definitions().Get().layout[2].visible);
    EXPECT_TRUE(measuring.Definitions().Get().layout.back().visible);
}

TEST_F(OwnMeasuresDialog, KeepsAScriptWithAnErrorOpen)
{
    CLuamanDlg dialog(shell.Window(), measuring, nullptr);
    dialog.show();
    {
        const auto name = AnswerName(u"Half"_s);
        Press(dialog, u"&Add..."_s);
    }
    Type(dialog, u"1 +"_s);
    QTest::qWait(500);
    EXPECT_TRUE(Shows(dialog, u"Line 3: unexpected symbol near 'end'"_s));
    // The dialog refuses to close, so the user can still mend the script, and the reason is
    // reported through the shell.
    dialog.accept();
    EXPECT_TRUE(dialog.isVisible());
    EXPECT_EQ(shell.failures, QStringList(u"ids_scripterror"_s));

    dialog.findChild<QPlainTextEdit*>()->clear();
    {
        // Adds two members, gives the kind a name and accepts. This works although the script is
        // empty at that moment.
        const WithDialogs<CAddMeatypeDlg> pair([](CAddMeatypeDlg& kind) {
            for (int i = 0; i < 2; ++i)
                Press(kind, u"&Add"_s);
            kind.findChild<QLineEdit*>()->setText(u"Pair"_s);
            kind.accept();
        });
        Press(dialog, u"&New Kind..."_s);
    }
    dialog.accept();
    // An empty script has no syntax error, but it lacks the function main, so it is refused with
    // another message.
    EXPECT_EQ(shell.failures.back(), u"ids_nomain");

    // The prepared frame was cleared away, so the whole function has to be typed this time.
    Type(dialog, u"function main() return 1 end"_s);
    dialog.accept();
    EXPECT_FALSE(dialog.isVisible());
    EXPECT_EQ(measuring.Definitions().Get().calculations.size(), 1u);
}

TEST_F(OwnMeasuresDialog, HasOneMeasureForAColumnAndAKindOfObject)
{
    DefinitionSet set;
    set.AddColumn(u"A"_s);
    // Both measures fill the same column and differ just in their target, which is allowed.
    for (MeasureMode mode : {MeasureMode::Line, MeasureMode::Polygon})
        set.AddCalculation(
            {.guid = {}, .code = "function main() end", .column = {0, set.columns[0].guid}, .target = mode});
    measuring.Definitions().Set(set);

    CLuamanDlg dialog(shell.Window(), measuring, nullptr);
    dialog.show();
    QComboBox* target = dialog.findChildren<QComboBox*>().at(1);
    EXPECT_EQ(target->currentText(), u"Line");
    target->setCurrentText(MeasureModeName(MeasureMode::Polygon));
    emit target->activated(target->currentIndex());
    // Polygon is already taken in this column, so the choice is refused and the box goes back to
    // Line.
    EXPECT_EQ(shell.failures, QStringList(u"ids_sameluaerr"_s));
    EXPECT_EQ(target->currentText(), u"Line");
}

TEST_F(OwnMeasuresDialog, DeletesWhatHangsOnAColumnOnlyWhenAsked)
{
    DefinitionSet set;
    set.AddColumn(u"A"_s);
    set.AddCalculation(
        {.guid = {}, .code = "function main() end", .column = {0, set.columns[0].guid}, .target = MeasureMode::Line});
    measuring.Definitions().Set(set);

    CLuamanDlg dialog(shell.Window(), measuring, nullptr);
    dialog.show();
    // The third tab holds the columns. It must be in front, as Press looks only for visible
    // buttons.
    dialog.findChild<QTabWidget*>()->setCurrentIndex(2);
    auto* columns = dialog.findChild<QTabWidget*>()->currentWidget()->findChild<CListCtrlCy*>();
    // Renaming and deleting work on the selected row.
    columns->SelectRow(0);
    {
        const auto name = AnswerName(u"Length"_s);
        Press(dialog, u"&Rename..."_s);
    }
    EXPECT_EQ(shell.failures, QStringList(u"ids_errsamename"_s)) << "a built-in column";
    // The first answer is No and must leave the row, the second is Yes and takes it away.
    for (const bool agrees : {false, true}) {
        const WithDialogs<QMessageBox> answer(
            [=](QMessageBox& box) { box.button(agrees ? QMessageBox::Yes : QMessageBox::No)->click(); });
        Press(dialog, u"&Delete"_s);
        EXPECT_EQ(columns->topLevelItemCount(), agrees ? 0 : 1);
    }
    dialog.accept();
    // The measure that filled the column goes with it once the dialog is accepted.
    EXPECT_TRUE(measuring.Definitions().Get().calculations.empty());
}
