#include "widgets/toolkeys.h"

#include <QToolBar>
#include <QToolButton>

void LetKeysReachTools(const QWidget& part)
{
    for (const QToolBar* bar : part.findChildren<QToolBar*>())
        for (QToolButton* button : bar->findChildren<QToolButton*>())
            button->setFocusPolicy(Qt::TabFocus);
}
