/*
 * Checks that measurement blobs of 22 versions can be read, that the newest is written byte for
 * byte, and that damaged ones are refused without touching the document. OldBlob builds a blob
 * field by field without the writer under test, and Sealed then puts in size and digest. Tests
 * that patch a field seal the blob again, so that the reader gets past the digest to the field
 * itself. The same objects also go through the clipboard, and the last test feeds random damage to
 * both ways in.
 */
#include "documenttest.h"
#include "measure/document/blob.h"
#include "measure/objects/objecttest.h"
#include "measure/objects/shapepainter.h"

#include <QCryptographicHash>
#include <random>

namespace {

// These are the first 16 bytes of a blob. Version v has entry v - 1, so the order counts and a new
// version goes to the end.
constexpr const char* kIds[] = {
    "90 53 a2 a5 9a c8 56 47 a9 ce 03 a8 f4 2b 2e 6a", "8a 3e 26 26 15 f6 65 4f 87 68 c7 d7 da 92 e9 08",
    "4b 96 6d dc 6c 6e 0c 45 88 b6 a9 3c 52 44 29 48", "d3 69 a4 10 42 37 39 47 95 6a 0e 2d 8a 55 53 ba",
    "e1 02 a1 2e cf 6b ae 4f 90 a7 72 08 80 5e ad e6", "78 6c 1a 19 07 ea ea 4f 9b 79 b6 3d 9b 09 79 90",
    "51 26 76 df 6e 9b c8 44 a7 9b 86 aa 8b 90 70 b2", "7c 22 4f 87 b4 b2 30 4b 8c b6 bc cc 35 b7 34 36",
    "47 21 ef 42 22 93 c3 47 8c af 3c e4 e2 b8 a4 9e", "06 1c 60 a3 da 86 57 40 b0 e1 bd 64 65 fc 6a b6",
    "78 2d b7 b5 cb ef ef 47 90 6d 0b e7 e9 51 94 b5", "7b 1f 50 89 4e 95 b5 4d 8e 54 c4 04 08 38 00 ba",
    "bd 4a 88 ed 65 5b 3f 4b a5 a7 e2 cf a0 eb 81 41", "e0 1b ef 0f 95 12 f7 41 9c c4 3d b1 9a d3 01 aa",
    "70 ca 26 b0 05 2b 06 4d 89 52 65 71 fb a2 77 1c", "44 aa 53 61 35 48 40 4a 92 93 87 07 40 9e 7d c6",
    "22 14 57 3c c9 04 a3 47 be 02 7d 70 fe 79 e4 73", "7d 3a 63 aa c5 96 44 4e bf 47 df b6 fd c2 82 44",
    "ff 30 10 43 46 68 ce 48 83 de c4 20 f6 66 19 88", "59 09 19 25 05 dd 87 44 ae dc f0 25 f9 b6 a4 8f",
    "05 dd 9f 84 73 2a 86 48 be 91 85 5a a2 76 f5 7a", "3e 00 08 60 21 da af 4e 9d cc 39 b7 99 9d f0 f1"};

// Size and digest, as they belong to the rest.
QByteArray Sealed(QByteArray blob)
{
    // The size goes in first, as the digest in bytes 16 to 31 covers everything from byte 32 on.
    // It counts the whole blob with its id, and the blob needs at least 36 bytes to hold it.
    const auto size = uint32_t(blob.size());
    std::memcpy(blob.data() + 32, &size, 4);
    return blob.replace(16, 16, QCryptographicHash::hash(blob.sliced(32), QCryptographicHash::Md5));
}

void Append(ByteWriter& blob, const QByteArray& bytes)
{
    blob.Append({reinterpret_cast<const uint8_t*>(bytes.data()), size_t(bytes.size())});
}

// One layer with two rectangles, from version 9 on as a group, written as each version did.
QByteArray OldBlob(int version)
{
    ByteWriter blob;
    Append(blob, QByteArray::fromHex(kIds[version - 1]));
    // Room for the digest (16) and the size (4), which Sealed fills in; the fields begin at byte
    // 36.
    blob.AppendZeros(20);
    for (int number : {1, 0, 77}) // layers, the current one, what is kept
        blob.Write(int32_t(number));
    if (version >= 5) blob.Write(2.5e6);
    // The text takes 4 units of two bytes, one more than its letters, so the first layer of
    // version 22 begins at 36 + 12 + 8 + 1 + 8 = 65.
    if (version >= 22) {
        blob.Write(uint8_t(4));
        blob.AppendText16(QStringLiteral("10x"), 4);
    }
    for (int number : {2, 0}) // objects; hidden
        blob.Write(int32_t(number));
    if (version < 3) {
        // One Latin-1 byte per letter, 0xFC being the ü: 64 bytes, where later versions take 64
        // units of two bytes.
        Append(blob, QByteArray("M\xFC\x6Cler").leftJustified(64, '\0'));
    } else {
        blob.AppendText16(QStringLiteral("Müller"), 64);
    }
    if (version == 1) blob.AppendZeros(212);

    for (int y : {20, 60}) {
        OldRecord rect(version, 3, {30, y}, {70, y + 20});
        if (version >= 15) rect.bytes.Patch(60, uint8_t(0)); // the one label item of earlier times
        if (version >= 21) rect.Add({0x090807});
        rect.Add({0});
        if (version < 4) rect.Add({1, 2});
        rect.Add({0, 0});
        if (version >= 4 && version < 15) rect.Add({1, 2, 3, 4});
        if (version > 15) rect.Add({4});
        Append(blob, rect.Finish());
    }
    if (version < 9) return Sealed(blob.Bytes());

    // The numbers are the count of groups, the count of members and the members' indexes in the
    // layer.
    for (int number : {1, 2, 1, 0}) // a group of two, the second object first
        blob.Write(int32_t(number));
    blob.Write(uint8_t(0));
    if (version >= 10) {
        blob.Write(uint8_t(2));
        for (char16_t letter : {u'A', u'ß'})
            blob.Write(uint16_t(letter));
    }
    if (version >= 20) {
        blob.Write(uint8_t(0)); // no labels of its members
        for (int number : {12, -7})
            blob.Write(int32_t(number));
        Append(blob, QByteArray("\x01\x04name", 6));
    }
    // The lowest byte is red: 0x030201 is read as qRgb(1, 2, 3).
    if (version >= 21) blob.Write(uint32_t(0x030201));
    return Sealed(blob.Bytes());
}

} // namespace

TEST(MeasureBlob, ReadsAllVersions)
{
    for (int version = 1; version <= 22; ++version) {
        SCOPED_TRACE(version);
        TestSheet sheet;
        sheet.doc.SetCalibrationScale(1e6, QStringLiteral("4x"));
        sheet.modified = 0;
        // The size field tells where the blob ends, so what follows it in a file must not matter.
        ParseBlob(sheet.doc, OldBlob(version) + "more of the file");
        EXPECT_EQ(sheet.modified, 0);
        // Blobs before version 5 leave the document's scale of 1e6 as it was, but reading one
        // before version 22 empties the name 4x.
        EXPECT_EQ(sheet.doc.Scene().scale, version < 5 ? 1e6 : 2.5e6);
        EXPECT_EQ(sheet.doc.Scene().calibration, version < 22 ? u"" : u"10x");
        ASSERT_EQ(sheet.doc.CurrentIndex(), 0);
        const CLayer& layer = *sheet.doc.CurrentLayer();
        EXPECT_EQ(layer.Name(), u"Müller");
        ASSERT_EQ(layer.GetObjects().size(), 2u);
        EXPECT_EQ(sheet.Object(1).Points(), (std::vector<QPoint>{{30, 60}, {70, 80}}));
        ASSERT_EQ(layer.Groups().size(), size_t(version >= 9));
        if (version < 9) continue;
        const MeasureGroup& group = *layer.Groups()[0];
        EXPECT_EQ(group.members, (std::vector{&sheet.Object(1), &sheet.Object(0)}));
        EXPECT_EQ(group.label, version < 10 ? u"" : u"Aß");
        EXPECT_EQ(group.labelOffset, version < 20 ? QPoint() : QPoint(12, -7));
        EXPECT_EQ(group.labelKeys.size(), size_t(version >= 20));
        EXPECT_EQ(group.showsMemberLabels, version < 20);
        EXPECT_EQ(group.labelColor, version < 21 ? sheet.settings.defaults.labelColor : qRgb(1, 2, 3));
    }
}

TEST(MeasureBlob, WritesTheNewestVersion)
{
    TestSheet sheet;
    const QByteArray blob = OldBlob(22);
    ParseBlob(sheet.doc, blob);
    // OldBlob works without WriteBlob, so an equal result proves the layout and not just that
    // reader and writer agree.
    EXPECT_EQ(WriteBlob(sheet.doc).toHex(' '), blob.toHex(' '));

    const QByteArray calibration = WriteBlob(sheet.doc, BlobContent::Calibration);
    // Ends at byte 65, where the first layer would begin: it tells of no layers, and of -1 as the
    // current one.
    EXPECT_EQ(calibration.size(), 65);
    EXPECT_EQ(calibration.sliced(36, 8), QByteArray::fromHex("00000000ffffffff"));
    sheet.doc.ClearLayers();
    ParseBlob(sheet.doc, calibration);
    EXPECT_EQ(sheet.doc.Scene().calibration, u"10x");

    TestSheet empty;
    // Six bytes less than 65, for the three letters of 10x; a new document has no layer yet.
    EXPECT_EQ(WriteBlob(empty.doc).size(), 59);
}

TEST(MeasureBlob, LeavesOutWhatIsStillDrawn)
{
    TestSheet sheet;
    sheet.Line({10, 10}, {50, 10});
    sheet.Use(MeasureMode::Parallel4);
    sheet.Click({20, 20});
    sheet.Click({60, 20});
    // Parallel4 isn't whole after two clicks. Writing and copying skip it but leave the tool
    // drawing.
    const QByteArray blob = WriteBlob(sheet.doc), copy = CopyToClipboard(sheet.doc);
    EXPECT_TRUE(sheet.tool->IsDrawing());
    TestSheet other;
    ParseBlob(other.doc, blob);
    EXPECT_EQ(other.doc.GetObjectCount(), 1);
    PasteFromClipboard(other.doc, copy);
    EXPECT_EQ(other.doc.GetObjectCount(), 2);
}

TEST(MeasureBlob, RefusesDamageAndKeepsTheDocument)
{
    const QByteArray whole = OldBlob(22);
    // Changes four bytes but not the digest, so a row without Sealed fails at the digest or the
    // size, and one with it at the changed field.
    const auto with = [&](qsizetype place, int32_t number) {
        QByteArray changed = whole;
        std::memcpy(changed.data() + place, &number, 4);
        return changed;
    };
    // The head of the layer takes 4 + 4 + 128 bytes, so its first record starts at kLayer + 136.
    constexpr qsizetype kLayer = 65;
    const struct {
        const char* what;
        QByteArray blob;
        const char* key;
    } rows[] = {
        {"nothing", {}, "ids_errordata"},
        {"another kind of file", QByteArray(200, 'x'), "ids_errordata"},
        {"an unknown version", Sealed(QByteArray(200, 'x')), "ids_errorfile"},
        {"cut off", whole.chopped(1), "ids_errordata"},
        {"a byte changed", with(100, 0x12345678), "ids_errordata"},
        {"a size before its own end", with(32, 35), "ids_errordata"},
        {"a current layer below none", Sealed(with(40, -2)), "ids_errordata"},
        {"too many layers", Sealed(with(36, 2)), "ids_errordata"},
        {"a negative number of layers", Sealed(with(36, -1)), "ids_errordata"},
        {"a scale that is no number", Sealed(with(52, 0x7FF80000)), "ids_errordata"},
        {"too many objects", Sealed(with(kLayer, INT32_MAX)), "ids_errordata"},
        {"an object of no kind", Sealed(with(kLayer + 136 + 4, 24)), "ids_errordata"},
        {"records that end early", Sealed(whole.chopped(1)), "ids_errordata"},
    };
    TestSheet sheet;
    sheet.Line({10, 10}, {50, 10});
    // Left half drawn, so the rows also show that a refused blob doesn't end the tool's work.
    sheet.Use(MeasureMode::Polygon);
    sheet.Click({20, 20});
    const QByteArray before = WriteBlob(sheet.doc);
    for (const auto& row : rows) {
        EXPECT_EQ(FailureKeyOf([&] { ParseBlob(sheet.doc, row.blob); }), row.key) << row.what;
        EXPECT_EQ(WriteBlob(sheet.doc), before) << row.what;
        EXPECT_TRUE(sheet.tool->IsDrawing()) << row.what;
    }
    // Index 5 with one layer is read as none, whereas -2 above is refused.
    ParseBlob(sheet.doc, Sealed(with(40, 5)));
    EXPECT_EQ(sheet.doc.CurrentIndex(), -1);
}

// Groups hold each object once, whatever a file says: they move in the order as blocks.
TEST(MeasureBlob, DropsImpossibleGroups)
{
    const QByteArray whole = OldBlob(22);
    // The two indexes take 8 bytes and what follows them in version 22 takes 25, so this is the
    // place of the first index.
    const qsizetype members = whole.size() - 33;
    for (int place : {-1, 0, 2}) { // nothing, twice the same, nothing again
        QByteArray changed = whole;
        std::memcpy(changed.data() + members, &place, 4);
        TestSheet sheet;
        // False tells of an index without an object; the pair 0, 0 loses its group too, yet gives
        // true.
        EXPECT_EQ(ParseBlob(sheet.doc, Sealed(changed)), place == 0) << "a missing object is reported";
        EXPECT_EQ(sheet.doc.CurrentLayer()->Groups().size(), 0u) << place;
        EXPECT_EQ(sheet.doc.GetObjectCount(), 2);
    }
}

TEST(MeasureBlob, CopiesGroupsWithTheirMembers)
{
    TestSheet sheet;
    ParseBlob(sheet.doc, OldBlob(22));
    Mobj& line = sheet.Line({10, 10}, {50, 10});
    sheet.doc.Selection().Select(&line);
    // Selecting one member adds its whole group, so the copy holds three objects.
    sheet.doc.Selection().Select(&sheet.Object(0), true);
    const QByteArray copy = CopyToClipboard(sheet.doc);

    TestSheet other;
    other.Line({1, 1}, {2, 2});
    PasteFromClipboard(other.doc, copy);
    ASSERT_EQ(other.doc.GetObjectCount(), 4);
    EXPECT_EQ(other.doc.Selected(), (std::vector{&other.Object(1), &other.Object(2), &other.Object(3)}));
    const MeasureGroup& group = *other.doc.CurrentLayer()->Groups().at(0);
    EXPECT_EQ(group.members[0]->Points()[0], QPoint(30, 60));
    EXPECT_EQ(group.members[1]->Points()[0], QPoint(30, 20));

    PasteFromClipboard(other.doc, QByteArray(100, 'x')); // of somebody else
    PasteFromClipboard(other.doc, copy.chopped(1));
    EXPECT_EQ(other.doc.GetObjectCount(), 4);
    sheet.doc.Selection().Clear();
    EXPECT_GT(CopyToClipboard(sheet.doc).size(), copy.size() - 1) << "nothing selected: everything";
    EXPECT_EQ(CopyToClipboard(CMeasureDoc(sheet.settings)), QByteArray());
}

// A hostile file has a digest that fits. It is refused, or makes a document that can be used.
TEST(MeasureBlob, BearsAnyBytes)
{
    TestSheet sheet;
    const std::vector<QPointF> clicks{{30, 20}, {70, 60}, {80, 30}, {52, 66}, {24, 38}, {52, 9}, {73, 17}, {32, 58}};
    // One sheet gets the kinds that eight clicks can finish, all in one group, so that the damage
    // hits many sorts of records.
    for (const MobjKind& kind : MobjKinds()) {
        sheet.Use(kind.mode);
        for (QPointF click : clicks)
            sheet.Click(click);
        sheet.tool->AbortToolAction();
    }
    sheet.doc.Selection().SelectAll();
    sheet.doc.CombineSelection(true);
    const QByteArray start = WriteBlob(sheet.doc), copied = CopyToClipboard(sheet.doc);

    QImage canvas(200, 100, QImage::Format_RGB32);
    // The fixed seed makes a build repeat the same damage in each run, so a failure can be
    // followed up.
    std::mt19937 random(1);
    const auto damage = [&](QByteArray bytes, qsizetype from) {
        const auto place = [&] { return from + qsizetype(random() % size_t(bytes.size() - from)); };
        // One to four bytes change, about half of them to values at the edge of a range.
        for (int i = int(random() % 4); i >= 0; --i) {
            constexpr char kOdd[] = {0, 1, -1, 127, -128};
            bytes[place()] = random() % 2 ? kOdd[random() % std::size(kOdd)] : char(random());
        }
        if (random() % 8 == 0) bytes.truncate(place());
        if (random() % 8 == 0) bytes.insert(place(), QByteArray(int(random() % 300), char(random())));
        return bytes;
    };
    int read = 0;
    for (int round = 0; round < 1000; ++round) {
        TestSheet victim;
        // Only a Failure counts as a refusal; an exception of another type fails the test.
        try {
            QByteArray blob = damage(start, 36);
            // Two of three rounds claim version 22, the others one of all 22, so the data often
            // doesn't suit the version it claims.
            blob.replace(0, 16, QByteArray::fromHex(kIds[random() % 3 ? 21 : random() % 22]));
            ParseBlob(victim.doc, Sealed(blob));
            // The damaged blob may name no current layer, and the steps below need one.
            victim.doc.SetCurrentLayer(0);
            PasteFromClipboard(victim.doc, damage(copied, 39));
            ++read;
        } catch (const Failure&) {
        }
        // Reached after a refusal too: a layer that was read before the paste failed is still put
        // to use.
        if (!victim.doc.CurrentLayer()) continue;
        victim.doc.Selection().SelectAll();
        victim.doc.Selection().MoveSelected({3, 3});
        QPainter painter(&canvas);
        ShapePainter shapes(painter, 2, {}, false);
        victim.doc.Draw(shapes, {0, 0, 200, 100});
        victim.Use(MeasureMode::Select);
        victim.Drag({{50, 40}, {60, 50}});
        ParseBlob(victim.doc, WriteBlob(victim.doc)); // what could be read can be read again
    }
    // Guards against a test that passes just because nearly everything is refused.
    EXPECT_GT(read, 50);
}
