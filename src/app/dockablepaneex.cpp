#include "app/dockablepaneex.h"

#include "platform/glossan/glossan.h"

#include <QContextMenuEvent>
#include <QMenu>

void CDockablePaneEx::contextMenuEvent(QContextMenuEvent* event)
{
    QMenu menu(this);
    for (const bool floats : {true, false}) {
        QAction* action = menu.addAction(glossan_string(floats ? "ids_panefloating" : "ids_panedocking"), this,
                                         [this, floats] { setFloating(floats); });
        action->setCheckable(true);
        action->setChecked(isFloating() == floats);
    }
    menu.addSeparator();
    menu.addAction(glossan_string("ids_panehide"), this, &QWidget::close);
    menu.exec(event->globalPos());
}
