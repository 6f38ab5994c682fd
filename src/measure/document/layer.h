#pragma once

#include "measure/objects/mobj.h"

#include <map>
#include <unordered_map>
#include <unordered_set>

// Objects of a layer that belong together: selected, moved in the drawing order, named and listed as one. They stand
// next to each other once one of them was moved in the order.
struct MeasureGroup {
    QByteArray type;    // of a custom object, by its GUID text; empty: the user has combined them
    size_t missing = 0; // members of a custom object that aren't drawn to their end
    bool showsMemberLabels = true;
    QString label; // its name; empty: none
    QPoint labelOffset;
    QRgb labelColor = 0;
    std::vector<Mobj*> members;
    std::vector<QByteArray> labelKeys; // "name", and custom values
    int number = 0;                    // among those of its type; kept by the layer
    OffsetMoves labelMoves{};

    QString GetLabel(const MeasureSettings& settings) const; // the user's, or the automatic name of a type
};

// A sheet of objects. Their order is that in which they are drawn: the last is on top and is hit first. Only its
// document changes it.
class CLayer {
public:
    using Objects = std::vector<std::unique_ptr<Mobj>>;
    static constexpr int kMaxNameLength = 63;

    const QString& Name() const { return m_name; } // empty: none
    QString GetDisplayName() const;
    bool IsVisible() const { return m_visible; }
    const Objects& GetObjects() const { return m_objects; }
    const std::vector<std::unique_ptr<MeasureGroup>>& Groups() const { return m_groups; }
    std::vector<Mobj*> DrawingOrder() const;
    MeasureGroup* FindGroupOf(const Mobj* object) const; // null: it belongs to none
    std::vector<Mobj*> BlockOf(Mobj* object) const;      // the members of its group, or itself alone
    bool ShowsLabelsOf(const Mobj& object) const;        // its group may show none of its members' labels

    MeasureGroup* UnfinishedCustomObject() const; // the group whose members are being drawn; null: none
    // Whether the object is drawn to its end, and so is the custom object that it belongs to. Only such objects are
    // results.
    bool IsFinished(const Mobj& object) const;

    Mobj* HitTest(QPointF image) const; // the topmost object at this point

private:
    friend class CMeasureDoc;
    friend class MeasureBlob;

    void AddObject(std::unique_ptr<Mobj> object);
    void RemoveObjects(const std::unordered_set<const Mobj*>& objects); // also dissolves their groups
    void RemoveAll();
    void SetCroppedAside(const std::unordered_set<const Mobj*>& objects); // of a group all or none
    void ReturnCropped();
    void SetOrder(const std::vector<Mobj*>& order);     // of all its objects
    void AddGroup(std::unique_ptr<MeasureGroup> group); // ignored if a member belongs to another already
    void AddMember(MeasureGroup& group, Mobj& object);
    void AddToCustomObject(Mobj& object, const MeasureGroup& prototype);
    void Dissolve(const std::function<bool(const MeasureGroup&)>& which);
    void NumberObjects(); // automatic names follow the order
    void Number(Mobj& object);
    void Number(MeasureGroup& group);
    bool DropUnknownCustomKeys(const CustomLabelSource& custom); // groups of deleted types, keys of deleted values

    QString m_name;
    bool m_visible = true;
    Objects m_objects;
    // Objects outside the cropped image. They don't count as objects of the layer, and come back when the crop is
    // undone.
    std::vector<std::pair<size_t, std::unique_ptr<Mobj>>> m_cropped; // with their places in the order
    std::vector<std::unique_ptr<MeasureGroup>> m_croppedGroups;
    std::vector<std::unique_ptr<MeasureGroup>> m_groups;
    std::unordered_map<const Mobj*, MeasureGroup*> m_groupOf;
    std::map<QString, int> m_numbers;         // the highest with each prefix
    std::map<QByteArray, int> m_groupNumbers; // the highest of each type of group
};
