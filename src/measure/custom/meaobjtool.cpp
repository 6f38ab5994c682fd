/*
 * Draws an object of several members by passing mouse and key input to one tool per member. Which
 * tool gets it isn't stored here: it follows from how many members the document's unfinished group
 * still misses, so that group is the record of progress. Cancelling abandons it.
 */
#include "measure/custom/meaobjtool.h"

CMeaobjTool::CMeaobjTool(CMeasureDoc& doc, MeasureHost& host, const CustomObjectType& type)
    : CTool(doc, host), m_prototype{
                            .type = type.guid, .missing = type.members.size(), .showsMemberLabels = type.showSubLabel}
{
    for (const CustomLabelEntry& entry : type.label)
        if (entry.enable) m_prototype.labelKeys.push_back(entry.key);
    for (MeasureMode mode : type.members)
        m_members.push_back(MakeTool(mode, doc, host, &m_prototype));
}

CMeaobjTool::~CMeaobjTool()
{
    m_doc.AbandonCustomObject();
}

size_t CMeaobjTool::PlacedCount() const
{
    const CLayer* layer = m_doc.CurrentLayer();
    const MeasureGroup* begun = layer ? layer->UnfinishedCustomObject() : nullptr;
    // With three members and two missing this gives 1, so Member() picks the second tool; without
    // a begun group it picks the first.
    return begun ? m_members.size() - begun->missing : 0;
}

bool CMeaobjTool::Cancel()
{
    // Counted before the abort, which takes the unfinished group away.
    m_hasEnded = PlacedCount() == 0;
    AbortToolAction();
    return true;
}

void CMeaobjTool::AbortToolAction()
{
    m_doc.AbandonCustomObject();
    CTool::AbortToolAction();
}

bool CMeaobjTool::OnRButtonDown(const ToolMouse& mouse)
{
    if (!IsDrawing()) return Cancel();
    const Mobj& drawn = *m_doc.ToolObject();
    const bool isFirst = PlacedCount() == 0;
    Member().OnRButtonDown(mouse);
    m_hasEnded = isFirst && !m_doc.Contains(drawn); // it was thrown away
    return true;
}

bool CMeaobjTool::OnKeyDown(int key, Qt::KeyboardModifiers keys, int count)
{
    const bool cancels = key == Qt::Key_Delete || key == Qt::Key_Escape;
    return cancels ? Cancel() : Member().OnKeyDown(key, keys, count);
}
