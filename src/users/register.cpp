/*
 * Puts the Account menu and the status fields of the log's window into the command table. The menu
 * is a list of rows, each with its handler, and a loop turns them into commands. Whether a command
 * is enabled follows from the user as last read, so the handlers for administrators check the
 * right once more when they run. The commands hold the accounts by reference, so these must
 * outlive them.
 */
#include "users/register.h"

#include "platform/glossan/glossan.h"
#include "users/backup.h"
#include "users/syslogframe.h"
#include "users/userdlg.h"
#include "view/commands.h"
#include "view/save/save.h"
#include "view/shell.h"
#include "widgets/filedialogs.h"
#include "widgets/messages.h"
#include "widgets/progressdlg.h"

#include <QFileInfo>
#include <QGuiApplication>

using namespace Qt::StringLiterals;

namespace {
FileType BackupFileType()
{
    return {glossan_string("ids_backupfiles"), u"bak"_s};
}

void OnUserManagement(Shell& shell, Accounts& accounts)
{
    // Read once, so that the choice of the dialog and the entry it gets agree. An administrator
    // manages all accounts, anybody else just their own.
    const TUserEntry user = accounts.CurrentUser();
    if (user.IsAdministrator())
        CUsermanDlg(shell.Window(), accounts).exec();
    else
        CUserDlg(shell.Window(), accounts, user).exec();
}

void OnSystemLog(Shell& shell, Accounts& accounts)
{
    // Demanded even if the window is open already, since the right may be gone by now. There is
    // one log window at most: an open one comes to the front.
    accounts.RequireAdministrator();
    for (ChildWindow* window : shell.Windows())
        if (window->Kind() == WindowKind::Log) return shell.Activate(window);
    shell.CreateChildFrame(new CSyslogFrame(shell, accounts));
}

void OnBackup(Shell& shell, Accounts& accounts)
{
    // An empty path means that the user cancelled.
    const QString path = AskSavePath(shell.Window(), BackupFileType());
    if (path.isEmpty()) return;
    // The job gets its own copy of the path and the file from its caller, so it needs nothing of
    // this function's.
    RunWithProgress(shell.GetServices().jobs, shell.Window(), glossan_string("ids_backingup"),
                    WithWholeLog(accounts, [path](const SqliteFile& file, Progress& progress) {
                        BackupUserDb(file, path, progress);
                    }));
    ShowSavedNotice(shell, path);
}

void OnRestore(Shell& shell, Accounts& accounts)
{
    // Asked first to spare others the dialogs. The question names the folder of the database, and
    // its default is No, as its content will be replaced.
    accounts.RequireAdministrator();
    const QString path = AskOpenPath(shell.Window(), BackupFileType());
    if (path.isEmpty() ||
        !AskYesNo(shell.Window(), glossan_string("ids_restr", {QFileInfo(accounts.Db().File().path).path()}),
                  DefaultAnswer::No))
        return;
    accounts.RequireAdministrator(); // still, after the dialogs
    // The user's name is copied before the job starts, so the job doesn't touch the accounts for
    // it.
    RunWithProgress(
        shell.GetServices().jobs, shell.Window(), glossan_string("ids_restoring"),
        WithWholeLog(accounts, [path, user = accounts.User().name](const SqliteFile& file, Progress& progress) {
            RestoreUserDb(file, path, user, progress);
        }));
    ShowNotice(shell, glossan_string("ids_restored"));
    // Comes last, when the restored content is in place: the log's window reads everything anew on
    // this signal.
    emit accounts.Restored();
}
} // namespace

void RegisterAccounts(CommandTable& table, Accounts& accounts)
{
    table.Add(MenuRow{"account", "ids_menuaccount", 850});
    const struct {
        int number;
        const char* text;
        int order;
        const char* icon;
        void (*run)(Shell&, Accounts&);
        // Others see the row too, but disabled and with a hint that tells why.
        bool isForAdministrators;
    } rows[] = {
        {31691, "ids_menuuserman", 10, "system-users", OnUserManagement, false},
        {31692, "ids_menusyslog", 20, "view-list-text", OnSystemLog, true},
        {30329, "ids_menubackup", 100, nullptr, OnBackup, false},
        {31694, "ids_menurestoreusers", 110, nullptr, OnRestore, true},
    };
    for (const auto& row : rows) {
        // The commands outlive this array, so they copy what they need of a row and keep no
        // reference to it. User() is asked each time the state is needed, so a changed right shows
        // without a new registration.
        const auto isAllowed = [&accounts, isForAll = !row.isForAdministrators] {
            return isForAll || accounts.User().IsAdministrator();
        };
        table.Add(Command{
            .id = {CommandOwner::App, row.number},
            .text = row.text,
            .menu = "account",
            .order = row.order,
            .run = [&accounts, run = row.run](const Target& target) { run(target.shell, accounts); },
            .enabled = [isAllowed](const Target&) { return isAllowed(); },
            .icon = row.icon,
            .hint = [isAllowed](const Target&) { return isAllowed() ? QString() : glossan_string("ids_noright"); },
        });
    }

    // The menu shows what the user may do now. Its commands report a database that can't be read.
    QObject::connect(qApp, &QGuiApplication::applicationStateChanged, &accounts,
                     [&accounts](Qt::ApplicationState state) {
                         // Called for its effect on what User() gives, for example after another
                         // copy of the program has changed the rights. An exception must not pass
                         // through Qt's event handling, so it ends here.
                         try {
                             if (state == Qt::ApplicationActive) accounts.CurrentUser();
                         } catch (const Failure&) {
                         }
                     });

    // The cast is unchecked. It holds because the fields are limited to windows of the kind Log,
    // which CSyslogFrame gives itself.
    const auto logOf = [](const Target& target) { return static_cast<const CSyslogFrame*>(target.window); };
    table.Add(StatusField{566, {WindowKind::Log}, "Page: 00000/00000", [logOf](const Target& target) {
                              return logOf(target)->PageText();
                          }});
    table.Add(StatusField{563, {WindowKind::Log}, "Total: 00000000", [logOf](const Target& target) {
                              return logOf(target)->TotalText();
                          }});
}
