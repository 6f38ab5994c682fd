#include "measure/custom/meaobjtool.h"

CMeaobjTool::CMeaobjTool(CMeasureDoc& doc, MeasureHost& host, CustomObjectType type)
    : CTool(doc, host), m_type(std::move(type))
{
    m_doc.SetDrawsCustomObjects(true);
    BeginMember();
}

CMeaobjTool::~CMeaobjTool()
{
    m_member.reset();
    m_doc.AbandonCustomObject();
    m_doc.SetDrawsCustomObjects(false);
}

size_t CMeaobjTool::PlacedCount() const
{
    const CLayer* layer = m_doc.CurrentLayer();
    const MeasureGroup* group = layer ? layer->UnfinishedCustomObject() : nullptr;
    return group ? group->members.size() : 0;
}

void CMeaobjTool::BeginMember()
{
    m_member.reset();                                                        // throws away what it draws
    if (PlacedCount() >= m_type.members.size()) m_doc.AbandonCustomObject(); // begun with another type
    m_memberIndex = PlacedCount();
    m_member = MakeTool(m_type.members[m_memberIndex], m_doc, m_host);
}

bool CMeaobjTool::Forward(const std::function<bool(CTool&)>& event)
{
    if (m_memberIndex != PlacedCount()) BeginMember(); // the document has dropped the unfinished object
    Mobj* drawn = IsDrawing() ? m_doc.ToolObject() : nullptr;
    const int count = m_doc.GetObjectCount();
    const bool taken = event(*m_member);
    if (IsDrawing()) return taken;
    if (drawn && m_doc.GetObjectCount() < count)
        Cancel();
    else if (drawn)
        AddMemberObject(*drawn);
    else if (m_doc.GetObjectCount() > count) // a point needs one click only
        AddMemberObject(*m_doc.CurrentLayer()->GetObjects().back());
    return taken;
}

void CMeaobjTool::AddMemberObject(Mobj& object)
{
    MeasureGroup prototype{.type = m_type.guid,
                           .showsMemberLabels = m_type.showSubLabel,
                           .labelColor = m_doc.Scene().settings.defaults.labelColor};
    for (const CustomLabelEntry& entry : m_type.label)
        if (entry.enable) prototype.labelKeys.push_back(entry.key);
    const bool isLast = m_memberIndex + 1 == m_type.members.size();
    m_doc.AddToCustomObject(object, prototype, isLast);
    if (isLast) m_doc.Selection().Select(&object);
    BeginMember();
}

void CMeaobjTool::Cancel()
{
    m_hasEnded = PlacedCount() == 0;
    AbortToolAction();
}

void CMeaobjTool::AbortToolAction()
{
    m_member->AbortToolAction();
    m_doc.AbandonCustomObject();
    BeginMember();
}

// ---- Events

void CMeaobjTool::OnLButtonDown(const ToolMouse& mouse)
{
    Forward([&](CTool& tool) { return tool.OnLButtonDown(mouse), true; });
}

void CMeaobjTool::OnMouseMove(const ToolMouse& mouse, bool pressed)
{
    Forward([&](CTool& tool) { return tool.OnMouseMove(mouse, pressed), true; });
}

void CMeaobjTool::OnLButtonUp(const ToolMouse& mouse)
{
    Forward([&](CTool& tool) { return tool.OnLButtonUp(mouse), true; });
}

bool CMeaobjTool::OnDoubleClick(const ToolMouse& mouse)
{
    return Forward([&](CTool& tool) { return tool.OnDoubleClick(mouse); });
}

bool CMeaobjTool::OnRButtonDown(const ToolMouse& mouse)
{
    if (IsDrawing()) return Forward([&](CTool& tool) { return tool.OnRButtonDown(mouse); });
    Cancel();
    return true;
}

bool CMeaobjTool::OnKeyDown(int key, Qt::KeyboardModifiers keys, int count)
{
    const bool cancels = !IsDrawing() && (key == Qt::Key_Delete || key == Qt::Key_Escape);
    if (!cancels) return Forward([&](CTool& tool) { return tool.OnKeyDown(key, keys, count); });
    Cancel();
    return true;
}
