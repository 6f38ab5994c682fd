#pragma once

#include <QComboBox>
#include <QWheelEvent>

// A list on a toolbar. The wheel stays with the image, so that nobody changes it by accident.
class ToolBarList : public QComboBox {
protected:
    using QComboBox::QComboBox;
    void wheelEvent(QWheelEvent* event) override { event->ignore(); }
};
