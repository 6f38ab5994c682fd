/*
 * Turns the settings of a camera into a block of 32-bit numbers and back, and keeps named blocks
 * in a tagged JSON file. The block has no keys: its numbers stand in the order of kSettings, so
 * whatever writes or reads one walks that table from the start. Capturing and the factory defaults
 * both produce a block through MakeData, and ApplyCameraPreset alone sends one to the camera. In
 * the file each number has its key instead. CameraPresetFile joins reading and writing of such a
 * file into one storage.
 */
#include "camera/presets/camerapreset.h"

#include "base/bytes.h"
#include "base/files.h"
#include "base/json.h"
#include "base/ownfile.h"
#include "capture/live/livecamera.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace {

using enum CameraOptionCode;

// {E3926FA5-93BA-4873-B3E3-D935D57E26E5}
const QByteArray kTag = QByteArray::fromHex("a56f92e3ba937348b3e3d935d57e26e5");
constexpr int32_t kNotSet = INT32_MIN; // the camera doesn't have the setting

// In the order in which they go to the camera.
constexpr struct Setting {
    const char* key;
    std::optional<CameraOptionCode> option; // none: files have the key, but it is never set
    // Capturing divides by it and applying multiplies, so with 1000 a camera value of 20500 is
    // kept as 20 and comes back as 20000.
    int unit = 1;                           // of the option, for one in the file
} kSettings[] = {
    {"fliphorz", FlipHorizontal},
    {"flipvert", FlipVertical},
    {"aexpotarget", ExposureCompensation},
    {"denoise", DenoiseLevel},
    {"wbmode", AutoWhiteBalance},
    {"expotime", ExposureTime, 1000},
    {"aexpo", AutoExposure},
    {"sharpness", Sharpness},
    {"saturation", Saturation},
    {"gamma", Gamma},
    {"contrast", Contrast},
    {"brightness", Brightness},
    {"hz", LightSource},
    {"wbred", RedGain},
    {"wbgreen", GreenGain},
    {"wbblue", BlueGain},
    {"hue", Hue},
    {"chrome", Gray},
    {"bps", BitRate},
    {"light_adjustment", LightLevel},
    {"negative", Negative},
    {"again", Gain},
    {"codec", {}},
    {"res", {}},
};

// Asks valueOf once for each row, also for those without an option, so valueOf must cope with an
// empty one. Leaving a row out would shift all numbers after it.
template <class ValueOf> QByteArray MakeData(ValueOf valueOf)
{
    ByteWriter data;
    for (const Setting& setting : kSettings)
        data.Write<int32_t>(valueOf(setting));
    return data.Bytes();
}

// Empty for a row without an option, for one that the camera has no range for, and for a hue whose
// range is a single value. Callers may dereference setting.option only once this has returned a
// range.
std::optional<OptionRange> UsableRange(const LiveCamera& camera, const Setting& setting)
{
    const auto range = setting.option ? camera.Range(*setting.option) : std::nullopt;
    return range && (setting.option != Hue || range->max > range->min) ? range : std::nullopt;
}

Json CameraPresetToJson(const Preset& preset)
{
    Json json = Json::Object({{"name", preset.name}});
    ByteReader data(preset.data);
    for (const Setting& setting : kSettings)
        json.Set(setting.key, data.Read<int32_t>());
    return json;
}

Preset CameraPresetFromJson(const Json& json)
{
    return {json["name"].ToString(), MakeData([&](const Setting& setting) { return json[setting.key].ToInt(); })};
}

} // namespace

QByteArray CaptureCameraPreset(const LiveCamera& camera)
{
    return MakeData([&](const Setting& setting) {
        return UsableRange(camera, setting) ? int32_t(camera.Get(*setting.option) / setting.unit) : kNotSet;
    });
}

void ApplyCameraPreset(LiveCamera& camera, const QByteArray& data)
{
    ByteReader values(data);
    std::vector<std::pair<CameraOptionCode, OptionValue>> puts, automatics;
    for (const Setting& setting : kSettings) {
        // Read before any test, since a skipped setting must still use up its number or the next
        // one would get it.
        const int32_t value = values.Read<int32_t>();
        if (value == kNotSet || !UsableRange(camera, setting)) continue;
        puts.emplace_back(*setting.option, OptionValue(value) * setting.unit);
        if (setting.option == AutoWhiteBalance || setting.option == AutoExposure) automatics.push_back(puts.back());
    }
    // Automatics come first, or one that is to end could still change a value. They come again, since a value that is
    // set by hand may have ended them.
    for (const auto* list : {&automatics, &puts, &automatics})
        for (const auto& put : *list)
            Guarded([&] { camera.Put(put.first, put.second); });
}

void ApplyCameraFactoryDefaults(LiveCamera& camera)
{
    // Defaults are brought into the file's units, because ApplyCameraPreset multiplies again: an
    // exposure default of 10000 becomes 10 and is put as 10000.
    const auto defaultOf = [&](const Setting& setting) {
        const auto range = UsableRange(camera, setting);
        return range ? int32_t(range->defaultValue / setting.unit) : kNotSet;
    };
    ApplyCameraPreset(camera, MakeData(defaultOf));
}

QByteArray SerializeCameraPresets(const QList<Preset>& presets)
{
    return WriteTaggedJson(kTag, Json::Array(presets, CameraPresetToJson));
}

QList<Preset> ParseCameraPresets(const QByteArray& file)
{
    // Whatever Failure the reading or converting throws, the caller gets the one about the file
    // format, and no partly filled list.
    try {
        QList<Preset> presets;
        for (const Json& item : ReadTaggedJson(kTag, file).Items())
            presets << CameraPresetFromJson(item);
        return presets;
    } catch (const Failure&) {
        throw Failure("ids_errfileformat");
    }
}

// The device supplies the model's name: it must not lead into another folder.
QString CameraPresetPath(const ProgramPaths& paths, const QString& model)
{
    static const QRegularExpression unsafe(uR"([/\\\x00-\x1F])"_s);
    QString name = QString(model).replace(unsafe, u"_"_s);
    // The ending is added once: "A/B" becomes "A_B.hpst", "Cam." becomes "Cam.hpst", and a name
    // that already ends in ".HPST" stays as it is.
    if (!name.endsWith(".hpst"_L1, Qt::CaseInsensitive)) name += name.endsWith(u'.') ? "hpst"_L1 : ".hpst"_L1;
    return paths.GetUserDataFilePath() + u'/' + name;
}

PresetStorage CameraPresetFile(const QString& path)
{
    // Both functions copy the pointer, so they and all copies of the storage share one flag. Each
    // load sets it anew, and save refuses to replace the file while it is false. It starts as
    // true, so a save without an earlier load goes ahead.
    const auto mayWrite = std::make_shared<bool>(true);
    const auto load = [=] {
        QList<Preset> presets;
        *mayWrite = ReadOwnFile(path, [&](const QByteArray& file) { presets = ParseCameraPresets(file); });
        return presets;
    };
    const auto save = [=](const QList<Preset>& presets) {
        if (!*mayWrite) throw Failure("ids_ownfilenotkept", {path});
        ReplaceFile(path, SerializeCameraPresets(presets));
    };
    return {load, save};
}
