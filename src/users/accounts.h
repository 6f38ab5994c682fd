#pragma once

#include "base/edition.h"
#include "base/jobs.h"
#include "users/logqueue.h"

#include <array>

struct TUserEntry {
    QString name;
    QString role; // one letter

    bool IsAdministrator() const { return role == u'A'; }
    bool IsAdmin() const { return name == kAdmin; } // can't be deleted, keeps its role, and is edited by nobody else
    static constexpr QLatin1String kAdmin{"admin"};
};

struct UserRole {
    char letter;
    const char* text;
    const char* rights; // what it may do
};
inline constexpr std::array<UserRole, 3> kUserRoles{{{'A', "ids_admin", "ids_adminrights"},
                                                     {'S', "ids_supvi", "ids_supvirights"},
                                                     {'O', "ids_opera", "ids_operarights"}}};
int RoleIndex(const QString& role); // an unknown one is shown as the first, without having its rights
QString RoleText(const QString& role);

// The users, and the one who is logged in. What a role may do is decided here; a refusal throws a Failure, as does a
// database that fails. What was changed goes into the log. Belongs to the window's thread.
class Accounts : public QObject {
    Q_OBJECT
public:
    Accounts(const SqliteFile& file, const PasswordPolicy& policy);
    ~Accounts() override;

    // For a database without administrator. Without a password, "admin" gets the default digest.
    bool HasAdministrator();
    void CreateAdministrator(const QString& password, const QString& defaultDigest);

    void Login(const QString& name, const QString& password); // from then on, WriteAuditLog writes
    // Logs out once all pending rows of the log are written. False: they couldn't be written yet, and another call
    // tries again.
    bool LogoutAtExit();
    const TUserEntry& User() const { return m_user; }  // with the role that was last asked for
    const QString& UserId() const { return m_userId; } // no other user gets it, not even a later one of the same name
    TUserEntry CurrentUser();                          // read anew from the database; none once the user was deleted
    void RequireAdministrator();

    std::vector<TUserEntry> Users();
    bool MayEdit(const TUserEntry& user);
    bool MayChangeRole(const TUserEntry& user) { return CurrentUser().IsAdministrator() && !user.IsAdmin(); }
    bool MayDelete(const TUserEntry& user) { return MayChangeRole(user); }
    void AddUser(const TUserEntry& user, const QString& password);
    void ChangeUser(const TUserEntry& user, const QString& role, const QString& password); // empty: unchanged
    void DeleteUser(const TUserEntry& user);

    SqliteConnection& Db() { return m_db; }
    LogQueue& Queue() { return m_queue; }

signals:
    void Restored(); // users and log were replaced by a backup

private:
    QString RoleOf(const QString& name);
    QString IdOf(const QString& name);

    SqliteConnection m_db;
    LogQueue m_queue;
    PasswordPolicy m_policy;
    TUserEntry m_user;
    QString m_userId;
    bool m_isLoggedIn = false;
};

// The job of work(file, progress), which copies the database to or from a file that the user has chosen, with all that
// was logged before. That file's drive may not answer: then a Cancel leaves the work to itself.
template <class Work> auto WithWholeLog(Accounts& accounts, Work work)
{
    auto copy = Leavable([file = accounts.Db().File(), work = std::move(work)](Progress& progress) {
        work(file, progress);
        return true;
    });
    return [&queue = accounts.Queue(), copy = std::move(copy)](Progress& progress) {
        queue.Flush();
        return copy(progress);
    };
}
