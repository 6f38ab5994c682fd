#pragma once

#include "measure/document/tool.h"

// Selects objects, one by one or with a rubber band, and drags them, their handles and their labels.
class CSelectTool : public CTool {
public:
    using CTool::CTool;

    void OnLButtonDown(const ToolMouse& mouse) override;
    void OnMouseMove(const ToolMouse& mouse, bool pressed) override;
    void OnLButtonUp(const ToolMouse& mouse) override;
    bool OnDoubleClick(const ToolMouse& mouse) override;
    void AbortToolAction() override;
    void DrawRubberBand(ShapePainter& painter) const override;
    std::optional<QCursor> Cursor(const ToolMouse& mouse) const override;

private:
    enum class Action { None, Band, Move, Handle, Part, Label, GroupLabel };

    // What is below the mouse, in the order in which it is taken.
    struct Target {
        Action action = Action::Band;
        Mobj* object = nullptr; // of a group's label: its first member
        int index = -1;         // of the handle, the part or the label
    };
    Target Find(const ToolMouse& mouse) const;
    Target HitTestObjectLabels(const CLayer& layer, QPointF at) const;
    Target HitTestGroupLabels(const CLayer& layer, QPointF at) const;
    void Select(const Target& target, Qt::KeyboardModifiers keys);
    QPoint Drag(Mobj& object, QPoint to);
    QPoint MoveLabelBy(Mobj& object, QPoint offset);
    QPoint MoveGroupLabel(MeasureGroup& group, QPoint offset);
    QPoint ClampLabelOffset(QPoint offset, const QRectF& label) const; // label: its rectangle at the current zoom

    Action m_action = Action::None;
    int m_index = -1;
    Qt::KeyboardModifiers m_keys; // with which the drag began
    QPoint m_last;
    QPointF m_start, m_now; // of the band, in image pixels
};
