/*
 * Owns the layers of measured objects and carries out the changes made to them. A change edits
 * m_layers or m_scene and then goes through NotifyMeasurePanes, which emits Changed for the panes
 * and, if there is something new to save, Modified, which advances m_revision. The selection and
 * m_toolObject are plain pointers to objects that the layers own, so both have to let go of an
 * object before its layer destroys it. Draw reads the same state and can split it into what stands
 * still and what the mouse is changing.
 */
#include "measure/document/measuredoc.h"

#include "base/failure.h"
#include "measure/document/grouplabel.h"
#include "measure/objects/labels.h"
#include "measure/objects/shapepainter.h"

#include <QScopedValueRollback>
#include <unordered_set>

CMeasureDoc::CMeasureDoc(const MeasureSettings& settings, QObject* parent) : QObject(parent), m_scene{settings}
{
    // Connected before anyone else can be. Qt calls directly connected slots in the order of
    // connection, so other listeners to Modified already find the new revision.
    connect(this, &CMeasureDoc::Modified, this, [this] { ++m_revision; });
}

CMeasureDoc::~CMeasureDoc() = default;

void CMeasureDoc::NotifyMeasurePanes(MeasureChange change, bool modified)
{
    // Changed goes out first, so a pane that asks for Revision() while handling it still gets the
    // number from before this modification.
    emit Changed(change);
    if (modified) emit Modified();
}

void CMeasureDoc::AttachImage(const PackedDib& image)
{
    m_scene.pixels = image;
    m_scene.image = QRect(0, 0, image.Width(), image.Height());
    for (const auto& layer : m_layers)
        for (const auto& object : layer->m_objects)
            object->InvalidateIntensity();
    NotifyMeasurePanes({MeasureChangeKind::Values}, false);
}

void CMeasureDoc::AttachFrame(QSize size, std::function<PackedDib()> currentFrame)
{
    m_scene.currentFrame = std::move(currentFrame);
    m_scene.image = QRect(QPoint(), size);
    std::vector<const Mobj*> stale;
    for (const auto& layer : m_layers)
        for (const auto& object : layer->GetObjects())
            if (object->HasMeasuredIntensity()) {
                object->InvalidateIntensity();
                stale.push_back(object.get());
            }
    // An empty list in the notice would mean any object, so nothing is sent when no object showed
    // an intensity.
    if (!stale.empty()) NotifyMeasurePanes({.kind = MeasureChangeKind::Values, .objects = std::move(stale)}, false);
}

void CMeasureDoc::SetView(double zoom, const QFont& labelFont)
{
    m_scene.zoom = zoom;
    m_labelFont = labelFont;
}

void CMeasureDoc::SetCalibrationScale(double pixelsPerMetre, const QString& name)
{
    if (pixelsPerMetre == m_scene.scale && name == m_scene.calibration) return;
    m_scene.scale = pixelsPerMetre;
    m_scene.calibration = name;
    NotifyMeasurePanes({MeasureChangeKind::Scale}, false);
}

static bool Reaches(const Mobj& object, const QRectF& part)
{
    // QRectF::intersects is false for a rectangle without width or height. A level line from (10,
    // 5) to (20, 5) is therefore tested as (9, 4) to (21, 6). Objects less than a pixel outside
    // count as reaching the part, too.
    return object.Extent().adjusted(-1, -1, 1, 1).intersects(part); // a line may have no width
}

bool CMeasureDoc::CropLayer(CLayer& layer)
{
    // At this zoom 10 screen pixels are 0.00001 image pixels, so such parts add next to nothing to
    // an extent. The real zoom comes back on every return.
    const QScopedValueRollback closest(m_scene.zoom, 1e6); // arrows and markers have their size on the screen
    const auto stays = [&](const Mobj* object) {
        return Reaches(*object, m_scene.image) || IsBeingEdited(*object) || !layer.IsFinished(*object);
    };
    std::unordered_set<const Mobj*> cropped;
    // A group goes only as a whole: one member that reaches the image, is being edited or is
    // unfinished keeps all the others.
    for (const auto& object : layer.GetObjects())
        if (std::ranges::none_of(layer.BlockOf(object.get()), stays)) cropped.insert(object.get());
    if (cropped.empty()) return false;
    // The list is edited directly and not through Deselect, which would send a notice of its own.
    // OffsetObjects sends one for everything at the end.
    std::erase_if(m_selection.m_objects, [&](Mobj* object) {
        const bool goes = cropped.contains(object);
        if (goes) object->selected = false;
        return goes;
    });
    layer.SetCroppedAside(cropped);
    return true;
}

void CMeasureDoc::OffsetObjects(const QTransform& moved)
{
    const int before = GetObjectCount();
    // Objects cropped earlier come back before the transformation, so that they move along with
    // the rest. Otherwise they would keep coordinates of an image that is gone, and undoing a crop
    // would put them in the wrong place.
    for (const auto& layer : m_layers)
        layer->ReturnCropped();
    const int all = GetObjectCount();
    if (all == 0) return;
    for (const auto& layer : m_layers) {
        for (const auto& object : layer->m_objects)
            object->Transform(moved);
        for (const auto& group : layer->m_groups)
            group->labelMoves.Apply({&group->labelOffset, 1}, moved);
    }
    bool isCropped = false;
    for (const auto& layer : m_layers)
        isCropped |= CropLayer(*layer);
    // Panes must reload if the set of objects may differ. With 5 objects before and 2 returned,
    // all is 7, which means Loaded even if CropLayer then removes nothing. If the set is the same,
    // only the values have changed.
    const bool areOthers = isCropped || all != before;
    NotifyMeasurePanes({areOthers ? MeasureChangeKind::Loaded : MeasureChangeKind::Values}, false);
}

void CMeasureDoc::OnSettingsChanged()
{
    const CustomLabelSource* custom = m_scene.settings.custom;
    const MeasureGroup* unfinished = CurrentLayer() ? CurrentLayer()->UnfinishedCustomObject() : nullptr;
    // A custom object can't be completed once the settings no longer name its type, so what was
    // drawn of it is removed.
    if (custom && unfinished && custom->TypeName(unfinished->type).isEmpty()) AbandonCustomObject();
    bool isModified = false;
    for (const auto& layer : m_layers) {
        // Only dropped keys make the document modified. New units and new numbers alone do not.
        if (custom) isModified |= layer->DropUnknownCustomKeys(*custom);
        layer->NumberObjects();
    }
    NotifyMeasurePanes({MeasureChangeKind::Scale}, isModified);
}

// ---- Layers

CLayer* CMeasureDoc::CurrentLayer() const
{
    return m_current < 0 ? nullptr : m_layers[size_t(m_current)].get();
}

void CMeasureDoc::SetCurrentLayer(int index, bool modified)
{
    if (index < 0 || index >= int(m_layers.size())) index = -1;
    if (index == m_current) return;
    // Both calls delete from the current layer, so they must come before m_current changes. If the
    // tool's object belongs to an unfinished custom object, the first call already removes all of
    // it and the second finds nothing.
    ForgetToolObject();
    AbandonCustomObject();
    m_selection.Clear();
    m_current = index;
    if (CLayer* layer = CurrentLayer()) layer->m_visible = true;
    NotifyMeasurePanes({MeasureChangeKind::Current, index}, modified);
}

CLayer& CMeasureDoc::EnsureCurrentLayer()
{
    // An existing first layer is preferred to a new one. Neither way counts as a modification.
    if (m_current < 0) {
        if (m_layers.empty()) return AddLayer({}, false);
        SetCurrentLayer(0, false);
    }
    return *CurrentLayer();
}

CLayer& CMeasureDoc::AddLayer(const QString& name, bool modified)
{
    m_layers.push_back(std::make_unique<CLayer>());
    const int index = int(m_layers.size()) - 1;
    m_layers.back()->m_name = name.left(CLayer::kMaxNameLength);
    // Panes get two notices: at this one the former layer is still current, and SetCurrentLayer
    // sends the second. The returned reference stays valid when more layers are added, since the
    // vector holds pointers.
    NotifyMeasurePanes({MeasureChangeKind::Layers, index}, modified);
    SetCurrentLayer(index, modified);
    return *m_layers.back();
}

void CMeasureDoc::RemoveLayer(int index)
{
    if (m_layers.empty()) throw Failure("ids_only1layer");
    if (index < 0 || index >= int(m_layers.size())) return;
    if (index == m_current) throw Failure("ids_removecurrent");
    m_layers.erase(m_layers.begin() + index);
    // Layers above the removed one move down. With layer 3 current, removing layer 1 makes it
    // number 2, still the same layer.
    if (index < m_current) --m_current;
    NotifyMeasurePanes({MeasureChangeKind::Layers, index});
}

void CMeasureDoc::RenameLayer(int index, const QString& name)
{
    // Unlike the other methods that take an index, this one throws std::out_of_range for a wrong
    // one; a negative index becomes a huge size_t and throws as well.
    CLayer& layer = *m_layers.at(size_t(index));
    const QString fitting = name.left(CLayer::kMaxNameLength);
    if (layer.m_name == fitting) return;
    layer.m_name = fitting;
    NotifyMeasurePanes({MeasureChangeKind::Layers, index});
}

void CMeasureDoc::ToggleLayerVisible(int index)
{
    if (index < 0 || index >= int(m_layers.size()) || index == m_current) return;
    m_layers[size_t(index)]->m_visible ^= true;
    NotifyMeasurePanes({MeasureChangeKind::Layers, index});
}

void CMeasureDoc::ClearLayers()
{
    if (m_layers.empty()) return;
    // The pointers are emptied before the objects are destroyed. ForgetToolObject and
    // Selection().Clear() are not used here, because a single Loaded notice covers it all.
    m_selection.m_objects.clear();
    m_toolObject = nullptr;
    m_current = -1;
    m_layers.clear();
    NotifyMeasurePanes({MeasureChangeKind::Loaded});
}

void CMeasureDoc::ClearObjects()
{
    if (GetObjectCount() == 0) return;
    m_selection.m_objects.clear();
    m_toolObject = nullptr;
    for (const auto& layer : m_layers)
        layer->RemoveAll();
    NotifyMeasurePanes({MeasureChangeKind::Loaded});
}

int CMeasureDoc::GetObjectCount() const
{
    size_t count = 0;
    for (const auto& layer : m_layers)
        count += layer->m_objects.size();
    return int(count);
}

bool CMeasureDoc::HasCropped() const
{
    return std::ranges::any_of(m_layers, [](const auto& layer) { return !layer->m_cropped.empty(); });
}

bool CMeasureDoc::IsWithin(const QRectF& part)
{
    // Setting the zoom for the time of the check is why this method isn't const. Without any
    // objects the answer is true, unless some are cropped.
    const QScopedValueRollback closest(m_scene.zoom, 1e6);
    return !HasCropped() && std::ranges::all_of(m_layers, [&](const auto& layer) {
        return std::ranges::all_of(layer->m_objects, [&](const auto& object) { return Reaches(*object, part); });
    });
}

bool CMeasureDoc::Contains(const Mobj& object) const
{
    // Compares addresses only and reads nothing from the object.
    return std::ranges::any_of(m_layers, [&](const auto& layer) {
        return std::ranges::any_of(layer->m_objects, [&](const auto& each) { return each.get() == &object; });
    });
}

QSet<uint64_t> CMeasureDoc::ObjectIds() const
{
    QSet<uint64_t> all;
    for (const auto& layer : m_layers)
        for (const auto& object : layer->m_objects)
            all.insert(object->id);
    return all;
}

ShapeInfo CMeasureDoc::GetSelectedShape() const
{
    return Selected().empty() ? ShapeInfo() : Selected().front()->FillShapeInfo();
}

// ---- Objects

Mobj& CMeasureDoc::AddObjectToCurrentLayer(std::unique_ptr<Mobj> object, bool finished,
                                           const MeasureGroup* customObject)
{
    CLayer& layer = EnsureCurrentLayer();
    // Moving the unique_ptr hands over ownership but leaves the object where it is, so this
    // reference stays good.
    Mobj& added = *object;
    added.finished = finished;
    added.look.labelItems = MaskPropertyFlagsForKind(added.look.labelItems, added.GetShapeKind());
    layer.AddObject(std::move(object));
    // Joins its custom object before the notice, so that panes already find it there. While
    // finished is false the notice doesn't count as a modification.
    if (customObject) layer.AddToCustomObject(added, *customObject);
    NotifyMeasurePanes({MeasureChangeKind::Added, m_current, {&added}}, finished);
    return added;
}

void CMeasureDoc::FinishObject(Mobj& object)
{
    object.MarkChanged();
    // The object has to be finished by now, since ForgetToolObject deletes an unfinished one.
    ForgetToolObject();
    MeasureGroup* customObject = CurrentLayer()->FindGroupOf(&object);
    if (!customObject) return NotifyChanged(object);
    // The missing members are counted down. With 2 missing, the first call leaves 1 and reports no
    // modification; the second reaches 0, reports one and selects.
    const bool isWhole = --customObject->missing == 0;
    const std::vector<Mobj*>& members = customObject->members;
    NotifyMeasurePanes({MeasureChangeKind::Added, m_current, {members.begin(), members.end()}}, isWhole);
    if (isWhole) m_selection.Select(&object);
}

void CMeasureDoc::DeleteObjects(const std::vector<Mobj*>& objects)
{
    CLayer* layer = CurrentLayer();
    if (!layer || objects.empty()) return;
    // The order matters from here on: what was finished is asked while the objects exist, then the
    // tool and the selection let go of them, and only then does the layer remove them. Deselect
    // sends a notice, whose listeners may still look at the objects.
    std::unordered_set<const Mobj*> gone(objects.begin(), objects.end());
    const MeasureGroup* unfinished = layer->UnfinishedCustomObject();
    if (unfinished && std::ranges::any_of(unfinished->members, [&](const Mobj* each) { return gone.contains(each); }))
        gone.insert(unfinished->members.begin(), unfinished->members.end());
    const bool modified = std::ranges::any_of(gone, [layer](const Mobj* each) { return layer->IsFinished(*each); });
    if (gone.contains(m_toolObject)) m_toolObject = nullptr;
    m_selection.Deselect(gone);
    layer->RemoveObjects(gone);
    NotifyMeasurePanes({MeasureChangeKind::Removed, m_current}, modified);
}

void CMeasureDoc::SetToolObject(Mobj& object, bool edits)
{
    // Clears the marks of the last edit and deletes an unfinished object that the tool still
    // holds. The new object must therefore not be that same unfinished one.
    ForgetToolObject();
    m_toolObject = &object;
    for (Mobj* each : Selected())
        each->isBeingEdited = edits;
}

Mobj* CMeasureDoc::DrawnObject() const
{
    return m_toolObject && !m_toolObject->finished ? m_toolObject : nullptr;
}

void CMeasureDoc::ForgetToolObject()
{
    for (Mobj* each : Selected())
        each->isBeingEdited = false;
    // The pointer is emptied before the deletion, so that listeners to its notices no longer get
    // the object from ToolObject().
    Mobj* held = std::exchange(m_toolObject, nullptr);
    if (held && !held->finished) DeleteObjects({held});
}

std::vector<const Mobj*> CMeasureDoc::Moving() const
{
    std::vector<const Mobj*> moving;
    std::ranges::copy_if(Selected(), std::back_inserter(moving), [](const Mobj* each) { return each->isBeingEdited; });
    // If the tool's object is also selected and being edited, it is in the list twice.
    if (m_toolObject) moving.push_back(m_toolObject);
    return moving;
}

void CMeasureDoc::NotifyChanged(const Mobj& object, MeasureChangeKind kind)
{
    // Needs a current layer, and the object must be in it. Changes to an unfinished object are
    // shown but don't count as modifications.
    NotifyMeasurePanes({kind, m_current, {&object}}, CurrentLayer()->IsFinished(object));
}

// ---- Order and groups

bool CMeasureDoc::CanReorderSelection() const
{
    if (Selected().size() < 2) return !Selected().empty();
    const MeasureGroup* group = CurrentLayer()->FindGroupOf(Selected().front());
    return group && !group->type.isEmpty() && m_selection.IsExactly(*group);
}

void CMeasureDoc::ReorderSelection(Move move)
{
    if (!CanReorderSelection()) return;
    CLayer& layer = *CurrentLayer();
    std::vector<Mobj*> order = layer.DrawingOrder(), block = layer.BlockOf(Selected().front());

    // Down is up in the reversed order.
    const bool down = move == Move::MoveSelectedDown || move == Move::SendSelectedToBottom;
    const auto turn = [down](std::vector<Mobj*>& objects) {
        if (down) std::ranges::reverse(objects);
    };
    turn(order);
    turn(block);
    // Gives the place just after the last of these objects in the order, which is just above the
    // topmost one. With order A B C D and objects A and C it is the place of D.
    const auto behind = [&order](const std::vector<Mobj*>& objects) {
        return std::find_first_of(order.rbegin(), order.rend(), objects.begin(), objects.end()).base();
    };
    auto place = order.end();
    if (move == Move::MoveSelectedUp || move == Move::MoveSelectedDown) {
        const auto next = behind(block);
        // It is there already. That counts as a change, as it does for the other moves.
        if (next == order.end()) return NotifyMeasurePanes({MeasureChangeKind::Order, m_current});
        place = behind(layer.BlockOf(*next)); // a group stays together
    }
    // Kept as a pointer, because erasing invalidates the iterator. Moving B up in A B C D finds C
    // next and D above it; without B, the block goes in before D, which gives A C B D. Null is not
    // found in the order, so the block lands at the end, on top.
    const Mobj* above = place == order.end() ? nullptr : *place;
    std::erase_if(order, [&](Mobj* object) { return std::ranges::find(block, object) != block.end(); });
    order.insert(std::ranges::find(order, above), block.begin(), block.end());
    turn(order);
    layer.SetOrder(order);
    NotifyMeasurePanes({MeasureChangeKind::Order, m_current});
}

bool CMeasureDoc::CanCombine() const
{
    return Selected().size() > 1 &&
           std::ranges::none_of(Selected(), [this](Mobj* object) { return CurrentLayer()->FindGroupOf(object); });
}

void CMeasureDoc::CombineSelection(bool combine)
{
    if (combine && CanCombine()) {
        auto group = std::make_unique<MeasureGroup>();
        group->labelColor = m_scene.settings.defaults.labelColor;
        group->members = Selected();
        CurrentLayer()->AddGroup(std::move(group));
        NotifyMeasurePanes({MeasureChangeKind::Looks, m_current});
    } else if (!combine && CanUncombineSelection()) {
        const MeasureGroup* group = CurrentLayer()->FindGroupOf(Selected().front());
        CurrentLayer()->Dissolve([group](const MeasureGroup& each) { return &each == group; });
        NotifyMeasurePanes({MeasureChangeKind::Looks, m_current});
    }
}

bool CMeasureDoc::HasUnfinishedObject() const
{
    return DrawnObject() || (CurrentLayer() && CurrentLayer()->UnfinishedCustomObject());
}

void CMeasureDoc::AbandonCustomObject()
{
    const MeasureGroup* group = CurrentLayer() ? CurrentLayer()->UnfinishedCustomObject() : nullptr;
    // A copy is passed, so that DeleteObjects holds no reference into the group that it takes
    // apart.
    if (group) DeleteObjects(std::vector(group->members));
}

bool CMeasureDoc::CanUncombineSelection() const
{
    const MeasureGroup* group = Selected().empty() ? nullptr : CurrentLayer()->FindGroupOf(Selected().front());
    // A group with a type, as custom objects have, can't be taken apart. The selection must be the
    // whole group and nothing else.
    return group && group->type.isEmpty() && m_selection.IsExactly(*group);
}

// ---- Drawing

// Labels stand to the right of their objects, or where the user has moved them.
static bool MayBeSeen(const Mobj& object, const QRectF& visible, double letter)
{
    // A generous guess at the room for labels. If a letter is 6 image pixels high, it is 600 to
    // the right and 96 above and below. Guessing too much only costs some drawing, too little
    // would lose labels.
    constexpr double kLongestLine = 100, kMostLines = 16; // letters
    const QRectF extent = object.Extent();
    QRectF rect = extent;
    for (QPoint offset : object.labelOffsets)
        rect |= extent.translated(offset);
    return rect.adjusted(0, -kMostLines * letter, kLongestLine * letter, kMostLines * letter).intersects(visible);
}

static void DrawHandles(ShapePainter& painter, const Mobj& object)
{
    constexpr double kHalf = 3.5;
    std::optional<QPointF> last;
    for (const ObjectHandle& handle : object.GetHandles()) {
        const QPointF place = painter.Map(handle.place);
        // The distance is to the last handle drawn, not the last one skipped. In a level row with
        // a handle at each screen pixel, those 1, 2 and 3 away are skipped and the one 4 away is
        // drawn.
        const bool isCovered = last && (place - *last).manhattanLength() < kHalf; // on a freehand line there are many
        if (isCovered) continue;
        last = place;
        const QRectF box(place.x() - kHalf, place.y() - kHalf, 2 * kHalf, 2 * kHalf);
        painter.Painter().fillRect(box, Qt::black);
        painter.Painter().fillRect(box.adjusted(1, 1, -1, -1), Qt::white);
    }
}

void CMeasureDoc::Draw(ShapePainter& painter, const QRectF& visible, Part part, bool withHidden) const
{
    const auto isMoving = [this](const Mobj* object) { return IsBeingEdited(*object); };
    // Static and Moving complement each other: an object or group label wanted by one is not
    // wanted by the other, so the two drawn separately show nothing twice.
    const auto isWanted = [part](bool moving) { return part == Part::All || moving == (part == Part::Moving); };
    const QFont font = painter.ForSaving() ? painter.Painter().font() : m_labelFont;
    // The font has its size on the screen; divided by the zoom it is in image pixels, like the
    // extents. 12 pixels at zoom 2 are 6.
    const double letter = QFontInfo(font).pixelSize() / painter.Zoom();
    for (const auto& layer : m_layers) {
        if (!layer->m_visible && !withHidden) continue;
        for (const auto& object : layer->m_objects) {
            const bool isShown = !painter.ForSaving() || layer->IsFinished(*object);
            if (!isShown || !isWanted(isMoving(object.get())) || !MayBeSeen(*object, visible, letter)) continue;
            const bool marked = object->selected && !painter.ForSaving();
            object->Draw(painter);
            if (layer->ShowsLabelsOf(*object)) DrawLabels(painter, *object, font, marked);
        }
        // Group labels come after all objects of their layer and so lie over them. One moving
        // member makes the label moving, since it can't be kept in a cached picture then.
        for (const auto& group : layer->m_groups)
            if (isWanted(std::ranges::any_of(group->members, isMoving))) DrawGroupLabel(painter, *group, font);
    }
    if (painter.ForSaving()) return;
    painter.Painter().setRenderHint(QPainter::Antialiasing, false); // squares are sharper without it, and much faster
    for (const Mobj* object : Selected())
        if (isWanted(isMoving(object)) && object->Extent().intersects(visible)) DrawHandles(painter, *object);
    painter.Painter().setRenderHint(QPainter::Antialiasing);
}
