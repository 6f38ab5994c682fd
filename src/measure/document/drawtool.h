#pragma once

#include "measure/document/tool.h"

// Draws a new object with a click for every point. Each kind of object knows itself how many points it needs; a right
// click ends those that take any number, and throws away what is too little.
class CDrawTool : public CTool {
public:
    // customObject: the prototype of that to which the new objects belong; null: to none.
    CDrawTool(CMeasureDoc& doc, MeasureHost& host, MeasureMode mode, const MeasureGroup* customObject)
        : CTool(doc, host), m_mode(mode), m_customObject(customObject)
    {
    }

    void OnLButtonDown(const ToolMouse& mouse) override;
    void OnMouseMove(const ToolMouse& mouse, bool pressed) override;
    bool OnDoubleClick(const ToolMouse& mouse) override;
    bool OnRButtonDown(const ToolMouse& mouse) override;
    bool OnKeyDown(int key, Qt::KeyboardModifiers keys, int count) override;
    std::optional<QCursor> Cursor(const ToolMouse& mouse) const override;

protected:
    bool IsPointOnImage(const ToolMouse& mouse) const;
    virtual void Start(const ToolMouse& mouse); // a click while nothing is being drawn
    virtual void Finish(Mobj& object) { m_doc.FinishObject(object); }

private:
    void AddPoint(Mobj& object, const ToolMouse& mouse);

    const MeasureMode m_mode;
    const MeasureGroup* m_customObject;
    QPointF m_lastClick;
};

// Asks for the text once its box is drawn. A box that gets no text is removed.
class CTextTool : public CDrawTool {
public:
    using CDrawTool::CDrawTool;

private:
    void Finish(Mobj& object) override;
};
