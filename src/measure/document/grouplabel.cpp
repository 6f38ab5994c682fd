/*
 * Builds, places and draws the label of a group. The text joins the name with the custom values,
 * and its rectangle starts at the mean of the members' reference points. An empty text means that
 * no label is shown; it is tested before the position is computed, which would divide by zero for
 * a group without members.
 */
#include "measure/document/grouplabel.h"

#include "measure/objects/labels.h"
#include "measure/objects/shapepainter.h"

#include <QFontMetricsF>

using namespace Qt::StringLiterals;

// Where an object counts for the place of its group's label.
static QPoint GetReferencePoint(const Mobj& object)
{
    const std::vector<QPoint>& points = object.Points();
    // For an angle with its first points at (10, 40) and (30, 80) this is (10, 80).
    if (object.Kind().objectClass == ObjectClass::Angle) return {points[0].x(), points[1].y()};
    return points[0];
}

static QPointF GetGroupLabelPos(const MeasureGroup& group)
{
    QPointF sum;
    for (const Mobj* member : group.members)
        sum += GetReferencePoint(*member);
    // In image pixels: members at (0, 0) and (10, 20) with the offset (2, 3) give (7, 13).
    return sum / double(group.members.size()) + group.labelOffset;
}

// Whether every line needs a caption.
static bool HasSeveralValues(const MeasureGroup& group)
{
    // The name isn't a value: "name" and one more key give false, "name" and two more give true.
    return std::ssize(group.labelKeys) - std::ranges::count(group.labelKeys, "name") > 1;
}

static QString BuildGroupValueText(const MeasureGroup& group, const CustomLabelSource* custom)
{
    if (!custom || group.type.isEmpty()) return {};
    QStringList lines;
    for (const auto& [caption, text] :
         custom->GetLabel({group.members.begin(), group.members.end()}, group.type, group.labelKeys))
        lines << (HasSeveralValues(group) ? u"%1: %2"_s.arg(caption, text) : text);
    return lines.join(u'\n');
}

QString BuildGroupLabelText(const MeasureGroup& group)
{
    if (group.missing > 0 || group.members.empty()) return {};
    const MeasureSettings& settings = group.members.front()->Scene().settings;
    // Hidden only while all members are being edited; moving a single one keeps the label.
    if (settings.defaults.hideMoving && std::ranges::all_of(group.members, &Mobj::isBeingEdited)) return {};
    const QString name = std::ranges::count(group.labelKeys, "name") > 0 ? group.GetLabel(settings) : QString();
    const QString values = BuildGroupValueText(group, settings.custom);
    if (name.isEmpty() || values.isEmpty()) return name + values;
    // A single value follows the name as "name=5"; several go below it, one captioned line each.
    return name + (HasSeveralValues(group) ? u'\n' : u'=') + values;
}

QRectF GroupLabelRect(const MeasureGroup& group, const QFont& font, double zoom, QPointF origin)
{
    const QString text = BuildGroupLabelText(group);
    if (text.isEmpty()) return {};
    return {GetGroupLabelPos(group) * zoom + origin, QFontMetricsF(font).size(0, text)};
}

void DrawGroupLabel(ShapePainter& painter, const MeasureGroup& group, const QFont& font)
{
    const QRectF rect = GroupLabelRect(group, font, painter.Zoom(), painter.Map({}));
    if (rect.isEmpty()) return;
    QPainter& canvas = painter.Painter();
    TextLayoutCache& texts = group.members.front()->Scene().texts;
    DrawLabelText(canvas, rect.topLeft(), BuildGroupLabelText(group), group.labelColor, font, texts);
    const bool framed = !painter.ForSaving() && std::ranges::all_of(group.members, &Mobj::selected);
    if (!framed) return;
    canvas.setPen(QPen(Qt::blue, 1, Qt::DotLine));
    canvas.setBrush(Qt::NoBrush);
    canvas.drawRect(rect);
}
