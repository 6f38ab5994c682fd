#include "app/visualstyle.h"

#include "widgets/icons.h"

#include <QApplication>
#include <QPainter>
#include <QProxyStyle>
#include <QStyleOption>
#include <QToolTip>

namespace {
struct StyleColors {
    QRgb window, button, base, alternateBase, text, disabledText, highlight, link;
};
constexpr StyleColors kLight{0xefefef, 0xefefef, 0xffffff, 0xf7f7f7, 0x000000, 0xa0a0a0, 0x308cc6, 0x1060c0};
constexpr StyleColors kDark{0x2e3033, 0x35383b, 0x1d1f21, 0x26282b, 0xdcdee0, 0x8a8d91, 0x2a6f9e, 0x6cb4ee};

QPalette MakePalette(const StyleColors& colors)
{
    QPalette palette(QColor(colors.button), QColor(colors.window)); // derives the shades of frames
    const std::pair<QPalette::ColorRole, QRgb> roles[] = {
        {QPalette::Base, colors.base},           {QPalette::AlternateBase, colors.alternateBase},
        {QPalette::ToolTipBase, colors.base},    {QPalette::ToolTipText, colors.text},
        {QPalette::Highlight, colors.highlight}, {QPalette::HighlightedText, 0xffffff},
        {QPalette::Link, colors.link},           {QPalette::LinkVisited, colors.link},
    };
    for (const auto& [role, color] : roles)
        palette.setColor(role, QColor(color));
    for (const auto role : {QPalette::WindowText, QPalette::Text, QPalette::ButtonText}) {
        palette.setColor(role, QColor(colors.text));
        palette.setColor(QPalette::Disabled, role, QColor(colors.disabledText));
    }
    QColor placeholder(colors.text);
    placeholder.setAlpha(140);
    palette.setColor(QPalette::PlaceholderText, placeholder);
    palette.setColor(QPalette::Disabled, QPalette::Base, QColor(colors.window));
    palette.setColor(QPalette::Disabled, QPalette::Highlight, QColor(colors.disabledText));
    palette.setResolveMask(~QPalette::ResolveMask()); // nothing comes from the desktop's colours
    return palette;
}

// Fusion, which follows any palette, as the styles of desktops don't. It outlines check boxes, radio buttons and menus
// darker than the window, so that they would vanish on a dark one.
class PaletteStyle : public QProxyStyle {
public:
    PaletteStyle() : QProxyStyle(QStringLiteral("Fusion")) {}

    void drawPrimitive(PrimitiveElement element, const QStyleOption* option, QPainter* painter,
                       const QWidget* widget) const override
    {
        QProxyStyle::drawPrimitive(element, option, painter, widget);
        if (element != PE_IndicatorCheckBox && element != PE_IndicatorRadioButton && element != PE_PanelMenu) return;
        if (!IsDark(option->palette)) return;
        const bool focused = option->state.testFlags(State_HasFocus | State_KeyboardFocusChange);
        const QRectF outline = QRectF(option->rect).adjusted(0.5, 0.5, -0.5, -0.5);
        painter->save();
        painter->setRenderHint(QPainter::Antialiasing);
        painter->setBrush(Qt::NoBrush);
        painter->setPen(focused ? option->palette.color(QPalette::Link)
                                : option->palette.color(QPalette::Disabled, QPalette::Text));
        if (element == PE_IndicatorRadioButton)
            painter->drawEllipse(outline);
        else
            painter->drawRect(outline);
        painter->restore();
    }

    // Fusion only takes the colour out of a disabled icon, which leaves a white one as bright as it was.
    QPixmap generatedIconPixmap(QIcon::Mode mode, const QPixmap& pixmap, const QStyleOption* option) const override
    {
        QPixmap generated = QProxyStyle::generatedIconPixmap(mode, pixmap, option);
        if (mode != QIcon::Disabled || !IsDark(option->palette)) return generated;
        constexpr int kAlpha = 110;
        QPainter painter(&generated);
        painter.setCompositionMode(QPainter::CompositionMode_DestinationIn);
        painter.fillRect(generated.rect(), QColor(0, 0, 0, kAlpha));
        painter.end();
        return generated;
    }

    // From 6.8 on, Qt draws the buttons of panes in a gray that vanishes on a dark window.
    QIcon standardIcon(StandardPixmap icon, const QStyleOption* option, const QWidget* widget) const override
    {
        if (icon == SP_TitleBarCloseButton) return ProgramIcon("pane-close");
        if (icon == SP_TitleBarNormalButton) return ProgramIcon("pane-float");
        return QProxyStyle::standardIcon(icon, option, widget);
    }

    int styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                  QStyleHintReturn* result) const override
    {
        return hint == SH_EtchDisabledText ? 0 : QProxyStyle::styleHint(hint, option, widget, result);
    }
};
} // namespace

void ApplyVisualStyle(VisualStyle style)
{
    static const QString systemStyle = QApplication::style()->name();
    const bool wasSystem = !dynamic_cast<PaletteStyle*>(QApplication::style());
    if (style == VisualStyle::System) {
        if (wasSystem) return;
        QApplication::setStyle(systemStyle);
        QApplication::setPalette(QPalette()); // sets no colour, so all come from the desktop again
    } else {
        if (wasSystem) QApplication::setStyle(new PaletteStyle);
        QApplication::setPalette(MakePalette(style == VisualStyle::Dark ? kDark : kLight));
    }
    QToolTip::setPalette(QApplication::palette());
}
