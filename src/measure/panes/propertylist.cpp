#include "measure/panes/propertylist.h"

#include "measure/objects/objectsheet.h"
#include "measure/objects/relations.h"
#include "measure/objects/scalebar.h"
#include "measure/objects/text.h"
#include "measure/panes/customlabels.h"
#include "measure/panes/exportcommands.h"
#include "measure/panes/objectdialogs.h"
#include "platform/glossan/glossan.h"
#include "widgets/dialogs.h"
#include "widgets/plaintexts.h"

#include <QElapsedTimer>
#include <ranges>

using namespace Qt::StringLiterals;
using enum PropertyEditor;

namespace {

// A row whose text is edited in a dialog. Its tip has all of it, where the pane is too narrow.
PropertyRow DialogRow(const char* key, const QString& text, std::function<void()> edit)
{
    return {.name = glossan_string(key),
            .editor = Dialog,
            .value = text.isEmpty() ? u"..."_s : text, // something to click
            .toolTip = WrapTip(text),
            .apply = [edit = std::move(edit)](const QVariant&) { edit(); }};
}

// The first segments or angles are listed below their name, then the ways to export all of them.
void FillSegmentOptions(PropertyRow& row, const std::vector<QString>& parts, Shell& shell)
{
    constexpr size_t kMaxListed = 10;
    row.value = parts.size() > 1 ? parts.front() + u" ..."_s : parts.front();
    for (const QString& part : parts | std::views::take(kMaxListed))
        row.children.push_back({.name = QString::number(row.children.size() + 1), .value = part});
    if (parts.size() > kMaxListed) row.children.push_back({.name = u"..."_s, .value = u"..."_s});
    for (const ListExportRow& action : ListExportRows())
        row.children.push_back({.name = glossan_string(action.text),
                                .editor = Dialog,
                                .apply = [parts, &action, &shell](const QVariant&) { action.run(shell, parts); }});
}

std::vector<PropertyRow> ValueRows(const std::vector<SheetResultRow>& values, Shell& shell)
{
    std::vector<PropertyRow> rows;
    for (const SheetResultRow& value : values) {
        rows.push_back({.name = value.name, .value = value.text});
        if (!value.parts.empty()) FillSegmentOptions(rows.back(), value.parts, shell);
    }
    return rows;
}

// type: of a custom object; empty for others.
void AppendCustomRows(ObjectValues& values, Measuring& measuring, const std::vector<const Mobj*>& members,
                      MeasureMode target, const QByteArray& type)
{
    const DefinitionSet& definitions = measuring.Definitions().Get();
    for (const LuaCodeObject& each : definitions.calculations) {
        if (each.target != target || each.targetGuid != type) continue;
        const CustomValue value = measuring.GetCustomValues().GetCustomValue(each, members);
        const QString text = value.number ? measuring.Settings().units.FormatNumber(*value.number) : value.text;
        if (text.isEmpty() && !type.isEmpty()) continue;
        values.results.push_back({definitions.Caption(each.column), text.isEmpty() ? glossan_string("ids_na") : text});
    }
}

PropertyRow GroupRow(const char* key, std::vector<PropertyRow> rows)
{
    return {.name = glossan_string(key), .children = std::move(rows), .expanded = true};
}

} // namespace

CPropertyList::CPropertyList(Shell& shell, Measuring& measuring) : m_shell(shell), m_measuring(measuring)
{
    setFrameShape(QFrame::NoFrame);
    setContextMenuPolicy(Qt::PreventContextMenu);
    m_refresh.setSingleShot(true);
    connect(&m_refresh, &QTimer::timeout, this, [this] { Guarded([this] { RefreshSelection(); }); });
    connect(&measuring.GetCustomValues(), &CustomValues::Deferred, this, &CPropertyList::RefreshValueTexts);
}

void CPropertyList::SetDocument(CMeasureDoc* document)
{
    if (document == m_document) return m_refresh.start(); // the last one may have closed
    EndEdit(true);                                        // what is typed belongs to the document that goes
    if (m_document) disconnect(m_document, nullptr, this, nullptr);
    ResetShown();
    m_document = document;
    if (document) connect(document, &CMeasureDoc::Changed, this, &CPropertyList::OnDocChanged);
    m_refresh.start();
}

void CPropertyList::showEvent(QShowEvent* event)
{
    CPropertyGrid::showEvent(event);
    m_refresh.start();
}

void CPropertyList::OnDocChanged(const MeasureChange& change)
{
    const bool isOtherSelection = m_document->Selected() != m_shown;
    if (isOtherSelection) ResetShown();
    const bool isShown =
        isOtherSelection || change.objects.empty() || std::ranges::any_of(change.objects, &Mobj::selected);
    if (isShown) RefreshValueTexts();
}

void CPropertyList::RefreshValueTexts()
{
    if (isVisible() && !m_refresh.isActive()) m_refresh.start();
}

void CPropertyList::ResetShown()
{
    m_shown.clear();
    m_point = 0;
    EndEdit(false);
}

// While an object is dragged, the image comes first: it has at least two thirds of the time.
void CPropertyList::RefreshSelection()
{
    constexpr int kMaxPause = 500;
    if (!isVisible()) return;
    QElapsedTimer timer;
    timer.start();
    m_shown = m_document ? m_document->Selected() : std::vector<Mobj*>();
    const CustomValues::Deferring deferring(m_measuring.GetCustomValues());
    Groups groups;
    if (const Mobj* object = ShownObject())
        groups = ShowObject(*object);
    else if (const MeasureGroup* group = FindSelectedGroup())
        groups = ShowGroup(*group);
    else if (m_shown.size() == 2)
        groups = ShowPair(*m_shown[0], *m_shown[1]);
    SetRows({GroupRow("ids_appearance", std::move(groups.appearance)),
             GroupRow("ids_geometry", std::move(groups.geometry)),
             GroupRow("ids_intensity", std::move(groups.intensity)),
             GroupRow("ids_coordinates", std::move(groups.coordinates))});
    m_refresh.setInterval(std::min(int(timer.elapsed()) * 2, kMaxPause));
}

Mobj* CPropertyList::ShownObject() const
{
    return m_document && m_shown.size() == 1 ? m_shown.front() : nullptr;
}

MeasureGroup* CPropertyList::FindSelectedGroup() const
{
    if (!m_document || m_shown.empty()) return nullptr;
    MeasureGroup* group = m_document->CurrentLayer()->FindGroupOf(m_shown.front());
    const bool isWhole = group && !group->type.isEmpty() && group->members.size() == m_shown.size() &&
                         std::ranges::all_of(group->members, &Mobj::selected);
    return isWhole ? group : nullptr;
}

// ---- Rows

CPropertyList::Groups CPropertyList::ShowObject(const Mobj& object)
{
    ObjectValues values = FillSheet(object);
    AppendCustomRows(values, m_measuring, {&object}, object.GetMeasureMode(), {});
    return {FillAppearanceGroup(object), ValueRows(values.results, m_shell), ValueRows(values.intensity, m_shell),
            FillCoordinateGroup(object.Scene().image, values)};
}

CPropertyList::Groups CPropertyList::ShowPair(const Mobj& first, const Mobj& second)
{
    ObjectValues values;
    AddRelationRows(values, first, second);
    return {.geometry = ValueRows(values.results, m_shell)};
}

PropertyRow CPropertyList::AddGroupLabelProperty(const MeasureGroup& group)
{
    std::vector<CustomLabel> labels =
        CustomLabelsOf(m_measuring.Definitions().Get(), MeasureMode::CustomObject, group.type);
    labels.insert(labels.begin(), {glossan_string("ids_name"), {"name"}});
    std::vector<LabelEntry> entries;
    for (const CustomLabel& label : labels)
        entries.push_back({label.caption, HasCustomLabel(group.labelKeys, label), [this, label](bool shown) {
                               ApplyGroupProperty(
                                   [&](MeasureGroup& group) { ShowCustomLabel(group.labelKeys, label, shown); });
                           }});
    return MakeLabelRow(entries);
}

CPropertyList::Groups CPropertyList::ShowGroup(const MeasureGroup& group)
{
    const auto setColor = [this](const QVariant& color) {
        ApplyGroupProperty([&](MeasureGroup& group) { group.labelColor = color.toUInt(); });
    };
    const auto showMembers = [this](const QVariant& shown) {
        ApplyGroupProperty([&](MeasureGroup& group) { group.showsMemberLabels = shown.toBool(); });
    };
    ObjectValues values;
    AppendCustomRows(values, m_measuring, {group.members.begin(), group.members.end()}, MeasureMode::CustomObject,
                     group.type);
    return {.appearance = {DialogRow("ids_name", group.label, [this] { OnEditName(); }),
                           AddGroupLabelProperty(group),
                           {.name = glossan_string("ids_llcolor"),
                            .editor = Color,
                            .value = group.labelColor,
                            .automaticColor = m_measuring.Settings().defaults.labelColor,
                            .apply = setColor},
                           {.name = glossan_string("ids_showsublabel"),
                            .editor = Boolean,
                            .value = group.showsMemberLabels,
                            .apply = showMembers}},
            .geometry = ValueRows(values.results, m_shell)};
}

PropertyRow CPropertyList::LabelRow(const Mobj& object)
{
    std::vector<LabelEntry> entries;
    for (LabelItem item : GetKindPropertyIds(object.GetShapeKind()))
        entries.push_back(
            {glossan_string(LabelItemKey(item)), (object.look.labelItems & Bit(item)) != 0, [this, item](bool shown) {
                 ApplyAppearanceEdit([=](Mobj& object) {
                     LabelItems& items = object.look.labelItems;
                     items = shown ? items | Bit(item) : items & ~Bit(item);
                 });
             }});
    for (const CustomLabel& label : CustomLabelsOf(m_measuring.Definitions().Get(), object.GetMeasureMode(), {}))
        entries.push_back({label.caption, HasCustomLabel(object.labelKeys, label), [this, label](bool shown) {
                               ApplyAppearanceEdit(
                                   [&](Mobj& object) { ShowCustomLabel(object.labelKeys, label, shown); });
                           }});
    return MakeLabelRow(entries);
}

std::vector<PropertyRow> CPropertyList::FillAppearanceGroup(const Mobj& object)
{
    const auto* text = dynamic_cast<const Text*>(&object);
    const auto* bar = dynamic_cast<const Scalebar*>(&object);
    std::vector<PropertyRow> rows;
    if (!text && !bar) rows.push_back(DialogRow("ids_name", object.name, [this] { OnEditName(); }));

    const Appearance current = AppearanceOf(object);
    const Appearance defaults = AppearanceOf(m_measuring.Settings().defaults, object.Kind().look);
    for (const SheetProperty& property : SheetProperties()) {
        if (!property.IsOf(object.Kind().look)) continue;
        if (property.editor == Labels) {
            rows.push_back(LabelRow(object));
            continue;
        }
        rows.push_back(MakePropertyRow(property, current, defaults));
        rows.back().apply = [this, &property](const QVariant& value) {
            ApplyAppearanceEdit([&](Mobj& object) { ApplySheetProperty(object, property, value); });
        };
    }

    if (text) rows.push_back(DialogRow("ids_edittext", text->GetText().trimmed(), [this] { OnEditDialog(); }));
    if (bar) {
        rows.push_back(DialogRow("ids_sheet5", {}, [this] { OnEditDialog(); }));
        rows.back().value = bar->FormatScaleBarText();
    }
    return rows;
}

std::vector<PropertyRow> CPropertyList::FillCoordinateGroup(const QRect& image, const ObjectValues& values)
{
    std::vector<PropertyRow> rows;
    const auto addPoint = [&](int point, const QString& label) {
        const QString prefix = label.isEmpty() ? label : label + u'.';
        const QPoint place = values.points[size_t(point)].point;
        rows.push_back(
            {.name = prefix + u'X',
             .editor = Number,
             .value = place.x(),
             .min = image.left(),
             .max = image.left() + image.width(),
             .apply = [=, this](const QVariant& x) { ApplyCoordinateEdit(point, &QPoint::setX, x.toInt()); }});
        rows.push_back(
            {.name = prefix + u'Y',
             .editor = Number,
             .value = place.y(),
             .min = image.top(),
             .max = image.top() + image.height(),
             .apply = [=, this](const QVariant& y) { ApplyCoordinateEdit(point, &QPoint::setY, y.toInt()); }});
    };

    const int count = int(values.points.size());
    if (!values.isPointList) {
        for (int point = 0; point < count; ++point)
            addPoint(point, values.points[size_t(point)].label);
    } else if (count > 0) {
        m_point = std::min(m_point, count - 1);
        rows.push_back({.name = glossan_string("ids_lnum"),
                        .editor = Number,
                        .value = m_point + 1,
                        .min = 1,
                        .max = count,
                        .apply = [this](const QVariant& number) {
                            m_point = number.toInt() - 1;
                            m_refresh.start(0);
                        }});
        addPoint(m_point, {});
    }
    return rows;
}

// ---- Edits

void CPropertyList::ApplyAppearanceEdit(const std::function<void(Mobj&)>& edit)
{
    Mobj* object = ShownObject();
    if (!object) return;
    edit(*object);
    m_document->Selection().RefreshSelected();
}

void CPropertyList::ApplyGroupProperty(const std::function<void(MeasureGroup&)>& edit)
{
    MeasureGroup* group = FindSelectedGroup();
    if (!group) return;
    edit(*group);
    m_document->Selection().RefreshSelected();
}

void CPropertyList::ApplyCoordinateEdit(int point, void (QPoint::*set)(int), int value)
{
    Mobj* object = ShownObject();
    const std::vector<SheetPoint> points = object ? FillSheet(*object).points : std::vector<SheetPoint>();
    if (size_t(point) >= points.size()) return;
    QPoint place = points[size_t(point)].point;
    (place.*set)(value);
    if (object->SetPointFromSheet(point, place)) m_document->NotifyChanged(*object);
}

void CPropertyList::OnEditName()
{
    constexpr int kMaxLength = 62;
    const Mobj* object = ShownObject();
    const MeasureGroup* group = object ? nullptr : FindSelectedGroup();
    if (!object && !group) return;
    const QString before = object ? object->name : group->label;
    const auto name = AskName(window(), {.text = before, .maxLength = kMaxLength, .required = false});
    if (!name || *name == before) return;
    if (object)
        ApplyAppearanceEdit([&](Mobj& object) { object.name = *name; });
    else
        ApplyGroupProperty([&](MeasureGroup& group) { group.label = *name; });
}

void CPropertyList::OnEditDialog()
{
    Mobj* object = ShownObject();
    if (object) EditProperties(window(), *m_document, *object);
}
