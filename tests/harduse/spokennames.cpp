#include "harduse/spokennames.h"

#include <QAccessible>
#include <QComboBox>

namespace {

// Qt calls a combo box by its value and leaves its name to a label, which the reader looks for, too.
QString SpokenName(QWidget& control)
{
    QAccessibleInterface* spoken = QAccessible::queryAccessibleInterface(&control);
    if (!qobject_cast<QComboBox*>(&control)) return spoken->text(QAccessible::Name);
    const auto labels = spoken->relations(QAccessible::Label);
    return labels.isEmpty() ? QString() : labels.first().first->text(QAccessible::Name);
}

// What Qt takes for a part of the layout is passed over, even when it gets the focus by the Tab key.
bool IsPassedOver(QWidget& control)
{
    return (control.focusPolicy() & Qt::TabFocus) &&
           QAccessible::queryAccessibleInterface(&control)->role() == QAccessible::Client;
}

} // namespace

QStringList NamelessControls(const QWidget& window)
{
    QStringList found;
    for (QWidget* control : window.findChildren<QWidget*>()) {
        if (!control->isVisible() || control->focusPolicy() == Qt::NoFocus || control->focusProxy()) continue;
        if (!SpokenName(*control).isEmpty() && !IsPassedOver(*control)) continue;
        found << QStringLiteral("%1 \"%2\" in %3 \"%4\"")
                     .arg(QLatin1String(control->metaObject()->className()), control->objectName(),
                          QLatin1String(control->parentWidget()->metaObject()->className()), window.windowTitle());
    }
    return found;
}
