/*
 * Draws a ruler along an image view and, in a corner widget, the name of its unit.
 * ComputeRulerTicks chooses the ticks: steps of image pixels when the unit or the source has no
 * scale, else round lengths in the unit. The ruler repaints whole when the view, the unit or the
 * calibration changes, while a move of the pointer redraws only the old and new place of the mark.
 * Ticks count from the image's origin and go through PaintedFrom, which puts them on whole pixels
 * of the screen.
 */
#include "view/ruler.h"

#include "base/text.h"
#include "image/display.h"
#include "view/scopeview.h"
#include "view/shell.h"

#include <QPaintEvent>
#include <QPainter>
#include <cmath>

static QFont SmallFont(QFont font)
{
    font.setPixelSize(10);
    return font;
}

// The distance of the small ticks in image pixels; each tenth gets a number. At a scale of 0.5,
// 100 image pixels take 50 on the screen, so the step is 50: ticks are 25 apart there and numbers
// 250.
int ComputeRulerTickStep(const ViewMap& map)
{
    constexpr struct {
        int largest; // length of 100 image pixels on the screen
        int step;
    } kSteps[] = {{2, 500}, {4, 200}, {10, 100}, {50, 50}, {80, 20}, {200, 10}, {400, 5}, {800, 2}};
    // The cast cuts off, so the small addend keeps a product just below a whole number, such as
    // 0.29 * 100, from losing one.
    const int length = int(map.scale * 100 + 1e-6);
    for (const auto& row : kSteps)
        if (length <= row.largest) return row.step;
    return 1;
}

bool RulerUsesPixels(const CScopeView& view, const RulerUnit& unit)
{
    return unit.Factor() <= 0 || view.Source().Scale() <= 0;
}

double RoundLength::Value() const
{
    return digit * std::pow(10, exponent);
}

// Gives 1, 2 or 5 times a power of ten: 30 becomes 20, 40 becomes 50 and 76 becomes 100. The
// length must be above 0 for the logarithm.
RoundLength NearestRoundLength(double length)
{
    const double wanted = std::log10(length);
    const int exponent = int(std::floor(wanted + 0.125)); // from 7.5 on, the next 10 is nearer
    const double digits = std::pow(10, wanted - exponent);
    return {digits < 1.5 ? 1 : digits < 3.5 ? 2 : 5, exponent};
}

RulerTicks ComputeRulerTicks(const CScopeView& view, const RulerUnit& unit)
{
    if (RulerUsesPixels(view, unit)) {
        const int step = ComputeRulerTickStep(view.Map());
        return {double(step), 10.0 * step, 0};
    }
    constexpr double kGoodLength = 180;                          // of a major tick's distance on the screen
    const double pixels = view.Source().Scale() / unit.Factor(); // for a unit
    const RoundLength major = NearestRoundLength(kGoodLength / (pixels * view.Map().scale));
    // With 400 image pixels to a unit and a map scale of 1, the good length is 0.45 units, which
    // becomes 0.5. That makes 20 image pixels from tick to tick, numbers 0.5 apart, and one
    // decimal from the exponent of -1.
    return {major.Value() * pixels / 10, major.Value(), std::max(0, -major.exponent)};
}

QString RulerTicks::Number(int tick) const
{
    // Meant for multiples of ten, as the division drops the rest: tick 30 with a major distance of
    // 0.5 reads 1.5.
    return NumberToText(tick / 10 * major, decimals);
}

CScopeRuler::CScopeRuler(Qt::Orientation orientation, CScopeView* view, const RulerUnit& unit, QWidget* parent)
    : QWidget(parent), m_horizontal(orientation == Qt::Horizontal), m_view(view), m_unit(unit)
{
    if (m_horizontal)
        setFixedHeight(kWidth);
    else
        setFixedWidth(kWidth);
    setFont(SmallFont(font()));
    connect(view, &CScopeView::ViewChanged, this, qOverload<>(&QWidget::update));
    connect(view, &CScopeView::PointerMoved, this, &CScopeRuler::MoveMark);
    connect(&unit, &RulerUnit::Changed, this, qOverload<>(&QWidget::update));
    connect(&view->Source(), &ImageSource::Changed, this, [this](SourceChange change) {
        if (change == SourceChange::Calibration) update();
    });
}

QRect CScopeRuler::MarkRect() const
{
    if (!m_mark) return {};
    // The mark reaches 4 to each side; the half beyond leaves room for its smooth edges.
    const double from = *m_mark - 4.5;
    return (m_horizontal ? QRectF(from, 0, 9, kWidth) : QRectF(0, from, kWidth, 9)).toAlignedRect();
}

void CScopeRuler::MoveMark(std::optional<QPointF> image)
{
    // Taken before m_mark changes, or the old mark would stay on the screen.
    const QRect before = MarkRect();
    const std::optional<double> last = std::exchange(m_mark, {});
    if (image) {
        const QPointF client = m_view->Map().ToClient(*image);
        const double screen = devicePixelRatioF();
        // Put in the middle of a screen pixel, so that moves within the same one give an equal
        // value and repaint nothing.
        m_mark = (PixelBelow((m_horizontal ? client.x() : client.y()) * screen) + 0.5) / screen;
    }
    if (last == m_mark) return;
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
    painter.fillRect(QRectF(at(0, kWidth - 1), at(m_horizontal ? width() : height(), kWidth)), faint);

    if (m_view->HasImage()) {
        const int first = m_horizontal ? event->rect().left() : event->rect().top();
        const int end = 1 + (m_horizontal ? event->rect().right() : event->rect().bottom());
        const ViewMap& map = m_view->Map();
        const double origin = m_horizontal ? map.origin.x() : map.origin.y();
        const RulerTicks ticks = ComputeRulerTicks(*m_view, m_unit);
        const double spacing = ticks.distance * map.scale;
        // A number stands behind its tick, so the major tick before the exposed part is drawn too.
        const int start = std::max(0, int((first - origin) / spacing) / 10 * 10);
        // If the exposed part begins at 300, the origin is 20 and the spacing 8, the quotient of
        // 35 is cut to tick 30. No tick comes before the origin, but they run on past the end of
        // the image.
        for (int tick = start;; ++tick) {
            const double position = PaintedFrom(origin + tick * spacing, *this);
            if (position >= end) break;
            // Each tenth tick takes the full width, each fifth is 7 long and the others 4.
            const int length = tick % 10 == 0 ? kWidth - 1 : tick % 5 == 0 ? 7 : 4;
            painter.fillRect(QRectF(at(position, kWidth - 1 - length), at(position + 1, kWidth - 1)), faint);
            if (tick % 10 == 0) DrawNumber(painter, position, ticks.Number(tick));
        }
    }
    if (m_mark) {
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(Qt::NoPen);
        painter.setBrush(palette().highlight());
        painter.drawPolygon(
            QPolygonF({at(*m_mark - 4, kWidth - 8), at(*m_mark + 4, kWidth - 8), at(*m_mark, kWidth - 1)}));
    }
}

void CScopeRuler::DrawNumber(QPainter& painter, double position, const QString& number) const
{
    painter.save();
    if (m_horizontal) {
        painter.translate(position + 3, 10);
    } else { // reads upwards, and ends at its tick
        // Turned, the text runs upwards from here, so beginning its own width further down makes
        // it end 3 below the tick.
        painter.translate(10, position + 3 + fontMetrics().horizontalAdvance(number));
        painter.rotate(-90);
    }
    painter.drawText(0, 0, number);
    painter.restore();
}

CRulerCorner::CRulerCorner(const CScopeView& view, const RulerUnit& unit) : m_view(view), m_unit(unit)
{
    setFixedSize(CScopeRuler::kWidth, CScopeRuler::kWidth);
    setAlignment(Qt::AlignCenter);
    setFont(SmallFont(font()));
    connect(&unit, &RulerUnit::Changed, this, &CRulerCorner::ShowUnit);
    connect(&view.Source(), &ImageSource::Changed, this, [this](SourceChange change) {
        // Other pixels alone leave the scale, and so the unit, as it was.
        if (change != SourceChange::Pixels) ShowUnit();
    });
    ShowUnit();
}

void CRulerCorner::ShowUnit()
{
    // The same test as in ComputeRulerTicks, so the name is there only when the numbers are in
    // that unit.
    const QString unit = RulerUsesPixels(m_view, m_unit) ? QString() : m_unit.Name();
    setText(unit);
    setToolTip(unit); // a long one has no room
}
