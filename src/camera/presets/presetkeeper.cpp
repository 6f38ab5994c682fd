/*
 * Gives presets one interface, whether the camera stores them itself or the program keeps them in
 * a file for the model. MakePresetKeeper picks the kind: CameraKeeper works through ISarnixPresets
 * with whole records, FileKeeper through CameraPresetFile with the numbers of camerapreset. In
 * both, loading a preset ends with telling the camera that its resolution may have changed. An
 * index counts the presets from 0, and kFactorySettings stands for the factory's.
 */
#include "camera/presets/presetkeeper.h"

#include "camera/presets/camerapreset.h"
#include "camera/presets/pgtfile.h"
#include "capture/live/livecamera.h"
#include "platform/glossan/glossan.h"

using namespace Qt::StringLiterals;

namespace {

// Both keepers use the same file type and differ in what the bytes are, so each passes its own
// pair of functions.
PresetFile PgtFile(decltype(PresetFile::serialize) serialize, decltype(PresetFile::parse) parse)
{
    return {.type = {glossan_dlgtext("IDD_PRESETMAN", u"Preset Files"_s), u"pgt"_s},
            .serialize = std::move(serialize),
            .parse = std::move(parse),
            .importsEmpty = true,
            .exportsEmpty = true};
}

QList<Preset> PresetsOf(const std::vector<SarnixPresetRecord>& records)
{
    QList<Preset> presets;
    for (const SarnixPresetRecord& record : records)
        presets << Preset{NameOfRecord(record), record};
    return presets;
}

// A preset may have been renamed in the list while its data still holds the old name, so the name
// is written into each record here.
std::vector<SarnixPresetRecord> RecordsOf(const QList<Preset>& presets)
{
    std::vector<SarnixPresetRecord> records;
    for (const Preset& preset : presets)
        records.push_back(RenamedRecord(preset.data, preset.name));
    return records;
}

class CameraKeeper : public PresetKeeper {
public:
    // The camera must offer ISarnixPresets at this point, which MakePresetKeeper has tested. The
    // name is copied so that File and the error message can do without the camera later.
    explicit CameraKeeper(LiveCamera& camera) : m_camera(camera), m_model(camera.Query<ISarnixPresets>()->ModelName())
    {
    }

    PresetStorage Storage() override
    {
        // The functions capture this, so the storage must not outlive the keeper.
        return {[this] { return PresetsOf(Store().Records()); },
                [this](const QList<Preset>& presets) { Store().Replace(RecordsOf(presets)); }};
    }
    PresetFile File() override
    {
        return PgtFile(
            [this](const QList<Preset>& presets) { return WritePgtParameterFile(m_model, RecordsOf(presets)); },
            [this](const QByteArray& file) { return PresetsOf(ReadPgtParameterFile(file, m_model)); });
    }
    void Save(const QString& name) override { Store().Save(name); }
    void Overwrite(int index) override { Store().Overwrite(index); }
    void Load(int index) override
    {
        // Taken before Apply, which may change both what the camera offers and what is chosen.
        const std::vector<CaptureFormat> offered = m_camera.Formats();
        const CaptureFormat chosen = m_camera.GetCaptureFormat();
        Store().Apply(index);
        m_camera.OnResolutionChanged(index == kFactorySettings);
        // The user's format is put back only after a preset, and only if the list of formats is
        // still the same; otherwise the old choice may no longer exist.
        const bool keepsChoice = index != kFactorySettings && m_camera.Formats() == offered;
        if (keepsChoice && m_camera.GetCaptureFormat() != chosen) m_camera.SetFormat(chosen);
    }

private:
    // Asks the camera at each use instead of keeping the pointer, which could be out of date by
    // then.
    ISarnixPresets& Store() const
    {
        if (auto* store = m_camera.Query<ISarnixPresets>()) return *store;
        throw Failure("ids_cameralost", {m_model}); // while a dialog was open
    }

    LiveCamera& m_camera;
    const QString m_model;
};

class FileKeeper : public PresetKeeper {
public:
    FileKeeper(LiveCamera& camera, const QString& path) : m_camera(camera), m_file(CameraPresetFile(path)) {}

    PresetStorage Storage() override { return m_file; }
    PresetFile File() override { return PgtFile(SerializeCameraPresets, ParseCameraPresets); }
    void Save(const QString& name) override
    {
        // The file is read again right before it is replaced, so presets that were added meanwhile
        // survive, and the new one goes to the end.
        m_file.save(m_file.load() << Preset{name, CaptureCameraPreset(m_camera)});
    }
    void Overwrite(int index) override
    {
        QList<Preset> presets = m_file.load();
        // The name and the place in the list stay; only the numbers are replaced by the camera's
        // present ones.
        At(presets, index).data = CaptureCameraPreset(m_camera);
        m_file.save(presets);
    }
    void Load(int index) override
    {
        QList<Preset> presets = m_file.load();
        const bool isFactory = index == kFactorySettings;
        isFactory ? ApplyCameraFactoryDefaults(m_camera) : ApplyCameraPreset(m_camera, At(presets, index).data);
        m_camera.OnResolutionChanged(isFactory);
    }

private:
    static Preset& At(QList<Preset>& presets, int index)
    {
        if (index >= presets.size()) throw Failure("ids_errfileformat"); // the file was changed meanwhile
        return presets[index];
    }

    LiveCamera& m_camera;
    const PresetStorage m_file;
};

} // namespace

// Returns null for a camera that has no store of its own and isn't of the type His, so callers
// must be ready for that. The path comes from the model's name alone, so cameras of one model
// share their presets.
std::unique_ptr<PresetKeeper> MakePresetKeeper(LiveCamera& camera, const ProgramPaths& paths)
{
    if (camera.Query<ISarnixPresets>()) return std::make_unique<CameraKeeper>(camera);
    if (camera.Model().type != CameraDeviceType::His) return nullptr;
    return std::make_unique<FileKeeper>(camera, CameraPresetPath(paths, camera.Model().name));
}
