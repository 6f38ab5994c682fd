#include "database/odbcsource.h"

#include "database/password.h"
#include "platform/glossan/glossan.h"
#include "widgets/dialogs.h"

#include <QCheckBox>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QLabel>

using namespace Qt::StringLiterals;

COdbcSourceImpl::COdbcSourceImpl(const DbProfile& profile, Purpose purpose, QWidget* parent)
    : QWidget(parent), m_profile(profile), m_driver(new QComboBox),
      m_autoConnect(new QCheckBox(u"Connect automatically when the Application startup"_s))
{
    auto* form = new QFormLayout(this);
    form->setContentsMargins({});
    m_driver->setObjectName("driver");
    form->addRow(u"ODBC Driver:"_s, m_driver);
    connect(m_driver, &QComboBox::currentIndexChanged, this, &COdbcSourceImpl::Changed);

    const auto addEdit = [&](const char* name, const QString& label) {
        auto* edit = new QLineEdit;
        edit->setObjectName(name);
        form->addRow(label, edit);
        connect(edit, &QLineEdit::textChanged, this, &COdbcSourceImpl::Changed);
        return edit;
    };
    m_server = addEdit("server", u"Server:"_s);
    m_user = addEdit("user", u"User:"_s);
    m_password = addEdit("password", u"Password:"_s);
    m_password->setEchoMode(QLineEdit::Password);
    m_database = addEdit("database", u"Database:"_s);
    if (purpose == Purpose::Create)
        form->addRow(QString(), new QLabel(u"Alphabets (A~Z, a~z) or digits (0~9); cannot begin width digits."_s));
    m_autoConnect->setObjectName("autoConnect");
    form->addRow(m_autoConnect);
    LoadSettings();
}

void COdbcSourceImpl::LoadSettings()
{
    const DbSettings settings = LoadDbSettings(m_profile);
    Guarded([this] { m_driver->addItems(EnumOdbcDrivers()); });
    m_driver->setCurrentIndex(std::max(m_driver->findText(settings.driver, Qt::MatchFixedString), 0));
    m_server->setText(settings.server);
    m_user->setText(settings.user);
    m_database->setText(settings.database.isEmpty() ? u"DIMAGE"_s : settings.database);
    m_autoConnect->setChecked(m_profile.common.Get(m_profile.Own(kDbAutoConnect)));
    LoadDbPassword(m_profile, this, [this](const std::optional<QString>& password) {
        if (m_password->isModified()) return;
        if (password)
            m_password->setText(*password);
        else
            m_password->setFocus();
    });
}

bool COdbcSourceImpl::Validate() const
{
    return m_driver->currentIndex() >= 0 && !m_server->text().trimmed().isEmpty() &&
           IsValidDbIdentifier(m_database->text().trimmed());
}

DbSettings COdbcSourceImpl::ReadControls()
{
    m_profile.common.Set(m_profile.Own(kDbAutoConnect), m_autoConnect->isChecked());
    return {m_driver->currentText(), m_server->text().trimmed(), m_user->text().trimmed(), m_password->text(),
            m_database->text().trimmed()};
}

CDbConnectDlg::CDbConnectDlg(QWidget* parent, const DbProfile& profile)
    : QDialog(parent), m_source(new COdbcSourceImpl(profile, COdbcSourceImpl::Purpose::Connect, this))
{
    setWindowTitle(u"Connect to database"_s);
    auto* layout = new QVBoxLayout(this);
    layout->addWidget(m_source);
    QDialogButtonBox* buttons = MakeOkCancel(this);
    layout->addWidget(buttons);
    const auto enableConfirm = [this, buttons] {
        buttons->button(QDialogButtonBox::Ok)->setEnabled(m_source->Validate());
    };
    connect(m_source, &COdbcSourceImpl::Changed, this, enableConfirm);
    enableConfirm();
    glossan_dialog(this, "IDD_DBSTEP1");
}
