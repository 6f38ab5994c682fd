#pragma once

#include <QObject>

// While it exists, Return means the marked button of a dialog on every desktop.
class DialogKeys : public QObject {
public:
    DialogKeys();
    bool eventFilter(QObject* watched, QEvent* event) override;
};
