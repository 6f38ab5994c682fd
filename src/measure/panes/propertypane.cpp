#include "measure/panes/propertypane.h"

#include "measure/objects/objectsheet.h"
#include "measure/objects/relations.h"
#include "measure/objects/scalebar.h"
#include "measure/objects/text.h"
#include "measure/panes/exportcommands.h"
#include "measure/panes/objectdialogs.h"
#include "measure/panes/ownlabels.h"
#include "measure/panes/propertygrid.h"
#include "platform/glossan/glossan.h"

#include <QElapsedTimer>
#include <QPushButton>
#include <QVBoxLayout>
#include <ranges>

using namespace Qt::StringLiterals;
using enum PropertyEditor;

namespace {

PropertyRow Section(const char* key, std::vector<PropertyRow> lines)
{
    return {.name = glossan_string(key), .lines = std::move(lines), .open = true};
}

// Of any number of single values, the first ones are listed below their name, with ways to take all of them along.
PropertyRow LineOf(const SheetResultRow& value, QWidget* window)
{
    constexpr size_t kMostParts = 10;
    PropertyRow line{.name = value.name, .value = value.text};
    if (value.parts.empty()) return line;
    if (value.parts.size() == 1) {
        line.value = value.parts.front();
        return line;
    }
    line.value = u"..."_s;
    for (const QString& part : value.parts | std::views::take(kMostParts))
        line.lines.push_back({.name = QString::number(line.lines.size() + 1), .value = part});
    if (value.parts.size() > kMostParts) line.lines.push_back({.name = u"..."_s, .value = u"..."_s});
    for (const ListExportRow& row : ListExportRows())
        line.lines.push_back({.name = glossan_string(row.text),
                              .editor = Dialog,
                              .change = [=, &row, parts = value.parts](const QVariant&) { row.run(window, parts); }});
    return line;
}

PropertyRow SectionOf(const char* key, const std::vector<SheetResultRow>& values, QWidget* window)
{
    std::vector<PropertyRow> lines;
    for (const SheetResultRow& value : values)
        lines.push_back(LineOf(value, window));
    return Section(key, std::move(lines));
}

// What a property is for all of them; invalid where they differ.
QVariant Common(const std::vector<Appearance>& all, const Property& property)
{
    const QVariant first = property.Get(all.front());
    const bool isSame = std::ranges::all_of(all, [&](const Appearance& each) { return property.Get(each) == first; });
    return isSame ? first : QVariant();
}

// Whether something is so for all objects; empty: for some.
std::optional<bool> ForAll(const std::vector<Mobj*>& objects, const std::function<bool(const Mobj&)>& isSo)
{
    const auto count = std::ranges::count_if(objects, [&](const Mobj* object) { return isSo(*object); });
    if (count > 0 && size_t(count) < objects.size()) return std::nullopt;
    return count > 0;
}

} // namespace

CPropertyPane::CPropertyPane(Measuring& measuring, QWidget* parent)
    : QWidget(parent), m_measuring(measuring), m_tree(new CPropertyGrid),
      m_useLook(new QPushButton(glossan_string("ids_uselook")))
{
    m_tree->setFrameShape(QFrame::NoFrame);
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(m_tree);
    layout->addWidget(m_useLook);
    m_refresh.setSingleShot(true);
    connect(&m_refresh, &QTimer::timeout, this, &CPropertyPane::Refresh);
    connect(m_useLook, &QPushButton::clicked, this, &CPropertyPane::UseLook);
}

void CPropertyPane::Follow(CMeasureDoc* document)
{
    if (m_document) disconnect(m_document, nullptr, this, nullptr);
    m_document = document;
    if (document) connect(document, &CMeasureDoc::Changed, this, &CPropertyPane::OnChanged);
    m_refresh.start();
}

void CPropertyPane::showEvent(QShowEvent* event)
{
    QWidget::showEvent(event);
    m_refresh.start();
}

void CPropertyPane::OnChanged(const MeasureChange& change)
{
    const bool isShown = change.objects.empty() || std::ranges::any_of(change.objects, &Mobj::selected);
    if (isShown && isVisible() && !m_refresh.isActive()) m_refresh.start();
}

// While an object is dragged, the image comes first: it has at least two thirds of the time.
void CPropertyPane::Refresh()
{
    constexpr int kLongestPause = 500;
    if (!isVisible()) return;
    QElapsedTimer timer;
    timer.start();
    m_tree->Show(Lines());
    m_useLook->setEnabled(Single());
    m_refresh.setInterval(std::min(int(timer.elapsed()) * 2, kLongestPause));
}

std::vector<PropertyRow> CPropertyPane::Lines()
{
    if (!m_document || Selected().empty()) return {{.name = glossan_string("ids_selectforproperties")}};
    std::vector<PropertyRow> sections{SelectedOwn() ? GroupLines() : AppearanceLines(), ValueLines()};
    if (const Mobj* object = Single()) {
        sections.push_back(SectionOf("ids_intensity", FillSheet(*object).intensity, window()));
        sections.push_back(PointLines(*object));
    }
    std::erase_if(sections, [](const PropertyRow& section) { return section.lines.empty(); });
    return sections;
}

// ---- What is selected

Mobj* CPropertyPane::Single() const
{
    return m_document && Selected().size() == 1 ? Selected().front() : nullptr;
}

MeasureGroup* CPropertyPane::SelectedOwn() const
{
    if (!m_document || Selected().empty()) return nullptr;
    MeasureGroup* group = m_document->CurrentLayer()->FindGroupOf(Selected().front());
    const bool isWhole = group && !group->type.isEmpty() && group->members.size() == Selected().size() &&
                         std::ranges::all_of(group->members, &Mobj::selected);
    return isWhole ? group : nullptr;
}

void CPropertyPane::ChangeAll(const std::function<void(Mobj&)>& change)
{
    if (!m_document) return;
    const std::vector<Mobj*> objects = Selected();
    for (Mobj* object : objects) {
        change(*object);
        object->Refresh();
    }
    m_document->NotifyChanged(std::vector<const Mobj*>(objects.begin(), objects.end())); // some looks change values
}

void CPropertyPane::ChangeGroup(const std::function<void(MeasureGroup&)>& change)
{
    MeasureGroup* group = SelectedOwn();
    if (!group) return;
    change(*group);
    ChangeAll([&](Mobj& member) { member.hidesLabel = !group->showsMemberLabels; });
}

void CPropertyPane::MovePoint(int point, const std::function<void(QPoint& place)>& move)
{
    Mobj* object = Single();
    const std::vector<SheetPoint> points = object ? FillSheet(*object).points : std::vector<SheetPoint>();
    if (size_t(point) >= points.size()) return;
    QPoint place = points[size_t(point)].point;
    move(place);
    if (object->SetPointFromSheet(point, place)) m_document->NotifyChanged(*object);
}

// ---- Looks

void CPropertyPane::UseLook()
{
    const Mobj* object = Single();
    if (!object) return;
    MeasureDefaults defaults = m_measuring.Settings().defaults;
    SetAppearance(defaults, object->Kind().look, AppearanceOf(*object));
    m_measuring.SetDefaults(defaults);
}

PropertyRow CPropertyPane::NameLine(const QString& name, const std::function<void(const QString&)>& rename)
{
    constexpr int kLongestName = 63;
    return {.name = glossan_string("ids_name"),
            .editor = OneLine,
            .value = name,
            .max = kLongestName,
            .change = [=](const QVariant& value) { rename(value.toString().trimmed()); }};
}

std::optional<PropertyRow> CPropertyPane::ContentLine(const Mobj& object)
{
    PropertyRow line{.editor = Dialog, .change = [this](const QVariant&) {
                         Mobj* object = Single();
                         if (object && EditProperties(window(), m_measuring.Settings().units, *object))
                             m_document->NotifyChanged(*object);
                     }};
    if (const auto* text = dynamic_cast<const Text*>(&object)) {
        line.name = glossan_string("ids_text");
        line.value = text->GetText();
    } else if (const auto* bar = dynamic_cast<const Scalebar*>(&object)) {
        line.name = glossan_string("ids_sheet5");
        line.value = bar->FormatScaleBarText();
    } else {
        return std::nullopt;
    }
    return line;
}

std::vector<LabelChoice> CPropertyPane::LabelChoices()
{
    std::vector<LabelChoice> choices;
    const Mobj& first = *Selected().front();
    for (LabelItem item : GetKindPropertyIds(first.GetShapeKind())) {
        const auto offers = [item](const Mobj* object) { return (MaskOf(object->GetShapeKind()) & Bit(item)) != 0; };
        if (!std::ranges::all_of(Selected(), offers)) continue;
        choices.push_back(
            {glossan_string(LabelItemKey(item)),
             ForAll(Selected(), [item](const Mobj& object) { return (object.look.labelItems & Bit(item)) != 0; }),
             [this, item](bool shown) {
                 ChangeAll([=](Mobj& object) {
                     LabelItems& items = object.look.labelItems;
                     items = (shown ? items | Bit(item) : items & ~Bit(item)) & MaskOf(object.GetShapeKind());
                 });
             }});
    }
    const bool isOneKind =
        std::ranges::all_of(Selected(), [&](const Mobj* each) { return each->GetMeasureMode() == first.GetMeasureMode(); });
    if (!isOneKind) return choices;
    for (const OwnLabel& label : OwnLabelsOf(m_measuring.Definitions().Get(), first.GetMeasureMode(), {}))
        choices.push_back({label.caption,
                           ForAll(Selected(), [&](const Mobj& object) { return HasOwnLabel(object.labelKeys, label); }),
                           [this, label](bool shown) {
                               ChangeAll([&](Mobj& object) { ShowOwnLabel(object.labelKeys, label, shown); });
                           }});
    return choices;
}

PropertyRow CPropertyPane::AppearanceLines()
{
    std::vector<PropertyRow> lines;
    const Mobj& first = *Selected().front();
    if (Single()) {
        const auto content = ContentLine(first);
        lines.push_back(content ? *content : NameLine(first.GetDisplayName(), [this](const QString& name) {
            ChangeAll([&](Mobj& object) { object.name = name; });
        }));
    }

    std::vector<Appearance> all;
    LookTypes types = 0;
    for (const Mobj* object : Selected()) {
        all.push_back(AppearanceOf(*object));
        types |= Types({object->Kind().look});
    }
    const Appearance standard = AppearanceOf(m_measuring.Settings().defaults, first.Kind().look);
    for (const Property& property : Properties()) {
        if ((property.types & types) != types) continue; // not all have it
        if (property.editor == Labels) {
            lines.push_back(LabelLine(LabelChoices()));
            continue;
        }
        lines.push_back(LineOf(property, Common(all, property), property.Get(standard)));
        lines.back().change = [this, &property](const QVariant& value) {
            ChangeAll([&](Mobj& object) {
                if (!property.IsOf(object.Kind().look)) return;
                Appearance appearance = AppearanceOf(object);
                property.Set(appearance, value);
                SetAppearance(object, appearance);
            });
        };
    }
    return Section("ids_appearance", std::move(lines));
}

PropertyRow CPropertyPane::GroupLines()
{
    const MeasureGroup& group = *SelectedOwn();
    std::vector<OwnLabel> labels = OwnLabelsOf(m_measuring.Definitions().Get(), MeasureMode::CustomObject, group.type);
    labels.insert(labels.begin(), {glossan_string("ids_name"), {"name"}});
    std::vector<LabelChoice> choices;
    for (const OwnLabel& label : labels)
        choices.push_back({label.caption, HasOwnLabel(group.labelKeys, label), [this, label](bool shown) {
                               ChangeGroup([&](MeasureGroup& group) { ShowOwnLabel(group.labelKeys, label, shown); });
                           }});
    return Section(
        "ids_appearance",
        {NameLine(group.GetLabel(m_measuring.Settings()),
                  [this](const QString& name) { ChangeGroup([&](MeasureGroup& group) { group.label = name; }); }),
         LabelLine(std::move(choices)),
         {.name = glossan_string("ids_llcolor"),
          .editor = Color,
          .value = group.labelColor,
          .standard = m_measuring.Settings().defaults.labelColor,
          .change =
              [this](const QVariant& color) {
                  ChangeGroup([&](MeasureGroup& group) { group.labelColor = color.toUInt(); });
              }},
         {.name = glossan_string("ids_showsublabel"),
          .editor = Switch,
          .value = group.showsMemberLabels,
          .change = [this](const QVariant& shown) {
              ChangeGroup([&](MeasureGroup& group) { group.showsMemberLabels = shown.toBool(); });
          }}});
}

// ---- Values and points

PropertyRow CPropertyPane::ValueLines()
{
    const Mobj* object = Single();
    const MeasureGroup* group = object ? nullptr : SelectedOwn();
    ObjectValues sheet = object ? FillSheet(*object) : ObjectValues();
    if (!group && Selected().size() == 2) AddRelationRows(sheet, *Selected()[0], *Selected()[1]);
    std::vector<SheetResultRow>& values = sheet.results;

    const MeasureMode target = object ? object->GetMeasureMode() : MeasureMode::CustomObject;
    const QByteArray type = group ? group->type : QByteArray();
    const std::vector<const Mobj*> members =
        group ? std::vector<const Mobj*>(group->members.begin(), group->members.end())
              : std::vector<const Mobj*>{object};
    const DefinitionSet& definitions = m_measuring.Definitions().Get();
    for (const LuaCodeObject& each : definitions.calculations) {
        if ((!object && !group) || each.target != target || each.targetGuid != type) continue;
        const CustomValue value = m_measuring.OwnValues().Get(each, members);
        const UnitTable& units = m_measuring.Settings().units;
        values.push_back(
            {definitions.Caption(each.column), value.number ? units.FormatNumber(*value.number) : value.text});
    }
    return SectionOf("ids_geometry", values, window());
}

PropertyRow CPropertyPane::PointLines(const Mobj& object)
{
    const QRect& image = object.Scene().image;
    const ObjectValues sheet = FillSheet(object);
    std::vector<PropertyRow> lines;
    const auto addNumber = [&](int point, const QString& name, int value, int first, int count,
                               void (QPoint::*set)(int)) {
        lines.push_back({.name = name,
                         .editor = Number,
                         .value = value,
                         .min = first,
                         .max = first + count,
                         .change = [=, this](const QVariant& value) {
                             MovePoint(point, [&](QPoint& place) { (place.*set)(value.toInt()); });
                         }});
    };
    const auto add = [&](int point, const QString& name) {
        const QString prefix = name.isEmpty() ? name : name + u' ';
        const QPoint place = sheet.points[size_t(point)].point;
        addNumber(point, prefix + u'X', place.x(), image.left(), image.width(), &QPoint::setX);
        addNumber(point, prefix + u'Y', place.y(), image.top(), image.height(), &QPoint::setY);
    };

    const int count = int(sheet.points.size());
    if (!sheet.isPointList)
        for (int point = 0; point < count; ++point)
            add(point, sheet.points[size_t(point)].label);
    if (sheet.isPointList && count > 0) {
        m_point = std::min(m_point, count - 1);
        lines.push_back({.name = glossan_string("ids_lnum"),
                         .editor = Number,
                         .value = m_point + 1,
                         .min = 1,
                         .max = count,
                         .change = [this](const QVariant& number) {
                             m_point = number.toInt() - 1;
                             m_refresh.start();
                         }});
        add(m_point, {});
    }
    return Section("ids_coordinates", std::move(lines));
}
