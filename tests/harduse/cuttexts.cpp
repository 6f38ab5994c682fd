#include "harduse/cuttexts.h"

#include <QCheckBox>
#include <QComboBox>
#include <QCoreApplication>
#include <QDockWidget>
#include <QFileDialog>
#include <QGroupBox>
#include <QHeaderView>
#include <QLabel>
#include <QMenu>
#include <QPushButton>
#include <QRadioButton>
#include <QScreen>
#include <QScrollArea>
#include <QStyleOption>
#include <QTabBar>
#include <QToolButton>

using namespace Qt::StringLiterals;

namespace {

int TextWidth(const QWidget& widget, const QString& text)
{
    return widget.fontMetrics().size(Qt::TextShowMnemonic, text).width();
}

bool IsCut(const QLabel& label)
{
    if (label.text().isEmpty()) return false;
    if (label.wordWrap()) return label.heightForWidth(label.width()) > label.height();
    return label.sizeHint().width() > label.width() || label.sizeHint().height() > label.height();
}

bool ShowsText(const QAbstractButton& button)
{
    const auto* tool = qobject_cast<const QToolButton*>(&button);
    return !button.text().isEmpty() &&
           !(tool && tool->toolButtonStyle() == Qt::ToolButtonIconOnly && !tool->icon().isNull());
}

bool IsCut(const QAbstractButton& button)
{
    if (button.hasHeightForWidth()) return button.heightForWidth(button.width()) > button.height();
    if (qobject_cast<const QCheckBox*>(&button) || qobject_cast<const QRadioButton*>(&button))
        return button.sizeHint().width() > button.width() || button.sizeHint().height() > button.height();
    constexpr int kFrame = 4;
    const int icon = button.icon().isNull() ? 0 : button.iconSize().width() + kFrame;
    return TextWidth(button, button.text()) + icon + kFrame > button.width();
}

QString CutItem(const QComboBox& list)
{
    QStyleOptionComboBox option;
    option.initFrom(&list);
    option.editable = list.isEditable();
    const QRect room = list.style()->subControlRect(QStyle::CC_ComboBox, &option, QStyle::SC_ComboBoxEditField, &list);
    for (int i = 0; i < list.count(); ++i)
        if (TextWidth(list, list.itemText(i)) > room.width()) return list.itemText(i);
    return {};
}

QString CutTitle(const QHeaderView& header)
{
    if (header.orientation() != Qt::Horizontal || !header.model()) return {};
    for (int i = 0; i < header.count(); ++i) {
        const QString title = header.model()->headerData(i, Qt::Horizontal).toString();
        if (!header.isSectionHidden(i) && TextWidth(header, title) > header.sectionSize(i)) return title;
    }
    return {};
}

// Beyond the edge of a window or pane that can't be scrolled there.
bool IsOutside(const QWidget& widget, const QWidget& window)
{
    for (const QWidget* parent = widget.parentWidget(); parent && parent != window.parentWidget();
         parent = parent->parentWidget()) {
        const auto* area = qobject_cast<const QAbstractScrollArea*>(parent->parentWidget());
        if (area && area->viewport() == parent && area->horizontalScrollBarPolicy() != Qt::ScrollBarAlwaysOff)
            return false;
        const int left = widget.mapTo(parent, QPoint()).x();
        if (left < 0 || left + widget.width() > parent->width()) return true;
    }
    return false;
}

bool IsBehindTab(const QWidget& widget)
{
    const QWidget* pane = &widget;
    while (pane && !qobject_cast<const QDockWidget*>(pane))
        pane = pane->parentWidget();
    return pane && pane->visibleRegion().isEmpty();
}

QString CutTextOf(const QWidget& widget, const QWidget& window)
{
    if (const auto* label = qobject_cast<const QLabel*>(&widget))
        return IsCut(*label) || (!label->text().isEmpty() && IsOutside(widget, window)) ? label->text() : QString();
    if (const auto* button = qobject_cast<const QAbstractButton*>(&widget))
        return ShowsText(*button) && (IsCut(*button) || IsOutside(widget, window)) ? button->text() : QString();
    if (const auto* group = qobject_cast<const QGroupBox*>(&widget))
        return TextWidth(*group, group->title()) > group->width() ? group->title() : QString();
    if (const auto* list = qobject_cast<const QComboBox*>(&widget)) return CutItem(*list);
    if (const auto* header = qobject_cast<const QHeaderView*>(&widget)) return CutTitle(*header);
    return {};
}

void LayOut()
{
    for (int nested = 0; nested < 5; ++nested)
        QCoreApplication::sendPostedEvents(nullptr, QEvent::LayoutRequest);
}

bool FitsOnScreen(const QWidget& dialog)
{
    const int titleBar = dialog.fontMetrics().height() + 10;
    const QSize room = dialog.screen()->availableSize() - QSize(2, titleBar);
    return dialog.width() <= room.width() && dialog.height() <= room.height();
}

} // namespace

QStringList CutTexts(const QWidget& window)
{
    if (qobject_cast<const QMenu*>(&window) || qobject_cast<const QFileDialog*>(&window) ||
        window.inherits("QPageSetupDialog"))
        return {}; // Qt's own
    LayOut();
    QStringList cut;
    if (qobject_cast<const QDialog*>(&window) && !FitsOnScreen(window))
        cut << u"%1 × %2 pixels are too large"_s.arg(window.width()).arg(window.height());
    for (const QWidget* widget : window.findChildren<QWidget*>()) {
        if (!widget->isVisible() || widget->window() != window.window() || IsBehindTab(*widget)) continue;
        if (const QString text = CutTextOf(*widget, window);
            !text.isEmpty() && !text.contains("<img"_L1)) // a name, see MarkupName
            cut << u"%1 \"%2\" has %3 × %4, needs %5 × %6"_s.arg(QLatin1String(widget->metaObject()->className()), text)
                       .arg(widget->width())
                       .arg(widget->height())
                       .arg(widget->sizeHint().width())
                       .arg(widget->sizeHint().height());
    }
    return cut;
}
