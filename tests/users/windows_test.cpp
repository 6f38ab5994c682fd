/*
 * Drives the login, account and log windows as a user would and checks what they leave in the
 * database, in the list of failures and on the screen. The handlers in WithDialogs answer the
 * modal dialogs while the call that opened them is still running, so they must be set up before
 * that call. LabWithMenu runs the commands by number, as the menu does. What changes behind a
 * window, by SQL or by the log queue, is only seen after events are processed or a signal is sent.
 */
#include "lab.h"

#include "heldfile.h"
#include "modal.h"
#include "users/login.h"
#include "users/passwords.h"
#include "users/register.h"
#include "users/syslogframe.h"
#include "users/userdlg.h"
#include "view/commands.h"
#include "waituntil.h"
#include "widgets/listctrlcy.h"
#include "widgets/progressdlg.h"

#include <QAction>
#include <QComboBox>
#include <QLabel>
#include <QMessageBox>
#include <QTest>

namespace {
// The dialog must have a line edit with this object name, as the result is used at once.
QLineEdit& FieldOf(const QWidget& dialog, const char* name)
{
    return *dialog.findChild<QLineEdit*>(QLatin1String(name));
}

struct LabWithMenu : Lab {
    explicit LabWithMenu(const QString& user) : Lab(user) { RegisterAccounts(table, *accounts); }
    const Command& Row(int number) const { return *table.Find({CommandOwner::App, number}); }
    bool Do(int number) { return Run(Row(number), {*this}); }
    CommandTable table{false};
};
constexpr int kUsersCommand = 31691, kLogCommand = 31692, kBackupCommand = 30329, kRestoreCommand = 31694;
} // namespace

TEST(StartupLogin, AsksForTheFirstPasswordOnceAndLetsNobodyPassWithoutIt)
{
    FakeShell shell;
    Services& services = shell.GetServices();
    shell.GetEdition().branding.app = u"Lab"_s;
    services.profile.WriteProfileString(u"Account"_s, u"User"_s, u"gone"_s);
    const Profile machine(shell.Folder() + "/machine.conf"_L1, false);
    int asked = 0;
    // Cancels the first time, mistypes the confirmation the second time and gets both fields right
    // the third time.
    const WithDialogs<CAdminPasswordDlg> first([&](CAdminPasswordDlg& dialog) {
        if (++asked == 1) return dialog.reject();
        FieldOf(dialog, "password").setText(u"secret"_s);
        FieldOf(dialog, "confirmation").setText(asked == 2 ? u"secert"_s : u"secret"_s);
        dialog.accept();
    });
    QString typed = u"wrong"_s;
    const WithDialogs<CLoginDlg> login([&](CLoginDlg& dialog) {
        EXPECT_EQ(FieldOf(dialog, "name").text(), u"admin"_s);
        FieldOf(dialog, "password").setText(typed);
        dialog.accept();
        // After a wrong password the dialog stays open and has to be closed here, or the start
        // would wait for ever.
        if (dialog.isVisible()) dialog.reject();
    });
    const auto start = [&] { return RunStartupLogin(services.edition, services.paths, services.profile, machine); };
    int questions = 0; // this user has logged in before, to a database that is gone
    const WithDialogs<QMessageBox> anew([&](QMessageBox& box) {
        EXPECT_EQ(box.defaultButton(), box.button(QMessageBox::No));
        (++questions == 1 ? box.defaultButton() : box.button(QMessageBox::Yes))->click();
    });
    // The first start ends at the question, answered with No. The second ends at the cancelled
    // first password. The third gets over the mistyped confirmation and creates the database, but
    // then fails at the login with "wrong". The fourth finds the database, so it asks no question,
    // and the right password gets in.
    EXPECT_FALSE(start());
    EXPECT_EQ(asked, 0);
    EXPECT_FALSE(start());
    EXPECT_FALSE(start());
    typed = u"secret"_s;
    EXPECT_TRUE(start());
    EXPECT_EQ(asked, 3);
    EXPECT_EQ(questions, 3);
    EXPECT_EQ(shell.failures, QStringList({u"ids_mtpwd"_s, u"ids_badpwd"_s}));
    EXPECT_EQ(services.profile.GetProfileString(u"Account"_s, u"User"_s), u"admin"_s);
}

TEST(AccountMenu, AnOperatorChangesOnlyTheOwnPasswordAndMayBackUp)
{
    LabWithMenu lab(u"bob"_s);
    for (const int number : {kLogCommand, kRestoreCommand}) {
        // The command is also run directly, past its disabled state, because it has to check the
        // right itself.
        EXPECT_FALSE(IsEnabled(lab.Row(number), {lab}));
        EXPECT_EQ(FailureKeyOf([&] { lab.Row(number).run({lab}); }), "ids_noright");
    }
    const WithDialogs<CUserDlg> user([](CUserDlg& dialog) {
        EXPECT_FALSE(dialog.findChild<QComboBox*>()->isEnabled());
        // Code can still change a disabled box. The role must stay O even so.
        dialog.findChild<QComboBox*>()->setCurrentIndex(0);
        FieldOf(dialog, "password").setText(u"new"_s);
        FieldOf(dialog, "confirmation").setText(u"new"_s);
        dialog.accept();
    });
    EXPECT_TRUE(lab.Do(kUsersCommand));
    EXPECT_EQ(lab.Text("SELECT Role || Password FROM User WHERE Name = 'bob';"),
              "O" + PasswordDigest(u"new"_s).toStdString());
    // Chosen without an extension; the backup adds ".bak".
    const auto file = ChooseFile(lab.Path("users"));
    EXPECT_TRUE(lab.Do(kBackupCommand));
    // The login and the change of the password.
    EXPECT_EQ(SqliteConnection({lab.Path("users.bak")}).Number("SELECT COUNT(*) FROM Log;"), 2);
}

TEST(AccountMenu, ADriveThatDoesNotAnswerHoldsTheWindowNoLongerThanCancel)
{
    LabWithMenu lab(u"admin"_s);
    const auto file = ChooseFile(lab.Path("users.bak"));
    ASSERT_TRUE(lab.Do(kBackupCommand));
    // Comes after the backup, so a restore that was carried out would bring bob back.
    lab.Db().Execute("DELETE FROM User WHERE Name = 'bob';");
    std::optional<HeldFile> drive;
    const WithDialogs<QMessageBox> yes([&](QMessageBox& box) {
        // The file is held only once the question is open, so that it is the restore that waits
        // for it and not an earlier step.
        drive.emplace(lab.Path("users.bak"));
        box.button(QMessageBox::Yes)->click();
    });
    const WithDialogs<CProgressDlg> cancel([](CProgressDlg& dialog) { dialog.reject(); });
    lab.Do(kRestoreCommand);
    // The command has returned while its work still hangs on the file.
    EXPECT_TRUE(IsWorkLeft());
    drive.reset();
    EXPECT_TRUE(WaitUntil([] { return !IsWorkLeft(); }));
    EXPECT_EQ(lab.Roles(), "admin=A"); // what was cancelled isn't done later
}

TEST(AccountMenu, FollowsARoleThatAnotherCopyOfTheProgramGivesOrTakes)
{
    LabWithMenu lab(u"bob"_s);
    for (const char* role : {"A", "S"}) {
        SqliteConnection(lab.file).Execute("UPDATE User SET Role = ? WHERE Name = 'bob';", {QLatin1String(role)});
        // Stands for the return to the program's window, on which the menu looks up the role
        // again.
        emit qApp->applicationStateChanged(Qt::ApplicationActive);
        EXPECT_EQ(IsEnabled(lab.Row(kLogCommand), {lab}), *role == 'A');
    }
}

TEST(AccountMenu, TheListFollowsAddingAndDeleting)
{
    Lab lab;
    CUsermanDlg dialog(nullptr, *lab.accounts);
    auto& list = *dialog.findChild<CListCtrlCy*>();
    const WithDialogs<CUserDlg> user([](CUserDlg& added) {
        for (const char* field : {"name", "password", "confirmation"})
            FieldOf(added, field).setText(u"ann"_s);
        // Exactly one label must show the rights of the chosen role, so the text of the role
        // before has to be gone.
        const auto tells = [&added](const char* rights) {
            return std::ranges::count(added.findChildren<QLabel*>(), glossan_string(rights), &QLabel::text) == 1;
        };
        EXPECT_TRUE(tells("ids_adminrights"));
        added.findChild<QComboBox*>()->setCurrentIndex(1);
        EXPECT_TRUE(tells("ids_supvirights"));
        added.accept();
    });
    const WithDialogs<QMessageBox> yes([](QMessageBox& box) { box.button(QMessageBox::Yes)->click(); });
    PressButton(dialog, "add");
    list.SelectRow(0);
    EXPECT_FALSE(dialog.findChild<QPushButton*>(u"delete"_s)->isEnabled());
    // This is still bob, as ann was added below. Deleting bob moves ann up to row 1.
    list.SelectRow(1);
    PressButton(dialog, "delete");
    EXPECT_EQ(lab.Roles(), "admin=A|ann=S");
    ASSERT_EQ(list.topLevelItemCount(), 2);
    EXPECT_EQ(list.topLevelItem(1)->text(1), u"Supervisor"_s);
}

TEST(SyslogFrame, PagesFollowsNewRowsAndReloadsAfterARestore)
{
    LabWithMenu lab(u"admin"_s);
    const auto file = ChooseFile(lab.Path("users.bak"));
    lab.Do(kBackupCommand);
    lab.Window()->show();
    lab.Do(kLogCommand);
    // The second call must find the open window instead of adding another.
    lab.Do(kLogCommand);
    ASSERT_EQ(lab.Windows().size(), 1);
    auto& frame = *static_cast<CSyslogFrame*>(lab.ActiveWindow());
    auto& list = *frame.findChild<CListCtrlCy*>();
    ProcessPostedEvents();
    ASSERT_EQ(list.topLevelItemCount(), 1);
    // As many rows as fit into the list make a page.
    const int size = list.viewport()->height() / list.visualItemRect(list.topLevelItem(0)).height();
    // The id of the top row and the number of rows. Ids have no gaps here and the newest comes
    // first, so on page 1 the id equals the total.
    const auto shown = [&list] { return std::pair(list.topLevelItem(0)->text(0).toInt(), list.topLevelItemCount()); };
    int total = 1;
    // The path itself has a colon and a blank, which also part the label from the value in a log
    // text.
    const QString image = lab.Path("a: b.png");
    const auto write = [&](int rows) {
        for (int i = 0; i < rows; ++i)
            WriteFileAuditLog("ids_snap", image);
        total += rows;
        EXPECT_TRUE(WaitUntil([&] { return frame.TotalText() == u"Total: %1"_s.arg(total); }));
    };

    // With the login row these are 2 * size + 4 rows, two full pages and a rest.
    write(2 * size + 3);
    EXPECT_EQ(shown(), std::pair(total, size));
    EXPECT_EQ(frame.PageText(), u"Page: 1/3"_s);
    const QSize full = list.size();
    list.setMaximumHeight(full.height() / 2); // as behind another tab
    write(1);
    EXPECT_LT(list.topLevelItemCount(), size);
    list.setMaximumHeight(QWIDGETSIZE_MAX);
    list.resize(full);
    EXPECT_EQ(shown(), std::pair(total, size));
    // Leads to the last page. By now there are 2 * size + 5 rows, so it holds the ids 5 to 1, and
    // the row written next must not shift them while they are being read.
    QTest::keyClick(&list, Qt::Key_End);
    QTest::keyClick(&list, Qt::Key_PageDown);
    write(1);
    EXPECT_EQ(shown(), std::pair(5, 5));
    // There are 3 pages, so 4 and 0 change nothing and page 3 stays.
    for (const auto& [typed, page] : {std::pair{"4", 3}, {"0", 3}, {"2", 2}}) {
        frame.findChild<QLineEdit*>()->setText(QLatin1String(typed));
        QTest::keyClick(frame.findChild<QLineEdit*>(), Qt::Key_Return);
        EXPECT_EQ(frame.PageText(), u"Page: %1/3"_s.arg(page));
    }
    EXPECT_EQ(shown(), std::pair(total - size, size));

    // The file isn't there yet, so nothing opens; once it exists, the same double click opens it.
    emit list.itemDoubleClicked(list.topLevelItem(0), 0);
    EXPECT_TRUE(lab.opened.isEmpty());
    ReplaceFile(image, "x");
    emit list.itemDoubleClicked(list.topLevelItem(0), 0);
    EXPECT_EQ(lab.opened, QStringList(image));

    const WithDialogs<QMessageBox> yes([](QMessageBox& box) { box.button(QMessageBox::Yes)->click(); });
    EXPECT_TRUE(lab.Do(kRestoreCommand));
    // The login row from the backup and the row of the restore itself, so page 2 is gone as well.
    EXPECT_EQ(shown(), std::pair(2, 2));
    EXPECT_EQ(frame.PageText(), u"Page: 1/1"_s);

    lab.Db().Execute("UPDATE User SET Role = 'S' WHERE Name = 'admin';"); // as another copy of the program may do
    WriteAuditLog("ids_opcam");
    // The total must not change now, so there is nothing to wait for: the row is stored and the
    // window gets its events, yet it shows the old rows and reports no failure. Only the export,
    // which the user asks for, tells that the right is missing.
    lab.accounts->Queue().Flush();
    ProcessPostedEvents();
    EXPECT_EQ(shown(), std::pair(2, 2));
    EXPECT_TRUE(lab.failures.isEmpty());
    frame.findChild<QAction*>(u"ids_export"_s)->trigger();
    EXPECT_EQ(lab.failures, QStringList(u"ids_noright"_s));
}
