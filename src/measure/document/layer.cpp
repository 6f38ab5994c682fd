/*
 * Keeps a layer's objects in drawing order, together with their groups and automatic numbers. The
 * layer owns both; a group has plain pointers to its members, and m_groupOf leads from a member
 * back to its group, so the two must change together. Adding counts the numbers on, while
 * removing, cropping and reordering count them anew.
 */
#include "measure/document/layer.h"

#include "platform/glossan/glossan.h"

QString CLayer::GetDisplayName() const
{
    return m_name.isEmpty() ? glossan_string("ids_noname") : m_name;
}

Mobj* CLayer::HitTest(QPointF image) const
{
    for (auto object = m_objects.rbegin(); object != m_objects.rend(); ++object)
        if ((*object)->HitTest(image)) return object->get();
    return nullptr;
}

// ---- Objects

std::vector<Mobj*> CLayer::DrawingOrder() const
{
    std::vector<Mobj*> order;
    for (const auto& object : m_objects)
        order.push_back(object.get());
    return order;
}

void CLayer::AddObject(std::unique_ptr<Mobj> object)
{
    Number(*object);
    m_objects.push_back(std::move(object));
}

void CLayer::RemoveObjects(const std::unordered_set<const Mobj*>& objects)
{
    const auto goes = [&](const Mobj* object) { return objects.contains(object); };
    // Groups go first, while their members still exist. One removed member dissolves the whole
    // group; the others stay as single objects.
    Dissolve([&](const MeasureGroup& group) { return std::ranges::any_of(group.members, goes); });
    std::erase_if(m_objects, [&](const auto& object) { return goes(object.get()); });
    NumberObjects();
}

void CLayer::RemoveAll()
{
    m_groupOf.clear();
    m_groups.clear();
    m_objects.clear();
    m_croppedGroups.clear();
    m_cropped.clear();
    NumberObjects();
}

void CLayer::SetCroppedAside(const std::unordered_set<const Mobj*>& objects)
{
    const auto isCropped = [&](const MeasureGroup& group) { return objects.contains(group.members.front()); };
    // Copied, because Dissolve destroys the originals.
    for (const auto& group : m_groups)
        if (isCropped(*group)) m_croppedGroups.push_back(std::make_unique<MeasureGroup>(*group));
    Dissolve(isCropped);
    // The places are those before anything is taken out: of A, B, C, D with B and D cropped, 1 and
    // 3 are kept. The emptied entries are erased only after the loop, so that the indices hold.
    for (size_t index = 0; index < m_objects.size(); ++index)
        if (objects.contains(m_objects[index].get())) m_cropped.emplace_back(index, std::move(m_objects[index]));
    std::erase(m_objects, nullptr);
    NumberObjects();
}

void CLayer::ReturnCropped()
{
    // Inserting in rising order restores the places: A, C becomes A, B, C with B at 1, then D goes
    // to 3. If the layer has become shorter, the object goes to the end.
    for (auto& [index, object] : std::exchange(m_cropped, {}))
        m_objects.insert(m_objects.begin() + ptrdiff_t(std::min(index, m_objects.size())), std::move(object));
    for (auto& group : std::exchange(m_croppedGroups, {}))
        AddGroup(std::move(group));
    NumberObjects();
}

void CLayer::SetOrder(const std::vector<Mobj*>& order)
{
    // Allocated before the release, since a failure afterwards would leak the objects. The order
    // must name each object of the layer exactly once: a missing one would leak, a repeated one
    // would be deleted twice.
    Objects sorted(order.size());
    for (auto& object : m_objects)
        static_cast<void>(object.release()); // nothing fails before they are owned again
    for (size_t i = 0; i < order.size(); ++i)
        sorted[i].reset(order[i]);
    m_objects = std::move(sorted);
    NumberObjects();
}

void CLayer::NumberObjects()
{
    m_numbers.clear();
    m_groupNumbers.clear();
    for (const auto& object : m_objects)
        Number(*object);
    for (const auto& group : m_groups)
        Number(*group);
}

void CLayer::Number(Mobj& object)
{
    const auto& prefixes = object.Scene().settings.defaults.namePrefixes;
    // Kinds that share a prefix share a count. A new entry of the map starts at 0, so the first
    // number is 1.
    object.number = ++m_numbers[prefixes[size_t(object.Kind().prefix)]];
}

void CLayer::Number(MeasureGroup& group)
{
    group.number = ++m_groupNumbers[group.type];
}

// ---- Groups

QString MeasureGroup::GetLabel(const MeasureSettings& settings) const
{
    const QString typeName = settings.custom ? settings.custom->TypeName(type) : QString();
    // The user's label wins. Without one, type name "Window" and number 3 give "Window3".
    const bool isAutomatic = label.isEmpty() && !typeName.isEmpty() && settings.defaults.autoName;
    return isAutomatic ? typeName + QString::number(number) : label;
}

MeasureGroup* CLayer::FindGroupOf(const Mobj* object) const
{
    const auto found = m_groupOf.find(object);
    return found == m_groupOf.end() ? nullptr : found->second;
}

std::vector<Mobj*> CLayer::BlockOf(Mobj* object) const
{
    const MeasureGroup* group = FindGroupOf(object);
    return group ? group->members : std::vector{object};
}

bool CLayer::ShowsLabelsOf(const Mobj& object) const
{
    const MeasureGroup* group = FindGroupOf(&object);
    return !group || group->showsMemberLabels || !object.finished; // what is drawn shows its values
}

MeasureGroup* CLayer::UnfinishedCustomObject() const
{
    // Finds the first group whose count of missing members isn't 0.
    const auto found = std::ranges::find_if(m_groups, &MeasureGroup::missing);
    return found == m_groups.end() ? nullptr : found->get();
}

bool CLayer::IsFinished(const Mobj& object) const
{
    const MeasureGroup* group = FindGroupOf(&object);
    return object.finished && (!group || group->missing == 0);
}

void CLayer::AddMember(MeasureGroup& group, Mobj& object)
{
    group.members.push_back(&object);
    m_groupOf[&object] = &group;
}

void CLayer::AddGroup(std::unique_ptr<MeasureGroup> group)
{
    // As a set, the members are fewer than in the list if one is named twice.
    const std::unordered_set<const Mobj*> members(group->members.begin(), group->members.end());
    const bool isTwice = members.size() < group->members.size();
    if (members.empty() || isTwice || std::ranges::any_of(members, [this](auto* each) { return FindGroupOf(each); }))
        return;
    // The list is emptied and filled again through AddMember, which also enters each member in
    // m_groupOf.
    for (Mobj* member : std::exchange(group->members, {}))
        AddMember(*group, *member);
    Number(*group);
    m_groups.push_back(std::move(group));
}

void CLayer::AddToCustomObject(Mobj& object, const MeasureGroup& prototype)
{
    // While a custom object lacks members, the next object joins it, and the prototype isn't
    // looked at.
    if (MeasureGroup* begun = UnfinishedCustomObject()) return AddMember(*begun, object);
    auto group = std::make_unique<MeasureGroup>(prototype);
    group->labelColor = object.Scene().settings.defaults.labelColor;
    group->members = {&object};
    AddGroup(std::move(group));
}

bool CLayer::DropUnknownCustomKeys(const CustomLabelSource& custom)
{
    const size_t before = m_groups.size();
    // Groups without a type were combined by the user and stay.
    Dissolve([&](const MeasureGroup& group) { return !group.type.isEmpty() && custom.TypeName(group.type).isEmpty(); });
    for (const auto& group : m_groups)
        custom.RemoveUnknownLabelKeys(group->labelKeys, group->type);
    for (const auto& object : m_objects)
        custom.DropUnknownCustomKeys(object->labelKeys);
    // Tells only whether groups were dissolved; removed keys alone give false.
    return m_groups.size() < before;
}

void CLayer::Dissolve(const std::function<bool(const MeasureGroup&)>& which)
{
    std::erase_if(m_groups, [&](const auto& group) {
        if (!which(*group)) return false;
        // The entries must go before erase_if destroys the group, or m_groupOf would keep dangling
        // pointers.
        for (const Mobj* member : group->members)
            m_groupOf.erase(member);
        return true;
    });
}
