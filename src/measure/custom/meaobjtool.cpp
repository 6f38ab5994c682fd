#include "measure/custom/meaobjtool.h"

#include <unordered_set>

CMeaobjTool::CMeaobjTool(CMeasureDoc& doc, MeasureHost& host, CustomObjectType type)
    : CTool(doc, host), m_type(std::move(type))
{
    QObject::connect(&doc, &CMeasureDoc::Changed, &m_listener,
                     [this](const MeasureChange& change) { OnChanged(change); });
    BeginMember();
}

CMeaobjTool::~CMeaobjTool()
{
    m_member.reset(); // lets go of what it draws
    Cancel();
}

void CMeaobjTool::BeginMember()
{
    m_member.reset();
    m_member = MakeTool(m_type.members[m_placed.size()], m_doc, m_host);
    m_drawn = nullptr;
}

// Objects can go at any time, and the layer can change.
void CMeaobjTool::OnChanged(const MeasureChange& change)
{
    const CLayer* layer = m_doc.CurrentLayer();
    if (change.kind == MeasureChangeKind::Added) m_drawn = layer->GetObjects().back().get();
    const bool mayBeGone = change.kind == MeasureChangeKind::Removed || change.kind == MeasureChangeKind::Loaded ||
                           change.kind == MeasureChangeKind::Current;
    if (!mayBeGone) return;
    std::unordered_set<const Mobj*> there;
    for (size_t i = 0; layer && i < layer->GetObjects().size(); ++i)
        there.insert(layer->GetObjects()[i].get());
    if (!there.contains(m_drawn)) m_drawn = nullptr;
    if (std::erase_if(m_placed, [&](const Mobj* object) { return !there.contains(object); }) > 0) m_isBroken = true;
}

bool CMeaobjTool::Pass(const std::function<bool(CTool&)>& event)
{
    if (m_isBroken) Restart();
    const bool wasDrawing = IsDrawing();
    if (!wasDrawing) m_drawn = nullptr;
    const bool taken = event(*m_member);
    if (IsDrawing()) return taken;
    if (m_drawn)
        AddMemberObject(*m_drawn);
    else if (wasDrawing) // it was thrown away
        Restart();
    return taken;
}

void CMeaobjTool::AddMemberObject(Mobj& object)
{
    m_placed.push_back(&object);
    if (m_placed.size() == m_type.members.size()) {
        auto group = std::make_unique<MeasureGroup>();
        group->type = m_type.guid;
        group->showsMemberLabels = m_type.showSubLabel;
        group->labelColor = m_doc.Scene().settings.defaults.labelColor;
        for (const CustomLabelEntry& entry : m_type.label)
            if (entry.enable) group->labelKeys.push_back(entry.key);
        group->members = std::exchange(m_placed, {});
        m_doc.AddGroup(std::move(group));
        m_doc.Select(&object);
    }
    BeginMember();
}

void CMeaobjTool::Cancel()
{
    m_doc.DeleteObjects(std::exchange(m_placed, {}));
}

void CMeaobjTool::Restart()
{
    Cancel();
    BeginMember();
    m_isBroken = false;
}

// ---- Events

void CMeaobjTool::OnLButtonDown(const ToolMouse& mouse)
{
    Pass([&](CTool& tool) { return tool.OnLButtonDown(mouse), true; });
}

void CMeaobjTool::OnMouseMove(const ToolMouse& mouse, bool pressed)
{
    Pass([&](CTool& tool) { return tool.OnMouseMove(mouse, pressed), true; });
}

void CMeaobjTool::OnLButtonUp(const ToolMouse& mouse)
{
    Pass([&](CTool& tool) { return tool.OnLButtonUp(mouse), true; });
}

bool CMeaobjTool::OnDoubleClick(const ToolMouse& mouse)
{
    return Pass([&](CTool& tool) { return tool.OnDoubleClick(mouse); });
}

bool CMeaobjTool::OnRButtonDown(const ToolMouse& mouse)
{
    if (IsDrawing()) return Pass([&](CTool& tool) { return tool.OnRButtonDown(mouse); });
    if (m_placed.empty()) return false;
    AbortToolAction();
    return true;
}

bool CMeaobjTool::OnKeyDown(int key, Qt::KeyboardModifiers keys, int count)
{
    const bool ends = key == Qt::Key_Delete || key == Qt::Key_Escape;
    if (IsDrawing() || !ends || m_placed.empty())
        return Pass([&](CTool& tool) { return tool.OnKeyDown(key, keys, count); });
    AbortToolAction();
    return true;
}

void CMeaobjTool::AbortToolAction()
{
    m_member->AbortToolAction();
    Restart();
}
