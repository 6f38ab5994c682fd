/*
 * Plays whole working days with user accounts: an administrator and an operator take turns, with a
 * restart of the program between them. LogIn does the restart and answers the dialogs that come up
 * on the way; the other helpers work on the running program through its menu and field captions.
 * What outlasts a restart is the point of both tests: the database login that each user gets back,
 * and the log, which is read from its window, exported, backed up and restored.
 */
#include "days/day.h"

#include "base/files.h"
#include "database/odbcsource.h"
#include "users/connection.h"
#include "view/save/save.h"
#include "widgets/listctrlcy.h"

#include <QAction>
#include <QLabel>
#include <QTreeWidgetItemIterator>

using namespace Qt::StringLiterals;

namespace {

class AccountsDay : public Day {
protected:
    static void TypeNewPassword(QDialog& dialog, const QString& password)
    {
        Type(dialog, u"Password"_s, password);
        Type(dialog, u"Confirm Password"_s, password);
    }

    // After a restart.
    void LogIn(const QString& user, const QString& password)
    {
        Quit();
        // Both handlers must exist before Start, because the dialogs come up while it runs.
        const WithDialogs<CAdminPasswordDlg> first([&](QDialog& dialog) {
            TypeNewPassword(dialog, password);
            dialog.accept();
        });
        const WithDialogs<CLoginDlg> login([&](QDialog& dialog) {
            Type(dialog, u"User"_s, user);
            Type(dialog, u"Password"_s, password);
            dialog.accept();
            // A refused login leaves the dialog open. Cancelling it lets Start return, so that the
            // test fails instead of waiting.
            if (dialog.isVisible()) dialog.reject();
        });
        Start(true);
        // An exception, since a fatal assertion in a helper would leave just the helper and the
        // test would go on as the wrong user.
        if (!window->failures.isEmpty()) throw std::runtime_error(user.toStdString() + " can't log in");
    }

    void ManageUsers(const DialogWork& work)
    {
        Choose(u"User Management"_s, [&](QDialog& dialog) {
            work(dialog);
            Press(dialog, u"OK"_s);
        });
    }

    void AddOperator(const QString& name, const QString& password)
    {
        ManageUsers([&](QDialog& users) {
            // Pressing "Add" opens a second dialog on top of the user list, and the press returns
            // when that one closes; the second function fills it in meanwhile.
            InDialog([&] { Press(users, u"Add"_s); },
                     [&](QDialog& user) {
                         Type(user, u"User"_s, name);
                         TypeNewPassword(user, password);
                         Pick(user, u"Role"_s, u"Operator"_s);
                         Press(user, u"OK"_s);
                     });
        });
    }

    // Looked up anew on each call, as the log's window may have been closed and opened again. It
    // has to be the active window.
    CListCtrlCy& LogList() { return *Frame().ActiveWindow()->findChild<CListCtrlCy*>(); }
    // More rows than asked for also end the wait; the comparison with the expected log catches
    // those.
    void WaitForLog(qsizetype rows)
    {
        WaitFor("the log's rows", [&] { return LogList().topLevelItemCount() >= rows; });
    }

    // "user: what", oldest first.
    QStringList ShownLog()
    {
        // The window lists the newest entry first, so each row is put in front of those before it.
        QStringList rows;
        for (QTreeWidgetItemIterator row(&LogList()); *row; ++row)
            rows.prepend((*row)->text(1) + u": "_s + (*row)->text(3));
        return rows;
    }

    QString Notice()
    {
        // Pending events come first, as the notice may still be on its way. A hidden field counts
        // as no notice, whatever text it holds.
        ProcessPostedEvents();
        const auto* field = Frame().findChild<QLabel*>(u"field%1"_s.arg(kSaveNoticeField));
        return field->isVisible() ? field->text() : QString();
    }
};

} // namespace

TEST_F(AccountsDay, TheNextUserFindsTheImageDatabaseButNotTheLoginThereOfTheOneBefore)
{
    const QString nobody = u"127.0.0.1:1"_s; // answers there
    QStringList shown;
    // Notes what the dialog offers before touching it. The first time, it enters the dead address
    // with a login and accepts; once that server is already offered, it just cancels, so later
    // calls change nothing.
    const auto connect = [&] {
        shown.clear();
        const WithDialogs<CDbConnectDlg> dialogs([&](QDialog& dialog) {
            auto& automatic = ButtonIn(dialog, u"Connect automatically when the program starts"_s);
            const QString server = After<QLineEdit>(dialog, u"Server"_s).text();
            shown << server << After<QLineEdit>(dialog, u"User"_s).text() << QString::number(automatic.isChecked());
            if (server == nobody) return dialog.reject();
            Type(dialog, u"Server"_s, nobody);
            Type(dialog, u"User"_s, u"root"_s);
            automatic.setChecked(true);
            dialog.accept();
        });
        Choose(u"Connect"_s);
    };
    LogIn(u"admin"_s, u"first secret"_s);
    AddOperator(u"bob"_s, u"other secret"_s);
    connect();
    EXPECT_EQ(std::exchange(window->failures, {}), QStringList{u"ids_dbnotopened"_s});
    LogIn(u"bob"_s, u"other secret"_s);
    connect();
    // Three entries mean one dialog. Bob is offered the server that admin entered, but no user
    // name and no automatic connection.
    EXPECT_EQ(shown, QStringList({nobody, {}, u"0"_s}));
    LogIn(u"admin"_s, u"first secret"_s);
    connect();
    // Admin's own login comes back, though connecting with it had failed and Bob was there in
    // between.
    EXPECT_EQ(shown, QStringList({nobody, u"root"_s, u"1"_s}));
}

TEST_F(AccountsDay, TheLogTellsWhoDidWhatAndABackupBringsItBack)
{
    const QString camera = u"Simulated USB camera"_s, picture = File(u"slide.png"_s), backup = File(u"users.bak"_s);
    LogIn(u"admin"_s, u"first secret"_s);
    AddOperator(u"bob"_s, u"other secret"_s);

    LogIn(u"bob"_s, u"other secret"_s);
    for (const int forAdministrators : {31692, 31694}) // System Log, Restore
        EXPECT_FALSE(IsEnabled(*window->Commands().Find({CommandOwner::App, forAdministrators}), {Frame()}));
    OpenCamera(camera);
    // Kept to recognise the captured picture when it is opened from the log.
    const QSize size = Live().Source().Size();
    EXPECT_EQ(SaveAs(u"live.png"_s).image.Width(), size.width());
    Opened([&] { Choose(u"Capture Image"_s); });
    SaveAs(u"slide.png"_s);

    LogIn(u"admin"_s, u"first secret"_s);
    Choose(u"System Log"_s);
    // "Camera closed" and Bob's logout have no step of their own above: they come from the Quit
    // inside the next LogIn.
    QStringList expected{u"admin: Login: admin"_s,
                         u"admin: User added: bob, Operator"_s,
                         u"admin: Logout: admin"_s,
                         u"bob: Login: bob"_s,
                         u"bob: Camera opened: "_s + camera,
                         u"bob: Image saved: "_s + File(u"live.png"_s),
                         u"bob: Image saved: "_s + picture,
                         u"bob: Camera closed: "_s + camera,
                         u"bob: Logout: bob"_s,
                         u"admin: Login: admin"_s};
    WaitForLog(expected.size());
    ASSERT_EQ(ShownLog(), expected);
    // Counted from the newest: 0 is admin's login, 1 Bob's logout, 2 the closed camera, 3 the
    // saved slide.png, which a double click opens again. The exported lines keep this order and
    // have no heading.
    EXPECT_EQ(Opened([&] { emit LogList().itemDoubleClicked(LogList().topLevelItem(3), 0); }).Source().Size(), size);

    Choose(u"System Log"_s);
    InDialog([&] { Frame().ActiveWindow()->findChild<QAction*>(u"ids_export"_s)->trigger(); },
             EnterFile(File(u"log.csv"_s)));
    // Trimming drops the final line break, which would otherwise add an empty eleventh line.
    const QList<QByteArray> lines = ReadWholeFile(File(u"log.csv"_s)).trimmed().split('\n');
    ASSERT_EQ(lines.size(), expected.size());
    EXPECT_TRUE(lines[3].contains("bob") && lines[3].contains(picture.toUtf8())) << lines[3].toStdString();

    Choose(u"Backup"_s, EnterFile(backup));
    EXPECT_EQ(Notice(), u"Saved as users.bak in "_s + QFileInfo(backup).path());
    EXPECT_EQ(SqliteConnection({backup}).Number("SELECT COUNT(*) FROM Log;"), expected.size());
    // Both passwords contain this word, so one search covers them.
    EXPECT_FALSE(ReadWholeFile(backup).contains("secret"));

    ManageUsers([&](QDialog& users) {
        users.findChild<CListCtrlCy*>()->SelectRow(1);
        // The question comes up during the press, so its answer has to be ready before.
        WillAnswer(QMessageBox::Yes);
        Press(users, u"Delete"_s);
    });
    WaitForLog(expected.size() + 1);
    EXPECT_EQ(ShownLog().last(), u"admin: User deleted: bob"_s);

    WillAnswer(QMessageBox::Yes);
    Choose(u"Restore"_s, EnterFile(backup));
    // The log is again the ten entries of the backup plus one about restoring; the one about
    // deleting Bob, made after the backup, is gone.
    EXPECT_EQ(ShownLog(), expected << u"admin: Users and log restored: "_s + backup);
    // Throws unless Bob's account and his password have come back as well.
    LogIn(u"bob"_s, u"other secret"_s);
}
