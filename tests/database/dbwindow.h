#pragma once

#include "base/files.h"
#include "database/core/records.h"
#include "database/dbframe.h"
#include "database/dbinserdlg.h"
#include "database/dblistctrl.h"
#include "database/dbnotes.h"
#include "database/imagedatabase.h"
#include "dbdialogs.h"
#include "testdb.h"
#include "view/commands.h"
#include "view/fakeshell.h"
#include "waituntil.h"
#include "widgets/messages.h"

#include <QDialogButtonBox>
#include <QHeaderView>
#include <QMenu>
#include <QMessageBox>
#include <QTest>

// The database's part of the program on a server, with a database of its own.
class DbWindowTest : public testing::TestWithParam<DbmsFamily> {
protected:
    enum Number { // of commands
        New = 31634,
        Drop = 31636,
        Connect = 31627,
        Disconnect = 31637,
        Options = 31653,
        Refresh = 31257,
        OpenImage = 31658,
        OpenFile = 31654,
        SaveFile = 31657,
        DeleteFile = 31655,
        ReplaceFileCell = 31656,
        HideColumn = 31575,
        SelectColumns = 31576,
        ModifyColumn = 31652,
        AddColumn = 31650,
        DeleteColumn = 31651,
        DeleteRecords = 30231,
    };

    DbWindowTest()
    {
        m_database.Attach(m_shell);
        m_shell.Window()->resize(1200, 300);
        m_shell.Window()->show();
        m_shell.Window()->activateWindow();
    }
    ~DbWindowTest() override { m_shell.DeleteWindows(); }

    void Create(const ColumnList& own, const QString& server = {}) // another way to the same one
    {
        ColumnList columns;
        AddFixedColumns(columns);
        for (ColumnConfig column : own) {
            if (column.caption.isEmpty()) column.caption = column.id;
            columns.push_back(column);
        }
        DbSettings settings = m_server.Settings();
        if (!server.isEmpty()) settings.server = server;
        m_database.Session().OnDbNew(m_shell.Window(), settings, columns);
        m_shell.Window()->activateWindow(); // a progress dialog may have been in front
        ShowAllTimes();
    }
    // Whatever the server's zone is, and also around midnight.
    void ShowAllTimes()
    {
        FieldOf<TimeField>(Frame(), QStringLiteral("from")).SetTime(QDateTime::currentDateTime().addDays(-2));
        FieldOf<TimeField>(Frame(), QStringLiteral("to")).SetTime(QDateTime::currentDateTime().addDays(2));
        Settle();
    }

    // The connection of another user.
    CDb& Other()
    {
        if (!m_other) m_other = ConnectDb(m_server.Settings());
        return *m_other;
    }
    // As a server does when it restarts.
    void EndConnections()
    {
        using namespace Qt::StringLiterals;
        const bool mysql = GetParam() == FamilyMySql;
        const QString others = mysql ? u"SELECT ID FROM information_schema.PROCESSLIST WHERE DB = ? AND ID <> "
                                       "CONNECTION_ID()"_s
                                     : u"SELECT pid FROM pg_stat_activity WHERE datname = ? AND pid <> "
                                       "pg_backend_pid()"_s;
        const QString end = mysql ? u"KILL %1"_s : u"SELECT pg_terminate_backend(%1)"_s;
        for (int id : CRecordset(Other().Connection(), {others, {m_server.Settings().database}}).AllIntegers())
            Other().Connection().TryToExecute({end.arg(id)}); // it may have ended by itself
    }
    void AddRecords(const std::vector<std::vector<DbCellValue>>& records)
    {
        for (const auto& values : records)
            DbInsertRecord(Other(), Other().Columns(), values, {});
        Do(Refresh);
    }

    CDbFrame& Frame()
    {
        CDbFrame* frame = CurrentDbFrame(m_shell);
        if (!frame) throw std::runtime_error("no window: " + m_shell.failures.join(u' ').toStdString());
        return *frame;
    }
    CDbListCtrl& List() { return Frame().List(); }
    void Settle()
    {
        const auto end = [this] {
            ProcessPostedEvents();
            return WaitUntil([this] { return m_database.Session().Queue().IsEmpty(); });
        };
        ASSERT_TRUE(end());
        while (QAbstractButton* yes = NoteButton(QDialogButtonBox::Yes)) {
            (Agrees(FailureText(*Notes()->Shown())) ? yes : NoteButton(QDialogButtonBox::No))->click();
            ASSERT_TRUE(end());
        }
    }
    DbNotes* Notes() { return CurrentDbFrame(m_shell) ? Frame().findChild<DbNotes*>() : nullptr; }
    QAbstractButton* NoteButton(QDialogButtonBox::StandardButton button) // null: it has none
    {
        return Notes() && Notes()->Shown()
                   ? Notes()->findChild<QDialogButtonBox*>(QStringLiteral("answers"))->button(button)
                   : nullptr;
    }
    // The notes in the window among them, which the user reads.
    QString TakeFailures()
    {
        QStringList failures = std::exchange(m_shell.failures, {});
        while (QAbstractButton* ok = NoteButton(QDialogButtonBox::Ok)) {
            failures << QLatin1String(Notes()->Shown()->Key());
            ok->click();
        }
        return failures.join(u' ');
    }

    Target Front()
    {
        ChildWindow* window = m_shell.ActiveWindow();
        return {m_shell, window, window ? window->View() : nullptr};
    }
    bool Can(Number number) { return IsEnabled(*m_table.Find({CommandOwner::App, number}), Front()); }
    void Do(Number number)
    {
        EXPECT_TRUE(Can(number)) << number;
        ::Run(*m_table.Find({CommandOwner::App, number}), Front());
        Settle();
    }
    // The image in front, with these values by the ids of their columns. Gives up when that fails.
    void Insert(const QVariantMap& values)
    {
        const WithDialogs<CDbInserDlg> record([&, tried = false](CDbInserDlg& dialog) mutable {
            if (std::exchange(tried, true)) return dialog.reject();
            for (const QString& id : values.keys())
                EnterValue(FieldOf<QWidget>(dialog, id), values[id]);
            ConfirmOrCancel(dialog);
        });
        ::Run(*m_table.Find({CommandOwner::View, 31648}), Front());
        Settle();
    }

    // Columns are counted as the list shows them.
    QString Cells(int column)
    {
        QStringList texts;
        for (int row = 0; row < List().topLevelItemCount(); ++row)
            texts << List().topLevelItem(row)->text(List().header()->logicalIndex(column));
        return texts.join(u'|');
    }
    QString Captions()
    {
        QStringList texts;
        for (int place = 0; place < List().columnCount(); ++place)
            texts << List().headerItem()->text(List().header()->logicalIndex(place));
        return texts.join(u'|');
    }
    QPoint CellCentre(int row, int column)
    {
        return List().visualRect(List().model()->index(row, List().header()->logicalIndex(column))).center();
    }
    QPoint HeaderCentre(int column)
    {
        column = List().header()->logicalIndex(column);
        return {List().columnViewportPosition(column) + List().columnWidth(column) / 2, 5};
    }

    void ClickCell(int row, int column)
    {
        QTest::mouseClick(List().viewport(), Qt::LeftButton, {}, CellCentre(row, column));
        Settle();
    }
    void ClickHeader(int column)
    {
        QTest::mouseClick(List().header()->viewport(), Qt::LeftButton, {}, HeaderCentre(column));
        Settle();
    }
    void EditCell(int row, int column, const QVariant& value, Qt::Key end = Qt::Key_Return)
    {
        ClickCell(row, column);
        ASSERT_TRUE(List().Editor());
        if (value.isValid()) EnterValue(*List().Editor(), value);
        QTest::keyClick(List().Editor(), end);
        Settle();
    }
    void PointAtCell(int row, int column)
    {
        List().SelectRow(row);
        OpenMenu(*List().viewport(), CellCentre(row, column)).close();
    }
    void PointAtHeader(int column) { OpenMenu(*List().header()->viewport(), HeaderCentre(column)).close(); }
    // By the header's own menu.
    void ChooseAtHeader(int column, const char* key)
    {
        QMenu& menu = OpenMenu(*List().header()->viewport(), HeaderCentre(column));
        const QList<QAction*> actions = menu.actions();
        const auto action = std::ranges::find(actions, glossan_string(key), &QAction::text);
        ASSERT_NE(action, actions.end());
        menu.setActiveAction(*action);
        QTest::keyClick(&menu, Qt::Key_Return);
        Settle();
    }
    void Find(const QString& caption, const QString& text)
    {
        FieldOf<QComboBox>(Frame(), QStringLiteral("findColumn")).setCurrentText(caption);
        auto& box = FieldOf<QComboBox>(Frame(), QStringLiteral("findText"));
        box.setEditText(text);
        QTest::keyClick(&box, Qt::Key_Return);
        Settle();
    }

    TestDb m_server{GetParam()};
    FakeShell m_shell;
    CommandTable m_table{false};
    ImageDatabase m_database{m_shell.GetServices(), m_table};
    bool m_agrees = true; // the user says Yes to all questions, else what they propose
    QString m_agreesTo;   // or to this one
    QStringList m_questions;

private:
    static QMenu& OpenMenu(QWidget& widget, QPoint place)
    {
        QContextMenuEvent event(QContextMenuEvent::Mouse, place, widget.mapToGlobal(place));
        QApplication::sendEvent(&widget, &event);
        auto* menu = qobject_cast<QMenu*>(QApplication::activePopupWidget());
        if (!menu) throw std::runtime_error("no menu has opened");
        return *menu;
    }

    std::shared_ptr<CDb> m_other;
    bool Agrees(const QString& question)
    {
        m_questions << question;
        return m_agrees || question == m_agreesTo;
    }
    WithDialogs<QMessageBox> m_answers{[this](QMessageBox& box) {
        if (!box.isActiveWindow()) return; // nobody answers before it has the keys
        (Agrees(box.text()) ? box.button(QMessageBox::Yes) : box.defaultButton())->click();
    }};
};
