#pragma once

#include <QObject>

class QAbstractScrollArea;
class QKeyEvent;

// Points at a view without a mouse: Alt and the arrows move the pointer, Space or Enter is the left button, and the
// Menu key the right one. With the button held, the arrows alone drag.
class KeyPointer : public QObject {
public:
    explicit KeyPointer(QAbstractScrollArea& view);

private:
    bool eventFilter(QObject* receiver, QEvent* event) override;
    bool OnKeyPress(const QKeyEvent& key);
    bool OnKeyRelease(const QKeyEvent& key);
    void ClickRight(Qt::KeyboardModifiers modifiers);
    QPoint BringPointer(QPoint step = {});

    QAbstractScrollArea& m_view;
    bool m_isPressed = false; // the left button
};
