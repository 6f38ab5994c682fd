#pragma once

#include <QObject>

// While it exists, screen readers can name every control. Those without a text or a label of their own are called by
// the text that stands before them in their layout, else by their tip, else by the title of the group, pane or window
// around them.
class ControlNames : public QObject {
public:
    ControlNames();
    bool eventFilter(QObject* watched, QEvent* event) override;
};
