#include "capture/live/focuslayer.h"

#include "capture/live/focusstatus.h"
#include "capture/live/livecamera.h"
#include "view/scopeview.h"

#include <QPainter>

namespace {
QSize CellSize(QSize picture, QSize grid)
{
    return QSize(picture.width() / grid.width(), picture.height() / grid.height()).expandedTo({1, 1});
}
} // namespace

QString FocusValueText(const LiveCamera& camera)
{
    constexpr const char* kKeys[] = {"ids_affocused", "ids_affocusing", "ids_afdefocus", "ids_up", "ids_down"};
    const CameraModelInfo& model = camera.Model();
    const int status = camera.GetFocusValue();
    if (KindOf(model.type) == CameraKind::Library && model.Has(CameraFlag::ReportingLens))
        return FocusStatusText(status);
    return status >= 1 && status <= int(std::size(kKeys)) ? glossan_string(kKeys[status - 1]) : QString();
}

int LiveGridCellFromPoint(QPoint point, QSize picture, QSize grid)
{
    if (grid.isEmpty()) return -1;
    const QSize cell = CellSize(picture, grid);
    return std::clamp(point.x() / cell.width(), 0, grid.width() - 1) +
           std::clamp(point.y() / cell.height(), 0, grid.height() - 1) * grid.width();
}

FocusLayer::FocusLayer(const CScopeView& view, LiveCamera& camera)
    : ViewLayer(LayerOrder::Grid), m_view(view), m_camera(camera)
{
    m_highlight.setSingleShot(true);
    m_highlight.setTimerType(Qt::PreciseTimer);
    m_highlight.callOnTimeout(this, &ViewLayer::Repaint);
    connect(&camera, &LiveCamera::Closed, &m_highlight, &QTimer::stop);
    connect(&camera, &LiveCamera::OptionChanged, this, [this](CameraOptionCode option) {
        if (option == CameraOptionCode::FocusValue) emit Repaint();
    });
}

bool FocusLayer::MousePress(const LayerMouse& mouse)
{
    const QSize picture = m_view.Source().Size();
    const int cell =
        LiveGridCellFromPoint({int(mouse.image.x()), int(mouse.image.y())}, picture, m_camera.Model().focusGrid);
    const bool isInside = QRectF(QPointF(), picture).contains(mouse.image);
    if (mouse.button != Qt::LeftButton || cell < 0 || !isInside || m_camera.IsFocusGroupCollapsed()) return false;
    m_camera.Put(CameraOptionCode::FocusCell, m_gridCell = cell);
    m_highlight.start(3000);
    emit Repaint();
    return false;
}

void FocusLayer::Paint(QPainter& painter, const ViewMap& map, const ExportOptions* saved)
{
    if (saved) return;
    painter.setPen(Qt::red);
    painter.setBrush(Qt::NoBrush);
    DrawSelectedGridCell(painter, map);
    DrawFocusValue(painter);
}

// Its label stands over it; in the first row, inside.
void FocusLayer::DrawSelectedGridCell(QPainter& painter, const ViewMap& map) const
{
    const QSize grid = m_camera.Model().focusGrid;
    if (!m_highlight.isActive() || grid.isEmpty()) return;
    const QSize size = CellSize(m_view.Source().Size(), grid);
    const int column = m_gridCell % grid.width(), row = m_gridCell / grid.width();
    const QRectF cell = map.ToClient(QRectF(QPointF(column * size.width(), row * size.height()), size));
    painter.drawRect(cell);
    painter.drawText(QRectF(cell.topLeft() + QPointF(2, 0), QSizeF(1, 1)),
                     Qt::TextDontClip | (row > 0 ? Qt::AlignBottom : Qt::AlignTop), glossan_string("ids_farea"));
}

void FocusLayer::DrawFocusValue(QPainter& painter) const
{
    constexpr int kMargin = 10;
    const QString text = FocusValueText(m_camera);
    if (text.isEmpty()) return;
    QFont bold = painter.font();
    bold.setBold(true);
    painter.setFont(bold);
    painter.drawText(m_view.viewport()->rect().adjusted(0, kMargin, -kMargin, 0), Qt::AlignTop | Qt::AlignRight, text);
}
