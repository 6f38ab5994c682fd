#pragma once

#include "measure/custom/definitions.h"
#include "measure/document/tool.h"

// Draws a custom object: its members one after the other, each with its own tool. With the last of them their group is
// complete, and the next object begins. An unfinished one goes as a whole.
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
    bool HasEnded() const override { return m_hasEnded; }

private:
    size_t PlacedCount() const;
    void BeginMember();
    bool Forward(const std::function<bool(CTool&)>& event); // to the member's tool, whose result it handles
    void AddMemberObject(Mobj& object);
    void Cancel(); // starts over; with no member placed, the tool ends

    const CustomObjectType m_type;
    std::unique_ptr<CTool> m_member;
    size_t m_memberIndex = 0; // of the member that m_tool draws
    bool m_hasEnded = false;
};
