#include "measure/document/drawtool.h"

#include "measure/objects/poly.h"
#include "measure/objects/text.h"

bool CDrawTool::IsPointOnImage(const ToolMouse& mouse) const
{
    return Contains(QRectF(m_doc.Scene().image), mouse.Pixel());
}

void CDrawTool::OnLButtonDown(const ToolMouse& mouse)
{
    if (!IsPointOnImage(mouse)) return m_host.Beep();
    m_lastClick = mouse.image;
    m_vertex = -1;
    if (IsDrawing())
        AddPoint(*m_doc.ToolObject(), mouse);
    else if (!EditsVertices(mouse, Qt::ControlModifier))
        Start(mouse);
    else if (Poly* polygon = SelectedPolygon())
        InsertVertex(*polygon, mouse);
}

void CDrawTool::Start(const ToolMouse& mouse)
{
    auto object = MakeMobj(m_doc.Scene(), m_mode);
    object->Begin(mouse.Pixel());
    const bool isWhole = object->Kind().points == 1;
    Mobj& added = m_doc.AddObjectToCurrentLayer(std::move(object), isWhole);
    m_doc.Select(&added, false, CMeasureDoc::Scope::Alone);
    if (!isWhole) m_doc.SetToolObject(added);
}

void CDrawTool::AddPoint(Mobj& object, const ToolMouse& mouse)
{
    object.TrackPoint(mouse.Pixel(), mouse.keys);
    const std::vector<QPoint>& points = object.Points();
    if (points.size() == 2 && points[0] == points[1]) return; // it would have no extent
    if (!object.AddPoint(mouse.Pixel(), mouse.keys)) return Finish(object);
    m_doc.NotifyChanged(object);
}

void CDrawTool::Finish(Mobj& object)
{
    object.MarkChanged();
    m_doc.NotifyChanged(object);
    if (object.Kind().objectClass == ObjectClass::Text) {
        m_host.Edit(object); // it is still to be written
        const auto* text = static_cast<const Text*>(m_doc.ToolObject());
        if (text && text->GetText().isEmpty()) m_doc.DeleteObjects({&object});
    }
    m_doc.ForgetToolObject();
}

void CDrawTool::OnMouseMove(const ToolMouse& mouse, bool pressed)
{
    Mobj* object = m_doc.ToolObject();
    if (!object || !IsPointOnImage(mouse)) return;
    if (m_vertex >= 0) {
        if (object->DragHandle(m_vertex, mouse.Pixel(), mouse.keys)) m_doc.NotifyChanged(*object);
        return;
    }
    if (!IsDrawing()) return;
    if (Poly* line = FreehandLine(); line && pressed)
        line->DrawOn(mouse.Pixel());
    else
        object->TrackPoint(mouse.Pixel(), mouse.keys);
    m_doc.NotifyChanged(*object);
}

void CDrawTool::OnLButtonUp(const ToolMouse& mouse)
{
    if (m_vertex >= 0) m_doc.ForgetToolObject();
    m_vertex = -1;
    if (!FreehandLine() || !IsPointOnImage(mouse)) return;
    m_doc.ToolObject()->AddPoint(mouse.Pixel(), mouse.keys); // it reaches to where the button came up
    m_doc.NotifyChanged(*m_doc.ToolObject());
}

// At one place it is one click.
bool CDrawTool::OnDoubleClick(const ToolMouse& mouse)
{
    return PointDistance(mouse.image, m_lastClick) <= m_doc.Scene().HitTolerance();
}

bool CDrawTool::OnRButtonDown(const ToolMouse& mouse)
{
    if (!IsDrawing()) {
        if (!EditsVertices(mouse, Qt::ControlModifier | Qt::ShiftModifier)) return false;
        if (Poly* polygon = SelectedPolygon()) RemovePoint(*polygon, mouse);
        return true;
    }
    Mobj& object = *m_doc.ToolObject();
    switch (object.RemoveLastPoint()) {
    case Mobj::DrawingEnd::Finished:
        Finish(object);
        break;
    case Mobj::DrawingEnd::GoesOn:
        object.TrackPoint(mouse.Pixel(), mouse.keys);
        m_doc.NotifyChanged(object);
        break;
    case Mobj::DrawingEnd::TooFew:
        AbortToolAction();
    }
    return true;
}

bool CDrawTool::OnKeyDown(int key, Qt::KeyboardModifiers keys, int count)
{
    const bool keepsSelection = KindOf(m_mode).objectClass == ObjectClass::Poly; // Delete only ends what it draws
    const bool aborts = key == Qt::Key_Delete ? IsDrawing() || keepsSelection : key == Qt::Key_Escape && IsDrawing();
    if (!aborts) return CTool::OnKeyDown(key, keys, count);
    AbortToolAction();
    return true;
}

void CDrawTool::InsertVertex(Poly& polygon, const ToolMouse& mouse)
{
    const int after = polygon.GetHandleAt(mouse.image);
    if (after < 0) return;
    m_vertex = polygon.InsertPoint(after, mouse.Pixel());
    if (m_vertex < 0) return m_host.Beep(); // it can't have more
    m_doc.SetToolObject(polygon);
    m_doc.NotifyChanged(polygon);
}

void CDrawTool::RemovePoint(Poly& polygon, const ToolMouse& mouse)
{
    const int corner = polygon.GetHandleAt(mouse.image);
    if (corner < 0) return;
    if (!polygon.RemovePoint(corner)) return m_host.Beep(); // it needs those that are left
    m_doc.NotifyChanged(polygon);
}

Poly* CDrawTool::FreehandLine() const
{
    auto* line = IsDrawing() ? dynamic_cast<Poly*>(m_doc.ToolObject()) : nullptr;
    return line && line->IsFreehand() ? line : nullptr;
}

bool CDrawTool::EditsVertices(const ToolMouse& mouse, Qt::KeyboardModifiers keys) const
{
    return KindOf(m_mode).objectClass == ObjectClass::Poly && !IsDrawing() && (mouse.keys & keys);
}

Poly* CDrawTool::SelectedPolygon() const
{
    if (m_doc.Selected().size() != 1) return nullptr;
    auto* polygon = dynamic_cast<Poly*>(m_doc.Selected().front());
    return polygon && polygon->HasEditableVertices() ? polygon : nullptr;
}

// The user chooses how much of the image the cursor may cover.
std::optional<QCursor> CDrawTool::Cursor(const ToolMouse& mouse) const
{
    if (!IsPointOnImage(mouse)) return QCursor(Qt::ArrowCursor);
    const Poly* polygon = EditsVertices(mouse, Qt::ControlModifier | Qt::ShiftModifier) ? SelectedPolygon() : nullptr;
    if (polygon && polygon->GetHandleAt(mouse.image) >= 0) return QCursor(Qt::SizeAllCursor);
    return m_host.DrawingCursor();
}
