#include "base/files.h"
#include "database/core/query.h"
#include "database/dbsession.h"
#include "database/odbcsource.h"
#include "modal.h"
#include "relay.h"
#include "testdb.h"
#include "testprogram.h"
#include "testservices.h"
#include "waituntil.h"
#include "widgets/progressdlg.h"

#include <QCheckBox>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QMessageBox>
#include <QSignalSpy>
#include <QTest>

using namespace Qt::StringLiterals;

namespace {

QLineEdit& SourceField(const QWidget& dialog, const char* name)
{
    return *dialog.findChild<QLineEdit*>(QLatin1String(name));
}

QPushButton& ConnectOk(const QWidget& dialog)
{
    return *dialog.findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Ok);
}

// There is no keyring in these tests.
class SessionOnServer : public testing::TestWithParam<DbmsFamily>, protected TestServices {
protected:
    WithDialogs<CDbConnectDlg> LogIn(const DbSettings& to)
    {
        return WithDialogs<CDbConnectDlg>([this, to](CDbConnectDlg& dialog) {
            ++asked;
            dialog.findChild<QComboBox*>()->setCurrentText(to.driver);
            SourceField(dialog, "server").setText(u' ' + to.server);
            SourceField(dialog, "password").setText(to.password);
            SourceField(dialog, "database").setText(to.database);
            dialog.findChild<QCheckBox*>()->setChecked(true);
            ConnectOk(dialog).click();
        });
    }

    void WriteSmall(qlonglong value)
    {
        session.Run(&window, [value](CDb& db) { WriteCellValue(db, 1, ColSmall, value, {}); });
    }

    const DbSettings settings = TestDb(GetParam()).Settings();
    const std::shared_ptr<CDb> other = CreateDb(settings, ColumnsOfEveryKind());
    QWidget window;
    DbSession session{services};
    QSignalSpy shown{&session, &DbSession::WindowWanted}, closed{&session, &DbSession::Disconnecting};
    int asked = 0;
};

} // namespace

INSTANTIATE_TEST_SUITE_P(Both, SessionOnServer, testing::ValuesIn(kTestFamilies), TestFamilyName);

TEST_P(SessionOnServer, AsksOnlyWhileNotConnectedAndStoresNoPassword)
{
    const auto logIn = LogIn(settings);
    session.OnDbConnectMessage(&window); // nothing is stored yet
    EXPECT_EQ(FailureKeyOf([&] { WriteSmall(1); }), "ids_dbnotconnected");
    session.OnDbConnect(&window);
    session.OnDbConnect(&window);
    EXPECT_EQ(asked, 1);
    EXPECT_EQ(shown.count(), 2);

    profile.Save();
    const QByteArray stored = ReadWholeFile(folder.filePath(u"settings.conf"_s));
    EXPECT_TRUE(stored.contains(settings.database.toUtf8()));
    EXPECT_FALSE(stored.contains(settings.password.toUtf8()));

    session.OnDbDisconnect();
    session.OnDbConnectMessage(&window);
    EXPECT_EQ(asked, 2) << "for the password";
    EXPECT_TRUE(session.IsOpen());
    EXPECT_EQ(shown.count(), 3) << "after the dialog, its window is expected";
}

TEST_P(SessionOnServer, AMistypedPasswordCostsNothingElse)
{
    QStringList failures, servers;
    SetFailureReporter([&](const Failure& failure) { failures << QString::fromLatin1(failure.Key()); });
    const WithDialogs<CDbConnectDlg> logIn([&](CDbConnectDlg& dialog) {
        const bool isFirst = servers.isEmpty();
        if (isFirst) {
            dialog.findChild<QComboBox*>()->setCurrentText(settings.driver);
            SourceField(dialog, "server").setText(settings.server);
            SourceField(dialog, "database").setText(settings.database);
        }
        servers << SourceField(dialog, "server").text();
        SourceField(dialog, "password").setText(isFirst ? u"wrong"_s : settings.password);
        servers.size() < 3 ? ConnectOk(dialog).click() : dialog.reject();
    });
    session.OnDbConnect(&window);
    SetFailureReporter({});
    EXPECT_TRUE(session.IsOpen());
    EXPECT_EQ(servers, QStringList({settings.server, settings.server}));
    EXPECT_EQ(failures, QStringList{u"ids_dbnotopened"_s});
}

TEST_P(SessionOnServer, AsksAlsoAtStartUpWhenThePasswordIsRefused)
{
    SaveDbSettings(profile, settings);
    profile.Set(kDbAutoConnect, true);
    QStringList failures;
    SetFailureReporter([&](const Failure& failure) { failures << QString::fromLatin1(failure.Key()); });
    const auto logIn = LogIn(settings);
    session.OnDbConnectMessage(&window); // with an empty one
    SetFailureReporter({});
    EXPECT_EQ(failures, QStringList{u"ids_dbnotopened"_s});
    EXPECT_EQ(asked, 1);
    EXPECT_TRUE(session.IsOpen());
}

TEST_P(SessionOnServer, AFailedNewLeavesTheConnectionOnItsDatabase)
{
    const DbSettings own = TestDb(GetParam()).Settings();
    session.OnDbNew(&window, own, ColumnsOfEveryKind());
    EXPECT_EQ(FailureKeyOf([&] { session.OnDbNew(&window, settings, ColumnsOfEveryKind()); }), "ids_dbexists");
    EXPECT_EQ(closed.count(), 0);
    EXPECT_EQ(LoadDbSettings(profile).database, settings.database);

    session.ReconnectDb(&window);
    EXPECT_EQ(session.CurrentDb()->Settings().database, own.database);
    EXPECT_EQ(closed.count(), 1);
    EXPECT_EQ(shown.count(), 2);
}

TEST_P(SessionOnServer, NewTellsThatItExistsAlsoToWhoMayCreateNone)
{
    DbSettings lab = settings;
    lab.user = settings.database.toLower();
    const bool postgres = GetParam() == FamilyPostgreSql;
    const QStringList statements =
        postgres
            ? QStringList{u"CREATE USER %1 PASSWORD '%2'"_s, u"GRANT SELECT ON ALL TABLES IN SCHEMA public TO %1"_s}
            : QStringList{u"CREATE USER %1 IDENTIFIED BY '%2'"_s, u"GRANT SELECT ON "_s + lab.database + u".* TO %1"_s};
    for (const QString& statement : statements)
        other->Connection().Execute({QString(statement).replace(u"%1"_s, lab.user).replace(u"%2"_s, lab.password)});
    EXPECT_EQ(FailureKeyOf([&] { session.OnDbNew(&window, lab, ColumnsOfEveryKind()); }), "ids_dbexists");
}

TEST_P(SessionOnServer, DropsOnlyAfterYes)
{
    const auto logIn = LogIn(settings);
    session.OnDbConnect(&window);
    const auto drop = [this](bool yes) {
        const WithDialogs<QMessageBox> answer(
            [yes](QMessageBox& box) { (yes ? box.button(QMessageBox::Yes) : box.defaultButton())->click(); });
        session.OnDbDrop(&window);
    };
    drop(false);
    EXPECT_TRUE(session.IsOpen());
    EXPECT_EQ(CountRows(*other, "TBMAINZY"), 0);
    drop(true);
    EXPECT_FALSE(session.CurrentDb());
    EXPECT_THROW(CountRows(*other, "TBMAINZY"), CDBException);
}

TEST(DbSessionOnMariaDb, NamesTheCharacterThatAnOlderColumnRefuses)
{
    TestServices test;
    QWidget window;
    DbSession session(test.services);
    session.OnDbNew(&window, TestDb(FamilyMySql).Settings(), ColumnsOfEveryKind());
    CDb& db = *session.CurrentDb();
    db.Connection().Execute({u"ALTER TABLE TBMAINZY MODIFY Note NVARCHAR(768)"_s});
    std::vector<DbCellValue> values(std::size(kColumnKinds));
    values[ColText - kFixedColumns].value = u"Ж𠮷田"_s;
    try {
        session.Run(&window, [values](CDb& each) { DbInsertRecord(each, each.Columns(), values, {}); });
        ADD_FAILURE() << "nothing failed";
    } catch (const Failure& failure) {
        EXPECT_STREQ(failure.Key(), "ids_dbcharacter");
        EXPECT_EQ(failure.Arguments(), QStringList{u"𠮷"_s});
    }
}

TEST_P(SessionOnServer, CancelEndsTheWaitForALockedRecord)
{
    DbInsertRecord(*other, other->Columns(), std::vector<DbCellValue>(std::size(kColumnKinds)), {});
    const auto logIn = LogIn(settings);
    session.OnDbConnect(&window);
    {
        const DbTransaction locking(other->Connection());
        other->Connection().Execute({u"UPDATE TBMAINZY SET CIMAGE = 'x'"_s});
        session.Queue().SetCancelTimeout(40000);
        const WithDialogs<CProgressDlg> cancel(&CProgressDlg::reject);
        EXPECT_THROW(WriteSmall(1), Cancelled);
    }
    EXPECT_FALSE(DbReadRecords(*other, {1}).at(0).values[ColSmall].isValid());
    WriteSmall(2);
    EXPECT_EQ(DbReadRecords(*other, {1}).at(0).values[ColSmall], 2);
}

TEST_P(SessionOnServer, WorkThatNobodyWantsAnyMoreIsInterrupted)
{
    const auto logIn = LogIn(settings);
    session.OnDbConnect(&window);
    session.Queue().SetCancelTimeout(40000);
    const Statement sleep{GetParam() == FamilyPostgreSql ? u"SELECT pg_sleep(60)"_s : u"SELECT SLEEP(60)"_s};
    auto receiver = std::make_unique<QObject>();
    session.Queue().Post(receiver.get(), [&] {
        session.Start(
            receiver.get(), [sleep](CDb& db) { return DbQueryInt(db.Connection(), sleep); },
            [](const JobResult<int>&) { ADD_FAILURE() << "nobody is there"; });
    });
    ProcessPostedEvents();
    QElapsedTimer time;
    time.start();
    receiver.reset();
    EXPECT_EQ(FailureKeyOf([&] { WriteSmall(1); }), "ids_dbgone") << "the connection holds, and has no records";
    EXPECT_LT(time.elapsed(), 20000);
}

// On PostgreSQL, where New can be held up by another user who is making the same table.
TEST(DbSessionNew, CancelLeavesNoTables)
{
    TestServices test;
    QWidget window;
    DbSession session(test.services);
    session.Queue().SetCancelTimeout(40000);
    const DbSettings settings = TestDb(FamilyPostgreSql).Settings();
    const std::shared_ptr<CDb> other = OpenNewDb(settings);
    {
        const DbTransaction holding(other->Connection());
        other->Connection().Execute({u"CREATE TABLE TBIMGTX (CID INT)"_s});
        const Statement waiting{
            u"SELECT COUNT(*) FROM pg_locks WHERE NOT granted AND pg_backend_pid() = ANY(pg_blocking_pids(pid))"_s};
        const WithDialogs<CProgressDlg> cancel([&](CProgressDlg& dialog) {
            if (DbQueryInt(other->Connection(), waiting) > 0) dialog.reject();
        });
        EXPECT_THROW(session.OnDbNew(&window, settings, ColumnsOfEveryKind()), Cancelled);
    }
    EXPECT_FALSE(session.CurrentDb());
    EXPECT_NO_THROW(session.OnDbNew(&window, settings, ColumnsOfEveryKind()));
}

TEST_P(SessionOnServer, AServerThatDoesNotAnswerIsGivenUp)
{
    std::optional<Relay> relay(settings.server);
    DbSettings relayed = settings;
    relayed.server = relay->Address();
    {
        const auto logIn = LogIn(relayed);
        session.OnDbConnect(&window);
    }
    relay->Freeze(1);
    {
        session.Queue().SetCancelTimeout(50);
        const WithDialogs<CProgressDlg> cancel([&](CProgressDlg& dialog) {
            if (relay->HoldsSomething()) dialog.reject();
        });
        EXPECT_EQ(FailureKeyOf([&] { WriteSmall(1); }), "ids_dbnoanswer");
    }
    const std::shared_ptr<CDb> last = session.CurrentDb(); // so that it is closed here, not while the test program ends
    relay->Thaw();
    EXPECT_EQ(FailureKeyOf([&] { WriteSmall(1); }), "ids_dbgone") << "it answers again, and has no records";
    relay.reset();
    EXPECT_EQ(FailureKeyOf([&] { WriteSmall(2); }), "ids_dblost");
    const auto logIn = LogIn(settings);
    session.OnDbConnect(&window);
    EXPECT_TRUE(session.IsOpen());
    EXPECT_TRUE(WaitUntil([&] { return last.use_count() == 1; }));
}

TEST(DbConnectDlg, StartsFromTheSettingsAndNeedsAServerAndAName)
{
    TestServices test;
    {
        const CDbConnectDlg first(nullptr, test.profile);
        EXPECT_EQ(SourceField(first, "server").text(), u"localhost"_s);
        EXPECT_EQ(SourceField(first, "database").text(), u"DIMAGE"_s);
        EXPECT_EQ(first.findChild<QComboBox*>()->currentIndex(), 0);
    }
    SaveDbSettings(test.profile, {u"mariadb unicode"_s, u"lab:1"_s, u"ann"_s, {}, u"Cells"_s});
    CDbConnectDlg dialog(nullptr, test.profile);
    SourceField(dialog, "password").setText(u" pw "_s);
    const DbSettings read = dialog.ReadControls();
    EXPECT_EQ((QStringList{read.driver, read.server, read.user, read.password, read.database}.join(u'|')),
              u"MariaDB Unicode|lab:1|ann| pw |Cells"_s);

    const struct {
        const char *server, *database;
        bool enabled;
    } rows[] = {{"lab", " Images2 ", true}, {" ", "Images2", false}, {"lab", "my_db", false}, {"lab", "", false}};
    for (const auto& row : rows) {
        SourceField(dialog, "server").setText(QLatin1String(row.server));
        SourceField(dialog, "database").setText(QLatin1String(row.database));
        EXPECT_EQ(ConnectOk(dialog).isEnabled(), row.enabled) << row.server << row.database;
    }
}

TEST(DbProfile, APasswordIsOnlyForTheServerThatItWasGivenFor)
{
    TestServices test;
    const DbProfile ann(test.profile, u"1"_s), bob(test.profile, u"2"_s);
    const DbSettings lab{u"MariaDB Unicode"_s, u"lab:1"_s, u"root"_s, {}, u"Cells"_s};
    DbSettings elsewhere = lab;
    elsewhere.server = u"lab:2"_s;
    SaveDbSettings(ann, lab);
    SaveDbSettings(bob, lab);
    EXPECT_TRUE(IsSavedServer(ann));
    SaveDbSettings(bob, elsewhere);
    EXPECT_FALSE(IsSavedServer(ann));
    EXPECT_TRUE(IsSavedServer(bob));

    SaveDbSettings(test.profile, lab); // without accounts
    EXPECT_TRUE(IsSavedServer(test.profile));
}
