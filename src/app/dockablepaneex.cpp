#include "app/dockablepaneex.h"

#include "app/focus.h"
#include "platform/glossan/glossan.h"

#include <QContextMenuEvent>
#include <QLayout>
#include <QMainWindow>
#include <QMenu>
#include <QToolBar>

using namespace Qt::StringLiterals;

CDockablePaneEx::CDockablePaneEx(QMainWindow& window, const QString& name, const QString& title, const QIcon& icon)
    : QDockWidget(title, &window), m_window(window), m_autoHideBar(new QToolBar(&window))
{
    setObjectName(name); // the stored layout knows it by this
    toggleViewAction()->setIcon(icon);

    QToolBar* bar = m_autoHideBar;
    bar->setObjectName(name + u"AutoHide"_s);
    bar->setMovable(false);
    bar->setIconSize({16, 16});
    bar->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
    bar->layout()->setContentsMargins({});
    bar->toggleViewAction()->setVisible(false);
    bar->addAction(icon, title, this, &CDockablePaneEx::Open);
    bar->hide();
    window.addToolBar(Qt::BottomToolBarArea, bar);
    connect(bar, &QToolBar::orientationChanged, bar, [bar](Qt::Orientation orientation) { // stays narrow at a side
        bar->setToolButtonStyle(orientation == Qt::Vertical ? Qt::ToolButtonIconOnly : Qt::ToolButtonTextBesideIcon);
    });
    connect(this, &QDockWidget::visibilityChanged, bar, [bar](bool visible) {
        if (visible) bar->hide();
    });
    connect(this, &QDockWidget::topLevelChanged, this, [this](bool floats) {
        if (!floats) raise(); // else it would vanish behind its neighbours
    });
}

void CDockablePaneEx::AutoHide()
{
    hide();
    // Both enumerations number the sides alike.
    m_window.addToolBar(Qt::ToolBarArea(m_window.dockWidgetArea(this)), m_autoHideBar);
    m_autoHideBar->show();
}

void CDockablePaneEx::Open()
{
    show();
    raise();
    GiveFocusTo(*widget());
}

bool CDockablePaneEx::IsAutoHidden() const
{
    return !m_autoHideBar->isHidden();
}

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
    menu.addAction(glossan_string("ids_paneautohide"), this, &CDockablePaneEx::AutoHide)->setEnabled(!isFloating());
    menu.addAction(glossan_string("ids_panehide"), this, &QWidget::close);
    menu.exec(event->globalPos());
}
