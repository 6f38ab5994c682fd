/*
 * Draws and measures the circle of hues and shows single colours. One table of 360 pure colours,
 * made at the first call of GetColors, serves both the painted strip and the search for the
 * nearest hue, so a slider position, a strip column and an index mean the same hue.
 */
#include "multi/composite/huecontrols.h"

#include "platform/glossan/glossan.h"

#include <QBoxLayout>
#include <QLineEdit>
#include <QPainter>
#include <QSlider>
#include <QStyle>

using namespace Qt::StringLiterals;

namespace {

constexpr double kDisabledOpacity = 0.25;

// How much green the pure colour of a hue has; red and blue are the same a third of the circle away.
int ShareOfHue(int degrees)
{
    // A whole turn is added first because hue - 120 can be negative: -120 becomes 240, where the
    // share is 0.
    const auto hue = float((degrees + CGradient::kHues) % CGradient::kHues);
    // Rises over 60 degrees, stays full up to 180 and falls to nothing at 240: 30 gives 127, 120
    // gives 255, 210 gives 127.
    return int((hue < 60 ? hue / 60 : hue < 180 ? 1 : hue < 240 ? (240 - hue) / 60 : 0) * 255);
}

QString ComponentsText(QRgb color)
{
    const auto component = [](const char* name, int value) {
        return u"%1: %2"_s.arg(glossan_string(name)).arg(value, 3, 10, QChar(u'0'));
    };
    return u"%1, %2, %3"_s.arg(component("ids_red", qRed(color)), component("ids_green", qGreen(color)),
                               component("ids_blue", qBlue(color)));
}

} // namespace

const std::array<QRgb, CGradient::kHues>& CGradient::GetColors()
{
    static const auto colors = [] {
        std::array<QRgb, kHues> all{};
        // Hue 0 takes the shares at 120, 0 and 240, which are 255, 0 and 0: pure red.
        for (int hue = 0; hue < kHues; ++hue)
            all[size_t(hue)] = qRgb(ShareOfHue(hue + 120), ShareOfHue(hue), ShareOfHue(hue - 120));
        return all;
    }();
    return colors;
}

CGradient::CGradient()
{
    setFixedHeight(fontMetrics().height() * 3 / 2);
}

void CGradient::paintEvent(QPaintEvent*)
{
    // Each hue lies above the middle of the slider's handle.
    const int margin = style()->pixelMetric(QStyle::PM_SliderLength) / 2, length = width() - 2 * margin;
    QPainter painter(this);
    if (!isEnabled()) painter.setOpacity(kDisabledOpacity);
    // As x stays below length, the index stays below 360. A strip too narrow for its margins has
    // no columns, so there is no division by zero either.
    for (int x = 0; x < length; ++x)
        painter.fillRect(margin + x, 0, 1, height(), QColor(GetColors()[size_t(x * kHues / length)]));
}

int NearestGradientIndex(QRgb color)
{
    const auto distance = [color](QRgb other) {
        const int red = qRed(other) - qRed(color), green = qGreen(other) - qGreen(color);
        const int blue = qBlue(other) - qBlue(color);
        return red * red + green * green + blue * blue;
    };
    const auto& colors = CGradient::GetColors();
    // The distance is squared, which leaves the order as it is. Black is 65025 away from pure red
    // and no nearer to any other hue, so it gives 0.
    return int(std::ranges::min_element(colors, {}, distance) - colors.begin());
}

QSlider* AddHueSlider(QLayout& layout)
{
    auto* slider = new QSlider(Qt::Horizontal);
    slider->setObjectName(u"hue"_s);
    slider->setAccessibleName(glossan_string("ids_hue"));
    slider->setRange(0, CGradient::kHues - 1);
    slider->setLayoutDirection(Qt::LeftToRight); // as the hues lie in all languages
    layout.addWidget(new CGradient);
    layout.addWidget(slider);
    return slider;
}

CExtraColorButton::CExtraColorButton(QColor color) : m_color(color)
{
    // Otherwise Enter in a dialog could press this button when it has the focus.
    setAutoDefault(false);
}

void CExtraColorButton::SetColor(QColor color)
{
    m_color = color;
    update();
}

QSize CExtraColorButton::sizeHint() const
{
    const int height = QPushButton::sizeHint().height();
    return {height * 3 / 2, height};
}

void CExtraColorButton::paintEvent(QPaintEvent* event)
{
    constexpr int kInset = 3;
    QPushButton::paintEvent(event);
    if (!m_color.isValid()) return;
    QPainter painter(this);
    // One that is disabled by itself only shows a colour, and must show it truly.
    if (!isEnabled() && !testAttribute(Qt::WA_ForceDisabled)) painter.setOpacity(kDisabledOpacity);
    painter.fillRect(rect().adjusted(kInset, kInset, -kInset, -kInset), m_color);
}

ColorReadout::ColorReadout() : m_button(new CExtraColorButton), m_numbers(new QLineEdit)
{
    m_numbers->setReadOnly(true);
    m_numbers->setFocusPolicy(Qt::ClickFocus);
    // Components are padded to three digits, so the text of black has as many characters as that
    // of any colour; three more digits leave room for the frame.
    m_numbers->setMinimumWidth(fontMetrics().horizontalAdvance(ComponentsText(0) + u"000"_s));
    auto* row = new QHBoxLayout(this);
    row->setContentsMargins({});
    row->addWidget(m_button);
    row->addWidget(m_numbers, 1);
}

void ColorReadout::SetColor(QRgb color)
{
    m_button->SetColor(color);
    m_numbers->setText(ComponentsText(color));
}
