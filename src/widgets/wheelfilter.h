#pragma once

#include <QObject>

class QScrollArea;
class QScrollBar;

// Lets the wheel scroll an area, instead of changing a setting that it happens to pass. A closed list never takes it;
// number fields and sliders do while they have the focus.
class WheelFilter : public QObject {
public:
    explicit WheelFilter(QScrollArea& area); // which owns it
    void Watch(const QWidget& page);         // what is on it now
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    QScrollBar& m_bar;
};
