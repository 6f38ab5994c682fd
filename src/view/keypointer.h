#pragma once

#include <QObject>
#include <QPointer>

class QAbstractScrollArea;
class QKeyEvent;
class QLabel;
class QWidget;

// The pointer's place in a view that is shown. QCursor has no fractions, so on a scaled screen it doesn't know each
// pixel.
QPointF PointerIn(const QWidget& view);

// Points at a view without a mouse: Alt and the arrows move the pointer, Space or Enter is the left button, and the
// Menu key the right one. With the button held, the arrows alone drag. Where the desktop doesn't let a program move the
// pointer, a cross shows the place until the mouse moves.
class KeyPointer : public QObject {
public:
    explicit KeyPointer(QAbstractScrollArea& view);

private:
    bool eventFilter(QObject* receiver, QEvent* event) override;
    bool OnKeyPress(const QKeyEvent& key);
    bool OnKeyRelease(const QKeyEvent& key);
    void ClickRight(Qt::KeyboardModifiers modifiers);
    QPointF Place() const;
    QPointF BringPointer(QPoint step = {});
    void MoveCross(QPoint place);

    QAbstractScrollArea& m_view;
    QPointer<QLabel> m_cross;
    bool m_isPressed = false; // the left button
};
