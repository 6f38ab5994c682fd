#include "camera/valuerow.h"

#include "base/text.h"
#include "camera/exposure.h"
#include "camera/settings.h"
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

const QString kDecibel = u"dB"_s;

// Gains as a part of the sensor's own, as a multiple of it, or in decibels.
constexpr Unit kGainUnits[] = {Unit::Percent, Unit::Times, Unit::Decibels};
} // namespace

Unit GainUnit(const Profile& profile)
{
    return kGainUnits[profile.Get(PaneSettings::kGainShow)];
}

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
    if (unit == Unit::Decibels) return NumberToText(10 * std::log10(value / 100.0), 2) + kDecibel;
    const PlainUnit& plain = Plain(unit);
    return NumberToText(value / plain.parts + plain.offset, plain.decimals) + QString::fromUtf16(plain.sign);
}

std::optional<OptionValue> TextToValue(const QString& text, Unit unit)
{
    if (IsTime(unit)) return ParseExposureTime(text);
    const bool isLog = unit == Unit::Decibels;
    QString digits = text;
    digits.remove(isLog ? kDecibel : QString::fromUtf16(Plain(unit).sign).trimmed(), Qt::CaseInsensitive);
    double number = 0;
    if (!TextToNumber(digits, &number)) return std::nullopt;
    number = isLog ? 100 * std::pow(10, number / 10) : (number - Plain(unit).offset) * Plain(unit).parts;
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
    connect(m_slider, &QSlider::valueChanged, this, &CValueRow::OnSlider);
    connect(m_slider, &QSlider::sliderReleased, this, &CValueRow::ShowValue);
    connect(m_edit, &CValueEdit::Typed, this, &CValueRow::OnTyped);
}

int CValueRow::ToPosition(OptionValue value) const
{
    return IsTime(m_unit) ? ExposureTimeToSliderPos(value, m_range.min, m_range.max) : value;
}

OptionValue CValueRow::FromPosition(int position) const
{
    return IsTime(m_unit) ? SliderPosToExposureTime(position, m_range.min, m_range.max) : position;
}

void CValueRow::ShowValue()
{
    const OptionValue value = m_camera.Get(m_option);
    m_edit->ShowValue(ValueToText(value, m_unit));
    if (m_slider->isSliderDown()) return;
    const QSignalBlocker blocker(m_slider);
    if (const OptionRange range = m_camera.Range(m_option).value_or(OptionRange()); range != m_range) {
        m_range = range;
        m_slider->setRange(ToPosition(range.min), ToPosition(range.max));
        const int length = m_slider->maximum() - m_slider->minimum();
        m_slider->setSingleStep(std::max(1, length / 1000));
        m_slider->setPageStep(std::max(1, length / 25));
    }
    // Several positions may mean one value: then the keys must not be set back.
    if (FromPosition(m_slider->value()) != value) m_slider->setValue(ToPosition(value));
}

void CValueRow::SetEditable(bool editable)
{
    m_edit->setReadOnly(!editable);
    m_slider->setEnabled(editable);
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
            if (m_keepsInvalid) m_edit->ShowTyped(text); // else the value in force is shown again
            if (entered) throw;
            return;
        }
        m_camera.Put(m_option, value);
    });
}

void CValueRow::Commit()
{
    if (!m_edit->isModified()) return;
    m_edit->setFocus();
    m_camera.Put(m_option, Parse(m_edit->text()));
}
