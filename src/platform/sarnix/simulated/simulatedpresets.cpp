/*
 * Stores the option values of a simulated camera as binary records and puts them back later.
 * Saving reads the options, writes them into a record by the table of runs and hands the whole
 * list to Replace; applying goes the other way through ValuesOf. The lists live in the global
 * presetBanks, keyed by device id, so they outlast the PresetMemory that wrote them. A bank is the
 * plain joining of its records, which works only while each has exactly kPresetRecordSize bytes.
 */
#include "platform/sarnix/simulated/simulatedpresets.h"

#include "base/bytes.h"
#include "base/files.h"
#include "platform/sarnix/presets.h"
#include "platform/sarnix/settingsfile.h"
#include "platform/sarnix/simulated/simulateddevice.h"

#include <QFile>
#include <QtEndian>
#include <cerrno>
#include <mutex>

using enum CameraOptionCode;

namespace {

using RecordList = std::vector<SarnixPresetRecord>;
constexpr size_t kMaxPresets = 32;

// Settings that follow each other in a record. Exported files hold these places: add only at the end of a run. What
// changes the size of the picture is in no preset, since one may be loaded during a recording.
const struct {
    // Of the first option, in bytes from the start of the record; the others follow without gaps.
    // In the run at 288 Contrast is the fourth, so it lies at 288 + 3 * 2 = 294. The runs at 336
    // and 436 end just where the next ones begin, so they have no room for another option.
    int offset;
    bool isWide; // 32 bits, else 16; with a sign where the option's range has one
    std::vector<CameraOptionCode> options;
} kRuns[] = {
    {256, true, {ExposureTime, Gain, LowPowerTime, WhiteBalancePeriod, PseudoColorStart, PseudoColorEnd, HdrB}},
    {288, false, {Hue, Saturation, Brightness, Contrast, Gamma, Gray, Negative, FlipHorizontal, FlipVertical}},
    {308, false, {WhiteBalanceTemperature, WhiteBalanceTint, RedGain, GreenGain, BlueGain, AutoWhiteBalance}},
    {322, false, {BlackBalanceRed, BlackBalanceGreen, BlackBalanceBlue, BlackLevel, AdOffset, LightSource}},
    {336, false, {AutoExposure, AutoExposureTarget, AutoExposurePolicy, AutoExposureThreshold, AutoExposurePeak}},
    {346, false, {AutoExposureTimeDamping, OverExposurePolicy, NoiseReduction, DemosaicMethod, ToneMapping}},
    {358, false, {SharpenStrength, SharpenRadius, SharpenThreshold, PseudoColorMap}},
    {370, false, {AutoExposureGainDamping, DeadPixelThreshold, HotPixelThreshold, HardwareDefectCorrection}},
    {380, false, {PixelFormat, BitDepth, Skip, Readout, SpeedLevel, FrameRateLimit, Bandwidth, Overclock, Lanes}},
    {416, false, {ConversionGain, HdrK, HdrThreshold, LowNoise, LowPower, HighFullWell, Cds, AntiBlooming}},
    {436, false, {VoltageBias, ShutterMode, HardwareBinMethod, DigitalBinAverage, LightLevel, TailLight}},
    {448, false, {AntiShutterEffect, TriggerMix}},
    {464, false, {Cooling, CoolingTarget, Fan, Heat}},
    {476, true, {AutoExposureMaxTime, AutoExposureMaxGain, TriggerExposureTime}},
};

// Writing and reading both walk the table through this, so they can't disagree about a place. The
// exchange hands out the current offset and moves on by the width of the field.
template <class Visit> void ForEachField(Visit visit)
{
    for (const auto& run : kRuns)
        for (int offset = run.offset; const CameraOptionCode option : run.options)
            visit(option, std::exchange(offset, offset + (run.isWide ? 4 : 2)), run.isWide);
}

// Touches only the bytes of the runs, the first of which is at 256. A narrow field keeps the low
// 16 bits: -50 is stored as 0xFFCE.
void WriteValues(SarnixPresetRecord& record, OptionValues values)
{
    ForEachField([&](CameraOptionCode option, int offset, bool isWide) {
        char* field = record.data() + offset;
        isWide ? qToLittleEndian(uint32_t(values[option]), field) : qToLittleEndian(int16_t(values[option]), field);
    });
}

// Only the camera's ranges tell how to read a narrow field: 0xFFCE becomes -50 if the option's
// minimum is negative, else 65486. An option that this camera doesn't have is left out, so the
// record may hold more than the camera can do.
OptionValues ValuesOf(const SarnixPresetRecord& record, const ISarnixCamera& camera)
{
    OptionValues values;
    ForEachField([&](CameraOptionCode option, int offset, bool isWide) {
        const auto range = camera.range_Option(option);
        if (!range) return;
        const char* field = record.data() + offset;
        const uint32_t bits = isWide ? qFromLittleEndian<uint32_t>(field) : qFromLittleEndian<uint16_t>(field);
        values[option] = !isWide && range->min < 0 ? OptionValue(int16_t(bits)) : OptionValue(bits);
    });
    return values;
}

// The records of each camera one after another, by its id.
class PresetBanks {
public:
    // Moves nothing: what was written before stays in m_banks or in the old folder, and is not
    // found while the new one is set.
    void SetFolder(const QString& folder)
    {
        std::lock_guard lock(m_mutex);
        m_folder = folder;
    }
    QByteArray Read(const QString& id)
    {
        std::lock_guard lock(m_mutex);
        if (m_folder.isEmpty()) return m_banks[id];
        // A camera without a file simply has no presets yet.
        return QFile::exists(PathOf(id)) ? ReadWholeFile(PathOf(id), kMaxPresets * kPresetRecordSize) : QByteArray();
    }
    void Write(const QString& id, const QByteArray& bank)
    {
        std::lock_guard lock(m_mutex);
        if (m_folder.isEmpty())
            m_banks[id] = bank;
        else
            ReplaceFile(PathOf(id), bank);
    }

private:
    QString PathOf(const QString& id) const { return m_folder + u'/' + id + QStringLiteral(".presets"); }

    std::mutex m_mutex;
    QString m_folder;
    std::map<QString, QByteArray> m_banks;
};
PresetBanks presetBanks;

class PresetMemory : public SimulatedDevice, public ISarnixPresets {
public:
    PresetMemory(SimulatorHost& camera, const CameraDevice& device) : m_camera(camera), m_id(device.id) {}

    QString ModelName() override { return m_camera.Model().name; }
    RecordList Records() override
    {
        const QByteArray bank = presetBanks.Read(m_id);
        RecordList records;
        // A rest shorter than a record is passed over, so a file that was cut off still gives the
        // whole records before the cut.
        for (qsizetype at = 0; at + kPresetRecordSize <= bank.size(); at += kPresetRecordSize)
            records.push_back(bank.mid(at, kPresetRecordSize));
        return records;
    }
    // Both checks come before the write, so a list that is refused leaves the stored one as it
    // was. A record of another length would shift those behind it when Records() cuts the bank up
    // again.
    void Replace(const RecordList& records) override
    {
        const auto isWhole = [](const SarnixPresetRecord& record) { return record.size() == kPresetRecordSize; };
        if (!std::ranges::all_of(records, isWhole)) throw SystemFailure(EINVAL);
        if (records.size() > kMaxPresets) throw Failure("ids_presetfull", {QString::number(kMaxPresets)});
        presetBanks.Write(m_id, QByteArrayList(records.begin(), records.end()).join());
    }
    // The name comes first and zeros fill the record to its full size, since WriteValues writes at
    // fixed offsets and needs the bytes to be there. With 32 presets stored, the new one is added
    // only to the local list, and Replace throws.
    void Save(const QString& name) override
    {
        ByteWriter record;
        record.AppendText16(name, 128);
        record.AppendZeros(kPresetRecordSize - record.Size());
        RecordList records = Records();
        WriteValues(records.emplace_back(record.Bytes()), ReadOptionValues(m_camera));
        Replace(records);
    }
    // The record is changed in place, so its name and the bytes between the runs stay.
    void Overwrite(int index) override
    {
        RecordList records = Records();
        WriteValues(At(records, index), ReadOptionValues(m_camera));
        Replace(records);
    }
    void Apply(int index) override
    {
        // This index stands for no record, so it has to be caught before At() checks it against
        // the list.
        if (index == kFactorySettings) return ApplyFactorySettings();
        RecordList records = Records();
        ApplyOptionValues(m_camera, ValuesOf(At(records, index), m_camera));
    }

private:
    // Gives a reference into the caller's list, which must outlive it. The negative index is
    // tested first, because the cast would turn it into a huge one.
    static SarnixPresetRecord& At(RecordList& records, int index)
    {
        if (index < 0 || size_t(index) >= records.size()) throw SystemFailure(EINVAL);
        return records[size_t(index)];
    }
    void ApplyFactorySettings()
    {
        m_camera.Edit([](CameraSettings& settings) { settings.Reset(); });
        // The levels are set through an interface of their own, so they are emptied apart from the
        // settings, once the edit is over.
        m_camera.Query<ILevels>()->put_Levels({});
    }

    SimulatorHost& m_camera;
    const QString m_id;
};

} // namespace

void KeepSimulatedPresetsIn(const QString& folder)
{
    presetBanks.SetFolder(folder);
}

std::unique_ptr<SimulatedDevice> MakePresetMemory(SimulatorHost& camera, const SimulatedModel& model)
{
    return KindOf(model.info.type) == CameraKind::Sdk ? std::make_unique<PresetMemory>(camera, model.device) : nullptr;
}
