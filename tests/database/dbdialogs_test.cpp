#include "dbdialogs.h"

#include "database/celleditor.h"
#include "database/dbinserdlg.h"
#include "database/dbsheet.h"
#include "database/dbshowdlg.h"
#include "database/dbtoolbar.h"
#include "database/dbvaluedlg.h"
#include "view/fakeshell.h"
#include "widgets/dialogkeys.h"

#include <QListWidget>
#include <QMessageBox>
#include <QScopeGuard>
#include <QScrollBar>
#include <QTreeWidget>

using namespace Qt::StringLiterals;

namespace {

class DbDialogs : public testing::Test {
protected:
    static ColumnList WithFixed(const ColumnList& own)
    {
        ColumnList columns;
        AddFixedColumns(columns);
        columns.insert(columns.end(), own.begin(), own.end());
        return columns;
    }
    // The key of the refusal; empty when the dialog has closed.
    QString PressOk(QDialog& dialog)
    {
        dialog.setResult(QDialog::Rejected);
        OkOf(dialog).click();
        EXPECT_EQ(dialog.result() == QDialog::Accepted, m_shell.failures.isEmpty());
        return std::exchange(m_shell.failures, {}).join(u' ');
    }

    FakeShell m_shell;
    const ColumnConfig m_colour{.id = u"Colour"_s,
                                .caption = u"Tint"_s,
                                .defaultText = kLastInput,
                                .valueListOnly = true,
                                .valueList = u"red;green"_s};
};

TEST_F(DbDialogs, ColumnDialogRefusesWhatTheTableCannotTake)
{
    const struct {
        ColumnConfig typed;
        const char* refusal;
    } rows[] = {
        {{.id = u"colour"_s}, "ids_errsameid"},
        {{.id = u"ctime"_s}, "ids_errsameid"},
        {{.id = u"A"_s, .caption = u"TINT"_s}, "ids_errsamename"},
        {{.id = u"tint"_s}, "ids_errsamename"},
        {{.kind = KindDecimal, .id = u"A"_s, .decimals = 21}, "ids_outofrange"},
        {{.kind = KindDecimal, .id = u"A"_s, .decimals = 20}, ""},
        {{.kind = KindSmallInt, .id = u"A"_s, .defaultText = u"40000"_s}, "ids_intminmax"},
        {{.kind = KindInt32, .id = u"A"_s, .defaultText = u"4x"_s}, "ids_integerinvalid"},
        {{.kind = KindFloat, .id = u"A"_s, .defaultText = u"x"_s}, "ids_inputv"},
    };
    for (const auto& row : rows) {
        CDbColumnDlg dialog(nullptr, WithFixed({m_colour}), CDbColumnDlg::kNewColumn, CDbColumnDlg::Table::Exists);
        EXPECT_FALSE(OkOf(dialog).isEnabled());
        EnterColumn(dialog, row.typed);
        EXPECT_EQ(PressOk(dialog).toStdString(), row.refusal) << row.typed.id.toStdString();
    }
}

TEST_F(DbDialogs, ColumnDialogChangesOnlyWhatMayChange)
{
    const ColumnList columns = WithFixed({m_colour});
    CDbColumnDlg fixed(nullptr, columns, kTimeColumn, CDbColumnDlg::Table::Planned);
    EnterColumn(fixed, {.id = u"CTIME"_s, .caption = u" When "_s});
    EXPECT_EQ(PressOk(fixed), QString());
    ColumnConfig expected = columns[kTimeColumn];
    expected.caption = u"When"_s;
    EXPECT_EQ(fixed.Column(), expected);

    CDbColumnDlg existing(nullptr, columns, kFixedColumns, CDbColumnDlg::Table::Exists);
    EXPECT_FALSE(FieldOf<QLineEdit>(existing, u"id"_s).isEnabled());
    EXPECT_EQ(PressOk(existing), QString());
    EXPECT_EQ(existing.Column(), m_colour);
    FieldOf<QComboBox>(existing, u"default"_s).setEditText(u"blue"_s);
    EXPECT_EQ(PressOk(existing), u"ids_inputv"_s);

    CDbColumnDlg planned(nullptr, columns, kFixedColumns, CDbColumnDlg::Table::Planned);
    EnterColumn(planned, {.kind = KindFile, .id = u"Doc"_s, .defaultText = u"red"_s, .indexed = true});
    EXPECT_EQ(PressOk(planned), QString());
    EXPECT_EQ(planned.Column(), (ColumnConfig{KindFile, u"Doc"_s, u"Doc"_s, kLastInput}));
}

TEST_F(DbDialogs, AValueListMustFitTheDataTypeThatIsChosenLast)
{
    const auto restore = qScopeGuard([old = QLocale()] { QLocale::setDefault(old); });
    QLocale::setDefault(QLocale(QLocale::German));
    const struct {
        const char* list;
        ColumnKind kind;
        int decimals;
        const char* stored; // null: refused
    } rows[] = {
        {"red;2", KindInt32, 0, nullptr},
        {"1;40000", KindSmallInt, 0, nullptr},
        {"1;40000", KindInt32, 0, "1;40000"},
        {"1,50;2.25", KindDecimal, 1, nullptr},
        {"1,50;2.25", KindDecimal, 2, "1.50;2.25"},
        {"1,5;x", KindText, 0, "1,5;x"},
        {"red;2", KindDate, 0, ""},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.list);
        ColumnConfig column = m_colour;
        column.valueList = QLatin1String(row.list);
        CDbColumnDlg dialog(nullptr, WithFixed({column}), kFixedColumns, CDbColumnDlg::Table::Planned);
        EnterColumn(dialog, {.kind = row.kind, .id = column.id, .decimals = row.decimals});
        EXPECT_EQ(PressOk(dialog), row.stored ? QString() : u"ids_dblistvalue"_s);
        if (!row.stored) continue;
        EXPECT_EQ(dialog.Column().valueList, QLatin1String(row.stored));
    }
    // A cell shows its choice, however the server writes the number.
    const std::unique_ptr<QWidget> cell(MakeCellEditor(
        {.kind = KindDecimal, .valueListOnly = true, .decimals = 3, .valueList = u"1.5;2.5"_s}, u"2,500"_s, {}));
    EXPECT_EQ(GetEditorValue(*cell, KindDecimal), u"2.5"_s);
}

TEST_F(DbDialogs, TheTimeRangeThatEndsTodayGoesOnTomorrow)
{
    const QDate today = QDate::currentDate();
    DbPeriod range = DbPeriod::Today();
    CDbToolBar bar(m_shell.GetServices().profile, range, {});
    bar.FollowToday(today.addDays(1));
    EXPECT_EQ(bar.TimeRange().from, range.from);
    EXPECT_EQ(bar.TimeRange().to, range.to.addDays(1));
    auto& to = FieldOf<TimeField>(bar, u"to"_s);
    to.SetTime(to.Time().addDays(-8));
    bar.FollowToday(today.addDays(2));
    EXPECT_EQ(bar.TimeRange().to, range.to.addDays(-7));

    const DbPeriod yesterday{range.from.addDays(-1), range.to.addDays(-1), today.addDays(-1)};
    EXPECT_EQ(CDbToolBar(m_shell.GetServices().profile, yesterday, {}).TimeRange().to, range.to);
}

TEST_F(DbDialogs, TheTimeRangeIsWhatItsFieldsShow)
{
    CDbToolBar bar(m_shell.GetServices().profile, DbPeriod::Today(), {});
    bar.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&bar));
    auto& from = FieldOf<TimeField>(bar, u"from"_s);
    const QString shown = from.text();
    for (const Qt::Key end : {Qt::Key_Return, Qt::Key_Return, Qt::Key_Tab}) {
        from.setFocus();
        from.selectAll();
        QTest::keyClicks(&from, u"2026-13-01"_s);
        QTest::keyClick(&from, end);
        QCoreApplication::processEvents();
        EXPECT_EQ(from.text(), shown);
        EXPECT_EQ(std::exchange(m_shell.failures, {}), QStringList{u"ids_inputv"_s});
    }
    from.setText(u"2020-01-02 03:04"_s); // and F5
    bar.FollowToday();
    EXPECT_EQ(bar.TimeRange().from, QDateTime({2020, 1, 2}, {3, 4}));
}

TEST_F(DbDialogs, ValueListTakesEachValidItemOnce)
{
    int doubles = 0;
    const WithDialogs<QMessageBox> message([&](QMessageBox& box) { ++doubles, box.accept(); });
    const auto add = [](CDbValueDlg& dialog, const QString& item) {
        const WithDialogs<CDbValueNameDlg> name([&](CDbValueNameDlg& asked) {
            FieldOf<QLineEdit>(asked).setText(item);
            ConfirmOrCancel(asked);
        });
        PressButton(dialog, "add");
    };
    CDbValueDlg texts(nullptr, KindText, {}, true);
    EXPECT_FALSE(OkOf(texts).isEnabled());
    for (const QString& item : {u" red "_s, u"red"_s, u"a$;b"_s, u"a;b"_s})
        add(texts, item);
    EXPECT_EQ(texts.Items(), QStringList({u"red"_s, u"a;b"_s}));
    EXPECT_EQ(doubles, 1);
    EXPECT_TRUE(OkOf(texts).isEnabled());

    CDbValueDlg numbers(nullptr, KindSmallInt, {u"1"_s}, false);
    add(numbers, u"40000"_s);
    EXPECT_EQ(numbers.Items(), QStringList{u"1"_s});
    EXPECT_EQ(m_shell.failures, QStringList({u"ids_dbvalueitem"_s, u"ids_intminmax"_s}));
}

TEST_F(DbDialogs, WizardKeepsTheFixedColumnsInFront)
{
    CDbStep2Page page;
    auto& list = FieldOf<QTreeWidget>(page);
    const auto enabledAt = [&](int row) {
        list.setCurrentItem(list.topLevelItem(row));
        QStringList enabled;
        for (const QString& name : {u"delete"_s, u"edit"_s, u"up"_s, u"down"_s})
            if (FieldOf<QPushButton>(page, name).isEnabled()) enabled << name;
        return enabled.join(u' ');
    };
    EXPECT_FALSE(page.isComplete());
    for (const QString& id : {u"A"_s, u"B"_s}) {
        const WithDialogs<CDbColumnDlg> column([&](CDbColumnDlg& dialog) {
            EnterColumn(dialog, {.id = id});
            ConfirmOrCancel(dialog);
        });
        PressButton(page, "add");
    }
    EXPECT_EQ(enabledAt(2), u"edit"_s);
    EXPECT_EQ(enabledAt(3), u"delete edit down"_s);
    EXPECT_EQ(enabledAt(4), u"delete edit up"_s);
    PressButton(page, "up");
    EXPECT_EQ(page.Columns()[3].id, u"B"_s);
    PressButton(page, "delete"); // the one that has moved
    EXPECT_EQ(page.Columns().back().id, u"A"_s);
    EXPECT_TRUE(page.isComplete());
}

TEST_F(DbDialogs, RecordDialogStartsWithDefaultsAndWhatWasEnteredLast)
{
    const ColumnList columns = WithFixed({{.id = u"Note"_s, .defaultText = kLastInput},
                                          {.kind = KindBool, .id = u"Good"_s, .defaultText = kLastInput},
                                          {.kind = KindSmallInt, .id = u"Count"_s, .defaultText = u"7"_s},
                                          {.kind = KindFile, .id = u"Doc"_s, .defaultText = kLastInput},
                                          m_colour});
    const auto enteredIn = [](const CDbInserDlg& dialog) {
        QVariantList values;
        for (const DbCellValue& cell : dialog.Values())
            values << cell.value;
        return values;
    };
    m_shell.GetServices().profile.WriteProfileString(u"DbDef"_s, u"Colour"_s, u"blue"_s);
    CDbInserDlg first(nullptr, m_shell.GetServices(), columns, 1);
    ASSERT_EQ(PressOk(first), QString());
    EXPECT_EQ(enteredIn(first), QVariantList({u""_s, true, 7, {}, u"red"_s}));

    const auto enter = [&](const QString& id, const QString& text) { EnterValue(FieldOf<QWidget>(first, id), text); };
    enter(u"Note"_s, u"abc"_s);
    enter(u"Good"_s, glossan_string("ids_false"));
    enter(u"Count"_s, u"70000"_s);
    EXPECT_EQ(PressOk(first), u"ids_intminmax"_s);
    enter(u"Count"_s, {});
    enter(u"Doc"_s, m_shell.Folder() + u"/missing"_s);
    EXPECT_NE(PressOk(first), QString());
    enter(u"Doc"_s, {});
    ASSERT_EQ(PressOk(first), QString());
    EXPECT_EQ(enteredIn(first), QVariantList({u"abc"_s, false, 0, {}, u"red"_s}));

    CDbInserDlg second(nullptr, m_shell.GetServices(), columns, 1);
    ASSERT_EQ(PressOk(second), QString());
    EXPECT_EQ(enteredIn(second), QVariantList({u"abc"_s, false, 7, {}, u"red"_s}));
}

TEST_F(DbDialogs, TheWheelChangesNoRecord)
{
    const std::unique_ptr<QWidget> list(MakeCellEditor(m_colour, u"red"_s, {}));
    QWheelEvent turn({5, 5}, list->mapToGlobal(QPointF(5, 5)), {}, {0, -120}, {}, {}, Qt::NoScrollPhase, false);
    QApplication::sendEvent(list.get(), &turn);
    EXPECT_EQ(GetEditorValue(*list, m_colour.kind), u"red"_s);
}

TEST_F(DbDialogs, RecordDialogHasRoomForTheTallestField)
{
    const auto restore = qScopeGuard([] { qApp->setStyleSheet({}); });
    qApp->setStyleSheet(u"TimeField { min-height: 40px }"_s);
    const ColumnList columns = WithFixed({{.id = u"Note"_s}, {.kind = KindDate, .id = u"Day"_s}, {.id = u"Stain"_s}});
    CDbInserDlg dialog(nullptr, m_shell.GetServices(), columns, 1);
    dialog.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&dialog));
    EXPECT_EQ(dialog.findChild<QTreeWidget*>()->verticalScrollBar()->maximum(), 0);
}

TEST_F(DbDialogs, ADateThatDoesNotExistIsNotInserted)
{
    CDbInserDlg dialog(nullptr, m_shell.GetServices(), WithFixed({{.kind = KindDate, .id = u"Day"_s}}), 1);
    dialog.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&dialog));
    QTest::keyClicks(dialog.focusWidget(), u"2026-02-31"_s);
    EndTyping(*dialog.focusWidget()); // by a click on OK
    EXPECT_EQ(PressOk(dialog), u"ids_inputv"_s);
    QTest::keyClicks(dialog.focusWidget(), u"2026-02-28"_s);
    ASSERT_EQ(PressOk(dialog), QString());
    EXPECT_EQ(dialog.Values().at(0).value, QDate(2026, 2, 28));
}

TEST_F(DbDialogs, ANumberThatWasEnteredLastIsProposedInEveryLanguage)
{
    const ColumnList columns = WithFixed({{.kind = KindFloat, .id = u"Size"_s, .defaultText = kLastInput}});
    const auto restore = qScopeGuard([old = QLocale()] { QLocale::setDefault(old); });
    QLocale::setDefault(QLocale(QLocale::German));
    CDbInserDlg first(nullptr, m_shell.GetServices(), columns, 1);
    EnterValue(FieldOf<QWidget>(first, u"Size"_s), u"3,75"_s);
    ASSERT_EQ(PressOk(first), QString());
    for (const QLocale::Language language : {QLocale::German, QLocale::English}) {
        QLocale::setDefault(QLocale(language));
        CDbInserDlg next(nullptr, m_shell.GetServices(), columns, 1);
        EXPECT_EQ(FieldOf<QLineEdit>(next, u"Size"_s).text(), u"3%1 75"_s.arg(QLocale().decimalPoint()).remove(u' '));
        EXPECT_EQ(PressOk(next), QString());
        EXPECT_EQ(next.Values().at(0).value, 3.75);
    }
}

TEST_F(DbDialogs, TwoColumnsAtLeastStayVisible)
{
    CDbShowDlg dialog(nullptr, WithFixed({}));
    auto& list = FieldOf<QListWidget>(dialog);
    list.item(0)->setCheckState(Qt::Unchecked);
    EXPECT_TRUE(OkOf(dialog).isEnabled());
    EXPECT_EQ(dialog.Changes(), (std::map<int, bool>{{0, false}}));
    list.item(1)->setCheckState(Qt::Unchecked);
    EXPECT_FALSE(OkOf(dialog).isEnabled());
}

} // namespace
