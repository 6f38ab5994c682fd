#pragma once

#include <QComboBox>
#include <QWheelEvent>

// A list that the wheel leaves as it is, so that nobody changes it by accident. The wheel scrolls what lies behind.
class SteadyList : public QComboBox {
public:
    explicit SteadyList(QWidget* parent = nullptr) : QComboBox(parent) { setFocusPolicy(Qt::StrongFocus); }

protected:
    void wheelEvent(QWheelEvent* event) override { event->ignore(); }
};
