#include "widgets/toolkeys.h"

#include "platform/glossan/glossan.h"

#include <QToolBar>
#include <QToolButton>

void LetKeysReachTools(const QWidget& part)
{
    for (const QToolBar* bar : part.findChildren<QToolBar*>()) {
        for (QToolButton* button : bar->findChildren<QToolButton*>())
            button->setFocusPolicy(Qt::TabFocus);
        // Opens what has no room; without a tip, screen readers would call it by the pane's title.
        bar->findChild<QToolButton*>(QStringLiteral("qt_toolbar_ext_button"))->setToolTip(glossan_string("ids_more"));
    }
}
