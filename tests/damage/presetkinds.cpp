#include "base/files.h"
#include "camera/presets/camerapreset.h"
#include "camera/presets/pgtfile.h"
#include "camera/trigger/sequence.h"
#include "capture/live/roipresets.h"
#include "capture/targetlist.h"
#include "count/presetrecords.h"
#include "filekind.h"
#include "image/filters/convolve.h"
#include "image/filters/morphology.h"
#include "multi/composite/compositepresets.h"
#include "multi/composite/dyetable.h"
#include "platform/quandril/pictures.h"
#include "platform/sarnix/corrector.h"
#include "platform/sarnix/settingsfile.h"
#include "platform/sarnix/simulated/simulated.h"
#include "process/filter/kernelfiles.h"
#include "sourcepath.h"

#include <QtEndian>
#include <zlib.h>

using namespace Qt::StringLiterals;

namespace {

// Of a file that is read from its bytes alone.
auto ReadBy(std::function<QByteArray()> write, std::function<void(const QByteArray&)> read,
            std::function<QByteArray(QByteArray)> seal = std::identity())
{
    return [=](const QDir&) -> FileTrial {
        return {{{u"file"_s, write()}}, [read](const QString&, const QByteArray& bytes) { read(bytes); }, seal};
    };
}

// Some readers give nothing in place of a Failure.
template <class List> List OrRefused(List list)
{
    if (list.empty()) throw Failure("ids_errordata");
    return list;
}

std::shared_ptr<ISarnixCamera> CameraWithPresets()
{
    for (const CameraDevice& device : SimulatedCameras(false))
        if (const auto camera = OpenSimulatedCamera(device.id); camera->Query<ISarnixPresets>()) return camera;
    throw Failure("ids_errordata");
}

FileTrial PresetsInCameras(const QDir&)
{
    const auto camera = CameraWithPresets();
    ISarnixPresets* presets = camera->Query<ISarnixPresets>();
    presets->Save(u"Bright field"_s);
    return {{{u"a.pgt"_s, WritePgtParameterFile(u"M"_s, presets->Records())}},
            [camera, presets](const QString&, const QByteArray& bytes) {
                presets->Replace(ReadPgtParameterFile(bytes, u"M"_s));
                presets->Apply(0);
                NameOfRecord(presets->Records().front());
            },
            [](QByteArray bytes) {
                const qsizetype size = bytes.size() - 4;
                auto* data = reinterpret_cast<Bytef*>(bytes.data());
                if (size >= 0) qToLittleEndian(uint32_t(crc32_z(0, data, size_t(size))), data + size);
                return bytes;
            }};
}

FileTrial CameraSettingsFiles(const QDir& folder)
{
    const auto camera = CameraWithPresets();
    const auto write = [&](const QString& path) { ReplaceFile(path, ExportCameraSettings(*camera, path)); };
    return {{WrittenBy(folder, u"a.ini"_s, write), WrittenBy(folder, u"a.json"_s, write)},
            [camera](const QString& path, const QByteArray& text) {
                ApplyOptionValues(*camera, ImportCameraSettings(*camera, path, text));
            }};
}

auto CorrectionFiles(Correction correction)
{
    return [correction](const QDir& folder) {
        const SensorReadout readout{PictureToSensor({16, 12}, {16, 12}, {}, 1, {})};
        const auto read = [=](const QString& path, const QByteArray&) {
            Corrector corrector({});
            corrector.Import(correction, std::make_shared<ReferenceFrame>(ReadReference(path, correction, u"M"_s)));
            corrector.Enable(correction, true);
            for (PackedDib picture : {TestPicture(16, 12, 24), TestPicture(8, 6, 12)})
                corrector.Correct(picture, {PictureToSensor({picture.Width(), picture.Height()}, {16, 12}, {}, 1, {})});
        };
        FileTrial trial{{}, read, DigestAtEnd};
        for (const auto& [name, bitCount] : {std::pair(u"a.dat"_s, 12), {u"a.dat"_s, 24}, {u"a.bmp"_s, 8}}) {
            FrameSum sum;
            sum.Add(TestPicture(16, 12, bitCount), readout);
            trial.samples.push_back(WrittenBy(folder, name, [&](const QString& path) {
                WriteReference(path, sum.Finish(correction), correction, u"M"_s);
            }));
        }
        return trial;
    };
}

CountCategory CountedBy(CountMethod method)
{
    const CountColorBox box{10, 120, 0, 200, 30, 250};
    return {u"Cells"_s,
            kDefaultCategoryColor,
            {true, method, box, {{box}, {box, true}}},
            {.area = {true, u"2"_s, u"90.5"_s}}};
}

// What was read is counted with.
template <class Record> auto CountPresetsOf(const CountPresetKind& kind, Record record, CountMethod method = {})
{
    const auto read = [&kind, method](const QByteArray& bytes) {
        const Record saved = Record::FromJson(Json::Parse(OrRefused(kind.parse(bytes)).front().data));
        std::vector<CountCategory> categories;
        if constexpr (requires { saved.categories; }) {
            categories = saved.categories;
        } else {
            categories = {saved.category};
            categories[0].param.method = method;
        }
        const auto session = SegmentationSession::dulex_segm_init(TestPicture(24, 16, 24), {});
        Progress progress;
        for (const CountCategory& category : categories)
            session.dulex_segm_render({category.param, MakeCountFilterParam(category.color, category.filter)},
                                      progress);
    };
    return ReadBy([&kind, record] { return kind.serialize({{u"A"_s, record.ToJson().Dump()}}); }, read, DigestAt(0));
}

QByteArray SomeCompositePresets()
{
    const CompositePreset preset{.channels = {{.color = qRgb(0, 0, 255), .dyeName = u"Blue"_s}, {.background = true}}};
    return SerializeCompositePresets({{u"A"_s, preset.ToBytes()}, {u"B"_s, preset.ToBytes()}});
}

void ComposeWithPresets(const QByteArray& bytes)
{
    const CompositePreset preset = CompositePreset::FromBytes(OrRefused(ParseCompositePresets(bytes)).front().data);
    Composition composition{.size = {16, 12}, .global = preset.global};
    for (const CompositePresetChannel& channel : preset.channels)
        composition.channels.push_back({channel, {}, TestPicture(16, 12, 8)});
    composition.Recompose();
}

auto KernelsOf(KernelKind kind)
{
    return ReadBy([kind] { return WriteKernels(DefaultKernels(kind).first(2)); },
                  [kind](const QByteArray& bytes) {
                      Progress progress;
                      for (const KERNAL& kernel : ReadKernels(bytes))
                          for (PackedDib image : {TestPicture(16, 12, 8), TestPicture(16, 12, 48)})
                              kind == KernelKind::Convolution ? DibConvolve(image, kernel, 1, 10, progress)
                                                              : DibGrayErode(image, kernel, progress);
                  });
}

FileTrial TargetFiles(const QDir& folder)
{
    return {{WrittenBy(folder, u"a.tgt"_s,
                       [](const QString& path) {
                           SaveTargetFile(path, {u"M 31"_s, u"Io"_s});
                       })},
            [](const QString& path, const QByteArray&) { LoadTargetFile(path); },
            DigestAt(0)};
}

} // namespace

std::vector<FileKind> PresetKinds()
{
    using enum CountMethod;
    const RoiMode mode{u"M"_s, 0, {640, 480}};
    const SequenceRecord sequence{u"Darks"_s, {{1000, 100, 0}, {0, 0, 250}}};
    return {
        {"PresetsInCameras", 50, PresetsInCameras},
        {"CameraPresets", 100,
         ReadBy(
             [] {
                 return SerializeCameraPresets({{u"A"_s, QByteArray(400, '\1')}});
             },
             ParseCameraPresets)},
        {"CameraSettings", 50, CameraSettingsFiles},
        {"Regions", 100,
         ReadBy(
             [mode] {
                 return SerializeRoiPresets({{{8, 8, 64, 48}, true, u"A"_s}, {}}, mode);
             },
             [mode](const QByteArray& bytes) { ParseRoiPresets(bytes, mode); })},
        {"Sequences", 100,
         ReadBy(
             [sequence] {
                 return BuildSequenceBlob({sequence, sequence});
             },
             [](const QByteArray& bytes) { OrRefused(ParseSequenceBlob(bytes)); }, DigestAt(16))},
        {"SequenceTexts", 100, ReadBy([sequence] { return SequenceToText(sequence); }, ParseSequenceText)},
        {"DarkFields", 100, CorrectionFiles(Correction::DarkField)},
        {"FlatFields", 100, CorrectionFiles(Correction::FlatField)},
        {"FixedPatterns", 100, CorrectionFiles(Correction::FixedPattern)},
        {"CountPresets", 50,
         CountPresetsOf(kAutoPresets, CountAutoSave{24, {CountedBy(HsvHistogram), CountedBy(ColorCube)}})},
        {"ColorCubePresets", 50,
         CountPresetsOf(kColorCubePresets, CountColorCubeSave{24, CountedBy(ColorCube)}, ColorCube)},
        {"HistogramPresets", 50,
         CountPresetsOf(kRgbPresets, CountHistogramSave{24, CountedBy(RgbHistogram)}, RgbHistogram)},
        {"OtsuPresets", 50, CountPresetsOf(kOtsuPresets, CountOtsuSave{CountedBy(OtsuBright)}, OtsuBright)},
        {"CountOptionPresets", 50, CountPresetsOf(kOptionPresets, CountOptionsSave{CountedBy(OtsuBright)}, OtsuBright)},
        {"CompositePresets", 100, ReadBy(SomeCompositePresets, ComposeWithPresets, DigestAt(16))},
        {"ConvolutionKernels", 100, KernelsOf(KernelKind::Convolution)},
        {"StructuringElements", 100, KernelsOf(KernelKind::Morphological)},
        {"Dyes", 30,
         ReadBy([] { return ReadWholeFile(SourcePath("resources/orvalen.dye")); },
                [](const QByteArray& bytes) { SerializeDyeTable(ParseDyeTable(bytes)); })},
        {"Targets", 100, TargetFiles},
    };
}
