#pragma once

#include "base/edition.h"

#include <QFrame>

// The product's name in the middle of the screen, while the main window is being built. It adds no time of its own.
class CSplashWnd : public QFrame {
public:
    explicit CSplashWnd(const Edition& edition);
    void ShowNow(); // returns once it is painted: the start-up runs no event loop

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    bool m_painted = false;
};
