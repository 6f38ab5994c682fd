#include "measure/panes/measureoptions.h"
#include "measure/panes/measuretest.h"
#include "measure/panes/propertygrid.h"
#include "measure/panes/propertypane.h"

#include <QLineEdit>
#include <QPushButton>
#include <QSpinBox>

using namespace Qt::StringLiterals;

namespace {

// A property tree as a user sees it: lines are found by their headings and names.
class Properties : public MeasureTest {
protected:
    static QTreeWidgetItem* Line(const QWidget& widget, const QStringList& path)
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
    static QString Text(const QWidget& widget, const QStringList& path)
    {
        const QTreeWidgetItem* line = Line(widget, path);
        return line ? line->text(1) : u"no such line"_s;
    }

    // Clicks on a value and gives the editor that opens there.
    template <class Editor> static Editor* Edit(QWidget& widget, const QStringList& path)
    {
        auto* tree = widget.findChild<CPropertyGrid*>();
        QTreeWidgetItem* line = Line(widget, path);
        QApplication::setActiveWindow(widget.window());
        line->parent()->setExpanded(true);
        tree->scrollToItem(line);
        const QPoint value(tree->columnViewportPosition(1) + 10, tree->visualItemRect(line).center().y());
        QTest::mouseClick(tree->viewport(), Qt::LeftButton, {}, value);
        return tree->viewport()->findChildren<Editor*>().last(); // the one before may still be going
    }

    Mobj& Draw(CMeasureDoc& doc, MeasureMode mode, QPoint from, QPoint to)
    {
        auto object = MakeMobj(doc.Scene(), mode);
        object->Begin(from);
        object->AddPoint(to, {});
        return doc.AddObjectToCurrentLayer(std::move(object));
    }
};

} // namespace

TEST_F(Properties, OfASelectedObjectAreChangedAtOnce)
{
    CMeasureDoc& doc = DocOf(Open({.image = PackedDib(200, 100, 8)}));
    CPropertyPane pane(measuring);
    pane.show();
    pane.Follow(&doc);
    Mobj& line = Draw(doc, MeasureMode::Line, {10, 10}, {110, 10});
    doc.Select(&line);
    QTest::qWait(20);
    EXPECT_EQ(Text(pane, {u"Geometry"_s, u"Length"_s}), u"100.00");

    Edit<QSpinBox>(pane, {u"Appearance"_s, u"Line width"_s})->setValue(5);
    EXPECT_EQ(line.look.pen.width, 5);
    Line(pane, {u"Appearance"_s, u"Label"_s, u"Name"_s})->setCheckState(1, Qt::Checked);
    EXPECT_EQ(line.look.labelItems, Bit(LabelItem::Name) | Bit(LabelItem::Length));
    Edit<QSpinBox>(pane, {u"Coordinates"_s, u"Second point X"_s})->setValue(500);
    EXPECT_EQ(line.Points()[1], QPoint(200, 10)) << "it stays on the image";
    QTest::qWait(50);
    EXPECT_EQ(Text(pane, {u"Geometry"_s, u"Length"_s}), u"190.00");
    EXPECT_EQ(Text(pane, {u"Appearance"_s, u"Label"_s}), u"Name; Length");

    pane.findChild<QPushButton*>()->click(); // for new ones
    EXPECT_EQ(Draw(doc, MeasureMode::Line, {0, 0}, {5, 5}).look, line.look);

    doc.DeleteObjects({&line});
    QTest::qWait(50);
    EXPECT_FALSE(Line(pane, {u"Appearance"_s}));
}

TEST_F(Properties, OfSeveralObjectsAreThoseThatAllHave)
{
    CMeasureDoc& doc = DocOf(Open({.image = PackedDib(200, 100, 8)}));
    CPropertyPane pane(measuring);
    pane.show();
    pane.Follow(&doc);
    Mobj& line = Draw(doc, MeasureMode::Line, {10, 10}, {110, 10});
    Mobj& box = Draw(doc, MeasureMode::Rectangle2, {10, 10}, {50, 50});
    box.look.pen.width = 3;
    doc.SelectAll();
    QTest::qWait(20);
    EXPECT_EQ(Text(pane, {u"Appearance"_s, u"Line width"_s}), u"") << "they differ";
    EXPECT_FALSE(Line(pane, {u"Appearance"_s, u"Fill"_s}));
    EXPECT_EQ(Line(pane, {u"Appearance"_s, u"Label"_s, u"Name"_s})->checkState(1), Qt::Unchecked);
    Edit<QSpinBox>(pane, {u"Appearance"_s, u"Line width"_s})->setValue(2);
    EXPECT_EQ(line.look.pen.width, 2);
    EXPECT_EQ(box.look.pen.width, 2);
}

TEST_F(Properties, OfNewObjectsCountOnceTheyAreApplied)
{
    const std::unique_ptr<CPreferencePage> page(MakeLookPage(measuring));
    page->show();
    const QStringList line{u"Line"_s};
    Line(*page, line + QStringList(u"Midpoint"_s))->setCheckState(1, Qt::Checked);
    auto* prefix = Edit<QLineEdit>(*page, line + QStringList(u"Name prefix"_s));
    prefix->setText(u"  "_s);
    QTest::keyClick(prefix, Qt::Key_Return);
    QTest::qWait(1);
    EXPECT_EQ(shell.failures, QStringList(u"ids_errnullname"_s));
    EXPECT_FALSE(measuring.Settings().defaults.Of(LookType::Line).midpoint);
    page->Apply();
    EXPECT_TRUE(measuring.Settings().defaults.Of(LookType::Line).midpoint);
    EXPECT_EQ(measuring.Settings().defaults.namePrefixes[3], u"L");

    page->findChild<QPushButton*>()->click();
    EXPECT_EQ(Line(*page, line + QStringList(u"Midpoint"_s))->checkState(1), Qt::Unchecked);
    page->Apply();
    EXPECT_EQ(measuring.Settings().defaults.looks, MeasureDefaults().looks);
}

TEST_F(Properties, LabelsOfNewObjectsShowOwnMeasures)
{
    DefinitionSet definitions = measuring.Definitions().Get();
    definitions.AddColumn(u"Half"_s);
    definitions.AddCalculation(
        {.code = "return 1", .column = {0, definitions.columns[0].guid}, .target = MeasureMode::Line});
    measuring.Definitions().Set(definitions);
    const std::unique_ptr<CPreferencePage> page(MakeLookPage(measuring));
    page->show();
    const QStringList half{u"Line"_s, u"Label"_s, u"Half"_s};
    ASSERT_TRUE(Line(*page, half));
    EXPECT_EQ(Line(*page, half)->checkState(1), Qt::Checked);
    Line(*page, half)->setCheckState(1, Qt::Unchecked);

    definitions = measuring.Definitions().Get(); // meanwhile the next page is applied
    definitions.AddColumn(u"Other"_s);
    measuring.Definitions().Set(definitions);
    EXPECT_EQ(Line(*page, half)->checkState(1), Qt::Unchecked);
    page->Apply();
    EXPECT_TRUE(measuring.Definitions().Get().LabelKeysOf(MeasureMode::Line).empty());
    EXPECT_EQ(measuring.Definitions().Get().columns.size(), 2u);
}

TEST_F(Properties, UnitsAreEditedAsACopy)
{
    UnitTable units = calibration.Units();
    units.units.push_back({false, 5, u"Stride"_s, u"st"_s});
    units.units.push_back({false, 7, u"Foot"_s, u"ft"_s});
    units.currentUnit = int(units.units.size()) - 1;
    calibration.SetUnits(units);

    const std::unique_ptr<CPreferencePage> page(MakeUnitPage(calibration));
    page->show();
    auto* list = page->findChild<QTreeWidget*>();
    const auto buttons = page->findChildren<QPushButton*>();
    list->setCurrentItem(list->topLevelItem(1));
    EXPECT_FALSE(buttons[1]->isEnabled()) << "built in";
    list->setCurrentItem(list->topLevelItem(units.currentUnit - 1));
    buttons[1]->click();
    EXPECT_EQ(calibration.Units().units.size(), units.units.size());
    page->Apply();
    EXPECT_EQ(calibration.Units().units.size(), units.units.size() - 1);
    EXPECT_EQ(calibration.Units().Current().name, u"Foot") << "as before";
}
