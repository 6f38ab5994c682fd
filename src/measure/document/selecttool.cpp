/*
 * Turns mouse presses, moves and releases into changes of the selection and into drags. A press
 * asks Find for the target under the mouse, lets Select adapt the selection, and keeps the action
 * and index in members, while the document holds the object. Moves then pass through Drag, which
 * reports how far things really moved, so that m_last follows the object and not the mouse. A
 * release applies the rubber band, if there is one, and ends the action through AbortToolAction.
 */
#include "measure/document/selecttool.h"

#include "measure/document/grouplabel.h"
#include "measure/objects/labels.h"
#include "measure/objects/shapepainter.h"

// The order decides what wins where things overlap: handles of selected objects, then objects,
// then the labels of objects, then those of groups. Where nothing is hit, the default Target means
// a rubber band without an object.
CSelectTool::Target CSelectTool::Find(const ToolMouse& mouse) const
{
    const CLayer* layer = m_doc.CurrentLayer();
    if (!layer) return {};
    for (Mobj* object : m_doc.Selected())
        if (const int handle = object->GetHandleAt(mouse.image); handle >= 0) return {Action::Handle, object, handle};

    Mobj* object = layer->HitTest(mouse.image);
    if (!object) {
        const Target label = HitTestObjectLabels(*layer, mouse.image);
        return label.object ? label : HitTestGroupLabels(*layer, mouse.image);
    }
    const int part = object->HitTestPart(mouse.image);
    // Ctrl frees a part only for an object outside any group; otherwise the object itself must say
    // that the part moves alone. A part of -1 always moves the whole object.
    const bool isAlone = mouse.keys.testFlag(Qt::ControlModifier) && !layer->FindGroupOf(object);
    return {part >= 0 && (isAlone || object->MovesAlone(part)) ? Action::Part : Action::Move, object, part};
}

CSelectTool::Target CSelectTool::HitTestObjectLabels(const CLayer& layer, QPointF at) const
{
    // Label rectangles are laid out at the current zoom, so the image position is scaled to match:
    // at zoom 2, (10, 5) is looked up as (20, 10).
    const double zoom = m_doc.Scene().zoom;
    at *= zoom;
    for (auto object = layer.GetObjects().rbegin(); object != layer.GetObjects().rend(); ++object) {
        if (!layer.ShowsLabelsOf(**object)) continue;
        for (const PlacedLabel& label : PlaceLabels(**object, m_doc.LabelFont(), zoom, {}))
            if (label.rect.contains(at)) return {Action::Label, object->get(), label.offset};
    }
    return {};
}

CSelectTool::Target CSelectTool::HitTestGroupLabels(const CLayer& layer, QPointF at) const
{
    const double zoom = m_doc.Scene().zoom;
    // Groups are searched from the last to the first. The first member stands for the group, and
    // FindGroupOf leads back from it.
    for (auto group = layer.Groups().rbegin(); group != layer.Groups().rend(); ++group)
        if (GroupLabelRect(**group, m_doc.LabelFont(), zoom, {}).contains(at * zoom))
            return {Action::GroupLabel, (*group)->members.front()};
    return {};
}

void CSelectTool::OnLButtonDown(const ToolMouse& mouse)
{
    // Ends whatever action is still open before the members below are overwritten.
    AbortToolAction();
    const Target target = Find(mouse);
    Select(target, mouse.keys);
    m_action = target.action;
    m_index = target.index;
    m_keys = mouse.keys;
    m_last = mouse.Pixel();
    m_start = m_now = mouse.image;
    // A rubber band has no object, so the document gets no tool object and moves only repaint.
    if (!target.object) return;
    target.object->StoreReferenceLine();
    const bool isLabel = m_action == Action::Label || m_action == Action::GroupLabel;
    m_doc.SetToolObject(*target.object, !isLabel);
}

// Shift adds to what is selected, Ctrl takes one object out of its group.
void CSelectTool::Select(const Target& target, Qt::KeyboardModifiers keys)
{
    using enum CMeasureSelection::Scope;
    const bool adds = keys.testFlag(Qt::ShiftModifier);
    Mobj* object = target.object;
    switch (target.action) {
    // Find offers handles of selected objects only, so the selection can stay as it is.
    case Action::None:
    case Action::Handle:
        break;
    case Action::Band:
        if (!adds) m_doc.Selection().Clear();
        break;
    case Action::Move:
    case Action::Part:
        // Ctrl comes before Shift here: the object is selected alone even when both are held.
        // Without Ctrl, an object that is selected already leaves the selection untouched, so that
        // a drag can move all of it.
        if (keys.testFlag(Qt::ControlModifier))
            m_doc.Selection().Select(object, false, Alone);
        else if (!object->selected)
            m_doc.Selection().Select(object, adds);
        break;
    case Action::Label:
        if (!object->selected) m_doc.Selection().Select(object, false, Alone);
        break;
    case Action::GroupLabel:
        m_doc.Selection().SelectGroup(*m_doc.CurrentLayer()->FindGroupOf(object));
    }
}

void CSelectTool::OnMouseMove(const ToolMouse& mouse, bool pressed)
{
    if (!pressed) return;
    m_now = mouse.image;
    if (m_action == Action::Band) return m_host.Repaint();
    if (Mobj* object = m_doc.ToolObject(); object && mouse.Pixel() != m_last) m_last += Drag(*object, mouse.Pixel());
}

// By how much it moved: at the edge of the image it stops until the mouse is back.
QPoint CSelectTool::Drag(Mobj& object, QPoint to)
{
    // Measured from the place reached so far, not from the previous mouse position. If m_last is
    // 100, the mouse is at 120 and only 5 are possible, m_last becomes 105; the object turns back
    // once the mouse is below 105.
    const QPoint offset = to - m_last;
    switch (m_action) {
    case Action::Move:
        return m_doc.Selection().MoveSelected(offset);
    case Action::Label:
        return MoveLabelBy(object, offset);
    case Action::GroupLabel:
        if (MeasureGroup* group = m_doc.CurrentLayer()->FindGroupOf(&object)) return MoveGroupLabel(*group, offset);
        return {}; // dissolved during the drag
    case Action::Part:
        // When the part refuses, m_last stays, and the next move tries again with the whole
        // distance.
        if (!object.MovePart(m_index, offset)) return {};
        break;
    default:
        // A handle takes the position itself, whereas the other actions take an offset.
        if (!object.DragHandle(m_index, to, m_keys)) return {};
    }
    // Reached after a part or a handle has moved. The label methods send their own notice, as they
    // change only looks.
    m_doc.NotifyChanged(object);
    return offset;
}

// Keeps the label on the image: outside, it couldn't be dragged back.
QPoint CSelectTool::ClampLabelOffset(QPoint offset, const QRectF& label) const
{
    const double zoom = m_doc.Scene().zoom;
    // Back from the zoomed rectangle to image pixels: 80 wide at zoom 2 becomes 40.
    const QRectF onImage(label.topLeft() / zoom, label.size() / zoom);
    return label.isEmpty() ? QPoint() : ClampOffsetToRect(offset, onImage, QRectF(m_doc.Scene().image));
}

QPoint CSelectTool::MoveLabelBy(Mobj& object, QPoint offset)
{
    QRectF label;
    // The label is placed anew at each step because its rectangle moves with the offset. If no
    // label has this index any more, the rectangle stays empty and the clamped offset is null.
    for (const PlacedLabel& each : PlaceLabels(object, m_doc.LabelFont(), m_doc.Scene().zoom, {}))
        if (each.offset == m_index) label = each.rect;
    offset = ClampLabelOffset(offset, label);
    object.labelOffsets[size_t(m_index)] += offset;
    if (!offset.isNull()) m_doc.NotifyChanged(object, MeasureChangeKind::Looks);
    return offset;
}

QPoint CSelectTool::MoveGroupLabel(MeasureGroup& group, QPoint offset)
{
    offset = ClampLabelOffset(offset, GroupLabelRect(group, m_doc.LabelFont(), m_doc.Scene().zoom, {}));
    group.labelOffset += offset;
    if (!offset.isNull()) m_doc.NotifyChanged(*group.members.front(), MeasureChangeKind::Looks);
    return offset;
}

void CSelectTool::OnLButtonUp(const ToolMouse& mouse)
{
    using enum CMeasureSelection::Scope;
    // A click without movement selects nothing here; Select has already cleared the selection at
    // the press unless Shift was held. The keys held at the release decide about groups.
    if (m_action == Action::Band && m_start != mouse.image)
        m_doc.Selection().SelectInRect(QRectF(m_start, mouse.image).normalized(),
                                       mouse.keys.testFlag(Qt::ControlModifier) ? Alone : Group);
    AbortToolAction();
}

void CSelectTool::AbortToolAction()
{
    // Reset before the base class asks for a repaint, so that DrawRubberBand finds no band to
    // draw.
    m_action = Action::None;
    CTool::AbortToolAction();
}

bool CSelectTool::OnDoubleClick(const ToolMouse& mouse)
{
    const CLayer* layer = m_doc.CurrentLayer();
    Mobj* object = layer ? layer->HitTest(mouse.image) : nullptr;
    if (object) m_host.Edit(*object);
    return object;
}

void CSelectTool::DrawRubberBand(ShapePainter& painter) const
{
    if (m_action != Action::Band || m_start == m_now) return;
    // Normalized because the band may be drawn upwards or to the left.
    const QRectF band = QRectF(painter.Map(m_start), painter.Map(m_now)).normalized();
    QPainter& canvas = painter.Painter();
    canvas.setBrush(Qt::NoBrush);
    for (const QPen& pen : {QPen(Qt::black, 1), QPen(Qt::white, 1, Qt::DashLine)}) { // seen on any image
        canvas.setPen(pen);
        canvas.drawRect(band);
    }
}

std::optional<QCursor> CSelectTool::Cursor(const ToolMouse& mouse) const
{
    // During an action the stored target sets the cursor, even if the mouse has left the object.
    // Find is asked only when idle.
    Target target{m_action, m_doc.ToolObject(), m_index};
    if (m_action == Action::None) target = Find(mouse);
    if (!target.object) return QCursor(Qt::ArrowCursor);
    switch (target.action) {
    case Action::Handle:
        return QCursor(target.object->GetHandles().at(size_t(target.index)).cursor);
    case Action::Label:
    case Action::GroupLabel:
        return QCursor(Qt::OpenHandCursor);
    default:
        return QCursor(Qt::SizeAllCursor);
    }
}
