/*
 * Supplies the damage test with measurement documents, custom definitions, unit tables,
 * calibrations and nosepiece files. Apart from a short list of codes, the samples come from the
 * program's own writers. The readers load the damaged bytes and put the result to use, often by
 * writing it again, so values that a parser lets through also meet the code behind it. Where a
 * seal is given, it sets sizes and digests right after the damage. Measurements are read into one
 * bench that lasts for all cases.
 */
#include "base/md5.h"
#include "filekind.h"
#include "measure/custom/definitionfiles.h"
#include "measure/custom/measuretablebundle.h"
#include "measure/document/blob.h"
#include "measure/objects/objecttest.h"
#include "measure/objects/shapepainter.h"
#include "measure/objects/text.h"
#include "measure/results/resulttest.h"
#include "measure/units/nosevendors.h"
#include "measure/units/objectives.h"
#include "measure/units/unitfile.h"
#include "platform/quandril/pictures.h"

#include <QtEndian>

using namespace Qt::StringLiterals;

namespace {

QByteArray BlobWith(const MobjKind& kind)
{
    Desk desk;
    CMeasureDoc doc(desk.settings);
    desk.Calibrate(2);
    doc.SetCalibrationScale(desk.scene.scale, u"10X"_s);
    std::vector<QPoint> clicks{{30, 20}, {70, 60}, {80, 30}, {52, 66}, {24, 38}, {52, 9}, {73, 17}, {32, 58}};
    // A kind with a number of points gets just that many, while 0 or less leaves all eight. More
    // than eight would add points at (0, 0).
    if (kind.points > 0) clicks.resize(size_t(kind.points));
    Mobj& object = doc.AddObjectToCurrentLayer(desk.Draw(kind.mode, clicks, {}, {{40, 30}, {50, 30}, {45, 40}}));
    if (auto* text = dynamic_cast<Text*>(&object)) text->SetText(u"Two\nlines"_s);
    if (kind.mode == MeasureMode::Line) {
        doc.AddObjectToCurrentLayer(desk.Draw(kind.mode, {{5, 5}, {50, 9}}));
        doc.Selection().SelectAll();
        doc.CombineSelection(true);
        doc.AddLayer();
    }
    return WriteBlob(doc);
}

QByteArray WithSizeAndDigest(QByteArray blob)
{
    // The digest at 16 to 31 covers the size at 32 to 35, so the size must be set first. A blob
    // too short for it gets the digest alone: 10 bytes become 26.
    if (blob.size() >= 36) qToLittleEndian(uint32_t(blob.size()), blob.data() + 32);
    return DigestAt(16)(blob);
}

// The objects are listed, drawn, moved and saved again.
void UseMeasurements(Bench& bench)
{
    TextOf(bench.Rows());
    // Selected and MoveSelected below work on the selection, so all objects must be in it first.
    bench.doc.Selection().SelectAll();
    QImage canvas(200, 100, QImage::Format_RGB32);
    canvas.fill(0);
    QPainter painter(&canvas);
    ShapePainter shapes(painter, 2, {}, false);
    bench.doc.Draw(shapes, {0, 0, 200, 100});
    for (const Mobj* object : bench.doc.Selected())
        object->HitTest({50, 50});
    bench.doc.Selection().MoveSelected({3, 3});
    // What the parser accepted must survive being written and read again. A Failure here fails the
    // test and doesn't count as a refusal.
    EXPECT_NO_THROW(ParseBlob(bench.doc, WriteBlob(bench.doc)));
}

FileTrial Measurements(const QDir&)
{
    // The reader holds a share of the bench, which therefore outlives this function. Each case
    // parses into the document that the last one left.
    const auto bench = std::make_shared<Bench>();
    bench->settings.units.currentUnit = 4;
    bench->doc.AttachImage(TestPicture(200, 100, 8));
    bench->Define([](DefinitionSet& set) {
        set.statistics.fill(true);
        for (auto& column : set.layout)
            column.visible = true;
    });
    FileTrial trial{{},
                    [bench](const QString&, const QByteArray& bytes) {
                        ParseBlob(bench->doc, bytes);
                        UseMeasurements(*bench);
                    },
                    WithSizeAndDigest};
    for (const MobjKind& kind : MobjKinds())
        if (kind.objectClass != ObjectClass::None && kind.shapeKind != ShapeKind::None)
            trial.samples.push_back({u"a.msm"_s, BlobWith(kind)});
    return trial;
}

DefinitionSet SomeDefinitions()
{
    using M = MeasureMode;
    const auto guid = [](char digit) { return QByteArray(32, digit); };
    const QByteArray code = "function main(o) return o[1].area end";
    // The parts refer to each other by these ids: type 1 lists the value 5, and calculation 5
    // names column 2 and type 1. Damage to one list can thus leave references in another without a
    // target.
    DefinitionSet set{
        .objectTypes = {{guid('1'), u"Cell"_s, {M::Circle1, M::Line}, {{guid('5')}}}},
        .columns = {{guid('2'), u"Ratio"_s}},
        .rows = {{guid('3'), u"Share"_s}},
        .calculations = {{CustomValueKind::Area, guid('4'), code, {4}, M::Line},
                         {CustomValueKind::Real, guid('5'), code, {0, guid('2')}, M::CustomObject, guid('1')}}};
    set.Normalize();
    // The preset copies the layout as Normalize leaves it, so it has to come afterwards.
    set.presets.push_back({u"Short"_s, set.layout});
    return set;
}

void UseDefinitions(DefinitionSet set)
{
    set.Normalize();
    // The loop runs over a copy, so it stays valid even if applying a preset changes the list in
    // the set.
    for (const ColumnPreset& preset : std::vector(set.presets))
        set.ApplyColumnPreset(preset);
    for (const auto& column : set.layout)
        set.Caption(column.column);
    WriteDefinitions(set.objectTypes);
    WriteDefinitions(set.calculations);
}

template <class Record> auto DefinitionsOf(std::vector<Record> DefinitionSet::*list)
{
    return [list](const QDir&) -> FileTrial {
        return {{{u"definitions"_s, WriteDefinitions(SomeDefinitions().*list)}},
                [list](const QString&, const QByteArray& bytes) {
                    DefinitionSet set = SomeDefinitions();
                    set.*list = ReadDefinitions<Record>(bytes);
                    UseDefinitions(set);
                }};
    };
}

FileTrial DefinitionBundles(const QDir& folder)
{
    return {{WrittenBy(folder, u"a.jmt"_s, [](const QString& path) { ExportMeasureTable(SomeDefinitions(), path); })},
            [](const QString& path, const QByteArray&) { UseDefinitions(ImportMeasureTable({}, path)); }};
}

FileTrial UnitFiles(const QDir&)
{
    UnitTable table;
    // The index is taken before the unit is added, so it points to the new one.
    table.currentUnit = int(table.units.size());
    table.units.push_back({false, 1e4, u"Hair"_s, u"hr"_s});
    const QByteArray file = SaveUnitFile(table);
    return {{{u"a.unit"_s, file}},
            [](const QString&, const QByteArray& bytes) {
                const UnitTable read = LoadUnitFile(bytes);
                read.AppendUnitLabel(read.FormatUnitValue(1e-6), true);
                SaveUnitFile(read);
            },
            [marker = file.left(file.indexOf('\0') + 1)](
                QByteArray bytes) -> QByteArray { // the digest leaves the markers out
                bytes.chop(sizeof(Md5Digest));
                // The digest is computed over a copy without the markers, while the file keeps
                // them. The marker is the beginning of the sound file up to and including its
                // first zero byte.
                return bytes + Md5Of(QByteArray(bytes).replace(marker, ""));
            }};
}

const std::vector<MagnificationEntry> kTwoObjectives{{u"4X"_s, 1e6, u"um"_s}, {u"10X"_s, 2.5e6, {}}};

FileTrial CalibrationFiles(const QDir&)
{
    return {{{u"a.magn"_s, SaveCalibrationTable({kTwoObjectives, 1})}},
            [](const QString&, const QByteArray& bytes) { SaveCalibrationTable(LoadCalibrationTable(bytes)); },
            DigestAtEnd};
}

FileTrial NosepieceFiles(const QDir&)
{
    return {{{u"a.jnose"_s, WriteNosepieceFile({u"ttyS0"_s, kKirvel.toString(), true, kTwoObjectives})},
             {u"codes.txt"_s, "1\n2\n4\n8\n"}},
            [](const QString& path, const QByteArray& bytes) {
                // Both formats share this reader, and the ending of the name chooses between them.
                // Samples from outside need the right ending too.
                if (std::vector<int> codes; path.endsWith(".txt"_L1))
                    LoadKirvelCodes(path, codes);
                else
                    WriteNosepieceFile(ParseNosepieceFile(bytes));
            }};
}

} // namespace

std::vector<FileKind> MeasureKinds()
{
    return {
        {"Measurements", 200, Measurements},
        {"ObjectTypes", 50, DefinitionsOf(&DefinitionSet::objectTypes)},
        {"CustomColumns", 50, DefinitionsOf(&DefinitionSet::columns)},
        {"CustomRows", 50, DefinitionsOf(&DefinitionSet::rows)},
        {"Calculations", 50, DefinitionsOf(&DefinitionSet::calculations)},
        {"LabelLists", 50, DefinitionsOf(&DefinitionSet::labelLists)},
        {"ColumnPresets", 50, DefinitionsOf(&DefinitionSet::presets)},
        {"DefinitionBundles", 30, DefinitionBundles},
        {"Units", 100, UnitFiles},
        {"Calibrations", 30, CalibrationFiles},
        {"Nosepieces", 100, NosepieceFiles},
    };
}
