#include "capture/sourcedlg.h"

#include "base/profile.h"
#include "platform/glossan/glossan.h"
#include "platform/trelm/streamaddress.h"
#include "widgets/dialogs.h"

#include <QComboBox>
#include <QDialogButtonBox>
#include <QFormLayout>

using namespace Qt::StringLiterals;

namespace {
constexpr TextSetting kLastAddresses{"Broadcast", "Addresses"}; // a line for each, the newest first
constexpr int kMaxAddresses = 10;
} // namespace

COpenBroadcastDlg::COpenBroadcastDlg(Profile& profile, QWidget* parent)
    : QDialog(parent), m_profile(profile), m_address(new QComboBox), m_name(new QLineEdit), m_password(new QLineEdit)
{
    setWindowTitle(u"Open Broadcast"_s);
    m_address->setObjectName(u"address"_s);
    m_name->setObjectName(u"name"_s);
    m_password->setObjectName(u"password"_s);
    m_address->setEditable(true);
    m_address->setCompleter(nullptr); // it would turn an address into a longer one of the history
    m_address->addItems(profile.Get(kLastAddresses).split(u'\n', Qt::SkipEmptyParts));
    m_address->setMinimumWidth(fontMetrics().averageCharWidth() * 60);
    m_address->lineEdit()->setPlaceholderText(u"rtsp://192.168.1.20/live"_s);
    m_name->setPlaceholderText(u"If the camera asks for it"_s);
    m_password->setEchoMode(QLineEdit::Password);

    auto* form = new QFormLayout(this);
    form->addRow(u"&Address:"_s, m_address);
    form->addRow(u"&Name:"_s, m_name);
    form->addRow(u"&Password:"_s, m_password);
    QDialogButtonBox* buttons = MakeOkCancel(this);
    form->addRow(buttons);
    const auto check = [this, open = buttons->button(QDialogButtonBox::Ok)] { open->setEnabled(!Address().isEmpty()); };
    connect(m_address, &QComboBox::editTextChanged, this, check);
    check();
    glossan_dialog(this, "IDD_OPENBROADCAST");
}

QUrl COpenBroadcastDlg::Address() const
{
    QUrl address = StreamAddress(m_address->currentText());
    if (!address.isEmpty() && !m_name->text().isEmpty()) {
        address.setUserName(m_name->text(), QUrl::DecodedMode);
        address.setPassword(m_password->text(), QUrl::DecodedMode);
    }
    return address;
}

void COpenBroadcastDlg::accept()
{
    const QString address = PublicAddress(Address());
    QStringList addresses = m_profile.Get(kLastAddresses).split(u'\n', Qt::SkipEmptyParts);
    addresses.removeAll(address);
    addresses.prepend(address);
    m_profile.Set(kLastAddresses, addresses.mid(0, kMaxAddresses).join(u'\n'));
    QDialog::accept();
}
