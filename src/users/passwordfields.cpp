/*
 * Makes the input fields for names and passwords that several dialogs share. All come from
 * AddAccountField, so they have the same width and an object name. NewPasswordFields only points
 * to its two fields, which are null until AddTo has run, so that call must come first.
 */
#include "users/passwordfields.h"

#include "base/failure.h"

#include <QFormLayout>
#include <QLineEdit>

using namespace Qt::StringLiterals;

static QLineEdit* AddAccountField(QFormLayout& form, const QString& label, const char* name, QLineEdit::EchoMode echo)
{
    auto* edit = new QLineEdit;
    edit->setObjectName(QLatin1String(name));
    edit->setEchoMode(echo);
    edit->setMinimumWidth(edit->fontMetrics().averageCharWidth() * 40);
    // The edit is made without a parent; the form's widget becomes its owner.
    form.addRow(label, edit);
    return edit;
}

QLineEdit* AddUserNameField(QFormLayout& form, const QString& name)
{
    QLineEdit* edit = AddAccountField(form, u"&User:"_s, "name", QLineEdit::Normal);
    edit->setText(name);
    return edit;
}

QLineEdit* AddPasswordField(QFormLayout& form)
{
    return AddAccountField(form, u"&Password:"_s, "password", QLineEdit::Password);
}

void NewPasswordFields::AddTo(QFormLayout& form)
{
    m_password = AddPasswordField(form);
    m_confirmation = AddAccountField(form, u"Con&firm Password:"_s, "confirmation", QLineEdit::Password);
}

void NewPasswordFields::SetFocus()
{
    m_password->setFocus();
}

QString NewPasswordFields::Password() const
{
    // Compared exactly, with case and blanks. Two empty fields are equal and give an empty
    // password, which the caller has to deal with.
    if (m_password->text() != m_confirmation->text()) throw Failure("ids_mtpwd");
    return m_password->text();
}
