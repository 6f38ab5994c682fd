#pragma once

#include "measure/custom/definitions.h"
#include "measure/document/tool.h"

// Draws one of the user's own kinds of objects: its members one after the other, each with its own tool. With the last
// of them they belong together, and the next object begins. What isn't drawn to its end goes as a whole.
class CMeaobjTool : public CTool {
public:
    CMeaobjTool(CMeasureDoc& doc, MeasureHost& host, CustomObjectType type);
    ~CMeaobjTool() override;

    void OnLButtonDown(const ToolMouse& mouse) override;
    void OnMouseMove(const ToolMouse& mouse, bool pressed) override;
    void OnLButtonUp(const ToolMouse& mouse) override;
    bool OnDoubleClick(const ToolMouse& mouse) override;
    bool OnRButtonDown(const ToolMouse& mouse) override;
    bool OnKeyDown(int key, Qt::KeyboardModifiers keys, int count) override;
    void AbortToolAction() override;
    void DrawRubberBand(ShapePainter& painter) const override { m_member->DrawRubberBand(painter); }
    std::optional<QCursor> Cursor(const ToolMouse& mouse) const override { return m_member->Cursor(mouse); }

private:
    void BeginMember();
    bool Pass(const std::function<bool(CTool&)>& event); // to the member's tool, and see what became of it
    void AddMemberObject(Mobj& object);
    void OnChanged(const MeasureChange& change);
    void Cancel();
    void Restart();

    const CustomObjectType m_type;
    std::unique_ptr<CTool> m_member;
    std::vector<Mobj*> m_placed;
    Mobj* m_drawn = nullptr; // the member that is drawn now
    bool m_isBroken = false; // somebody has taken away a member
    QObject m_listener;      // to the document
};
