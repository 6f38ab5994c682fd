#pragma once

#include <QPushButton>
#include <array>

class QLineEdit;
class QSlider;

// What the dialogs about dyes share.

// The strip of all hues, from red to red.
class CGradient : public QWidget {
public:
    static constexpr int kHues = 360;
    static const std::array<QRgb, kHues>& GetColors();
    CGradient();

protected:
    void paintEvent(QPaintEvent*) override;
};

int NearestGradientIndex(QRgb color); // the first of several

// Adds the strip and, below it, the slider that chooses from it.
QSlider* AddHueSlider(QLayout& layout);

// A button that shows a colour.
class CExtraColorButton : public QPushButton {
public:
    explicit CExtraColorButton(QColor color = {}); // an invalid one leaves it empty
    void SetColor(QColor color);
    QSize sizeHint() const override;

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    QColor m_color;
};

// A colour, and beside it its red, green and blue in numbers.
class ColorReadout : public QWidget {
public:
    ColorReadout();
    void SetColor(QRgb color);
    CExtraColorButton* Button() const { return m_button; }

private:
    CExtraColorButton* m_button;
    QLineEdit* m_numbers;
};
