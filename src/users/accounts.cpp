/*
 * Checks logins against the User table and guards changes to it. Login fills m_user and points the
 * audit writer at m_queue, so that later WriteAuditLog calls are logged under that name. Rights
 * that depend on the role are judged by what the database holds at that moment, and a change is
 * logged only after it was written. LogoutAtExit detaches the writer and flushes the queue.
 */
#include "users/accounts.h"

#include "base/audit.h"
#include "platform/glossan/glossan.h"
#include "users/passwords.h"
#include "users/userdb.h"

#include <QUuid>

using namespace Qt::StringLiterals;

namespace {
void RequireRight(bool hasIt)
{
    if (!hasIt) throw Failure("ids_noright");
}

// Another copy of the program, or a restore, may have removed the user.
void RequireUserFound(int changedRows)
{
    if (changedRows == 0) throw Failure("ids_nousr");
}

void LogUserChange(const char* key, const QString& name, const QString& role)
{
    WriteAuditLog(key, name + ", "_L1 + RoleText(role));
}
} // namespace

// Only the exact letter is found: "S" gives 1, but "s" or an empty role gives 0, the
// administrator's entry. Rights must therefore come from IsAdministrator, which compares the
// letter itself.
int RoleIndex(const QString& role)
{
    const auto found =
        std::ranges::find_if(kUserRoles, [&](UserRole each) { return role == QLatin1Char(each.letter); });
    return found == kUserRoles.end() ? 0 : int(found - kUserRoles.begin());
}

QString RoleText(const QString& role)
{
    return glossan_string(kUserRoles[size_t(RoleIndex(role))].text);
}

Accounts::Accounts(const SqliteFile& file, const PasswordPolicy& policy)
    : m_db(OpenUserDb(file)), m_queue(file), m_policy(policy)
{
}

Accounts::~Accounts()
{
    // The audit writer holds this object, so it must be detached before the members go.
    if (m_isLoggedIn) LogoutAtExit();
}

bool Accounts::HasAdministrator()
{
    return m_db.Number("SELECT COUNT(*) FROM User WHERE Role = 'A';") > 0;
}

void Accounts::CreateAdministrator(const QString& password, const QString& defaultDigest)
{
    // An empty password skips the policy only when the default digest can stand in for it.
    if (!password.isEmpty() || !IsPasswordDigest(defaultDigest)) CheckPasswordPolicy(m_policy, password);
    const QString digest = password.isEmpty() ? defaultDigest : PasswordDigest(password);
    if (!IsPasswordDigest(digest)) throw Failure("ids_pwdneeded");
    // Test and insert are one statement, so another copy of the program can't add an administrator
    // between them. A row "admin" with a lesser role is replaced.
    m_db.Execute("INSERT OR REPLACE INTO User(Name, Role, Password) "
                 "SELECT ?, 'A', ? WHERE NOT EXISTS (SELECT 1 FROM User WHERE Role = 'A');",
                 {QString(TUserEntry::kAdmin), digest});
}

void Accounts::Login(const QString& name, const QString& password)
{
    TUserEntry user{name.trimmed(), {}};
    QString digest;
    if (auto query = m_db.Query("SELECT Role, Password FROM User WHERE Name = ?;", {user.name}); query.Next()) {
        user.role = query.Text(0);
        digest = query.Text(1);
    }
    if (user.role.isEmpty()) throw Failure("ids_nousr");
    if (password.isEmpty() || PasswordDigest(password).compare(digest, Qt::CaseInsensitive) != 0)
        throw Failure("ids_badpwd");

    const QString id = IdOf(user.name);
    // Not through the queue: where the log can't be written, nobody gets in.
    InsertLogRow(m_db, {user.name, "ids_login", user.name});
    // Set only after the id and the log row, which can throw: a failed login changes none of these
    // members.
    m_user = user;
    m_userId = id;
    m_isLoggedIn = true;
    SetAuditWriter([this, user](const char* key, const QString& parameter, bool isFile) {
        m_queue.Add({user.name, key, parameter, isFile});
    });
}

bool Accounts::LogoutAtExit()
{
    // The exchange lets only the first call add the logout row; further calls just flush again.
    // Detached before, the writer can't add anything after that row.
    if (std::exchange(m_isLoggedIn, false)) {
        SetAuditWriter({});
        m_queue.Add({m_user.name, "ids_logout", m_user.name});
    }
    return m_queue.Flush();
}

QString Accounts::IdOf(const QString& name)
{
    const QString newId = QUuid::createUuid().toString(QUuid::Id128);
    // An id that exists already wins over the new one, even if another copy has just inserted it;
    // the query then gives both copies the same.
    m_db.Execute("INSERT OR IGNORE INTO UserId(Name, Id) VALUES(?, ?);", {name, newId});
    SqliteStatement query = m_db.Query("SELECT Id FROM UserId WHERE Name = ?;", {name});
    return query.Next() ? query.Text(0) : newId;
}

QString Accounts::RoleOf(const QString& name)
{
    SqliteStatement query = m_db.Query("SELECT Role FROM User WHERE Name = ?;", {name});
    return query.Next() ? query.Text(0) : QString();
}

// Another copy of the program may have changed it since the login.
TUserEntry Accounts::CurrentUser()
{
    m_user.role = m_isLoggedIn ? RoleOf(m_user.name) : QString();
    return m_user;
}

void Accounts::RequireAdministrator()
{
    RequireRight(CurrentUser().IsAdministrator());
}

std::vector<TUserEntry> Accounts::Users()
{
    std::vector<TUserEntry> users;
    // Rows without a name are left out, as no "Name = ?" could find them for a change.
    for (auto query = m_db.Query("SELECT Name, Role FROM User WHERE Name NOT NULL;"); query.Next();)
        users.push_back({query.Text(0), query.Text(1)});
    return users;
}

bool Accounts::MayEdit(const TUserEntry& user)
{
    // Whoever is logged in may edit their own entry. That is the only way to edit "admin", which
    // MayChangeRole refuses even to administrators.
    return (m_isLoggedIn && user.name == m_user.name) || MayChangeRole(user);
}

void Accounts::AddUser(const TUserEntry& user, const QString& password)
{
    RequireAdministrator();
    CheckPasswordPolicy(m_policy, password);
    const QString name = user.name.trimmed(); // as the login does
    // IGNORE turns a name that is already taken into 0 changed rows instead of an SQLite error.
    if (m_db.Execute("INSERT OR IGNORE INTO User(Name, Role, Password) VALUES(?, ?, ?);",
                     {name, user.role, PasswordDigest(password)}) == 0)
        throw Failure("ids_bdusr");
    LogUserChange("ids_newusr", name, user.role);
}

void Accounts::ChangeUser(const TUserEntry& user, const QString& role, const QString& password)
{
    // Those who aren't administrators get through only for their own entry and with the role
    // unchanged.
    RequireRight(MayEdit(user) && (role == user.role || MayChangeRole(user)));
    const QString digest = PasswordDigest(password);
    if (password.isEmpty()) {
        if (user.IsAdmin()) return;
        // One that wasn't changed here may have been elsewhere, since the dialog was opened.
        RequireUserFound(m_db.Execute("UPDATE User SET Role = IIF(?, ?, Role) WHERE Name = ?;",
                                      {qint64(role != user.role), role, user.name}));
        // The role is read again because an unchanged one wasn't written: the log is to name what
        // the database holds.
        LogUserChange("ids_modrole", user.name, RoleOf(user.name));
    } else if (role != user.role) {
        RequireUserFound(
            m_db.Execute("UPDATE User SET Password = ?, Role = ? WHERE Name = ?;", {digest, role, user.name}));
        LogUserChange("ids_modusrpwd", user.name, role);
    } else {
        RequireUserFound(m_db.Execute("UPDATE User SET Password = ? WHERE Name = ?;", {digest, user.name}));
        WriteAuditLog("ids_modpwd", user.name);
    }
}

void Accounts::DeleteUser(const TUserEntry& user)
{
    RequireRight(MayDelete(user));
    RequireUserFound(m_db.Execute("DELETE FROM User WHERE Name = ?;", {user.name}));
    WriteAuditLog("ids_delusr", user.name);
}
