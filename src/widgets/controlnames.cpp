#include "widgets/controlnames.h"

#include <QAbstractButton>
#include <QAbstractItemView>
#include <QApplication>
#include <QComboBox>
#include <QEvent>
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>
#include <QRegularExpression>
#include <QTabWidget>
#include <QToolBar>

using namespace Qt::StringLiterals;

namespace {

constexpr const char* kFound = "foundName"; // what this file has named, and may name anew

bool HasLetters(const QString& text)
{
    return std::ranges::any_of(text, [](QChar character) { return character.isLetter(); });
}

// "&Width:" as "Width:"
QString WithoutKey(const QString& text)
{
    static const QRegularExpression key(u"&(.)"_s);
    return QString(text).replace(key, u"\\1"_s);
}

// A label, a check box or the heading of a group.
QString CaptionOf(QLayoutItem* item)
{
    const QWidget* widget = item ? item->widget() : nullptr;
    if (!widget || widget->isHidden()) return {};
    QString text;
    if (const auto* label = qobject_cast<const QLabel*>(widget))
        text = label->buddy() ? WithoutKey(label->text()) : label->text();
    else if (const auto* button = qobject_cast<const QAbstractButton*>(widget); button && button->isCheckable())
        text = WithoutKey(button->text());
    return HasLetters(text) ? text : QString();
}

// What stands above a control is its heading if it is as wide, else it only explains one end of it.
QString CaptionInGrid(const QGridLayout& grid, int index)
{
    int row, column, rows, columns;
    grid.getItemPosition(index, &row, &column, &rows, &columns);
    QString caption;
    for (int left = column - 1; left >= 0 && caption.isEmpty(); --left)
        caption = CaptionOf(grid.itemAtPosition(row, left));
    for (int above = row - 1; above >= 0 && caption.isEmpty(); --above)
        if (QLayoutItem* item = grid.itemAtPosition(above, column);
            item == grid.itemAtPosition(above, column + columns - 1))
            caption = CaptionOf(item);
    return caption;
}

// In a column only what stands directly above belongs to an item.
QString CaptionInLine(const QLayout& line, int index)
{
    const auto* box = qobject_cast<const QBoxLayout*>(&line);
    const bool isColumn =
        box && (box->direction() == QBoxLayout::TopToBottom || box->direction() == QBoxLayout::BottomToTop);
    QString caption;
    while (index-- > 0 && caption.isEmpty()) {
        caption = CaptionOf(line.itemAt(index));
        if (isColumn) break;
    }
    return caption;
}

QString CaptionInForm(const QFormLayout& form, int index)
{
    int row;
    QFormLayout::ItemRole role;
    form.getItemPosition(index, &row, &role);
    return role == QFormLayout::FieldRole ? CaptionOf(form.itemAt(row, QFormLayout::LabelRole)) : QString();
}

QString CaptionBefore(const QLayout& layout, int index)
{
    if (qobject_cast<const QToolBar*>(layout.parentWidget())) return {}; // what stands there is another command
    if (const auto* grid = qobject_cast<const QGridLayout*>(&layout)) return CaptionInGrid(*grid, index);
    if (const auto* form = qobject_cast<const QFormLayout*>(&layout)) return CaptionInForm(*form, index);
    return CaptionInLine(layout, index);
}

// The layout that holds the widget itself, among this one and those within it.
const QLayout* LayoutOf(const QWidget& widget, const QLayout* layout)
{
    if (!layout || layout->indexOf(&widget) >= 0) return layout;
    for (int index = 0; index < layout->count(); ++index)
        if (const QLayout* found = LayoutOf(widget, layout->itemAt(index)->layout())) return found;
    return nullptr;
}

QString TitleOf(const QWidget& widget)
{
    if (const auto* group = qobject_cast<const QGroupBox*>(&widget)) return group->title();
    const QWidget* stack = widget.parentWidget();
    const auto* tabs = stack ? qobject_cast<const QTabWidget*>(stack->parentWidget()) : nullptr;
    if (const int page = tabs ? tabs->indexOf(&widget) : -1; page >= 0) return tabs->tabText(page);
    return widget.windowTitle().remove("[*]"_L1);
}

// What stands before the widget, or before what holds it, inside its group or page.
QString CaptionFor(const QWidget& control)
{
    for (const QWidget* widget = &control; !widget->isWindow() && TitleOf(*widget).isEmpty();
         widget = widget->parentWidget()) {
        if (widget != &control && !widget->accessibleName().isEmpty()) return widget->accessibleName();
        const QLayout* layout = LayoutOf(*widget, widget->parentWidget()->layout());
        int index = layout ? layout->indexOf(widget) : -1;
        while (layout) {
            if (const QString caption = CaptionBefore(*layout, index); !caption.isEmpty()) return caption;
            const auto* outer = qobject_cast<const QLayout*>(layout->parent());
            if (outer) index = outer->indexOf(layout);
            layout = outer;
        }
    }
    return {};
}

QString TitleAround(const QWidget& control)
{
    QString title;
    for (const QWidget* widget = &control; widget && title.isEmpty(); widget = widget->parentWidget())
        title = TitleOf(*widget);
    return title;
}

// The tip of a button tells what it does, that of a field only how to use it. Where there is no room, a letter stands
// for the caption, and the tip has the word.
QString FindName(const QWidget& control)
{
    const QString given = control.property(kFound).toBool() ? QString() : control.accessibleName();
    const QString tip = control.toolTip().section(u'\n', 0, 0);
    const QString caption = CaptionFor(control);
    const auto* button = qobject_cast<const QAbstractButton*>(&control);
    if (button && !button->text().isEmpty()) // such as "+" or "640 × 480"
        return (caption.isEmpty() ? TitleAround(control) : caption) + u' ' + button->text();
    for (const QString& name : {given, button || caption.size() == 1 ? tip : caption, caption, tip})
        if (!name.isEmpty()) return name;
    return TitleAround(control);
}

QLabel* LabelOf(const QWidget& control)
{
    for (auto* label : control.parentWidget()->findChildren<QLabel*>(Qt::FindDirectChildrenOnly))
        if (label->buddy() == &control) return label;
    return nullptr;
}

bool NeedsName(const QWidget& control)
{
    if (control.isWindow() || control.focusPolicy() == Qt::NoFocus || control.focusProxy()) return false;
    if (control.property(kFound).toBool()) return true; // what it was found in may have changed
    if (qobject_cast<const QLabel*>(&control)) return false;
    if (LabelOf(control)) return qobject_cast<const QAbstractItemView*>(&control); // Qt passes over the label of these
    const auto* button = qobject_cast<const QAbstractButton*>(&control);
    const bool isNamed = !control.accessibleName().isEmpty() || (button && HasLetters(button->text()));
    return !isNamed || qobject_cast<const QComboBox*>(&control);
}

// Here Qt gives a combo box its value as the name, and leaves it to a label to tell what it is.
void LabelComboBox(QComboBox& box, const QString& name)
{
    QLabel* label = LabelOf(box);
    if (!label) {
        label = new QLabel(box.parentWidget());
        label->hide();
        label->setBuddy(&box);
        QObject::connect(&box, &QObject::destroyed, label, &QObject::deleteLater);
    }
    label->setAccessibleName(name);
}

} // namespace

ControlNames::ControlNames()
{
    qApp->installEventFilter(this);
}

// Screen readers hear of a new focus after this event.
bool ControlNames::eventFilter(QObject* watched, QEvent* event)
{
    if (event->type() != QEvent::Show && event->type() != QEvent::FocusIn) return false;
    auto* control = qobject_cast<QWidget*>(watched);
    if (!control || !NeedsName(*control)) return false;
    const QString name = FindName(*control);
    if (name != control->accessibleName()) {
        control->setProperty(kFound, true);
        control->setAccessibleName(name);
    }
    if (auto* box = qobject_cast<QComboBox*>(control)) LabelComboBox(*box, name);
    return false;
}
