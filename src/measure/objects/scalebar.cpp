/*
 * Lays out, draws, hit-tests and stores a bar of known length with its texts. GetLayout does the
 * sizing for all of this: it places bar and texts unturned around the middle, in image pixels, and
 * gives the transform that turns them into place. Hit testing maps the point back through that
 * transform, while drawing repeats the same turn on the canvas with the zoom added. Thickness and
 * text size are percentages that become pixels through the height of the image. Save and Load have
 * to agree on the order of the fields, and Load also converts older records.
 */
#include "measure/objects/scalebar.h"

#include "base/text.h"
#include "measure/objects/record.h"
#include "measure/objects/shapepainter.h"

#include <QFontMetricsF>

namespace {

// Thickness and text size of 100 percent, as parts of the height of the image.
constexpr int kWidthPart = 8, kTextPart = 16, kWhole = 102400;
// Text of 16 points becomes 21.33 pixels, rounded to 21 in the layout.
constexpr double kPixelsPerPoint = 96.0 / 72;
constexpr int kMinPercent = 25, kMaxPercent = 400;
constexpr double kMargin = 3;

constexpr uint32_t kTransparent = 1, kCalibration = 0x40;
constexpr uint32_t kWeightFlags[] = {2, 4, 8};
// The middle kind of ticks has no bit of its own; it is what remains when neither of the others is
// set.
constexpr uint32_t kTickFlags[] = {0x10, 0, 0x20};

uint32_t FlagsOf(const ScaleBarLook& bar)
{
    // Ticks and weight are used as indexes here, so both must lie within 0 to 2. Weight 1 with
    // ticks 2 gives 4 and 0x20, together 0x24 before the other bits.
    return (bar.transparent ? kTransparent : 0) | (bar.showsCalibration ? kCalibration : 0) | kTickFlags[bar.ticks] |
           kWeightFlags[bar.weight];
}

void SetFlags(ScaleBarLook& bar, uint32_t flags)
{
    bar.transparent = flags & kTransparent;
    bar.showsCalibration = flags & kCalibration;
    // Whatever bits are read, ticks and weight come out within 0 to 2, as the tables indexed by
    // them need. If both tick bits are set, the first wins; without a known weight bit the weight
    // is 0.
    bar.ticks = flags & kTickFlags[0] ? 0 : flags & kTickFlags[2] ? 2 : 1;
    bar.weight = flags & kWeightFlags[1] ? 1 : flags & kWeightFlags[2] ? 2 : 0;
}

// Sizes were pixels once.
int PercentOf(int pixels, int part, int imageHeight)
{
    // The reverse of the sizing in GetLayout: with part 16 and a height of 1024, 32 pixels are 32
    // * 102400 / 16384 = 200 percent. A result out of range becomes 100 and not the nearest limit,
    // and so does an image without height.
    const int percent = imageHeight > 0 ? MulDiv(pixels, kWhole, imageHeight * part) : 0;
    return percent >= kMinPercent && percent <= kMaxPercent ? percent : 100;
}

} // namespace

// Where everything lies before it is turned, from the middle of the bar on, in image pixels.
struct Scalebar::Layout {
    double thickness = 0;
    QRectF bar;
    QFont font;
    QString text, calibration;
    QRectF textRect, calibrationRect;
    QTransform turn; // to image pixels

    bool IsShown() const { return bar.width() > 0; }
    QRectF Whole() const // with a margin
    {
        // Ticks reach a full thickness from the middle line but the bar just half of one, so the
        // other half is added here. With a thickness of 8 the bar spans -4 to 4, the ticks up to
        // -8 to 8, and this area -11 to 11.
        const double more = kMargin + thickness / 2;
        QRectF whole = bar.adjusted(-more, -more, more, more);
        for (const QRectF& rect : {textRect, calibrationRect})
            if (!rect.isEmpty()) whole |= rect.adjusted(-kMargin, 0, kMargin, 0);
        return whole;
    }
};

Scalebar::Scalebar(const ObjectScene& scene, MeasureMode mode)
    : Mobj(scene, mode), bar(scene.settings.defaults.scaleBar)
{
    // The width lives in the pen, in percent and not in pixels; GetLayout reads it from there.
    look.pen.width = bar.widthPercent;
}

int Scalebar::PixelLength() const
{
    constexpr double kLongest = 1e8; // a wrong calibration can ask for anything
    // Adding a half before the cut to int rounds to the nearest pixel. Without a scale the product
    // is 0, so a length in metres gives 0 and the bar isn't shown.
    return lengthPixels > 0 ? lengthPixels : int(std::clamp(lengthMetres * Scene().scale + 0.5, 0.0, kLongest));
}

QString Scalebar::FormatScaleBarText() const
{
    const UnitTable& units = Scene().settings.units;
    const bool inPixels = lengthPixels > 0;
    const QString number = inPixels                 ? QString::number(lengthPixels)
                           : Scene().IsCalibrated() ? units.FormatUnitValue(lengthMetres)
                                                    : QString();
    if (number.isEmpty()) return {};
    // Lengths in pixels take the first unit of the table whatever unit is current, so that entry
    // must stay the one for pixels.
    const LengthUnit& unit = inPixels ? units.units.front() : units.Current();
    return number + (units.unitSpacing ? QStringLiteral(" ") : QString()) + unit.abbreviation;
}

Scalebar::Layout Scalebar::GetLayout() const
{
    constexpr QFont::Weight kWeights[] = {QFont::Normal, QFont::Bold, QFont::Black};
    const int height = Scene().image.height(), length = PixelLength();
    Layout layout;
    // At a height of 1024, 100 percent gives 100 * 8 * 1024 / 102400 = 8 pixels. On very low
    // images the bar still keeps one pixel.
    layout.thickness = std::max(MulDiv(look.pen.width * kWidthPart, height, kWhole), 1);
    // The half is a whole number, so both ends lie on whole pixels from the middle: a length of
    // 101 runs from -50 to 51.
    layout.bar = QRectF(-(length / 2), -layout.thickness / 2, length, layout.thickness);
    layout.turn.translate(m_points[0].x(), m_points[0].y());
    // Added after the move, the turn is applied to points before it, so the bar turns about its
    // own middle in quarter turns.
    layout.turn.rotate(90 * bar.rotation);

    const double points = MulDiv(bar.sizePercent * kTextPart, height, kWhole);
    // Qt rejects a pixel size of 0, which a small image would otherwise ask for.
    layout.font.setPixelSize(std::max(1, int(std::lround(points * kPixelsPerPoint))));
    layout.font.setWeight(kWeights[bar.weight]);
    layout.text = FormatScaleBarText();
    // Without a text for the length the calibration is left out as well, and both rectangles stay
    // empty.
    if (layout.text.isEmpty()) return layout;
    const QFontMetricsF metrics(layout.font);
    const auto centered = [&](const QString& text, double top) {
        const double width = metrics.size(0, text).width();
        return QRectF(-width / 2, top, width, metrics.height());
    };
    layout.textRect = centered(layout.text, -layout.thickness - metrics.height());
    if (bar.showsCalibration) layout.calibration = Scene().calibration;
    if (!layout.calibration.isEmpty()) layout.calibrationRect = centered(layout.calibration, layout.thickness);
    return layout;
}

bool Scalebar::HitTest(QPointF at) const
{
    const Layout layout = GetLayout();
    if (!layout.IsShown()) return false;
    const QPointF place = layout.turn.inverted().map(at);
    const auto hits = [&](const QRectF& rect) { return HitTestRect(rect, place, {0, Scene().HitTolerance()}); };
    // An opaque bar is hit anywhere on its background. A transparent one is hit just on the bar
    // and the texts, not in the gaps between them.
    if (!bar.transparent) return hits(layout.Whole());
    return hits(layout.bar) || (!layout.textRect.isEmpty() && hits(layout.textRect)) ||
           (!layout.calibrationRect.isEmpty() && hits(layout.calibrationRect));
}

bool Scalebar::IsInsideRect(const QRectF& rect) const
{
    const QRectF extent = Extent();
    return Contains(rect, extent.topLeft()) && Contains(rect, extent.bottomRight());
}

QRectF Scalebar::Extent() const
{
    const Layout layout = GetLayout();
    // A bar without length still has an extent here, a small area around its point, although it is
    // neither drawn nor hit.
    return layout.turn.mapRect(layout.Whole());
}

void Scalebar::Draw(ShapePainter& painter) const
{
    const Layout layout = GetLayout();
    if (!layout.IsShown()) return;
    QPainter& canvas = painter.Painter();
    canvas.save();
    canvas.translate(painter.Map(m_points[0]));
    canvas.rotate(90 * bar.rotation);
    // From here on the units are image pixels around the middle of the bar, so the rectangles of
    // the layout fit unchanged at every zoom.
    canvas.scale(painter.Zoom(), painter.Zoom());
    if (!bar.transparent) canvas.fillRect(layout.Whole(), QColor(bar.background));
    canvas.setFont(layout.font);
    canvas.setPen(QColor(bar.textColor));
    canvas.drawText(layout.textRect, Qt::AlignHCenter | Qt::TextDontClip, layout.text);
    canvas.drawText(layout.calibrationRect, Qt::AlignHCenter | Qt::TextDontClip, layout.calibration);

    // Filled without smoothing, the bar ends exactly where its length does; the ticks lie within it.
    const double t = std::max(layout.thickness, 1 / painter.Zoom());
    // Ticks start a full thickness above the middle line. Kind 1 goes as far below it, while kind
    // 2 ends at the lower edge of the bar.
    const double left = layout.bar.left(), right = layout.bar.right(), below = bar.ticks == 1 ? t : t / 2;
    canvas.setRenderHint(QPainter::Antialiasing, false);
    canvas.fillRect(QRectF(left, -t / 2, right - left, t), QColor(look.pen.color));
    for (double x : {left, right - t})
        if (bar.ticks != 0) canvas.fillRect(QRectF(x, -t, t, t + below), QColor(look.pen.color));
    canvas.restore();
}

ShapeInfo Scalebar::FillShapeInfo() const
{
    return {.name = GetDisplayName()};
}

void Scalebar::Measure(MeasuredValues& values) const
{
    // In a unit, only what was given in metres has a length, and that isn't rounded to pixels.
    if (!Scene().IsCalibrated() && PixelLength() > 0) values.length = PixelLength();
    // At 1000 pixels in a metre, 0.0124 metres measure 12.4 here, while the bar is drawn 12 long.
    if (Scene().IsCalibrated() && lengthPixels < 1) values.length = lengthMetres * Scene().scale;
}

void Scalebar::Save(ByteWriter& record, QPoint) const
{
    // Load reads the fields in this order and with these widths; a change here needs a new version
    // there.
    record.Write(int32_t(bar.sizePercent));
    record.Write(ToColorRef(bar.textColor));
    record.Write(ToColorRef(bar.background));
    record.Write(lengthMetres);
    record.Write(int32_t(lengthPixels));
    record.Write(FlagsOf(bar));
    record.Write(int32_t(bar.rotation));
}

void Scalebar::Load(ByteReader& record, int version, size_t)
{
    constexpr int kLongest = 1 << 27;
    m_points = {m_corners[0]};
    const auto size = record.Read<int32_t>();
    bar.textColor = FromColorRef(record.Read<uint32_t>());
    bar.background = FromColorRef(record.Read<uint32_t>());
    lengthMetres = record.Read<double>();
    lengthPixels = record.Read<int32_t>();
    if (!std::isfinite(lengthMetres) || lengthPixels > kLongest) FailBlobRead();
    SetFlags(bar, record.Read<uint32_t>());
    // Older records have no turn, so nothing may be read for it. The mask keeps any stored number
    // within the four quarter turns.
    if (version >= 7) bar.rotation = record.Read<int32_t>() & 3;
    const int height = Scene().image.height();
    const bool isPercent = version >= 8;
    // Before version 8 sizes are converted by the height of the image that the scene has now, so
    // the scene needs its image before loading.
    bar.sizePercent = std::clamp(isPercent ? size : PercentOf(size, kTextPart, height), kMinPercent, kMaxPercent);
    look.pen.width = std::clamp(isPercent ? look.pen.width : PercentOf(look.pen.width, kWidthPart, height), kMinPercent,
                                kMaxPercent);
}
