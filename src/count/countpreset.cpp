/*
 * A button whose menu saves and applies presets through callbacks supplied by its dialog. The menu
 * is rebuilt from the store each time it opens, so it follows the dialog's present state. The kind
 * is held by reference and must outlive the button.
 */
#include "count/countpreset.h"

#include "platform/glossan/glossan.h"
#include "widgets/presetmenu.h"

#include <QMenu>

using namespace Qt::StringLiterals;

// Limits the store and the preset files alike.
static constexpr int kMaxPresets = 32;
static constexpr const char* kManagerDialog = "IDD_COUNT_PRESET";

CCountPreset::CCountPreset(const CountPresetKind& kind, Profile& profile, CountPresetHooks hooks)
    : QPushButton(u"&Preset"_s), m_kind(kind), m_store(kind.Storage(profile), kMaxPresets), m_hooks(std::move(hooks))
{
    setObjectName(u"preset"_s);
    // Enter in the dialog must not open this menu.
    setAutoDefault(false);
    setMenu(new QMenu(this));
    connect(menu(), &QMenu::aboutToShow, this, [this] { Guarded([this] { FillMenu(); }); });
}

void CCountPreset::FillMenu()
{
    const PresetFile file{
        .type = {glossan_dlgtext(kManagerDialog, u"Preset Files"_s), QLatin1String(m_kind.extension).mid(1)},
        .serialize = [this](const QList<Preset>& presets) { return m_kind.ToFile(presets); },
        .parse = [this](const QByteArray& bytes) { return m_kind.FromFile(bytes); },
        .maxCount = kMaxPresets};
    const auto isListed = [this](const Preset& preset) {
        // Without the bits callback every preset is listed; with it, the depth is read from the
        // preset's own JSON.
        return !m_hooks.bits || Json::Parse(preset.data)["bits"].ToInt() == m_hooks.bits();
    };
    m_store.Reload();
    menu()->clear();
    FillPresetMenu(*menu(), window(),
                   {.store = m_store,
                    .manager = {kManagerDialog, file},
                    .current = !m_hooks.canSave || m_hooks.canSave() ? m_hooks.current : nullptr,
                    .apply = m_hooks.apply,
                    .isListed = isListed,
                    .isEnabled = [this](const Preset&) { return !m_hooks.canLoad || m_hooks.canLoad(); },
                    .proposeName = m_hooks.proposeName});
}
