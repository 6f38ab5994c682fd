#pragma once

#include <QPointer>
#include <QWidget>

// What a user does in a window without wanting anything in particular.
void PressKeysInLists(QWidget& window);  // also in tables and trees: with nothing chosen, and in the first row
void PointAtEverything(QWidget& window); // until its tip appears

template <class Widget> QList<QPointer<Widget>> Within(const QWidget& window) // some go when others are used
{
    QList<QPointer<Widget>> found;
    for (Widget* widget : window.findChildren<Widget*>())
        found << widget;
    return found;
}
