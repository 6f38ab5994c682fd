#include "app/visualstyle.h"

#include "widgets/icons.h"

#include <QApplication>
#include <QFormLayout>
#include <QMdiSubWindow>
#include <QMenuBar>
#include <QPainter>
#include <QProxyStyle>
#include <QStyleHints>
#include <QStyleOption>
#include <QToolBar>
#include <QToolTip>

using namespace Qt::StringLiterals;

namespace {
const QString kFusion = u"fusion"_s; // as Qt names it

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

// The desktop's style; or Fusion, which follows any palette. That one outlines check boxes, radio buttons and menus
// darker than the window, so that they would vanish on a dark one.
class ProgramStyle : public QProxyStyle {
public:
    explicit ProgramStyle(const QString& base) : QProxyStyle(base), m_isFusion(base == kFusion) {}

    void drawPrimitive(PrimitiveElement element, const QStyleOption* option, QPainter* painter,
                       const QWidget* widget) const override
    {
        QProxyStyle::drawPrimitive(element, option, painter, widget);
        if (element != PE_IndicatorCheckBox && element != PE_IndicatorRadioButton && element != PE_PanelMenu) return;
        if (!m_isFusion || !IsDark(option->palette)) return;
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

    // Styles only take the colour out of a disabled icon, which leaves a white one as bright as it was.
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
        if (m_isFusion && icon == SP_TitleBarCloseButton) return ProgramIcon("pane-close");
        if (m_isFusion && icon == SP_TitleBarNormalButton) return ProgramIcon("pane-float");
        return QProxyStyle::standardIcon(icon, option, widget);
    }

    // Called for the desktop's colours, also when they change.
    void polish(QPalette& palette) override
    {
        QProxyStyle::polish(palette);
        if (!m_isFusion) return;
        // GNOME's dark style is only a wish: the colours that come with it are light. Before 6.5, Qt doesn't tell.
        constexpr int kWantsDark = 2;
        if (QApplication::styleHints()->property("colorScheme").toInt() == kWantsDark) palette = MakePalette(kDark);
        // From 6.8 on, Qt takes GTK's pale texts for windows behind a dialog, where all would look disabled.
        for (const auto role : {QPalette::WindowText, QPalette::Text, QPalette::ButtonText})
            palette.setBrush(QPalette::Inactive, role, palette.brush(QPalette::Active, role));
    }
    using QProxyStyle::polish;

    void unpolish(QWidget* widget) override
    {
        QProxyStyle::unpolish(widget);
        // Plasma's style would leave its colours on bars, and image windows without a background.
        if (qobject_cast<QMenuBar*>(widget) || qobject_cast<QToolBar*>(widget)) widget->setPalette({});
        if (qobject_cast<QMdiSubWindow*>(widget)) widget->setAutoFillBackground(true);
    }
    using QProxyStyle::unpolish;

    int styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                  QStyleHintReturn* result) const override
    {
        if (hint == SH_EtchDisabledText) return 0;
        if (hint == SH_FormLayoutFieldGrowthPolicy) return QFormLayout::AllNonFixedFieldsGrow;
        return QProxyStyle::styleHint(hint, option, widget, result);
    }

    int pixelMetric(PixelMetric metric, const QStyleOption* option, const QWidget* widget) const override
    {
        // To resize floating panes by: styles leave a pixel or none. Who paints their frame asks with an option.
        if (metric == PM_DockWidgetFrameWidth && !option) return 4;
        return QProxyStyle::pixelMetric(metric, option, widget);
    }

private:
    const bool m_isFusion;
};
} // namespace

void ApplyVisualStyle(VisualStyle style)
{
    static const QString ofDesktop = QApplication::style()->name();
    const bool isSystem = style == VisualStyle::System;
    const QString base = isSystem ? ofDesktop : kFusion;
    const auto* current = qobject_cast<QProxyStyle*>(QApplication::style());
    if (!current || current->baseStyle()->name() != base) QApplication::setStyle(new ProgramStyle(base));
    // An empty palette sets no colour, so all come from the desktop.
    QApplication::setPalette(isSystem ? QPalette() : MakePalette(style == VisualStyle::Dark ? kDark : kLight));
    QToolTip::setPalette(QApplication::palette());
}
