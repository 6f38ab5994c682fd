#pragma once

#include "measure/custom/definitions.h"
#include "measure/document/tool.h"

// Draws a custom object: its members one after the other, each with its own tool. With the last of them their group is
// complete, and the next object begins. An unfinished one goes as a whole.
class CMeaobjTool : public CTool {
public:
    CMeaobjTool(CMeasureDoc& doc, MeasureHost& host, const CustomObjectType& type);
    ~CMeaobjTool() override;

    void OnLButtonDown(const ToolMouse& mouse) override { Member().OnLButtonDown(mouse); }
    void OnMouseMove(const ToolMouse& mouse, bool pressed) override { Member().OnMouseMove(mouse, pressed); }
    void OnLButtonUp(const ToolMouse& mouse) override { Member().OnLButtonUp(mouse); }
    bool OnDoubleClick(const ToolMouse& mouse) override { return Member().OnDoubleClick(mouse); }
    bool OnRButtonDown(const ToolMouse& mouse) override;
    bool OnKeyDown(int key, Qt::KeyboardModifiers keys, int count) override;
    void AbortToolAction() override;
    std::optional<QCursor> Cursor(const ToolMouse& mouse) const override { return Member().Cursor(mouse); }
    bool HasEnded() const override { return m_hasEnded; }

private:
    size_t PlacedCount() const; // members that are drawn to their end
    CTool& Member() const { return *m_members[PlacedCount()]; }
    bool Cancel(); // starts over; with no member placed, the tool ends

    MeasureGroup m_prototype;
    std::vector<std::unique_ptr<CTool>> m_members;
    bool m_hasEnded = false;
};
