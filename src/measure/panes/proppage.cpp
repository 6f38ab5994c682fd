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
        m_grid->setMinimumHeight(fontMetrics().height() * 24);
        glossan_dialog(this, "IDD_PROP");
        reset->setObjectName(u"defaults"_s);
        connect(reset, &QPushButton::clicked, this, &CPropPage::OnDefaults);
        connect(m_grid, &CPropertyGrid::Typing, this, &CPreferencePage::Modified);
        connect(&measuring.Definitions(), &CustomDefinitions::Changed, this, &CPropPage::BuildGrid);
        BuildGrid();
    }

    void Apply() override
    {
        m_grid->EndEdit(true);
        MeasureDefaults defaults = m_measuring.Settings().defaults;
        Take(m_defaults, defaults);
        for (const LookTypeRow& type : LookTypeRows())
            if (const int slot = type.Kind().prefix; slot > 0)
                CheckNamePrefix(type, defaults.namePrefixes[size_t(slot)]);
        if (!m_definitionEdits.empty()) m_measuring.Definitions().Set(Definitions()); // first, since it can fail
        m_definitionEdits.clear();
        m_measuring.SetDefaults(defaults);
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
        m_grid->EndEdit(false);
        Take(FactoryValues(), m_defaults);
        m_definitionEdits = {ShowEverything};
        OnPropertyChanged();
    }

    // What belongs to this page.
    static void Take(const MeasureDefaults& from, MeasureDefaults& to)
    {
        to.looks = from.looks;
        to.text = from.text;
        to.scaleBar = from.scaleBar;
        to.namePrefixes = from.namePrefixes;
    }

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
            if (property.editor == PropertyEditor::Labels) {
                rows.push_back(AddTypeLabelList(type, definitions));
                continue;
            }
            rows.push_back(MakePropertyRow(property, shown, factory));
            rows.back().apply = [this, &type, &property](const QVariant& value) {
                Appearance appearance = AppearanceOf(m_defaults, type.type);
                property.Set(appearance, value);
                SetAppearance(m_defaults, type.type, appearance);
                OnPropertyChanged();
            };
        }
        if (type.Kind().prefix > 0) rows.push_back(AddNamePrefixItem(size_t(type.Kind().prefix)));
        return rows;
    }

    PropertyRow AddTypeLabelList(const LookTypeRow& type, const DefinitionSet& definitions)
    {
        std::vector<LabelEntry> choices;
        for (LabelItem item : GetKindPropertyIds(type.Kind().shapeKind))
            choices.push_back({glossan_string(LabelItemKey(item)),
                               (m_defaults.Of(type.type).labelItems & Bit(item)) != 0, [this, &type, item](bool shown) {
                                   LabelItems& items = m_defaults.Of(type.type).labelItems;
                                   items = shown ? items | Bit(item) : items & ~Bit(item);
                                   OnPropertyChanged();
                               }});

        const QByteArray group = LabelGroupOf(type.Kind().mode);
        const auto custom =
            CustomLabels(definitions, [&](const LuaCodeObject& each) { return LabelGroupOf(each.target) == group; });
        AddCustomEntries(choices, custom, definitions, [group](DefinitionSet& set) {
            const auto list = std::ranges::find(set.labelLists, group, &LabelDisplayList::type);
            return list == set.labelLists.end() ? nullptr : &list->label;
        });
        return MakeLabelRow(std::move(choices));
    }

    std::vector<PropertyRow> RowsOf(const CustomObjectType& type, const DefinitionSet& definitions)
    {
        const auto find = [guid = type.guid](DefinitionSet& set) {
            const auto found = std::ranges::find(set.objectTypes, guid, &CustomObjectType::guid);
            return found == set.objectTypes.end() ? nullptr : &*found;
        };
        std::vector<CustomLabel> custom = CustomLabelsOf(definitions, MeasureMode::CustomObject, type.guid);
        custom.insert(custom.begin(), {glossan_string("ids_name"), {"name"}});
        std::vector<LabelEntry> choices;
        AddCustomEntries(choices, custom, definitions, [find](DefinitionSet& set) {
            CustomObjectType* found = find(set);
            return found ? &found->label : nullptr;
        });
        return {MakeLabelRow(std::move(choices)),
                {.name = glossan_string("ids_showsublabel"),
                 .editor = PropertyEditor::Boolean,
                 .value = type.showSubLabel,
                 .apply = [this, find](const QVariant& shown) {
                     EditDefinitions([=](DefinitionSet& set) {
                         if (CustomObjectType* found = find(set)) found->showSubLabel = shown.toBool();
                     });
                 }}};
    }

    // find: the entries of a label among definitions; null: they are gone.
    using FindLabel = std::function<std::vector<CustomLabelEntry>*(DefinitionSet&)>;
    void AddCustomEntries(std::vector<LabelEntry>& choices, const std::vector<CustomLabel>& custom,
                          DefinitionSet definitions, const FindLabel& find)
    {
        const auto* shown = find(definitions);
        for (const CustomLabel& label : custom) {
            const bool isShown =
                shown && std::ranges::any_of(*shown, [&](const CustomLabelEntry& entry) {
                    return entry.enable && std::ranges::find(label.keys, entry.key) != label.keys.end();
                });
            choices.push_back({label.caption, isShown, [this, find, label](bool shown) {
                                   EditDefinitions([=](DefinitionSet& set) {
                                       auto* entries = find(set);
                                       if (!entries) return;
                                       for (CustomLabelEntry& entry : *entries)
                                           if (std::ranges::find(label.keys, entry.key) != label.keys.end())
                                               entry.enable = shown;
                                   });
                               }});
        }
    }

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

    // Trims it. A prefix that is refused is brought into view.
    void CheckNamePrefix(const LookTypeRow& type, QString& prefix)
    {
        prefix = prefix.trimmed();
        if (!prefix.isEmpty() && prefix.size() <= MeasureDefaults::kMaxNamePrefixLength) return;
        const QTreeWidgetItem* group = m_grid->topLevelItem(int(&type - LookTypeRows().data()));
        m_grid->setCurrentItem(group->child(group->childCount() - 1));
        m_grid->scrollToItem(m_grid->currentItem());
        m_grid->setFocus();
        throw Failure(prefix.isEmpty() ? "ids_errnullname" : "ids_nametolong");
    }

    Measuring& m_measuring;
    MeasureDefaults m_defaults;
    std::vector<std::function<void(DefinitionSet&)>> m_definitionEdits;
    CPropertyGrid* m_grid;
};

} // namespace

CPreferencePage* MakePropPage(Measuring& measuring)
{
    return new CPropPage(measuring);
}
