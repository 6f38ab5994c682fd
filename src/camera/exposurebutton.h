#pragma once

#include <QPushButton>

// A value that reads as a right-aligned label, and becomes a button under the mouse and for the keyboard.
class CExposureButton : public QPushButton {
public:
    explicit CExposureButton(QWidget* parent = nullptr);
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return sizeHint(); }

protected:
    void paintEvent(QPaintEvent* event) override;
};
