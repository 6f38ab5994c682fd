/*
 * Tests logins, rights, changes of users, password rules and file modes against a real SQLite
 * database. The account tests each build a Lab of their own, act through Accounts and compare
 * failure keys, roles and log rows. Another connection to the same file plays a second copy of the
 * program that locks it or changes roles meanwhile. Text and Roles flush the log queue before they
 * read, so rows that still wait there are not missed.
 */
#include "lab.h"

#include "users/passwords.h"
#include "widgets/messages.h"

#include <filesystem>

TEST(Accounts, LoginTakesOnlyTheRightNameAndPassword)
{
    Lab lab(kNobody);
    lab.Db().Execute("INSERT INTO User VALUES('o''neil', 'S', ?), ('empty', 'O', '');", {PasswordDigest(u"пароль"_s)});
    // The first name would add a row with role A and bob's digest if it were pasted into the SQL;
    // it has to count as an unknown name. Names lose outer blanks but must match in case,
    // passwords keep their blanks. An empty stored password lets nobody in, not even with an empty
    // one.
    const struct {
        QString name, password;
        const char* failure;
    } rows[] = {
        {u"x' UNION SELECT 'A', '9f9d51bc70ef21ca5c14f307980a29d8"_s, u"bob"_s, "ids_nousr"},
        {u"Bob"_s, u"bob"_s, "ids_nousr"},
        {u"bob"_s, u"bob "_s, "ids_badpwd"},
        {u"o'neil"_s, u"секрет"_s, "ids_badpwd"},
        {u"empty"_s, {}, "ids_badpwd"},
        {u"o'neil"_s, u"пароль"_s, "nothing failed"},
        {u" bob "_s, u"bob"_s, "nothing failed"}, // its digest is stored in capitals
    };
    for (const auto& row : rows)
        EXPECT_EQ(FailureKeyOf([&] { lab.accounts->Login(row.name, row.password); }), row.failure)
            << qPrintable(row.name);
    // Only the two logins that succeed leave a row, with the trimmed name.
    EXPECT_EQ(lab.Text("SELECT CreateBy || ',' || Log || ',' || Para FROM Log;"),
              "o'neil,Login: o'neil,login|bob,Login: bob,login");
}

TEST(Accounts, NobodyGetsInWhereTheLogCantBeWritten)
{
    // Waits 10 ms for the lock instead of 30 s, so that the failure comes soon.
    Lab lab(kNobody, 10);
    SqliteConnection other(lab.file);
    const SqliteTransaction lock(other, SqliteTransaction::Kind::Write);
    // The password is right, but the login row can't be written while the other connection holds
    // the write lock, so the whole login fails.
    EXPECT_EQ(FailureKeyOf([&] { lab.accounts->Login(u"admin"_s, u"admin"_s); }), "ids_accfail");
    EXPECT_FALSE(lab.accounts->User().IsAdministrator());

    ReplaceFile(lab.Path("damaged.db"), QByteArray(5000, 'x'));
    EXPECT_EQ(FailureKeyOf([&] { Accounts({lab.Path("damaged.db")}, {}); }), "ids_accbroken");
}

TEST(Accounts, TheDefaultAdministratorComesOnlyWhileThereIsNone)
{
    Lab lab(kNobody);
    const QString preset = PasswordDigest(u"preset"_s);
    // An administrator under another name is enough: boss has role A, so no admin is added.
    lab.Db().Execute("UPDATE User SET Name = 'boss' WHERE Name = 'admin';");
    lab.accounts->CreateAdministrator({}, preset);
    EXPECT_EQ(lab.Roles(), "bob=O|boss=A");

    // Now admin exists, but as an operator: that row gets role A and the preset password instead
    // of a second one being added.
    lab.Db().Execute("UPDATE User SET Name = 'admin', Role = 'O' WHERE Name = 'boss';");
    EXPECT_FALSE(lab.accounts->HasAdministrator());
    lab.accounts->CreateAdministrator({}, preset);
    lab.accounts->Login(u"admin"_s, u"preset"_s);
    EXPECT_EQ(lab.Roles(), "admin=A|bob=O");
}

TEST(Accounts, ChangesAreStoredAndLoggedAndFailedOnesAreNot)
{
    Lab lab;
    Accounts& accounts = *lab.accounts;
    accounts.AddUser({u" ann "_s, u"S"_s}, u"1"_s);
    EXPECT_EQ(FailureKeyOf([&] { accounts.AddUser({u"ann"_s, u"A"_s}, u"2"_s); }), "ids_bdusr");
    EXPECT_EQ(FailureKeyOf([&] { accounts.AddUser({u"eve"_s, u"A"_s}, {}); }), "ids_pwdreq");
    // An empty password means that the old one stays. So these four calls log modrole for the role
    // alone, modusrpwd for both, nothing where neither changes, and modpwd for the password alone.
    accounts.ChangeUser({u"ann"_s, u"S"_s}, u"O"_s, {});
    accounts.ChangeUser({u"ann"_s, u"O"_s}, u"A"_s, u"3"_s);
    accounts.ChangeUser({u"admin"_s, u"A"_s}, u"A"_s, {});
    accounts.ChangeUser({u"admin"_s, u"A"_s}, u"A"_s, u"4"_s);
    accounts.DeleteUser({u"bob"_s, u"O"_s});
    EXPECT_EQ(FailureKeyOf([&] { accounts.DeleteUser({u"bob"_s, u"O"_s}); }), "ids_nousr");
    EXPECT_EQ(FailureKeyOf([&] { accounts.ChangeUser({u"bob"_s, u"O"_s}, u"O"_s, u"5"_s); }), "ids_nousr");

    EXPECT_EQ(lab.Roles(), "admin=A|ann=A");
    EXPECT_EQ(lab.Text("SELECT Password FROM User ORDER BY Name;"),
              "a87ff679a2f3e71d9181a67b7542122c|eccbc87e4b5ce2fe28308fd9f2a7baf3");
    EXPECT_EQ(lab.Tags(), "login|newusr|modrole|modusrpwd|modpwd|delusr");
    EXPECT_EQ(lab.Text("SELECT Log FROM Log WHERE Id = 2;"), "User added: ann, Supervisor");
}

// Another copy of the program may take a role away while its user works on.
TEST(Accounts, RolesOfNowDecide)
{
    const TUserEntry admin{u"admin"_s, u"A"_s}, bob{u"bob"_s, u"O"_s}, ann{u"ann"_s, u"S"_s};
    const std::function<void(Accounts&)> deeds[] = {
        [&](Accounts& as) { as.ChangeUser(admin, admin.role, u"x"_s); },
        [&](Accounts& as) { as.ChangeUser(admin, u"O"_s, u"x"_s); },
        [&](Accounts& as) { as.DeleteUser(admin); },
        [&](Accounts& as) { as.ChangeUser(bob, bob.role, u"x"_s); },
        [&](Accounts& as) { as.ChangeUser(bob, u"A"_s, {}); },
        [&](Accounts& as) { as.ChangeUser(ann, ann.role, u"x"_s); },
        [&](Accounts& as) { as.DeleteUser(ann); },
        [&](Accounts& as) {
            as.AddUser({u"new"_s, u"O"_s}, u"x"_s);
        },
    };
    // A character stands for the deed at its place: '-' if it fails with ids_noright, 'x' for any
    // other outcome. In the first row admin may change the own password, but neither give up the
    // role nor delete the own entry; in the second, another administrator can't touch admin at
    // all. The last two rows change the role after the login, and the new one counts. A lower-case
    // role a gives no administrator's rights.
    const struct {
        QString name, roleAtLogin, role;
        const char* allowed;
    } rows[] = {{admin.name, u"A"_s, u"A"_s, "x--xxxxx"}, {bob.name, u"A"_s, u"A"_s, "---xxxxx"},
                {bob.name, u"S"_s, u"S"_s, "---x----"},   {bob.name, u"a"_s, u"a"_s, "---x----"},
                {bob.name, u"A"_s, u"O"_s, "---x----"},   {bob.name, u"O"_s, u"A"_s, "---xxxxx"}};
    for (const auto& row : rows) {
        Lab lab(kNobody);
        const auto setRole = [&](const QString& role) {
            SqliteConnection(lab.file).Execute("UPDATE User SET Role = ? WHERE Name = ?;", {role, row.name});
        };
        lab.Db().Execute("INSERT INTO User VALUES('ann', 'S', '');");
        setRole(row.roleAtLogin);
        lab.accounts->Login(row.name, row.name);
        setRole(row.role);
        std::string allowed;
        for (const auto& deed : deeds)
            allowed += FailureKeyOf([&] { deed(*lab.accounts); }) == "ids_noright" ? '-' : 'x';
        EXPECT_EQ(allowed, row.allowed) << qPrintable(row.name + row.roleAtLogin + row.role);
    }

    Lab lab(bob.name);
    SqliteConnection other(lab.file);
    other.Execute("UPDATE User SET Role = 'S' WHERE Name = 'bob';");
    // No change is asked for, but the role in the database is no longer that of the login, and
    // this is logged with the new role.
    lab.accounts->ChangeUser(bob, bob.role, {});
    EXPECT_EQ(lab.Text("SELECT Log FROM Log WHERE Para = 'modrole';"), "Role set: bob, Supervisor");
    other.Execute("UPDATE User SET Role = 'A' WHERE Name = 'bob';");
    lab.accounts->RequireAdministrator();
    other.Execute("DELETE FROM User WHERE Name = 'bob';");
    EXPECT_EQ(FailureKeyOf([&] { lab.accounts->RequireAdministrator(); }), "ids_noright");
}

TEST(Accounts, ARoleThatWasNotChangedDoesNotReplaceANewOne)
{
    Lab lab; // the administrator has opened a dialog for the operator
    SqliteConnection(lab.file).Execute("UPDATE User SET Role = 'S' WHERE Name = 'bob';");
    lab.accounts->ChangeUser({u"bob"_s, u"O"_s}, u"O"_s, {});
    EXPECT_EQ(lab.Roles(), "admin=A|bob=S");
}

TEST(Accounts, WhatBelongsToAUserIsNeverGivenToAnotherOne)
{
    Lab lab;
    const auto idOf = [&](const QString& name) {
        Accounts login(lab.file, {});
        login.Login(name, name);
        return login.UserId();
    };
    const QString bob = idOf(u"bob"_s);
    EXPECT_FALSE(bob.isEmpty());
    EXPECT_EQ(idOf(u"bob"_s), bob);
    EXPECT_NE(idOf(u"admin"_s), bob);
    // The new bob has the same name and password, so an id made from these alone would come back.
    lab.accounts->DeleteUser({u"bob"_s, u"O"_s});
    lab.accounts->AddUser({u"bob"_s, u"O"_s}, u"bob"_s);
    EXPECT_NE(idOf(u"bob"_s), bob) << "this is somebody else";
}

TEST(PasswordPolicy, NeedsEveryClassAndListsAllRules)
{
    const FakeShell texts;
    // A blank counts as a special character, and Я and я as a capital and a small letter. The
    // length counts characters: "Яя1-" has 4, though it takes 6 bytes in UTF-8.
    const PasswordPolicy all{4, true, true, true, true};
    for (const auto& [password, passes] :
         {std::pair{"Aa1 ", true}, {"Яя1-", true}, {"aa1-", false}, {"AA1-", false}, {"Aaa-", false}, {"Aa11", false}})
        EXPECT_EQ(FailureKeyOf([&, text = password] { CheckPasswordPolicy(all, QString::fromUtf8(text)); }) !=
                      "ids_pwdreq",
                  passes)
            << password;
    try {
        // Only the length is missing, 7 of 8, yet the text names all rules that are set.
        CheckPasswordPolicy({.minLength = 8, .digit = true, .special = true}, u"abcde1-"_s);
        ADD_FAILURE() << "too short";
    } catch (const Failure& failure) {
        EXPECT_EQ(FailureText(failure).toStdString(),
                  "The password must have:\n - a length of at least 8\n - a digit\n - a special character");
    }
}

TEST(UserDb, IsAsOpenAsItsSharedFolder)
{
    FakeShell shell;
    namespace fs = std::filesystem;
    for (const auto& [folderMode, fileMode] : {std::pair{0770, 0660}, {0755, 0600}}) {
        const QString shared = shell.Folder() + u"/%1"_s.arg(folderMode);
        fs::create_directory(shared.toStdString());
        // The umask may have narrowed the mode of the new folder, so it is set again. Where the
        // group can write (0770), the database gets 0660, otherwise (0755) 0600.
        fs::permissions(shared.toStdString(), fs::perms(folderMode));
        const QString path = UserDbPath(shell.GetServices().paths, u"Lab"_s, shared);
        EXPECT_EQ(path, shared + "/Lab/Lab.db"_L1);
        OpenUserDb({path});
        EXPECT_EQ(int(fs::status(path.toStdString()).permissions()), fileMode);
    }
}
