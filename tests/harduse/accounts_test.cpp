#include "harduse/workplace.h"

#include "base/audit.h"
#include "modal.h"
#include "users/userdb.h"
#include "users/userdlg.h"

#include <QAction>
#include <QFileDialog>
#include <QFileInfo>
#include <QLineEdit>

using namespace Qt::StringLiterals;

namespace {

// What another program, or another user, may do to the database while this one has it open.
struct Mishap {
    const char* name;
    void (*happen)(const QString& database);
};

void Overwrite(const QString& database)
{
    SqliteConnection({database}).Execute("PRAGMA wal_checkpoint(TRUNCATE);");
    QFile file(database);
    if (file.open(QIODevice::ReadWrite)) file.write(QByteArray(file.size(), 'x'));
}

void Delete(const QString& database)
{
    for (const char* suffix : {"", "-wal", "-shm"})
        QFile::remove(database + QLatin1String(suffix));
}

constexpr size_t kNothing = 0;
const Mishap kMishaps[] = {
    {"Nothing", [](const QString&) {}},
    {"Deleted", Delete},
    {"DeletedWithoutItsJournals", [](const QString& database) { QFile::remove(database); }},
    {"Emptied", [](const QString& database) { QFile::resize(database, 0); }},
    {"Overwritten", Overwrite},
    {"ReplacedByAnEmptyOne",
     [](const QString& database) {
         Delete(database);
         OpenUserDb({database});
     }},
};

class UserDatabase : public testing::TestWithParam<size_t> {
protected:
    // As another program finds it.
    static bool Has(const QString& file, const char* sql)
    {
        try {
            return SqliteConnection({file}).Number(sql) > 0;
        } catch (const Failure&) {
            return false;
        }
    }

    // The work is done, or the user is told that it isn't.
    void Try(const char* what, const std::function<void()>& work, const std::function<bool()>& isDone)
    {
        ProcessPostedEvents();
        place.warnings.clear();
        work();
        const std::string told = place.warnings.join(u'\n').toStdString();
        EXPECT_TRUE(told.empty() ? isDone() : GetParam() != kNothing) << what << ": " << told;
    }

    Workplace place{false, Workplace::With::Accounts};
    const QString database = UserDbPath(place.GetServices().paths, u"Test"_s, {});
};

} // namespace

TEST_P(UserDatabase, NoCommandClaimsWhatItHasNotDone)
{
    place.Choose("ids_menubackup");
    const QString backup = place.Files(u"saved"_s).value(0), later = place.Path(u"saved/later.bak"_s);
    place.OpenLog();
    ChildWindow& log = *place.Front().window;
    kMishaps[GetParam()].happen(database);

    const auto isLogged = [this] { return Has(database, "SELECT COUNT(*) FROM Log WHERE Para = 'opcam';"); };
    const auto writeRow = [&] {
        WriteAuditLog("ids_opcam");
        WaitFor("the row", [&] { return !place.warnings.isEmpty() || isLogged(); });
    };
    Try("a row of the log", writeRow, isLogged);

    QString file = later;
    place.onDialog = [&, confirm = place.onDialog](QDialog& dialog) {
        if (dynamic_cast<CUsermanDlg*>(&dialog)) {
            place.Click(dialog, u"add"_s);
            return dialog.accept();
        }
        if (dynamic_cast<CUserDlg*>(&dialog)) dialog.findChild<QLineEdit*>(u"name"_s)->setText(u"ann"_s);
        if (!qobject_cast<QFileDialog*>(&dialog)) return confirm(dialog);
        dialog.findChild<QLineEdit*>(u"fileNameEdit"_s)->setText(file);
        dialog.accept();
    };
    Try(
        "adding a user", [this] { place.Choose("ids_menuuserman"); },
        [this] { return Has(database, "SELECT COUNT(*) FROM User WHERE Name = 'ann';"); });
    Try(
        "backing up", [this] { place.Choose("ids_menubackup"); },
        [&later] { return Has(later, "SELECT COUNT(*) FROM sqlite_master WHERE name = 'User';"); });
    file = place.Path(u"saved/log.csv"_s);
    Try(
        "exporting the log", [&log] { log.findChild<QAction*>(u"ids_export"_s)->trigger(); },
        [&file] { return QFileInfo(file).size() > 0; });
    file = backup;
    // Whoever isn't in the database that is there now has no rights, and the menu says so.
    const Command& restore = *place.Commands().Find({CommandOwner::App, 31694});
    if (GetParam() != kNothing && !IsEnabled(restore, place.Front())) {
        EXPECT_FALSE(restore.hint(place.Front()).isEmpty());
        return;
    }
    Try(
        "restoring", [this] { place.Choose("ids_menurestoreusers"); },
        [this] { return Has(database, "SELECT COUNT(*) FROM Log WHERE Para = 'restored';"); });
}

INSTANTIATE_TEST_SUITE_P(, UserDatabase, testing::Range<size_t>(kNothing, std::size(kMishaps)),
                         [](const auto& row) { return kMishaps[row.param].name; });
