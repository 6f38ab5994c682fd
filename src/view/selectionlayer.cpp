#include "view/selectionlayer.h"

#include "view/scopeview.h"

#include <QKeyEvent>
#include <QPainter>
#include <algorithm>
#include <cmath>

namespace {

// A grip is the set of edges that move. All of them together move the rectangle.
enum Edge { Left = 1, Top = 2, Right = 4, Bottom = 8, All = 15 };

Qt::CursorShape CursorOf(int grip)
{
    switch (grip) {
    case 0:
        return Qt::CrossCursor;
    case All:
        return Qt::SizeAllCursor;
    case Left:
    case Right:
        return Qt::SizeHorCursor;
    case Top:
    case Bottom:
        return Qt::SizeVerCursor;
    case Left | Top:
    case Right | Bottom:
        return Qt::SizeFDiagCursor;
    default:
        return Qt::SizeBDiagCursor;
    }
}

// Which of the edges along one axis is near a position. Small rectangles keep their middle free for moving.
int NearEdge(double position, double low, double high, int lowEdge, int highEdge)
{
    constexpr double kReach = 6;
    const double inside = std::min(kReach, (high - low) / 4);
    if (position >= low - kReach && position <= low + inside) return lowEdge;
    if (position <= high + kReach && position >= high - inside) return highEdge;
    return 0;
}

// Halves always go up, so that a way back rounds as the way there.
QPointF Rounded(QPointF point)
{
    return {std::floor(point.x() + 0.5), std::floor(point.y() + 0.5)};
}

} // namespace

bool SelectionLayer::IsOn() const
{
    return m_view.Mode() == MouseMode::ImageSelect && m_view.HasImage();
}

int SelectionLayer::GripAt(QPointF client) const
{
    constexpr double kReach = 6;
    if (!m_view.Selection()) return 0;
    const QRectF rect = m_view.Map().ToClient(*m_view.Selection());
    if (!rect.adjusted(-kReach, -kReach, kReach, kReach).contains(client)) return 0;
    const int grip = NearEdge(client.x(), rect.left(), rect.right(), Left, Right) |
                     NearEdge(client.y(), rect.top(), rect.bottom(), Top, Bottom);
    return grip ? grip : All;
}

// The rectangle when what is dragged has come to a point. Edges may pass each other.
QRectF SelectionLayer::Dragged(QPointF to, bool square) const
{
    const QSizeF image = m_view.Source().Size();
    const QPointF way = Rounded(to - m_pressed);
    if (m_grip == All) {
        return m_start.translated(std::clamp(way.x(), -m_start.left(), image.width() - m_start.right()),
                                  std::clamp(way.y(), -m_start.top(), image.height() - m_start.bottom()));
    }
    const bool fromRight = m_grip & Left, fromBottom = m_grip & Top;
    const QPointF fixed(fromRight ? m_start.right() : m_start.left(), fromBottom ? m_start.bottom() : m_start.top());
    QPointF moving(fromRight ? m_start.left() : m_start.right(), fromBottom ? m_start.top() : m_start.bottom());
    if (m_grip & (Left | Right)) moving.setX(std::clamp(moving.x() + way.x(), 0.0, image.width()));
    if (m_grip & (Top | Bottom)) moving.setY(std::clamp(moving.y() + way.y(), 0.0, image.height()));

    const bool isCorner = m_grip & (Left | Right) && m_grip & (Top | Bottom);
    if (square && isCorner) {
        const QPointF size = moving - fixed;
        const double roomX = size.x() < 0 ? fixed.x() : image.width() - fixed.x();
        const double roomY = size.y() < 0 ? fixed.y() : image.height() - fixed.y();
        const double side = std::min({std::max(std::abs(size.x()), std::abs(size.y())), roomX, roomY});
        moving = fixed + QPointF(std::copysign(side, size.x()), std::copysign(side, size.y()));
    }
    return QRectF(fixed, moving).normalized();
}

bool SelectionLayer::MousePress(const LayerMouse& mouse)
{
    if (!IsOn() || mouse.button != Qt::LeftButton) return false;
    m_before = m_view.Selection();
    m_grip = GripAt(mouse.client);
    m_pressed = mouse.image;
    m_drawing = m_grip == 0;
    if (m_drawing) {
        const QSizeF image = m_view.Source().Size();
        const QPointF corner = Rounded(mouse.image);
        m_pressed = {std::clamp(corner.x(), 0.0, image.width()), std::clamp(corner.y(), 0.0, image.height())};
        m_start = {m_pressed, QSizeF(0, 0)};
        m_grip = Right | Bottom;
        m_view.SetSelection(std::nullopt);
    } else {
        m_start = *m_before;
    }
    return true;
}

bool SelectionLayer::MouseMove(const LayerMouse& mouse)
{
    if (m_grip == 0) return false;
    m_view.SetSelection(Dragged(mouse.image, mouse.modifiers & Qt::ShiftModifier));
    return true;
}

bool SelectionLayer::MouseRelease(const LayerMouse& mouse)
{
    if (m_grip == 0) return false;
    if (mouse.button == Qt::LeftButton) m_grip = 0;
    return true;
}

void SelectionLayer::Abort()
{
    if (m_grip == 0) return;
    m_grip = 0;
    m_view.SetSelection(m_before);
}

bool SelectionLayer::KeyPress(QKeyEvent* event)
{
    if (!IsOn() || event->key() != Qt::Key_Escape) return false;
    if (m_grip != 0)
        Abort();
    else if (m_view.Selection())
        m_view.SetSelection(std::nullopt);
    else
        m_view.SetMode(MouseMode::Pan);
    return true;
}

std::optional<QCursor> SelectionLayer::Cursor(const LayerMouse& mouse)
{
    if (!IsOn()) return std::nullopt;
    if (m_grip != 0) return m_drawing ? Qt::CrossCursor : CursorOf(m_grip);
    return CursorOf(GripAt(mouse.client));
}

void SelectionLayer::Paint(QPainter& painter, const ViewMap& map, bool forSaving)
{
    if (forSaving || !m_view.Selection()) return;
    // Inside the selected pixels, dark dashes on white: visible on every picture.
    const QRectF rect = map.ToClient(*m_view.Selection());
    const QRectF frame(QPointF(std::floor(rect.left()), std::floor(rect.top())),
                       QPointF(std::ceil(rect.right()) - 1, std::ceil(rect.bottom()) - 1));
    painter.setPen(Qt::white);
    painter.drawRect(frame);
    QPen dashes(Qt::black, 1);
    dashes.setDashPattern({4, 4});
    painter.setPen(dashes);
    painter.drawRect(frame);
    if (!IsOn()) return;

    painter.setPen(Qt::black);
    painter.setBrush(Qt::white);
    const QPointF centre = frame.center();
    for (double x : {frame.left(), centre.x(), frame.right()})
        for (double y : {frame.top(), centre.y(), frame.bottom()})
            if (QPointF(x, y) != centre) painter.drawRect(QRectF(std::round(x) - 3, std::round(y) - 3, 6, 6));
}
