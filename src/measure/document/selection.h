#pragma once

#include "measure/document/layer.h"

class CMeasureDoc;

// The selected objects of a document: all of its current layer, each once, in the order in which they were selected.
// The document tells of each change.
class CMeasureSelection {
public:
    explicit CMeasureSelection(CMeasureDoc& doc) : m_doc(doc) {}
    CMeasureSelection(const CMeasureSelection&) = delete;

    bool IsExactly(const MeasureGroup& group) const; // all its members, and nothing else

    // With one member of a group the others are selected as well, unless it is wanted alone.
    enum class Scope { Alone, Group };
    void Select(Mobj* object, bool add = false, Scope scope = Scope::Group);
    void Select(std::vector<Mobj*> objects);     // these alone
    void SelectGroup(const MeasureGroup& group); // alone, unless all its members are selected already
    void SelectAll();
    void SelectInRect(const QRectF& image, Scope scope); // in addition
    void Deselect(const std::unordered_set<const Mobj*>& objects);
    void Clear() { Select(std::vector<Mobj*>()); }

    QPoint MoveSelected(QPoint offset); // as far as the image allows; they keep their places to each other
    void RefreshSelected();             // after their appearance was edited, which can change values

private:
    friend class CMeasureDoc;
    friend class MeasureBlob;
    std::vector<Mobj*> Expand(Mobj* object, Scope scope) const; // the objects that are selected with this one
    void NotifyValues();

    CMeasureDoc& m_doc;
    std::vector<Mobj*> m_objects;
};
