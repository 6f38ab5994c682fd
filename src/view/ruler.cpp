#include "view/ruler.h"

#include "view/scopeview.h"

#include <QPaintEvent>
#include <QPainter>
#include <cmath>

int ComputeRulerTickStep(const ViewMap& map)
{
    constexpr struct {
        int largest; // length of 100 image pixels on the screen
        int step;
    } kSteps[] = {{2, 500}, {4, 200}, {10, 100}, {50, 50}, {80, 20}, {200, 10}, {400, 5}, {800, 2}};
    const int length = int(map.scale * 100 + 1e-6);
    for (const auto& row : kSteps)
        if (length <= row.largest) return row.step;
    return 1;
}

CScopeRuler::CScopeRuler(Qt::Orientation orientation, CScopeView* view, QWidget* parent)
    : QWidget(parent), m_horizontal(orientation == Qt::Horizontal), m_view(view)
{
    if (m_horizontal)
        setFixedHeight(Width);
    else
        setFixedWidth(Width);
    QFont small = font();
    small.setPixelSize(10);
    setFont(small);
    connect(view, &CScopeView::ViewChanged, this, qOverload<>(&QWidget::update));
    connect(view, &CScopeView::PointerMoved, this, &CScopeRuler::MoveMark);
}

QRect CScopeRuler::MarkRect() const
{
    if (!m_mark) return {};
    return m_horizontal ? QRect(*m_mark - 4, 0, 9, Width) : QRect(0, *m_mark - 4, Width, 9);
}

void CScopeRuler::MoveMark(std::optional<QPointF> image)
{
    const QRect before = MarkRect();
    m_mark.reset();
    if (image) {
        const QPointF client = m_view->Map().ToClient(*image);
        m_mark = int(std::floor(m_horizontal ? client.x() : client.y()));
    }
    if (before == MarkRect()) return;
    update(before);
    update(MarkRect());
}

void CScopeRuler::paintEvent(QPaintEvent* event)
{
    // Both rulers in one: "along" runs with the ruler, "across" from its outer edge to the view.
    const auto at = [this](double along, double across) {
        return m_horizontal ? QPointF(along, across) : QPointF(across, along);
    };
    QPainter painter(this);
    painter.fillRect(event->rect(), palette().window());
    const QColor text = palette().color(QPalette::WindowText);
    QColor faint = text;
    faint.setAlphaF(0.5);
    painter.fillRect(QRectF(at(0, Width - 1), at(m_horizontal ? width() : height(), Width)), faint);

    if (m_view->HasImage()) {
        const int first = m_horizontal ? event->rect().left() : event->rect().top();
        const int last = m_horizontal ? event->rect().right() : event->rect().bottom();
        const ViewMap& map = m_view->Map();
        const double origin = m_horizontal ? map.origin.x() : map.origin.y();
        const int step = ComputeRulerTickStep(map);
        // A number stands behind its tick, so the major tick before the exposed part is drawn too.
        const int start = std::max(0, int((first - origin) / map.scale) / (10 * step) * 10);
        for (int tick = start;; ++tick) {
            const double position = std::floor(origin + double(tick) * step * map.scale);
            if (position > last) break;
            const int length = tick % 10 == 0 ? Width - 1 : tick % 5 == 0 ? 7 : 4;
            painter.fillRect(QRectF(at(position, Width - 1 - length), at(position + 1, Width - 1)), faint);
            if (tick % 10 == 0) DrawNumber(painter, position, QString::number(int64_t(tick) * step));
        }
    }
    if (m_mark) {
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(Qt::NoPen);
        painter.setBrush(palette().highlight());
        const double tip = *m_mark + 0.5;
        painter.drawPolygon(QPolygonF({at(tip - 4, Width - 8), at(tip + 4, Width - 8), at(tip, Width - 1)}));
    }
}

void CScopeRuler::DrawNumber(QPainter& painter, double position, const QString& number) const
{
    painter.save();
    if (m_horizontal) {
        painter.translate(position + 3, 10);
    } else { // reads upwards, and ends at its tick
        painter.translate(10, position + 3 + fontMetrics().horizontalAdvance(number));
        painter.rotate(-90);
    }
    painter.drawText(0, 0, number);
    painter.restore();
}
