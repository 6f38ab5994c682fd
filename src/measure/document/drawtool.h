#pragma once

#include "measure/document/tool.h"

class Poly;

// Draws a new object: a click for every point, or a freehand line while the button is held. Each kind of object knows
// itself how many points it needs; a right click ends those that take any number, and throws away what is too little.
// With Ctrl, clicks on a selected polygon add corners to it; right clicks with Ctrl or Shift take them away.
class CDrawTool : public CTool {
public:
    CDrawTool(CMeasureDoc& doc, MeasureHost& host, MeasureMode mode) : CTool(doc, host), m_mode(mode) {}

    void OnLButtonDown(const ToolMouse& mouse) override;
    void OnMouseMove(const ToolMouse& mouse, bool pressed) override;
    void OnLButtonUp(const ToolMouse& mouse) override;
    bool OnDoubleClick(const ToolMouse& mouse) override;
    bool OnRButtonDown(const ToolMouse& mouse) override;
    bool OnKeyDown(int key, Qt::KeyboardModifiers keys, int count) override;
    std::optional<QCursor> Cursor(const ToolMouse& mouse) const override;

private:
    bool IsPointOnImage(const ToolMouse& mouse) const;
    bool EditsVertices(const ToolMouse& mouse, Qt::KeyboardModifiers keys) const; // with any of these keys held
    void Start(const ToolMouse& mouse);
    void AddPoint(Mobj& object, const ToolMouse& mouse);
    void Finish(Mobj& object);
    Poly* FreehandLine() const;    // that is being drawn
    Poly* SelectedPolygon() const; // the only selected object, if its vertices can be edited
    void InsertVertex(Poly& polygon, const ToolMouse& mouse);
    void RemovePoint(Poly& polygon, const ToolMouse& mouse);

    const MeasureMode m_mode;
    QPointF m_lastClick;
    int m_vertex = -1; // that was just added to a polygon and follows the mouse
};
