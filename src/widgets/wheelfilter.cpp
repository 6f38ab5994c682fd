#include "widgets/wheelfilter.h"

#include <QAbstractSpinBox>
#include <QApplication>
#include <QComboBox>
#include <QEvent>
#include <QScrollArea>
#include <QScrollBar>
#include <QSlider>

WheelFilter::WheelFilter(QScrollArea& area) : QObject(&area), m_bar(*area.verticalScrollBar()) {}

void WheelFilter::Watch(const QWidget& page)
{
    for (QWidget* child : page.findChildren<QWidget*>())
        if (qobject_cast<QSlider*>(child) || qobject_cast<QComboBox*>(child) ||
            qobject_cast<QAbstractSpinBox*>(child)) {
            child->setFocusPolicy(Qt::StrongFocus); // the wheel doesn't give it
            child->installEventFilter(this);
        }
}

bool WheelFilter::eventFilter(QObject* watched, QEvent* event)
{
    if (event->type() != QEvent::Wheel) return false;
    if (!qobject_cast<QComboBox*>(watched) && static_cast<QWidget*>(watched)->hasFocus()) return false;
    QApplication::sendEvent(&m_bar, event);
    return true;
}
