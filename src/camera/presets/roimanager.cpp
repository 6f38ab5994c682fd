/*
 * Connects the regions of interest kept in the profile with the general preset dialogs, which know
 * a preset only as a name and some bytes. Packed and Unpacked translate between the two forms, and
 * StoreOf and FileOf apply them to whole lists on the way to and from the profile or a file.
 * SaveRoiPresetAs and ManageRoiPresets put these pieces together and hand them to SavePreset and
 * ManagePresets. The columns of the manager unpack the bytes again for what they show.
 */
#include "camera/presets/roimanager.h"

#include "base/bytes.h"
#include "platform/glossan/glossan.h"
#include "widgets/presetmenu.h"

using namespace Qt::StringLiterals;

namespace {

constexpr char kDialog[] = "IDD_ROIMAN";

// Writes five ints in the order x, y, width, height, default mark. Unpacked must read the same
// order, so change both together.
Preset Packed(const RoiPreset& preset)
{
    const QRect& rect = preset.rect;
    ByteWriter data;
    for (const int number : {rect.x(), rect.y(), rect.width(), rect.height(), int(preset.def)})
        data.Write(number);
    return {preset.name, data.Bytes()};
}

RoiPreset Unpacked(const Preset& preset)
{
    ByteReader data(preset.data);
    const auto next = [&] { return data.Read<int>(); };
    // The braces matter: they make the calls of next run from left to right, which parentheses
    // would not promise.
    return {QRect{next(), next(), next(), next()}, next() != 0, preset.name};
}

QList<Preset> AllPacked(const RoiPresets& presets)
{
    QList<Preset> packed;
    std::ranges::transform(presets, std::back_inserter(packed), Packed);
    return packed;
}

RoiPresets AllUnpacked(const QList<Preset>& packed)
{
    RoiPresets presets;
    std::ranges::transform(packed, std::back_inserter(presets), Unpacked);
    return presets;
}

// The functions in the store hold references to the profile and the mode, so both must outlive it.
PresetStore StoreOf(Profile& profile, const RoiMode& mode)
{
    return PresetStore({[&] { return AllPacked(LoadRoiPresets(profile, mode)); },
                        [&](const QList<Preset>& presets) { SaveRoiPresets(profile, AllUnpacked(presets), mode); }},
                       INT_MAX);
}

PresetFile FileOf(const RoiMode& mode)
{
    return {.type = {glossan_dlgtext(kDialog, u"ROI Preset Files"_s), u"roi"_s},
            .serialize = [&](const QList<Preset>& presets) { return SerializeRoiPresets(AllUnpacked(presets), mode); },
            .parse =
                [&](const QByteArray& file) {
                    // A file without a single byte counts as one that could not be opened and
                    // never reaches the parser.
                    if (file.isEmpty()) throw Failure("ids_erropenfile");
                    return AllPacked(ParseRoiPresets(file, mode));
                },
            .importsEmpty = true};
}

PresetColumn DefaultColumn()
{
    return {.title = "ids_defaults",
            .isChecked = [](const Preset& preset) { return Unpacked(preset).def; },
            .setChecked =
                [](Preset& preset, bool on) {
                    // The mark lies within the bytes, so the preset is unpacked and packed again
                    // with the same rectangle and name.
                    preset = Packed({Unpacked(preset).rect, on, preset.name});
                }};
}

// Takes the getter of QRect to show, so that one function serves all four number columns.
PresetColumn NumberColumn(const char* title, int (QRect::*number)() const)
{
    return {title, [number](const Preset& preset) { return QString::number((Unpacked(preset).rect.*number)()); }};
}

} // namespace

void SaveRoiPresetAs(QWidget* parent, Profile& profile, const RoiMode& mode, const QRect& roi)
{
    const QRect rect = mode.FromVideo(roi);
    // Checked after the conversion, since the size in pixels of the mode counts, and before a name
    // is asked for.
    if (std::min(rect.width(), rect.height()) < kMinRoiSize) throw Failure("ids_roitosmall"); // binned since then
    PresetStore store = StoreOf(profile, mode);
    // Takes just the bytes of a nameless preset, as the name comes from SavePreset.
    SavePreset(parent, store, [&] { return Packed({rect}).data; });
}

void ManageRoiPresets(QWidget* parent, Profile& profile, const RoiMode& mode, bool hasDefault)
{
    PresetManager manager{kDialog,
                          FileOf(mode),
                          {NumberColumn("ids_width", &QRect::width), NumberColumn("ids_height", &QRect::height),
                           NumberColumn("ids_xoff", &QRect::x), NumberColumn("ids_yoff", &QRect::y)}};
    // The default mark becomes the first column, ahead of the width.
    if (hasDefault) manager.columns.insert(manager.columns.begin(), DefaultColumn());
    PresetStore store = StoreOf(profile, mode);
    ManagePresets(parent, store, manager);
}
