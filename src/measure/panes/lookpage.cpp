/*
 * Lets the user edit the default look, labels and name prefixes of each object type in a property
 * grid. Looks and prefixes are edited in a copy of the defaults, while label choices for own
 * measures are recorded as functions that change a set of definitions. After each change the grid
 * is rebuilt from that copy and from the current definitions with the recorded functions run over
 * them. Apply runs the same functions once more and stores the result, then writes this page's
 * part of the defaults.
 */
#include "base/failure.h"
#include "measure/panes/measureoptions.h"
#include "measure/panes/measuring.h"
#include "measure/panes/ownlabels.h"
#include "measure/panes/propertygrid.h"
#include "platform/glossan/glossan.h"
#include "view/commands.h"

#include <QLabel>
#include <QPushButton>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace {

// How new objects of every type look, and with what their automatic names begin.
//
// What labels show of own measures is kept with these. The page next to this one changes them as well, so changes here
// are remembered one by one and made anew to what there is.
class CPropPage : public CPreferencePage {
public:
    explicit CPropPage(Measuring& measuring)
        : m_measuring(measuring), m_defaults(measuring.Settings().defaults), m_tree(new CPropertyGrid)
    {
        auto* reset = new QPushButton(u"&Defaults"_s);
        auto* layout = new QVBoxLayout(this);
        layout->addWidget(new QLabel(u"Set the default properties of the measurement object:"_s));
        layout->addWidget(m_tree);
        layout->addWidget(reset, 0, Qt::AlignRight);
        m_tree->setMinimumHeight(fontMetrics().height() * 24);
        glossan_dialog(this, "IDD_PROP");
        connect(reset, &QPushButton::clicked, this, [this] {
            Take(MeasureDefaults(), m_defaults);
            // Replaces the earlier edits instead of following them: they only switch label entries
            // and sublabels, and this one switches all of those on.
            m_definitionEdits = {ShowEverything};
            OnChanged();
        });
        // The lines name own types and own measures, so they are rebuilt when another page changes
        // these. The recorded edits are kept.
        connect(&measuring.Definitions(), &CustomDefinitions::Changed, this, &CPropPage::ShowLines);
        ShowLines();
    }

    void Apply() override
    {
        if (!m_definitionEdits.empty()) m_measuring.Definitions().Set(Definitions()); // first, since it can fail
        // Cleared only after Set has succeeded; if it throws, the edits are still there for
        // another attempt and the defaults have not been touched.
        m_definitionEdits.clear();
        // Read anew, so that settings belonging to others keep the values they have now and not
        // those from when the page was opened.
        MeasureDefaults defaults = m_measuring.Settings().defaults;
        Take(m_defaults, defaults);
        m_measuring.SetDefaults(defaults);
    }

private:
    // What belongs to this page.
    static void Take(const MeasureDefaults& from, MeasureDefaults& to)
    {
        to.looks = from.looks;
        to.text = from.text;
        to.scaleBar = from.scaleBar;
        to.namePrefixes = from.namePrefixes;
    }

    // Runs the edits in the order they were made, so the last one for an entry wins: switched off
    // and then on again, it ends up on. The shared definitions stay untouched, as this works on a
    // copy.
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

    // The edit runs each time the lines are built and again in Apply, on a different copy each
    // time. It must therefore look up what it changes by key or guid, and never hold a pointer
    // into a set.
    void EditDefinitions(std::function<void(DefinitionSet&)> edit)
    {
        m_definitionEdits.push_back(std::move(edit));
        OnChanged();
    }

    void OnChanged()
    {
        ShowLines();
        emit Modified();
    }

    // Rebuilds all lines of all types, the fixed ones first and then the user's own. This also
    // renews the functions within the lines.
    void ShowLines()
    {
        std::vector<PropertyRow> types;
        const DefinitionSet definitions = Definitions();
        for (const LookTypeRow& type : LookTypeRows())
            types.push_back({.name = type.Name(), .lines = LinesOf(type, definitions)});
        for (const CustomObjectType& type : definitions.objectTypes)
            types.push_back({.name = type.name, .lines = LinesOf(type, definitions)});
        m_tree->Show(std::move(types));
    }

    std::vector<PropertyRow> LinesOf(const LookTypeRow& type, const DefinitionSet& definitions)
    {
        std::vector<PropertyRow> lines;
        const Appearance shown = AppearanceOf(m_defaults, type.type);
        // The value from fresh defaults goes to the grid next to the present one.
        const Appearance standard = AppearanceOf(MeasureDefaults(), type.type);
        for (const Property& property : Properties()) {
            if (!property.IsOf(type.type) || !property.setting) continue;
            if (property.editor == PropertyEditor::Labels) {
                lines.push_back(LabelLineOf(type, definitions));
                continue;
            }
            lines.push_back(LineOf(property, property.Get(shown), property.Get(standard)));
            // type and property are captured by reference, so the tables behind LookTypeRows() and
            // Properties() have to outlive the lines.
            lines.back().change = [this, &type, &property](const QVariant& value) {
                // Fetched again when the change comes, so that one property is replaced and the
                // others keep their present values.
                Appearance appearance = AppearanceOf(m_defaults, type.type);
                property.Set(appearance, value);
                SetAppearance(m_defaults, type.type, appearance);
                OnChanged();
            };
        }
        // The index doubles as a flag: 0 means that the type has no prefix of its own, so entry 0
        // can't be edited here.
        if (type.Kind().prefix > 0) lines.push_back(PrefixLine(size_t(type.Kind().prefix)));
        return lines;
    }

    PropertyRow LabelLineOf(const LookTypeRow& type, const DefinitionSet& definitions)
    {
        std::vector<LabelChoice> choices;
        for (LabelItem item : GetKindPropertyIds(type.Kind().shapeKind))
            choices.push_back({glossan_string(LabelItemKey(item)),
                               (m_defaults.Of(type.type).labelItems & Bit(item)) != 0, [this, &type, item](bool shown) {
                                   LabelItems& items = m_defaults.Of(type.type).labelItems;
                                   // Sets or clears a single bit: with items 0101, switching off
                                   // 0001 leaves 0100.
                                   items = shown ? items | Bit(item) : items & ~Bit(item);
                                   OnChanged();
                               }});

        const QByteArray group = LabelGroupOf(type.Kind().mode);
        // Own measures are matched by label group, not by mode, so modes of one group offer the
        // same ones and share one list of entries.
        const auto own =
            OwnLabels(definitions, [&](const LuaCodeObject& each) { return LabelGroupOf(each.target) == group; });
        AddChoices(choices, own, definitions, [group](DefinitionSet& set) {
            const auto list = std::ranges::find(set.labelLists, group, &LabelDisplayList::type);
            return list == set.labelLists.end() ? nullptr : &list->label;
        });
        return LabelLine(std::move(choices));
    }

    std::vector<PropertyRow> LinesOf(const CustomObjectType& type, const DefinitionSet& definitions)
    {
        // Finds the type by its guid in whatever set it is given, and returns null once the type
        // has been deleted.
        const auto find = [guid = type.guid](DefinitionSet& set) {
            const auto found = std::ranges::find(set.objectTypes, guid, &CustomObjectType::guid);
            return found == set.objectTypes.end() ? nullptr : &*found;
        };
        std::vector<OwnLabel> own = OwnLabelsOf(definitions, MeasureMode::CustomObject, type.guid);
        // The name isn't a calculated measure, so it is put in front by hand under its own key.
        own.insert(own.begin(), {glossan_string("ids_name"), {"name"}});
        std::vector<LabelChoice> choices;
        AddChoices(choices, own, definitions, [find](DefinitionSet& set) {
            CustomObjectType* found = find(set);
            return found ? &found->label : nullptr;
        });
        return {LabelLine(std::move(choices)),
                {.name = glossan_string("ids_showsublabel"),
                 .editor = PropertyEditor::Switch,
                 .value = type.showSubLabel,
                 .change = [this, find](const QVariant& shown) {
                     EditDefinitions([=](DefinitionSet& set) {
                         if (CustomObjectType* found = find(set)) found->showSubLabel = shown.toBool();
                     });
                 }}};
    }

    // find: the entries of a label among definitions; null: they are gone.
    using FindLabel = std::function<std::vector<CustomLabelEntry>*(DefinitionSet&)>;
    // Adds a choice for each own label. One label can cover several keys: it shows as checked if
    // an entry for at least one of them is enabled, and switching it sets them all. If only the
    // first of two is on, the label is checked, and unchecking it turns both off. The definitions
    // come as a copy because find wants a set it may change.
    void AddChoices(std::vector<LabelChoice>& choices, const std::vector<OwnLabel>& own, DefinitionSet definitions,
                    const FindLabel& find)
    {
        const auto* shown = find(definitions);
        for (const OwnLabel& label : own) {
            const bool isShown =
                shown && std::ranges::any_of(*shown, [&](const CustomLabelEntry& entry) {
                    return entry.enable && std::ranges::find(label.keys, entry.key) != label.keys.end();
                });
            // Captures by value, since the function outlives this call and its arguments.
            choices.push_back({label.caption, isShown, [this, find, label](bool shown) {
                                   EditDefinitions([=](DefinitionSet& set) {
                                       auto* entries = find(set);
                                       // The list or type can have gone since the edit was
                                       // recorded; the edit then does nothing.
                                       if (!entries) return;
                                       for (CustomLabelEntry& entry : *entries)
                                           if (std::ranges::find(label.keys, entry.key) != label.keys.end())
                                               entry.enable = shown;
                                   });
                               }});
        }
    }

    PropertyRow PrefixLine(size_t prefix)
    {
        return {.name = glossan_string("ids_namepre"),
                .editor = PropertyEditor::OneLine,
                .value = m_defaults.namePrefixes[prefix],
                .max = MeasureDefaults::kMaxNamePrefixLength,
                .change = [this, prefix](const QVariant& value) {
                    // Blanks at the ends are dropped, so "  L " is kept as "L". Blanks alone are
                    // refused, and the exception leaves the old prefix in place.
                    const QString text = value.toString().trimmed();
                    if (text.isEmpty()) throw Failure("ids_errnullname");
                    m_defaults.namePrefixes[prefix] = text;
                    OnChanged();
                }};
    }

    Measuring& m_measuring;
    // The working copy. It reaches the settings in Apply, and only the parts that Take copies.
    MeasureDefaults m_defaults;
    // Edits made since the last successful Apply, oldest first.
    std::vector<std::function<void(DefinitionSet&)>> m_definitionEdits;
    CPropertyGrid* m_tree;
};

} // namespace

CPreferencePage* MakeLookPage(Measuring& measuring)
{
    return new CPropPage(measuring);
}
