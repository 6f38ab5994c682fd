#include "count/manualclass.h"

#include "base/text.h"
#include "count/counting.h"
#include "platform/glossan/glossan.h"

#include <QPainter>

QColor DefaultClassColor(size_t index)
{
    return CountColorPopupColors().value(qsizetype(index), CountColorPopupColors().last());
}

QString ShownName(const CountManualClass& markClass)
{
    return markClass.name.isEmpty() ? glossan_string("ids_noname") : markClass.name;
}

size_t TotalMarks(const CountManualClasses& classes)
{
    size_t total = 0;
    for (const CountManualClass& each : classes)
        total += each.marks.size();
    return total;
}

void MoveMarks(CountManualClass& markClass, const QTransform& moved, QSize image)
{
    std::vector<QPointF> all = std::exchange(markClass.marks, {});
    for (const CroppedMark& each : std::exchange(markClass.cropped, {}))
        all.insert(all.begin() + std::min(each.index, all.size()), each.mark);
    for (size_t index = 0; index < all.size(); ++index) {
        const QPointF mark = moved.map(all[index]);
        if (QRect(QPoint(), image).contains(PixelOf(mark)))
            markClass.marks.push_back(mark);
        else
            markClass.cropped.push_back({index, mark});
    }
}

void ClearMarks(CountManualClass& markClass)
{
    markClass.marks.clear();
    markClass.cropped.clear();
}

QPoint MarkCentre(QPointF mark, const ViewMap& map)
{
    const QPointF centre = map.ToClient(mark);
    return {int(std::floor(centre.x())), int(std::floor(centre.y()))};
}

void DrawShape(QPainter& painter, ManualMarkShape shape, QPoint centre, int radius, const QColor& color)
{
    const int x = centre.x(), y = centre.y();
    const int left = x - radius, top = y - radius, right = x + radius, bottom = y + radius;
    const auto draw = [&](const QList<QPoint>& corners) { painter.drawPolygon(corners); };
    painter.setPen(color);
    painter.setBrush(color);
    switch (shape) {
    case ManualMarkShape::Square:
        return painter.fillRect(left, top, 2 * radius, 2 * radius, color);
    case ManualMarkShape::Triangle0:
        return draw({{x, top}, {left, bottom}, {right, bottom}});
    case ManualMarkShape::Triangle1:
        return draw({{x, bottom}, {left, top}, {right, top}});
    case ManualMarkShape::Triangle2:
        return draw({{left, top}, {left, bottom}, {right, y}});
    case ManualMarkShape::Triangle3:
        return draw({{right, bottom}, {right, top}, {left, y}});
    case ManualMarkShape::Diamond:
        return draw({{left, y}, {x, top}, {right, y}, {x, bottom}});
    default:
        return painter.drawEllipse(centre, radius, radius);
    }
}

void DrawMarks(QPainter& painter, const CountManualClasses& classes, const ViewMap& map, const MarkStyle& style)
{
    QFont font = painter.font();
    font.setWeight(style.weight);
    for (const CountManualClass& each : classes) {
        const int radius = std::max(1, MulDiv(each.size, style.percent, 100));
        const int points = std::max(1, MulDiv(each.size + 5, style.percent, 100));
        font.setPixelSize(MulDiv(points, 96, 72));
        painter.setFont(font);
        for (size_t number = 0; const QPointF mark : each.marks) {
            const QPoint centre = MarkCentre(mark, map);
            DrawShape(painter, each.shape, centre, radius, each.color);
            if (style.showSequence)
                painter.drawText(QRectF(centre.x() + 2 * radius, centre.y(), 0, 0), Qt::AlignVCenter | Qt::TextDontClip,
                                 QString::number(++number));
        }
    }
}
