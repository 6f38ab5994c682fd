#include "dbwindow.h"

#include "database/core/schema.h"
#include "database/core/timerange.h"
#include "database/dboptiondlg.h"
#include "database/dbshowdlg.h"
#include "database/odbcsource.h"
#include "relay.h"
#include "widgets/progressdlg.h"

#include <QCalendarWidget>
#include <QDialogButtonBox>
#include <QListWidget>
#include <QPushButton>
#include <QRadioButton>
#include <QScopeGuard>
#include <QSignalSpy>
#include <qpa/qwindowsysteminterface.h>
#include <random>

using namespace Qt::StringLiterals;

namespace {

class DbWindow : public DbWindowTest {};
INSTANTIATE_TEST_SUITE_P(, DbWindow, testing::ValuesIn(kTestFamilies));

TEST_P(DbWindow, PagesAreAsLongAsTheList)
{
    Create({{.kind = KindInt32, .id = u"N"_s}});
    const int rows = List().RowsPerPage(), count = 2 * rows + 1;
    AddRecords(std::vector<std::vector<DbCellValue>>(count, {{0}}));
    EXPECT_TRUE(List().viewport()->rect().contains(List().visualRect(List().model()->index(rows - 1, 0))));
    const auto firstAfter = [&](const char* button) {
        PressButton(Frame(), button);
        Settle();
        return List().topLevelItem(0)->text(0).toInt();
    };
    EXPECT_EQ(firstAfter("next"), rows + 1);
    EXPECT_EQ(Frame().PageText(), u"Page: 2/3"_s);
    EXPECT_EQ(firstAfter("first"), 1);
    EXPECT_FALSE(FieldOf<QWidget>(Frame(), u"previous"_s).isEnabled());
    for (const auto& [typed, first] : {std::pair{u"0"_s, 1}, {u"4"_s, 1}, {u"2"_s, rows + 1}}) {
        FieldOf<QLineEdit>(Frame(), u"page"_s).setText(typed);
        EXPECT_EQ(firstAfter("goto"), first);
    }
    EXPECT_EQ(firstAfter("last"), count);

    ClickCell(0, 0);
    Do(DeleteRecords); // all of the last page
    EXPECT_EQ(Frame().PageText(), u"Page: 2/2"_s);
    EXPECT_EQ(Frame().TotalText(), u"Total: %1"_s.arg(count - 1));
    ClickCell(0, 0);
    const int selected = List().SelectedRecords().at(0).id;
    m_shell.Window()->resize(1200, 700);
    Settle();
    EXPECT_EQ(List().topLevelItemCount(), count - 1);
    ASSERT_EQ(List().SelectedRecords().size(), 1u);
    EXPECT_EQ(List().SelectedRecords()[0].id, selected);
    EXPECT_EQ(TakeFailures(), QString());
}

TEST_P(DbWindow, FindsSortsAndRemembersTheSearch)
{
    Create({{.id = u"Note"_s}, {.kind = KindInt32, .id = u"N"_s}});
    AddRecords({{{u"50%"_s}, {3}}, {{u"500"_s}, {1}}, {{u"O'Brien"_s}, {2}}});
    ClickHeader(4);
    EXPECT_EQ(Cells(0), u"2|3|1"_s);
    ClickHeader(kImageColumn);
    EXPECT_EQ(List().header()->sortIndicatorSection(), 4);
    ClickHeader(4);
    EXPECT_EQ(Cells(0), u"1|3|2"_s);

    Find(u"N"_s, u"1 OR 1=1"_s);
    Do(Refresh);
    EXPECT_EQ(TakeFailures(), u"ids_inputv"_s);
    EXPECT_EQ(Cells(0), u"1|3|2"_s);
    Find(u"Note"_s, u"50%"_s);
    EXPECT_EQ(Frame().TotalText(), u"Total: 1/3"_s);
    {
        const WithDialogs<CDbOptionDlg> options([](CDbOptionDlg& dialog) {
            PressButton(dialog, "sqlMode");
            ConfirmOrCancel(dialog);
        });
        Do(Options);
    }
    EXPECT_EQ(Cells(0), u"1|2"_s);

    for (int i = 0; i < 9; ++i)
        Find(u"Note"_s, QString::number(i));
    FieldOf<TimeField>(Frame(), u"to"_s).SetTime(QDateTime::currentDateTime().addDays(-2));
    ASSERT_TRUE(m_shell.CloseWindow(&Frame()));
    Do(Connect);
    const auto& history = *Frame().findChild<QComboBox*>(u"findText"_s);
    EXPECT_EQ(history.count(), 10);
    EXPECT_EQ(history.itemText(0) + history.itemText(9), u"850%"_s);
    EXPECT_EQ(Frame().ToolBar().FindColumnId(), u"Note"_s);
    EXPECT_EQ(Frame().TotalText(), u"Total: 0/3"_s);
    EXPECT_EQ(TakeFailures(), QString());
}

TEST_P(DbWindow, CellsAreEditedInPlace)
{
    Create({{.id = u"Note"_s},
            {.kind = KindSmallInt, .id = u"N"_s},
            {.kind = KindDecimal, .id = u"Price"_s, .decimals = 3},
            {.kind = KindBool, .id = u"Good"_s},
            {.kind = KindDate, .id = u"Day"_s},
            {.kind = KindTimestamp, .id = u"Seen"_s},
            {.id = u"Colour"_s, .valueList = u"red;green"_s}});
    AddRecords({std::vector<DbCellValue>(7)});
    const QString longText = u"日本 O'Brien \\"_s + QString(600, u'я');
    const struct {
        int column;
        QVariant typed;
        QString shown;
        const char* refusal = "";
    } rows[] = {{3, longText, longText},
                {4, u"12"_s, u"12"_s},
                {4, u"12x"_s, u"12"_s, "ids_integerinvalid"},
                {4, u"40000"_s, u"12"_s, "ids_intminmax"},
                {4, u""_s, u"0"_s},
                {5, u"2"_s, u"2.000"_s.replace(u'.', QLocale().decimalPoint())},
                {6, glossan_string("ids_false"), glossan_string("ids_false")},
                {7, QDate(2024, 3, 5), u"2024-03-05"_s},
                {8, QDateTime({2024, 3, 5}, {14, 7, 9}), u"2024-03-05 14:07:09"_s},
                {9, u"Re"_s, u"Re"_s}};
    for (const auto& row : rows) {
        SCOPED_TRACE(row.shown.toStdString());
        EditCell(0, row.column, row.typed);
        EXPECT_EQ(TakeFailures().toStdString(), row.refusal);
        if (*row.refusal) QTest::keyClick(List().Editor(), Qt::Key_Escape); // else it stays there
        EXPECT_EQ(Cells(row.column), row.shown);
        Do(Refresh);
        EXPECT_EQ(Cells(row.column), row.shown);
    }

    ClickCell(0, 5);
    auto* number = qobject_cast<QLineEdit*>(List().Editor());
    QTest::mouseDClick(number, Qt::LeftButton, {}, {4, 4});
    QTest::mouseRelease(number, Qt::LeftButton, {}, {4, 4});
    EXPECT_EQ(number->selectedText(), u"2.000"_s) << "and not what is before the point";

    EditCell(0, 4, u"5"_s, Qt::Key_Escape);
    ClickCell(0, 3);
    QTest::keyClicks(List().Editor(), u"?"_s);
    Do(Refresh); // leaves it open
    QTest::keyClicks(List().Editor(), u"!"_s);
    ClickCell(0, 9); // and so does a click into another cell
    auto* choice = qobject_cast<QComboBox*>(List().Editor());
    choice->showPopup();
    ASSERT_EQ(List().Editor(), choice);
    choice->hidePopup();
    choice->setCurrentIndex(1);
    EXPECT_EQ(List().CurrentRow(), -1);
    ASSERT_TRUE(m_shell.CloseWindow(&Frame())); // or closing the window
    const QVariantList stored = DbReadRecords(Other(), {1}).at(0).values;
    EXPECT_EQ(QVariantList({stored[3], stored[4], stored[9]}),
              QVariantList({QString(longText + u"?!"_s), 0, u"green"_s}));
}

TEST_P(DbWindow, ATextThatCantBeStoredStaysInItsCell)
{
    Create({{.kind = KindSmallInt, .id = u"N"_s}, {.id = u"Note"_s}});
    AddRecords({{{1}, {u"a"_s}}, {{2}, {u"b"_s}}});
    const auto typed = [&] {
        const auto* editor = qobject_cast<QLineEdit*>(List().Editor());
        return editor ? editor->text() : u"nothing"_s;
    };
    EditCell(0, 3, u"7x"_s);
    EXPECT_EQ(typed(), u"7x"_s);
    EXPECT_EQ(m_shell.Window()->focusWidget(), List().Editor());
    EXPECT_EQ(TakeFailures(), u"ids_integerinvalid"_s);
    FieldOf<QComboBox>(Frame(), u"findText"_s).setFocus();
    Settle();
    Do(Refresh);
    EXPECT_EQ(Cells(3), u"7x|2"_s);
    ClickCell(1, 4);
    EXPECT_EQ(typed(), u"b"_s);
    ClickCell(0, 3);
    EXPECT_EQ(typed(), u"7x"_s);
    EXPECT_EQ(TakeFailures(), QString()) << "nobody has sent it again";

    QTest::keyClick(List().Editor(), Qt::Key_Return);
    Settle();
    QAbstractButton* ok = NoteButton(QDialogButtonBox::Ok);
    ASSERT_TRUE(ok);
    QTest::keyClick(List().Editor(), Qt::Key_Backspace);
    ClickCell(1, 4); // which sends what was corrected
    EXPECT_EQ(TakeFailures(), QString()) << "its note has gone";
    ok->click(); // and was just being clicked
    EXPECT_EQ(typed(), u"b"_s);
    EXPECT_EQ(Cells(3), u"7|2"_s);

    EditCell(0, 3, u"6x"_s);
    EXPECT_EQ(TakeFailures(), u"ids_integerinvalid"_s);
    Find(u"Note"_s, u"b"_s); // it is on another page then
    EXPECT_EQ(typed(), u"nothing"_s);
    Find(u"Note"_s, {});
    EXPECT_EQ(Cells(3), u"6x|2"_s);
    ClickCell(1, 0);
    EXPECT_EQ(List().SelectedRecords().size(), 1u);
    QTest::keyClick(&List(), Qt::Key_Up);
    EXPECT_EQ(List().CurrentRow(), 0);
    ClickCell(0, 3);
    QTest::keyClick(List().Editor(), Qt::Key_Escape);
    Do(Refresh);
    EXPECT_EQ(typed(), u"nothing"_s);
    EXPECT_EQ(Cells(3), u"7|2"_s);
    EditCell(1, 3, u"9x"_s);
    EXPECT_EQ(TakeFailures(), u"ids_integerinvalid"_s);
    EXPECT_EQ(m_questions, QStringList());
    m_agrees = false;
    EXPECT_FALSE(m_shell.CloseWindow(&Frame()));
    m_agrees = true;
    EXPECT_TRUE(m_shell.CloseWindow(&Frame()));
    EXPECT_EQ(m_questions.size(), 2);
    Do(Connect);
    EXPECT_TRUE(List().Entries().empty());
    EXPECT_EQ(TakeFailures(), QString());
    EXPECT_EQ(DbReadRecords(Other(), {2}).at(0).values[3], 2);
}

// Where the server is slow, all that was typed meanwhile comes at once.
TEST_P(DbWindow, EachTextThatCantBeStoredStaysUntilItsRecordIsDeleted)
{
    Create({{.kind = KindSmallInt, .id = u"N"_s}, {.kind = KindSmallInt, .id = u"M"_s}, {.id = u"Note"_s}});
    AddRecords({{{1}, {2}, {u"a"_s}}, {{3}, {4}, {u"b"_s}}});
    List().activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&List()));
    const auto type = [&](const QString& text, Qt::Key key) {
        QTest::keyClicks(List().Editor(), text);
        QTest::keyClick(List().Editor(), key);
    };
    ClickCell(0, 3);
    type(u"5x"_s, Qt::Key_Tab);
    type(u"6x"_s, Qt::Key_Return);
    Settle();
    EXPECT_EQ(TakeFailures(), u"ids_integerinvalid"_s);
    for (const int column : {4, 3}) {
        ClickCell(0, column);
        type({}, Qt::Key_Backspace);
        type({}, Qt::Key_Return);
        Settle();
    }
    EXPECT_EQ(Cells(3) + u' ' + Cells(4), u"5|3 6|4"_s);

    ClickCell(0, 4);
    type(u"8x"_s, Qt::Key_Tab);
    type({}, Qt::Key_Tab); // the note, and on to the next record
    type(u"7x"_s, Qt::Key_Return);
    Settle();
    EXPECT_EQ(TakeFailures(), u"ids_integerinvalid"_s);
    List().SelectRow(1);
    Do(DeleteRecords);
    EXPECT_EQ(List().Entries().size(), 1u);
    List().SelectRow(0);
    Do(DeleteRecords);
    AddRecords({{{1}, {2}, {u"a"_s}}});
    EXPECT_EQ(List().Entries().size(), 0u);
}

TEST_P(DbWindow, ATextThatLostItsConnectionIsThereAfterConnecting)
{
    Relay relay(m_server.Settings().server);
    Create({{.id = u"Note"_s}}, relay.Address());
    AddRecords({{{u"a"_s}}});
    relay.Freeze(1);
    {
        m_database.Session().Queue().SetCancelTimeout(50);
        const auto refreshAndCancel = [&] {
            ::Run(*m_table.Find({CommandOwner::App, Refresh}), Front());
            const auto cancel = [&] { return Notes()->findChild<QDialogButtonBox*>()->buttons().at(0); };
            ASSERT_TRUE(WaitUntil([&] { return cancel()->isVisible() && relay.HoldsSomething(); }));
            cancel()->click();
            Settle();
            EXPECT_FALSE(cancel()->isVisible());
            EXPECT_EQ(List().Entries().at(0).state, DbEntry::Unsent);
        };
        ClickCell(0, 3);
        EnterValue(*List().Editor(), u"typed"_s);
        QTest::keyClick(List().Editor(), Qt::Key_Return);
        refreshAndCancel();
        EXPECT_EQ(TakeFailures(), u"ids_dbnoanswer"_s);
        ClickCell(0, 3);
        QTest::keyClick(List().Editor(), Qt::Key_Return); // which connects first
        refreshAndCancel();
        EXPECT_EQ(TakeFailures(), QString());

        const WithDialogs<CDbOptionDlg> options([](CDbOptionDlg& dialog) {
            FieldOf<QComboBox>(dialog, u"dateFormat"_s).setCurrentIndex(1);
            ConfirmOrCancel(dialog);
        });
        const WithDialogs<CProgressDlg> cancel(&CProgressDlg::reject);
        Do(Options);
        EXPECT_EQ(List().Entries().size(), 1u) << "there is no connection for a new window";
        EXPECT_EQ(m_shell.GetServices().profile.Get(kDbDateFormat), 0);
    }
    relay.Thaw();
    const WithDialogs<CDbConnectDlg> logIn([&, tried = false](CDbConnectDlg& dialog) mutable {
        if (std::exchange(tried, true)) return dialog.reject();
        FieldOf<QLineEdit>(dialog, u"password"_s).setText(m_server.Settings().password);
        dialog.findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Ok)->click();
    });
    Do(Connect);
    EXPECT_EQ(Cells(3), u"typed"_s) << TakeFailures().toStdString();
    EXPECT_EQ(DbReadRecords(Other(), {1}).at(0).values[3], u"typed"_s);
}

TEST_P(DbWindow, TheKeysDoInTheListWhatAClickAndADoubleClickDo)
{
    Create({{.id = u"Note"_s}, {.id = u"Stain"_s}});
    AddRecords({{{u"a"_s}, {u"red"_s}}, {{u"b"_s}, {u"red"_s}}});
    const auto strike = [&](std::initializer_list<Qt::Key> keys) {
        for (const Qt::Key key : keys)
            QTest::keyClick(&List(), key);
    };
    ClickCell(0, 0);
    strike({Qt::Key_Down, Qt::Key_Space});
    EXPECT_FALSE(List().Editor()) << "the number of a record can't be edited";
    EditCell(0, 3, {});
    strike({Qt::Key_B, Qt::Key_Space, Qt::Key_C});
    EXPECT_FALSE(List().Editor()) << "who goes on typing means no cell";
    ClickCell(1, 0);
    strike({Qt::Key_Right, Qt::Key_Right, Qt::Key_Right, Qt::Key_Space});
    ASSERT_TRUE(List().Editor());
    QTest::keyClicks(List().Editor(), u"!"_s);
    QTest::keyClick(List().Editor(), Qt::Key_Return);
    Settle();
    List().activateWindow(); // where the database was slow, the progress dialog had the keys
    ASSERT_TRUE(QTest::qWaitForWindowActive(&List()));
    strike({Qt::Key_Up, Qt::Key_F2}); // it goes on from there
    ASSERT_TRUE(List().Editor());
    QTest::keyClicks(List().Editor(), u"?"_s);
    QTest::keyClick(List().Editor(), Qt::Key_Return);
    EXPECT_TRUE(List().hasFocus());
    Settle();
    EXPECT_EQ(Cells(3), u"a?|b!"_s);
    EXPECT_EQ(Cells(4), u"red|red"_s);

    QSignalSpy opened(&List(), &CDbListCtrl::CellOpened);
    strike({Qt::Key_Down, Qt::Key_Right, Qt::Key_Right, Qt::Key_Return}); // there is no column beyond the last
    ASSERT_EQ(opened.size(), 1);
    EXPECT_EQ(opened[0], QVariantList({2, 4}));
    EXPECT_EQ(TakeFailures(), QString());
}

TEST_P(DbWindow, TabGoesOnInTheNextCellThatCanBeEdited)
{
    Create({{.id = u"Note"_s},
            {.kind = KindFile, .id = u"Doc"_s},
            {.id = u"Hidden"_s},
            {.kind = KindDate, .id = u"Day"_s},
            {.id = u"Stain"_s, .valueList = u"red;green"_s},
            {.kind = KindSmallInt, .id = u"N"_s}});
    AddRecords({{{u"a"_s}, {}, {u"kept"_s}, {}, {u"red"_s}, {1}}, {{u"b"_s}, {}, {}, {}, {}, {2}}});
    PointAtHeader(5);
    Do(HideColumn);
    List().activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&List()));
    ClickCell(0, 3);
    const auto type = [&](const QString& text, Qt::Key key = Qt::Key_Tab) {
        QTest::keyClicks(QApplication::focusWidget(), text);
        QTest::keyClick(QApplication::focusWidget(), key);
        Settle();
    };
    type(u"!"_s);
    type({}); // the date that is proposed stays out
    type(u"blue"_s);
    type(u"7x"_s, Qt::Key_Return);
    EXPECT_EQ(TakeFailures(), u"ids_integerinvalid"_s);
    type({}, Qt::Key_Backspace);
    type({});
    type(u"c"_s, Qt::Key_Backtab); // in the next record, and back
    type(u"8"_s);
    type(u"d"_s, Qt::Key_Return);
    EXPECT_EQ(Cells(3) + Cells(5) + Cells(6) + Cells(7), u"a!|d|blue|8|2"_s);

    ClickCell(0, 5);
    const QString today = QDate::currentDate().toString(Qt::ISODate);
    type(u"2"_s, Qt::Key_Return); // nor by a stray digit
    EXPECT_EQ(TakeFailures(), u"ids_inputv"_s);
    type({}, Qt::Key_Escape);
    EXPECT_EQ(Cells(5), u"|"_s);
    ClickCell(0, 5);
    type(today); // unless it is typed, or chosen
    ClickCell(1, 5);
    QTest::keyClick(List().Editor(), Qt::Key_Down, Qt::AltModifier);
    emit List().Editor()->findChild<QCalendarWidget*>()->clicked(QDate::currentDate());
    type({});
    List().activateWindow(); // which a real desktop doesn't take away for a calendar
    EXPECT_EQ(Cells(5), today + u'|' + today);
    for (const int row : {0, 1}) {
        ClickCell(row, 5);
        type(u"2026-02-30"_s, Qt::Key_Return); // no such day
        QTest::keyClick(List().Editor(), Qt::Key_Delete);
        type({}, Qt::Key_Return); // and none at all
        EXPECT_EQ(TakeFailures(), u"ids_inputv"_s);
        EXPECT_EQ(DbReadRecords(Other(), {row + 1}).at(0).values[6], QDate::currentDate());
        type(u"2026-02-2%1"_s.arg(row), Qt::Key_Return);
    }
    EXPECT_EQ(Cells(5), u"2026-02-20|2026-02-21"_s);

    ClickCell(1, 7);
    type(u"3"_s); // the last one
    EXPECT_TRUE(List().hasFocus());
    EXPECT_EQ(Cells(7), u"8|3"_s);
    EXPECT_EQ(TakeFailures(), QString());
}

TEST_P(DbWindow, TheNextCellStaysOpenWhateverBecomesOfTheLast)
{
    Create({{.id = u"Note"_s}, {.id = u"Stain"_s}});
    AddRecords({{{u"a"_s}, {u"red"_s}}, {{u"ab"_s}, {u"red"_s}}});
    ClickHeader(3);
    const auto type = [&](const QString& text, Qt::Key key) {
        List().activateWindow(); // as desktops do after a question
        ASSERT_TRUE(QTest::qWaitForWindowActive(&List()));
        QTest::keyClicks(QApplication::focusWidget(), text);
        QTest::keyClick(QApplication::focusWidget(), key);
        Settle();
    };
    ClickCell(0, 3);
    type(u"z"_s, Qt::Key_Tab);
    QTest::keyClicks(QApplication::focusWidget(), u"blu"_s);
    WriteCellValue(Other(), 1, 4, u"theirs"_s, u"red"_s);
    Do(Refresh); // sorts the record to the end
    type(u"e"_s, Qt::Key_Return);
    EXPECT_EQ(m_questions, QStringList{glossan_string("ids_dbcellchanged", {u"Stain"_s, u"theirs"_s})});
    EXPECT_EQ(Cells(3) + u' ' + Cells(4), u"ab|az red|blue"_s);

    for (const bool agrees : {false, true}) {
        WriteCellValue(Other(), 2, 3, agrees ? u"new"_s : u"theirs"_s, DbReadRecords(Other(), {2}).at(0).values[3]);
        m_agrees = agrees;
        m_questions.clear();
        ClickCell(0, 3);
        type(u"mine"_s, Qt::Key_Tab);
        EXPECT_EQ(m_questions.size(), 1);
        type(agrees ? u"yes"_s : u"no"_s, Qt::Key_Return);
        EXPECT_EQ(DbReadRecords(Other(), {2}).at(0).values[4], agrees ? u"yes"_s : u"no"_s);
    }
    EXPECT_EQ(TakeFailures(), QString());
}

// What he does after that comes after it, behind a progress dialog.
TEST_P(DbWindow, TheUserGoesOnWhileASlowServerStoresCells)
{
    Create({{.id = u"Note"_s}});
    AddRecords({{{u"a"_s}}, {{u"b"_s}}});
    int waits = 0;
    std::optional<DbTransaction> locking;
    const WithDialogs<CProgressDlg> server([&](CProgressDlg&) {
        ++waits;
        locking.reset();
    });
    const auto typeWhileLocked = [&](const QString& first, const QString& second) {
        List().activateWindow(); // the progress dialog had the keys
        ASSERT_TRUE(QTest::qWaitForWindowActive(&List()));
        ClickCell(0, 3);
        locking.emplace(Other().Connection());
        Other().Connection().Execute({u"UPDATE TBMAINZY SET CIMAGE = 'x'"_s});
        QTest::keyClicks(List().Editor(), first);
        QTest::keyClick(List().Editor(), Qt::Key_Tab);
        QTest::qWait(600); // a progress dialog would have come
        QTest::keyClicks(List().Editor(), second);
        QTest::keyClick(List().Editor(), Qt::Key_Return);
    };
    typeWhileLocked(u"!"_s, u"c"_s);
    EXPECT_EQ(Cells(3), u"a!|c"_s);
    EXPECT_EQ(waits, 0);
    List().SelectRow(1);
    Do(DeleteRecords);
    EXPECT_EQ(Cells(3), u"a!"_s);
    EXPECT_GT(waits, 0);

    AddRecords({{{u"d"_s}}});
    locking.emplace(Other().Connection());
    Other().Connection().Execute({u"UPDATE TBMAINZY SET CIMAGE = 'y'"_s});
    List().SelectRow(1);
    ::Run(*m_table.Find({CommandOwner::App, DeleteRecords}), Front());
    {
        const WithDialogs<CProgressDlg> cancel(&CProgressDlg::reject);
        EXPECT_FALSE(m_shell.CloseWindow(&Frame())) << "he didn't want to wait";
    }
    locking.reset();
    Settle();
    EXPECT_EQ(Cells(3), u"a!"_s) << "but to delete it";

    AddRecords({{{u"d"_s}}});
    typeWhileLocked(u"?"_s, u"e"_s);
    ::Run(*m_table.Find({CommandOwner::App, Disconnect}), Front());
    EXPECT_FALSE(CurrentDbFrame(m_shell));
    const std::vector<DbRecord> stored = DbReadRecords(Other(), {1, 4});
    EXPECT_EQ(stored.at(0).values[3].toString() + stored.at(1).values[3].toString(), u"a!?e"_s);
    EXPECT_EQ(TakeFailures(), QString());
}

TEST_P(DbWindow, ClosingTellsWhatHasFailedMeanwhile)
{
    Relay relay(m_server.Settings().server);
    Create({{.id = u"Note"_s}}, relay.Address());
    AddRecords({{{u"a"_s}}});
    WriteCellValue(Other(), 1, 3, u"theirs"_s, u"a"_s);
    List().SelectRow(0);
    relay.Freeze();
    ::Run(*m_table.Find({CommandOwner::App, DeleteRecords}), Front());
    QTimer::singleShot(100, &Frame(), [&] { relay.Thaw(); });
    EXPECT_FALSE(m_shell.CloseWindow(&Frame()));
    m_agrees = false;
    Settle();
    EXPECT_EQ(m_questions.last(), glossan_string("ids_dbrecordchanged", {u"1"_s}));
    EXPECT_EQ(Cells(3), u"theirs"_s);

    // A command that waits for a page, and is cancelled, leaves it to come.
    AddRecords({{{u"b"_s}}});
    DbInsertRecord(Other(), Other().Columns(), {{u"c"_s}}, {});
    relay.Freeze();
    ::Run(*m_table.Find({CommandOwner::App, Refresh}), Front());
    {
        const WithDialogs<CProgressDlg> cancel([&](CProgressDlg& dialog) {
            dialog.reject();
            relay.Thaw();
        });
        EXPECT_THROW(m_database.Session().Run(&Frame(), [](CDb&) {}), Cancelled);
    }
    Settle();
    EXPECT_EQ(Cells(3), u"theirs|b|c"_s);
}

TEST(Notes, NeitherAClickNorAKeyMeantForTheListAnswersOne)
{
    QWidget window;
    QGridLayout rows(&window);
    QListWidget list;
    DbNotes notes(list);
    rows.addWidget(&list, 0, 0);
    rows.addWidget(&notes, 0, 0);
    window.resize(600, 400);
    window.show();
    list.setFocus();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    const auto isBelowMouse = [&] {
        QCoreApplication::processEvents();
        return notes.isVisible() && notes.geometry().contains(window.mapFromGlobal(QCursor::pos()));
    };
    const auto ask = [&](int record) {
        notes.Add({Failure("ids_dbrecordchanged", {QString::number(record)}), [](bool) {}, DbCell{record, u"Note"_s}});
    };
    const auto drop = [&](int record) { notes.Keep([&](const DbCell& cell) { return cell.recordId != record; }); };
    const auto yes = [&] { return notes.findChild<QDialogButtonBox*>(u"answers"_s)->button(QDialogButtonBox::Yes); };

    QCursor::setPos(list.mapToGlobal(list.rect().bottomLeft() + QPoint(200, -20)));
    ask(1);
    EXPECT_FALSE(isBelowMouse());
    QCursor::setPos(notes.mapToGlobal(notes.rect().center()));
    drop(1);
    ask(2);
    EXPECT_FALSE(isBelowMouse()) << "where the last one stood";
    QCursor::setPos(yes()->mapToGlobal(yes()->rect().center()));
    QTest::mouseClick(yes(), Qt::LeftButton);
    EXPECT_TRUE(notes.isVisible()) << "the click was under way to a record";
    ask(3);
    notes.Place();
    EXPECT_TRUE(isBelowMouse()) << "he is about to answer";
    yes()->setFocus();
    drop(2);
    EXPECT_FALSE(isBelowMouse()) << "the next one took its place";
    EXPECT_TRUE(list.hasFocus());
    yes()->setFocus();
    QTest::keyClick(yes(), Qt::Key_Escape);
    EXPECT_TRUE(list.hasFocus());
    EXPECT_TRUE(notes.isVisible());
}

TEST_P(DbWindow, TextsReachTheRecordsThatWereClickedWhateverComesBetween)
{
    Relay relay(m_server.Settings().server);
    Create({{.id = u"A"_s}, {.id = u"B"_s}}, relay.Address());
    std::vector<std::vector<DbCellValue>> records;
    for (int i = 0; i < 20; ++i)
        records.push_back({{QString::number(i * 7 % 20)}, {QString::number(i * 3 % 20)}});
    AddRecords(records);
    List().activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&List()));

    std::mt19937 random(GetParam());
    const auto pick = [&](int count) { return int(random() % count); };
    const auto pause = [&] { // in which the server answers, or not
        if (pick(4) == 0) relay.Freeze(pick(10) - 1);
        QTest::qWait(pick(20));
    };
    std::map<std::pair<int, int>, QString> typed;
    for (int step = 0; step < 100; ++step, pause()) {
        const char* const pages[] = {"first", "previous", "next", "last"};
        if (const int action = pick(10); action == 0) {
            ::Run(*m_table.Find({CommandOwner::App, Refresh}), Front());
        } else if (action == 1) {
            QTest::mouseClick(List().header()->viewport(), Qt::LeftButton, {}, HeaderCentre(3 + pick(2)));
        } else if (action == 2) {
            FieldOf<QToolButton>(Frame(), QLatin1String(pages[pick(4)])).click();
        } else if (action == 3) {
            m_shell.Window()->resize(1200, 250 + pick(200));
        } else if (action == 4) {
            List().header()->moveSection(3, 4);
        } else {
            const int row = pick(List().topLevelItemCount()), place = 3 + pick(2);
            const int column = List().header()->logicalIndex(place);
            QTest::mouseClick(List().viewport(), Qt::LeftButton, {}, CellCentre(row, place));
            QString& text = typed[{List().topLevelItem(row)->text(0).toInt(), column}];
            auto* editor = qobject_cast<QLineEdit*>(List().Editor());
            ASSERT_TRUE(editor);
            text = editor->text();
            for (int letter = 0; letter < 3; ++letter, pause()) {
                ASSERT_EQ(QApplication::focusWidget(), editor);
                text += QLatin1Char(char('a' + pick(26)));
                QTest::keyClicks(editor, text.last(1));
            }
            if (const int end = pick(3); end > 0) QTest::keyClick(editor, end == 1 ? Qt::Key_Return : Qt::Key_Tab);
        }
    }
    relay.Thaw();
    List().EndEdit();
    Settle();
    for (const auto& [cell, text] : typed)
        EXPECT_EQ(DbReadRecords(Other(), {cell.first}).at(0).values[cell.second], text) << cell.first;
    EXPECT_TRUE(List().Entries().empty());
    EXPECT_EQ(m_questions, QStringList());
    EXPECT_EQ(TakeFailures(), QString());
}

TEST_P(DbWindow, APageWaitsForTheCellThatItLacks)
{
    Relay relay(m_server.Settings().server);
    Create({{.id = u"Note"_s}}, relay.Address());
    AddRecords(std::vector<std::vector<DbCellValue>>(size_t(List().RowsPerPage() + 1), {{u"a"_s}}));
    relay.Freeze();
    PressButton(Frame(), "next");
    ProcessPostedEvents();
    QTest::mouseClick(List().viewport(), Qt::LeftButton, {}, CellCentre(0, 3));
    QTest::keyClicks(List().Editor(), u"!"_s);
    relay.Thaw();
    Settle();
    Do(Refresh);
    EXPECT_EQ(Frame().PageText(), u"Page: 1/2"_s);
    QTest::keyClick(List().Editor(), Qt::Key_Return);
    Settle();
    EXPECT_EQ(Frame().PageText(), u"Page: 2/2"_s);
    EXPECT_EQ(DbReadRecords(Other(), {1}).at(0).values[3], u"a!"_s);
}

TEST_P(DbWindow, ANumberIsStoredThoughTheNextIsNone)
{
    Relay relay(m_server.Settings().server);
    Create({{.kind = KindInt32, .id = u"N"_s}}, relay.Address());
    AddRecords({{{1}}});
    ClickCell(0, 3);
    relay.Freeze();
    for (const auto& [typed, end] :
         {std::pair(u"20"_s, Qt::Key_Return), {u"2x"_s, Qt::Key_Return}, {u""_s, Qt::Key_Escape}}) {
        List().BeginEdit(0, 3);
        QTest::keyClicks(List().Editor(), typed);
        QTest::keyClick(List().Editor(), end);
    }
    relay.Thaw();
    Settle();
    EXPECT_EQ(DbReadRecords(Other(), {1}).at(0).values[3], 20);
    EXPECT_EQ(Cells(3), u"20"_s);
}

TEST_P(DbWindow, YesStoresTheNumberThoughTheNextIsNone)
{
    Relay relay(m_server.Settings().server);
    Create({{.kind = KindInt32, .id = u"N"_s}}, relay.Address());
    AddRecords({{{1}}});
    relay.Freeze();
    for (const QString& typed : {u"20"_s, u"2x"_s}) {
        List().BeginEdit(0, 3);
        EnterValue(*List().Editor(), typed);
        QTest::keyClick(List().Editor(), Qt::Key_Tab);
    }
    WriteCellValue(Other(), 1, 3, 7, 1);
    relay.Thaw();
    Settle();
    EXPECT_EQ(DbReadRecords(Other(), {1}).at(0).values[3], 20);
    EXPECT_EQ(Cells(3), u"2x"_s);
    EXPECT_EQ(List().Entries().at(0).state, DbEntry::Refused);
    EXPECT_EQ(m_questions.size(), 1);
}

TEST_P(DbWindow, NothingIsAskedAboutANumberThatIsReplaced)
{
    Relay relay(m_server.Settings().server);
    Create({{.kind = KindInt32, .id = u"N"_s}}, relay.Address());
    AddRecords({{{1}}});
    const auto enter = [&](const QString& typed) {
        List().BeginEdit(0, 3);
        EnterValue(*List().Editor(), typed);
        QTest::keyClick(List().Editor(), Qt::Key_Return);
    };
    relay.Freeze();
    enter(u"20"_s);
    ASSERT_TRUE(WaitUntil([&] { return relay.HoldsSomething(); }));
    QObject between;
    m_database.Session().Queue().Post(&between, [&] { EXPECT_FALSE(Notes()->Shown()) << "No would cost the 21"; });
    enter(u"21"_s);
    WriteCellValue(Other(), 1, 3, 7, 1);
    relay.Thaw();
    Settle();
    EXPECT_EQ(DbReadRecords(Other(), {1}).at(0).values[3], 21);
}

TEST_P(DbWindow, ALockedRecordKeepsNoWindowOpen)
{
    Create({{.id = u"Note"_s}, {.kind = KindInt32, .id = u"N"_s}});
    AddRecords({{{u"a"_s}, {1}}});
    std::optional<DbTransaction> locking(std::in_place, Other().Connection());
    Other().Connection().Execute({u"UPDATE TBMAINZY SET CIMAGE = 'x'"_s});
    for (const auto& [column, typed] : {std::pair(3, u"mine"_s), {4, u"20"_s}, {4, u"2x"_s}}) {
        List().BeginEdit(0, column);
        EnterValue(*List().Editor(), typed);
        QTest::keyClick(List().Editor(), Qt::Key_Tab);
    }
    const WithDialogs<CProgressDlg> cancel([](CProgressDlg& dialog) { dialog.reject(); });
    Frame().DeleteRecords({*List().FindRecord(1)});
    EXPECT_FALSE(Frame().CanClose()) << "a deletion does";
    EXPECT_EQ(m_questions, QStringList());
    emit Notes()->WaitingCancelled();
    EXPECT_TRUE(Frame().CanClose());
    EXPECT_EQ(m_questions.size(), 1);
    locking.reset();
    Settle(); // while another window asks
    const QVariantList stored = DbReadRecords(Other(), {1}).at(0).values;
    EXPECT_EQ(stored.sliced(3), QVariantList({u"a"_s, 1})) << "he has given it up";
}

TEST_P(DbWindow, AnUnsentTextKeepsItsCell)
{
    Relay relay(m_server.Settings().server);
    Create({{.id = u"A"_s}, {.id = u"B"_s}, {.id = u"C"_s}}, relay.Address());
    AddRecords({{{u"a"_s}, {}, {}}});
    m_database.Session().Queue().SetCancelTimeout(50);
    relay.Freeze(1);
    List().BeginEdit(0, 4);
    EnterValue(*List().Editor(), u"typed"_s);
    QTest::keyClick(List().Editor(), Qt::Key_Return);
    ASSERT_TRUE(WaitUntil([&] { return relay.HoldsSomething(); }));
    List().BeginEdit(0, 4);
    m_database.Session().Queue().Interrupt();
    Settle();
    QTest::keyClick(List().Editor(), Qt::Key_Escape); // it was still grey when its cell was opened
    EXPECT_EQ(TakeFailures(), u"ids_dbnoanswer"_s);
    relay.Thaw();
    PointAtHeader(3);
    Do(DeleteColumn);
    EXPECT_EQ(Captions().section(u'|', 3), u"B|C"_s);
    EXPECT_EQ(Cells(3) + u'|' + Cells(4), u"typed|"_s);
    EXPECT_EQ(TakeFailures(), QString());
}

TEST_P(DbWindow, ASearchThatFailedCanBeRepeated)
{
    Relay relay(m_server.Settings().server);
    Create({{.id = u"Note"_s}}, relay.Address());
    AddRecords({{{u"a"_s}}, {{u"b"_s}}});
    m_database.Session().Queue().SetCancelTimeout(50);
    relay.Freeze(1);
    QTimer::singleShot(300, &Frame(), [&] { m_database.Session().Queue().Interrupt(); });
    Find(u"Note"_s, u"b"_s);
    EXPECT_EQ(TakeFailures(), u"ids_dbnoanswer"_s);
    EXPECT_EQ(Cells(3), u"a|b"_s);
    relay.Thaw();
    Find(u"Note"_s, u"b"_s);
    EXPECT_EQ(Cells(3), u"b"_s);
    EXPECT_EQ(TakeFailures(), QString());
}

TEST_P(DbWindow, WhatWasEnteredIsStoredWhenTheProgramIsTerminated)
{
    Create({{.id = u"Note"_s}});
    AddRecords({{{u"a"_s}}, {{u"b"_s}}});
    std::optional<DbTransaction> locking(std::in_place, Other().Connection());
    Other().Connection().Execute({u"UPDATE TBMAINZY SET CIMAGE = 'x'"_s});
    ClickCell(0, 3);
    QTest::keyClicks(List().Editor(), u"!"_s);
    QTest::keyClick(List().Editor(), Qt::Key_Tab);
    QTest::keyClicks(List().Editor(), u"?"_s);
    std::thread others([&] {
        std::this_thread::sleep_for(std::chrono::milliseconds(300));
        locking.reset();
    });
    m_database.End(m_shell);
    others.join();
    const std::vector<DbRecord> stored = DbReadRecords(Other(), {1, 2});
    EXPECT_EQ(stored.at(0).values[3].toString() + stored.at(1).values[3].toString(), u"a!?"_s);
}

TEST_P(DbWindow, ACellOpensWithWhatWasEnteredWhileASlowServerStoresIt)
{
    Create({{.id = u"Note"_s}, {.kind = KindDecimal, .id = u"Price"_s, .decimals = 3}});
    AddRecords({{{u"a"_s}, {1.5}}});
    for (const auto& [column, first, second] : {std::tuple(3, u"Brass"_s, u" tube"_s), {4, u"2.5"_s, u"5"_s}}) {
        std::optional<DbTransaction> locking(std::in_place, Other().Connection());
        Other().Connection().Execute({u"UPDATE TBMAINZY SET CIMAGE = 'x'"_s});
        QTimer::singleShot(300, &List(), [&] {
            List().BeginEdit(0, column);
            auto* editor = qobject_cast<QLineEdit*>(List().Editor());
            editor->end(false);
            QTest::keyClicks(editor, second);
            QTest::keyClick(editor, Qt::Key_Return);
            locking.reset();
        });
        EditCell(0, column, first);
        Settle();
    }
    EXPECT_EQ(Cells(3) + u' ' + Cells(4), u"Brass tube 2.550"_s);
    EXPECT_EQ(m_questions, QStringList());
    EXPECT_EQ(TakeFailures(), QString());
}

TEST_P(DbWindow, WhoTypesOnWhileTheServerIsSlowLosesNoLetter)
{
    Create({{.id = u"Note"_s}});
    AddRecords({{{u"a"_s}}, {{u"b"_s}}});
    ClickCell(0, 3);
    QTest::keyClicks(List().Editor(), u"!"_s);
    std::optional<DbTransaction> locking(std::in_place, Other().Connection());
    Other().Connection().Execute({u"UPDATE TBMAINZY SET CIMAGE = 'x'"_s});
    QString typed = u"b"_s;
    QTimer typing;
    typing.callOnTimeout([&] { // as a desktop sends them
        const char letter = char('a' + typed.size() % 26);
        typed += QLatin1Char(letter);
        for (const auto type : {QEvent::KeyPress, QEvent::KeyRelease})
            QWindowSystemInterface::handleKeyEvent(m_shell.Window()->windowHandle(), type, letter - 'a' + Qt::Key_A, {},
                                                   QString(QLatin1Char(letter)));
        if (typed.size() < 40) return;
        typing.stop();
        locking.reset();
    });
    typing.start(100);
    ClickCell(1, 3);
    const auto* editor = qobject_cast<QLineEdit*>(List().Editor());
    ASSERT_TRUE(editor);
    EXPECT_TRUE(WaitUntil([&] { return editor->text() == typed; })) << editor->text().toStdString();
}

TEST_P(DbWindow, AsksBeforeItReplacesWhatAnotherUserHasChanged)
{
    Create({{.id = u"Note"_s}, {.kind = KindFile, .id = u"Doc"_s}});
    AddRecords({{{u"read"_s}, {.file = {"1", {}, u"read.txt"_s}}}});
    const auto changeElsewhere = [&](const QString& text) {
        const QVariantList known = DbReadRecords(Other(), {1}).at(0).values;
        WriteCellValue(Other(), 1, 3, text, known[3]);
        DbReplaceFile(Other(), 1, 4, {"2", {}, text + u".txt"_s}, known[4]);
    };
    changeElsewhere(u"theirs"_s);
    m_agrees = false;
    EditCell(0, 3, u"mine"_s);
    EXPECT_EQ(m_questions, QStringList{glossan_string("ids_dbcellchanged", {u"Note"_s, u"theirs"_s})});
    EXPECT_EQ(Cells(3) + Cells(4), u"theirstheirs.txt"_s);

    changeElsewhere(u"new"_s);
    m_agreesTo = glossan_string("ids_pddeletesure", {u"theirs.txt"_s});
    PointAtCell(0, 4);
    Do(DeleteFile);
    EXPECT_EQ(m_questions.last(), glossan_string("ids_dbcellchanged", {u"Doc"_s, u"new.txt"_s}));
    EXPECT_EQ(Cells(3) + Cells(4), u"newnew.txt"_s);

    changeElsewhere(u"newest"_s);
    m_agreesTo = glossan_string("ids_dbdeleterecord");
    ClickCell(0, 0);
    Do(DeleteRecords);
    EXPECT_EQ(m_questions.last(), glossan_string("ids_dbrecordchanged", {u"1"_s}));
    EXPECT_EQ(Cells(3), u"newest"_s);

    changeElsewhere(u"last"_s);
    m_agrees = true;
    EditCell(0, 3, u"mine"_s);
    Do(Refresh);
    EXPECT_EQ(Cells(3) + Cells(4), u"minelast.txt"_s);
    EXPECT_EQ(TakeFailures(), QString());
}

TEST_P(DbWindow, AClickIntoACellAndAwayWritesNothing)
{
    const QByteArray zone = qgetenv("TZ");
    qputenv("TZ", "CET-1CEST,M3.5.0,M10.5.0/3"); // which has no half past two on the day below
    const auto restoreZone = qScopeGuard([&zone] { zone.isNull() ? qunsetenv("TZ") : qputenv("TZ", zone); });
    m_shell.GetServices().profile.Set(kDbDateFormat, 5);
    Create({{.kind = KindFloat, .id = u"Mass"_s},
            {.kind = KindBool, .id = u"Good"_s},
            {.kind = KindDate, .id = u"Day"_s},
            {.kind = KindTimestamp, .id = u"Seen"_s}});
    AddRecords({std::vector<DbCellValue>(4),
                {{1.23456}, {true}, {QDate(1924, 3, 5)}, {ClockReading({2024, 3, 31}, {2, 30})}}});
    const auto before = DbReadRecords(Other(), {1, 2});
    for (int row = 0; row < 2; ++row)
        for (int column = 6; column >= 0; --column)
            ClickCell(row, column);
    EXPECT_FALSE(List().Editor());
    const auto after = DbReadRecords(Other(), {1, 2});
    EXPECT_EQ(after[0].values, before[0].values);
    EXPECT_EQ(after[1].values, before[1].values);
    EXPECT_EQ(Cells(6), u"|03/31/24 02:30:00"_s);

    EditCell(0, 5, {}); // Enter takes the day that is proposed
    EXPECT_TRUE(DbReadRecords(Other(), {1})[0].values[5].isValid());
    DbDeleteRecords(Other(), DbReadRecords(Other(), {2}));
    EditCell(1, 3, u"7"_s);
    EXPECT_EQ(TakeFailures(), u"ids_dbgone"_s);
    EXPECT_EQ(List().Entries().at(0).state, DbEntry::Refused);
    ClickCell(1, 3);
    EXPECT_EQ(qobject_cast<QLineEdit*>(List().Editor())->selectedText(), u"7"_s) << "as any other number";
}

TEST_P(DbWindow, WidthOrderAndChoiceOfColumnsAreKept)
{
    Create({{.id = u"Note"_s}});
    AddRecords({{{u"b"_s}}, {{u"a"_s}}});
    QWidget* header = List().header()->viewport();
    const int width = List().columnWidth(0);
    QTest::mousePress(header, Qt::LeftButton, {}, {width, 5});
    QTest::mouseMove(header, {width - 100, 5});
    QTest::mouseRelease(header, Qt::LeftButton, {}, {width - 100, 5});
    List().header()->moveSection(3, 1);
    Settle();
    EXPECT_EQ(Cells(1), u"b|a"_s);
    ClickHeader(1);
    PointAtHeader(1);
    Do(HideColumn); // and with it the order of the records
    EXPECT_EQ(Cells(0), u"1|2"_s);
    {
        const WithDialogs<CDbShowDlg> show([](CDbShowDlg& dialog) {
            FieldOf<QListWidget>(dialog).item(kTimeColumn)->setCheckState(Qt::Unchecked);
            FieldOf<QListWidget>(dialog).item(kImageColumn)->setCheckState(Qt::Unchecked);
            FieldOf<QListWidget>(dialog).item(3)->setCheckState(Qt::Checked);
            ConfirmOrCancel(dialog);
        });
        Do(SelectColumns);
    }
    PointAtHeader(0);
    EXPECT_FALSE(Can(HideColumn));
    EXPECT_FALSE(Can(DeleteColumn));
    for (const bool reconnect : {false, true}) {
        if (reconnect) m_database.Session().ReconnectDb(m_shell.Window());
        Settle();
        EXPECT_EQ(Captions(), glossan_string("ids_id") + u"|Note"_s);
        EXPECT_NEAR(List().columnWidth(0), width - 100, 2);
    }
    EXPECT_EQ(TakeFailures(), QString());
}

TEST_P(DbWindow, HiddenColumnsComeBackWhereTheyStood)
{
    Create({{.id = u"A"_s}, {.id = u"B"_s}, {.id = u"C"_s}, {.id = u"D"_s}});
    const auto choose = [&](const QStringList& captions, Qt::CheckState shown) {
        const WithDialogs<CDbShowDlg> show([&](CDbShowDlg& dialog) {
            for (const QString& caption : captions)
                FieldOf<QListWidget>(dialog).findItems(caption, Qt::MatchExactly).at(0)->setCheckState(shown);
            ConfirmOrCancel(dialog);
        });
        Do(SelectColumns);
    };
    const auto own = [&] { return Captions().section(u'|', kFixedColumns); };
    choose({u"A"_s, u"B"_s}, Qt::Unchecked);
    choose({u"B"_s}, Qt::Checked);
    EXPECT_EQ(own(), u"B|C|D"_s);
    EXPECT_GE(FieldOf<QComboBox>(Frame(), u"findColumn"_s).findText(u"B"_s), 0);
    List().header()->moveSection(5, 4);
    Settle();
    EXPECT_EQ(own(), u"B|D|C"_s);
    choose({u"A"_s}, Qt::Checked);
    EXPECT_EQ(own(), u"A|B|D|C"_s);
    m_database.Session().ReconnectDb(m_shell.Window());
    Settle();
    EXPECT_EQ(own(), u"A|B|D|C"_s);
    EXPECT_EQ(TakeFailures(), QString());
}

TEST_P(DbWindow, ColumnsCanBeArrangedWhenTheServerRefusesToKeepThat)
{
    Create({{.id = u"Note"_s}});
    Other().Connection().Execute({u"DROP TABLE TBCFGPZ"_s});
    List().header()->moveSection(3, 0);
    Settle();
    EXPECT_EQ(TakeFailures(), QString());
    ChooseAtHeader(1, "ids_menudbhide");
    EXPECT_EQ(TakeFailures(), u"ids_dberror"_s);
    EXPECT_EQ(Captions(), u"Note|%1|%2"_s.arg(glossan_string("ids_time"), glossan_string("ids_imag")));
}

TEST_P(DbWindow, SaysWhatToDoWhenAnotherUserHasDeletedAColumn)
{
    Create({{.id = u"Note"_s}, {.id = u"Stain"_s}});
    AddRecords({{{u"kept"_s}, {u"lost"_s}}});
    DbDeleteColumn(Other(), kFixedColumns + 1);
    Do(Refresh);
    EXPECT_EQ(TakeFailures(), u"ids_dbcolumngone"_s);
    m_database.Session().ReconnectDb(m_shell.Window());
    Settle();
    EXPECT_EQ(Cells(kFixedColumns), u"kept"_s);
    EXPECT_EQ(TakeFailures(), QString());
}

TEST_P(DbWindow, ColumnsAreAddedChangedAndDeleted)
{
    Create({{.id = u"Note"_s}});
    AddRecords({{{u"kept"_s}}});
    const auto define = [&](Number command, const ColumnConfig& column) {
        const WithDialogs<CDbColumnDlg> answer([&](CDbColumnDlg& dialog) {
            EnterColumn(dialog, column);
            ConfirmOrCancel(dialog);
        });
        Do(command);
    };
    ColumnConfig price{.kind = KindDecimal, .id = u"Price"_s, .indexed = true, .decimals = 1};
    define(AddColumn, price);
    EditCell(0, 4, u"2"_s);
    PointAtHeader(4);
    price.caption = u"Цена 'x'"_s;
    define(ModifyColumn, price);
    EXPECT_TRUE(Captions().endsWith(u"|Note|Цена 'x'"_s));
    Find(price.caption, u"3"_s);
    EXPECT_EQ(Frame().TotalText(), u"Total: 0/1"_s);
    price.decimals = 3;
    define(ModifyColumn, price);
    EXPECT_TRUE(Cells(4).endsWith(u"000"_s));

    ChooseAtHeader(3, "ids_menudelete"); // the menu has to outlive the window that it was opened in
    EXPECT_EQ(List().columnCount(), 4);
    EXPECT_TRUE(Cells(3).startsWith(u'2'));
    EXPECT_EQ(m_shell.Windows().size(), 1);
    EXPECT_EQ(TakeFailures(), QString());
}

TEST_P(DbWindow, ColumnDialogComesBackUntilItsColumnIsStored)
{
    Create({{.kind = KindDecimal, .id = u"Price"_s, .decimals = 3}});
    AddRecords({{{u"1.256"_s}}, {{u"2.500"_s}}});
    const auto answerTwice = [&](Number command, const ColumnConfig& typed, const ColumnConfig& corrected) {
        int times = 0;
        const WithDialogs<CDbColumnDlg> answer([&](CDbColumnDlg& dialog) {
            if (++times == 1) EnterColumn(dialog, typed);
            if (times == 2) {
                EXPECT_EQ(FieldOf<QLineEdit>(dialog, u"caption"_s).text(), typed.caption);
                EnterColumn(dialog, corrected);
            }
            times < 3 ? dialog.accept() : dialog.reject();
        });
        Do(command);
        EXPECT_EQ(times, 2);
    };
    m_agrees = false;
    PointAtHeader(3);
    ColumnConfig price{.kind = KindDecimal, .id = u"Price"_s, .caption = u"Cost"_s, .decimals = 1};
    ColumnConfig kept = price;
    kept.decimals = 3;
    answerTwice(ModifyColumn, price, kept);
    EXPECT_EQ(m_questions, QStringList{glossan_string("ids_dbrounds", {u"Price"_s, u"1"_s})});
    EXPECT_EQ(Captions().section(u'|', -1), u"Cost"_s);
    EXPECT_EQ(Cells(3).replace(QLocale().decimalPoint(), u"."_s), u"1.256|2.500"_s);

    const ColumnConfig tooLong{.id = u"Note"_s, .caption = QString(300, u'x')};
    answerTwice(AddColumn, tooLong, {.id = u"Note"_s, .caption = u"Remark"_s});
    EXPECT_EQ(Captions().section(u'|', -1), u"Remark"_s);
    EXPECT_EQ(TakeFailures(), u"ids_dberror"_s);
}

} // namespace
