#include "harduse/idlehands.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QHelpEvent>
#include <QMenu>

namespace {

constexpr QKeyCombination kKeys[] = {
    Qt::CTRL | Qt::Key_C, Qt::CTRL | Qt::Key_X, Qt::CTRL | Qt::Key_V, Qt::CTRL | Qt::Key_A, Qt::Key_Delete,
    Qt::Key_Return,       Qt::Key_F2,           Qt::Key_Escape,       Qt::Key_Space,        Qt::Key_Home,
    Qt::Key_End,          Qt::Key_Up,           Qt::Key_Down,         Qt::Key_Left,         Qt::Key_Right,
};

// Not through the application: Return would also press the default button of its dialog.
void Press(QObject& view, QKeyCombination key)
{
    QKeyEvent press(QEvent::KeyPress, key.key(), key.keyboardModifiers());
    view.event(&press);
}

void PointAt(QWidget& widget, QPoint at)
{
    QHelpEvent tip(QEvent::ToolTip, at, widget.mapToGlobal(at));
    QApplication::sendEvent(&widget, &tip);
}

} // namespace

void PressKeysInLists(QWidget& window)
{
    for (const QPointer<QAbstractItemView>& view : Within<QAbstractItemView>(window))
        for (const bool chosen : {false, true})
            for (const QKeyCombination key : kKeys) {
                if (!view || view->focusPolicy() == Qt::NoFocus || !view->model()) break;
                if (!chosen) view->selectionModel()->clear();
                if (chosen && !view->currentIndex().isValid()) view->setCurrentIndex(view->model()->index(0, 0));
                Press(*view, key);
            }
}

void PointAtEverything(QWidget& window)
{
    for (const QPointer<QWidget>& widget : Within<QWidget>(window))
        if (widget && widget->isVisible()) PointAt(*widget, widget->rect().center());
    for (const QPointer<QAbstractItemView>& view : Within<QAbstractItemView>(window))
        for (int y = 5; view && view->isVisible() && y < view->viewport()->height(); y += 10)
            for (const int column : {1, 3, 5})
                PointAt(*view->viewport(), {view->viewport()->width() * column / 6, y});
    if (auto* menu = qobject_cast<QMenu*>(&window))
        for (QAction* action : menu->actions())
            PointAt(*menu, menu->actionGeometry(action).center());
}
