#pragma once

#include "measure/document/tool.h"

// Draws a new object with a click for every point. Each kind of object knows itself how many points it needs; a right
// click ends those that take any number, and throws away what is too little.
class CDrawTool : public CTool {
public:
    CDrawTool(CMeasureDoc& doc, MeasureHost& host, MeasureMode mode) : CTool(doc, host), m_mode(mode) {}

    void OnLButtonDown(const ToolMouse& mouse) override;
    void OnMouseMove(const ToolMouse& mouse, bool pressed) override;
    bool OnDoubleClick(const ToolMouse& mouse) override;
    bool OnRButtonDown(const ToolMouse& mouse) override;
    bool OnKeyDown(int key, Qt::KeyboardModifiers keys, int count) override;
    std::optional<QCursor> Cursor(const ToolMouse& mouse) const override;

protected:
    bool IsPointOnImage(const ToolMouse& mouse) const;
    virtual void Start(const ToolMouse& mouse); // a click while nothing is being drawn
    virtual void OnFinished(Mobj&) {}           // called while it is still the tool's object

private:
    void AddPoint(Mobj& object, const ToolMouse& mouse);
    void Finish(Mobj& object);

    const MeasureMode m_mode;
    QPointF m_lastClick;
};

// Asks for the text once its box is drawn. A box that gets no text is removed.
class CTextTool : public CDrawTool {
public:
    using CDrawTool::CDrawTool;

private:
    void OnFinished(Mobj& object) override;
};
