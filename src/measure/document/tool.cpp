/*
 * Holds what the tools share: letting go of the document's tool object, deleting, and the keys for
 * moving and selecting. MakeTool picks the tool class for a mode, and ToolMode keeps the current
 * mode together with the last drawing mode, emitting Changed when the mode changes.
 */
#include "measure/document/tool.h"

#include "measure/document/polytool.h"
#include "measure/document/selecttool.h"

CTool::~CTool()
{
    // The document must outlive the tool, since it is still called here.
    m_doc.ForgetToolObject();
}

void CTool::AbortToolAction()
{
    m_doc.ForgetToolObject();
    m_host.Repaint();
}

bool CTool::IsDrawing() const
{
    return m_doc.DrawnObject();
}

void CTool::DeleteSelected(bool prompt)
{
    // A copy of the list is handed over, so that it stays whole while the deletion changes the
    // selection.
    if (!m_doc.Selected().empty() && m_host.MayDelete(prompt)) m_doc.DeleteObjects(std::vector(m_doc.Selected()));
}

bool CTool::OnKeyDown(int key, Qt::KeyboardModifiers keys, int count)
{
    static const struct {
        int key;
        QPoint step;
    } arrows[] = {{Qt::Key_Left, {-1, 0}}, {Qt::Key_Right, {1, 0}}, {Qt::Key_Up, {0, -1}}, {Qt::Key_Down, {0, 1}}};
    for (const auto& arrow : arrows)
        if (key == arrow.key) {
            // Without a selection the arrow key counts as not handled, and the caller may use it.
            if (m_doc.Selected().empty()) return false;
            // The count scales the step: Left with a count of 3 moves by (-3, 0).
            m_doc.Selection().MoveSelected(arrow.step * count);
            return true;
        }
    if (key == Qt::Key_Delete) {
        DeleteSelected(!keys.testFlag(Qt::ShiftModifier));
        return true;
    }
    if (key == Qt::Key_A && keys.testFlag(Qt::ControlModifier)) {
        m_doc.Selection().SelectAll();
        return true;
    }
    return false;
}

std::unique_ptr<CTool> MakeTool(MeasureMode mode, CMeasureDoc& doc, MeasureHost& host, const MeasureGroup* customObject)
{
    switch (KindOf(mode).objectClass) {
    case ObjectClass::None:
    case ObjectClass::Scalebar: // a command inserts it
        return std::make_unique<CSelectTool>(doc, host);
    case ObjectClass::Poly:
        return std::make_unique<CPolyTool>(doc, host, mode, customObject);
    case ObjectClass::Text:
        return std::make_unique<CTextTool>(doc, host, mode, customObject);
    default:
        return std::make_unique<CDrawTool>(doc, host, mode, customObject);
    }
}

void ToolMode::SetMeasureMode(MeasureMode mode, const QByteArray& customType)
{
    if (mode == m_mode && customType == m_customType) return;
    m_customType = customType;
    // Only modes above Select are remembered, so Toggle can return to drawing.
    if (m_mode > MeasureMode::Select) m_last = m_mode;
    m_mode = mode;
    emit Changed();
}

void ToolMode::ForgetCustomType()
{
    m_customType.clear();
    if (m_last == MeasureMode::CustomObject) m_last = MeasureMode::None;
    if (m_mode != MeasureMode::CustomObject) return;
    m_mode = MeasureMode::Select; // the next right click goes back to the tool before it
    emit Changed();
}

void ToolMode::Toggle()
{
    if (m_mode > MeasureMode::Select)
        SetMeasureMode(MeasureMode::Select);
    else if (m_last != MeasureMode::None)
        SetMeasureMode(m_last);
}
