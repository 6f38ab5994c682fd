/*
 * Keeps the selected objects in a list and mirrors it in the selected flag of each object. The
 * ways to select build a new list and hand it to Select, which updates the flags and sends the
 * notice. Selecting is not a modification of the document, but moving or refreshing the selected
 * objects is.
 */
#include "measure/document/selection.h"

#include "measure/document/measuredoc.h"

bool CMeasureSelection::IsExactly(const MeasureGroup& group) const
{
    // Equal sizes and all members selected mean the same set, as long as neither list has
    // duplicates.
    return group.members.size() == m_objects.size() && std::ranges::all_of(group.members, &Mobj::selected);
}

std::vector<Mobj*> CMeasureSelection::Expand(Mobj* object, Scope scope) const
{
    if (!object) return {};
    return scope == Scope::Group ? m_doc.CurrentLayer()->BlockOf(object) : std::vector{object};
}

void CMeasureSelection::Select(std::vector<Mobj*> objects)
{
    // The order counts, too: the same objects in another order are a new selection.
    if (objects == m_objects) return;
    for (Mobj* object : m_objects)
        object->selected = object->isBeingEdited = false;
    for (Mobj* object : objects)
        object->selected = true;
    m_objects = std::move(objects);
    m_doc.NotifyMeasurePanes({MeasureChangeKind::Selection}, false);
}

void CMeasureSelection::Select(Mobj* object, bool add, Scope scope)
{
    std::vector<Mobj*> objects = add ? m_objects : std::vector<Mobj*>();
    // Without add the list starts empty, so objects selected already must go in again. A null
    // object then clears the selection.
    for (Mobj* each : Expand(object, scope))
        if (!add || !each->selected) objects.push_back(each);
    Select(std::move(objects));
}

void CMeasureSelection::SelectGroup(const MeasureGroup& group)
{
    if (!std::ranges::all_of(group.members, &Mobj::selected)) Select(group.members);
}

void CMeasureSelection::SelectAll()
{
    const CLayer* layer = m_doc.CurrentLayer();
    if (layer) Select(layer->DrawingOrder());
}

void CMeasureSelection::SelectInRect(const QRectF& image, Scope scope)
{
    const CLayer* layer = m_doc.CurrentLayer();
    if (!layer) return;
    std::vector<Mobj*> objects = m_objects;
    std::unordered_set<Mobj*> known(objects.begin(), objects.end());
    for (const auto& object : layer->GetObjects()) {
        if (!object->IsInsideRect(image)) continue;
        for (Mobj* each : Expand(object.get(), scope))
            if (known.insert(each).second) objects.push_back(each);
    }
    Select(std::move(objects));
}

void CMeasureSelection::Deselect(const std::unordered_set<const Mobj*>& objects)
{
    // Works on a copy, because Select needs the old list to find the change and to reset the
    // flags.
    std::vector<Mobj*> rest = m_objects;
    std::erase_if(rest, [&](const Mobj* object) { return objects.contains(object); });
    Select(std::move(rest));
}

QPoint CMeasureSelection::MoveSelected(QPoint offset)
{
    if (m_objects.empty()) return {};
    // Each object limits what the previous ones allowed. If a move by 10 is cut to 6 by one and to
    // 4 by another, all move by 4.
    for (const Mobj* object : m_objects) // all by the same, so that they keep their arrangement
        offset = object->ClampMoveOffset(offset);
    if (offset.isNull()) return {};
    for (Mobj* object : m_objects)
        object->MoveBy(offset);
    NotifyValues();
    return offset;
}

void CMeasureSelection::RefreshSelected()
{
    for (Mobj* object : m_objects)
        object->Refresh();
    if (!m_objects.empty()) NotifyValues();
}

void CMeasureSelection::NotifyValues()
{
    m_doc.NotifyMeasurePanes({MeasureChangeKind::Values, m_doc.CurrentIndex(), {m_objects.begin(), m_objects.end()}});
}
