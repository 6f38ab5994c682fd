#include "measure/results/listrows.h"

const MeasureGroup* OwnObjectOf(const CLayer& layer, const Mobj& object)
{
    const MeasureGroup* group = layer.FindGroupOf(&object);
    return group && !group->type.isEmpty() ? group : nullptr;
}

ListRows::ListRows(const CLayer& layer, bool showsMembers)
{
    m_rows.reserve(layer.GetObjects().size());
    for (const auto& object : layer.GetObjects()) {
        if (IsAnnotation(object->GetShapeKind())) continue;
        const MeasureGroup* group = OwnObjectOf(layer, *object);
        if (!group || showsMembers) {
            m_places[object.get()].own = int(m_rows.size());
            m_rows.push_back({object.get(), nullptr});
        }
        if (!group || !group->complete || group->members.back() != object.get()) continue;
        for (const Mobj* member : group->members)
            m_places[member].group = int(m_rows.size());
        m_rows.push_back({nullptr, group});
    }
    for (const auto& object : layer.GetObjects())
        object->listRow = Find(*object).Row(); // scripts of own measures ask for it
}

ListRows::Place ListRows::Find(const Mobj& object) const
{
    const auto found = m_places.find(&object);
    return found == m_places.end() ? Place() : found->second;
}
