/*
 * Offers saved list layouts in a menu and keeps them among the custom definitions. The preset
 * store knows only names and bytes, so each layout is turned into bytes on its way to the store
 * and parsed on its way back. Storing and applying both change a copy of the definitions and then
 * set it whole.
 */
#include "measure/panes/columnpresets.h"

#include "measure/custom/customdefinitions.h"
#include "measure/custom/definitionfiles.h"
#include "platform/glossan/glossan.h"
#include "widgets/presetmenu.h"

#include <QMenu>

namespace {

constexpr int kMaxPresetNameLength = 255;

// The data of a preset in the shared store are a preset file with this one layout.
QByteArray Serialize(const MeasureListLayout& layout)
{
    // The name stays empty, since the store keeps it beside the data.
    return WriteDefinitions<ColumnPreset>({{{}, layout}});
}

MeasureListLayout Parse(const QByteArray& data)
{
    return ReadDefinitions<ColumnPreset>(data).at(0).columns;
}

PresetStorage StorageOf(CustomDefinitions& definitions)
{
    const auto load = [&definitions] {
        QList<Preset> presets;
        for (const ColumnPreset& each : definitions.Get().presets)
            presets.append({each.name, Serialize(each.columns)});
        return presets;
    };
    // Replaces the whole list of presets. If parsing one of them throws, Set isn't reached and the
    // definitions stay as they were.
    const auto save = [&definitions](const QList<Preset>& presets) {
        DefinitionSet set = definitions.Get();
        set.presets.clear();
        for (const Preset& each : presets)
            set.presets.push_back({each.name, Parse(each.data)});
        definitions.Set(std::move(set));
    };
    // Both functions hold a reference to the definitions, which therefore have to outlive the
    // store.
    return {load, save};
}

} // namespace

ColumnPresets::ColumnPresets(CustomDefinitions& definitions)
    : m_definitions(definitions), m_store(StorageOf(definitions), INT_MAX, kMaxPresetNameLength)
{
}

void ColumnPresets::FillMenu(QMenu& menu, QWidget* parent)
{
    // Captures this, which ties the menu's items to the life of this object.
    const auto apply = [this](const QByteArray& data) {
        DefinitionSet set = m_definitions.Get();
        set.ApplyColumnPreset({{}, Parse(data)});
        m_definitions.Set(std::move(set));
    };
    FillPresetMenu(menu, parent,
                   {m_store, {"IDD_COLPRESETMAN"}, [this] { return Serialize(m_definitions.Get().layout); }, apply});
    if (m_store.All().isEmpty()) menu.addAction(glossan_string("ids_none"))->setEnabled(false);
}
