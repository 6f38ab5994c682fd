/*
 * Makes the cursors of the drawing tools once and hands them out by number. Those that Qt doesn't
 * have are painted into a transparent pixmap with the hot spot in its middle.
 */
#include "measure/panes/cursors.h"

#include <QPainter>
#include <QPixmap>

namespace {

constexpr int kSize = 32, kMiddle = 15;

QCursor MakeCursor(const std::function<void(QPainter&)>& draw)
{
    QPixmap pixmap(kSize, kSize);
    pixmap.fill(Qt::transparent);
    QPainter painter(&pixmap);
    draw(painter);
    // The painter has to let go of the pixmap before the cursor is made from it.
    painter.end();
    return QCursor(pixmap, kMiddle, kMiddle);
}

// White beside black, so that it shows on every image.
void DrawThinCross(QPainter& painter)
{
    constexpr int kOpen = 3;
    // White goes first, one pixel to the side, so that black stays whole where they cross. The
    // arms cover 0 to 12 and 18 to 30, which leaves five pixels open around the middle.
    for (const auto& [color, shift] : {std::pair(Qt::white, 1), std::pair(Qt::black, 0)}) {
        painter.setPen(color);
        const int at = kMiddle + shift;
        painter.drawLine(0, at, kMiddle - kOpen, at);
        painter.drawLine(kMiddle + kOpen, at, kSize - 2, at);
        painter.drawLine(at, 0, at, kMiddle - kOpen);
        painter.drawLine(at, kMiddle + kOpen, at, kSize - 2);
    }
}

} // namespace

const QCursor& MeasureCursor(int choice)
{
    // Built at the first call, as pixmaps need a running QGuiApplication.
    static const QCursor cursors[] = {Qt::CrossCursor, MakeCursor(DrawThinCross), MakeCursor([](QPainter& painter) {
                                          painter.setPen(Qt::black);
                                          painter.drawPoint(kMiddle, kMiddle);
                                      }),
                                      Qt::BlankCursor};
    // Numbers outside the range take the nearest end: -1 gives the cross, 7 the blank one.
    return cursors[std::clamp(choice, 0, int(std::size(cursors)) - 1)];
}
