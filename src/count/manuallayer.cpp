#include "count/manuallayer.h"

#include "count/counting.h"
#include "measure/panes/measurelayer.h"
#include "platform/glossan/glossan.h"
#include "view/imagelist.h"
#include "view/scopeview.h"
#include "view/stillimage.h"

// Above the camera's rectangles, which would take the clicks inside them.
ManualCountLayer::ManualCountLayer(CScopeView& view) : ViewLayer(LayerOrder::Calibration), m_view(view) {}

void ManualCountLayer::SetTool(std::optional<Tool> tool)
{
    m_tool = tool;
    if (TakesClicks() && m_view.Mode() == MouseMode::ImageSelect) m_view.SetMode(MouseMode::Pan); // it would come first
    emit Repaint();
}

void ManualCountLayer::Paint(QPainter& painter, const ViewMap& map, const ExportOptions* saved)
{
    if (m_tool && !saved) DrawMarks(painter, classes, map, {m_tool->showSequence});
}

bool ManualCountLayer::MousePress(const LayerMouse& mouse)
{
    if (!TakesClicks() || mouse.button != Qt::LeftButton) return false;
    if (auto* measurements = m_view.FindLayer<MeasureLayer>()) // the next keys are no longer meant for them
        measurements->Document().Selection().Clear();
    m_tool->erase ? EraseMark(mouse.client) : AddMark(m_view.PointInPixel(mouse.client));
    isExported = false;
    emit Repaint();
    emit MarksChanged();
    return true;
}

// A second mark on top of another, as by a double click, couldn't be seen, and the count would be too high.
void ManualCountLayer::AddMark(QPointF image)
{
    const QPoint pixel = PixelOf(image);
    const QPointF mark = QPointF(pixel) + QPointF(0.5, 0.5);
    std::vector<QPointF>& marks = classes[size_t(m_tool->currentClass)].marks;
    // Between two clicks the hand moves a little: on the screen, and perhaps into the next pixel of the image.
    const double nearest = std::max(3 / m_view.Map().scale, 2.0);
    const auto covers = [&](QPointF other) { return QLineF(other, mark).length() < nearest; };
    if (QRect(QPoint(), m_view.Source().Size()).contains(pixel) && std::ranges::none_of(marks, covers))
        marks.push_back(mark);
}

void ManualCountLayer::EraseMark(QPointF client)
{
    for (CountManualClass& each : classes) {
        const auto hit = std::ranges::find_if(each.marks, [&](QPointF mark) {
            return QLineF(MarkCentre(mark, m_view.Map()), client).length() <= std::clamp<int>(each.size, 2, 7);
        });
        if (hit == each.marks.end()) continue;
        each.marks.erase(hit);
        return;
    }
}

void ManualCountLayer::MarkExported()
{
    isExported = m_view.Still() || std::ranges::all_of(classes, [](auto& each) { return each.cropped.empty(); });
}

bool ManualCountLayer::MayLoseMarks(const CountManualClass& markClass) const
{
    return !isExported && (!markClass.marks.empty() || (!m_view.Still() && !markClass.cropped.empty()));
}

// Nobody wants to repeat hundreds of clicks. A live picture that goes on with another size keeps them.
QString ManualCountLayer::LossBy(ViewEnd end, const QList<CScopeView*>&) const
{
    const bool closes = end == ViewEnd::Closed || end == ViewEnd::ClosedByLogout;
    const auto mayLose = [this](const CountManualClass& each) { return MayLoseMarks(each); };
    if (!closes || std::ranges::none_of(classes, mayLose)) return {};
    return glossan_string("ids_marksnotsaved", {NameOf(m_view).remove(QLatin1String("[*]"))});
}

std::optional<QCursor> ManualCountLayer::Cursor(const LayerMouse&)
{
    if (!TakesClicks()) return std::nullopt;
    return m_tool->erase ? Qt::PointingHandCursor : Qt::CrossCursor;
}

// Moves the marks with the image.
void ManualCountLayer::OnImageMoved(const QTransform& moved)
{
    for (CountManualClass& each : classes)
        MoveMarks(each, moved, m_view.Source().Size());
    emit Repaint();
    emit MarksChanged();
}
