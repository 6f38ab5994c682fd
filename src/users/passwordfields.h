#pragma once

#include <QString>

class QFormLayout;
class QLineEdit;

QLineEdit* AddUserNameField(QFormLayout& form, const QString& name);
QLineEdit* AddPasswordField(QFormLayout& form);

// A new password, typed twice.
class NewPasswordFields {
public:
    void AddTo(QFormLayout& form);
    void SetFocus();
    QString Password() const; // throws a Failure when the two differ

private:
    QLineEdit* m_password = nullptr;
    QLineEdit* m_confirmation = nullptr;
};
