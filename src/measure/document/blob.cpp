/*
 * Turns a document's layers, scale and calibration name into a versioned run of bytes and back,
 * and carries objects over the clipboard in the same record form. A full blob begins with a
 * 16-byte format id, an MD5 digest and the total size; the layers follow, each with its objects
 * and then the groups that name those objects by position. MeasureBlob does the work behind the
 * free functions at the end. Parse checks the header first and builds the layers aside, so the
 * document changes only after everything has been read. The clipboard form has a name in place of
 * that header, and no digest.
 */
#include "measure/document/blob.h"

#include "base/bytes.h"
#include "base/md5.h"
#include "base/text.h"
#include "measure/objects/record.h"

#include <unordered_map>

namespace {

// The version isn't stored as a number: a blob of version n begins with entry n - 1 of the table
// below. A new version therefore goes at the table's end, and moving an entry would change what
// existing files mean.
constexpr int kVersion = 22; // that is written

// The GUIDs that identify the versions of the format.
constexpr const char* kFormatIds[kVersion] = {
    "9053a2a59ac85647a9ce03a8f42b2e6a", "8a3e262615f6654f8768c7d7da92e908", "4b966ddc6c6e0c4588b6a93c52442948",
    "d369a41042373947956a0e2d8a5553ba", "e102a12ecf6bae4f90a77208805eade6", "786c1a1907eaea4f9b79b63d9b097990",
    "512676df6e9bc844a79b86aa8b9070b2", "7c224f87b4b2304b8cb6bccc35b73436", "4721ef422293c3478caf3ce4e2b8a49e",
    "061c60a3da865740b0e1bd6465fc6ab6", "782db7b5cbefef47906d0be7e95194b5", "7b1f50894e95b54d8e54c404083800ba",
    "bd4a88ed655b3f4ba5a7e2cfa0eb8141", "e01bef0f9512f7419cc43db19ad301aa", "70ca26b0052b064d89526571fba2771c",
    "44aa53613548404a92938707409e7dc6", "2214573cc904a347be027d70fe79e473", "7d3a63aac596444ebf47dfb6fdc28244",
    "ff3010434668ce4883dec420f6661988", "5909192505dd8744aedcf025f9b6a48f", "05dd9f84732a8648be91855aa276f57a",
    "3e00086021daaf4e9dcc39b7999df0f1"};

// Offsets where the parts of the header end: the id takes bytes 0 to 15, the digest 16 to 31, the
// size 32 to 35, and the content starts at 36.
constexpr size_t kIdSize = 16, kDigestEnd = 32, kSizeEnd = 36;
// A layer's name fills a field of fixed length: the 63 units of CLayer::kMaxNameLength and one for
// the end.
constexpr size_t kNameUnits = 64;
constexpr int kMaxCalibrationName = 31;

// Objects on the clipboard begin with its name and are as in this version.
constexpr char kClipboardId[] = "{B939DD61-0BE0-45aa-8801-4B731FD1F92C}";
// The clipboard bytes carry no version, so Paste reads them by this number. It has to agree with
// what WriteObjects writes.
constexpr int kClipboardVersion = 21;

// How many things follow. Whatever they are, each takes a few bytes.
int ReadCount(ByteReader& blob)
{
    const auto count = blob.Read<int32_t>();
    // Bounding the count by the bytes left stops a damaged one early: 1000000 with 200 bytes left
    // fails here instead of driving a long loop. The test for a negative count comes first, as the
    // conversion to size_t would make it huge.
    if (count < 0 || size_t(count) > blob.Left()) FailBlobRead();
    return count;
}

QByteArray ReadShortBytes(ByteReader& blob)
{
    // One byte gives the length, so there are at most 255 bytes. The result is a copy and doesn't
    // depend on the reader's memory.
    const auto bytes = blob.Take(blob.Read<uint8_t>());
    return {reinterpret_cast<const char*>(bytes.data()), qsizetype(bytes.size())};
}

void WriteShortBytes(ByteWriter& blob, const QByteArray& bytes)
{
    // The length has to fit its one byte. Uncut, 256 bytes would be announced as 0, and the reader
    // would take them for the next fields.
    const QByteArray fitting = bytes.left(255);
    blob.Write(uint8_t(fitting.size()));
    blob.Append({reinterpret_cast<const uint8_t*>(fitting.data()), size_t(fitting.size())});
}

// Starts behind the digest's own place, so that the result can be stored in the blob without
// changing it. The size field is covered. The blob must have at least kDigestEnd bytes, or the
// subtraction wraps around; Write and Parse both see to it.
Md5Digest DigestOf(std::span<const uint8_t> blob)
{
    Md5Context context;
    md5_init(context);
    md5_update(context, blob.data() + kDigestEnd, blob.size() - kDigestEnd);
    return md5_final(context);
}

using Positions = std::unordered_map<const Mobj*, int32_t>; // of objects in the order in which they are written

// The order of the fields must match ReadGroupRecord. Each member has to be in positions, since
// at() throws otherwise; WriteObjects passes on only groups for which that holds.
void WriteRecord(ByteWriter& blob, const MeasureGroup& group, const Positions& positions)
{
    blob.Write(int32_t(group.members.size()));
    for (const Mobj* member : group.members)
        blob.Write(positions.at(member));
    WriteShortBytes(blob, group.type);
    const QString label = group.label.left(255);
    // Counts UTF-16 units, not bytes: a label of 3 units takes 1 + 6 bytes.
    blob.Write(uint8_t(label.size()));
    for (QChar unit : label)
        blob.Write(unit.unicode());
    blob.Write(uint8_t(group.showsMemberLabels));
    WritePoint(blob, group.labelOffset);
    const size_t keys = std::min<size_t>(group.labelKeys.size(), 255);
    blob.Write(uint8_t(keys));
    for (size_t i = 0; i < keys; ++i)
        WriteShortBytes(blob, group.labelKeys[i]);
    blob.Write(ToColorRef(group.labelColor));
}

// Also writes the groups whose members are all among the objects.
void WriteObjects(ByteWriter& blob, const std::vector<const Mobj*>& objects, const CLayer& layer)
{
    Positions positions;
    for (const Mobj* object : objects) {
        object->SaveRecord(blob);
        // The size is taken before the insertion, so the first object gets 0. For objects A, B, C,
        // a group of A and C is then written as the count 2 and the positions 0 and 2.
        positions.emplace(object, int32_t(positions.size()));
    }
    // Collected first because their number is written ahead of them. A group with even one member
    // outside the objects is left out whole.
    std::vector<const MeasureGroup*> groups;
    for (const auto& group : layer.Groups())
        if (std::ranges::all_of(group->members, [&](const Mobj* member) { return positions.contains(member); }))
            groups.push_back(group.get());
    blob.Write(int32_t(groups.size()));
    for (const MeasureGroup* group : groups)
        WriteRecord(blob, *group, positions);
}

// Without an object that is still being drawn: it is incomplete, and couldn't be read again.
std::vector<const Mobj*> FinishedOf(const CLayer& layer)
{
    std::vector<const Mobj*> objects;
    for (const auto& object : layer.GetObjects())
        if (layer.IsFinished(*object)) objects.push_back(object.get());
    return objects;
}

// Null for a group that names an object that isn't there.
std::unique_ptr<MeasureGroup> ReadGroupRecord(ByteReader& blob, int version, const CLayer::Objects& objects,
                                              const MeasureSettings& settings)
{
    // What an older version lacks keeps the defaults of MeasureGroup, except the colour, which
    // comes from the settings.
    auto group = std::make_unique<MeasureGroup>();
    bool whole = true;
    for (int i = ReadCount(blob); i > 0; --i) {
        const auto position = blob.Read<int32_t>();
        // A bad position doesn't end the loop: the rest of the record must still be read, so that
        // the reader stands at the next one.
        if (position < 0 || size_t(position) >= objects.size())
            whole = false;
        else
            group->members.push_back(objects[size_t(position)].get());
    }
    group->type = ReadShortBytes(blob);
    if (version >= 10) group->label = blob.TakeText16(blob.Read<uint8_t>());
    if (version >= 20) {
        group->showsMemberLabels = blob.Read<uint8_t>() != 0;
        group->labelOffset = ReadPoint(blob);
        for (int i = blob.Read<uint8_t>(); i > 0; --i)
            group->labelKeys.push_back(ReadShortBytes(blob));
    }
    group->labelColor = version >= 21 ? FromColorRef(blob.Read<uint32_t>()) : settings.defaults.labelColor;
    if (const CustomLabelSource* custom = settings.custom) {
        // A type that the custom source doesn't know is cleared, which leaves an ordinary group as
        // if combined by the user. This precedes the check of the keys, which depends on the type.
        if (custom->TypeName(group->type).isEmpty()) group->type.clear();
        custom->RemoveUnknownLabelKeys(group->labelKeys, group->type);
    }
    return whole ? std::move(group) : nullptr;
}

} // namespace

// A class rather than free functions because CLayer names it as a friend; it fills the layers'
// private members directly.
class MeasureBlob {
public:
    static QByteArray Write(const CMeasureDoc& doc, BlobContent content);
    static bool Parse(CMeasureDoc& doc, std::span<const uint8_t> bytes);
    static void Paste(CMeasureDoc& doc, ByteReader& blob);

private:
    static void WriteLayer(ByteWriter& blob, const CLayer& layer);
    // False: not all of its groups could be kept.
    static bool ReadLayer(ByteReader& blob, int version, const ObjectScene& scene, CLayer& layer);
    // The count is a parameter because a layer's record has the visibility and the name between
    // the count and the objects, while on the clipboard the objects follow at once.
    static bool ReadObjects(ByteReader& blob, int count, int version, const ObjectScene& scene, CLayer& layer);
};

QByteArray MeasureBlob::Write(const CMeasureDoc& doc, BlobContent content)
{
    const bool all = content == BlobContent::All;
    ByteWriter blob;
    const QByteArray id = QByteArray::fromHex(kFormatIds[kVersion - 1]);
    blob.Append({reinterpret_cast<const uint8_t*>(id.data()), kIdSize});
    blob.AppendZeros(kSizeEnd - kIdSize); // digest and size, known at the end
    // A blob for the calibration alone has no layers and the current index -1, so Parse can read
    // it like any other.
    blob.Write(int32_t(all ? doc.m_layers.size() : 0));
    blob.Write(int32_t(all ? doc.m_current : -1));
    blob.Write(int32_t(doc.m_reserved));
    blob.Write(doc.m_scene.scale);
    const QString calibration = doc.m_scene.calibration.left(kMaxCalibrationName);
    // The count includes the end: a name of 5 units is announced as 6, an empty one as 1, and the
    // longest as 32, the limit that Parse accepts.
    blob.Write(uint8_t(calibration.size() + 1));
    blob.AppendText16(calibration, size_t(calibration.size()) + 1);
    if (all)
        for (const auto& layer : doc.m_layers)
            WriteLayer(blob, *layer);

    // The size has to be in place before the digest is computed, because the digest covers it. The
    // digest itself goes in last.
    blob.Patch(kDigestEnd, uint32_t(blob.Size()));
    QByteArray bytes = blob.Bytes();
    const Md5Digest digest = DigestOf({reinterpret_cast<const uint8_t*>(bytes.constData()), size_t(bytes.size())});
    std::ranges::copy(digest, bytes.data() + kIdSize);
    return bytes;
}

void MeasureBlob::WriteLayer(ByteWriter& blob, const CLayer& layer)
{
    const std::vector<const Mobj*> objects = FinishedOf(layer);
    blob.Write(int32_t(objects.size()));
    blob.Write(int32_t(layer.m_visible));
    blob.AppendText16(layer.m_name, kNameUnits);
    WriteObjects(blob, objects, layer);
}

bool MeasureBlob::Parse(CMeasureDoc& doc, std::span<const uint8_t> bytes)
{
    ByteReader blob(bytes);
    const auto id = blob.Take(kIdSize);
    const auto digest = blob.Take(kDigestEnd - kIdSize);
    const auto size = blob.Read<uint32_t>();
    // Bytes behind the stated size are allowed and ignored; a size that exceeds the data, or is
    // smaller than the header, is not.
    if (size < kSizeEnd || size > bytes.size()) FailBlobRead();
    const QByteArray hex = QByteArray(reinterpret_cast<const char*>(id.data()), kIdSize).toHex();
    const auto format = std::ranges::find_if(kFormatIds, [&](const char* known) { return hex == known; });
    if (format == std::end(kFormatIds)) throw Failure("ids_errorfile");
    // The first id gives version 1, the last one 22.
    const int version = int(format - kFormatIds) + 1;
    if (!std::ranges::equal(digest, DigestOf(bytes.first(size)))) FailBlobRead();

    // From here the reader ends at the stated size, so no count or field can reach into bytes that
    // the digest didn't cover.
    blob = ByteReader(bytes.first(size));
    blob.Seek(kSizeEnd);
    const int count = ReadCount(blob);
    const auto current = blob.Read<int32_t>();
    if (current < -1) FailBlobRead();
    const auto reserved = blob.Read<int32_t>();
    // Blobs before version 5 hold no scale; the document then keeps its own.
    const double scale = version >= 5 ? blob.Read<double>() : doc.m_scene.scale;
    if (!std::isfinite(scale)) FailBlobRead();
    QString calibration;
    if (version >= 22) {
        const auto units = blob.Read<uint8_t>();
        if (units > kMaxCalibrationName + 1) FailBlobRead();
        calibration = blob.TakeText16(std::max<size_t>(units, 1)); // the end stands there in any case
    }
    std::vector<std::unique_ptr<CLayer>> layers;
    bool isWhole = true;
    // The operator &= has no short circuit: every layer is read even after one came back
    // incomplete.
    for (int i = 0; i < count; ++i)
        isWhole &= ReadLayer(blob, version, doc.m_scene, *layers.emplace_back(std::make_unique<CLayer>()));

    // Nothing below can fail.
    doc.m_toolObject = nullptr;
    // The selection names objects of the old layers, so it is emptied before they are replaced.
    doc.m_selection.m_objects.clear();
    doc.m_layers = std::move(layers);
    // With 2 layers, 1 stays and 2 becomes -1, which means no current layer.
    doc.m_current = current < count ? current : -1;
    doc.m_reserved = reserved;
    doc.m_scene.scale = scale;
    doc.m_scene.calibration = calibration;
    doc.NotifyMeasurePanes({MeasureChangeKind::Loaded}, false);
    return isWhole;
}

bool MeasureBlob::ReadLayer(ByteReader& blob, int version, const ObjectScene& scene, CLayer& layer)
{
    constexpr size_t kOldNameBytes = 64, kOldFiller = 212;
    const int count = ReadCount(blob);
    layer.m_visible = blob.Read<int32_t>() != 0;
    // Before version 3 the name was 64 bytes in Windows-1252, not 64 UTF-16 units. Either way it
    // is cut to the length a layer allows.
    layer.m_name = (version >= 3 ? blob.TakeText16(kNameUnits) : FromWindows1252(blob.Take(kOldNameBytes)))
                       .left(CLayer::kMaxNameLength);
    if (version == 1) blob.Skip(kOldFiller);
    return ReadObjects(blob, count, version, scene, layer);
}

bool MeasureBlob::ReadObjects(ByteReader& blob, int count, int version, const ObjectScene& scene, CLayer& layer)
{
    // The objects come first because the groups refer to their positions in this layer.
    for (int i = 0; i < count; ++i)
        layer.AddObject(CreateMobjFromRecord(blob, version, scene));
    if (version < 9) return true;
    bool isWhole = true;
    for (int i = ReadCount(blob); i > 0; --i) { // all are read, so that the next layer is found
        auto group = ReadGroupRecord(blob, version, layer.m_objects, scene.settings);
        isWhole &= group != nullptr;
        // AddGroup may still ignore a group, such as one without members; that doesn't make the
        // result false.
        if (isWhole) layer.AddGroup(std::move(group));
    }
    return isWhole;
}

void MeasureBlob::Paste(CMeasureDoc& doc, ByteReader& blob)
{
    // Everything is read into a layer of its own first. A Failure on the way, or a count of 0,
    // leaves the document without even a new layer.
    CLayer source;
    const int count = ReadCount(blob);
    ReadObjects(blob, count, kClipboardVersion, doc.m_scene, source);
    if (count == 0) return;

    CLayer& layer = doc.EnsureCurrentLayer();
    std::vector<Mobj*> pasted;
    for (auto& object : source.m_objects) {
        // Moving the unique_ptr leaves the object at its address, so this pointer and those in the
        // groups stay valid.
        pasted.push_back(object.get());
        layer.AddObject(std::move(object));
    }
    for (auto& group : source.m_groups)
        layer.AddGroup(std::move(group));
    // The notice copies the pointers, so it has to come before Select, which takes the vector
    // over.
    doc.NotifyMeasurePanes({MeasureChangeKind::Added, doc.m_current, {pasted.begin(), pasted.end()}});
    doc.m_selection.Select(std::move(pasted));
}

QByteArray WriteBlob(const CMeasureDoc& doc, BlobContent content)
{
    return MeasureBlob::Write(doc, content);
}

QByteArray WriteScaleBlob(double pixelsPerMetre, const QString& calibrationName)
{
    if (pixelsPerMetre <= 0) return {};
    const MeasureSettings settings;
    CMeasureDoc doc(settings);
    doc.SetCalibrationScale(pixelsPerMetre, calibrationName);
    return WriteBlob(doc, BlobContent::Calibration);
}

// Parses the whole blob into a temporary document, so damage anywhere, even in a layer, gives 0.
double ReadScaleBlob(const QByteArray& bytes)
{
    if (bytes.isEmpty()) return 0;
    const MeasureSettings settings;
    CMeasureDoc doc(settings);
    try {
        ParseBlob(doc, bytes);
    } catch (const Failure&) {
        return 0;
    }
    return doc.Scene().scale;
}

bool ParseBlob(CMeasureDoc& doc, const QByteArray& bytes)
{
    return MeasureBlob::Parse(doc, {reinterpret_cast<const uint8_t*>(bytes.constData()), size_t(bytes.size())});
}

QByteArray CopyToClipboard(const CMeasureDoc& doc)
{
    const CLayer* layer = doc.CurrentLayer();
    if (!layer) return {};
    std::vector<const Mobj*> objects(doc.Selected().begin(), doc.Selected().end());
    std::erase_if(objects, [layer](const Mobj* object) { return !layer->IsFinished(*object); });
    // Also reached when the selection holds nothing but unfinished objects: the whole layer is
    // copied then.
    if (objects.empty()) objects = FinishedOf(*layer);
    if (objects.empty()) return {};

    ByteWriter blob;
    blob.Append({reinterpret_cast<const uint8_t*>(kClipboardId), sizeof kClipboardId}); // with its end
    blob.Write(int32_t(objects.size()));
    WriteObjects(blob, objects, *layer);
    return blob.Bytes();
}

void PasteFromClipboard(CMeasureDoc& doc, const QByteArray& bytes)
{
    // The comparison includes the zero at the end of the name, so a longer name with the same
    // beginning doesn't match.
    if (!bytes.startsWith(QByteArrayView(kClipboardId, sizeof kClipboardId))) return;
    ByteReader blob(bytes);
    blob.Skip(sizeof kClipboardId);
    try {
        MeasureBlob::Paste(doc, blob);
    } catch (const Failure&) { // any program may have put it there; the layer is as before
    }
}
