/*
 * Works the measurement pane as a user would, through its table, header menu, actions and keys,
 * and checks what follows in the document, the model, the clipboard and the written files. The
 * fixture opens one image, brings it to the front and keeps its document in doc; the tests draw
 * there with Line() and read the table back with Cell() and SelectedRows(). A line from (0, 0) to
 * (20, 0) shows up with the length 20.00. Modal dialogs are answered by guard objects, which have
 * to exist before the step that opens the dialog.
 */
#include "measure/panes/measurelist.h"

#include "base/files.h"
#include "measure/panes/measurementpane.h"
#include "measure/panes/measuretest.h"
#include "modal.h"
#include "officeprogram.h"
#include "waituntil.h"
#include "widgets/dialogs.h"
#include "widgets/progressdlg.h"

#include <QApplication>
#include <QClipboard>
#include <QContextMenuEvent>
#include <QHeaderView>
#include <QMenu>
#include <QMessageBox>
#include <QPushButton>

using M = MeasureMode;

namespace {

class MeasureListTest : public MeasureTest {
protected:
    // The members below are built before this body runs, so the pane already exists when the image
    // comes to the front.
    MeasureListTest()
    {
        CScopeView& view = Open({.image = PackedDib(200, 100, 8)});
        shell.GetFrontView().Set(nullptr); // the layer came after the window
        // Open() has attached the layers by now, and the step through null makes this a real
        // change of the front view.
        shell.GetFrontView().Set(&view);
        doc = &DocOf(view);
    }
    // Adds a finished line on the current layer. With customObject it becomes a member of that
    // custom object. The document takes ownership, so the returned reference is valid only until
    // the object is deleted.
    Mobj& Line(QPoint from, QPoint to, const MeasureGroup* customObject = nullptr)
    {
        auto line = MakeMobj(doc->Scene(), M::Line);
        line->Begin(from);
        line->AddPoint(to, {});
        Mobj& added = doc->AddObjectToCurrentLayer(std::move(line), false, customObject);
        doc->FinishObject(added);
        return added;
    }
    // An index outside the table gives an empty string, so a missing row fails the comparison
    // instead of crashing.
    std::string Cell(int row, int column) const
    {
        return list->model()->index(row, column).data().toString().toStdString();
    }
    std::vector<int> SelectedRows() const
    {
        std::vector<int> rows;
        for (const QModelIndex& index : list->selectionModel()->selectedRows())
            rows.push_back(index.row());
        // selectedRows() promises no order, while the tests compare with ascending lists.
        std::ranges::sort(rows);
        return rows;
    }

    void SelectRow(int row) const
    {
        // Rows extends the selection over the full width, which matters because selectedRows()
        // reports a row only if all its columns are selected.
        list->selectionModel()->select(list->model()->index(row, 0),
                                       QItemSelectionModel::ClearAndSelect | QItemSelectionModel::Rows);
    }
    // Finds the action by its object name, which has to exist in the pane.
    void Trigger(const char* action) const { pane.findChild<QAction*>(QLatin1String(action))->trigger(); }
    // Opens the menu of a column's header and chooses an item, also of its submenu.
    void ChooseInHeaderMenu(int column, const QString& text) const
    {
        // Queued before the signal is emitted, because the menu is expected to run its own event
        // loop inside the emit. The lambda refers to text, which lives only as long as this call.
        QTimer::singleShot(0, [&] {
            auto* menu = qobject_cast<QMenu*>(QApplication::activePopupWidget());
            // findChildren() searches recursively and so reaches the submenus too.
            for (QAction* action : menu->findChildren<QAction*>())
                if (action->text() == text) action->trigger();
            // Triggering an action by code doesn't close a menu. Closing it here ends its loop,
            // also when no item had the text.
            menu->close();
        });
        emit list->horizontalHeader()->customContextMenuRequested({list->columnViewportPosition(column) + 5, 5});
    }

    // Uses shell, table and measuring of the base class, so it is built after them and destroyed
    // before the base destructor deletes the windows. The next member searches in it and has to
    // stay behind it.
    CMeasurementPane pane{shell, table, measuring};
    QTableView* list = pane.findChild<QTableView*>();
    CMeasureDoc* doc = nullptr;
};
// Column index of the length, counted from 0.
constexpr int kLength = 5;

} // namespace

// Rows stand in the order of drawing: a, b and c are rows 0, 1 and 2. The selection is checked
// from the table to the document and then the other way round.
TEST_F(MeasureListTest, SelectsRowsAndObjectsTogether)
{
    Mobj &a = Line({0, 0}, {10, 0}), &b = Line({0, 0}, {20, 0}), &c = Line({0, 0}, {30, 0});
    SelectRow(1);
    EXPECT_EQ(doc->Selected(), std::vector<Mobj*>{&b});
    doc->Selection().Select({&a, &c});
    EXPECT_EQ(SelectedRows(), (std::vector{0, 2}));
    // Combines a and c, so that choosing row 0 alone has to bring c along.
    doc->CombineSelection(true);
    SelectRow(0);
    EXPECT_EQ(doc->Selected(), (std::vector<Mobj*>{&a, &c})) << "what belongs together is selected together";
    QTest::keyClick(list, Qt::Key_C, Qt::ControlModifier);
    // The line break in front requires a title line before the first object, which has number 1
    // and name L1.
    EXPECT_TRUE(QApplication::clipboard()->text().contains(u"\r\n1\tL1\t"));
}

// It moves the picture.
TEST_F(MeasureListTest, OpensForWhatIsDrawnAndNotForWhatIsGivenUp)
{
    // The pane counts as opened once the shell has its id among its panes.
    const auto hasOpened = [&] { return shell.panes.contains(CMeasurementPane::kId); };
    // Drawn and deleted before the event loop runs again, so an opening that was merely scheduled
    // must come to nothing.
    doc->DeleteObjects({&Line({10, 10}, {50, 10})});
    // Here the wait is meant to run out: the full 200 ms have to pass without the pane opening.
    EXPECT_FALSE(QTest::qWaitFor(hasOpened, 200));
    Line({10, 10}, {50, 10});
    EXPECT_TRUE(WaitUntil(hasOpened));
}

TEST_F(MeasureListTest, DeletesTheClickedRowAndNotItsGroup)
{
    Mobj &a = Line({0, 0}, {10, 0}), &b = Line({0, 0}, {20, 0});
    doc->Selection().Select({&a, &b});
    doc->CombineSelection(true);
    // The table has to be laid out, or the rectangle of the clicked cell would be empty.
    pane.show();
    QTest::mouseClick(list->viewport(), Qt::LeftButton, {}, list->visualRect(list->model()->index(0, 1)).center());
    // The answer No comes first and must leave both objects; Yes then removes one, so the counts
    // are 2 and 1.
    for (const auto answer : {QMessageBox::No, QMessageBox::Yes}) {
        const WithDialogs<QMessageBox> user([=](QMessageBox& box) { box.done(answer); });
        QTest::keyClick(list, Qt::Key_Delete);
        EXPECT_EQ(doc->GetObjectCount(), answer == QMessageBox::No ? 2 : 1);
    }
    // The row that moved up is b, which survived although it was combined with a.
    EXPECT_EQ(Cell(0, kLength), "20.00");
    SelectRow(0);
    QTest::keyClick(list, Qt::Key_Delete, Qt::ShiftModifier); // asks nothing
    EXPECT_EQ(doc->GetObjectCount(), 0);
}

// A column that is too narrow grows for its text, but the growth isn't stored as the user's
// setting. A width that was set explicitly is stored and isn't changed by later texts.
TEST_F(MeasureListTest, WidensAColumnForItsTextsUnlessTheUserHasSizedIt)
{
    constexpr int kCenter = 2;
    pane.resize(1400, 200);
    pane.show();
    // The centre lies at (150000, 150000), which gives a text wider than the default column. The
    // assertion below guards this premise, as it depends on the font.
    Line({100000, 100000}, {200000, 200000});
    const int needed = list->fontMetrics().horizontalAdvance(QString::fromStdString(Cell(0, kCenter)));
    ASSERT_GT(needed, ListColumnSetting::kDefaultWidth);
    EXPECT_TRUE(WaitUntil([&] { return list->columnWidth(kCenter) > needed; }));
    EXPECT_EQ(measuring.Definitions().Get().layout[kCenter].width, ListColumnSetting::kDefaultWidth);

    list->setColumnWidth(kCenter, 40);
    Line({100000, 100000}, {200000, 200000});
    // Gives a pending adjustment the chance to run; without this the check of the width would
    // prove nothing.
    QCoreApplication::processEvents();
    EXPECT_EQ(list->columnWidth(kCenter), 40);
    EXPECT_EQ(measuring.Definitions().Get().layout[kCenter].width, 40);
}

// Saves the columns as a preset, hides one and chooses the preset again. A hidden column is
// missing from the model itself, which is why columnCount() tells the difference.
TEST_F(MeasureListTest, APresetBringsBackAHiddenColumn)
{
    pane.show();
    const int columns = list->model()->columnCount();
    // Names the preset. That name is then the text of its item in the header menu.
    const WithDialogs<CNameDlg> user([](QDialog& dialog) {
        dialog.findChild<QLineEdit*>()->setText(QStringLiteral("All"));
        dialog.accept();
    });
    ChooseInHeaderMenu(1, QStringLiteral("&Save..."));
    ChooseInHeaderMenu(1, QStringLiteral("&Hide"));
    EXPECT_EQ(list->model()->columnCount(), columns - 1);
    EXPECT_FALSE(measuring.Definitions().Get().layout[1].visible);
    ChooseInHeaderMenu(1, QStringLiteral("All"));
    EXPECT_EQ(list->model()->columnCount(), columns);
}

TEST_F(MeasureListTest, KeepsRightClicksOnItsRowsFromThePanesMenu)
{
    Line({0, 0}, {10, 0});
    QContextMenuEvent event(QContextMenuEvent::Mouse, {5, 5}, list->viewport()->mapToGlobal(QPoint(5, 5)));
    // Events start out accepted, so the flag is cleared first; it can be set afterwards only by a
    // handler.
    event.ignore();
    QApplication::sendEvent(list->viewport(), &event);
    EXPECT_TRUE(event.isAccepted());
}

// The file dialog is accepted unchanged, so the export lands at the proposed path. The name has a
// dot in the middle to show that just the last suffix is replaced: "cells 1.5.tif" becomes "cells
// 1.5.csv".
TEST_F(MeasureListTest, ProposesTheImagesFolderAndNameForAnExport)
{
    const QTemporaryDir folder;
    CScopeView& view =
        Open({.image = PackedDib(200, 100, 8), .path = folder.filePath(QStringLiteral("cells 1.5.tif"))});
    shell.GetFrontView().Set(nullptr);
    shell.GetFrontView().Set(&view);
    // Line() draws in doc, which still points to the document of the fixture's first image.
    doc = &DocOf(view);
    Line({0, 0}, {10, 0});
    const WithDialogs<QFileDialog> user([](QDialog& dialog) { dialog.accept(); });
    Trigger("ids_exportcsv");
    EXPECT_TRUE(ReadWholeFile(folder.filePath(QStringLiteral("cells 1.5.csv"))).contains("\r\n1,L1,"));
}

// Slow scripts hold up what writes their values. The user may go on without it.
TEST_F(MeasureListTest, WritesAllCustomValuesOrNothing)
{
    constexpr int kLines = 60;
    const QTemporaryDir folder;
    const QString path = folder.filePath(QStringLiteral("a.csv"));
    // Replaces the calculations by a single one for lines, so that a run depends on this script
    // alone.
    const auto define = [&](const char* code) {
        DefinitionSet set = measuring.Definitions().Get();
        set.calculations.clear();
        set.AddCalculation({CustomValueKind::Real, {}, code, {4}, M::Line});
        measuring.Definitions().Set(set);
    };
    const struct {
        const char* what;
        bool isLogged;
        std::function<void()> run;
    } rows[] = {
        {"export", false, [&] { Trigger("ids_exportcsv"); }},
        {"deleted in the list", true,
         [&] {
             list->selectAll();
             QTest::keyClick(list, Qt::Key_Delete);
         }},
        {"deleted on the image", true,
         [&] {
             doc->Selection().SelectAll();
             Guarded([&] { shell.GetFrontView().Get()->FindLayer<MeasureLayer>()->Edit(EditAction::Delete); });
         }},
        {"closed", true,
         [&] {
             // The log is written only if the view agrees to close.
             if (shell.GetFrontView().Get()->MayClose()) measuring.Log().WriteCsvLog(*doc);
         }},
    };
    const auto chooses = ChooseFile(path);
    for (const auto& row : rows) {
        SCOPED_TRACE(row.what);
        // The deleting rows leave the document empty and the others leave it full, so each starts
        // anew with lines of the lengths 1 to 60.
        doc->ClearObjects();
        for (int i = 1; i <= kLines; ++i)
            Line({0, 0}, {i, 0});
        if (row.isLogged) measuring.Log().Start(path);
        {
            define("function main() while true do end end");
            const WithDialogs<CProgressDlg> cancels([](CProgressDlg& dialog) { dialog.reject(); });
            row.run();
            // The size is 0 for a missing file as well as for an empty one, so this fits the
            // export and the log alike.
            EXPECT_EQ(QFileInfo(path).size(), 0);
            QFile::remove(path);
            EXPECT_EQ(doc->GetObjectCount(), kLines);
        }
        // Line i gives 200 + i, for example 207.00 for i = 7. The values 201 to 260 can't be
        // confused with the lengths 1 to 60.
        define("function main(o) return o[1].length + 200 end");
        row.run();
        const QByteArray table = ReadWholeFile(path);
        for (int i = 1; i <= kLines; ++i)
            EXPECT_TRUE(table.contains(QByteArray::number(200 + i) + ".00")) << i;
        measuring.Log().Stop();
        QFile::remove(path);
    }
}

// The script never ends, so the export can end only because its image goes away. From then on doc
// points to a deleted document and mustn't be used.
TEST_F(MeasureListTest, ExportsNothingOfAnImageThatClosesMeanwhile)
{
    const QTemporaryDir folder;
    for (int i = 1; i <= 10; ++i)
        Line({0, 0}, {i, 0});
    DefinitionSet set = measuring.Definitions().Get();
    set.AddCalculation({CustomValueKind::Real, {}, "function main() while true do end end", {4}, M::Line});
    measuring.Definitions().Set(set);
    const auto closeImage = [&] {
        // The front view is cleared first, so that it doesn't refer to a view that is being
        // deleted.
        shell.GetFrontView().Set(nullptr);
        shell.DeleteWindows();
    };
    QMetaObject::invokeMethod(&pane, closeImage, Qt::QueuedConnection); // comes while the export waits for the scripts
    const auto chooses = ChooseFile(folder.filePath(QStringLiteral("a.csv")));
    Trigger("ids_exportcsv");
    EXPECT_TRUE(QDir(folder.path()).isEmpty());
}

TEST_F(MeasureListTest, ShowsAPageThatOutlivesTheProgram)
{
    const OfficeProgram browser;
    Line({0, 0}, {10, 0});
    Trigger("ids_toolbarhtml");
    ASSERT_EQ(browser.opened.size(), 1);
    // The page is read after this, so it must have been written outside the temporary folder.
    shell.GetServices().paths.DeleteTemporaryFolder(); // as at exit
    EXPECT_TRUE(ReadWholeFile(browser.opened[0]).contains("<td>L1</td>"));
}

TEST_F(MeasureListTest, KeepsTheSelectionWhenAnotherObjectGoes)
{
    Mobj &a = Line({0, 0}, {10, 0}), &b = Line({0, 0}, {20, 0});
    doc->Selection().Select(&b);
    doc->DeleteObjects({&a});
    EXPECT_EQ(doc->Selected(), std::vector<Mobj*>{&b});
    // The row of b moves from 1 to 0 when a goes, and the selection has to move with it.
    EXPECT_EQ(SelectedRows(), std::vector{0});
}

// Takes the table through what can change its contents: an edited object, another current layer,
// other units and no image at all.
TEST_F(MeasureListTest, FollowsTheImageInFront)
{
    Mobj& line = Line({0, 0}, {10, 0});
    EXPECT_EQ(Cell(0, kLength), "10.00");
    line.SetPointFromSheet(1, {40, 0});
    // The point was moved directly on the object, so the test announces the change itself.
    doc->NotifyChanged(line);
    EXPECT_EQ(Cell(0, kLength), "40.00");
    // The new layer becomes the current one and is empty; the line still lies on layer 0.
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

TEST_F(MeasureListTest, ScrollsToTheSelectedObjectOfTheImageInFront)
{
    // So low that 60 rows can't fit, which makes row 40 visible only by scrolling.
    pane.resize(400, 150);
    pane.show();
    for (int i = 0; i < 60; ++i)
        Line({0, i}, {10, i});
    doc->Selection().Select(doc->CurrentLayer()->GetObjects()[40].get());
    CScopeView* view = shell.GetFrontView().Get();
    shell.GetFrontView().Set(nullptr);
    // Lets the pane deal with the missing image before the same view returns; otherwise the two
    // changes could merge into none.
    ProcessPostedEvents();
    shell.GetFrontView().Set(view);
    ProcessPostedEvents();
    EXPECT_TRUE(list->viewport()->rect().contains(list->visualRect(list->model()->index(40, 0)).center()));
}

TEST_F(MeasureListTest, ShowsTheMembersOfCustomObjectsOnDemand)
{
    DefinitionSet set = measuring.Definitions().Get();
    set.AddObjectType(QStringLiteral("Pair"), {M::Line, M::Line});
    measuring.Definitions().Set(set);
    // Both lines get the same group, whose two members are still missing at the start.
    const MeasureGroup pair{.type = set.objectTypes[0].guid, .missing = 2};
    Line({0, 0}, {10, 0}, &pair);
    Line({0, 0}, {20, 0}, &pair);
    // One row for the pair and one for each of its two lines.
    EXPECT_EQ(list->model()->rowCount(), 3);
    QAction* members = pane.findChild<QAction*>(QStringLiteral("ids_showsub"));
    // The members are shown at first, so the first trigger hides them and leaves 1 row, and the
    // second brings back 3.
    for (int rows : {1, 3}) {
        members->trigger();
        EXPECT_EQ(list->model()->rowCount(), rows);
        EXPECT_EQ(members->isChecked(), rows == 3);
    }
    EXPECT_EQ(shell.failures, QStringList());
}

TEST_F(MeasureListTest, ShowsACustomObjectOnceItIsWhole)
{
    DefinitionSet set = measuring.Definitions().Get();
    set.AddObjectType(QStringLiteral("Cell"), {M::Line, M::Point});
    measuring.Definitions().Set(set);
    CScopeView& view = *shell.ActiveWindow()->View();
    view.FindLayer<MeasureLayer>()->MeasureCustom(set.objectTypes[0].guid);
    // Two clicks make the line and the third makes the point. The object is complete then, and its
    // row appears together with those of its two members.
    for (const auto& [click, rows] : {std::pair(QPointF(10, 10), 0), {QPointF(50, 10), 0}, {QPointF(30, 30), 3}}) {
        Click(view, click);
        EXPECT_EQ(list->model()->rowCount(), rows);
    }
    EXPECT_EQ(SelectedRows().size(), 1u);
    Start(DrawLine);
    Click(view, {10, 50});
    EXPECT_EQ(list->model()->rowCount(), 4) << "other objects are listed from their first click";
}

// The pane is made before the settings are read.
TEST_F(MeasureListTest, ShowsTheStoredSwitchAndColumnsAtTheStart)
{
    // The third field is the default, so a switch that is off proves that the stored value was
    // read.
    shell.GetServices().profile.Set(BoolSetting{"layerdll", "ShowSubobj", true}, false);
    measuring.Definitions().Load();
    EXPECT_FALSE(pane.findChild<QAction*>(QStringLiteral("ids_showsub"))->isChecked());
    EXPECT_EQ(list->model()->columnCount(), 11);
}

TEST_F(MeasureListTest, LogsWhatIsDeletedWithoutAsking)
{
    QTemporaryDir folder;
    measuring.Log().Start(folder.filePath(QStringLiteral("log.csv")));
    Line({0, 0}, {10, 0});
    SelectRow(0);
    // No guard answers a message box here: with a running log the deletion goes ahead without a
    // question.
    QTest::keyClick(list, Qt::Key_Delete);
    EXPECT_EQ(doc->GetObjectCount(), 0);
    EXPECT_GT(QFileInfo(folder.filePath(QStringLiteral("log.csv"))).size(), 0);

    // A folder can't be opened as a file, so the log fails and the object has to stay, with one
    // failure reported.
    measuring.Log().Start(folder.path()); // can't be written
    Line({0, 0}, {10, 0});
    SelectRow(0);
    QTest::keyClick(list, Qt::Key_Delete);
    EXPECT_EQ(doc->GetObjectCount(), 1) << "it stays";
    EXPECT_EQ(shell.failures, QStringList(QStringLiteral("ids_savefilefail2")));
}

TEST_F(MeasureListTest, LogsWhatIsOnTheImageOnceWhenTheProgramIsTerminated)
{
    QTemporaryDir folder;
    const QString path = folder.filePath(QStringLiteral("log.csv"));
    measuring.Log().Start(path);
    Line({0, 0}, {10, 0});
    // The rescue writes the object to the log. Removing the layer afterwards must not write it a
    // second time, hence the comparison of the sizes.
    emit shell.Events().RescueBegins();
    const qint64 size = QFileInfo(path).size();
    EXPECT_GT(size, 0);
    shell.GetFrontView().Get()->RemoveLayer(shell.GetFrontView().Get()->FindLayer<MeasureLayer>());
    EXPECT_EQ(QFileInfo(path).size(), size);
}

#include "moc_officeprogram.cpp"
