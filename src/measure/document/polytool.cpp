/*
 * Turns mouse and key input into changes of polygons, curves and freehand lines. Start either
 * leaves the press to CDrawTool or, with Ctrl, adds a vertex to the selected polygon. The index of
 * that vertex stays in m_vertex until the button comes up, and meanwhile mouse moves drag it. Each
 * change to a shape is reported to the document by NotifyChanged.
 */
#include "measure/document/polytool.h"

#include "measure/objects/poly.h"

void CPolyTool::Start(const ToolMouse& mouse)
{
    m_vertex = -1;
    if (!mouse.keys.testFlag(Qt::ControlModifier))
        CDrawTool::Start(mouse);
    else if (Poly* polygon = SelectedPolygon())
        InsertVertex(*polygon, mouse);
}

void CPolyTool::OnMouseMove(const ToolMouse& mouse, bool pressed)
{
    Mobj* object = m_doc.ToolObject();
    // Outside the image nothing moves, so the shape keeps the last place it had inside.
    if (!object || !IsPointOnImage(mouse)) return;
    if (m_vertex >= 0) {
        if (object->DragHandle(m_vertex, mouse.Pixel(), mouse.keys)) m_doc.NotifyChanged(*object);
    } else if (Poly* line = FreehandLine(); line && pressed) {
        line->DrawOn(mouse.Pixel());
        m_doc.NotifyChanged(*line);
    } else {
        CDrawTool::OnMouseMove(mouse, pressed);
    }
}

void CPolyTool::OnLButtonUp(const ToolMouse& mouse)
{
    // The polygon was finished before, so it is released and not deleted. No object is being drawn
    // after that, and the method ends at the next check.
    if (std::exchange(m_vertex, -1) >= 0) m_doc.ForgetToolObject();
    Poly* line = FreehandLine();
    if (!line) return;
    if (!IsPointOnImage(mouse)) return m_host.Beep();
    line->AddPoint(mouse.Pixel(), mouse.keys); // it reaches to where the button came up
    m_doc.NotifyChanged(*line);
}

bool CPolyTool::OnRButtonDown(const ToolMouse& mouse)
{
    if (!PointsAtVertices(mouse)) return CDrawTool::OnRButtonDown(mouse);
    if (Poly* polygon = SelectedPolygon()) RemoveVertex(*polygon, mouse);
    // The click counts as handled even if there was no vertex to remove, so CDrawTool doesn't act
    // on it.
    return true;
}

// Delete only ends what it draws, and leaves the selection alone.
bool CPolyTool::OnKeyDown(int key, Qt::KeyboardModifiers keys, int count)
{
    if (key != Qt::Key_Delete) return CDrawTool::OnKeyDown(key, keys, count);
    AbortToolAction();
    return true;
}

std::optional<QCursor> CPolyTool::Cursor(const ToolMouse& mouse) const
{
    const Poly* polygon = PointsAtVertices(mouse) && IsPointOnImage(mouse) ? SelectedPolygon() : nullptr;
    if (polygon && polygon->GetHandleAt(mouse.image) >= 0) return QCursor(Qt::SizeAllCursor);
    return CDrawTool::Cursor(mouse);
}

void CPolyTool::InsertVertex(Poly& polygon, const ToolMouse& mouse)
{
    const int after = polygon.GetHandleAt(mouse.image);
    if (after < 0) return;
    m_vertex = polygon.InsertPoint(after, mouse.Pixel());
    if (m_vertex < 0) return m_host.Beep(); // it can't have more
    // OnMouseMove gets the polygon from ToolObject(), so without this the new vertex wouldn't
    // follow the mouse.
    m_doc.SetToolObject(polygon);
    m_doc.NotifyChanged(polygon);
}

void CPolyTool::RemoveVertex(Poly& polygon, const ToolMouse& mouse)
{
    const int corner = polygon.GetHandleAt(mouse.image);
    if (corner < 0) return;
    if (!polygon.RemovePoint(corner)) return m_host.Beep(); // it needs those that are left
    m_doc.NotifyChanged(polygon);
}

Poly* CPolyTool::FreehandLine() const
{
    auto* line = dynamic_cast<Poly*>(m_doc.DrawnObject());
    return line && line->IsFreehand() ? line : nullptr;
}

bool CPolyTool::PointsAtVertices(const ToolMouse& mouse) const
{
    // While something is being drawn, these keys are left to the drawing.
    return !IsDrawing() && (mouse.keys & (Qt::ControlModifier | Qt::ShiftModifier));
}

Poly* CPolyTool::SelectedPolygon() const
{
    if (m_doc.Selected().size() != 1) return nullptr;
    auto* polygon = dynamic_cast<Poly*>(m_doc.Selected().front());
    return polygon && polygon->HasEditableVertices() ? polygon : nullptr;
}
