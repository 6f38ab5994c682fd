#pragma once

#include "image/colormaps.h"

#include <QPainter>
#include <QWidget>

// Shows a pseudo-colour mapping, from black's colour at the left to white's.
class CPddllGradient : public QWidget {
public:
    void SetGradient(const ColorGradient& gradient)
    {
        m_gradient = gradient;
        update();
    }

protected:
    void paintEvent(QPaintEvent*) override
    {
        if (width() <= 3) return;
        QPainter painter(this);
        const ColorMapTable table = BuildColorMapTable(m_gradient, width(), 255);
        for (size_t x = 0; x < table.red.size(); ++x)
            painter.fillRect(int(x), 0, 1, height(), QColor(table.red[x], table.green[x], table.blue[x]));
        if (!table.red.empty()) return;
        painter.setPen(palette().color(QPalette::Mid));
        painter.drawRect(rect().adjusted(0, 0, -1, -1));
    }

private:
    ColorGradient m_gradient;
};
