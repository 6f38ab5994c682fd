#pragma once

#include "measure/document/layer.h"

#include <unordered_map>

// What a row of the measurement list stands for: an object, or the group of a custom object.
struct ListRowItem {
    Mobj* object = nullptr;
    const MeasureGroup* group = nullptr;
    bool operator==(const ListRowItem&) const = default;

    std::vector<Mobj*> Objects() const { return group ? group->members : std::vector{object}; }
};

// The rows of a layer, in the order of its objects. Annotations have none, and the members of custom objects only with
// showSubobj: their group then follows the last of them.
struct ListRowItems {
    struct Rows {
        int own = -1, group = -1; // -1: it has none
    };
    std::vector<ListRowItem> items;
    std::unordered_map<const Mobj*, Rows> rowsOfObjects;

    Rows RowsOf(const Mobj& object) const;
    int GetListRowOfObject(const Mobj& object) const; // its group's, else its own; -1: none
};

enum class Unfinished { Listed, LeftOut }; // the object that is being drawn; custom objects wait until they are whole
ListRowItems BuildListRowItems(const CLayer& layer, bool showSubobj, Unfinished unfinished);
