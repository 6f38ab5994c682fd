#include "camera/vendordlgs.h"

#include "platform/glossan/glossan.h"
#include "platform/sarnix/service.h"
#include "widgets/dialogs.h"

#include <QCheckBox>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QLabel>

using namespace Qt::StringLiterals;

namespace {

[[noreturn]] void Refuse(QLineEdit& edit, const Failure& failure)
{
    edit.setFocus();
    edit.selectAll();
    throw failure;
}

uint32_t HexOf(QLineEdit& edit) // empty: 0
{
    const QString text = edit.text().trimmed();
    bool isNumber = true;
    const qlonglong number = text.isEmpty() ? 0 : text.toLongLong(&isNumber, 16);
    if (!isNumber) Refuse(edit, Failure("ids_inputv"));
    return uint32_t(number);
}

// Up to the first that is no number.
std::vector<uint32_t> WordsOf(const QString& text)
{
    std::vector<uint32_t> words;
    for (const QString& item : text.simplified().split(u' ')) {
        bool isNumber = false;
        const qlonglong word = item.toLongLong(&isNumber, 16);
        if (!isNumber) break;
        words.push_back(uint32_t(word));
    }
    return words;
}

// Two characters for each byte. One that is missing or no digit counts as 0; those that don't fit are left out.
QByteArray BytesOf(const QString& text, qsizetype length)
{
    QByteArray bytes(length, 0);
    for (qsizetype i = 0; i < std::min(text.size(), 2 * length); ++i)
        bytes[i / 2] = char(bytes[i / 2] | text.mid(i, 1).toInt(nullptr, 16) << (i % 2 ? 0 : 4));
    return bytes;
}

} // namespace

std::optional<VendorBus> VendorBusOf(const LiveCamera& camera)
{
    if (!camera.Query<IVendorRequests>()) return std::nullopt;
    if (camera.Model().Has(CameraFlag::GigE)) return VendorBus::GigE;
    return camera.Model().Has(CameraFlag::GenICam) ? VendorBus::GenICam : VendorBus::Usb;
}

CVendorDlg::CVendorDlg(QWidget* parent, LiveCamera& camera, VendorBus bus, const QString& title)
    : QDialog(parent), m_form(new QFormLayout(this)), m_camera(camera), m_bus(bus)
{
    setWindowTitle(title);
    setMinimumWidth(fontMetrics().averageCharWidth() * 56);
}

QLineEdit* CVendorDlg::AddField(const QString& name)
{
    auto* edit = new QLineEdit;
    edit->setObjectName(name);
    m_form->addRow(glossan_dlgtext("IDD_VENDOR", name) + u"(Hex):"_s, edit);
    return edit;
}

void CVendorDlg::AddResultAndButtons()
{
    m_form->addRow(m_result = new QLabel(u"RESULT:"_s));
    m_result->setObjectName(u"result"_s);
    QDialogButtonBox* buttons = MakeOkCancel(this);
    buttons->button(QDialogButtonBox::Ok)->setText(u"Send"_s);
    m_form->addRow(buttons);
    glossan_dialog(this, "IDD_VENDOR");
}

void CVendorDlg::ShowResult(uint32_t code)
{
    const QString text = code == 0 ? u"OK"_s : code == kVendorFail ? u"FAIL"_s : QString::asprintf("0x%08x", code);
    m_result->setText(u"HRESULT: "_s + text);
}

void CVendorDlg::accept()
{
    const std::optional<VendorBus> bus = VendorBusOf(m_camera);
    if (bus == m_bus || (bus && m_bus == VendorBus::Usb)) Guarded([this] { Send(*m_camera.Query<IVendorRequests>()); });
}

CGigeVendorDlg::CGigeVendorDlg(QWidget* parent, LiveCamera& camera)
    : CVendorDlg(parent, camera, VendorBus::GigE, u"Vendor"_s), m_register(AddField(u"Register"_s)),
      m_buffer(AddField(u"Buffer"_s))
{
    AddResultAndButtons();
}

void CGigeVendorDlg::Send(IVendorRequests& device)
{
    const uint32_t address = HexOf(*m_register);
    if (const auto words = WordsOf(m_buffer->text()); !words.empty()) ShowResult(device.PutVendorData(address, words));
}

CGenicamVendorDlg::CGenicamVendorDlg(QWidget* parent, LiveCamera& camera)
    : CVendorDlg(parent, camera, VendorBus::GenICam, u"GeniCam Vendor"_s), m_buffer(AddField(u"Buffer"_s))
{
    AddResultAndButtons();
}

void CGenicamVendorDlg::Send(IVendorRequests& device)
{
    if (const auto words = WordsOf(m_buffer->text()); !words.empty()) ShowResult(device.PutVendorData(0, words));
}

CUsbVendorDlg::CUsbVendorDlg(QWidget* parent, LiveCamera& camera)
    : CVendorDlg(parent, camera, VendorBus::Usb, u"USB Vendor"_s), m_direction(new QComboBox),
      m_obscure(new QCheckBox(u"Obscure"_s))
{
    m_direction->addItems({u"OUT"_s, u"IN"_s});
    m_form->addRow(u"Direction:"_s, m_direction);
    m_request = AddField(u"Request"_s);
    m_value = AddField(u"Value"_s);
    m_index = AddField(u"Index"_s);
    m_length = AddField(u"Length"_s);
    m_buffer = AddField(u"Buffer"_s);
    m_buffer->setMaxLength(2 * 0xFFFF);
    m_form->addRow(m_obscure);
    AddResultAndButtons();
}

void CUsbVendorDlg::Send(IVendorRequests& device)
{
    const UsbVendorRequest request{.obscure = m_obscure->isChecked(),
                                   .in = m_direction->currentIndex() == 1,
                                   .request = uint8_t(HexOf(*m_request)),
                                   .value = uint16_t(HexOf(*m_value)),
                                   .index = uint16_t(HexOf(*m_index))};
    const uint32_t length = HexOf(*m_length);
    if (length > 0xFFFF) Refuse(*m_length, Failure("ids_outofrange", {u"0"_s, u"ffff"_s})); // of a control transfer
    QByteArray data = BytesOf(request.in ? QString() : m_buffer->text(), length);
    const uint32_t code = device.VendorRequest(request, data);
    if (request.in) {
        data.truncate(code == 0 ? length : 0);
        m_buffer->setText(QLatin1String(data.toHex()));
        if (code == 0) m_length->setText(QString::number(data.size(), 16));
    }
    ShowResult(code);
}
