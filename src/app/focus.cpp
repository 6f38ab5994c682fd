#include "app/focus.h"

#include <QScrollArea>
#include <QTabBar>

bool TakesTab(const QWidget& field)
{
    // Qt puts the tabs of panes that need none outside the window instead of hiding them.
    if (qobject_cast<const QTabBar*>(&field) && !field.parentWidget()->rect().intersects(field.geometry()))
        return false;
    return field.isVisible() && field.isEnabled() && !field.focusProxy() && (field.focusPolicy() & Qt::TabFocus);
}

void GiveFocus(QWidget& field, Qt::FocusReason reason)
{
    field.setFocus(reason);
    for (QWidget* around = field.parentWidget(); around; around = around->parentWidget())
        if (auto* area = qobject_cast<QScrollArea*>(around)) area->ensureWidgetVisible(&field);
}

void GiveFocusTo(QWidget& part)
{
    QWidget* const last = part.focusWidget();
    QWidget* field = last && TakesTab(*last) ? last : part.focusProxy();
    QWidget* const start = last ? last : &part;
    for (QWidget* next = start->nextInFocusChain(); !field && next != start; next = next->nextInFocusChain())
        if (part.isAncestorOf(next) && TakesTab(*next)) field = next;
    part.activateWindow(); // a pane may float
    if (field) GiveFocus(*field, Qt::ShortcutFocusReason);
}
