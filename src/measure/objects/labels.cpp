#include "measure/objects/labels.h"

#include "measure/objects/shapepainter.h"
#include "measure/objects/shownvalue.h"
#include "platform/glossan/glossan.h"

#include <QCache>
#include <bit>
#include <cmath>

using namespace Qt::StringLiterals;

namespace {

const UnitTable& UnitsOf(const Mobj& object)
{
    return object.Scene().settings.units;
}

QString UnitOf(const Mobj& object, LabelItem item)
{
    const UnitTable& units = UnitsOf(object);
    switch (item) {
    case LabelItem::Eccentricity:
    case LabelItem::FlatnessRatio:
    case LabelItem::MeanIntensity:
    case LabelItem::Ncr:
        return {};
    case LabelItem::ProfileDegree:
    case LabelItem::Hollowness:
        return units.showUnit ? u"%"_s : QString();
    case LabelItem::Angle:
        return units.AppendAngleUnitSymbol({});
    case LabelItem::Area:
        return units.AppendAreaUnitLabel({}, object.Scene().IsCalibrated());
    default:
        return units.AppendUnitLabel({}, object.Scene().IsCalibrated());
    }
}

// Whether every line needs a caption.
bool LabelHasSeveralItems(const Mobj& object)
{
    constexpr LabelItems kNotCounted =
        Bit(LabelItem::Name) | Bit(LabelItem::SegmentLength) | Bit(LabelItem::SegmentDistance);
    const LabelItems items = object.look.labelItems;
    const size_t count = size_t(std::popcount(items & ~kNotCounted)) + object.labelKeys.size();
    return (items & Bit(LabelItem::WidthHeight)) || count > 1;
}

void AppendLabelItem(QStringList& lines, const Mobj& object, const QString& caption, const QString& text)
{
    lines << (LabelHasSeveralItems(object) ? u"%1: %2"_s.arg(caption, text) : text);
}

const char* CaptionKey(const Mobj& object, LabelItem item)
{
    const MeasureMode mode = object.GetMeasureMode();
    if (item == LabelItem::Perimeter && mode == MeasureMode::Polygon2) return "ids_sheet5"; // it is measured open
    if (item == LabelItem::Length && mode == MeasureMode::Curve1) return "ids_ttllength";
    return LabelItemKey(item);
}

// The values that stand at one place, a line for each.
QStringList GetLabelValues(const Mobj& object, LabelItems items)
{
    QStringList lines;
    const MeasuredValues values = object.GetValues();
    const ValueFormatter formatter(object, values);
    for (LabelItem item : GetKindPropertyIds(object.GetShapeKind())) {
        if (!(items & Bit(item))) continue;
        const auto append = [&](const char* key, const ShownValue& value) {
            if (!value.first) return;
            AppendLabelItem(lines, object, glossan_string(key), value.Text(UnitsOf(object)) + UnitOf(object, item));
        };
        if (item == LabelItem::WidthHeight) {
            append("ids_width", formatter.FormatWidth());
            append("ids_height", formatter.FormatHeight());
        } else {
            append(CaptionKey(object, item), formatter.FormatLabelItem(item));
        }
    }
    return lines;
}

void AppendCustomLabelItems(QStringList& lines, const Mobj& object)
{
    const CustomLabelSource* custom = object.Scene().settings.custom;
    if (!custom || object.labelKeys.empty()) return;
    for (const auto& [caption, text] : custom->GetLabel({&object}, {}, object.labelKeys))
        AppendLabelItem(lines, object, caption, text);
}

QString BuildLabelText(const Mobj& object, const LabelSpot& spot)
{
    const LabelItems items = spot.items & object.look.labelItems;
    const QString name = items & Bit(LabelItem::Name) ? object.GetDisplayName() : QString();
    const LabelItems others = items & ~Bit(LabelItem::Name);
    QStringList lines{spot.text};
    if (spot.text.isEmpty())
        lines = others != 0 && object.IsComplete() ? GetLabelValues(object, others) : QStringList();
    if (spot.items & Bit(LabelItem::Name) && object.IsComplete()) AppendCustomLabelItems(lines, object);
    const QString values = lines.join(u'\n');
    if (name.isEmpty() || values.isEmpty()) return name + values;
    return name + (LabelHasSeveralItems(object) ? u'\n' : u'=') + values;
}

QRectF PlaceLabelRect(QPointF anchor, QSizeF size, LabelSpot::Place place)
{
    const double above = place == LabelSpot::Above ? 1 : place == LabelSpot::Beside ? 0.5 : 0;
    return {anchor - QPointF(0, size.height() * above), size};
}

// How far the soft edge of the letters reaches.
int EdgeOf(const QFont& font)
{
    constexpr int kPartOfLetter = 16;
    return std::max(1, font.pixelSize() / kPartOfLetter);
}

// Light around dark letters and dark around light ones, so that they can be read on any image.
QImage PaintLabel(const QStaticText& text, const QColor& color, const QFont& font, double ratio)
{
    constexpr int kSoft = 150, kMiddle = 100;
    const int edge = EdgeOf(font), level = qGray(color.rgb()) < kMiddle ? 255 : 0;
    const QSizeF size = (text.size() + QSizeF(2 * edge, 2 * edge)) * ratio;
    QImage picture(QSize(int(std::ceil(size.width())), int(std::ceil(size.height()))),
                   QImage::Format_ARGB32_Premultiplied);
    picture.setDevicePixelRatio(ratio);
    picture.fill(Qt::transparent);
    QPainter canvas(&picture);
    canvas.setFont(font);
    canvas.setPen(QColor(level, level, level, kSoft));
    for (const QPoint side : {QPoint(0, 1), QPoint(2, 1), QPoint(1, 0), QPoint(1, 2)})
        canvas.drawStaticText(side * edge, text);
    canvas.setPen(color);
    canvas.drawStaticText(QPoint(edge, edge), text);
    return picture;
}

// Thousands of labels are the same from one frame to the next: what was painted is kept.
class LabelPictures {
public:
    QImage Get(const QString& text, QRgb color, const QFont& font, double ratio, TextLayoutCache& texts)
    {
        if (font != m_font || ratio != m_ratio) m_pictures.clear();
        m_font = font;
        m_ratio = ratio;
        if (const QImage* known = m_pictures.object({text, color})) return *known;
        const QImage picture = PaintLabel(texts.Get(text, font), QColor(color), font, ratio);
        m_pictures.insert({text, color}, new QImage(picture), picture.sizeInBytes());
        return picture;
    }

private:
    static constexpr qsizetype kMaxBytes = 64 << 20;
    QFont m_font;
    double m_ratio = 1;
    QCache<std::pair<QString, QRgb>, QImage> m_pictures{kMaxBytes};
};

} // namespace

void DrawLabelText(QPainter& canvas, QPointF at, const QString& text, QRgb color, const QFont& font,
                   TextLayoutCache& texts)
{
    thread_local LabelPictures pictures;
    const int edge = EdgeOf(font);
    canvas.drawImage(at - QPointF(edge, edge), pictures.Get(text, color, font, canvas.deviceTransform().m11(), texts));
}

bool IsLabelShown(const Mobj& object)
{
    const bool hidden = object.isBeingEdited && object.Scene().settings.defaults.hideMoving;
    return !hidden && (object.look.labelItems != 0 || !object.labelKeys.empty());
}

std::vector<PlacedLabel> PlaceLabels(const Mobj& object, const QFont& font, double zoom, QPointF origin)
{
    std::vector<PlacedLabel> labels;
    if (!IsLabelShown(object)) return labels;
    TextLayoutCache& texts = object.Scene().texts;
    for (const LabelSpot& spot : object.GetLabels()) {
        const QString text = BuildLabelText(object, spot);
        if (text.isEmpty()) continue;
        const QPointF anchor = (spot.anchor + object.labelOffsets[size_t(spot.offset)]) * zoom + origin;
        labels.push_back({text, PlaceLabelRect(anchor, texts.Get(text, font).size(), spot.place), spot.offset});
    }
    return labels;
}

void DrawLabels(ShapePainter& painter, const Mobj& object, const QFont& font, bool framed)
{
    QPainter& canvas = painter.Painter();
    for (const PlacedLabel& label : PlaceLabels(object, font, painter.Zoom(), painter.Map({}))) {
        DrawLabelText(canvas, label.rect.topLeft(), label.text, object.labelColor, font, object.Scene().texts);
        if (!framed) continue;
        canvas.setPen(QPen(Qt::blue, 1, Qt::DotLine));
        canvas.setBrush(Qt::NoBrush);
        canvas.drawRect(label.rect);
    }
}

QString LengthText(const Mobj& object, double length)
{
    return UnitsOf(object).AppendUnitLabel(UnitsOf(object).FormatNumber(length), object.Scene().IsCalibrated());
}

QFont LabelFont(const MeasureSettings& settings, double pixelsPerPoint)
{
    QFont font;
    font.setPixelSize(std::max(1, int(std::lround(settings.defaults.labelSize * pixelsPerPoint))));
    return font;
}
