#pragma once

#include "measure/document/layer.h"

#include <unordered_map>

// What a row of the measurement list stands for: an object, or a group that is one of the user's own kinds of objects.
struct ListRow {
    Mobj* object = nullptr;
    const MeasureGroup* group = nullptr;
    bool operator==(const ListRow&) const = default;
};

// The rows of a layer, in the order of its objects. Annotations have none, and members of own kinds of objects only
// when they are wanted: their group then follows the last of them.
class ListRows {
public:
    ListRows() = default;
    ListRows(const CLayer& layer, bool showsMembers);

    struct Place {
        int own = -1, group = -1;                           // -1: it has none
        int Row() const { return group < 0 ? own : group; } // that stands for it
    };

    const std::vector<ListRow>& Get() const { return m_rows; }
    Place Find(const Mobj& object) const;

private:
    std::vector<ListRow> m_rows;
    std::unordered_map<const Mobj*, Place> m_places;
};

// The group that makes an object part of one of the user's own kinds; null: none does. One that is being drawn counts.
const MeasureGroup* OwnObjectOf(const CLayer& layer, const Mobj& object);
