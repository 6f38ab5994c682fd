/*
 * Offers colours in a menu and shows the chosen one on a button. The button keeps its state in
 * m_choice and has the menu filled anew from it each time it is about to show. A pick comes back
 * through the callback to Choose, which stores it, redraws the icon and emits Changed. No colour
 * (nullopt) stands for the automatic one throughout.
 */
#include "widgets/dialogs.h"

#include "platform/glossan/glossan.h"
#include "widgets/icons.h"

#include <QButtonGroup>
#include <QColorDialog>
#include <QGridLayout>
#include <QMenu>
#include <QPainter>
#include <QStyle>
#include <QWidgetAction>

using namespace Qt::StringLiterals;

namespace {
constexpr int kColumns = 10;

// The colours at hand: greys, then each hue light, full and dark.
QList<QColor> UsualColors()
{
    QList<QColor> colors;
    // Dividing by kColumns - 1 makes the row end in pure white: 0, 28, 56 ... 255. toRgb matters
    // because QColor's comparison includes the colour model: an HSV colour would not equal the
    // same current colour held as RGB.
    for (int i = 0; i < kColumns; ++i)
        colors += QColor::fromHsv(0, 0, 255 * i / (kColumns - 1)).toRgb();
    const struct {
        int saturation, value;
    } shades[] = {{110, 255}, {255, 255}, {255, 140}};
    // As many hues as kColumns, so that each shade fills one row of that width.
    for (const auto& shade : shades)
        for (int hue : {0, 30, 60, 90, 120, 180, 210, 240, 270, 300})
            colors += QColor::fromHsv(hue, shade.saturation, shade.value).toRgb();
    return colors;
}

} // namespace

void FillColorMenu(QMenu& menu, const ColorChoice& choice, const std::function<void(std::optional<QColor>)>& chosen)
{
    // Also deletes the actions that an earlier call has made, as the menu owns them. The callbacks
    // below hold copies of chosen because they run long after this function has returned.
    menu.clear();
    const int side = menu.style()->pixelMetric(QStyle::PM_SmallIconSize);
    const auto swatch = [&](const QColor& color) { return ColorSwatch(color, menu, {side, side}); };
    if (choice.automatic)
        menu.addAction(swatch(*choice.automatic), glossan_string("ids_default"), &menu,
                       [chosen] { chosen(std::nullopt); });

    auto* palette = new QWidget;
    auto* grid = new QGridLayout(palette);
    grid->setSpacing(0);
    auto* arrows = new QButtonGroup(palette); // go in all four directions
    arrows->setExclusive(false);
    const QList<QColor> colors = choice.palette.isEmpty() ? UsualColors() : choice.palette;
    for (int i = 0; i < colors.size(); ++i) {
        auto* button = new QToolButton;
        button->setAutoRaise(true);
        button->setIcon(swatch(colors[i]));
        button->setToolTip(colors[i].name());
        button->setDown(colors[i] == choice.current);
        QObject::connect(button, &QToolButton::clicked, &menu, [&menu, chosen, color = colors[i]] {
            // The menu is closed first, so that it is out of the way of whatever the callback
            // does.
            menu.close();
            chosen(color);
        });
        // With 10 columns, colour 23 goes to row 2, column 3.
        grid->addWidget(button, i / choice.columns, i % choice.columns);
        arrows->addButton(button);
        // The focus starts on the current colour, or on the first one if the palette doesn't have
        // it.
        if (i == 0 || button->isDown()) palette->setFocusProxy(button);
    }
    palette->setFocusPolicy(Qt::TabFocus); // the menu hands the keys on to it
    auto* entry = new QWidgetAction(&menu);
    entry->setDefaultWidget(palette);
    QObject::connect(entry, &QAction::triggered, palette, [palette] { // by Enter
        if (auto* button = qobject_cast<QToolButton*>(palette->window()->focusWidget())) button->click();
    });
    menu.addAction(entry);

    const QColor initial = choice.current.value_or(choice.automatic.value_or(Qt::white));
    menu.addAction(glossan_string("ids_colorbuttonother"), &menu, [&menu, chosen, initial] {
        const QColor color = AskColor(initial, menu.parentWidget());
        // A cancelled dialog returns an invalid colour, which must not reach the callback.
        if (color.isValid()) chosen(color);
    });
}

QColor AskColor(const QColor& initial, QWidget* parent)
{
    // Qt's own dialog runs an event loop that ClosedWindows can count, unlike the desktop's.
    return QColorDialog::getColor(initial, parent, {}, QColorDialog::DontUseNativeDialog);
}

CColorButton::CColorButton(QWidget* parent) : QToolButton(parent)
{
    const int side = style()->pixelMetric(QStyle::PM_SmallIconSize);
    setIconSize({2 * side, side});
    auto* menu = new QMenu(this);
    setMenu(menu);
    setPopupMode(InstantPopup);
    connect(menu, &QMenu::aboutToShow, this,
            [this, menu] { FillColorMenu(*menu, m_choice, [this](std::optional<QColor> color) { Choose(color); }); });
    ShowColor();
}

void CColorButton::SetAutomatic(std::optional<QColor> automatic)
{
    m_choice.automatic = automatic;
    ShowColor();
}

void CColorButton::SetColor(std::optional<QColor> color)
{
    m_choice.current = color;
    ShowColor();
}

void CColorButton::ShowColor()
{
    setIcon(ColorSwatch(m_choice.current.value_or(m_choice.automatic.value_or(Qt::transparent)), *this, iconSize()));
}

void CColorButton::Choose(std::optional<QColor> color)
{
    // Picking the same colour again emits nothing. SetColor itself never emits Changed, so code
    // can set the colour without being told of it.
    if (color == m_choice.current) return;
    SetColor(color);
    emit Changed();
}
