/*
 * Turns clicks, moves and keys into the points of one object at a time. The first click creates
 * it, and it belongs to the current layer from then on, as the document's tool object; later
 * clicks add points until it takes no more or a right click ends it. Finish then completes it, for
 * a text only after its dialog.
 */
#include "measure/document/drawtool.h"

#include "measure/objects/text.h"

bool CDrawTool::IsPointOnImage(const ToolMouse& mouse) const
{
    return Contains(QRectF(m_doc.Scene().image), mouse.Pixel());
}

void CDrawTool::OnLButtonDown(const ToolMouse& mouse)
{
    if (!IsPointOnImage(mouse)) return m_host.Beep();
    m_lastClick = mouse.image;
    if (IsDrawing())
        AddPoint(*m_doc.ToolObject(), mouse);
    else
        Start(mouse);
}

void CDrawTool::Start(const ToolMouse& mouse)
{
    auto object = MakeMobj(m_doc.Scene(), m_mode);
    object->Begin(mouse.Pixel());
    Mobj& added = m_doc.AddObjectToCurrentLayer(std::move(object), false, m_customObject);
    m_doc.Selection().Select(&added, false, CMeasureSelection::Scope::Alone);
    m_doc.SetToolObject(added);
    // Kinds with a single point are complete with the click that began them, but pass through the
    // same steps before.
    if (added.Kind().points == 1) Finish(added);
}

void CDrawTool::AddPoint(Mobj& object, const ToolMouse& mouse)
{
    // Moves the open point to the click itself, which may differ from the last mouse move.
    object.TrackPoint(mouse.Pixel(), mouse.keys);
    const std::vector<QPoint>& points = object.Points();
    if (points.size() == 2 && points[0] == points[1]) return; // it would have no extent
    // False means that the object takes no further points.
    if (!object.AddPoint(mouse.Pixel(), mouse.keys)) return Finish(object);
    m_doc.NotifyChanged(object);
}

void CDrawTool::OnMouseMove(const ToolMouse& mouse, bool)
{
    if (!IsDrawing() || !IsPointOnImage(mouse)) return;
    m_doc.ToolObject()->TrackPoint(mouse.Pixel(), mouse.keys);
    m_doc.NotifyChanged(*m_doc.ToolObject());
}

// Two clicks at the same place count as one.
bool CDrawTool::OnDoubleClick(const ToolMouse& mouse)
{
    return PointDistance(mouse.image, m_lastClick) <= m_doc.Scene().HitTolerance();
}

bool CDrawTool::OnRButtonDown(const ToolMouse& mouse)
{
    if (!IsDrawing()) return false;
    Mobj& object = *m_doc.ToolObject();
    switch (object.RemoveLastPoint()) {
    case Mobj::DrawingEnd::Finished:
        Finish(object);
        break;
    case Mobj::DrawingEnd::GoesOn:
        // After the removal another point is the last one; it has to jump to the cursor.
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
    const bool aborts = IsDrawing() && (key == Qt::Key_Delete || key == Qt::Key_Escape);
    if (!aborts) return CTool::OnKeyDown(key, keys, count);
    AbortToolAction();
    return true;
}

// The user chooses how much of the image the cursor may cover.
std::optional<QCursor> CDrawTool::Cursor(const ToolMouse& mouse) const
{
    return IsPointOnImage(mouse) ? m_host.DrawingCursor() : QCursor(Qt::ArrowCursor);
}

void CTextTool::Finish(Mobj& object)
{
    object.finished = true; // it stays when another window comes to the front during the dialog
    m_host.Edit(object);
    // The reference may be dangling after the dialog, so nothing may touch the object before this
    // test.
    if (!m_doc.Contains(object)) return; // the image may have been replaced
    object.finished = !static_cast<const Text&>(object).GetText().isEmpty();
    if (object.finished)
        CDrawTool::Finish(object);
    else
        m_doc.DeleteObjects({&object});
}
