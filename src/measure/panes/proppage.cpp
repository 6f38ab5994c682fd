/*
 * Edits default looks, label contents and name prefixes in a property grid, working on pending
 * values that Apply hands over. An edit runs the callback of its row, which changes m_defaults or
 * appends a function to m_definitionEdits and then rebuilds the grid from both. The pending
 * functions are replayed on the definitions of the moment, for display as well as in Apply.
 * BuildGrid must keep its order of groups and rows, because CheckNamePrefix finds a refused prefix
 * by position.
 */
#include "base/failure.h"
#include "measure/panes/customlabels.h"
#include "measure/panes/measureoptions.h"
#include "measure/panes/measuring.h"
#include "measure/panes/propertygrid.h"
#include "platform/glossan/glossan.h"
#include "view/commands.h"

#include <QLabel>
#include <QPushButton>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace {

bool HasItem(const CustomLabel& label, const QByteArray& key)
{
    return std::ranges::find(label.keys, key) != label.keys.end();
}

// One label can stand for several keys, and a single enabled one makes it checked. SetItemChecked
// writes to all of them: with two keys of which one is enabled, the box is ticked, and unticking
// it disables both.
bool GetItemChecked(const std::vector<CustomLabelEntry>& entries, const CustomLabel& label)
{
    return std::ranges::any_of(
        entries, [&](const CustomLabelEntry& entry) { return entry.enable && HasItem(label, entry.key); });
}

// Changes only entries that exist; a key without an entry isn't added.
void SetItemChecked(std::vector<CustomLabelEntry>& entries, const CustomLabel& label, bool checked)
{
    for (CustomLabelEntry& entry : entries)
        if (HasItem(label, entry.key)) entry.enable = checked;
}

// The default appearance and the name prefix of every type of object.
//
// What labels show of custom calculations is kept in their definitions. The page next to this one changes them as well,
// so changes here are remembered one by one and made anew to what there is.
class CPropPage : public CPreferencePage {
public:
    explicit CPropPage(Measuring& measuring)
        : m_measuring(measuring), m_defaults(measuring.Settings().defaults), m_grid(new CPropertyGrid)
    {
        auto* reset = new QPushButton(u"&Defaults"_s);
        auto* layout = new QVBoxLayout(this);
        layout->addWidget(new QLabel(u"Set the default properties of the measurement object:"_s));
        layout->addWidget(m_grid);
        layout->addWidget(reset, 0, Qt::AlignRight);
        m_grid->SetPropertyGridLeftColumnPercent(50);
        m_grid->setMinimumHeight(fontMetrics().height() * 24);
        glossan_dialog(this, "IDD_PROP");
        reset->setObjectName(u"defaults"_s);
        connect(reset, &QPushButton::clicked, this, &CPropPage::OnDefaults);
        connect(m_grid, &CPropertyGrid::Typing, this, &CPreferencePage::Modified);
        // Definitions changed elsewhere are shown at once, with the pending edits of this page
        // replayed on top.
        connect(&measuring.Definitions(), &CustomDefinitions::Changed, this, &CPropPage::BuildGrid);
        BuildGrid();
    }

    // Nothing takes effect while a name prefix is refused.
    void Apply() override
    {
        m_grid->EndEdit(true);
        // Starts from the settings in force instead of m_defaults, so that whatever this page
        // doesn't edit keeps its present value.
        MeasureDefaults defaults = m_measuring.Settings().defaults;
        for (const LookTypeRow& type : LookTypeRows()) {
            CopyLook(m_defaults, defaults, type.type);
            // Slot 0 means that the type has no name prefix. CheckNamePrefix throws on a bad one,
            // which leaves this function before anything is stored.
            if (const auto slot = size_t(type.Kind().prefix))
                defaults.namePrefixes[slot] = CheckNamePrefix(type, m_defaults.namePrefixes[slot]);
        }
        m_measuring.SetDefaults(defaults);
        // Edits assign fixed values and never toggle, so replaying them on definitions that
        // already contain them changes nothing.
        if (!m_definitionEdits.empty()) m_measuring.Definitions().Set(Definitions());
        m_definitionEdits.clear();
    }

private:
    // What "Defaults" gives. It differs from the values of a first start in three places.
    static MeasureDefaults FactoryValues()
    {
        MeasureDefaults factory;
        factory.Of(LookType::LineMulti).pen.color = factory.Of(LookType::Line).pen.color;
        factory.Of(LookType::Ellipse).labelItems = Bit(LabelItem::Area);
        factory.text.size /= 2; // that of the menus
        return factory;
    }

    void OnDefaults()
    {
        // The open editor must be closed before the values beneath it are replaced.
        m_grid->EndEdit(false);
        m_defaults = FactoryValues();
        // Replaces the earlier edits instead of joining them: they touch only label entries and
        // showSubLabel, and ShowEverything sets all of these anyway.
        m_definitionEdits = {ShowEverything};
        OnPropertyChanged();
    }

    // The text and scale bar settings lie outside the looks kept by type, so each travels with the
    // one type that it belongs to.
    static void CopyLook(const MeasureDefaults& from, MeasureDefaults& to, LookType type)
    {
        to.Of(type) = from.Of(type);
        if (type == LookType::Text) to.text = from.text;
        if (type == LookType::ScaleBar) to.scaleBar = from.scaleBar;
    }

    // The definitions as they would be after Apply. Edits run in the order in which they were
    // made, so the later of two on the same entry wins.
    DefinitionSet Definitions() const
    {
        DefinitionSet definitions = m_measuring.Definitions().Get();
        for (const auto& edit : m_definitionEdits)
            edit(definitions);
        return definitions;
    }

    static void ShowEverything(DefinitionSet& definitions)
    {
        const auto show = [](std::vector<CustomLabelEntry>& label) {
            for (CustomLabelEntry& entry : label)
                entry.enable = true;
        };
        for (LabelDisplayList& list : definitions.labelLists)
            show(list.label);
        for (CustomObjectType& type : definitions.objectTypes) {
            show(type.label);
            type.showSubLabel = true;
        }
    }

    // An edit may run many times and on different definitions. It must therefore look up its
    // target anew and own all that it captures.
    void EditDefinitions(std::function<void(DefinitionSet&)> edit)
    {
        m_definitionEdits.push_back(std::move(edit));
        OnPropertyChanged();
    }

    void OnPropertyChanged()
    {
        BuildGrid();
        emit Modified();
    }

    // Look types come first, in the order of their table, so that the index of a row there is also
    // the index of its group in the grid. Custom object types follow.
    void BuildGrid()
    {
        std::vector<PropertyRow> types;
        const DefinitionSet definitions = Definitions();
        for (const LookTypeRow& type : LookTypeRows())
            types.push_back({.name = type.Name(), .children = RowsOf(type, definitions)});
        for (const CustomObjectType& type : definitions.objectTypes)
            types.push_back({.name = type.name, .children = RowsOf(type, definitions)});
        m_grid->SetRows(std::move(types));
    }

    std::vector<PropertyRow> RowsOf(const LookTypeRow& type, const DefinitionSet& definitions)
    {
        std::vector<PropertyRow> rows;
        const Appearance shown = AppearanceOf(m_defaults, type.type);
        const Appearance factory = AppearanceOf(FactoryValues(), type.type);
        for (const SheetProperty& property : SheetProperties()) {
            if (!property.IsOf(type.type) || !property.setting) continue;
            // Label contents have two homes, bits in the defaults and entries in the definitions,
            // so they need a row built apart from the other properties.
            if (property.editor == PropertyEditor::Labels) {
                rows.push_back(AddTypeLabelList(type, definitions));
                continue;
            }
            rows.push_back(MakePropertyRow(property, shown, factory));
            // type and property are captured by reference, which works because they are elements
            // of the look and property tables and not locals of this function.
            rows.back().apply = [this, &type, &property](const QVariant& value) {
                // Reads the whole appearance, changes one property and writes it back, so the
                // others keep their values.
                Appearance appearance = AppearanceOf(m_defaults, type.type);
                property.Set(appearance, value);
                SetAppearance(m_defaults, type.type, appearance);
                OnPropertyChanged();
            };
        }
        // Must stay the last row of its group; CheckNamePrefix takes the last child for it.
        if (type.Kind().prefix > 0) rows.push_back(AddNamePrefixItem(size_t(type.Kind().prefix)));
        return rows;
    }

    PropertyRow AddTypeLabelList(const LookTypeRow& type, const DefinitionSet& definitions)
    {
        std::vector<LabelEntry> choices;
        for (LabelItem item : GetKindPropertyIds(type.Kind().shapeKind))
            choices.push_back({glossan_string(LabelItemKey(item)),
                               (m_defaults.Of(type.type).labelItems & Bit(item)) != 0, [this, &type, item](bool shown) {
                                   // Each item is one bit of the mask. With items 0110, hiding
                                   // 0010 leaves 0100, and showing it again gives 0110.
                                   LabelItems& items = m_defaults.Of(type.type).labelItems;
                                   items = shown ? items | Bit(item) : items & ~Bit(item);
                                   OnPropertyChanged();
                               }});

        // Types are compared by address, so FindLookType has to return rows of the same table that
        // this reference comes from.
        const auto custom =
            CustomLabels(definitions, [&](const LuaCodeObject& each) { return FindLookType(each.target) == &type; });
        // Without a list for this type the result is null: its custom entries show unticked and
        // editing them has no effect.
        AddCustomEntries(choices, custom, definitions, [&type](DefinitionSet& set) {
            const auto list = std::ranges::find(set.labelLists, QByteArray(type.labelList), &LabelDisplayList::type);
            return list == set.labelLists.end() ? nullptr : &list->label;
        });
        return MakeLabelRow(choices);
    }

    // Null once the type has been deleted, for instance between an edit here and its replay.
    static CustomObjectType* FindType(DefinitionSet& set, const QByteArray& guid)
    {
        const auto found = std::ranges::find(set.objectTypes, guid, &CustomObjectType::guid);
        return found == set.objectTypes.end() ? nullptr : &*found;
    }

    std::vector<PropertyRow> RowsOf(const CustomObjectType& type, const DefinitionSet& definitions)
    {
        return {AddCustomTypeLabelList(type, definitions),
                {.name = glossan_string("ids_showsublabel"),
                 .editor = PropertyEditor::Boolean,
                 .value = type.showSubLabel,
                 .apply = [this, guid = type.guid](const QVariant& shown) {
                     EditDefinitions([=](DefinitionSet& set) {
                         if (CustomObjectType* found = FindType(set, guid)) found->showSubLabel = shown.toBool();
                     });
                 }}};
    }

    PropertyRow AddCustomTypeLabelList(const CustomObjectType& type, const DefinitionSet& definitions)
    {
        std::vector<CustomLabel> custom = CustomLabelsOf(definitions, MeasureMode::CustomObject, type.guid);
        // The name isn't among the custom calculations, so it is put in front of them as a label
        // with the single key "name".
        custom.insert(custom.begin(), {glossan_string("ids_name"), {"name"}});
        std::vector<LabelEntry> choices;
        AddCustomEntries(choices, custom, definitions, [guid = type.guid](DefinitionSet& set) {
            CustomObjectType* found = FindType(set, guid);
            return found ? &found->label : nullptr;
        });
        return MakeLabelRow(choices);
    }

    // find: the entries of a label among definitions; null: they are gone.
    using FindLabel = std::function<std::vector<CustomLabelEntry>*(DefinitionSet&)>;
    // definitions is taken by value because find needs a set that it may change; shown points into
    // this copy and is valid until the function returns.
    void AddCustomEntries(std::vector<LabelEntry>& choices, const std::vector<CustomLabel>& custom,
                          DefinitionSet definitions, const FindLabel& find)
    {
        const auto* shown = find(definitions);
        for (const CustomLabel& label : custom)
            choices.push_back(
                {label.caption, shown && GetItemChecked(*shown, label), [this, find, label](bool checked) {
                     // Copies find, label and checked, and calls find on every replay, since a
                     // pointer to the entries would belong to one set of definitions only.
                     EditDefinitions([=](DefinitionSet& set) {
                         if (auto* entries = find(set)) SetItemChecked(*entries, label, checked);
                     });
                 }});
    }

    // Keeps the text as typed, even if it is empty or too long. It is trimmed and checked only in
    // Apply.
    PropertyRow AddNamePrefixItem(size_t slot)
    {
        return {.name = glossan_string("ids_namepre"),
                .editor = PropertyEditor::TextLine,
                .value = m_defaults.namePrefixes[slot],
                .apply = [this, slot](const QVariant& value) {
                    m_defaults.namePrefixes[slot] = value.toString();
                    OnPropertyChanged();
                }};
    }

    // Gives it trimmed. A prefix that is refused is brought into view.
    QString CheckNamePrefix(const LookTypeRow& type, const QString& typed)
    {
        const QString prefix = typed.trimmed();
        if (!prefix.isEmpty() && prefix.size() <= MeasureDefaults::kMaxNamePrefixLength) return prefix;
        // The distance of type from the start of its table is the index of its group, as BuildGrid
        // adds these groups first.
        const QTreeWidgetItem* group = m_grid->topLevelItem(int(&type - LookTypeRows().data()));
        m_grid->setCurrentItem(group->child(group->childCount() - 1));
        m_grid->scrollToItem(m_grid->currentItem());
        m_grid->setFocus();
        throw Failure(prefix.isEmpty() ? "ids_errnullname" : "ids_nametolong");
    }

    Measuring& m_measuring;
    // The pending values, which may hold prefixes that Apply will refuse.
    MeasureDefaults m_defaults;
    // Kept as functions and not as a changed copy, so that edits made on another page in the
    // meantime aren't overwritten.
    std::vector<std::function<void(DefinitionSet&)>> m_definitionEdits;
    CPropertyGrid* m_grid;
};

} // namespace

// The page is made without a parent, so the caller has to take ownership.
CPreferencePage* MakePropPage(Measuring& measuring)
{
    return new CPropPage(measuring);
}
