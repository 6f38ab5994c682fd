/*
 * Two dialogs that take addresses and check them on accepting. Each accept() does its work inside
 * Guarded; bad input goes to Refuse, which throws, so that QDialog::accept() isn't reached.
 * MakeIpEdit and IpOf convert between a 32-bit address and its dotted text, the highest byte
 * first.
 */
#include "camera/addressdlgs.h"

#include "platform/glossan/glossan.h"
#include "widgets/dialogs.h"

#include <QDialogButtonBox>
#include <QFormLayout>
#include <QRadioButton>
#include <QRegularExpressionValidator>

using namespace Qt::StringLiterals;

namespace {

// Selects the text so that typing replaces it, then throws. Code after a call may rely on the
// field having passed its check.
[[noreturn]] void Refuse(QLineEdit& edit)
{
    edit.setFocus();
    edit.selectAll();
    throw Failure("ids_inputv");
}

QLineEdit* MakeIpEdit(const char* objectName, uint32_t address)
{
    // The alternatives cover 250 to 255, 200 to 249 and 0 to 199, so 256 can't be entered.
    // Unfinished text such as "192.168" can still stand in the field, which is why accept() checks
    // again.
    static const QRegularExpression octets(uR"(((25[0-5]|2[0-4]\d|1?\d?\d)\.){3}(25[0-5]|2[0-4]\d|1?\d?\d))"_s);
    auto* edit = new QLineEdit;
    edit->setObjectName(QLatin1String(objectName));
    edit->setValidator(new QRegularExpressionValidator(octets, edit));
    // 0xC0A80001 is shown as 192.168.0.1. An address of 0 leaves the field empty.
    if (address)
        edit->setText(
            u"%1.%2.%3.%4"_s.arg(address >> 24).arg(address >> 16 & 255).arg(address >> 8 & 255).arg(address & 255));
    return edit;
}

uint32_t IpOf(const QLineEdit& edit) // octets that are missing are 0
{
    const QStringList octets = edit.text().split(u'.');
    uint32_t address = 0;
    for (int i = 0; i < 4; ++i)
        address = address << 8 | octets.value(i).toUInt();
    return address;
}

} // namespace

CAddressDlg::CAddressDlg(QWidget* parent) : QDialog(parent), m_edit(new QLineEdit(u"0x0"_s))
{
    setWindowTitle(u"Address"_s);
    auto* form = new QFormLayout(this);
    form->addRow(u"Address:"_s, m_edit);
    form->addRow(MakeOkCancel(this));
    glossan_dialog(this, "IDD_ADDRESS");
}

void CAddressDlg::accept()
{
    Guarded([this] {
        const QString text = m_edit->text().trimmed();
        bool isNumber = false;
        // "0x10" is read as 16 and "10" as 10. Numbers beyond 32 bits fail as other text does.
        m_address = text.toUInt(&isNumber, text.startsWith("0x"_L1, Qt::CaseInsensitive) ? 16 : 10);
        if (!isNumber) Refuse(*m_edit);
        QDialog::accept();
    });
}

CGigenetDlg::CGigenetDlg(QWidget* parent, const GigeIpRecord& record)
    : QDialog(parent), m_record(record), m_manual(new QRadioButton(u"Manual"_s)),
      m_address(MakeIpEdit("address", record.address)), m_mask(MakeIpEdit("mask", record.mask))
{
    setWindowTitle(u"IP Address"_s);
    auto* automatic = new QRadioButton(u"LLA"_s);
    m_manual->setObjectName(u"manual"_s);
    auto* form = new QFormLayout(this);
    form->addRow(automatic);
    form->addRow(m_manual);
    form->addRow(u"IP Address:"_s, m_address);
    form->addRow(u"Subnet Mask:"_s, m_mask);
    form->addRow(MakeOkCancel(this));
    (record.manual ? m_manual : automatic)->setChecked(true);
    glossan_dialog(this, "IDD_GIGENET");
}

// With a mask of 0, the camera couldn't be reached to mend it.
void CGigenetDlg::accept()
{
    Guarded([this] {
        const bool manual = m_manual->isChecked(), isComplete = m_address->hasAcceptableInput();
        if (manual && !isComplete) Refuse(*m_address);
        if (manual && !IpOf(*m_mask)) Refuse(*m_mask);
        // Without the manual setting, a complete address is still recorded, but an unfinished one
        // and the mask become 0.
        m_record = {manual, isComplete ? IpOf(*m_address) : 0, manual ? IpOf(*m_mask) : 0};
        QDialog::accept();
    });
}
