#include "camera/valuerow.h"

#include "base/text.h"
#include "camera/exposure.h"
#include "camera/exposurebutton.h"
#include "camera/valueedit.h"
#include "capture/live/settings.h"

#include <QGridLayout>
#include <QLabel>
#include <QSignalBlocker>
#include <QSlider>

using namespace Qt::StringLiterals;

namespace {
// Units in which a value is a plain number with something behind it. The others have functions of their own.
struct PlainUnit {
    Unit unit;
    double parts; // of one, that the camera counts
    int decimals;
    const char16_t* sign;
    int offset = 0; // what the camera's 0 reads
};
constexpr PlainUnit kPlainUnits[] = {
    {Unit::Number, 1, 0, u""},
    {Unit::Percent, 1, 0, u"%"},
    {Unit::Times, 100, 2, u""},
    {Unit::Celsius, 10, 1, u" °C"},
    {Unit::Fahrenheit, 10 / 1.8, 1, u" °F", 32},
};

const PlainUnit& Plain(Unit unit)
{
    return *std::ranges::find(kPlainUnits, unit, &PlainUnit::unit);
}

bool IsTime(Unit unit)
{
    return unit >= Unit::Time && unit <= Unit::ShortMilliseconds;
}

// Of USB cameras, which know times by the power of two.
int ToExponent(OptionValue time)
{
    return int(std::lround(std::log2(std::max<OptionValue>(time, 1) / 1e6)));
}
} // namespace

Unit TemperatureUnit(const Profile& profile)
{
    return profile.Get(CaptureSettings::kCentigrade) ? Unit::Celsius : Unit::Fahrenheit;
}

QString ValueToText(OptionValue value, Unit unit)
{
    switch (unit) {
    case Unit::Time:
        return FormatExposureTime(value);
    case Unit::Milliseconds:
        return FormatMilliseconds(value, 3);
    case Unit::WholeMilliseconds:
        return FormatMilliseconds(value, 0);
    case Unit::ShortMilliseconds:
        return FormatShortTime(value);
    default:
        break;
    }
    const PlainUnit& plain = Plain(unit);
    return NumberToText(value / plain.parts + plain.offset, plain.decimals) + QString::fromUtf16(plain.sign);
}

std::optional<OptionValue> TextToValue(const QString& text, Unit unit)
{
    if (IsTime(unit)) return ParseExposureTime(text);
    QString digits = text;
    digits.remove(QString::fromUtf16(Plain(unit).sign).trimmed(), Qt::CaseInsensitive);
    double number = 0;
    if (!TextToNumber(digits, &number)) return std::nullopt;
    number = (number - Plain(unit).offset) * Plain(unit).parts;
    if (std::abs(number) > INT32_MAX) return std::nullopt;
    return std::llround(number);
}

CValueRow::CValueRow(LiveCamera& camera, CameraOptionCode option, const QString& name, Unit unit, QWidget* parent)
    : QWidget(parent), m_camera(camera), m_option(option), m_unit(unit), m_edit(new CValueEdit),
      m_slider(new QSlider(Qt::Horizontal))
{
    auto* label = new QLabel(name);
    label->setBuddy(m_edit);
    m_edit->setObjectName(name);
    auto* grid = new QGridLayout(this);
    grid->setContentsMargins({});
    grid->setVerticalSpacing(0);
    grid->addWidget(label, 0, 0);
    grid->addWidget(m_edit, 0, 1);
    grid->addWidget(m_slider, 1, 0, 1, 2);
    grid->setColumnStretch(1, 1);
    connect(m_slider, &QSlider::actionTriggered, this, &CValueRow::OnSliderAction);
    connect(m_slider, &QSlider::valueChanged, this, &CValueRow::OnSlider);
    connect(m_slider, &QSlider::sliderReleased, this, &CValueRow::ShowValue);
    connect(m_edit, &CValueEdit::Typed, this, &CValueRow::OnTyped);
}

void CValueRow::ShowAsLabel()
{
    m_isLabel = true;
    m_edit->setReadOnly(true);
    m_edit->setFocusPolicy(Qt::NoFocus);
    m_edit->setAttribute(Qt::WA_TransparentForMouseEvents);
}

void CValueRow::ShowAsButton(std::function<void()> ask)
{
    m_button = new CExposureButton(this);
    delete layout()->replaceWidget(m_edit, m_button);
    m_edit->hide();
    setTabOrder(m_button, m_slider);
    connect(m_button, &QPushButton::clicked, this, [ask = std::move(ask)] { Guarded(ask); });
}

int CValueRow::ToPosition(OptionValue value) const
{
    if (!IsTime(m_unit)) return int(value);
    if (!m_isLinear) return ExposureTimeToSliderPos(value, m_range.min, m_range.max);
    return m_range.step ? int(value / m_range.step) : ToExponent(value);
}

OptionValue CValueRow::FromPosition(int position) const
{
    if (!IsTime(m_unit)) return m_range.Nearest(position);
    if (!m_isLinear) return m_range.Highest(double(SliderPosToExposureTime(position, m_range.min, m_range.max)));
    return m_range.Nearest(m_range.step ? double(position) * m_range.step : 1e6 * std::exp2(position));
}

void CValueRow::ShowValue()
{
    const OptionValue value = m_camera.Get(m_option);
    const QString text = m_format ? m_format(value) : ValueToText(value, m_unit);
    m_button ? m_button->setText(text) : m_edit->ShowValue(text);
    if (m_slider->isSliderDown()) return;
    const QSignalBlocker blocker(m_slider);
    ShowRange();
    // Several positions may mean one value: then the keys must not be set back.
    if (FromPosition(m_slider->value()) != value) m_slider->setValue(ToPosition(value));
}

void CValueRow::ShowRange()
{
    m_range = m_camera.Range(m_option).value_or(OptionRange());
    m_range.max = std::min(m_range.max, m_highest);
    m_slider->setRange(ToPosition(m_range.min), ToPosition(m_range.max));
    const int length = m_slider->maximum() - m_slider->minimum();
    m_slider->setSingleStep(m_isLinear ? 1 : std::max(1, length / 1000));
    m_slider->setPageStep(std::max(1, length / 25));
}

void CValueRow::SetEditable(bool editable)
{
    m_edit->setReadOnly(!editable || m_isLabel);
    if (m_button) m_button->setEnabled(editable);
    m_slider->setEnabled(editable);
}

// A step goes on until it gives another value.
void CValueRow::OnSliderAction(int action)
{
    const int from = m_slider->value();
    int to = m_slider->sliderPosition();
    if (action == QSlider::SliderMove || to == from) return;
    const OptionValue now = m_camera.Get(m_option);
    while (to > m_slider->minimum() && to < m_slider->maximum() && FromPosition(to) == now)
        to += to > from ? 1 : -1;
    m_slider->setSliderPosition(to);
}

void CValueRow::OnSlider(int position)
{
    Guarded([&] { m_camera.Put(m_option, FromPosition(position)); });
}

OptionValue CValueRow::Parse(const QString& text) const
{
    const std::optional<OptionValue> value = TextToValue(text, m_unit);
    if (!value) throw Failure("ids_inputv");
    if (*value < m_range.min || *value > m_range.max)
        throw Failure("ids_outofrange", {ValueToText(m_range.min, m_unit), ValueToText(m_range.max, m_unit)});
    return *value;
}

void CValueRow::OnTyped(const QString& text, bool entered)
{
    Guarded([&] {
        OptionValue value = 0;
        try {
            value = Parse(text);
        } catch (const Failure&) {
            if (entered) throw; // else the value in force is just shown again
            return;
        }
        m_camera.Put(m_option, value);
    });
}
