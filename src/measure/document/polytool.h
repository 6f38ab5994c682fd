#pragma once

#include "measure/document/drawtool.h"

class Poly;

// Draws polygons and curves, freehand ones while the button is held. With Ctrl, clicks on a selected polygon add
// vertices to it; right clicks with Ctrl or Shift take them away.
class CPolyTool : public CDrawTool {
public:
    using CDrawTool::CDrawTool;

    void OnMouseMove(const ToolMouse& mouse, bool pressed) override;
    void OnLButtonUp(const ToolMouse& mouse) override;
    bool OnRButtonDown(const ToolMouse& mouse) override;
    bool OnKeyDown(int key, Qt::KeyboardModifiers keys, int count) override;
    std::optional<QCursor> Cursor(const ToolMouse& mouse) const override;

private:
    void Start(const ToolMouse& mouse) override;
    bool PointsAtVertices(const ToolMouse& mouse) const; // a click would edit the vertices of a polygon
    Poly* FreehandLine() const;                          // that is being drawn
    Poly* SelectedPolygon() const;                       // the only selected object, if its vertices can be edited
    void InsertVertex(Poly& polygon, const ToolMouse& mouse);
    void RemoveVertex(Poly& polygon, const ToolMouse& mouse);

    int m_vertex = -1; // that was just added to a polygon and follows the mouse
};
