/*
 * Makes the texts of the overlay and paints them as one block for a corner of the picture.
 * ComputeLiveScaleBar, OverlayDateText and ClarityFactor supply the contents, which the caller
 * gathers in a CornerText. PaintCornerText then lays out the lines that aren't empty, measures
 * them, paints them with the bar below and returns a stamp placed in the chosen corner.
 */
#include "capture/overlay/textoverlay.h"

#include "image/convert.h"
#include "view/ruler.h"

#include <QDateTime>
#include <QLocale>
#include <QPainter>
#include <cmath>

using namespace Qt::StringLiterals;

namespace {

struct TextLine {
    QString text;
    QRgb color;
    QFont font;
};

// By the shorter side: so it stays the same when the picture is turned, and fits into a narrow region.
QFont OverlayFont(int size, int weight, QSize picture)
{
    constexpr int kPixels[] = {12, 14, 17, 20, 25, 31, 40}; // in a picture of 768 rows
    constexpr QFont::Weight kWeights[] = {QFont::Normal, QFont::Bold, QFont::Black};
    QFont font(u"Sans Serif"_s);
    // In a picture of 1920 x 1080 the size 3 gives 20 * 1080 / 768 = 28 pixels. Shorter sides
    // count as 600, which keeps the smallest font at 9 pixels. Size and weight are used as indexes
    // unchecked, so they must be within 0 to 6 and 0 to 2.
    font.setPixelSize(kPixels[size] * std::max(std::min(picture.width(), picture.height()), 600) / 768);
    font.setWeight(kWeights[weight]);
    return font;
}

// From the top; the bar stands below the last one.
std::vector<TextLine> LinesOf(const CornerText& text)
{
    const MarkerText& style = text.style;
    const QFont font = OverlayFont(style.fontSize, style.fontWeight, text.area.size());
    const QFont scaleFont = OverlayFont(style.scaleFontSize, style.fontWeight, text.area.size());
    // The bar's label has to stay last, since the bar is drawn right below the last line.
    std::vector<TextLine> lines{{text.date, style.dateColor, font},
                                {text.clarity, style.clarityColor, font},
                                {text.magnification, style.scaleColor, scaleFont},
                                {text.bar.text, style.scaleColor, scaleFont}};
    std::erase_if(lines, [](const TextLine& line) { return line.text.isEmpty(); });
    return lines;
}

} // namespace

ScaleBar ComputeLiveScaleBar(double pixelsPerUnit, const ScaleUnit& unit, double sizeFactor)
{
    constexpr double kGoodLength = 150;
    // Looks for a round length near 150 pixels times sizeFactor. It divides by pixelsPerUnit,
    // which must be above 0.
    const RoundLength length = NearestRoundLength(kGoodLength * sizeFactor / pixelsPerUnit);
    const double power = std::pow(10, std::abs(length.exponent));
    // Lengths below one unit are written as a fraction: digit 2 with exponent -2 gives 2/100 and
    // the unit in brackets, digit 5 with exponent 1 gives 50.
    const QString text = length.exponent < 0 ? u"%1/%2(%3)"_s.arg(length.digit).arg(power, 0, 'f', 0).arg(unit.name)
                                             : QString::number(length.digit * power, 'f', 0) + unit.gap + unit.name;
    // The pixels come from the rounded length, not from the one looked for, so that bar and label
    // agree.
    return {length.Value() * pixelsPerUnit, text};
}

QString OverlayDateText(DateFormat format, const QDateTime& time)
{
    using enum DateFormat;
    if (format == None) return {};
    const auto length = format == Long || format == LongWithTime ? QLocale::LongFormat : QLocale::ShortFormat;
    const QString date =
        format == IsoWithTime ? time.date().toString(Qt::ISODate) : QLocale().toString(time.date(), length);
    // The time goes down to seconds, so a text with time changes once a second and one without
    // only with the day.
    return format == Short || format == Long ? date : date + u' ' + time.time().toString(Qt::ISODate);
}

double ClarityFactor(const PackedDib& image)
{
    constexpr int kRows = 64; // spread over the picture: enough to focus by, and cheap at any size
    // Without a neighbour to the right and below there would be nothing to count, and the mean
    // would divide by zero.
    if (image.Width() < 2 || image.Height() < 2) return 0;
    std::vector<uint32_t> row(size_t(image.Width())), below(row.size());
    int64_t sum = 0, count = 0;
    // The whole-number step makes kRows a rough figure: 1080 rows give a step of 16 and 68 rows
    // compared.
    for (int y = 0; y + 1 < image.Height(); y += std::max(1, image.Height() / kRows)) {
        ScreenColors(image, 0, y, image.Width(), row.data());
        ScreenColors(image, 0, y + 1, image.Width(), below.data());
        for (size_t x = 0; x + 1 < row.size(); ++x, count += 2) {
            const int across = qGreen(row[x + 1]) - qGreen(row[x]), down = qGreen(below[x]) - qGreen(row[x]);
            sum += across * across + down * down;
        }
    }
    // Only green is compared. If all differences are 51, the root is 51 and the result 51 * 1000 /
    // 255 = 200.
    return std::sqrt(double(sum) / double(count)) * 1000 / 255;
}

Stamp PaintCornerText(const CornerText& text)
{
    const std::vector<TextLine> lines = LinesOf(text);
    if (lines.empty()) return {};
    // Serves as the margin within the block and as the thickness of the bar; twice as much
    // separates the block from the picture's edge.
    const int space = std::max(2, lines.back().font.pixelSize() / 5);
    const QSize bar = text.bar.text.isEmpty() ? QSize(0, 0) : QSize(qRound(text.bar.pixels), space);
    QSize size = bar;
    for (const TextLine& line : lines) {
        const QFontMetrics metrics(line.font);
        size = {std::max(size.width(), metrics.horizontalAdvance(line.text)), size.height() + metrics.height()};
    }

    using enum TextPosition;
    const TextPosition position = text.style.position;
    const bool left = position == LeftTop || position == LeftBottom, top = position == LeftTop || position == RightTop;
    const auto startOf = [&](int width) { return space + (left ? 0 : size.width() - width); };
    QImage block = TransparentImage(size + QSize(2 * space, 2 * space));
    if (text.style.background != TextBackground::Transparent)
        block.fill(text.style.background == TextBackground::Black ? Qt::black : Qt::white);
    QPainter painter(&block);
    int y = space;
    // Has to step through the lines with the same metrics as the measuring loop above, or the text
    // would outgrow the block.
    for (const TextLine& line : lines) {
        const QFontMetrics metrics(line.font);
        painter.setFont(line.font);
        painter.setPen(QColor(line.color));
        painter.drawText(startOf(metrics.horizontalAdvance(line.text)), y + metrics.ascent(), line.text);
        y += metrics.height();
    }
    if (!bar.isEmpty()) painter.fillRect(QRect({startOf(bar.width()), y}, bar), QColor(text.style.scaleColor));
    painter.end();

    const QRect inner = text.area.adjusted(2 * space, 2 * space, -2 * space, -2 * space);
    // The + 1 is there because QRect::right() and bottom() name the last pixel inside. If inner
    // ends at 1909, a block 200 wide starts at 1710 and covers 1909 too.
    return {block, QPoint(left ? inner.left() : inner.right() + 1 - block.width(),
                          top ? inner.top() : inner.bottom() + 1 - block.height())};
}
