/*
 * Runs the logins at the program's start and settles the log at its end. RunStartupLogin opens the
 * accounts, has an administrator created when the database has none, then asks for a login and
 * hands over the accounts; a refusal on the way gives null. Both dialogs do their work in accept()
 * under Guarded, so a failure there leaves them open for another try. The last user's name in the
 * profile links the runs: it marks the database as used before and fills in the name field.
 */
#include "users/login.h"

#include "base/profile.h"
#include "platform/glossan/glossan.h"
#include "users/userdb.h"
#include "widgets/dialogs.h"
#include "widgets/messages.h"

#include <QDialogButtonBox>
#include <QFormLayout>
#include <QLabel>

using namespace Qt::StringLiterals;

namespace {
constexpr TextSetting kLastUser{"Account", "User"};

// Machine-wide.
constexpr TextSetting kAccountFolder{"SYSTEM", "AccountFolder"};
constexpr TextSetting kAdminDigest{"SYSTEM", "AdminDigest", "b6e0d9c4f18e7b3d05c6e2a9d4b7f081"};

// The user has logged in here before, but the database has no administrator now: asks whether to begin with a new one.
bool MayStartAnew(const QString& path)
{
    const QString question = glossan_string("ids_accbroken", {path}) + "\n\n"_L1 + glossan_string("ids_accanew");
    return AskYesNo(nullptr, question, DefaultAnswer::No);
}
} // namespace

std::unique_ptr<Accounts> RunStartupLogin(const Edition& edition, const ProgramPaths& paths, Profile& profile,
                                          const Profile& machine)
{
    const SqliteFile file{UserDbPath(paths, edition.branding.app, machine.Get(kAccountFolder))};
    auto accounts = std::make_unique<Accounts>(file, edition.passwords);
    // Must come before the login, which needs an account to match. On a first start no last user
    // is stored, so the question is skipped and the administrator's dialog comes up at once.
    if (!accounts->HasAdministrator()) {
        const bool wasUsed = !profile.Get(kLastUser).isEmpty();
        if (wasUsed && !MayStartAnew(file.path)) return nullptr;
        if (CAdminPasswordDlg(*accounts, machine.Get(kAdminDigest)).exec() != QDialog::Accepted) return nullptr;
    }
    if (CLoginDlg(*accounts, profile).exec() != QDialog::Accepted) return nullptr;
    return accounts;
}

void FinishAuditLog(Accounts& accounts, bool mayAsk)
{
    // LogoutAtExit stands first, so it is tried once even when nobody may be asked, and again
    // after each Yes.
    while (!accounts.LogoutAtExit() && mayAsk &&
           AskYesNo(nullptr, glossan_string("ids_logretry", {accounts.Db().File().path}))) {
    }
}

CLoginDlg::CLoginDlg(Accounts& accounts, Profile& profile) : m_accounts(accounts), m_profile(profile)
{
    // With a single account the remembered name is passed over and the administrator's is offered,
    // as after a new start.
    const QString last = accounts.Users().size() > 1 ? profile.Get(kLastUser) : QString();
    setWindowTitle(u"Login"_s);
    auto* form = new QFormLayout(this);
    m_name = AddUserNameField(*form, last.isEmpty() ? TUserEntry::kAdmin : last);
    m_password = AddPasswordField(*form);
    QDialogButtonBox* buttons = MakeOkCancel(this);
    form->addRow(buttons);
    glossan_dialog(this, "IDD_LOGIN");

    // A name of blanks doesn't count, but a password of blanks does, as it isn't trimmed. The call
    // below sets the first state, since the name was filled in before the signals were connected.
    const auto enableOk = [this, ok = buttons->button(QDialogButtonBox::Ok)] {
        ok->setEnabled(!m_name->text().trimmed().isEmpty() && !m_password->text().isEmpty());
    };
    connect(m_name, &QLineEdit::textChanged, this, enableOk);
    connect(m_password, &QLineEdit::textChanged, this, enableOk);
    enableOk();
    m_password->setFocus();
}

void CLoginDlg::accept()
{
    // The typed password is selected, so that the next try replaces it. The name is stored only
    // after a success, and as the account has it, not as it was typed.
    if (!Guarded([this] { m_accounts.Login(m_name->text(), m_password->text()); })) {
        m_password->setFocus();
        return m_password->selectAll();
    }
    m_profile.Set(kLastUser, m_accounts.User().name);
    QDialog::accept();
}

CAdminPasswordDlg::CAdminPasswordDlg(Accounts& accounts, QString defaultDigest)
    : m_accounts(accounts), m_defaultDigest(std::move(defaultDigest))
{
    setWindowTitle(u"First Administrator"_s);
    auto* form = new QFormLayout(this);
    form->addRow(new QLabel(glossan_string("ids_firstadmin")));
    AddUserNameField(*form, TUserEntry::kAdmin)->setReadOnly(true);
    m_fields.AddTo(*form);
    form->addRow(MakeOkCancel(this));
    glossan_dialog(this, "IDD_ADMINPASSWORD");
    m_fields.SetFocus();
}

void CAdminPasswordDlg::accept()
{
    // The return leaves only the lambda, so after a No the dialog stays open. Two empty fields
    // count as equal and thus reach the question. QDialog::accept comes last, as a failure to
    // create the account must not close the dialog.
    Guarded([this] {
        const QString password = m_fields.Password();
        if (password.isEmpty() && !AskYesNo(this, glossan_string("ids_presetpwd"), DefaultAnswer::No)) return;
        m_accounts.CreateAdministrator(password, m_defaultDigest);
        QDialog::accept();
    });
}
