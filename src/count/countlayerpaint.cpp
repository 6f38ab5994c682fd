/*
 * Draws what a count has found over the picture: an overlay of the objects, their labels, and the
 * split line while it is drawn. Paint takes the preview if there is one, else the finished result.
 * Only the result gets labels, because they are read from m_result. Objects and labels are limited
 * to the part of the image in view.
 */
#include "count/countlayer.h"
#include "view/scopeview.h"

#include <QPainter>

void CountLayer::Paint(QPainter& painter, const ViewMap& map, const ExportOptions* saved)
{
    if (saved) return;
    if (m_preview) {
        PaintObjects(painter, map, *m_preview);
    } else if (m_result.segmentation) {
        PaintObjects(painter, map, *m_result.segmentation);
        UpdateSegmentationOverlay(painter, map);
    }
    if (!m_split) return;
    // The labels may have left the painter in Difference mode, which would distort both pens.
    painter.setCompositionMode(QPainter::CompositionMode_SourceOver);
    painter.setRenderHint(QPainter::Antialiasing);
    for (const QPen& pen : {QPen(Qt::black, 3), QPen(Qt::white, 1)}) { // visible on every picture
        painter.setPen(pen);
        painter.drawLine(map.ToClient(m_split->p1()), map.ToClient(m_split->p2()));
    }
}

void CountLayer::PaintObjects(QPainter& painter, const ViewMap& map, const SegmentationResult& objects) const
{
    // The overlay is made in device pixels and drawn in logical ones: at a ratio of 2, a visible
    // part of 400 x 300 gets an overlay of 800 x 600.
    const double screen = m_view.devicePixelRatioF();
    const QRectF visible = m_view.GetImageRect() & m_view.viewport()->rect();
    // Highlighted ids belong to the result, so they mean nothing in a preview.
    QImage overlay = objects.Overlay((visible.size() * screen).toSize(), map.ToImage(visible.topLeft()),
                                     map.scale * screen, m_preview ? std::span<const int>() : m_highlightedObjects);
    overlay.setDevicePixelRatio(screen);
    painter.drawImage(visible.topLeft(), overlay);
}

void CountLayer::UpdateSegmentationOverlay(QPainter& painter, const ViewMap& map) const
{
    if (m_counting.settings.segmentation.scene == CountScene::Phases) return; // they have no numbers
    // More labels than there is room for would hide each other and the picture: they appear on zooming in.
    const QRectF shown = m_view.GetImageRect() & m_view.viewport()->rect();
    // With a font height of 15 a label needs 450 square pixels, so a view of 900 x 600 has room
    // for 1200.
    const double roomForOne = 2 * std::pow(painter.fontMetrics().height(), 2);
    const auto maxLabels = size_t(std::max(100.0, shown.width() * shown.height() / roomForOne));
    const LabelMethod method = m_counting.settings.label;
    const std::vector<CountResultRecord>& objects = m_result.segmentation->objects;
    const QRectF visible = map.ToImage(shown);
    std::vector<const CountResultRecord*> labelled;
    const auto add = [&](const CountResultRecord& object) {
        // Takes one label more than fits, so that the check below can tell "too many" from "just
        // full".
        if (labelled.size() <= maxLabels && visible.contains(object.centre)) labelled.push_back(&object);
    };
    // Ids count from 1, positions in the vector from 0.
    for (const int id : m_highlightedObjects)
        add(objects[size_t(id) - 1]);
    if (m_highlightedObjects.empty() && method != LabelMethod::Highlighted) std::ranges::for_each(objects, add);
    if (labelled.size() > maxLabels) return;

    painter.setPen(Qt::white);
    // White in Difference mode inverts what lies below, so the text stands out without a colour of
    // its own.
    if (method != LabelMethod::Colored) painter.setCompositionMode(QPainter::CompositionMode_Difference);
    for (const CountResultRecord* object : labelled) {
        if (method == LabelMethod::Colored)
            painter.setPen(m_result.categories[size_t(object->category)].filter.labelcolor);
        painter.drawText(QRectF(map.ToClient(object->centre), QSizeF(0, 0)), Qt::AlignCenter | Qt::TextDontClip,
                         LabelOf(*object));
    }
}

QString CountLayer::LabelOf(const CountResultRecord& object) const
{
    const CountGlobalSettings& settings = m_counting.settings;
    if (settings.label == LabelMethod::Highlighted || settings.labeltype == LabelType::Index)
        return QString::number(object.id);
    const UnitTable& units = m_counting.calibration.Units();
    // Without a calibrated scale the factor is 1 and the values stay in pixels. At 0.5 units per
    // pixel, an area of 100 becomes 25 and a perimeter of 40 becomes 20.
    const double scale = UnitsPerPixel(units, m_view.Source().Scale()).value_or(1);
    return units.FormatNumber(settings.labeltype == LabelType::Area ? object.area * scale * scale
                                                                    : object.perimeter * scale);
}
