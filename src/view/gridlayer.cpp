#include "view/gridlayer.h"

#include "view/ruler.h"
#include "view/settings.h"
#include "view/shell.h"
#include "view/videoview.h"

#include <QPainter>
#include <cmath>

namespace {

// The 1, 2 or 5 x 10^n next below a length.
int RoundLengthBelow(double length)
{
    int best = 1;
    for (int64_t power = 1; power <= length; power *= 10)
        for (int digit : {1, 2, 5})
            if (digit * power <= length) best = int(digit * power);
    return best;
}

} // namespace

GridLayer::GridLayer(const CScopeView& view, const Profile& profile, const RulerUnit& unit)
    : ViewLayer(LayerOrder::Grid), m_view(view), m_profile(profile), m_unit(unit)
{
    connect(&unit, &RulerUnit::Changed, this, &GridLayer::Repaint);
}

double GridLayer::Distance() const
{
    const QSize size = m_view.Source().Size();
    const int longest = std::max(size.width(), size.height());
    switch (m_view.Grid()) {
    case GridMode::Automatic:
        return 10 * ComputeRulerTicks(m_view, m_unit).distance;
    case GridMode::Fine:
        return RoundLengthBelow(longest / 20.0);
    case GridMode::Coarse:
        return RoundLengthBelow(longest / 5.0);
    case GridMode::None:
        break;
    }
    return 0;
}

bool GridLayer::HasSavedMarks() const
{
    return IsVideo(m_view) && m_view.Grid() != GridMode::None && m_profile.Get(ViewSettings::kCaptureWithGrid);
}

void GridLayer::Paint(QPainter& painter, const ViewMap& map, const ExportOptions*)
{
    const double distance = Distance();
    if (distance <= 0) return;
    constexpr Qt::PenStyle kStyles[] = {Qt::SolidLine, Qt::DashLine, Qt::DotLine, Qt::DashDotLine};
    const int color = m_profile.Get(ViewSettings::kGridColor);
    painter.setPen(QPen(QColor(color & 0xFF, color >> 8 & 0xFF, color >> 16),
                        std::max(1, m_profile.Get(ViewSettings::kGridPixel)),
                        kStyles[m_profile.Get(ViewSettings::kGridStyle)], Qt::FlatCap));

    const QRectF image(QPointF(), m_view.Source().Size());
    const QRectF shown = map.ToImage(QRectF(painter.viewport())) & image;
    const QRectF edge = map.ToClient(shown);
    const auto first = [distance](double from) { return std::max(1.0, std::ceil(from / distance)) * distance; };
    for (double x = first(shown.left()); x < shown.right(); x += distance) {
        const double client = PaintedFrom(map.ToClient(QPointF(x, 0)).x(), *painter.device());
        painter.drawLine(QLineF(client, edge.top(), client, edge.bottom()));
    }
    for (double y = first(shown.top()); y < shown.bottom(); y += distance) {
        const double client = PaintedFrom(map.ToClient(QPointF(0, y)).y(), *painter.device());
        painter.drawLine(QLineF(edge.left(), client, edge.right(), client));
    }
}
