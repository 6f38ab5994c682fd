/*
 * Lays out the rows of a layer in one pass over its objects, and records for each listed object or
 * group member at which row it stands. Finally every object gets its row number stored in itself,
 * so building the rows also changes the objects of the layer.
 */
#include "measure/results/listrows.h"

// The group that makes an object part of a custom object; null: none does. One that is being drawn counts.
static const MeasureGroup* TypedGroupOf(const CLayer& layer, const Mobj& object)
{
    const MeasureGroup* group = layer.FindGroupOf(&object);
    return group && !group->type.isEmpty() ? group : nullptr;
}

ListRowItems BuildListRowItems(const CLayer& layer, bool showSubobj, Unfinished unfinished)
{
    ListRowItems rows;
    rows.items.reserve(layer.GetObjects().size());
    for (const auto& object : layer.GetObjects()) {
        if (IsAnnotation(object->GetShapeKind())) continue;
        const MeasureGroup* group = TypedGroupOf(layer, *object);
        // This comes before the test for the last member, so a custom object whose last member is
        // still being drawn gets no row yet.
        if (!layer.IsFinished(*object) && (group || unfinished == Unfinished::LeftOut)) continue;
        if (!group || showSubobj) {
            rows.rowsOfObjects[object.get()].own = int(rows.items.size());
            rows.items.push_back({object.get(), nullptr});
        }
        if (!group || group->members.back() != object.get()) continue;
        // With objects A, B and C, of which B and C form a custom object, B has own row 1 and
        // group row 3 when members are shown. Otherwise its own row is -1 and its group row 1.
        for (const Mobj* member : group->members)
            rows.rowsOfObjects[member].group = int(rows.items.size());
        rows.items.push_back({nullptr, group});
    }
    // This needs a second pass: the group's row isn't known until its last member has been
    // reached. Objects without a row get -1.
    for (const auto& object : layer.GetObjects())
        object->listRow = rows.GetListRowOfObject(*object); // scripts ask for it
    return rows;
}

ListRowItems::Rows ListRowItems::RowsOf(const Mobj& object) const
{
    const auto found = rowsOfObjects.find(&object);
    return found == rowsOfObjects.end() ? Rows() : found->second;
}

int ListRowItems::GetListRowOfObject(const Mobj& object) const
{
    const auto [own, group] = RowsOf(object);
    return group < 0 ? own : group;
}
