#pragma once

#include "users/accounts.h"
#include "users/passwordfields.h"

#include <QDialog>

class Profile;
class ProgramPaths;

// Opens the database and asks for a login. Null: the user gave up, and the program ends. Throws a Failure when the
// database can't be used. machine: the settings for all users of the machine.
std::unique_ptr<Accounts> RunStartupLogin(const Edition& edition, const ProgramPaths& paths, Profile& profile,
                                          const Profile& machine);

// Once nothing writes rows any more. While the database refuses the last ones, asks whether to try again, if somebody
// is there to answer.
void FinishAuditLog(Accounts& accounts, bool mayAsk = true);

class CLoginDlg : public QDialog {
    Q_OBJECT
public:
    CLoginDlg(Accounts& accounts, Profile& profile);
    void accept() override;

private:
    Accounts& m_accounts;
    Profile& m_profile;
    QLineEdit* m_name;
    QLineEdit* m_password;
};

// Comes before the login while there is no administrator.
class CAdminPasswordDlg : public QDialog {
    Q_OBJECT
public:
    CAdminPasswordDlg(Accounts& accounts, QString defaultDigest);
    void accept() override;

private:
    Accounts& m_accounts;
    QString m_defaultDigest;
    NewPasswordFields m_fields;
};
