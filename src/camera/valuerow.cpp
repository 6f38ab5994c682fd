#include "camera/valuerow.h"

#include "base/text.h"
#include "camera/exposure.h"
#include "camera/exposurebutton.h"

#include <QGridLayout>
#include <QLabel>
#include <QSlider>

namespace {
bool IsTime(Unit unit)
{
    return unit >= Unit::Time;
}

// Of cameras that know times only by the power of two: each has a position.
int ToExponent(OptionValue time)
{
    return int(std::lround(std::log2(std::max<OptionValue>(time, 1) / 1e6)));
}
} // namespace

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
    case Unit::Times:
        return NumberToText(value / 100.0, 2);
    default:
        return NumberToText(double(value), 0);
    }
}

CValueRow::CValueRow(LiveCamera& camera, CameraOptionCode option, const QString& name, Unit unit, QWidget* parent)
    : CSliderRow(camera, option, parent), m_unit(unit), m_name(new QLabel(name)), m_value(new QLabel)
{
    m_name->setBuddy(m_slider);
    m_value->setObjectName(name);
    m_value->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    m_value->setIndent(4);                                            // in line with the texts of the buttons
    m_value->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed); // a longer text must not move anything
    LayOut({m_name, m_value})->setColumnStretch(1, 1);
    connect(m_slider, &QSlider::actionTriggered, this, &CValueRow::OnSliderAction);
    ShowValue();
}

void CValueRow::SetFallback(const OptionRange& range)
{
    m_fallback = range;
    ShowValue();
}

void CValueRow::ShowAsButton(std::function<void()> ask)
{
    m_button = new CExposureButton(this);
    delete layout()->replaceWidget(m_value, m_button);
    m_button->setText(m_value->text());
    m_value->hide();
    setTabOrder(m_button, m_slider);
    connect(m_button, &QPushButton::clicked, this, [ask = std::move(ask)] { Guarded(ask); });
}

int CValueRow::ToPosition(OptionValue value) const
{
    if (!IsTime(m_unit)) return int(value);
    if (!m_range.step) return ToExponent(value);
    return m_isLinear ? int(value / m_range.step) : ExposureTimeToSliderPos(value, m_range.min, m_range.max);
}

OptionValue CValueRow::FromPosition(int position) const
{
    if (!IsTime(m_unit)) return m_range.Nearest(position);
    if (!m_range.step) return m_range.Nearest(1e6 * std::exp2(position));
    if (m_isLinear) return m_range.Nearest(double(position) * m_range.step);
    return m_range.Highest(double(SliderPosToExposureTime(position, m_range.min, m_range.max)));
}

OptionValue CValueRow::Value() const
{
    return m_camera.Range(m_option) ? m_camera.Get(m_option) : m_fallback.defaultValue;
}

void CValueRow::ShowTexts()
{
    const QString text = m_format ? m_format(Value()) : ValueToText(Value(), m_unit);
    if (!m_button) return m_value->setText(text);
    m_button->setText(text);
    m_button->setAccessibleName(m_name->text() + QLatin1Char(' ') + text);
}

void CValueRow::ShowPosition()
{
    m_range = m_camera.Range(m_option).value_or(m_fallback);
    m_range.max = std::min(m_range.max, m_highest);
    m_slider->setRange(ToPosition(m_range.min), ToPosition(m_range.max));
    const int length = m_slider->maximum() - m_slider->minimum();
    m_slider->setSingleStep(m_isLinear ? 1 : std::max(1, length / 1000));
    m_slider->setPageStep(std::max(1, length / 25));
    // Several positions may mean one value: then the keys must not be set back.
    if (const OptionValue value = Value(); FromPosition(m_slider->value()) != value)
        m_slider->setValue(ToPosition(value));
}

void CValueRow::SetEditable(bool editable)
{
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
