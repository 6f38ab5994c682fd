/*
 * Builds a page of rarely used input and output settings: software trigger mixing, a serial port,
 * exposure lines and a low power time. What the camera lacks is greyed out, not left out, except
 * for the mixing box, which is always usable. The serial port works at once: changes go through
 * ConfigureUart to the profile and the camera, and the Send and Recv buttons use it directly. The
 * other fields only report Modified and wait for Apply.
 */
#include "camera/trigger/ioadvancedpage.h"

#include "camera/trigger/pagefields.h"
#include "camera/trigger/sequence.h"
#include "capture/live/livecamera.h"
#include "platform/glossan/glossan.h"
#include "platform/sarnix/iolines.h"
#include "widgets/dialogs.h"
#include "widgets/numedit.h"

#include <QCheckBox>
#include <QComboBox>
#include <QFormLayout>
#include <QGroupBox>

using namespace Qt::StringLiterals;

namespace {
constexpr BoolSetting kUartEnable{"Settings", "UartEnable"};
// Holds the index in the list of rates, not the rate: 0 is 9600 and 4 is 115200. A new rate needs
// a higher maximum here, and one put in the middle shifts what stored values mean.
constexpr IntSetting kUartBaudRate{"Settings", "UartBaudrate", 0, 0, 4};
constexpr IntSetting kUartLineMode{"Settings", "UartLinemode", 0, 0, 1};

// No value means that the camera has no such lines or that get_Io gave none; callers use this to
// tell whether a setting exists.
std::optional<int> ReadIo(const LiveCamera& camera, IoSetting setting)
{
    auto* lines = camera.Query<IIoLines>();
    return lines ? lines->get_Io(0, setting) : std::nullopt;
}

QComboBox* MakeList(const char* name, const QStringList& items, int current)
{
    QComboBox* list = MakeKeyList(name, {});
    list->addItems(items);
    list->setCurrentIndex(current);
    return list;
}
} // namespace

// One of the three features is enough. The low power time alone doesn't make the page appear.
bool CIoAdvancedPage::IsOffered(const LiveCamera& camera)
{
    return camera.Range(CameraOptionCode::TriggerMix) || ReadIo(camera, IoSetting::ExposureActiveMode) ||
           camera.Query<IUart>();
}

CIoAdvancedPage::CIoAdvancedPage(Profile& profile, LiveCamera& camera, std::function<void()> triggerMixChanged)
    : m_profile(profile), m_camera(camera), m_triggerMixChanged(std::move(triggerMixChanged)),
      m_mix(new QCheckBox(u"Always enable software trigger"_s))
{
    m_mix->setObjectName("mix");
    m_mix->setChecked(profile.Get(TriggerOptions::kTriggerMix));
    connect(m_mix, &QCheckBox::toggled, this, &CPreferencePage::Modified);
    auto* form = new QFormLayout(this);
    form->addRow(m_mix);
    form->addRow(MakeUartGroup());
    AddExposureRows(*form);
    AddLowPowerRow(*form);
    // Connected after the rows have been filled, so that putting in the first values can't mark
    // the page as modified.
    for (CNumEdit* field : {m_startLine, m_endLine, m_lowPowerTime}) {
        connect(field, &CNumEdit::TextEdited, this, &CPreferencePage::Modified);
        connect(field, &CNumEdit::Stepped, this, &CPreferencePage::Modified);
    }
    glossan_dialog(this, "IDD_IOADVANCED");
    // Brings the camera in line with the stored choice and sets the state of the transfer
    // controls, so it must come after MakeUartGroup has created them.
    Guarded([this] { ConfigureUart(); });
}

QWidget* CIoAdvancedPage::MakeUartGroup()
{
    const bool hasUart = m_camera.Query<IUart>();
    m_uart = new QCheckBox(u"Enable"_s);
    m_uart->setObjectName("uart");
    m_uart->setChecked(hasUart && m_profile.Get(kUartEnable));
    m_baudRate = MakeList("baudRate", {u"9600"_s, u"19200"_s, u"38400"_s, u"57600"_s, u"115200"_s},
                          hasUart ? m_profile.Get(kUartBaudRate) : 0);
    m_lineMode = MakeList("lineMode", {u"TX(GPIO_0)/RX(GPIO_1)"_s, u"TX(GPIO_1)/RX(GPIO_0)"_s},
                          hasUart ? m_profile.Get(kUartLineMode) : 0);
    const auto configure = [this] { Guarded([this] { ConfigureUart(); }); };
    // The stored values were put in before these connections, so building the group doesn't
    // configure the port several times over.
    connect(m_uart, &QCheckBox::toggled, this, configure);
    for (QComboBox* list : {m_baudRate, m_lineMode})
        connect(list, &QComboBox::currentIndexChanged, this, [this, configure] {
            // While the port is off, a new choice in a list isn't stored. It is picked up when the
            // box is ticked.
            if (m_uart->isChecked()) configure();
        });

    auto *sending = new QHBoxLayout, *receiving = new QHBoxLayout;
    sending->addWidget(m_tx = new QLineEdit);
    receiving->addWidget(m_rx = new QLineEdit);
    m_tx->setObjectName("tx");
    m_tx->setMaxLength(4);
    m_rx->setObjectName("rx");
    m_rx->setReadOnly(true);
    // These three are switched on and off together with the port.
    m_transfer = {m_tx, AddButton(*sending, "send", u"Send"_s, [this] { OnUartSend(); }),
                  AddButton(*receiving, "recv", u"Recv"_s, [this] { OnUartRecv(); })};

    auto* group = new QGroupBox(u"UART"_s);
    group->setEnabled(hasUart);
    auto* form = new QFormLayout(group);
    form->addRow(m_uart);
    form->addRow(u"Baud Rate:"_s, m_baudRate);
    form->addRow(u"Line Mode:"_s, m_lineMode);
    form->addRow(u"Tx:"_s, sending);
    form->addRow(u"Rx:"_s, receiving);
    return group;
}

// A camera without the mode shows entry 0 in a disabled list, and this also locks both line
// fields.
void CIoAdvancedPage::AddExposureRows(QFormLayout& form)
{
    const auto mode = ReadIo(m_camera, IoSetting::ExposureActiveMode);
    m_exposureMode = MakeKeyList("exposureMode", {"ids_expactive0", "ids_expactive1"});
    m_exposureMode->setCurrentIndex(mode.value_or(0));
    m_exposureMode->setEnabled(mode.has_value());
    form.addRow(u"Exposure Active Mode:"_s, m_exposureMode);

    const std::vector<QSize>& sizes = m_camera.Model().resolutions;
    const int height = sizes.empty() ? 0 : sizes.front().height();
    const auto add = [&](const QString& label, const char* name, IoSetting setting) {
        // The height of the first resolution sets both the largest line and the number of digits:
        // 2160 allows four. With no resolutions the field takes just 0.
        CNumEdit* field = MakeWholeField(name, 0, height, int(QString::number(height).size()));
        field->SetText(QString::number(ReadIo(m_camera, setting).value_or(0)));
        form.addRow(label, field);
        return field;
    };
    m_startLine = add(u"Exposure Start Line:"_s, "startLine", IoSetting::ExposureStartLine);
    m_endLine = add(u"Exposure End Line:"_s, "endLine", IoSetting::ExposureEndLine);
    // Needs both fields, so it can't run before they are made, nor can the connection below.
    EnableExposureLineEdits();
    connect(m_exposureMode, &QComboBox::currentIndexChanged, this, [this] {
        EnableExposureLineEdits();
        emit Modified();
    });
}

void CIoAdvancedPage::AddLowPowerRow(QFormLayout& form)
{
    const auto range = m_camera.Range(CameraOptionCode::LowPowerTime);
    // Without the option the range shrinks to 0 to 0, and the field is disabled and stays empty.
    m_lowPowerTime = MakeWholeField("lowPowerTime", range ? int(range->min) : 0, range ? int(range->max) : 0, 10);
    m_lowPowerTime->setEnabled(range.has_value());
    if (range) m_lowPowerTime->SetText(QString::number(m_camera.Get(CameraOptionCode::LowPowerTime)));
    form.addRow(u"%1(%2):"_s.arg(glossan_string("ids_lowpc"), glossan_string("ids_us")), m_lowPowerTime);
}

// The lines can be edited only in the first of the two modes.
void CIoAdvancedPage::EnableExposureLineEdits()
{
    for (CNumEdit* field : {m_startLine, m_endLine})
        field->setEnabled(m_exposureMode->isEnabled() && m_exposureMode->currentIndex() == 0);
}

// The lists count only while the UART is on.
void CIoAdvancedPage::ConfigureUart()
{
    auto* uart = m_camera.Query<IUart>();
    if (!uart) return;
    const bool enabled = m_uart->isChecked();
    m_profile.Set(kUartEnable, enabled);
    if (enabled) {
        m_profile.Set(kUartBaudRate, m_baudRate->currentIndex());
        m_profile.Set(kUartLineMode, m_lineMode->currentIndex());
    }
    for (QWidget* control : std::as_const(m_transfer))
        control->setEnabled(enabled);
    // Passes on the stored values and not the lists, so switching the port off goes with the last
    // settings that were in use.
    uart->Configure({enabled, m_profile.Get(kUartBaudRate), m_profile.Get(kUartLineMode)});
}

void CIoAdvancedPage::OnUartSend()
{
    const QString text = m_tx->text().trimmed();
    bool isNumber = true;
    // The text is read as hexadecimal, and an empty field sends a zero byte.
    const unsigned value = text.isEmpty() ? 0 : text.toUInt(&isNumber, 16);
    if (!isNumber) {
        m_tx->setFocus();
        throw Failure("ids_inputv");
    }
    // Sends one byte, the lowest: 1A2 goes out as A2.
    if (auto* uart = m_camera.Query<IUart>()) uart->write_UART(QByteArray(1, char(value & 0xFF)));
}

// One or two bytes as a little-endian number; eight zeros when nothing has come.
void CIoAdvancedPage::OnUartRecv()
{
    auto* uart = m_camera.Query<IUart>();
    if (!uart) return;
    QByteArray bytes = uart->read_UART(2);
    // The byte that came first is the lowest and has to stand last in the text: 34 followed by 12
    // is shown as 1234.
    std::ranges::reverse(bytes);
    m_rx->setText(bytes.isEmpty() ? u"00000000"_s : QString::fromLatin1(bytes.toHex()));
}

void CIoAdvancedPage::Apply()
{
    if (auto* lines = m_camera.Query<IIoLines>(); lines && m_exposureMode->isEnabled()) {
        // Both line fields are enabled and disabled together, so one check covers the two. In the
        // other mode the camera keeps its lines.
        if (m_startLine->isEnabled()) {
            lines->put_Io(0, IoSetting::ExposureStartLine, m_startLine->GetInt());
            lines->put_Io(0, IoSetting::ExposureEndLine, m_endLine->GetInt());
        }
        lines->put_Io(0, IoSetting::ExposureActiveMode, m_exposureMode->currentIndex());
    }
    // Stored and reported only on a real change, so applying the page twice calls the function
    // once. The new value is in the profile before the call, ready to be read there.
    if (m_mix->isChecked() != m_profile.Get(TriggerOptions::kTriggerMix)) {
        m_profile.Set(TriggerOptions::kTriggerMix, m_mix->isChecked());
        if (m_triggerMixChanged) m_triggerMixChanged();
    }
    // Asks for the range again, as the camera may have changed since the page was built.
    if (m_camera.Range(CameraOptionCode::LowPowerTime))
        m_camera.Put(CameraOptionCode::LowPowerTime, m_lowPowerTime->GetInt());
}
