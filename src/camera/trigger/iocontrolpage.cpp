#include "camera/trigger/iocontrolpage.h"

#include "camera/trigger/pagefields.h"
#include "capture/live/livecamera.h"
#include "platform/glossan/glossan.h"
#include "widgets/dialogs.h"
#include "widgets/numedit.h"

#include <QComboBox>
#include <QFormLayout>
#include <QLabel>

using namespace Qt::StringLiterals;
using enum IoSetting;

namespace {
constexpr int kCanInput = 1, kCanOutput = 2;
constexpr int kStrobeMode = 2, kUserMode = 3, kTimerMode = 5;
constexpr int kMaxDebouncer = 20'000, kMaxTime = 5'000'000, kMaxCounter = 1023;
const QString kUnchanged = u"\u2013"_s; // an empty field writes nothing

// In the order in which they are written.
constexpr IoSetting kOfLine[] = {Direction,  Activation,     DebouncerTime, TriggerDelay,    Inverter,
                                 OutputMode, StrobeDuration, StrobeDelay,   StrobeDelayMode, UserValue};
constexpr IoSetting kOfCamera[] = {CounterValue, PwmSource, CounterSource};

QComboBox* MakeSourceList(const char* name)
{
    return MakeKeyList(name, {"ids_ioctrlii", "ids_ioctrlg0", "ids_ioctrlg1"});
}
} // namespace

CIoControlPage::CIoControlPage(LiveCamera& camera)
    : m_camera(camera), m_line(MakeKeyList("line", {"ids_ioctrlii", "ids_ioctrlio", "ids_ioctrlg0"})),
      m_format(new QLineEdit)
{
    if (camera.Model().ioLines > 3) m_line->addItem(glossan_string("ids_ioctrlg1"));
    m_format->setReadOnly(true);
    auto *left = new QFormLayout, *right = new QFormLayout;
    auto* columns = new QHBoxLayout(this);
    columns->addLayout(left);
    columns->addSpacing(fontMetrics().height());
    columns->addLayout(right);
    AddLineRows(*left);
    AddOutputRows(*right);
    AddCounterRows(*left);
    glossan_dialog(this, "IDD_IOCONTROL");

    m_lists[StrobeDelayMode]->setCurrentIndex(1);
    OnLineSelChange();
    for (const IoSetting setting : kOfCamera)
        Read(setting);
    connect(m_line, &QComboBox::currentIndexChanged, this, &CIoControlPage::OnLineSelChange);
    for (const IoSetting setting : {Direction, OutputMode})
        connect(m_lists[setting], &QComboBox::currentIndexChanged, this, &CIoControlPage::EnableLineControls);
}

void CIoControlPage::AddLineRows(QFormLayout& form)
{
    form.addRow(u"Line Select:"_s, m_line);
    AddList(form, u"GPIO Mode:"_s, Direction, MakeKeyList("direction", {"ids_ioctrlip", "ids_ioctrlop"}));
    form.addRow(u"Format:"_s, m_format);
    AddList(form, u"Input Activation:"_s, Activation,
            MakeKeyList("activation", {"ids_ioctrlpo", "ids_ioctrlne", "ids_ioctrlhl", "ids_ioctrlll"}));
    AddTime(form, u"Debouncer Time:"_s, DebouncerTime, "debouncer", kMaxDebouncer, 5);
    AddTime(form, u"Trigger Delay:"_s, TriggerDelay, "triggerDelay", kMaxTime, 8);
}

void CIoControlPage::AddOutputRows(QFormLayout& form)
{
    AddList(form, u"Output Mode:"_s, OutputMode,
            MakeKeyList("outputMode", {"ids_ioctrlft", "ids_ioctrlea", "ids_ioctrlsb", "ids_ioctrluo", "ids_ioctrlct",
                                       "ids_ioctrlto"}));
    AddList(form, u"Output Inverter:"_s, Inverter, MakeKeyList("inverter", {"ids_no", "ids_yes"}));
    AddList(form, u"Strobe Delay Mode:"_s, StrobeDelayMode,
            MakeKeyList("strobeMode", {"ids_ioctrlpd", "ids_ioctrldl"}));
    AddTime(form, u"Strobe Delay Time:"_s, StrobeDelay, "strobeDelay", kMaxTime, 8);
    AddTime(form, u"Strobe Duration:"_s, StrobeDuration, "strobeDuration", kMaxTime, 8);

    // Any digit may be typed, but the spin buttons end at the three bits that the lines have.
    constexpr int kMaxUserValue = 7;
    CNumEdit* user = MakeWholeField("userValue", 0, 9, 1, kUnchanged);
    connect(user, &CNumEdit::Stepped, this, [user] { user->SetValue(std::min(user->GetInt(), +kMaxUserValue)); });
    AddNumber(form, u"User Value:"_s, UserValue, user, {});
}

void CIoControlPage::AddCounterRows(QFormLayout& form)
{
    AddList(form, u"Counter Source:"_s, CounterSource, MakeSourceList("counterSource"));
    AddNumber(form, u"Counter Value:"_s, CounterValue, MakeWholeField("counter", 1, kMaxCounter, 4, kUnchanged),
              u"[1,%1]"_s.arg(kMaxCounter));
    auto* reset = new QHBoxLayout;
    AddButton(*reset, "reset", u"Reset"_s, [this] {
        if (auto* lines = m_camera.Query<IIoLines>()) lines->ResetCounter();
    });
    reset->addStretch();
    form.addRow(u"Counter Reset:"_s, reset);
    AddList(form, u"PWM Source:"_s, PwmSource, MakeSourceList("pwmSource"));
}

void CIoControlPage::AddList(QFormLayout& form, const QString& label, IoSetting setting, QComboBox* list)
{
    form.addRow(label, m_lists[setting] = list);
    connect(list, &QComboBox::currentIndexChanged, this, &CPreferencePage::Modified);
}

void CIoControlPage::AddNumber(QFormLayout& form, const QString& label, IoSetting setting, CNumEdit* field,
                               const QString& range)
{
    auto* row = new QHBoxLayout;
    row->addWidget(m_numbers[setting] = field, 1);
    if (!range.isEmpty()) row->addWidget(new QLabel(range));
    form.addRow(label, row);
    connect(field, &CNumEdit::TextEdited, this, &CPreferencePage::Modified);
    connect(field, &CNumEdit::Stepped, this, &CPreferencePage::Modified);
}

void CIoControlPage::AddTime(QFormLayout& form, const QString& label, IoSetting setting, const char* name, int maximum,
                             int length)
{
    AddNumber(form, label, setting, MakeWholeField(name, 0, maximum, length, kUnchanged),
              u"[0,%1]%2"_s.arg(QString::number(maximum), glossan_string("ids_us")));
}

void CIoControlPage::OnLineSelChange()
{
    auto* lines = m_camera.Query<IIoLines>();
    if (!lines) return;
    for (const IoSetting setting : kOfLine)
        Read(setting);
    const int line = m_line->currentIndex();
    const int capabilities = lines->get_Io(line, Capabilities).value_or(0) & (kCanInput | kCanOutput);
    const bool canBoth = capabilities == (kCanInput | kCanOutput);
    m_lists[Direction]->setEnabled(canBoth);
    if (!canBoth) m_lists[Direction]->setCurrentIndex(capabilities & kCanInput ? 0 : 1);
    m_format->setText(glossan_string(line < 2 ? "ids_ioctrloc" : "ids_ioctrltt"));
    EnableLineControls();
    emit Modified();
}

bool CIoControlPage::IsSelectedLineInput() const
{
    return m_lists.at(Direction)->currentIndex() == 0;
}

void CIoControlPage::EnableLineControls()
{
    const auto enable = [this](std::initializer_list<IoSetting> settings, bool enabled) {
        for (const IoSetting setting : settings)
            ControlOf(setting)->setEnabled(enabled);
    };
    const bool isInput = IsSelectedLineInput();
    const int mode = m_lists[OutputMode]->currentIndex();
    enable({Activation, DebouncerTime, TriggerDelay}, isInput);
    enable({OutputMode, Inverter}, !isInput);
    enable({StrobeDelayMode, StrobeDelay, StrobeDuration}, !isInput && (mode == kStrobeMode || mode == kTimerMode));
    enable({UserValue}, !isInput && mode == kUserMode);
}

// Stores the values of the enabled controls in the camera, for the line on show.
void CIoControlPage::Apply()
{
    for (const IoSetting setting : kOfLine)
        if (ControlOf(setting)->isEnabled()) Write(setting);
    for (const IoSetting setting : kOfCamera)
        Write(setting);
}

void CIoControlPage::Read(IoSetting setting)
{
    auto* lines = m_camera.Query<IIoLines>();
    const auto value = lines ? lines->get_Io(LineOf(setting), setting) : std::nullopt;
    if (!value) return;
    if (m_lists.contains(setting))
        m_lists[setting]->setCurrentIndex(*value);
    else
        m_numbers[setting]->SetText(QString::number(*value));
}

void CIoControlPage::Write(IoSetting setting)
{
    const std::optional<double> value =
        m_lists.contains(setting) ? m_lists[setting]->currentIndex() : CommitUnlessEmpty(m_numbers[setting]);
    auto* lines = m_camera.Query<IIoLines>();
    if (lines && value && *value >= 0) lines->put_Io(LineOf(setting), setting, int(*value));
}

int CIoControlPage::LineOf(IoSetting setting) const
{
    return setting < TriggerSource ? m_line->currentIndex() : 0;
}

QWidget* CIoControlPage::ControlOf(IoSetting setting) const
{
    return m_lists.contains(setting) ? static_cast<QWidget*>(m_lists.at(setting)) : m_numbers.at(setting);
}
