/*
 * Picks a round length for the scale bar and paints it with its label at the lower right. On the
 * screen it keeps to the visible part of the picture at a fixed size; in a capture it keeps to the
 * selection, if there is one, and grows with the canvas. The length is chosen separately from the
 * painting, from the scale in painted pixels alone.
 */
#include "capture/live/scalebar.h"

#include "capture/live/settings.h"
#include "view/scopeview.h"
#include "view/shell.h"

#include <QPainter>
#include <cmath>

using namespace Qt::StringLiterals;

ScaleBar ComputeLiveScaleBar(double pixelsPerUnit, const RulerUnit& unit, double sizeFactor)
{
    constexpr double kGoodLength = 150;
    // The wanted pixels divided by the pixels per unit give a length in units: 150 at 4 pixels per
    // unit are 37.5, which is then rounded. The scale must be above zero.
    const RoundLength length = NearestRoundLength(kGoodLength * sizeFactor / pixelsPerUnit);
    const double power = std::pow(10, std::abs(length.exponent));
    // Lengths below one unit are written as a fraction: digit 2 with exponent -2 gives "2/100" and
    // the unit in brackets. Digit 5 with exponent 1 gives "50".
    const QString text = length.exponent < 0 ? u"%1/%2(%3)"_s.arg(length.digit).arg(power, 0, 'f', 0).arg(unit.Name())
                                             : QString::number(length.digit * power, 'f', 0) + unit.Gap() + unit.Name();
    return {length.Value() * pixelsPerUnit, text};
}

ScaleBarLayer::ScaleBarLayer(const CScopeView& view, const Profile& profile, const RulerUnit& unit)
    : ViewLayer(LayerOrder::CameraRectangles), m_view(view), m_profile(profile), m_unit(unit)
{
    connect(&unit, &RulerUnit::Changed, this, &ScaleBarLayer::Repaint);
}

bool ScaleBarLayer::HasSavedMarks() const
{
    return m_profile.Get(CaptureSettings::kScaleBar) && !RulerUsesPixels(m_view, m_unit);
}

void ScaleBarLayer::Paint(QPainter& painter, const ViewMap& map, const ExportOptions* saved)
{
    if (!HasSavedMarks()) return;
    // In a capture it stands in the part that is kept, and grows with the picture so that it can be read in print.
    const QRectF image(QPointF(), m_view.Source().Size());
    const QRectF canvas(painter.viewport());
    const QRectF kept = m_view.Selection() ? map.ToClient(*m_view.Selection()) : canvas;
    // Cutting with the canvas keeps the bar in sight when the picture is larger than the window.
    const QRectF place = (saved ? kept : map.ToClient(image)) & canvas;
    // A saved canvas 1536 pixels high gives 2, which doubles font, margin and thickness. Up to 768
    // it stays 1.
    const double size = saved ? std::max(1.0, canvas.height() / 768) : 1;
    // The view's scale is included, so zooming can lead to another round length and label.
    const double pixelsPerUnit = m_view.Source().Scale() / m_unit.Factor() * map.scale;
    const ScaleBar bar = ComputeLiveScaleBar(pixelsPerUnit, m_unit, size);

    QFont font = painter.font();
    font.setPixelSize(int(std::lround(14 * size)));
    painter.setFont(font);
    const double margin = 16 * size, thick = 3 * size;
    const QRectF line(place.right() - margin - bar.pixels, place.bottom() - margin - thick, bar.pixels, thick);
    const double height = QFontMetricsF(font).height(), width = QFontMetricsF(font).horizontalAdvance(bar.text);
    QRectF text(line.center().x() - width / 2, line.top() - height, width, height);
    // A label wider than the bar is aligned with its right end and sticks out only to the left,
    // away from the edge.
    if (text.right() > line.right()) text.moveRight(line.right());
    // The dark backing covers bar and label and must come first, as both are painted over it.
    painter.fillRect((line | text).adjusted(-6 * size, -2 * size, 6 * size, 5 * size), QColor(0, 0, 0, 150));
    painter.fillRect(line, Qt::yellow);
    painter.setPen(Qt::yellow);
    painter.drawText(text, Qt::AlignCenter | Qt::TextDontClip, bar.text);
}
