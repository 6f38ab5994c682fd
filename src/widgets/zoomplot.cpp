#include "widgets/zoomplot.h"

#include "base/text.h"
#include "platform/glossan/glossan.h"
#include "widgets/icons.h"

#include <QMouseEvent>
#include <QPainter>
#include <QToolBar>

using namespace Qt::StringLiterals;

QString StatisticsText(const std::vector<CurveStatistics>& curves)
{
    QStringList maxima, minima, means, deviations;
    for (const CurveStatistics& curve : curves) {
        maxima << QString::number(curve.maximum);
        minima << QString::number(curve.minimum);
        means << NumberToText(curve.mean, 2);
        deviations << NumberToText(curve.deviation, 2);
    }
    const auto labelled = [](const char* key, const QStringList& values) -> QString {
        return glossan_string(key) + u": "_s + JoinNumbers(values);
    };
    return u"%1; %2; %3; %4"_s.arg(labelled("ids_smax", maxima), labelled("ids_smin", minima),
                                   labelled("ids_savg", means), labelled("ids_sstd", deviations));
}

void CZoomPlot::AddButton(QToolBar& bar, const char* icon, const QString& tip, std::function<void()> run,
                          std::function<bool()> enabled)
{
    QAction* action = bar.addAction(ProgramIcon(icon), tip, this, std::move(run));
    action->setObjectName(QLatin1String(icon));
    action->setEnabled(enabled());
    connect(this, &CZoomPlot::Changed, action, [=] { action->setEnabled(enabled()); });
}

void CZoomPlot::AddResetButton(QToolBar& bar)
{
    AddButton(
        bar, "zoom-original", glossan_string("ids_pb11"), [this] { ResetView(); }, [this] { return HasData(); });
}

void CZoomPlot::AddZoomButtons(QToolBar& bar)
{
    const struct {
        Qt::Orientation axis;
        QString name;
        const char *inIcon, *outIcon;
    } rows[] = {{Qt::Horizontal, u"X "_s, "zoom-in-x", "zoom-out-x"},
                {Qt::Vertical, u"Y "_s, "zoom-in-y", "zoom-out-y"}};
    for (const auto& row : rows) {
        const Qt::Orientation axis = row.axis;
        AddButton(
            bar, row.inIcon, row.name + glossan_string("ids_zoomin"), [=, this] { ZoomIn(axis); },
            [=, this] { return CanZoomIn(axis); });
        AddButton(
            bar, row.outIcon, row.name + glossan_string("ids_zoomout"), [=, this] { ZoomOut(axis); },
            [=, this] { return CanZoomOut(axis); });
    }
}

void CZoomPlot::Redraw()
{
    update();
    emit Changed();
}

// In a narrow window the letters get smaller before the end of the line is given up.
void CZoomPlot::DrawStatistics(QPainter& painter, const QRect& strip, const QString& text) const
{
    painter.save();
    painter.setPen(TextColor());
    for (QFont smaller = font(); painter.fontMetrics().horizontalAdvance(text) > strip.width();) {
        if (smaller.pointSizeF() <= 6) break;
        smaller.setPointSizeF(smaller.pointSizeF() - 0.5);
        painter.setFont(smaller);
    }
    painter.drawText(strip, Qt::AlignCenter, painter.fontMetrics().elidedText(text, Qt::ElideRight, strip.width()));
    painter.restore();
}

void CZoomPlot::ShowCursor(QPoint point)
{
    setCursor(m_panStart ? Qt::ClosedHandCursor : CanPanAt(point) ? Qt::OpenHandCursor : Qt::ArrowCursor);
}

void CZoomPlot::mousePressEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton || !CanPanAt(event->pos())) return;
    m_panStart = event->pos();
    BeginPan();
    ShowCursor(event->pos());
}

void CZoomPlot::mouseMoveEvent(QMouseEvent* event)
{
    if (!(event->buttons() & Qt::LeftButton)) m_panStart.reset(); // another window got the release
    if (m_panStart) ApplyDrag(*m_panStart, event->pos());
    ShowCursor(event->pos());
}

void CZoomPlot::mouseReleaseEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton || !m_panStart) return;
    ApplyDrag(*std::exchange(m_panStart, std::nullopt), event->pos());
    ShowCursor(event->pos());
}
