#include "users/userdlg.h"

#include "platform/glossan/glossan.h"
#include "widgets/dialogs.h"
#include "widgets/listctrlcy.h"
#include "widgets/messages.h"

#include <QBoxLayout>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QLabel>

using namespace Qt::StringLiterals;

CUserDlg::CUserDlg(QWidget* parent, Accounts& accounts, std::optional<TUserEntry> user)
    : QDialog(parent), m_accounts(accounts), m_user(std::move(user)), m_role(new QComboBox)
{
    setWindowTitle(u"User"_s);
    auto* form = new QFormLayout(this);
    m_name = AddUserNameField(*form, m_user ? m_user->name : QString());
    m_fields.AddTo(*form);
    form->addRow(u"&Role:"_s, m_role);
    auto* rights = new QLabel;
    form->addRow({}, rights);
    QDialogButtonBox* buttons = MakeOkCancel(this);
    form->addRow(buttons);
    glossan_dialog(this, "IDD_USER");
    connect(m_role, &QComboBox::currentIndexChanged, rights,
            [rights](int role) { rights->setText(glossan_string(kUserRoles[size_t(role)].rights)); });
    for (const UserRole& role : kUserRoles)
        m_role->addItem(glossan_string(role.text), QString(QLatin1Char(role.letter)));

    if (m_user) {
        m_name->setEnabled(false);
        m_role->setCurrentIndex(RoleIndex(m_user->role));
        m_role->setEnabled(accounts.MayChangeRole(*m_user));
        m_fields.SetFocus();
    } else {
        QPushButton* ok = buttons->button(QDialogButtonBox::Ok);
        ok->setEnabled(false);
        connect(m_name, &QLineEdit::textChanged, this, [this, ok] { ok->setEnabled(!Name().isEmpty()); });
    }
}

QString CUserDlg::Name() const
{
    return m_name->text().trimmed();
}

void CUserDlg::accept()
{
    Guarded([this] {
        const QString password = m_fields.Password(), role = m_role->currentData().toString();
        if (m_user)
            m_accounts.ChangeUser(*m_user, m_accounts.MayChangeRole(*m_user) ? role : m_user->role, password);
        else
            m_accounts.AddUser({Name(), role}, password);
        QDialog::accept();
    });
}

CUsermanDlg::CUsermanDlg(QWidget* parent, Accounts& accounts)
    : QDialog(parent), m_accounts(accounts),
      m_list(new CListCtrlCy({glossan_string("ids_usr"), glossan_string("ids_role")}))
{
    setWindowTitle(u"User Management"_s);
    m_list->headerItem()->setTextAlignment(1, Qt::AlignCenter);
    m_list->setMinimumSize(fontMetrics().averageCharWidth() * 56, fontMetrics().height() * 16);
    auto* layout = new QHBoxLayout(this);
    layout->addWidget(m_list, 1);
    auto* column = new QVBoxLayout;
    layout->addLayout(column);
    AddButton(*column, "ok", u"OK"_s, [this] { accept(); })->setDefault(true);
    AddButton(*column, "cancel", u"Cancel"_s, [this] { reject(); });
    column->addSpacing(fontMetrics().height());
    AddButton(*column, "add", u"&Add..."_s, [this] { OnAdd(); });
    m_edit = AddButton(*column, "edit", u"&Edit..."_s, [this] { OnEdit(); });
    m_delete = AddButton(*column, "delete", u"&Delete"_s, [this] { OnDelete(); });
    column->addStretch();
    glossan_dialog(this, "IDD_USERMAN");

    connect(m_list, &QTreeWidget::itemSelectionChanged, this, &CUsermanDlg::OnItemChanged);
    connect(m_list, &QTreeWidget::itemDoubleClicked, m_edit, &QPushButton::click, Qt::QueuedConnection);
    FillList();
}

void CUsermanDlg::FillList(const QString& selected)
{
    std::vector<TUserEntry> users = m_accounts.Users();
    m_list->clear();
    m_users = std::move(users);
    for (const TUserEntry& user : m_users) {
        auto* item = new QTreeWidgetItem(m_list, {user.name, RoleText(user.role)});
        item->setTextAlignment(1, Qt::AlignCenter);
        if (user.name == selected) m_list->setCurrentItem(item);
    }
    OnItemChanged();
}

std::optional<TUserEntry> CUsermanDlg::Selected() const
{
    const int row = m_list->CurrentRow();
    return row < 0 ? std::nullopt : std::optional(m_users[size_t(row)]);
}

void CUsermanDlg::OnItemChanged()
{
    Guarded([this] {
        const std::optional<TUserEntry> user = Selected();
        m_edit->setEnabled(user && m_accounts.MayEdit(*user));
        m_delete->setEnabled(user && m_accounts.MayDelete(*user));
    });
}

void CUsermanDlg::OnAdd()
{
    CUserDlg dialog(this, m_accounts, std::nullopt);
    if (dialog.exec() == Accepted) FillList(dialog.Name());
}

void CUsermanDlg::OnEdit()
{
    const std::optional<TUserEntry> user = Selected();
    if (user && CUserDlg(this, m_accounts, user).exec() == Accepted) FillList(user->name);
}

void CUsermanDlg::OnDelete()
{
    const std::optional<TUserEntry> user = Selected();
    if (!user || !AskYesNo(this, glossan_string("ids_deleteitem"))) return;
    m_accounts.DeleteUser(*user);
    FillList();
}
