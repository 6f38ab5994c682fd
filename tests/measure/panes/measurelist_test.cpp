#include "measure/panes/measurelist.h"

#include "measure/panes/measuretest.h"
#include "modal.h"

#include <QApplication>
#include <QClipboard>
#include <QMessageBox>
#include <QPushButton>
#include <QToolBar>

using M = MeasureMode;

namespace {

class MeasureListTest : public MeasureTest {
protected:
    MeasureListTest()
    {
        CScopeView& view = Open({.image = PackedDib(200, 100, 8)});
        shell.GetFrontView().Set(nullptr); // the layer came after the window
        shell.GetFrontView().Set(&view);
        doc = &DocOf(view);
    }
    Mobj& Line(QPoint from, QPoint to)
    {
        auto line = MakeMobj(doc->Scene(), M::Line);
        line->Begin(from);
        line->AddPoint(to, {});
        return doc->AddObjectToCurrentLayer(std::move(line));
    }
    std::string Cell(int row, int column) const
    {
        return list->model()->index(row, column).data().toString().toStdString();
    }
    std::vector<int> SelectedRows() const
    {
        std::vector<int> rows;
        for (const QModelIndex& index : list->selectionModel()->selectedRows())
            rows.push_back(index.row());
        std::ranges::sort(rows);
        return rows;
    }

    CMeasurementPane pane{shell, table, measuring};
    QTableView* list = pane.findChild<QTableView*>();
    CMeasureDoc* doc = nullptr;
};
constexpr int kLength = 5;

} // namespace

TEST_F(MeasureListTest, SelectsRowsAndObjectsTogether)
{
    Mobj &a = Line({0, 0}, {10, 0}), &b = Line({0, 0}, {20, 0}), &c = Line({0, 0}, {30, 0});
    list->selectRow(1);
    EXPECT_EQ(doc->Selected(), std::vector<Mobj*>{&b});
    doc->Select({&a, &c});
    EXPECT_EQ(SelectedRows(), (std::vector{0, 2}));
    doc->CombineSelection(true);
    list->selectRow(0);
    EXPECT_EQ(doc->Selected(), (std::vector<Mobj*>{&a, &c})) << "what belongs together is selected together";
    EXPECT_EQ(SelectedRows(), (std::vector{0, 2}));

    QTest::keyClick(list, Qt::Key_C, Qt::ControlModifier);
    EXPECT_TRUE(QApplication::clipboard()->text().contains(u"\r\n3\tL3\t"));
    const WithDialogs<QMessageBox> yes([](QMessageBox& box) { box.button(QMessageBox::Yes)->click(); });
    QTest::keyClick(list, Qt::Key_Delete);
    EXPECT_EQ(list->model()->rowCount(), 1);
    EXPECT_EQ(Cell(0, 1), "L1");
}

TEST_F(MeasureListTest, KeepsTheSelectionWhenAnotherObjectGoes)
{
    Mobj &a = Line({0, 0}, {10, 0}), &b = Line({0, 0}, {20, 0});
    doc->Select(&b);
    doc->DeleteObjects({&a});
    EXPECT_EQ(doc->Selected(), std::vector<Mobj*>{&b});
    EXPECT_EQ(SelectedRows(), std::vector{0});
}

TEST_F(MeasureListTest, FollowsTheImageInFront)
{
    Mobj& line = Line({0, 0}, {10, 0});
    EXPECT_EQ(Cell(0, kLength), "10.00");
    line.SetPointFromSheet(1, {40, 0});
    doc->NotifyChanged(line);
    EXPECT_EQ(Cell(0, kLength), "40.00");
    doc->AddLayer();
    EXPECT_EQ(list->model()->rowCount(), 0);
    doc->SetCurrentLayer(0);
    EXPECT_EQ(list->model()->rowCount(), 1);

    UnitTable units = calibration.Units();
    units.decimals = 0;
    calibration.SetUnits(units);
    EXPECT_EQ(Cell(0, kLength), "40");
    shell.GetFrontView().Set(nullptr);
    EXPECT_EQ(list->model()->rowCount(), 0);
    EXPECT_GT(list->model()->columnCount(), 0) << "its titles stay";
}

TEST_F(MeasureListTest, ShowsTheMembersOfOwnObjectsOnDemand)
{
    DefinitionSet set = measuring.Definitions().Get();
    set.AddObjectType(QStringLiteral("Pair"), {M::Line, M::Line});
    measuring.Definitions().Set(set);
    auto pair = std::make_unique<MeasureGroup>();
    pair->type = set.objectTypes[0].guid;
    pair->members = {&Line({0, 0}, {10, 0}), &Line({0, 0}, {20, 0})};
    doc->AddGroup(std::move(pair));
    EXPECT_EQ(list->model()->rowCount(), 1);
    QAction* members = pane.findChild<QToolBar*>()->actions().back();
    for (int rows : {3, 1}) {
        members->trigger();
        EXPECT_EQ(list->model()->rowCount(), rows);
        EXPECT_EQ(members->isChecked(), rows == 3);
    }
    EXPECT_EQ(shell.failures, QStringList());
}

TEST_F(MeasureListTest, LogsWhatIsDeletedWithoutAsking)
{
    QTemporaryDir folder;
    measuring.Log().Start(folder.filePath(QStringLiteral("log.csv")));
    Line({0, 0}, {10, 0});
    list->selectRow(0);
    QTest::keyClick(list, Qt::Key_Delete);
    EXPECT_EQ(doc->GetObjectCount(), 0);
    EXPECT_GT(QFileInfo(folder.filePath(QStringLiteral("log.csv"))).size(), 0);

    measuring.Log().Start(folder.path()); // can't be written
    Line({0, 0}, {10, 0});
    list->selectRow(0);
    QTest::keyClick(list, Qt::Key_Delete);
    EXPECT_EQ(doc->GetObjectCount(), 1) << "it stays";
    EXPECT_EQ(shell.failures, QStringList(QStringLiteral("ids_savefilefail2")));
}
