#pragma once

#include "users/accounts.h"
#include "users/passwordfields.h"

#include <QDialog>
#include <optional>

class CListCtrlCy;
class QComboBox;

// Makes a user, or changes the password and role of one. OK stores it.
class CUserDlg : public QDialog {
    Q_OBJECT
public:
    CUserDlg(QWidget* parent, Accounts& accounts, std::optional<TUserEntry> user); // none: a new one
    QString Name() const;
    void accept() override;

private:
    Accounts& m_accounts;
    std::optional<TUserEntry> m_user;
    QLineEdit* m_name;
    NewPasswordFields m_fields;
    QComboBox* m_role;
};

// The list of the users. Each change is stored at once; OK and Cancel only close it.
class CUsermanDlg : public QDialog {
    Q_OBJECT
public:
    CUsermanDlg(QWidget* parent, Accounts& accounts);

private:
    void FillList(const QString& selected = {});
    std::optional<TUserEntry> Selected() const;
    void OnItemChanged();
    void OnAdd();
    void OnEdit();
    void OnDelete();

    Accounts& m_accounts;
    std::vector<TUserEntry> m_users;
    CListCtrlCy* m_list;
    QPushButton* m_edit;
    QPushButton* m_delete;
};
